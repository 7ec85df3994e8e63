// Cleaning charges of seed, one code a line: singleton 13. Each crop has a rate and, behind it, its basis: rate x
// pounds when the basis holds "0", else / 100. A rate has one implied decimal more than process::charge_rate.
#pragma once

namespace rec::charges
{
constexpr int code = 1, name = 2;
constexpr int rate_first = 3;
constexpr int alfalfa = 3, ladino_clover = 5, red_clover = 7, berseem_clover = 9, sudan = 11, vetch = 13,
              salina_clover = 15, dichondra = 17;
}  // namespace rec::charges
