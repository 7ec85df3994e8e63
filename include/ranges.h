// Ranges by which amounts and dates are looked for, and which a field of digits can't hold: ">500", "100 TO 200", "!0",
// "5|7". Such a text is shown as it was typed, is none of a program's amounts, and can't be filed.
#pragma once
#include <string_view>
#include "text.h"

constexpr std::string_view RANGE_SIGNS = "<>=!|", RANGE_WORD = " TO ";

inline bool is_range(ctext text)
{
    const std::string_view line = text.line();
    return line.find_first_of(RANGE_SIGNS) != line.npos || line.find(RANGE_WORD) != line.npos;
}
