// Comparing texts.
#include "letters.h"

// Orders texts and answers -1, 0 or 1. compare goes by bytes and compare_letters by capitals from
// the letter table; the cmp functions choose between them and, where they take n, look at the
// first n characters only. cmpbuf compares plain memory and cmpbz matches a pattern.
static int sign(int value) { return (value > 0) - (value < 0); }

// A text sorts before its continuation.
static int compare(std::string_view a, std::string_view b)
{
    int order = memcmp(a.data(), b.data(), std::min(a.size(), b.size()));
    return order ? sign(order) : (a.size() > b.size()) - (a.size() < b.size());
}

static int compare_letters(std::string_view a, std::string_view b)
{
    for (size_t i = 0; i < a.size() && i < b.size(); ++i) {
        int order = letters.upper[uchar(a[i])] - letters.upper[uchar(b[i])];
        if (order) return sign(order);
    }
    return (a.size() > b.size()) - (a.size() < b.size());
}

// A negative n counts as 0, and two empty beginnings are equal.
static std::string_view first(ctext text, int n) { return text.line().substr(0, size_t(std::max(n, 0))); }

int cmpb(ctext a, ctext b) { return compare(a.line(), b.line()); }

int cmpbn(ctext a, ctext b) { return compare_letters(a.line(), b.line()); }

int cmpbc(ctext a, ctext b, int n) { return compare(first(a, n), first(b, n)); }

int cmpbcn(ctext a, ctext b, int n) { return compare_letters(first(a, n), first(b, n)); }

int cmpbuf(const void* a, const void* b, int n) { return n > 0 ? sign(memcmp(a, b, size_t(n))) : 0; }

// '?' needs a character, '*' accepts any rest. The star is tested before the ends, so "AB*"
// matches "AB", while "A?" against "A" gives 1.
int cmpbz(ctext pattern, ctext text)
{
    std::string_view wanted = pattern.line(), found = text.line();
    for (size_t i = 0;; ++i) {
        if (i < wanted.size() && wanted[i] == '*') return 0;
        if (i >= wanted.size() || i >= found.size()) return (i < wanted.size()) - (i < found.size());
        if (wanted[i] != '?' && wanted[i] != found[i]) return uchar(wanted[i]) < uchar(found[i]) ? -1 : 1;
    }
}
