// How an order stands, for all that draws on it or changes it.
#pragma once
#include "orders.h"

namespace trade
{
using namespace document;

bool expect(u16 dbcur, DMA item, const OrderKind& kind, i64 more);
void put_flag(MMD* order, u16 flag, bool on);

}  // namespace trade
