// What must hold between the steps of a record's life. A test stops where it doesn't; at a customer's the log names the
// place once, and the step goes on.
#pragma once
#include <source_location>
#include "workspace.h"

#pragma GCC visibility push(default)
namespace document
{

bool expects(bool holds, const char* what, std::source_location place = std::source_location::current());

}  // namespace document
#pragma GCC visibility pop
