// All that has moved a stock of seed, in the order in which it was filed: whoever replays it finds what the seed costs.
#pragma once
#include <map>
#include <tuple>
#include "moving_average.h"
#include "paid_loads.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Turn {
    When when;
    bool comes;  // of what was filed together, seed leaves before any comes
    DMA stock;
    Taker by = {};          // where it leaves
    bool is_typed = false;  // what it costs then

    auto order() const { return std::tuple(when.filed, comes, when, stock, by, is_typed); }
    bool operator<(const Turn& other) const { return order() < other.order(); }
};
using Turns = std::map<Turn, Heap>;

bool is_counted(MMD* stock);  // a lot, or a variety that has none
bool is_process(MMD* document);
// Null moves none, nor does what only promises something, or waits for its seed.
std::vector<SeedMove> moves_of(MMD* document);
Turns turns_of(u16 dbcur, MMD* document, const SeedMove& line);  // money may be for several loads that came earlier
// Of a stock, from the beginning: what no document explains was there before them. The one that is being filed counts as it
// was before; null: it doesn't.
Turns all_turns(u16 dbcur, const Seed& seed, DMA document, MMD* as_it_was);

}  // namespace seed
#pragma GCC visibility pop
