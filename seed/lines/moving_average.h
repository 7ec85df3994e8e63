// What seed costs whoever takes it, worked out from all that a stock has ever had: nothing but its moves decides. So who
// corrects something and corrects it back has everything as it was.
#pragma once
#include <deque>
#include <functional>
#include <map>
#include <span>
#include <tuple>
#include <vector>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// By the elements of the cost, as lots keep it.
Worth operator+(Worth a, const Worth& b);
Worth operator-(Worth a, const Worth& b);
i64 sum(const Worth& worth);
Worth part_of(const Worth& worth, i64 factor, i64 divisor);

i64 rounding(i64 quantity);                          // unit costs are rounded, twice between units: cents it may be off
Worth or_nothing(const Worth& worth, i64 quantity);  // that seed has cost

struct Heap {
    i64 quantity = 0;
    Worth worth{};
    bool operator==(const Heap&) const = default;
};
Heap operator+(const Heap& a, const Heap& b);
Heap operator-(const Heap& a, const Heap& b);
// Seed costs what its lot does when a document is filed, whatever day stands on it: so that is the order in which it came.
struct When {
    DMA filed = 0;  // the document's address; of a load that was added to it, a later one. 0: from the beginning
    u16 line = 0;   // of a load; from rests on of what was missing of it, and came later
    u16 day = 0;    // may be corrected: it is the same seed
    DMA left = 0;   // of a load that isn't in its lot any more: since then the money for it is anybody's
    static constexpr u16 rests = 10000;
    bool is_load() const { return line % rests != 0; }  // on a receiver
    auto operator<=>(const When& other) const { return order() <=> other.order(); }
    bool operator==(const When& other) const { return order() == other.order(); }

private:
    std::tuple<DMA, u16, u16> order() const { return {filed, line, filed ? u16(0) : day}; }
};
constexpr DMA being_filed = DMA(-1);  // after all others
using Heaps = std::map<When, Heap>;
Heap all_of(const Heaps& heaps);

struct Taking {
    i64 quantity = 0;      // below 0: it came back
    Worth has{};           // what it cost until now
    bool stays = false;    // at that, whatever it should
    bool is_void = false;  // it would take part, if it came back
    DMA document = 0, came_back_of = 0;
    DMA filed = 0;                              // as When
    std::function<bool(DMA filed)> makes = {};  // what came by that was made of this, since
};

struct Bears {
    Worth worth{};
    i64 missing = 0;         // so much hadn't come yet,
    Worth told{};            // and counted as what the lot had cost before
    bool is_told = false;    // false: it had never cost anything
    i64 taken = 0;           // with all that was before; each has its rounded cost, and the next ones bear the rest
    bool was_short = false;  // when it was taken, not all was there

    bool is_known() const { return !missing || is_told; }
    Worth all() const { return worth + told; }
};

// Takings in their order. lost: what an empty stock would be worth of which nobody has taken.
std::deque<Bears> costs_of(const Heaps& came, std::span<const Taking* const> takings, Worth* lost = nullptr);
// What seed costs by now that isn't there, where that isn't what the rest costs. Quantity 0: it is.
Heap price_of_missing(const Heaps& came, std::span<const Taking* const> takings);
// What one costs from now on. Of what hasn't come yet nobody knows better than what he was told.
Worth cost_from_now(const Taking& taking, const Bears& before, const Bears& now);

}  // namespace seed
#pragma GCC visibility pop
