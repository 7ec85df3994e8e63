// What the screens of customers and vendors tell of their documents is what the journal says. Programs that all firms
// have read the documents of every edition there.
#pragma once
#include <optional>
#include "../../company/builder/clerk.h"

class Histories
{
public:
    std::string fault();

private:
    std::optional<Clerk> vendors_, customers_;  // who sits down learns what he may see
};
