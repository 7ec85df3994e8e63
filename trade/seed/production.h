// Production contracts, as crops and orders name them on their lines.
#pragma once
#include "../../document/kept.h"

#pragma GCC visibility push(default)
namespace seed
{

// What is typed under the cursor: a number, or * for those of the grower that are open; 0 = any grower, any variety.
// Empty: none, and the user knows why.
Record enter_production(document::Kept& m, DMA grower, DMA variety);

}  // namespace seed
#pragma GCC visibility pop
