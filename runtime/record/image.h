// The image of a record: RCD, fixed part, elements in rising order (fields before relations), one closing 0 byte.
// Also the body of exchange messages, so nothing here trusts a length it reads.
#pragma once
#include "data.h"

namespace image
{

enum kind : u8 { field = 1, relation = 2 };

struct Head {  // in front of an element's bytes
    u8 kind;
    u16 number;
    u32 length;
} __attribute__((packed));
static_assert(sizeof(Head) == 7);

constexpr u32 empty_size = sizeof(RCD) + 1;
constexpr u32 largest = 1u << 30;

inline u32 order(u8 kind, u16 number) { return u32(kind) << 16 | number; }

inline RCD read_rcd(const uchar* bytes)
{
    RCD rcd;
    std::memcpy(&rcd, bytes, sizeof rcd);
    return rcd;
}

struct Element {
    u32 place;   // of its head; where it would stand when it is missing
    u32 length;  // of its bytes
    bool found;
    u32 data() const { return place + u32(sizeof(Head)); }
    u32 next() const { return found ? data() + length : place; }
};

// The first element that is not before the wanted one, looked for from a known place on.
inline Element find(const uchar* bytes, u8 kind, u16 number, u32 from = 0)
{
    const auto* rcd = reinterpret_cast<const RCD*>(bytes);
    const u32 end = rcd->RCD_el, wanted = order(kind, number);
    u32 place = from ? from : u32(sizeof(RCD)) + rcd->RCD_fixsiz;
    while (place + sizeof(Head) <= end) {
        const auto* head = reinterpret_cast<const Head*>(bytes + place);
        const u32 length = head->length, here = order(head->kind, head->number);
        if (length > end - place - sizeof(Head)) break;
        if (here >= wanted) return {place, here == wanted ? length : 0, here == wanted};
        place += u32(sizeof(Head)) + length;
    }
    return {place, 0, false};
}

// Whether bytes from a file or a message are an image through and through.
inline bool sound(const uchar* bytes, u64 size)
{
    if (size < empty_size) return false;
    const auto* rcd = reinterpret_cast<const RCD*>(bytes);
    const u32 end = rcd->RCD_el;
    if (rcd->RCD_siz > size || rcd->RCD_siz < empty_size || end != rcd->RCD_siz - 1 || bytes[end]) return false;
    if (rcd->RCD_fixsiz > end - sizeof(RCD)) return false;
    u32 place = u32(sizeof(RCD)) + rcd->RCD_fixsiz, last = 0;
    while (place < end) {
        if (end - place < sizeof(Head)) return false;
        const auto* head = reinterpret_cast<const Head*>(bytes + place);
        const u32 length = head->length, here = order(head->kind, head->number);
        if (here <= last || length > end - place - sizeof(Head) || !length) return false;
        place += u32(sizeof(Head)) + length;
        if (head->kind == field ? bytes[place - 1] != 0 : head->kind != relation || length % sizeof(DMA)) return false;
        last = here;
    }
    return true;
}

// ---- Reading, for keys and the like: the image is known to be sound and nobody changes it

inline const uchar* line_of(const uchar* text, u32 line)
{
    for (; line > 1; --line) {
        while (*text && *text != 255) ++text;
        if (!*text) return text;
        ++text;
    }
    return text;
}

inline const uchar* text(const uchar* bytes, u16 number, u32 line = 1)
{
    const Element element = find(bytes, field, number);
    return element.found ? line_of(bytes + element.data(), line) : bytes + reinterpret_cast<const RCD*>(bytes)->RCD_el;
}

inline u32 links(const uchar* bytes, u16 number) { return find(bytes, relation, number).length / u32(sizeof(DMA)); }

inline DMA link(const uchar* bytes, u16 number, u32 line = 1)
{
    const Element element = find(bytes, relation, number);
    if (line) --line;
    DMA address = 0;
    if (line < element.length / sizeof(DMA)) std::memcpy(&address, bytes + element.data() + line * 8, 8);
    return address;
}

// The value named -end, width bytes wide; bytes outside the fixed part read as 0.
inline u64 fixed(const uchar* bytes, u32 end, u32 width)
{
    const u32 size = reinterpret_cast<const RCD*>(bytes)->RCD_fixsiz;
    u64 value = 0;
    for (u32 i = 0; i < width; ++i) {
        const i64 at = i64(end) - width + i;
        if (at >= 0 && at < size) value |= u64(bytes[sizeof(RCD) + at]) << (8 * i);
    }
    return value;
}

}  // namespace image
