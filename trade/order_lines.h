// How an order stands, for all that draws on it or changes it.
#pragma once
#include "orders.h"

namespace trade
{
using namespace document;

bool expect(u16 dbcur, DMA item, const OrderKind& kind, i64 more);
// What the line named when it was invoiced, where it names another serial number, lot or place now.
std::optional<OrderedParts> drawn_as(MMD* order, const OrderKind& kind, u16 line);
void put_flag(MMD* order, u16 flag, bool on);

}  // namespace trade
