#include "deliveries.h"
#include <map>
#include "delivered.h"
#include "freight.h"
#include "invoices.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_si.h"
#include "sales_orders.h"
#include "sold.h"
#include "walk.h"

namespace trade
{

namespace pi = rec::item_pi;
namespace si = rec::item_si;
namespace so = rec::item_so;

// Addresses rise in the order of filing.
static std::vector<DMA> by_age(u16 dbcur, MMD* index, DMA order)
{
    static_assert(si::status == pi::status);
    std::vector<DMA> all;
    for (Walk filed(dbcur, index, order); const DMA at : filed)
        if (const Record one(order ? rcred(dbcur, at) : nullptr);
            one && !(fixget<u16>(one, si::status) & (rec::doc::f_void | rec::doc::f_memo)))
            all.push_back(at);
    std::ranges::sort(all);
    return all;
}

std::vector<DMA> invoices_of(u16 dbcur, DMA sales_order) { return by_age(dbcur, gbl->siix2[dbcur], sales_order); }

std::vector<DMA> bills_of(u16 dbcur, DMA purchase_order)
{
    std::vector<DMA> all = by_age(dbcur, gbl->piix5[dbcur], purchase_order);
    std::erase_if(all, [dbcur](DMA at) { return is_truckers(Record(rcred(dbcur, at))); });
    return all;
}

DMA billed_when_sent(u16 dbcur, MMD* order)
{
    if (!is_standing(order, purchase_orders) || !sale_behind(dbcur, order)) return 0;
    const std::vector<DMA> bills = bills_of(dbcur, order->MMD_RCD->RCD_mlDMA);
    return bills.empty() ? 0 : bills.back();
}

static void add(InvoicedLines& all, const InvoicedLines& more)
{
    all.goods.insert(all.goods.end(), more.goods.begin(), more.goods.end());
    all.words.insert(all.words.end(), more.words.begin(), more.words.end());
}

static InvoicedLines lines_of(u16 dbcur, const std::vector<DMA>& invoices)
{
    InvoicedLines all({});
    for (const DMA at : invoices) {
        const Invoice sold = read_invoice(dbcur, at);
        add(all, {sold.record, sold_slots, si::description, si::unit_price,
                  jobs_posted(sold.record, sold.entry, si::income_line)});
    }
    return all;
}

static Record order_with(u16 dbcur, DMA first, const InvoicedLines& sold)
{
    return order_with_only(dbcur, order_of_delivery(dbcur, Record(rcred(dbcur, first))), sold, sales_orders);
}

Record order_with(u16 dbcur, const std::vector<DMA>& invoices)
{
    return order_with(dbcur, invoices.front(), lines_of(dbcur, invoices));
}

bool is_given_back(u16 dbcur, DMA address)
{
    const Invoice bill = read_invoice(dbcur, address);
    i64 given_back = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n)
        if (const Invoice memo = read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
            memo && !memo.is_void() && memo.name() == bill.name())
            given_back -= memo.total();
    return given_back > 0 && given_back >= bill.total();
}

// ---- Deliveries

u16 delivery_of(u16 dbcur, DMA document)
{
    static_assert(si::delivery == pi::delivery);
    return std::max<u16>(sbtos(fdget(Record(rcred(dbcur, document)), si::delivery, 1)), 1);
}

Deliveries deliveries(u16 dbcur, MMD* order, DMA but)
{
    Deliveries all;
    if (!order) return all;
    for (const DMA at : invoices_of(dbcur, order->MMD_RCD->RCD_mlDMA))
        if (at != but) all[delivery_of(dbcur, at)].invoices.push_back(at);
    for (const DMA at : orders_at_nurseries(dbcur, text_in(order, so::number))) {
        std::map<u16, Billed> billed;
        for (const DMA bill : bills_of(dbcur, at))
            if (bill != but) billed[delivery_of(dbcur, bill)].bills.push_back(bill);
        for (const DMA truckers : truckers_bills(dbcur, Record(rcred(dbcur, at))))
            for (const std::string& number : bills_named(text_in(Record(rcred(dbcur, truckers)), pi::truckers)))
                if (const DMA named = find_text(dbcur, gbl->piix1[dbcur], number.c_str());
                    named && rlget(Record(rcred(dbcur, named)), pi::order, 1) == at)  // also a void one
                    billed[delivery_of(dbcur, named)].truckers.push_back(truckers);
        for (const auto& [number, one] : billed)
            if (!one.bills.empty()) all[number].billed.push_back({at, one.bills, one.truckers});
    }
    return all;
}

