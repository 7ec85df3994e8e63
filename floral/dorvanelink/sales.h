// What is paid for at once: one delivery of a standing order, or all that is paid of another one.
#pragma once
#include <set>
#include "../../trade/deliveries.h"

namespace partners
{

using Sale = std::vector<trade::Delivery>;
std::vector<Sale> sales_with(u16 dbcur, const std::set<DMA>& invoices);
Sale paid_of(u16 dbcur, Sale sale);

}  // namespace partners
