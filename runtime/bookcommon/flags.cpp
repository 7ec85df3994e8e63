// One table of letters for every flag word: digits are bits 0 to 9, the letters A to V bits 10 to 31.
#include "bookcommon.h"

static int bit_of_letter(uchar c)
{
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'z') c = uchar(c - 'a' + 'A');
    if (c >= 'A' && c <= 'V') return c - 'A' + 10;
    return -1;
}

// Signs without a meaning here are passed over: some texts mix flags with letters of their own. The next line has its own.
u32 btflag(ctext codes)
{
    u32 bits = 0;
    for (const uchar* p = codes; *p && *p != 255; ++p) {
        const int bit = bit_of_letter(*p);
        if (bit >= 0) bits |= 1u << bit;
    }
    return bits;
}

uchar* flagtb(u32 bits, uchar* out)
{
    if (!out) out = krt_result_text();
    uchar* p = out;
    for (int bit = 0; bit < 32; ++bit) {
        if (!(bits >> bit & 1)) continue;
        if (p != out) *p++ = ',';
        *p++ = uchar(bit < 10 ? '0' + bit : 'A' + bit - 10);
    }
    *p = 0;
    return out;
}
