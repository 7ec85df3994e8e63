// Months by their names.
#pragma once
#include <strings.h>
#include <string>
#include <string_view>

inline constexpr std::string_view month_names[] = {"January",   "February", "March",    "April",
                                                   "May",       "June",     "July",     "August",
                                                   "September", "October",  "November", "December"};

inline int month_named(const std::string& name)  // "jan", "JANUARY"; 0 = none
{
    constexpr size_t shortest = 3;
    for (int m = 0; m < 12; ++m)
        if (name.size() >= shortest && !strncasecmp(name.c_str(), month_names[m].data(), name.size())) return m + 1;
    return 0;
}
