// Sales orders and quotes: what all editions keep alike. The rest stands in item_so.h and seed_so.h, for the
// programs that keep them.
#pragma once

namespace rec::so
{
constexpr int file = 21;

// Fields
constexpr int number = 1;  // an order and a quote may share one

// Relations
constexpr int customer = 1;  // link NAME

// Fixed values and their widths
constexpr int date = -2, date_w = 2;         // day number; order or quote date
constexpr int expires = -10, expires_w = 2;  // day number
// Bits of the status, wherever that stands
constexpr int f_void = 0x1;
constexpr int f_closed = 0x2;  // quote taken
constexpr int f_quote = 0x20;
}  // namespace rec::so
