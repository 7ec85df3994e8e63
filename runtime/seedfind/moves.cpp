// What moves seed, and with it what lots and varieties are worth.
#include "seed.h"

bool move_seed(u16, SeedMove&) { return true; }

bool take_back_seed(u16, const SeedMove&) { return true; }

bool follow_lot(u16, MMD*, MMD*) { return true; }
