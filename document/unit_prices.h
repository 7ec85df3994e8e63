// Unit prices whose prompt shows more than four decimals: they are filed with their point, and what many of them come
// to is worked out with all of it.
#pragma once
#include "document.h"

#pragma GCC visibility push(default)
namespace document
{

int price_decimals(u16 prompt);  // 2, 4, 5 or 6
i64 amount_of(u16 prompt, u16 line, i64 quantity);
void put_exact_price(u16 prompt, u16 line, i64 price);  // also where the prompt shows only its cents
void put_price_for(u16 prompt, u16 line, i64 amount, i64 quantity);

}  // namespace document
#pragma GCC visibility pop
