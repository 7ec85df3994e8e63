// Arithmetic typed by a user, and the scale beside the desk.
#include "bookcommon.h"

namespace
{

// Reads by descent: sum calls product, product calls factor, and factor calls sum again for a
// bracket. So "2+3*4" is 14. All of them move the same p forward.
struct Expression {
    const char* p;
    // Once set it stays set and ends the loops below. The value that comes back then means
    // nothing, so the caller has to look here first.
    bool bad = false;
    // Signs and brackets that stand within one another; past 100 the text is refused, so that a
    // long row of "(" can't use up the stack.
    int depth = 0;

    void blanks()
    {
        while (*p == ' ') ++p;
    }

    double fail()
    {
        bad = true;
        return 0;
    }

    // A sign applies to the next factor alone, so "2*-3" can be read and gives -6.
    double factor()
    {
        blanks();
        if (*p == '-' || *p == '+') {
            const bool minus = *p++ == '-';
            const double value = ++depth > 100 ? fail() : factor();
            --depth;
            return minus ? -value : value;
        }
        if (*p == '(') {
            ++p;
            const double value = ++depth > 100 ? fail() : sum();
            --depth;
            blanks();
            if (*p != ')') return fail();
            ++p;
            return value;
        }
        if (!std::isdigit(uchar(*p)) && *p != '.') return fail();
        // Holds 63 characters. The rest of a longer number stays unread, and the whole text is
        // then refused.
        char digits[64];
        size_t n = 0;
        while ((std::isdigit(uchar(*p)) || *p == '.') && n < sizeof digits - 1) digits[n++] = *p++;
        digits[n] = 0;
        return std::strtod(digits, nullptr);
    }

    double product()
    {
        double value = factor();
        // Works from left to right: 12/2*3 is 18.
        for (blanks(); !bad && (*p == '*' || *p == '/'); blanks()) {
            const char sign = *p++;
            const double other = factor();
            if (sign == '/' && other == 0) return fail();
            value = sign == '*' ? value * other : value / other;
        }
        return value;
    }

    double sum()
    {
        double value = product();
        for (blanks(); !bad && (*p == '+' || *p == '-'); blanks()) {
            const char sign = *p++;
            const double other = product();
            value = sign == '+' ? value + other : value - other;
        }
        return value;
    }
};

}  // namespace

// Reading must reach the end of the text: "2 3" stops before the 3 and is refused. A refused or
// empty text brings the message and an empty result.
uchar* fortran(ctext expression)
{
    // The expression only points into this string, which therefore has to outlive it.
    const std::string text(expression.line());
    Expression e{text.c_str()};
    const double value = e.sum();
    e.blanks();
    if (!e.bad && !*e.p) return sftob(value);
    message(MSGF_TIMED, "This calculation can't be read. F1 shows how to type one.");
    uchar* out = krt_result_text();
    *out = 0;
    return out;
}

// The scale may send its reading again and again; the last complete line counts.
static void take_reading(std::string sent, uchar value[12], uchar unit[12])
{
    // Cuts off the last line end and any line begun behind it. Of "12.5 LB", a line feed and "13",
    // the "12.5 LB" is left.
    sent.erase(std::min(sent.find_last_of("\r\n"), sent.size()));
    const size_t end = sent.find_last_of("0123456789");
    // Without a digit both results stay as the caller set them.
    if (end == std::string::npos) return;
    size_t start = end;
    while (start > 0 && (std::isdigit(uchar(sent[start - 1])) || sent[start - 1] == '.')) --start;
    if (start > 0 && sent[start - 1] == '-') --start;
    cpn(sent.substr(start, end - start + 1).c_str(), value, 11);
    // The first of these letters behind the number decides; with none, the unit is pounds.
    const size_t letter = sent.find_first_of("LlKk", end);
    const bool kilograms = letter != std::string::npos && (sent[letter] == 'K' || sent[letter] == 'k');
    cpn(kilograms ? "K" : "L", unit, 11);
}

// The line end behind the first digit from "from" on. Line ends before any digit don't count, and
// without a digit or a line end the result is npos.
static size_t end_of_reading(const std::string& sent, size_t from)
{
    return sent.find_first_of("\r\n", sent.find_first_of("0123456789", from));
}

void get_weight(uchar value[12], uchar unit[12])
{
    // Cleared first, so that both are empty when there is no scale, the port won't open or nothing
    // is heard.
    value[0] = unit[0] = 0;
    uchar setting[100];
    get_station_setting("SCALE", setting, sizeof setting - 1);
    if (!setting[0]) return;
    uchar port[40];
    cpn(GetSeg(setting, 1, ','), port, sizeof port - 1);
    const HANDLE device = open_file(port, 32);
    if (device == 0xFFFFFFFF) return;
    DCB state{};
    const u32 speed = u32(sbtol(GetSeg(setting, 2, ',')));
    // The state is read first so that only the speed changes. Without a speed in the setting the
    // port keeps its own.
    if (speed && GetCommState(device, &state)) {
        state.BaudRate = speed;
        SetCommState(device, &state);
    }
    // Who begins to listen in the middle of a line hears 8000 of 48000. The next one is whole, if it isn't sent only once;
    // so is one that comes after a pause.
    constexpr u32 patience_ms = 2000, silence_ms = 1200, pause_between_lines = 100;
    std::string sent;
    bool is_whole = false;
    for (u32 start = timeGetTime(), heard = start; timeGetTime() - start < patience_ms; pause_ms(10)) {
        uchar bytes[64];
        const i32 got = read_file(device, bytes, sizeof bytes);
        if (got > 0) {
            // Decided once, by the first bytes: if they come more than 100 ms after listening
            // began, they are taken for the start of a line.
            if (sent.empty()) is_whole = timeGetTime() - start > pause_between_lines;
            for (i32 n = 0; n < got; ++n) sent += char(bytes[n] & 0x7F);  // some send a parity bit in front
            heard = timeGetTime();
        }
        const size_t first = end_of_reading(sent, 0);
        // A whole line is enough by itself, otherwise the second is waited for. With "8000" and
        // "48000" on two lines, first is 4 and the search goes on from there to the end of
        // "48000".
        if ((is_whole ? first : end_of_reading(sent, first)) != sent.npos) break;
        // A scale that sends only once has no second line, so after 1200 ms of silence the first
        // one has to do.
        if (first != sent.npos && timeGetTime() - heard > silence_ms) break;
    }
    CloseHandle(device);
    take_reading(sent, value, unit);
}
