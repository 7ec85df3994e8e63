// Currencies, one a line: singleton 12. Line 1 is the base currency.
#pragma once

namespace rec::rates
{
constexpr int name = 1, symbol = 2;
constexpr int rates = 3;  // "MMDDYYYY=rate", base currency for one unit, ascending, parted by 254
}  // namespace rec::rates
