// How much seed there is, is promised, and is on order.
#include "seed.h"

SeedCount count_seed(u16, const Seed&, const Counting&) { return {}; }

void each_use(u16, const Seed&, const Counting&, const std::function<bool(const SeedUse&)>&) {}
