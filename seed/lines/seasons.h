// A season line of a crop and the line of the same season on its production contract name each other.
#pragma once
#include "workspace.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Season {
    u16 season;
    i64 acres, rate;     // hundredths of acres, and of pounds an acre
    i64 pounds() const;  // acres x rate / 10,000, rounded; a contract that has its own quantity keeps it
};
bool tie_season(u16 dbcur, DMA crop, DMA contract, const Season& season);
bool untie_season(u16 dbcur, DMA crop, DMA contract, u16 season);

}  // namespace seed
#pragma GCC visibility pop
