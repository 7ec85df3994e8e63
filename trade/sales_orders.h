// What quotes and sales orders, which share a file, do alike, and the numbers under which customers order.
#pragma once
#include "priced_lines.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

PickList list_of_sales_orders(PWS* pws, const char* number_title);
i64 total_with_tax(const Kept& m, MMD* filed);
void list_sales_order(const Kept& m, PickList& list, DMA address, MMD* filed);

// The number under which a customer has ordered: one that is on file already may be looked at, "*" lists what he
// ordered under numbers that begin so.
enum class OfFile { own, all };  // only the screen's own records, or those of another program, too
struct CustomerOrders {
    db_index GBL::*index;
    bool open_first;  // its keys begin with what is done
    const char* number_title;
    std::optional<i64> (*balance)(const Filed& filed);  // none: it is not listed
    OfFile shown;
};
void enter_customer_order(Kept& m, const CustomerOrders& orders);
CustomerOrders sales_orders_by_number(const char* number_title, OfFile shown);

// Columns of names that stand beside the lines, each with its own: who grows the goods, ships or passes them on.
struct SourceColumn {
    u16 prompt, relation;
};
using SourceColumns = std::initializer_list<SourceColumn>;
void show_sources(u16 dbcur, MMD* filed, SourceColumns columns);
void store_sources(MMD* document, SourceColumns columns);

// What a flower broker has ordered at nurseries for a sales order, and what is not void: "DV1001-01", "DV1001-02".
std::vector<DMA> orders_at_nurseries(u16 dbcur, const std::string& sales_order);
// Its bills that are not void, as "P201, P202".
std::string bills_of_order(u16 dbcur, DMA purchase_order, bool also_paid);
std::string order_at_nursery(u16 dbcur, const std::string& sales_order, DMA nursery);  // its number, or which it gets
// A broker's order, of which nothing has been billed yet, that some of its nurseries have never heard of: as it is told,
// and asked about, since the customer would pay for what nobody grows. Empty: they have.
std::string unsent_order(u16 dbcur, MMD* sales_order);
std::string sale_behind(const std::string& purchase_order);  // the number of the sales order
DMA sale_behind(u16 dbcur, MMD* purchase_order);             // 0: it is no nursery's

}  // namespace trade
#pragma GCC visibility pop
