// What has happened to a record: bits of its words, or codes among those that the clerk types.
#include "kept.h"

namespace document
{

u32 Status::of(MMD* record) const
{
    if (!record) return 0;
    if (codes) return read(fdget(record, codes, 1));
    // A place of 0 means that there is no such word, and it adds no bits. With 5 in the lower and
    // 2 in the upper word this gives 0x20005.
    return u32(at ? fixget<u16>(record, at) : 0) | u32(high ? fixget<u16>(record, high) : 0) << 16;
}

// Starts from the text that is there, so codes that have no entry in marks stay in it. The index
// of a mark is the number of its bit, and an empty entry is passed over.
static std::string with_marks(const Status& status, ctext shown, u32 bits)
{
    uchar text[2050];
    cpn(shown, text, 2049);
    for (size_t bit = 0; bit < status.marks.size(); ++bit) {
        if (!status.marks[bit]) continue;
        if (bits >> bit & 1)
            SetFlagString(text, 2049, status.marks[bit]);
        else
            ClearFlagString(text, status.marks[bit]);
    }
    return reinterpret_cast<char*>(text);
}

void Status::put(MMD* record, u32 bits) const
{
    if (codes) fdput(record, codes, 1, with_marks(*this, fdget(record, codes, 1), bits).c_str());
    if (at) fixput<u16>(record, at, u16(bits));
    // Without a second word the upper 16 bits are dropped.
    if (high) fixput<u16>(record, high, u16(bits >> 16));
}

u32 Status::read(ctext shown) const
{
    if (!codes) return btflag(shown);
    u32 bits = 0;
    for (size_t bit = 0; bit < marks.size(); ++bit)
        if (marks[bit] && CheckFlagString(shown, marks[bit])) bits |= 1u << bit;
    return bits;
}

std::string Status::shown(MMD* record) const
{
    if (codes) return text_in(record, codes);
    const u32 bits = of(record);
    return bits ? reinterpret_cast<char*>(flagtb(bits)) : "";
}

std::string Status::without(ctext shown, u32 bits) const
{
    // Bits 5 without 4 leave 1. Where codes are used, other codes in the text outlast this.
    const u32 left = read(shown) & ~bits;
    return codes ? with_marks(*this, shown, left) : reinterpret_cast<char*>(flagtb(left));
}

}  // namespace document
