// Where invoices keep the seed that they sell.
#pragma once
#include "../../seed/lines/seed_lines.h"
#include "rec/seed_si.h"

namespace bloominvoice
{

constexpr seed::SeedSlots sold_seed = {rec::seed_si::variety,
                                       rec::seed_si::lot,
                                       rec::seed_si::quantity,
                                       rec::seed_si::unit,
                                       rec::seed_si::package,
                                       0,
                                       rec::seed_si::moved,
                                       -1,
                                       true};
i64 worth_of(const SeedMove& line);  // in cents, of what has left

}  // namespace bloominvoice
