// Purchase invoices and vendor memos.
#pragma once

namespace rec::pi
{
constexpr int file = 20;

// Fields
constexpr int vendor_number = 1, number = 10;  // vendor's number; own number
constexpr int ordered = 2, received = 3;       // lines of decimal text
constexpr int description = 4, unit_cost = 5;  // lines; lines, 4 implied decimals
// journal lines; journal line; empty total_line = cash invoice
constexpr int line = 6, freight_line = 7, total_line = 8;
constexpr int header = 9, terms = 11, ship_via = 12;
constexpr int user = 14;                         // "#0" to "#9"
constexpr int moved_at = 24;                     // lines, 4 implied decimals; what one of the goods cost in stock
constexpr int bill_amount = 26, bill_date = 27;  // cents, lines, MMDDYYYY; job billing; kept by other programs
constexpr int bill_reference = 28;               // lines; by which sales orders know a line that they bill

// Relations
constexpr int journal = 1;                                  // links TJ; L1 entry, then reversals
constexpr int item = 2, serial = 5, lot = 7, location = 8;  // links; line n
constexpr int order = 3;                                    // link PO
constexpr int payments = 4;                                 // links CD, CR; newest first; kept by other programs
constexpr int memos = 6;                                    // links PI; as SI lot
constexpr int billed_on = 10;  // links SO; order that billed line n to the job; kept by other programs
constexpr int moved = 20;      // links INV; parts that moved for kits, as moved_at counts them

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;
constexpr int paid = -12, paid_w = 8;      // cents
constexpr int status = -14, status_w = 2;  // and the bits of doc.h
constexpr int f_hold = 0x80;               // 0x200 when MOD1_HOLD_IS_200
// day number; due date; the pick lists of checks show it as "Date"; the invoice date is tj::date
constexpr int due = -16, due_w = 2;
}  // namespace rec::pi
