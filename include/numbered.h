// Records that people know by their number alone, like stacks of hay: typed on a prompt, or picked from a list.
#pragma once
#include <functional>
#include "picklist.h"

struct Numbered {
    u16 dbcur;
    u16 file;            // its first index is that of the numbers
    const char* called;  // "Stack"
    std::vector<ListedColumn> columns;
    std::function<void(PickList& list, DMA address, MMD* record)> row;
    std::function<bool(MMD* record)> is_wanted = {};       // none: all of them
    std::function<std::string(MMD* record)> why_not = {};  // told when the number names another one
};

#pragma GCC visibility push(default)
// The text on the current prompt: a number, its beginning, or a pattern. Flags LK_, results RES_; 0 = none. The cursor
// stays where an entry is refused.
DMA enter_numbered(u32 flags, const Numbered& what);
// A crop, by any word that its index has: of its number, its grower, land or variety. Closed ones with "/C" behind it. Of
// that grower and variety, 0 = any; the crop year changes nothing.
DMA getcrop(u32 flags, DMA grower, DMA variety, u16 crop_year);
// Opens a screen to add a record that isn't there; 0 = nothing was filed.
DMA add_on_its_screen(ctext screen_name);
#pragma GCC visibility pop
