// Named records. "WAGETABLE" holds the wage codes, up to the first empty code; "CARDS" and a till the card payments
// that stand in no invoice yet.
#pragma once

namespace rec::morph
{
constexpr int file = 10;

constexpr int name = 1;
// lines; the rate has 2 implied decimals
constexpr int wage_code = 6, wage_text = 7, wage_comp = 8, wage_rate = 9;
// lines; of a card only its last four digits
constexpr int charge_name = 11, charge_request = 12, charge_invoice = 13, charge_card = 14, charge_reference = 15,
              charge_cents = 16;
}  // namespace rec::morph
