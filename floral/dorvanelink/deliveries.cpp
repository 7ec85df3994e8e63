#include "deliveries.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/invoices.h"
#include "../../trade/sold.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using namespace rec;

// Addresses rise in the order of filing.
static std::vector<DMA> by_age(u16 dbcur, MMD* index, DMA order)
{
    static_assert(item_si::status == item_pi::status);
    std::vector<DMA> all;
    for (Walk filed(dbcur, index, order); const DMA at : filed)
        if (const Record one(order ? rcred(dbcur, at) : nullptr);
            one && !(fixget<u16>(one, item_si::status) & (doc::f_void | doc::f_memo)))
            all.push_back(at);
    std::ranges::sort(all);
    return all;
}

DMA sale_with(u16 dbcur, MMD* invoice)
{
    const Record order(rcredf(dbcur, rlget(invoice, item_si::order, 1), gbl->sofile[dbcur]));
    return (order && !trade::has_deliveries(order) ? order.get() : invoice)->MMD_RCD->RCD_mlDMA;
}

std::vector<DMA> invoices_of(u16 dbcur, DMA sale)
{
    if (Record(rcredf(dbcur, sale, gbl->sifile[dbcur]))) return {sale};
    return by_age(dbcur, gbl->siix5[dbcur], sale);
}

Record order_sold(u16 dbcur, DMA sale)
{
    const trade::Invoice sold = trade::read_invoice(dbcur, sale);
    if (!sold) return Record(rcredf(dbcur, sale, gbl->sofile[dbcur]));
    const trade::InvoicedLines lines(sold.record, trade::sold_slots, item_si::description, item_si::unit_price,
                                     trade::jobs_posted(sold.record, sold.entry, item_si::income_line));
    return trade::order_with_only(dbcur, trade::order_of_delivery(dbcur, sold.record), lines, trade::sales_orders);
}

namespace
{

struct Delivery {
    std::vector<DMA> bills;
    DMA invoice;  // 0 = still to come
    int day, apart;
};

// A trucker may bill a month's deliveries at its end. His bill names that of the nursery; older ones are for the last
// delivery before them.
void add_truckers(u16 dbcur, std::vector<Delivery>& all, DMA bill)
{
    const std::string nurserys = document::text_in(Record(rcred(dbcur, bill)), item_pi::truckers);
    const auto is_named = [&](DMA other) {
        return document::text_in(Record(rcred(dbcur, other)), item_pi::number) == nurserys;
    };
    auto own = std::ranges::find_if(all, [&](const Delivery& d) { return is_named(d.bills.front()); });
    for (auto one = all.begin(); own == all.end() && one != all.end(); ++one)
        if (one + 1 == all.end() || (one + 1)->bills.front() > bill) own = one;
    if (own != all.end()) own->bills.push_back(bill);
}

}  // namespace

// The nursery asks for a delivery before it is invoiced; some invoice first, and send the order then, or days later. A bill
// behind an invoice that has none is for that, unless the next one is dated nearer to it. What others have delivered is none
// of this nursery's.
std::vector<DMA> bills_for(u16 dbcur, DMA purchase_order, DMA sale)
{
    std::vector<DMA> bills = by_age(dbcur, gbl->piix5[dbcur], purchase_order), truckers;
    const Record invoice(rcredf(dbcur, sale, gbl->sifile[dbcur]));
    if (!invoice) return bills;
    const DMA nursery = rlget(Record(rcred(dbcur, purchase_order)), item_po::vendor, 1);
    std::vector<Delivery> all;
    const auto with = [&](DMA invoice) { return std::ranges::find(all, invoice, &Delivery::invoice); };
    DMA last = 0;
    int day = 0;
    std::vector<DMA> filed = by_age(dbcur, gbl->siix5[dbcur], rlget(invoice, item_si::order, 1));
    filed.insert(filed.end(), bills.begin(), bills.end());
    std::ranges::sort(filed);
    for (const DMA at : filed) {
        const trade::Invoice one = trade::read_invoice(dbcur, at);
        if (!one.purchase) {
            if (!trade::had_part_in(nursery, one.record)) continue;
            last = at, day = one.date();
            const auto is_for_this = [day](const Delivery& d) { return !d.invoice || std::abs(day - d.day) < d.apart; };
            const auto own = std::find_if(all.rbegin(), all.rend(), is_for_this);
            if (own != all.rend()) own->invoice = at, own->apart = 0;
        } else if (!trade::is_truckers(one.record)) {
            const bool is_late = last && with(last) == all.end();
            all.push_back({{at}, is_late ? last : 0, one.date(), is_late ? std::abs(one.date() - day) : 0});
        } else {
            truckers.push_back(at);
        }
    }
    for (const DMA at : truckers) add_truckers(dbcur, all, at);
    const auto own = with(sale);
    return own == all.end() ? std::vector<DMA>() : own->bills;
}

}  // namespace partners
