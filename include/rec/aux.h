// Serial numbers, lots and locations of items.
#pragma once

namespace rec::aux
{
constexpr int file = 24;

// Fields
constexpr int number = 1, description = 2, serial_text = 3;  // serial_text: directory column "Serial#"
constexpr int pallet_tags = 10, pallet_quantity = 11;        // lines, 4 implied decimals; floral

// Relations
constexpr int place = 1, item = 2, profit_centre = 3;  // link; place shown as "Location"; item empty = any item
constexpr int orders_in = 4, orders_out = 5;           // links PO, SO; kept by other programs

// Fixed values and their widths
constexpr int flags = -2, flags_w = 2;
constexpr int f_dormant = 0x1;
constexpr int f_serial = 0x2;
constexpr int f_location = 0x8;  // neither = lot
constexpr int f_amount = 0x10;
// 4 implied decimals; also the balance of a gift certificate; kept by other programs
constexpr int on_hand = -6, on_hand_w = 4;
// 4 implied decimals; the whole count; holds as long as on_hand says the same, which ends at 214,748 units; kept by
// other programs
constexpr int long_on_hand = -14, long_on_hand_w = 8;
}  // namespace rec::aux
