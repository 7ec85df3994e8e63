// The events on which an entry of a function list runs.
#include "funcnames.h"

namespace
{

// Turns codes such as "fn2,en" into one number. parse_when looks up each code among the events,
// then among the named keys and the function keys. Events add up as single bits, while a key puts
// its number above them, so a list may have many events but only one key. An unknown code or a
// second key refuses the whole list.
struct Code {
    const char* name;
    u32 value;
};
// All of these lie below bit 25, where the key number begins.
constexpr Code bits[] = {
    {"en", 0x1},      {"dn", 0x2},       {"up", 0x4},       {"tb", 0x8},      {"bt", 0x10},     {"es", 0x20},
    {"hm", 0x40},     {"pu", 0x80},      {"pd", 0x100},     {"ed", 0x200},    {"dl", 0x400},    {"sp", 0x800},
    {"xc", 0x1000},   {"ch", 0x4000},    {"nc", 0x8000},    {"ne", 0x10000},  {"em", 0x20000},  {"ch2", 0x40000},
    {"nc2", 0x80000}, {"ne2", 0x100000}, {"em2", 0x200000}, {"so", 0x400000}, {"sc", 0x800000}, {"pe", 0x1000000},
};
// Seven bits are left for a key, so a number here must not exceed 127.
constexpr Code keys[] = {
    {"lc", 47}, {"lu", 60}, {"rc", 63}, {"ru", 28}, {"dc", 31}, {"id", 46}, {"tk", 45}, {"ldr", 65}, {"ar", 70},
    {"kp", 69}, {"lb", 72}, {"lx", 73}, {"sb", 71}, {"mv", 74}, {"sn", 75}, {"wu", 77}, {"wd", 78},
};

// "fn2", "sf2", "cf2", "af2": function keys plain, with Shift, Ctrl, Alt. 0 = no such key.
u32 function_key(std::string_view code)
{
    constexpr std::string_view kinds[] = {"fn", "sf", "cf", "af"};
    if (code.size() < 3 || code.size() > 4) return 0;
    u32 number = 0;
    for (const char digit : code.substr(2)) {
        if (digit < '0' || digit > '9') return 0;
        number = number * 10 + u32(digit - '0');
    }
    if (!number || number > 16) return 0;
    for (u32 i = 0; i < 4; ++i)
        if (same_letters(code.substr(0, 2), kinds[i])) return number + 16 * i;
    return 0;
}

}  // namespace

bool parse_when(std::string_view codes, u32& when)
{
    when = 0;
    while (!codes.empty()) {
        const size_t end = std::min(codes.find(','), codes.size());
        const std::string_view code = trim(codes.substr(0, end));
        codes.remove_prefix(std::min(end + 1, codes.size()));
        const auto is_code = [&code](const Code& known) { return same_letters(code, known.name); };
        const auto* bit = std::find_if(std::begin(bits), std::end(bits), is_code);
        if (bit != std::end(bits)) {
            when |= bit->value;
            continue;
        }
        const auto* key = std::find_if(std::begin(keys), std::end(keys), is_code);
        const u32 function = function_key(code);
        if (when & WHEN_KEY || (!function && key == std::end(keys))) return false;  // there is room for one key
        // Function keys are counted from 1 so that 0 can mean none. One is taken off here, and
        // "fn2" is stored as 1.
        when |= WHEN_KEY | (function ? function - 1 : key->value) << 25;
    }
    return true;
}
