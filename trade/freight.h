// The trucker's freight of a purchase order. It is asked once: on a bill for the goods, or on one of his own.
#pragma once
#include "orders.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// The bill that stands for it, other than the one looked at. Empty: nobody has asked it yet, or there is none. That of a
// standing order comes each time.
Record bill_for_freight(u16 dbcur, MMD* order, DMA but = 0);
i64 freight_to_come(u16 dbcur, MMD* order, DMA but = 0);
bool is_truckers(MMD* bill);  // it names the order that he brought, and draws on nothing

}  // namespace trade
#pragma GCC visibility pop
