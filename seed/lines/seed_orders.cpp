// Drawing on orders and contracts.
#include "seed_orders.h"

namespace seed
{

DrawResult draw(MMD*, Draws, std::span<const SeedDraw>, const std::string&) { return {}; }

DrawResult give_back(MMD*, Draws, std::span<const SeedDraw>, const std::string&) { return {}; }

void touch_draw(Touched&, u16, DMA) {}

bool list_expected(u16, MMD*) { return true; }

}  // namespace seed
