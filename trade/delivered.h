// A standing order changes from week to week. What it said of a delivery stays on the invoice of that: who has delivered
// which line, at what price, and who has brought it.
#pragma once
#include "orders.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

bool has_deliveries(MMD* sales_order);  // it is a standing one, or was one until its cycle code was taken out

// Of a line of a sales order. One without a nursery has that of its item; words without an item have none.
DMA grower_of(u16 dbcur, MMD* order, u16 line);
std::vector<DMA> nurseries_of(u16 dbcur, MMD* sales_order);  // who grow its goods, and then who only ship them

// Filed again, an invoice keeps what it has; only goods that were none of its order then are looked up in that of today.
void keep_order_of_delivery(u16 dbcur, MMD* invoice, MMD* order);
void forget_order_of_delivery(MMD* invoice);
// As it was then. One whose order named no nursery yet has that of today.
Record order_of_delivery(u16 dbcur, MMD* invoice);

}  // namespace trade
#pragma GCC visibility pop
