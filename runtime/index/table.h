// Which indexes a company file has, and what their entries are made from.
#pragma once
#include "../record/columns.h"

namespace books
{

struct Source {  // what an entry is made from
    const uchar* image;
    DMA address;
    u16 edition;
    u32 line;  // the one that makes the entry
    const Linked& linked;
};

struct Column {
    u8 type, width;
    bool is_signed = false, drops_comma = false;
    const uchar* (*text)(const Source&, i32 slot) = nullptr;
    u64 (*value)(const Source&, i32 slot) = nullptr;
    i32 slot = 0;
};

struct Entries {                              // of a record
    u32 (*lines)(const Source&, i32 slot);    // how many lines are looked at; 0 = no entry
    bool (*counts)(const Source&, i32 slot);  // whether the line makes one; null = every one
    i32 slot;
};

struct Index {
    u16 file, number;
    db_index GBL::*member;  // null: reached through ixopen alone
    u8 of_editions;         // bit set
    Entries entries;
    std::array<Column, 5> columns;
};

const std::vector<const Index*>& indexes_of(u16 edition, u16 file);
const Index* index_of(u16 edition, u16 file, u16 number);
void describe(const Index& index, IXD& form);

}  // namespace books
