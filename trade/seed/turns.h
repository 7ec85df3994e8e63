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
    bool is_typed = false;  // that cost

    auto order() const { return std::tuple(when.filed, comes, when, stock, by, is_typed); }
    bool operator<(const Turn& other) const { return order() < other.order(); }
};
using Turns = std::map<Turn, Heap>;

bool is_process(MMD* document);
std::vector<SeedMove> moves_of(
    MMD* document);             // null: none; nor has one that only promises something, or waits for its seed
When behind(const When& when);  // after all else that was filed with it
// What a line has done. Money may be for several loads that came earlier.
Turns turns_of(u16 dbcur, const SeedMove& line, MMD* document);
// From the beginning. What documents don't explain was there before them. own: has done what it said before, however it
// stands on file by now; null: nothing.
using OnTurn = std::function<void(const Turn&, const Heap&, bool is_own)>;
void each_turn(u16 dbcur, const Seed& seed, DMA own, MMD* before, const OnTurn& use);
bool is_counted(MMD* stock);  // a lot, or a variety that has none

}  // namespace seed
#pragma GCC visibility pop
