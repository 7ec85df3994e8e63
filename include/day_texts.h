// Days as people read them.
#pragma once
#include <cstdlib>
#include <string>
#include "text.h"

inline std::string day_with_slashes(u16 day)  // "12/31/26"
{
    uchar text[12];
    return reinterpret_cast<const char*>(using_(11, "' /  / '", text, stodt(day), nullptr));
}

inline int year_of(u16 day)  // 0: there is no such day
{
    uchar text[12] = {};
    stodt2000(day, text);
    return std::atoi(reinterpret_cast<const char*>(text) + 4);
}
