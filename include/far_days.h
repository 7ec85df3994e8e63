// Days so far away that they are most likely a slip of whoever typed them.
#pragma once
#include <cstdlib>
#include "day_texts.h"
#include "workspace.h"

inline bool is_far_from_today(u16 day)
{
    constexpr int half_a_year = 183;
    return std::abs(day - KRT_get_global()->G_sys_date) > half_a_year;
}

inline std::string far_from_today(u16 day) { return day_with_slashes(day) + " is far from today"; }
