// Sales invoices: what all editions keep alike. The rest stands in item_si.h, and behind it seed_si.h and hay_si.h,
// and in broker_si.h, for the programs that keep them; others ask trade::invoice_slots.
#pragma once

namespace rec::si
{
constexpr int file = 19;

// Fields
constexpr int number = 1;

// Fixed values and their widths
constexpr int terms_code = -4, terms_code_w = 4;  // old terms code
}  // namespace rec::si
