// How seed counts: units, and the packages it lies in.
#include "seed.h"

Measure measure_of(const Seed&) { return {}; }

std::optional<i64> converted(const Seed&, i64, const Measure&, const Measure&) { return {}; }

std::optional<i64> cost_in(const Seed&, i64, const Measure&, const Measure&) { return {}; }

i64 unit_cost_of(const Seed&, const Measure&) { return 0; }
