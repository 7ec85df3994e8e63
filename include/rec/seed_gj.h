// Journal entries of seed. With i input and o output lines, line 2n-1 belongs to input line n and line
// 2(i+m)-1 to output line m; the even line below to the second account.
#pragma once

namespace rec::seed_gj
{
constexpr int file = 15;

// Fields
constexpr int number = 1;       // number of the process document, or of a balance-forward entry
constexpr int description = 2;  // lines; "PROCESS", "Receiver", "Shipping Order"; balance forward: one text a line
constexpr int quantity = 3;     // by line, 4 implied decimals; quantity, out of stock negative
constexpr int entry = 6;        // by line, number; number of the journal line; none of 0 is used as a line
// by line; unit letter; package (":" + location on input lines); X
constexpr int unit = 17, package = 18, unit_cost = 20;
constexpr int file_mark = 30;  // of the partner's file of which it was made
constexpr int value = 19;      // by line, cents; value of lines that post as text only
// Of seed that turned out to cost something else when some of it was gone. By line: what the lot is worth more, as documents
// say what they moved; and with which load it came there, out of a process.
constexpr int moved = 31, came_with = 32;

// Relations
// links; line 1 the document's journal; lines 2-5 cleaning charges; after a void line 2 the reversal
constexpr int tj = 1;
constexpr int variety = 2, lot = 3;  // by line; variety, lot
constexpr int process = 7;           // by line; which has passed on what seed costs later

// Fixed values and their widths
constexpr int status = -2, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_refiled = 0x4;
constexpr int f_transfer = 0x10;  // always set here
constexpr int f_text_only = 0x100;
}  // namespace rec::seed_gj
