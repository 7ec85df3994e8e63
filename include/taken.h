// What a document had taken of goods that all leave at one cost: it is corrected, or brought back, and takes as many again
// at what those have cost. Only what is added costs what it does today.
#pragma once
#include <map>
#include "get.h"

using TakenBefore = std::map<DMA, std::vector<Moved::Taken>>;  // by item

#pragma GCC visibility push(default)
// As move_stock does, and leaves in "before" what is still to be taken again.
DMA move_stock_again(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* cost,
                     doubleint* price, DMA document, std::optional<i64> posted, std::vector<Moved>& moved,
                     TakenBefore& before);
#pragma GCC visibility pop
