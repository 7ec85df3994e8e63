// The words in which every program tells who is in the way of a change.
#pragma once
#include "text.h"

constexpr char still_filing[] = "The previous record is still filing...";

inline std::string locked_by(ctext user, const char* outcome, const char* what = "this record")
{
    if (user.line() == "[no server]") return std::string("The server does not answer. ") + outcome;
    if (user.line() == "[line broke]") return std::string("The line to the server broke. ") + outcome;
    if (user.line() == "[behind]")
        return std::string("This computer cannot take what others have filed; its disk may be full. ") + outcome;
    return "User " + std::string(user.line()) + " has " + what + " locked. " + outcome;
}

// Behind what a run could not do. Who was in the way has been named for a moment only: what the run tells at its end has
// taken that away.
inline std::string since_locked(ctext user, const char* what) { return user[0] ? ". " + locked_by(user, "", what) : ""; }
