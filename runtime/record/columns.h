// Keys as callers see them, and as they are stored: turned so that bytes compare as the columns do.
#pragma once
#include "databases.h"

namespace books
{

// Bits of IXD forms: column i holds signed numbers; a comma in front of its text does not count.
constexpr u64 signed_column(u32 i) { return 1ull << i; }
constexpr u64 no_comma(u32 i) { return 1ull << (i + 16); }

inline void turn_number(const uchar* from, uchar* to, u32 width, bool is_signed)
{
    for (u32 i = 0; i < width; ++i) to[i] = from[width - 1 - i];
    if (is_signed) to[0] ^= 0x80;
}

inline void turn_back(const uchar* from, uchar* to, u32 width, bool is_signed)
{
    for (u32 i = 0; i < width; ++i) to[width - 1 - i] = from[i];
    if (is_signed) to[width - 1] ^= 0x80;
}

inline bool is_blank_key(const uchar* bytes, u32 size)
{
    for (u32 i = 0; i < size; ++i)
        if (bytes[i]) return false;
    return true;
}

// Stores the key; answers the length up to the end of the last column that it fills.
inline u32 turn_key(const IXD& index, const uchar* key, uchar* stored)
{
    u32 filled = 0;
    std::memset(stored, 0, index.key_size);
    for (u32 i = 0; i < index.columns; ++i) {
        const u32 place = index.place[i], width = index.length[i];
        if (index.type[i] == COLUMN_TEXT) {
            const uchar* text = key + place;
            if (index.forms & no_comma(i) && *text == ',') ++text;
            key_form(text, u32(key + place + width - text), stored + place, width);
            if (stored[place]) filled = place + width;
        } else {
            turn_number(key + place, stored + place, width, index.forms & signed_column(i));
            if (!is_blank_key(key + place, width)) filled = place + width;
        }
    }
    return filled;
}

inline void turn_key_back(const IXD& index, const uchar* stored, uchar* key)
{
    std::memcpy(key, stored, index.key_size);
    for (u32 i = 0; i < index.columns; ++i)
        if (index.type[i] != COLUMN_TEXT)
            turn_back(stored + index.place[i], key + index.place[i], index.length[i], index.forms & signed_column(i));
}

}  // namespace books
