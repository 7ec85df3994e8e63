// The words in which every program tells who is in the way of a change.
#pragma once
#include "text.h"

inline std::string locked_by(ctext user, const char* outcome)
{
    return "User " + std::string(user.line()) + " has this record locked. " + outcome;
}
