// Rows that a report collects and sorts before it prints them.
#include "machine.h"

using namespace program;

namespace
{

constexpr u32 letters = 60;  // as much of a text as counts: long names often begin alike

u32 length_of(Type type) { return kind_of(type) == text ? letters : 8; }

// Bytes that compare as the numbers do.
void put_ordered(u64 bits, char* to)
{
    for (int i = 0; i < 8; ++i) to[i] = char(bits >> (56 - i * 8));
}
u64 take_ordered(const char* from)
{
    u64 bits = 0;
    for (int i = 0; i < 8; ++i) bits = bits << 8 | uchar(from[i]);
    return bits;
}

constexpr u64 sign = 1ull << 63;
u64 ordered(i64 value) { return u64(value) ^ sign; }
u64 ordered(double value)
{
    u64 bits;
    std::memcpy(&bits, &value, sizeof bits);
    return bits & sign ? ~bits : bits | sign;
}
double real_from(u64 bits)
{
    bits = bits & sign ? bits & ~sign : ~bits;
    double value;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

}  // namespace

// (0, type,size, ..., 0)
void TemporaryIndex::define(const Value* values, u32 count)
{
    *this = {};
    u32 place = 0;
    for (u32 i = 1; i + 1 < count; i += 2) {
        const i64 stated = values[i].number.whole;
        const Type type = stated > t_void && stated <= t_database ? Type(stated) : t_string;
        const u32 size = u32(std::clamp<i64>(values[i + 1].number.whole, 1, 4000));
        columns_.push_back({type, size, place, width_, length_of(type)});
        place += size;
        width_ += length_of(type);
    }
}

// (value,size, ..., address,size, 0)
void TemporaryIndex::add(const Value* values, const Call& call)
{
    const u32 address = call.count - 3;
    if (columns_.empty() || addresses_.size() == UINT32_MAX) return;
    const u32 row = rows();
    if (row % rows_in_block == 0) blocks_.push_back(std::make_unique<char[]>(size_t(rows_in_block) * width_));
    char* const to = blocks_.back().get() + row % rows_in_block * size_t(width_);
    for (u32 i = 0; i < columns_.size() && i * 2 < address; ++i)
        put(columns_[i], values[i * 2], call.kind(i * 2), to + columns_[i].from);
    addresses_.push_back(DMA(values[address].number.whole));
}

// Capitals, and letters with accents beside those without: "Elan" with one beside "Elan" without.
static char sorted_as(uchar letter)
{
    constexpr std::string_view from_128 = "CUEAAAACEEEIIIAAEAAOOOUUYOU", from_160 = "AIOUNN";
    if (letter >= 128 && letter - 128u < from_128.size()) return from_128[letter - 128u];
    if (letter >= 160 && letter - 160u < from_160.size()) return from_160[letter - 160u];
    return char(std::toupper(letter));
}

void TemporaryIndex::put(const Column& column, const Value& value, Kind kind, char* to) const
{
    const std::string_view written = kind == text ? std::string_view(value.text, value.size) : std::string_view();
    switch (kind_of(column.type)) {
        case text: {
            const std::string made = kind == whole  ? std::to_string(value.number.whole)
                                     : kind == real ? text_of(value.number.real)
                                                    : "";
            const std::string_view from = kind == text ? written : made;
            const size_t count = std::min<size_t>(from.size(), letters);
            uchar accents = 0;  // who differs by them alone stands beside, but not among the others
            for (size_t i = 0; i < count; ++i) {
                to[i] = sorted_as(uchar(from[i]));
                if (uchar(from[i]) >= 128) accents = uchar(accents * 31 + uchar(from[i]) + i);
            }
            std::memset(to + count, 0, letters - count);
            if (accents) to[letters - 1] = char(accents);
            return;
        }
        case real:
            put_ordered(ordered(kind == real    ? value.number.real
                                : kind == whole ? double(value.number.whole)
                                                : real_of(written)),
                        to);
            return;
        default:
            put_ordered(ordered(kind == whole  ? value.number.whole
                                : kind == real ? i64(value.number.real)
                                               : whole_of(written)),
                        to);
    }
}

void TemporaryIndex::sort()
{
    if (order_.size() == addresses_.size()) return;
    order_.resize(addresses_.size());
    for (u32 i = 0; i < order_.size(); ++i) order_[i] = i;
    std::stable_sort(order_.begin(), order_.end(),
                     [this](u32 a, u32 b) { return std::memcmp(filed(a), filed(b), width_) < 0; });
}

u32 TemporaryIndex::first_at_least(const Value& value, Kind kind) const
{
    if (columns_.empty()) return 0;
    char key[letters];
    put(columns_[0], value, kind, key);
    u32 from = 0, to = rows();
    while (from < to) {
        const u32 middle = from + (to - from) / 2;
        if (std::memcmp(bytes(middle), key, columns_[0].length) < 0)
            from = middle + 1;
        else
            to = middle;
    }
    return from;
}

const TemporaryIndex::Column* TemporaryIndex::column_at(u32 place) const
{
    for (const Column& column : columns_)
        if (place >= column.place && place < column.place + column.size) return &column;
    return nullptr;
}

std::string TemporaryIndex::value(u32 row, const Column& column) const
{
    const char* from = bytes(row) + column.from;
    if (kind_of(column.type) == text) return {from, strnlen(from, letters)};
    const u64 bits = take_ordered(from);
    return kind_of(column.type) == real ? text_of(real_from(bits)) : std::to_string(i64(bits ^ sign));
}

i32 TemporaryIndex::number(u32 row, Type of) const
{
    for (const Column& column : columns_)
        if (column.type == of) return i32(i64(take_ordered(bytes(row) + column.from) ^ sign));
    return 0;
}

i32 TemporaryIndex::line(u32 row) const { return number(row, t_line); }
u16 TemporaryIndex::database(u32 row) const { return u16(number(row, t_database)); }
