// Sales invoices of the hay brokerage.
#pragma once

namespace rec::broker_si
{
constexpr int file = 19;

// Fields
constexpr int number = 1;
// by line, decimal text; value and quantity of a line (0 = 1.0000), for items without discount
constexpr int value = 16, quantity = 31;
constexpr int sales_entry = 21, cost_entry = 33;         // by line, number; journal lines of sales and cost
constexpr int receivable_entry = 23, second_entry = 26;  // number; journal lines that make up the open amount
constexpr int description = 27, terms = 28;              // lines; description (item codes of the lines); terms

// Relations
constexpr int tj = 1, item = 2;  // links, by line; journal; item
// link, links, newest first, links; stack; receipts; further documents
constexpr int stack = 5, receipts = 8, related = 13;

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;  // number; numeric terms
constexpr int paid = -28, paid_w = 8;             // cents; paid amount
constexpr int status = -36, status_w = 2;
constexpr int f_void = 0x1;
constexpr int f_paid = 0x2;
constexpr int f_no_discount = 0x8;
}  // namespace rec::broker_si
