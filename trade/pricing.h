// What a customer pays for an item: prices that he alone has, the item's price table, his discount, and sales.
#pragma once
#include <optional>
#include "../document/document.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct PriceQuestion {
    u16 dbcur;
    MMD* item;
    MMD* customer;      // null: nobody has prices of his own
    std::string level;  // of the price table
    Quantity quantity;
    i64 after_discount;  // what his own discount leaves, as a share of undiscounted
    u16 day;
};
constexpr i64 undiscounted = 1'000'000;
struct PriceAnswer {
    UnitPrice price = 0;
    bool is_listed = false;  // the level has a price in the table
    bool is_special = false;
    std::string level;  // he may have another one for this item
    GL income{};        // account of the price, else the item's
    char taxable = 0;   // 'Y', 'N', or nothing said
    bool was_sold = false;  // and comes back: it was taxed like that, whoever pays no tax by now
};
PriceAnswer price_for(const PriceQuestion& asked);
UnitPrice usual_price(u16 dbcur, MMD* item);  // of one, where nothing was agreed

// An amount that was typed where the name of a level stands is no price: nobody would pay it. Columns of a price list.
void warn_of_price_as_level(u16 levels, u16 prices, u16 line);
// An item's own price was typed: where its levels have the same one, that follows. The item as it is on file, if it is.
void take_price_along(MMD* item, u16 own, u16 levels, u16 prices);

}  // namespace trade
#pragma GCC visibility pop
