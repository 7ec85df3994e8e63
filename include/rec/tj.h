// Journal entries of all documents; only the posting service writes them.
#pragma once

namespace rec::tj
{
constexpr int file = 14;

// Fields
// lines, cents; line n, debit positive; "0" for 0, never empty between lines
constexpr int amount = 1;
constexpr int batch = 2;  // posting batch, usually empty

// Relations
constexpr int document = 1;                  // link; document posted
constexpr int name = 2;                      // link NAME; customer, vendor, employee; may be empty
constexpr int account = 3, pc = 4, job = 8;  // links; of posting line n; pc is the first of four
constexpr int owner = 9;  // link NAME; whose invoice posting line n settles, when another name pays or is paid

// Fixed values and their widths
constexpr int date = -2, date_w = 2;  // day number; document date
constexpr int kind = -4, kind_w = 2;
constexpr int k_disbursement = 1;
constexpr int k_receipt = 2;
constexpr int k_sales = 4;  // 3 is reserved for paychecks
constexpr int k_purchase = 5;
constexpr int k_journal = 6;  // inventory, labour and seed processing too
constexpr int flags = -6, flags_w = 2;
constexpr int f_void = 0x1;  // not in the books
constexpr int f_paid = 0x2;
constexpr int f_reversed = 0x4;     // on the entry and on its reversing entry
constexpr int f_posted = 0x8;       // ordinary entry
constexpr int f_second = 0x10;      // layaway deposit, automatic reversal, reversing entry
constexpr int f_exported = 0x8000;  // the document may no longer change
// day number; of a purchase entry: the invoice's own due date as it stands on file at posting, else 0; at 0 readers
// take it from the terms
constexpr int due = -16, due_w = 2;

// Numbers of indexes that no record has: the order GL, by account and day
constexpr int by_account = 6;
}  // namespace rec::tj
