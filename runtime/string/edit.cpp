// Changing texts in place.
#include "letters.h"

// Changes texts where they stand and returns the same pointer, so that calls can be nested. ucl
// and lcs map letters through tables, and the rmv functions mostly share keep_only or scrnch.
// These changes don't lengthen a text, so no size is asked for; insert does, and therefore works
// on a copy in a result text.
uchar* ucl(uchar* text)
{
    for (uchar* c = text; *c; ++c) *c = letters.upper[*c];
    return text;
}

uchar* lcs(uchar* text)
{
    for (uchar* c = text; *c; ++c) *c = letters.lower[*c];
    return text;
}

// Writing never gets ahead of reading, so no character is overwritten before it was looked at.
template <class Keep>
static uchar* keep_only(uchar* text, Keep keep)
{
    uchar* to = text;
    for (uchar* from = text; *from; ++from)
        if (keep(*from)) *to++ = *from;
    *to = 0;
    return text;
}

uchar* rmvwhite(uchar* text)
{
    return keep_only(text, [](uchar c) { return !is_blank(c); });
}

uchar* rmvnan(uchar* text)
{
    return keep_only(text, [](uchar c) { return is_letter(c) || is_digit(c); });
}

uchar* rmvnnm(uchar* text) { return keep_only(text, is_digit); }

uchar* rmvchr(uchar* text, ctext set)
{
    std::string_view unwanted = set.whole();
    return keep_only(text, [&](uchar c) { return unwanted.find(char(c)) == unwanted.npos; });
}

uchar* rmvled(uchar* text)
{
    int blanks = 0;
    while (is_blank(text[blanks])) ++blanks;
    return scrnch(text, blanks);
}

uchar* rmvtrl(uchar* text)
{
    int n = lenstr(text);
    while (n && is_blank(text[n - 1])) --n;
    text[n] = 0;
    return text;
}

uchar* rmvtrlz(uchar* text)
{
    int n = lenstr(text);
    // Without a point the zeroes count: "100" stays, while "12.50" becomes "12.5" and "3.00"
    // becomes "3".
    if (!memchr(text, '.', size_t(n))) return text;
    while (n && text[n - 1] == '0') --n;
    if (n && text[n - 1] == '.') --n;
    text[n] = 0;
    return text;
}

uchar* replace(uchar* text, uchar from, uchar to)
{
    for (uchar* c = text; *c; ++c)
        if (*c == from) *c = to;
    return text;
}

uchar* scrnch(uchar* text, int n)
{
    int size = lenstr(text);
    // The 1 more moves the closing null along; an n beyond the end empties the text.
    if (n > 0) memmove(text, text + std::min(n, size), size_t(size - std::min(n, size) + 1));
    return text;
}

uchar* insert(ctext text, uchar c, int n)
{
    std::string_view from = text.whole();
    // One character less than a result text holds leaves room for c.
    uchar* to = put(from, nullptr, result_size - 1);
    int size = lenstr(to);
    // n is the number of characters before c, so n equal to size appends it. Outside that range
    // the copy comes back unchanged.
    if (n < 0 || n > size) return to;
    memmove(to + n + 1, to + n, size_t(size - n + 1));
    to[n] = c;
    return to;
}
