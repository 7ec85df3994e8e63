// From a grower's contract to what is sold, and each of its documents corrected and corrected back.
#pragma once
#include "seed_day.h"

std::string seed_chain(SeedDay& day, u32 number);   // what was not as before; "" = all was
std::string seed_lot(SeedDay& day, u32 number);     // the same of one lot, sold beyond what there is
std::string seed_trucks(SeedDay& day, u32 number);  // what of a lot isn't as figured by hand, with its bills behind it
std::string seed_shared(SeedDay& day, u32 number);
