// Unit prices whose prompt shows more than four decimals: they are filed with their point, and what many of them come
// to is worked out with all of it.
#pragma once
#include "kept.h"

#pragma GCC visibility push(default)
namespace document
{

// Unit prices have four decimals. A prompt that shows two keeps the filed price on the one behind it, when that
// has no label of its own: what nobody touched stays as it was.
bool shows_cents(u16 prompt);
i64 price_at(u16 prompt, u16 line);
void put_price(u16 prompt, u16 line, i64 price, ctext zero = "0");
void show_filed_price(u16 prompt, u16 line, const uchar* filed);
i64 filed_price(const uchar* filed);           // those of prompts with more decimals are filed with their point
void fit_price_decimals(Kept& m, u16 prompt);  // to the company's setting, when the screen starts

// With more than four
int price_decimals(u16 prompt);  // 2, 4, 5 or 6
i64 amount_of(u16 prompt, u16 line, i64 quantity);
void put_exact_price(u16 prompt, u16 line, i64 price);  // also where the prompt shows only its cents
void put_price_for(u16 prompt, u16 line, i64 amount, i64 quantity);

}  // namespace document
#pragma GCC visibility pop
