// Which of its deliveries is meant when an order is sent, billed or paid. Most orders have one, however many invoices it
// goes on. A standing order has one for each invoice, also when its cycle code was taken out since; each is paid for by
// itself.
#pragma once
#include "../../document/document.h"

namespace partners
{

// What is paid for as one: the order of an invoice, or the invoice itself where its order is a standing one or none. A
// delivery of which the rest was invoiced later is paid for with its first invoice.
DMA sale_with(u16 dbcur, MMD* invoice);
std::vector<DMA> invoices_of(u16 dbcur, DMA sale);  // the oldest first; no memos, and none that is void
// What was ordered for it, and how much of that has gone; empty: nothing was.
Record order_sold(u16 dbcur, DMA sale);
std::vector<DMA> bills_for(u16 dbcur, DMA purchase_order, DMA sale);  // with the truckers'
// What has come of an order at its nursery, the oldest first; of most orders all at once.
struct Brought {
    std::vector<DMA> bills, truckers;  // of the nursery, and for the freight
    DMA sale;                          // with which it is paid for; 0: it isn't invoiced yet
    bool is_given_back;                // as a whole
    bool comes_again;                  // of a standing order
};
std::vector<Brought> brought_for(u16 dbcur, MMD* purchase_order);
// Of a standing order; those that were sent ahead, and those behind its last invoice. Without the truckers'.
std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, DMA sales_order);

}  // namespace partners
