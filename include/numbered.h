// Records that people know by their number alone, like stacks of hay: typed on a prompt, or picked from a list.
#pragma once
#include <functional>
#include "picklist.h"

struct Numbered {
    u16 dbcur;
    u16 file;            // its first index is that of the numbers
    const char* called;  // "Stack"
    std::initializer_list<ListedColumn> columns;
    std::function<void(PickList& list, DMA address, MMD* record)> row;
    std::function<bool(MMD* record)> is_wanted = {};       // none: all of them
    std::function<std::string(MMD* record)> why_not = {};  // told when the number names another one
};

#pragma GCC visibility push(default)
// The text on the current prompt: a number, its beginning, or a pattern. Flags LK_, results RES_; 0 = none. The cursor
// stays where an entry is refused.
DMA enter_numbered(u32 flags, const Numbered& what);
#pragma GCC visibility pop
