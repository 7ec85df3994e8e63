// The words in which every program tells who is in the way of a change.
#pragma once
#include "text.h"

inline std::string locked_by(ctext user, const char* outcome)
{
    if (user.line() == "[no server]") return std::string("The server does not answer. ") + outcome;
    return "User " + std::string(user.line()) + " has this record locked. " + outcome;
}
