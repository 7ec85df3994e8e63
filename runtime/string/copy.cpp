// Copying texts and joining them.
#include "letters.h"
#include <cstdarg>

// Copies, joins, cuts and fills texts. put does the bounded copying for the others and takes a
// text from here when it is given no target. Each thread has 32 such texts in turn, so a result is
// overwritten by the 32nd request after it and must be copied if it is to last longer.
extern "C" uchar* krt_result_text(void)
{
    thread_local uchar texts[32][result_size + 1];
    thread_local unsigned next = 0;
    uchar* text = texts[next++ % 32];
    *text = 0;
    return text;
}

// target needs max + 1 bytes, for the null. memmove lets text be a part of target itself.
uchar* put(std::string_view text, uchar* target, int max)
{
    if (!target) target = krt_result_text(), max = std::min(max, result_size);
    size_t n = std::min(text.size(), size_t(std::max(max, 0)));
    if (n) memmove(target, text.data(), n);
    target[n] = 0;
    return target;
}

uchar* cpn(ctext source, uchar* target, int max) { return put(source.line(), target, max); }

uchar* cpc(ctext source, uchar* target, int max) { return put(source.whole(), target, max); }

// The parts end with a null pointer, which callers must pass. max is for the whole text: "abc" and
// "defg" with max 5 give "abcde".
uchar* cpcat(int max, uchar* target, ctext part, ...)
{
    int used = lenstr(target);
    if (used > max) target[used = std::max(max, 0)] = 0;

    va_list parts;
    va_start(parts, part);
    for (ctext next = part; next.given(); next = va_arg(parts, const uchar*)) {
        std::string_view text = next.line();
        put(text, target + used, max - used);
        // Counts only what fitted, so that later parts add nothing to a full text.
        used += int(std::min(text.size(), size_t(max - used)));
    }
    va_end(parts);
    return target;
}

void cpbuf(const void* source, void* target, int n)
{
    if (n > 0) memmove(target, source, size_t(n));
}

void nulls(void* buffer, int n)
{
    if (n > 0) memset(buffer, 0, size_t(n));
}

void fill(uchar* buffer, int n, uchar c)
{
    if (n > 0) memset(buffer, c, size_t(n));
}

uchar* _chars(uchar* buffer, uchar c, int count, int max)
{
    count = std::clamp(count, 0, buffer ? max : std::min(max, result_size));
    buffer = buffer_or_result(buffer);
    fill(buffer, count, c);
    buffer[count] = 0;
    return buffer;
}

int len(ctext text) { return int(text.line().size()); }

int lenstr(ctext text) { return int(text.whole().size()); }

uchar* fndend(uchar* text)
{
    int n = lenstr(text);
    return text + std::max(n - 1, 0);
}

// Places count from 1, both ends included, and negative ones from the end: -3 to -1 of "abcdef" is
// 4 to 6, "def". A range that ends up empty gives an empty text.
uchar* sinstr(ctext text, int from, int to, uchar* buffer)
{
    std::string_view line = text.line();
    int n = int(line.size());
    if (from < 0) from += n + 1;
    if (to < 0) to += n + 1;
    from = std::max(from, 1);
    to = std::min(to, n);
    return put(to < from ? std::string_view() : line.substr(size_t(from - 1), size_t(to - from + 1)), buffer,
               result_size);
}

// Pieces count from 1: the second of "a,b,c" is "b". A number without a piece gives an empty text.
uchar* GetSeg(ctext text, int n, uchar separator)
{
    std::string_view rest = separator == 255 ? text.whole() : text.line();
    for (int piece = 1;; ++piece) {
        size_t end = rest.find(char(separator));
        if (piece == n) return put(rest.substr(0, end), nullptr, result_size);
        if (end == rest.npos) return krt_result_text();
        rest.remove_prefix(end + 1);
    }
}
