// What is on hand of an item: a line for each serial number, lot, location and source, with what its goods cost.
#pragma once
#include "items.h"

constexpr __int128 one_cent = 1000000;     // of a cost times a quantity
i64 divided(__int128 value, i64 divisor);  // rounded; divisor 0: 0
inline bool same_cost(i64 a, i64 b) { return std::abs(a - b) <= 1; }  // but for what was rounded

struct StockLine {
    i64 cost, quantity;
    DMA serial, lot, location, source;
    // When they came: what others pay or get for theirs may move what these cost. Of missing ones another than their cost
    // says that their vendor has them: their bill's, where the others had made up for what he gave, else 0.
    i64 paid = cost;
    bool same_stock(const StockLine& o) const { return serial == o.serial && lot == o.lot && location == o.location; }
    __int128 worth() const { return __int128(cost) * quantity; }
    bool went_back() const { return quantity < 0 && paid != cost; }
};

// Goods of a bill that have left. Where it has told since what they cost, or was corrected, it has posted the difference as
// cost of sales.
struct Gone {
    i64 posted, cost;  // of one: when it left, and by now
    i64 quantity;
    DMA by;
    bool went_back = false;  // to their vendor: nobody has sold them
};

// The stock lines of an item, taken out of its record, changed, and put back in one piece.
class StockLines
{
public:
    explicit StockLines(MMD* item);
    void store();

    __int128 worth() const
    {
        __int128 sum = 0;
        for (const StockLine& line : lines) sum += line.worth();
        return sum;
    }
    __int128 in_books() const { return worth() + rest_; }
    void follow_books(__int128 posted, size_t just_come = size_t(-1));
    i64 pieces() const
    {
        i64 count = 0;
        for (const StockLine& line : lines) count += line.quantity;
        return count;
    }
    i64 average(i64 but = 0, __int128 their_worth = 0) const  // 0 = nothing is there
    {
        return pieces() > but ? std::max<i64>(divided(worth() - their_worth, pieces() - but), 0) : 0;
    }

    void add(const StockLine& line);
    void note_gone(const Gone& one);
    void share(__int128 worth, __int128 posted, bool are_alike);
    void settle(bool any_stock, bool only_at_cost = false);  // what is missing with what is there
    bool share_with_others(const StockLine& back);           // false: they are alone
    bool make_up(const StockLine& missing);                  // the rest of its bill; false: that is too little
    void give_back_again();                                  // of a corrected bill, which has just come
    std::vector<StockLine>::iterator place_of(DMA source);   // in front of what later documents have brought
    void stand_in_order(DMA source);                         // what a corrected bill has brought stands there again
    void join_parted();                                      // what was made dearer by the least bit

    // What was missing is there by now, and has cost what that does: the difference is cost of sales, as is worth that
    // nobody is left to have. False: what came last is used up.
    bool fill_missing(bool newest_first, DMA told_by);
    std::vector<Gone> fill_from_others(DMA ended);  // told by whoever brought them
    void sell_rest();
    void sell(__int128 worth) { cost_of_sales_ += worth; }
    i64 take_waiting();  // cents that wait for the next goods
    void wait(i64 cents) { rest_ += cents * i64(one_cent); }
    i64 take_cost_of_sales();  // in cents

    std::vector<StockLine> lines;
    std::vector<Gone> gone;

private:
    Gone fill(StockLine& missing, StockLine& there, DMA told_by);
    void take_on(__int128 more);
    void make_worth(size_t at, __int128 worth);
    void join(size_t at, const StockLine& other);
    void raise(size_t at, __int128 missing);
    void store_told();

    MMD* item_;
    i64 rest_;
    __int128 cost_of_sales_ = 0;
};