// ---- Which one a document is for

static u16 next_after(const Deliveries& all) { return all.empty() ? u16(1) : u16(all.rbegin()->first + 1); }

// Flowers that were short come later, on an invoice of their own: all that is on it was ordered, and has not gone yet.
static bool is_rest_of(u16 dbcur, const std::vector<DMA>& invoices, const InvoicedLines& filed)
{
    if (invoices.empty()) return false;
    InvoicedLines sold = lines_of(dbcur, invoices);
    add(sold, filed);
    const Record order(order_with(dbcur, invoices.front(), sold));
    i64 as_ordered = 0, all = 0;
    for (u16 line = 1; line <= rllin(order, so::item); ++line)
        if (rlget(order, so::item, line))
            as_ordered += quantity_in(fdget(order, so::ordered, line)) - quantity_in(fdget(order, so::open, line));
    for (const Goods& line : sold.goods) all += line.item ? i64(line.quantity) : 0;
    return all == as_ordered;
}

// The one that its nurseries have billed first, and nobody has invoiced. One that they have given back never came.
static u16 delivery_to_invoice(u16 dbcur, const Deliveries& all, const InvoicedLines& filed, MMD* order)
{
    if (!has_deliveries(order)) return all.empty() ? u16(1) : all.rbegin()->first;
    const auto last =
        std::find_if(all.rbegin(), all.rend(), [](const auto& one) { return !one.second.invoices.empty(); });
    if (last != all.rend() && is_rest_of(dbcur, last->second.invoices, filed)) return last->first;
    const auto never_came = [dbcur](const Billed& by) { return is_given_back(dbcur, by.bills.back()); };
    for (const auto& [number, one] : all)
        if (one.invoices.empty() && !std::ranges::all_of(one.billed, never_came)) return number;
    return next_after(all);
}

static bool has_goods_of(u16 dbcur, DMA nursery, const std::vector<DMA>& invoices)
{
    const Record order(order_with(dbcur, invoices));
    for (u16 line = 1; line <= rllin(order, so::item); ++line)
        if (came_of(order, sales_orders, line) && rlget(order, so::item, line) &&
            (grower_of(dbcur, order, line) == nursery || rlget(order, so::ship_from, line) == nursery))
            return true;
    return false;
}

// The first one that lacks a bill of this nursery, whether it was invoiced or is still to be.
static u16 delivery_to_bill(u16 dbcur, const Deliveries& all, MMD* purchase_order, MMD* sale)
{
    const DMA own = purchase_order->MMD_RCD->RCD_mlDMA, nursery = rlget(purchase_order, rec::item_po::vendor, 1);
    const bool comes_again = has_deliveries(sale);
    for (const auto& [number, one] : all) {
        const bool lacks_bill = std::ranges::find(one.billed, own, &Billed::order) == one.billed.end();
        if (one.invoices.empty() ? lacks_bill || !comes_again
                                 : lacks_bill && has_goods_of(dbcur, nursery, one.invoices))
            return number;
    }
    const bool is_over =
        !comes_again && fixget<u16>(sale, so::status) & so::f_closed;  // then it is for the last one, too
    return is_over && !all.empty() ? all.rbegin()->first : next_after(all);
}

void number_delivery(u16 dbcur, const InvoicedLines& filed, MMD* order, const OrderKind& kind)
{
    MMD* const own = filed.record;
    if (!own || !is_blank(fdget(own, si::delivery, 1))) return;
    const bool is_sold = kind.file == sales_orders.file;
    const Record behind(is_sold ? nullptr : rcred(dbcur, sale_behind(dbcur, order)));
    MMD* const sale = is_sold ? order : static_cast<MMD*>(behind);
    if (!sale || orders_at_nurseries(dbcur, text_in(sale, so::number)).empty()) return;
    const Deliveries others = deliveries(dbcur, sale, own->MMD_RCD->RCD_mlDMA);
    const u16 number =
        is_sold ? delivery_to_invoice(dbcur, others, filed, sale) : delivery_to_bill(dbcur, others, order, sale);
    fdput(own, si::delivery, 1, std::to_string(number).c_str());
}

}  // namespace trade
