// Purchase invoices and vendor memos of the editions that deal in items.
#pragma once
#include "pi.h"

namespace rec::item_pi
{
using namespace rec::pi;

// Fields
constexpr int vendor_number = 1;          // text
constexpr int ordered = 2, received = 3;  // lines of decimal text
constexpr int unit_cost = 5;              // lines, 4 implied decimals
// journal lines; journal line; empty total_line = cash invoice
constexpr int line = 6, freight_line = 7, total_line = 8;
constexpr int header = 9, terms = 11, ship_via = 12;
constexpr int user = 14;      // "#0" to "#9"
constexpr int moved_at = 24;  // lines; what one of the goods cost, 4 implied decimals, and how they moved
constexpr int bill_amount = 26, bill_date = 27;      // cents, lines, MMDDYYYY; job billing; kept by other programs
constexpr int bill_reference = 28;                   // lines; by which sales orders know a line that they bill
constexpr int boxes = 29, bunches = 30, stems = 31;  // lines; factors of the quantity, at a florist's broker
// for the freight of the order, and nothing of its goods; number of the bill for these, on older ones "Y"
constexpr int truckers = 32;
constexpr int delivery = 66;  // number; as on sales invoices

// Relations
constexpr int journal = 1;                                  // links TJ; L1 entry, then reversals
constexpr int item = 2, serial = 5, lot = 7, location = 8;  // links; line n
constexpr int order = 3;                                    // link PO

constexpr int memos = 6;       // links PI; as SI lot
constexpr int billed_on = 10;  // links SO; order that billed line n to the job; kept by other programs
constexpr int moved = 20;      // links; five for each move that moved_at tells

// Fixed values and their widths
constexpr int paid = -12, paid_w = 8;  // cents

}  // namespace rec::item_pi
