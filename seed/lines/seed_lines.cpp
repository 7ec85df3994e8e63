// Seed on the lines of documents.
#include "seed_lines.h"

GBL* gbl = KRT_get_global();  // no load routine: nothing is exported by number here

namespace seed
{

void touch_seed(Touched&, u16, std::span<const SeedMove>) {}

std::vector<SeedMove> seed_on(MMD*, const SeedSlots&) { return {}; }

void store_seed(MMD*, const SeedSlots&, std::span<const SeedMove>) {}

bool exchange_seed(u16, const std::vector<SeedMove>&, std::vector<SeedMove>&) { return true; }

bool in_history(u16, DMA, DMA, u16, const std::string&, bool) { return true; }

}  // namespace seed
