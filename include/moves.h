// What documents do to goods in stock. Goods that came together are a stock line of their item, and worth what is paid for
// those of them that are there. A line of a document keeps each of its moves, and gives back just that when it ends. What it
// posts for its goods beyond what they are worth by its moves is cost of sales of its own day: of those that were sold before
// they came, or before their bill was put right.
#pragma once
#include <algorithm>
#include <optional>
#include <span>
#include <vector>
#include "types.h"

struct StockPlace {
    DMA serial = 0, lot = 0, location = 0;
    DMA source = 0;  // document on which they came
    bool same_stock(const StockPlace& o) const { return serial == o.serial && lot == o.lot && location == o.location; }
};

struct StockLine {
    i64 number;           // of its item's, and never that of another one
    i64 quantity, cents;  // 4 decimals; below nothing: sold, and not there yet
    StockPlace at;
};

// The last stock line has no goods. All places have one average cost: this is what goods that left some of them had cost
// beyond it.
constexpr i64 evened_out = i64(1) << 40;

struct Moved {
    DMA item = 0;
    i64 stock_line = 0;           // none: what no goods bear, cost of sales or the work in a kit; or nothing has moved
    i64 quantity = 0, cents = 0;  // negative when they leave
    StockPlace at = {};           // its stock line may be used up by now
    Moved operator-() const { return {item, stock_line, -quantity, -cents, at}; }
};
using Moves = std::vector<Moved>;
inline bool moved_no_goods(const Moves& moves)
{
    return std::ranges::all_of(moves, [](const Moved& one) { return !one.quantity; });
}

inline i64 cents_of(const Moves& moves)  // that the stock account gains
{
    i64 cents = 0;
    for (const Moved& one : moves) cents += one.cents;
    return cents;
}

struct ToMove {
    DMA item;
    StockPlace at;
    i64 quantity;                   // as counted in stock; negative when they leave
    std::optional<i64> cents = {};  // that the stock account gains; none: what they cost
    i64 price = 0;                  // of one: money is kept as that, and some cost a part of it
    u16 flags = 0;                  // STOCK_ and those of the item
    // What had moved, and for how many of them: by the same line until it was corrected, else by the sale or the bill whose
    // goods come back or go back.
    std::span<const Moved> moved_before = {};
    i64 quantity_before = 0;
};

#pragma GCC visibility push(default)
// What would move, and what one costs. Changes nothing.
Moves plan_moves(const ToMove& wanted, i64& cost);
// False, here and below: somebody else holds what must change. The clerk was told, and nothing may be filed.
bool make_moves(const Moves& moves);
// Both, and the item notes what it costs.
bool move_stock(const ToMove& wanted, i64& cost, Moves& moved);
// How much more or less stock lines are worth once a document is gone: nothing without goods, and where goods are missing, what
// others cost that are there.
Moves plan_later_costs(DMA item);
// A bill that ends had told that this is what one costs. Now its item says what the newest goods cost, and work what it did.
bool forget_cost(DMA item, i64 told, i64 before);
#pragma GCC visibility pop
