// What is on hand of an item: its stock lines, in the order in which their goods came.
#pragma once
#include "items.h"
#include "moves.h"

constexpr __int128 one_cent = 1000000;     // of a cost times a quantity
i64 divided(__int128 value, i64 divisor);  // rounded; divisor 0: 0

// Taken out of the item's record, changed, and put back in one piece.
class StockLines
{
public:
    explicit StockLines(MMD* item);
    void store(MMD* item, bool are_alike);  // they show the average of what all of them cost

    void add(const Moved& move);
    i64 new_number() const { return last_ + 1; }
    i64 cents() const;

    std::vector<StockLine> lines;

private:
    void join_oldest();

    i64 last_;
};
