// Unit prices on prompts that show two, four or more decimals. Those with more than four are filed with their point, and
// what many of them come to is worked out with all of it.
#pragma once
#include "kept.h"

#pragma GCC visibility push(default)
namespace document
{

// Unit prices have four decimals. A prompt that shows two keeps the filed price on the one behind it, when that
// has no label of its own: what nobody touched stays as it was.
bool shows_cents(u16 prompt);
UnitPrice price_at(u16 prompt, u16 line);
void put_price(u16 prompt, u16 line, UnitPrice price, ctext zero = "0");
void show_filed_price(u16 prompt, u16 line, const uchar* filed);
UnitPrice filed_price(const uchar* filed);  // those of prompts with more decimals are filed with their point
// A minus that stands before a price was typed since the line was filed; own is its number there, 0 that of a new one.
bool has_new_minus(MMD* filed, int prices, u16 own);
void fit_price_decimals(Kept& m, u16 prompt);  // to the company's setting, when the screen starts

// Costs, and prices of kits' parts, have four decimals on every screen.
inline UnitPrice cost_at(u16 prompt, u16 line) { return UnitPrice(cents_at(prompt, line)); }
inline void put_cost(u16 prompt, u16 line, UnitPrice cost, ctext zero = "")
{
    put_cents(prompt, line, i64(cost), zero);
}

// With more than four
int price_decimals(u16 prompt);  // 2, 4, 5 or 6
i64 amount_of(u16 prompt, u16 line, Quantity quantity);
void put_exact_price(u16 prompt, u16 line, UnitPrice price);  // also where the prompt shows only its cents
void put_price_for(u16 prompt, u16 line, Cents amount, Quantity quantity);
// What comes back has the minus before its number, and its sum is typed without one.
void take_sign(u16 amount, u16 price, u16 line, Quantity quantity);

}  // namespace document
#pragma GCC visibility pop
