// What is on hand of an item: its stock lines, in the order in which their goods came.
#pragma once
#include "items.h"
#include "moves.h"

using Worth = __int128;  // a cost times a quantity
constexpr Worth one_cent = 1000000;
i64 divided(Worth value, i64 divisor);  // rounded; divisor 0: 0
inline i64 in_cents(Worth worth) { return divided(worth, i64(one_cent)); }

// Taken out of the item's record, changed, and put back in one piece.
class StockLines
{
public:
    explicit StockLines(MMD* item);
    void store(MMD* item, bool are_alike);  // they show the average of what all of them cost

    void add(const Moved& move);
    i64 new_number() const { return last_ + 1; }
    i64 cents() const;
    i64 average_of(i64 quantity) const;  // cents, by all that are there

    std::vector<StockLine> lines;

private:
    void join_oldest();

    i64 last_;
};
