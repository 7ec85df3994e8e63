// Loads that come off a line of an order.
#pragma once
#include <cstdlib>
#include "seed.h"

namespace seed
{

// Each load that is counted otherwise than its order is rounded to a smallest step: three trucks of 20,000 pounds are
// 999.9999 bushels. What so many leave open, or bring too much, is nothing: the last one takes all that is open.
// loads: how many there are with this one.
inline bool takes_all(const Seed& seed, i64 open, const Measure& ordered, i64 load, const Measure& measure, i64 loads)
{
    const i64 there = counted_in(seed, load, measure, ordered);
    if (open <= 0 || there <= 0) return false;
    const bool is_exact = there == load && !measure.live;
    const i64 rounded = is_exact ? 0 : loads - 1;
    return std::abs(open - there) <= rounded || std::abs(counted_in(seed, open, ordered, measure) - load) <= rounded;
}

// What is left of a load of which a line took so much of what that would have been there: converted once, it is left in the
// same proportion, and nothing of it where the line took all.
inline i64 left_of_load(i64 load, i64 taken, i64 wanted)
{
    return taken == wanted ? 0 : load - document::share(load, taken, wanted);
}

}  // namespace seed
