// Loads that come off a line of an order.
#pragma once
#include <algorithm>
#include <cstdlib>
#include "seed.h"

namespace seed
{

// What was typed with a digit or two stands for all that is so rounded: 400 bags are 9,071.8 kilos.
inline i64 half_a_digit(i64 typed)
{
    i64 digit = 1;
    while (typed && typed % (digit * 10) == 0) digit *= 10;
    constexpr i64 less_than_counts = 10000;
    return std::min(digit / 2, std::abs(typed) / less_than_counts);
}

// Each load that is counted otherwise than its order is rounded to a smallest step: three trucks of 20,000 pounds are
// 999.9999 bushels. What so many leave open, or bring too much, is nothing: the last one takes all that is open.
// loads: how many there are with this one.
inline bool takes_all(const Seed& seed, i64 open, const Measure& ordered, i64 load, const Measure& measure, i64 loads)
{
    const i64 there = counted_in(seed, load, measure, ordered);
    if (open <= 0 || there <= 0) return false;
    const bool is_exact = there == load && !measure.live;
    const i64 rounded = is_exact ? 0 : loads - 1;
    const i64 typed = is_exact ? 0 : std::max(rounded, half_a_digit(load));
    return std::abs(open - there) <= rounded || std::abs(counted_in(seed, open, ordered, measure) - load) <= typed;
}

// What is left of a load of which a line took so much of what that would have been there: converted once, it is left in the
// same proportion, and nothing of it where the line took all.
inline i64 left_of_load(i64 load, i64 taken, i64 wanted)
{
    return taken == wanted ? 0 : load - document::share(load, taken, wanted);
}

}  // namespace seed
