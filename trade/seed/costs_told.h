// What a document says that seed costs: as it did when that was filed, or sold, whatever it has come to cost since.
#pragma once
#include <span>
#include <vector>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// Lines on which another quantity or lot is typed by now cost what they would have.
void cost_as_taken(u16 dbcur, MMD* filed, std::span<const SeedMove> before, std::vector<SeedMove>& now);
// What comes back costs what it left at, where its invoice is known. Else it costs what its lot does; a new one, what such
// seed usually does.
void cost_as_sold(u16 dbcur, DMA invoice, std::vector<SeedMove>& back);

}  // namespace seed
#pragma GCC visibility pop
