// Checks. The lines end at the last one with a posting, a text or a link.
#pragma once

namespace rec::cd
{
constexpr int file = 16;

// Fields
constexpr int number = 1;  // check number
// lines; pay-to block, kept when it differs from the name's own
constexpr int name_block = 2;
constexpr int description = 3;   // lines
constexpr int quantity = 4;      // lines, 4 implied decimals; of the item bought
constexpr int line = 5;          // journal lines; amount of line n
constexpr int disc_percent = 6;  // lines, 100 % = 1,000,000; 2 % = 20000
constexpr int disc_line = 7;     // journal lines; discount of line n
constexpr int cash_line = 8;     // journal line
constexpr int user = 9;          // "#0" to "#9"
constexpr int memo = 19;         // lines
// letter, digits, MMDDYYYY; recurring template: W 7, B 14, S 15, M 30, Q 91, else 365 days
constexpr int interval = 20, day_of_month = 21, last_used = 22;
constexpr int moved_at = 23;  // lines; what one of the goods cost, 4 implied decimals, and how they moved
constexpr int applied = 30;   // lines; cents that the sales invoice took, where its lines are paid apart

// Relations
constexpr int journal = 1;           // links TJ; L1 entry, then reversals
constexpr int document = 2;          // links PI, SI; paid by line n; the link's file tells which
constexpr int item = 3, serial = 4;  // links
constexpr int stack = 5;             // links STACK; of line n, in the hay brokerage
constexpr int moved = 20;            // links; five for each move that moved_at tells

// Fixed values and their widths
constexpr int status = -2, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_refiled = 0x4;
constexpr int f_reconciled = 0x8;
constexpr int f_printed = 0x40;
constexpr int reconciled_on = -4, reconciled_on_w = 2;  // day number; "RD"
}  // namespace rec::cd
