// Purchase and sales orders, on which the invoices for what was ordered draw. An order is closed once nothing is left to come, and
// open again when goods are given back to it.
#pragma once
#include <span>
#include "goods.h"
#include "rec/aux.h"
#include "rec/inv.h"
#include "rec/po.h"
#include "rec/so.h"

#pragma GCC visibility push(default)
namespace document
{

// Items, and their serial numbers, lots and places, list the orders that name them.
struct OrderLists {
    u16 item, of_item;
    u16 parts[3], of_part;
};
constexpr OrderLists purchase_lists = {
    rec::po::item, rec::inv::orders_in, {rec::po::serial, rec::po::lot, rec::po::location}, rec::aux::orders_in};
constexpr OrderLists sales_lists = {
    rec::so::item, rec::inv::orders_out, {rec::so::serial, rec::so::lot, rec::so::location}, rec::aux::orders_out};

// Keeps the order in these lists, or takes it out. False: one of them could not be written, and the user knows why.
bool list_in_goods(u16 dbcur, MMD* order, const OrderLists& lists, bool listed);

struct OrderKind {  // where both kinds of orders keep what invoices change
    u16 file;
    int ordered, open, description, cycle, invoices_left;
    int expected;        // how many of an item are ordered, in its record
    u16 is_backordered;  // bit of the status; 0 = none
    const OrderLists& lists;
};
constexpr OrderKind purchase_orders = {rec::po::file,  rec::po::ordered,       rec::po::open,      rec::po::description,
                                       rec::po::cycle, rec::po::invoices_left, rec::inv::on_order, 0,
                                       purchase_lists};
constexpr OrderKind sales_orders = {
    rec::so::file,          rec::so::ordered,         rec::so::open,          rec::so::description, rec::so::cycle,
    rec::so::invoices_left, rec::inv::on_sales_order, rec::so::f_backordered, sales_lists};

// All goods of one invoice, line by line as they stand there. words: their descriptions, which tell lines of the same
// item apart; with them also lines without an item are drawn on.
enum class Drawn {
    refused,  // the user knows why, and nothing may be filed
    partly,   // more is to come
    wholly
};
Drawn take_from_order(u16 dbcur, DMA order, std::span<const Goods> invoiced, u16 day,  // day 0: as it was
                      const OrderKind& kind = purchase_orders, std::span<const std::string> words = {});
bool give_back_to_order(u16 dbcur, DMA order, std::span<const Goods> invoiced, const OrderKind& kind = purchase_orders,
                        std::span<const std::string> words = {});

}  // namespace document
#pragma GCC visibility pop
