// What documents have moved counts in the unit and package in which their seed is kept. When that changes, they follow:
// taken back later, they give what they took, as it counts by then.
#pragma once
#include <set>
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

// Invoices and processes that name it, also void ones. Without a lot: on lines that name none.
std::set<DMA> documents_with(u16 dbcur, const Seed& seed);
// "now": the lot or variety that is about to be written. False: another user holds one of them, and was named.
bool recount_moves(u16 dbcur, const std::set<DMA>& documents, const Seed& seed, const Measure& was, MMD* now);

}  // namespace seed
#pragma GCC visibility pop
