// Sales invoices and customer memos of the editions that deal in items; seed and hay add columns of their own.
#pragma once
#include "si.h"

namespace rec::item_si
{
using namespace rec::si;

// Fields
constexpr int one_time_address = 2;      // lines; stands in for a customer record
constexpr int ship_via = 3, header = 4;  // "SV", "OB"
constexpr int ordered = 5, shipped = 6;  // lines of decimal text
// 4 implied decimals, Y/N lines; margin statistics leave out lines called "SHIPPING" or "FREIGHT" here or by item
// number
constexpr int description = 7, price_level = 8, unit_price = 9, taxable = 10;
constexpr int income_line = 11, cost_line = 12, stock_line = 13;  // journal lines
// journal line; tax; total on account; cash, card or layaway part, added to the total
constexpr int tax_line = 14, total_line = 15, cash_line = 16;
constexpr int customer_po = 17, terms = 18;  // terms in upper case
constexpr int moved_at = 19;      // lines; what one of the goods cost, 4 implied decimals, and how they moved
constexpr int user = 29;          // "#0" to "#9"
constexpr int tax_district = 56;  // 9 characters
// lines; kind 0 cash, 1 check, 2 card, 3 debit, 4 gift; cents
constexpr int tender_kind = 22, tender_reference = 23, tender_amount = 24, tender_ch = 25, tender_cs = 26,
              tender_response = 27;
constexpr int line_code = 39, part_price = 40;  // lines; 1 kit or group head, 2 3 4 kit part, 5 text only, 6 BOX
constexpr int fo = 41, fp = 44, t1 = 53, t2 = 54, t3 = 55, markers = 57;     // lines; markers "+-" column
constexpr int box = 48, box_packed = 49, box_shipped = 50, box_packer = 52;  // lines; "." = done
// only the last four digits are kept, here and in descriptions
constexpr int card_reference = 58, card_number = 59, card_type = 60, card_holder = 61, card_address = 62,
              card_postal_code = 63;
constexpr int station = 64;   // station id
constexpr int delivery = 66;  // number; which one of its order it is for, at a flower broker
// What its standing order said of this delivery: field or relation n of the order stands in as_ordered + n
constexpr int as_ordered = 100;

// Relations
constexpr int journal = 1;  // links TJ; L1 entry; L2 second entry of a layaway, or reversals
constexpr int item = 2, serial = 8, lot = 10, location = 11;  // links; line n
constexpr int order = 3;                                      // link SO; or RECOM
constexpr int salesman = 4, ship_to = 6;                      // link NAME
constexpr int payments = 5;                                   // links CR, CD; newest first; kept by other programs
// links SI; memo: L1 the credited invoice; invoice: its memos, newest first; kept by other programs
constexpr int memos = 7;
constexpr int source = 12;  // link; quote or recommendation, from the link of "RE"
constexpr int ship_from = 13, second_source = 14, cross_dock = 15;  // links NAME; per line
constexpr int moved = 20;                                           // links; five for each move that moved_at tells

// Fixed values and their widths
constexpr int paid = -12, paid_w = 8;      // cents; negative on credit memos; changed by receipts
constexpr int status = -14, status_w = 2;  // and the bits of doc.h
constexpr int f_flagged = 0x8;
constexpr int f_backordered = 0x10;
constexpr int f_layaway = 0x80;
constexpr int put_by = 6;  // number of the index that finds layaways by the items that wait for their money
constexpr int f_hold = 0x200;
constexpr int order_date = -16, order_date_w = 2;  // day number
constexpr int tax_rate = -18, tax_rate_w = 2;      // rate x 100,000; a stored 0 stays 0 when refiled
constexpr int ship_date = -22, ship_date_w = 2, due = -24, due_w = 2;  // day number
}  // namespace rec::item_si
