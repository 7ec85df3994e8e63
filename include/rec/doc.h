// Status bits that sales and purchase invoices and their memos share. The credit sides (customer credit memo,
// vendor debit memo) store quantities and amounts negative.
#pragma once

namespace rec::doc
{
// Fixed values
constexpr int f_void = 0x1;
constexpr int f_paid = 0x2;
constexpr int f_refiled = 0x4;
constexpr int f_credit_memo = 0x20;
constexpr int f_debit_memo = 0x100;
constexpr int f_memo = 0x120;
}  // namespace rec::doc
