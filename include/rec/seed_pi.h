// Purchase invoices and grower statements of the seed edition. A statement has its item lines from line 4 on.
#pragma once

namespace rec::seed_pi
{
constexpr int file = 20;

// Fields
constexpr int vendor_numbers = 1;         // lines; the vendor's invoice numbers
constexpr int ordered = 2, received = 3;  // by line, decimal text; quantities, in bulk; both empty = 1
// by line; description; "RETAINS PAYABLE.." and "RETAINS" count as payables whatever the account
constexpr int description = 4;
constexpr int unit_price = 5;  // by line, 4 implied decimals
constexpr int entry = 6;       // by line, number; journal line of the line's amount (statement: item line k+3 holds k)
constexpr int freight_entry = 7, tax_entry = 32, total_entry = 8;  // number; journal lines of freight, tax, total
constexpr int variance_entry = 33, variance_offset = 34;  // by line, number; journal lines of the cost variance
constexpr int t_ob = 9, t_pr = 13, t_wa = 28;             // invoice texts
constexpr int number = 10;                                // our number
constexpr int terms = 11, ship_via = 12;                  // terms, ship via
constexpr int user = 14;                                  // "#0".."#9"
constexpr int unit = 24, package = 26;                    // by line; unit letter; package and ":" + location
constexpr int pls_mark = 25, pls_factor = 29;             // by line, 4 implied decimals; pure-live-seed mark and factor
// codes, by line, letters; seed_class "Certified", "Foundation", ..; line_flags status letters of the line
constexpr int t_co = 27, seed_class = 35, line_flags = 36;
// by line, number, by line, 4 implied decimals; order line; sales-tax percentage
constexpr int po_line = 30, tax_rate = 31;

constexpr int moved = 37;    // by line; quantity in stock and 13 amounts, split by 254: what the line did
constexpr int paid_as = 38;  // number; of a grower's statement: 1 to 3 his advances, 4 and 5 settled
constexpr int loads = 39;    // by line; for which loads of its lot the line pays: see came_text
// by line, in stock; how much of received seed pays the vendor for what is others' on the contract
constexpr int for_others = 42;
constexpr int receivers = 43;  // by line, "R8001, R8002"; for whose seed it is the bill
// Relations
constexpr int tj = 1;                     // links; line 1 the journal, then reversals
constexpr int variety = 2, lot = 5;       // by line; variety, lot
constexpr int order = 3;                  // by line; purchase order or grower contract
constexpr int payments = 4;               // links, newest first; disbursements and receipts that pay it
constexpr int memos = 6;                  // links; memos, whose total counts as paid
constexpr int ship_to = 7, salesman = 9;  // link NAME; ship-to, salesman
constexpr int sales = 8, t_sin = 10;      // links, packed; seed sales invoices; records of "SIN"

constexpr int receiver = 11;     // link PROCESS; whose seed a harvest advance was for
constexpr int later_costs = 13;  // links GJ; what seed costs more, or less, by it that came before
constexpr int paid_for = 12;     // links PROCESS; of a grower's statement: all receivers whose loads it has paid

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;  // number; numeric terms, used when terms is empty
constexpr int paid = -12, paid_w = 8;             // cents; paid amount
constexpr int status = -14, status_w = 2, status_high = -22,
              status_high_w = 2;  // one 32-bit word, low and high half; the memo bits of doc.h too
constexpr int f_void = 0x1;
constexpr int f_paid = 0x2;
constexpr int f_refiled = 0x4;
constexpr int f_hold = 0x80;
constexpr int f_unposted = 0x200;
// day number; due date; "BD", base of the due date; "RD", date by which stock counts (statement: invoice date)
constexpr int due = -16, due_w = 2, date2 = -18, date2_w = 2, received_on = -20, received_on_w = 2;
}  // namespace rec::seed_pi
