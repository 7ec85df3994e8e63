// Receipts. The lines end at the last one with a posting, a text or a link.
#pragma once

namespace rec::cr
{
constexpr int file = 17;

// Fields
constexpr int number = 1;  // receipt number
// lines; name and address
constexpr int name_block = 2;
constexpr int description = 3;   // lines
constexpr int line = 5;          // journal lines; amount of line n
constexpr int disc_percent = 6;  // lines, 100 % = 1,000,000; 2 % = 20000
constexpr int disc_line = 7;     // journal lines; discount of line n
constexpr int cash_line = 8;     // journal line
constexpr int customer_check = 9;
constexpr int user = 10;     // "#0" to "#9"
constexpr int memo = 20;     // lines
constexpr int applied = 30;  // lines; cents that the sales invoice took, where its lines are paid apart

// Relations
constexpr int journal = 1;   // links TJ; L1 entry, then reversals
constexpr int document = 2;  // links PI, SI; paid by line n; the link's file tells which
constexpr int stack = 5;     // links STACK; of line n, in the hay editions

// Fixed values and their widths
constexpr int status = -2, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_refiled = 0x4;
constexpr int f_reconciled = 0x2;
constexpr int f_no_prepayment = 0x10;                   // letter "4"
constexpr int reconciled_on = -4, reconciled_on_w = 2;  // day number; "RD"
}  // namespace rec::cr
