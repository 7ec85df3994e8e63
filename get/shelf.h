// The stock of one item, while it is planned what leaves it and comes to it.
#pragma once
#include <functional>
#include "stock_lines.h"

class Shelf
{
public:
    Shelf(MMD* item, u16 flags);

    Worth issue(const ToMove& wanted, i64 quantity);  // answers what they have cost
    void receive(const ToMove& wanted, i64 quantity, i64 cents);
    Moves later_costs();

    const DMA item;
    const u16 flags;
    const i64 cost;    // as the item says
    Moves moves = {};  // one for each stock line

private:
    struct Leaving {
        const bool is_free;  // nothing is posted for them: the others are worth what was paid for these
        i64 open;            // not found yet
        i64 found = 0;
        Worth worth = 0;
        i64 add(Worth more);  // answers how many cents more that is: what is rounded off goes with the next ones
    };
    using HowMany = std::function<i64(const StockLine&)>;

    void note(const Moved& move);
    void clear_empty();
    void fill_missing();
    i64 moved_before(const ToMove& wanted, const StockLine& line) const;
    void take(Leaving& leaving, const HowMany& how_many);
    void cost_as_average(Leaving& leaving, const StockLines& before, const StockPlace& here);
    void run_short(Leaving& leaving, StockPlace at);
    void put(Moved goods);

    StockLines stock_;
};
