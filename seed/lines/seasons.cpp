// Seasons of crops, and of the contracts under which they grow.
#include "seasons.h"

namespace seed
{

i64 Season::pounds() const { return (acres * rate + 5000) / 10000; }

bool tie_season(u16, DMA, DMA, const Season&) { return true; }

bool untie_season(u16, DMA, DMA, u16) { return true; }

}  // namespace seed
