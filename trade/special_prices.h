// What a customer alone pays for an item, for a time.
#pragma once
#include <optional>
#include "../document/document.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct SpecialPrice {
    std::string price, level;
    std::optional<i64> left;  // of the usual price, 100 % = undiscounted
    bool is_agreed() const { return !price.empty() || left || !level.empty(); }
};
SpecialPrice special_price(MMD* customer, MMD* item, u16 day);

// A price in whole cents stays one; finer ones keep their decimals, or screws would cost nothing.
UnitPrice discounted(UnitPrice price, i64 left, i64 whole);

// What he pays for what others pay that price for: his own price or share of it, less his discount.
UnitPrice agreed_price(MMD* item, const SpecialPrice& special, UnitPrice usual, i64 after_discount);

// Between two prices of the same thing: he pays the lower one while there is a sale.
UnitPrice sale_price(MMD* item, u16 day, UnitPrice price);

}  // namespace trade
#pragma GCC visibility pop
