// Time tickets.
#pragma once

namespace rec::tt
{
constexpr int file = 8;

// Fields
constexpr int date = 1, from = 2, to = 3;  // MMDDYY, time lines
constexpr int hours = 4;                   // lines, 2 implied decimals; always hundredths
constexpr int rate = 5;                    // whole-number lines; 2, 3 or 4 decimals by status
// lines; pay_code flag letters: 0x2 overtime, 0x4 double, 0x8 triple, 0x400 no default rate
constexpr int description = 8, ad = 9, pay_code = 10, work_code = 11, wage_code = 22;
constexpr int user = 12;
// cents, cents, lines, MMDDYYYY; cents whatever the rate's decimals
constexpr int cost = 23, bill_amount = 24, bill_date = 25;
constexpr int bill_reference = 26;  // lines; by which sales orders know a line that they bill

// Relations
constexpr int employee = 1;  // link NAME; one open ticket each
// account and profit centre of each line; links
constexpr int line_account = 2, line_pc2 = 7, line_pc3 = 8, line_pc4 = 9, line_job = 6;
constexpr int job = 4, category = 5;                // link JOB; links INV; job of the ticket; labour item of line n
constexpr int labour_journal = 10, billed_on = 11;  // link GJ; links SO; kept by other programs

// Fixed values and their widths
constexpr int start = -2, start_w = 2, end = -4, end_w = 2;  // day number
constexpr int status = -6, status_w = 2;
constexpr int f_paid = 0x1;  // paycheck made
constexpr int f_rate3 = 0x2;
constexpr int f_rate4 = 0x4;
constexpr int f_fi = 0x8;
}  // namespace rec::tt
