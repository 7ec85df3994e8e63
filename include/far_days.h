// Days so far away that they are most likely a slip of whoever typed them.
#pragma once
#include <cstdlib>
#include <string>
#include "text.h"
#include "workspace.h"

inline bool is_far_from_today(u16 day)
{
    constexpr int half_a_year = 183;
    return std::abs(day - KRT_get_global()->G_sys_date) > half_a_year;
}

inline std::string far_from_today(u16 day)
{
    uchar text[12];
    using_(11, "' /  / '", text, stodt(day), nullptr);
    return std::string(reinterpret_cast<const char*>(text)) + " is far from today";
}
