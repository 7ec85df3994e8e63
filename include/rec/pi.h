// Purchase invoices: what all editions keep alike. The rest stands in item_pi.h, seed_pi.h, hay_pi.h and
// broker_pi.h, for the programs that keep them; others ask trade::invoice_slots.
#pragma once

namespace rec::pi
{
constexpr int file = 20;

// Fields
constexpr int description = 4, number = 10;  // lines; own number

// Relations
constexpr int payments = 4;  // links CD, CR; newest first; kept by other programs

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;
constexpr int status = -14, status_w = 2;  // and the bits of doc.h
constexpr int f_hold = 0x80;               // 0x200 when MOD1_HOLD_IS_200
// day number; due date; the pick lists of checks show it as "Date"; the invoice date is tj::date
constexpr int due = -16, due_w = 2;
}  // namespace rec::pi
