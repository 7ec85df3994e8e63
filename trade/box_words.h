// The line that opens a box stands out on the screen. On paper, and wherever else its words go, those codes are none.
#pragma once
#include <string>

namespace trade
{

inline constexpr std::string_view box_stands_out = "{{c=_ired}}", box_stands_out_no_more = "{{c=}}";

inline std::string without_box_codes(std::string words)
{
    for (const std::string_view code : {box_stands_out, box_stands_out_no_more})
        if (const size_t at = words.find(code); at != words.npos) words.erase(at, code.size());
    return words;
}

}  // namespace trade
