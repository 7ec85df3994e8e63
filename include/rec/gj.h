// General journal, inventory and labour documents.
#pragma once

namespace rec::gj
{
constexpr int file = 15;

// Fields
constexpr int number = 1;  // control number
// lines; lines, 4 implied decimals; quantity negative = issued; an empty line is stored as byte 255
constexpr int description = 2, quantity = 3;
constexpr int reverse_on = 4;                    // MMDDYYYY; reversing date
constexpr int line = 6;                          // journal lines; empty on old entries: one to one
constexpr int user = 7;                          // "#0" to "#9"
constexpr int bill_amount = 17, bill_date = 18;  // cents, lines, MMDDYYYY; job billing: "JAM", "JBD"
constexpr int bill_reference = 20;               // lines; by which sales orders know a line that they bill
constexpr int moved_at = 19;                     // lines; what one of the goods cost, 4 implied decimals, and how they moved

// Relations
constexpr int journal = 1;  // links TJ; L1 entry, L2 automatic reversal (when reverse_on), then reversals of voids
constexpr int item = 2, serial = 3, lot = 4, location = 5;  // links; line n
constexpr int billed_on = 6;  // links SO; order that billed line n; kept by other programs
constexpr int moved = 20;     // links; five for each move that moved_at tells

// Fixed values and their widths
constexpr int status = -2, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_refiled = 0x4;
constexpr int f_left_out = 0x8;   // statements may leave it out
constexpr int f_transfer = 0x10;  // screen IC
constexpr int f_invjob = 0x100;   // screen INVJOB; set there at filing
}  // namespace rec::gj
