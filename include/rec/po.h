// Purchase orders: what all editions keep alike. The rest stands in item_po.h and seed_po.h, for the programs that keep
// them.
#pragma once

namespace rec::po
{
constexpr int file = 22;

// Fields
constexpr int number = 1;
constexpr int ordered = 2, open = 11;  // lines of decimal text
// lines; lines, 4 implied decimals; a cost whose prompt shows 5 or 6 decimals is stored with its point and read as
// it stands
constexpr int description = 3, unit_cost = 4;
constexpr int invoices_left = 6;  // number; as SO; "-1" when filed blank
constexpr int terms = 9, ship_via = 10;
constexpr int user = 12;  // "#0" to "#9"

// Fixed values and their widths
constexpr int date = -2, date_w = 2, last_invoice = -12, last_invoice_w = 2;  // day number
constexpr int terms_code = -6, terms_code_w = 4;
}  // namespace rec::po
