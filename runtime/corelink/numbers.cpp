// Money is whole cents in 64 bits. Results keep to the nearest limit instead of turning over.
#include "corelink.h"
#include <charconv>

constexpr doubleint most = INT64_MAX, least = INT64_MIN;

doubleint s8btd(ctext text)
{
    std::string_view digits = text.line();
    while (!digits.empty() && digits[0] == ' ') digits.remove_prefix(1);
    const bool negative = !digits.empty() && digits[0] == '-';
    if (!digits.empty() && (digits[0] == '-' || digits[0] == '+')) digits.remove_prefix(1);
    u64 value = 0;
    const auto error = std::from_chars(digits.data(), digits.data() + digits.size(), value).ec;
    if (error == std::errc::invalid_argument) return 0;
    const bool too_large = error == std::errc::result_out_of_range || value > u64(most);
    if (too_large) return negative ? least : most;
    return negative ? -doubleint(value) : doubleint(value);
}

uchar* s8dtb(doubleint value, uchar* text, u32 size)
{
    char digits[24];
    const u32 length = u32(std::to_chars(digits, std::end(digits), value).ptr - digits);
    text[0] = 0;
    if (length > size) return text;
    std::memcpy(text, digits, length);
    text[length] = 0;
    return text;
}

doubleint s8dvr(doubleint* value, doubleint divisor)
{
    if (!divisor) return *value = 0;
    if (*value == least && divisor == -1) return *value = most;
    const doubleint quotient = *value / divisor, rest = *value % divisor;
    const auto size = [](doubleint n) { return n < 0 ? 0 - u64(n) : u64(n); };
    const bool away = size(rest) >= size(divisor) - size(rest);
    return *value = quotient + (!away ? 0 : (*value < 0) == (divisor < 0) ? 1 : -1);
}
