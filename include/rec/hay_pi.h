// Purchase invoices of the hay edition. Every line names its own vendor, stacks and perhaps a trucker.
#pragma once

namespace rec::hay_pi
{
constexpr int file = 20;

// Fields
constexpr int pounds = 3, bales = 26;          // by line, number; pounds, bales
constexpr int description = 4, ticket = 27;    // by line; description; weight ticket text
constexpr int unit_price = 5, ton_price = 29;  // by line, 4 implied decimals, by line, cents; price per pound, per ton
constexpr int scale_fee = 28, haul_rate = 31;  // by line, cents; scale fee kept back; haul rate per ton
// by line, number; numbers of the line's and the payable's posting in the line's own journal; empty = the line
// posted none
constexpr int entry = 6, payable_entry = 8;
constexpr int haul_entry = 7;  // lines, number; the same for each hauling line ("1")
// our number; terms; the vendor's number ("VI"). Search keys "VI" and "IN" and the list column "Invoice" use
// vendor_number and from_stack
constexpr int number = 10, terms = 11, vendor_number = 30;
constexpr int user = 14;                            // "#0".."#9"
constexpr int paid_vendor = 32, paid_trucker = 33;  // by line, cents; paid on the line to its vendor and trucker

constexpr int bill_amount = 40, bill_date = 41, bill_reference = 42;  // as rec::pi; hauling stands behind line 500

// Relations
constexpr int billed_on = 12;  // as rec::pi
// links; one journal a posting line, then one a hauling line; after a void each reversal follows its journal.
// Programs skip reversals
constexpr int tj = 1;
constexpr int payments = 4;                    // links; disbursements
constexpr int from_stack = 10, to_stack = 11;  // by line; source and destination stack

// Fixed values and their widths
// number, cents, day number; paid counts only while paid_vendor and paid_trucker are empty
constexpr int terms_code = -4, terms_code_w = 4, paid = -12, paid_w = 8, due = -16, due_w = 2;
constexpr int status = -14, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_paid = 0x2;
constexpr int f_refiled = 0x4;
constexpr int f_hold = 0x80;
}  // namespace rec::hay_pi
