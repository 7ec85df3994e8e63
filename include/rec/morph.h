// Named records. "WAGETABLE" holds the wage codes, up to the first empty code.
#pragma once

namespace rec::morph
{
constexpr int file = 10;

constexpr int name = 1;
// lines; the rate has 2 implied decimals
constexpr int wage_code = 6, wage_text = 7, wage_comp = 8, wage_rate = 9;
}  // namespace rec::morph
