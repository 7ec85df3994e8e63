// Seed on hand: lots stand in the texts as they were before the first document, which then moves it.
#pragma once
#include "types.h"

void stock_seed(u16 dbcur);
