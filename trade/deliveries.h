// What a flower broker's nurseries bring for a sales order goes out, and is billed, in one or more deliveries. Each has a
// number, which its invoices and the nurseries' bills get when they are filed, and keep whatever is corrected on them.
#pragma once
#include <map>
#include "orders.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct Billed {  // by one nursery
    DMA order;   // there
    std::vector<DMA> bills, truckers;
};
struct Delivery {
    std::vector<DMA> invoices;  // the oldest first; none: it is still to come
    std::vector<Billed> billed;
};
using Deliveries = std::map<u16, Delivery>;                       // by their numbers
Deliveries deliveries(u16 dbcur, MMD* sales_order, DMA but = 0);  // but: a document that doesn't count
u16 delivery_of(u16 dbcur, DMA document);
void number_delivery(u16 dbcur, const InvoicedLines& filed, MMD* order, const OrderKind& kind);

std::vector<DMA> invoices_of(u16 dbcur, DMA sales_order);  // the oldest first; no memos, and none that is void
std::vector<DMA> bills_of(u16 dbcur, DMA purchase_order);  // so, too; and none of its truckers
// What was ordered for these, and how much of that has gone.
Record order_with(u16 dbcur, const std::vector<DMA>& sold);
bool is_given_back(u16 dbcur, DMA bill);  // as a whole
// The last delivery of a standing order at a nursery, which is billed as it is sent: the nursery's own paper comes later.
// 0: it was not.
DMA billed_when_sent(u16 dbcur, MMD* purchase_order);

}  // namespace trade
#pragma GCC visibility pop
