// Which bills of the nurseries, and of truckers, are for which invoice. An order may go out in parts, each with its own; of a
// standing one each week is paid for by itself.
#pragma once
#include <set>
#include "../../document/document.h"

namespace partners
{

struct Billed {  // by one nursery
    DMA order;   // there
    std::vector<DMA> bills, truckers;
};
struct Delivery {
    std::vector<DMA> invoices;  // the oldest first; none: it is still to come
    std::vector<Billed> billed;
};
std::vector<Delivery> deliveries(u16 dbcur, DMA sales_order);  // the oldest first
// What is paid for at once: one delivery of a standing order, or all that is paid of another one.
using Sale = std::vector<Delivery>;
std::vector<Sale> sales_with(u16 dbcur, const std::set<DMA>& invoices);
Sale paid_of(u16 dbcur, const Sale& sale);

Billed all_billed(u16 dbcur, DMA purchase_order);
std::vector<DMA> invoices_of(u16 dbcur, DMA sales_order);  // the oldest first; no memos, and none that is void
// What was ordered for these, and how much of that has gone.
Record order_with(u16 dbcur, const std::vector<DMA>& invoices);
Record order_sold(u16 dbcur, DMA sales_order);            // on all its invoices; a standing one is as it was ordered
bool is_given_back(u16 dbcur, DMA bill, DMA before = 0);  // as a whole

// Bills of an order at a nursery that one for the same goods takes the place of. Of a standing order what was invoiced is
// over: these are still to be, or came behind its last invoice.
std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, DMA sales_order);

}  // namespace partners
