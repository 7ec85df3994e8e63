// The trucker's freight of a purchase order. It is asked once: on a bill for the goods, or on one of his own. That names one
// order, and the bills of all nurseries whose goods he has brought for it.
#pragma once
#include "orders.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// With the order, or for its nursery's goods with those of the sales order behind it.
bool has_freight(u16 dbcur, MMD* order, MMD* sale);
bool has_freight(u16 dbcur, MMD* order);

// The bill that stands for it, other than the one looked at. Empty: nobody has asked it yet, or there is none. That of a
// standing order comes each time.
Record bill_for_freight(u16 dbcur, MMD* order, DMA but = 0);
i64 freight_to_come(u16 dbcur, MMD* order, DMA but = 0);

bool is_truckers(MMD* bill);                             // it names the order that he brought, and draws on nothing
std::vector<DMA> truckers_bills(u16 dbcur, MMD* order);  // that stand, also for goods brought with others'
std::vector<DMA> orders_brought_with(u16 dbcur, MMD* order);        // those of its sale; with itself
std::vector<std::string> bills_named(const std::string& truckers);  // there, the one that it was made from first
std::string naming(const std::vector<std::string>& bills);
i64 freight_to_come(u16 dbcur, const std::vector<std::string>& bills, DMA but);  // of their orders, each time
// What he has billed stays billed when its nursery's bill is made anew. False: it could not be written.
bool name_instead(u16 dbcur, MMD* order, const std::vector<std::string>& former, const std::string& bill);

}  // namespace trade
#pragma GCC visibility pop
