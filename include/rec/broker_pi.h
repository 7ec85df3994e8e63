// Purchase invoices of the hay brokerage.
#pragma once

namespace rec::broker_pi
{
constexpr int file = 20;

// Fields
constexpr int vendor_number = 1, number = 10;  // "VI" text; our number, shown as "{CN:}" when vendor_number is empty
constexpr int pounds = 3, bales = 11, bale_weight = 12;  // by line, number; bale_weight is filed too
// by line; "Haul -" in line 1 marks a hauling invoice, for applying and un-applying alike; "IVC" + number names a
// sales invoice
constexpr int description = 4;
constexpr int unit_price = 5;  // by line, cents; per pound, or per ton when the line has a stack
// by line, number, lines, lines; postings of line, freight, total in the journal
constexpr int entry = 6, freight_entry = 7, payable_entry = 8;
constexpr int t_ob = 9, terms = 13;  // terms holds the terms text and is filed
constexpr int ticket = 15;           // by line; weight ticket
constexpr int user = 36;             // "#0".."#9"
// lines, cents; beside "tj": what the name of that journal was paid of it. No prompt stands for it.
constexpr int part_paid = 50;

// Relations
constexpr int tj = 1, payments = 4;  // links; journals; disbursements, newest first
constexpr int stack = 2;             // by line; line stack
constexpr int order = 3;             // link; purchase order; filed again as it was
constexpr int contract = 5;          // link; hay contract, shown as the link of "WT"; filed again as it was
constexpr int header_stack = 6;      // links; line 1 the stack that takes the hay = the stack of hauling line 1
constexpr int memos = 7;             // links; linked memos

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;               // number; numeric terms code, 0 here
constexpr int paid = -12, paid_w = 8, date = -16, date_w = 2;  // cents, day number; paid amount; date, 0 = none
constexpr int status = -14, status_w = 2;                      // bits of hay_pi
}  // namespace rec::broker_pi
