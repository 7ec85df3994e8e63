// Letters of code page 437, and what the files of this library share.
#pragma once
#include "text.h"
#include "guards.h"

constexpr int result_size = 4099;  // characters of a result text

constexpr bool is_digit(uchar c) { return c >= '0' && c <= '9'; }
constexpr bool is_blank(uchar c) { return c == ' ' || c == '\t'; }
constexpr bool is_letter(uchar c)
{
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= 128 && c <= 154) || (c >= 160 && c <= 165) ||
           (c >= 224 && c <= 239);
}

struct letter_case {
    uchar upper[256], lower[256];
};
constexpr letter_case make_letter_case()
{
    letter_case table{};
    for (int c = 0; c < 256; ++c) table.upper[c] = table.lower[c] = uchar(c);
    for (int c = 'A'; c <= 'Z'; ++c) table.upper[c + 32] = uchar(c), table.lower[c] = uchar(c + 32);
    constexpr uchar pairs[][2] = {{135, 128}, {129, 154}, {130, 144}, {132, 142},
                                  {134, 143}, {145, 146}, {148, 153}, {164, 165}};  // small, capital
    for (auto& pair : pairs) table.upper[pair[0]] = pair[1], table.lower[pair[1]] = pair[0];
    return table;
}
inline constexpr letter_case letters = make_letter_case();

// The caller's buffer, or a result text when it gave none.
inline uchar* buffer_or_result(uchar* buffer) { return buffer ? buffer : krt_result_text(); }

// Copies what fits into the target and closes it.
uchar* put(std::string_view text, uchar* target, int max);
