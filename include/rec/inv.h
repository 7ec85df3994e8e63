// Items, kits and labour categories (standard and floral editions).
#pragma once

namespace rec::inv
{
constexpr int file = 23;

// Fields
constexpr int number = 1, description = 2;  // lines
// lines; part numbers, customers' codes; directory shows L1. Labour: "LABOR" and the work code. Floral: sourcing
// words "NURSERY", "MAKE AT", "SHIP FROM", "X DOCK" with the source in source
constexpr int codes = 3;
// lines, 4 implied decimals; stock line n; quantity may be negative; stock_quantity's line count counts; kept by
// other programs
constexpr int stock_cost = 7, stock_quantity = 8;
// 4 implied decimals, 2 implied decimals, letter, lines, 100 % = 10,000; price line: price_break has 2 implied
// decimals; level empty or byte 255 = any; "N" not taxable; a margin of 100 % or more leaves the price
constexpr int price = 9, price_break = 10, price_level = 11, price_taxable = 12, price_margin = 17;
constexpr int part_quantity = 13, part_text = 47;  // 4 implied decimals, lines; kit part k; text of a part without item
constexpr int notes = 16;                          // lines
constexpr int markup = 18;                         // "*n" percent, "/n", or an amount
constexpr int sale_price = 19, sale_from = 20, sale_to = 21;  // 4 implied decimals, MMDDYYYY, MMDDYYYY
// matched by special prices; BOX, CASE, PACK, BOUQUET ...; equal to number = head of a category
constexpr int product_line = 25, category = 26;
// 4 implied decimals; open purchase and sales quantities, not below 0; kept by other programs
constexpr int on_order = 34, on_sales_order = 35;
constexpr int weight = 22, unit = 36;                  // 2 implied decimals; BOX items: weight, box description
constexpr int x23 = 23, x24 = 24, x30 = 30;            // travel in the inventory update
constexpr int pallet_quantity = 38, pallet_tags = 41;  // 4 implied decimals, lines; quantity and tag of pallet k
constexpr int photos = 48;                             // lines; file names
// lines; per part; "BOXL...", "UPCL..." label names per partner of source
constexpr int part_extra = 49, label_forms = 50;

// lines; cents that stock line n is worth, and its number, which no other one of the item ever has; kept by other programs
constexpr int stock_cents = 51, stock_number = 52;

// Relations
// account and profit centre of each line; L1/2 inventory, L3/4 cost of goods, L5/6 income, L37/38 labour
constexpr int accounts = 1;
constexpr int part = 3;  // links INV; kit part k
// links; income account and pc1 of price line n; every program reads line n
constexpr int price_account = 4, price_pc = 5;
// links; of stock line n; stock_source = document it came in on; kept by other programs
constexpr int stock_serial = 7, stock_lot = 8, stock_location = 9, stock_source = 10;
// links PO, SO; open orders that bring it in, that commit it;
// kept by other programs
constexpr int orders_in = 11, orders_out = 12;
constexpr int source = 6;    // links NAME; source of the same line of codes

// Fixed values and their widths
constexpr int flags = -2, flags_w = 2;
constexpr int f_last_first = 0x2;
constexpr int f_not_taxable = 0x8;
constexpr int f_no_stock = 0x10;
constexpr int f_fixed_cost = 0x20;  // a receipt leaves the cost
constexpr int f_average = 0x40;
constexpr int f_unit_cost = 0x80;
constexpr int f_labour = 0x100;
constexpr int f_dormant = 0x200;
constexpr int f_needs_part = 0x400;  // serial, lot or location
constexpr int f_kit = 0x800;
constexpr int f_ask_price = 0x1000;
constexpr int f_ask_cost = 0x2000;
constexpr int f_filter = 0x4000;
constexpr int f_markup = 0x8000;
constexpr int cost = -10, cost_w = 8;  // 4 implied decimals; unit cost
// 4 implied decimals; kept by other programs
constexpr int in_transit = -14, in_transit_w = 4, committed = -18, committed_w = 4;
constexpr int unit_factor = -26, unit_factor_w = 4;  // 4 implied decimals; purchase unit; 0 = 1
constexpr int base_price = -34, base_price_w = 8;    // 4 implied decimals; all ones = price from cost and margin
// 4 implied decimals; cost of the last issue as a part; kept by other programs
constexpr int kit_cost = -42, kit_cost_w = 8;
constexpr int flags2 = -50, flags2_w = 4;
constexpr int f2_by_count = 0x1;  // count in bits 25-31
constexpr int f2_no_discount = 0x2;
constexpr int f2_ask_description = 0x8;
constexpr int f2_priced_by_category = 0x20;
constexpr int f2_no_stock_check = 0x40;
constexpr int f2_amount = 0x80;  // gift certificate
constexpr int f2_labour_adds = 0x8000;
constexpr int level_price = -58, level_price_w = 8;  // 4 implied decimals; for numeric price levels (TORNEL)
constexpr int last_line = -66, last_line_w = 8;  // number of the newest stock line; kept by other programs
}  // namespace rec::inv
