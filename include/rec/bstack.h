// Stacks of the hay brokerage.
#pragma once

namespace rec::bstack
{
constexpr int file = 33;

// Fields
constexpr int number = 1,
              description = 3;    // lines, line 1 used; text on "IN" and "ST"; description of the invoice line
constexpr int invoice_line = 14;  // lines, number; line number of the linked invoice line

// Relations
constexpr int invoices = 3;  // links; purchase and sales invoices, one link an invoice line

// Fixed values and their widths
constexpr int bales = -4, bales_w = 4, pounds = -8, pounds_w = 4;  // signed number; changed by adjust_stack
// number; millionths of the currency unit per pound; 50000 gives 10000 cents per ton
constexpr int price = -18, price_w = 4;
constexpr int flags = -24, flags_w = 2;
// set by adjust_stack when no bales are left; purchase invoices leave it clear when it was
constexpr int f_used_up = 0x1;
}  // namespace rec::bstack
