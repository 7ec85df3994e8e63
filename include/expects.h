// What must hold between the steps of a record's life. A test stops where it doesn't; at a customer's the log names the
// place once, and the step goes on in the way that keeps the books whole.
#pragma once
#include <source_location>
#include "workspace.h"

#pragma GCC visibility push(default)
bool expects(bool holds, const char* what, std::source_location place = std::source_location::current());

// A filing in one piece: while this stands nothing is committed, so all of it lands together, and nobody is asked.
class OnePiece
{
public:
    OnePiece();
    ~OnePiece();
    OnePiece(const OnePiece&) = delete;
    OnePiece& operator=(const OnePiece&) = delete;

private:
    const bool outer_;
};
#pragma GCC visibility pop
