#include "deliveries.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/invoices.h"
#include "../../trade/sales_orders.h"
#include "../../trade/sold.h"
#include "payments.h"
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

std::vector<DMA> invoices_of(u16 dbcur, DMA sales_order) { return by_age(dbcur, gbl->siix2[dbcur], sales_order); }

Billed all_billed(u16 dbcur, DMA order)
{
    Billed all{order, by_age(dbcur, gbl->piix5[dbcur], order),
               trade::truckers_bills(dbcur, Record(rcred(dbcur, order)))};
    std::erase_if(all.bills, [dbcur](DMA at) { return trade::is_truckers(Record(rcred(dbcur, at))); });
    return all;
}

Record order_with(u16 dbcur, const std::vector<DMA>& invoices)
{
    trade::InvoicedLines all({});
    for (const DMA at : invoices) {
        const trade::Invoice sold = trade::read_invoice(dbcur, at);
        const trade::InvoicedLines lines(sold.record, trade::sold_slots, item_si::description, item_si::unit_price,
                                         trade::jobs_posted(sold.record, sold.entry, item_si::income_line));
        all.goods.insert(all.goods.end(), lines.goods.begin(), lines.goods.end());
        all.words.insert(all.words.end(), lines.words.begin(), lines.words.end());
    }
    const Record first(rcred(dbcur, invoices.front()));
    return trade::order_with_only(dbcur, trade::order_of_delivery(dbcur, first), all, trade::sales_orders);
}

Record order_sold(u16 dbcur, DMA sales_order)
{
    Record order(rcredf(dbcur, sales_order, gbl->sofile[dbcur]));
    const std::vector<DMA> sold =
        order && !trade::has_deliveries(order) ? invoices_of(dbcur, sales_order) : std::vector<DMA>();
    return sold.empty() ? std::move(order) : order_with(dbcur, sold);
}

bool is_given_back(u16 dbcur, DMA address, DMA before)
{
    const trade::Invoice bill = trade::read_invoice(dbcur, address);
    i64 given_back = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n)
        if (const trade::Invoice memo = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
            memo && !memo.is_void() && (!before || memo.address() < before) && memo.name() == bill.name())
            given_back -= memo.total();
    return given_back > 0 && given_back >= bill.total();
}

namespace
{

struct Sold {
    DMA invoice;
    Record order;  // with what is on it
};

// A nursery's goods on an invoice, at their cost; none: the invoice is not for this nursery, which grows and ships nothing of
// it. One with other goods instead of all that was ordered, ferns for peonies, is for every nursery.
std::optional<i64> cost_on(u16 dbcur, DMA nursery, const Sold& sold)
{
    MMD* const order = sold.order;
    bool is_his = false, is_as_ordered = false;
    i64 cost = 0;
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line) {
        const i64 sent = trade::came_of(order, trade::sales_orders, line);
        if (!sent || !rlget(order, item_so::item, line)) continue;
        is_as_ordered = true;
        const bool is_grown = trade::grower_of(dbcur, order, line) == nursery;
        is_his |= is_grown || rlget(order, item_so::ship_from, line) == nursery;
        if (is_grown) cost += cost_of(sent, order, line);
    }
    const trade::Invoice invoice = trade::read_invoice(dbcur, is_as_ordered ? 0 : sold.invoice);
    for (u16 line = 1; invoice && line <= rllin(invoice.record, item_si::item); ++line)
        if (rlget(invoice.record, item_si::item, line)) return invoice.total();
    return is_his ? std::optional(cost) : std::nullopt;
}

class Deliveries
{
public:
    Deliveries(u16 dbcur, MMD* order) : dbcur_(dbcur), is_repeated_(trade::has_deliveries(order))
    {
        for (const DMA at : invoices_of(dbcur, order->MMD_RCD->RCD_mlDMA)) {
            sold_.push_back({at, order_with(dbcur, {at})});
            all.push_back({{at}, {}});
        }
        const std::vector<DMA> orders = trade::orders_at_nurseries(dbcur, document::text_in(order, item_so::number));
        for (const DMA at : orders) add_bills(at);
        for (const DMA at : orders) add_truckers(at);
        std::erase_if(all, [](const Delivery& one) { return one.invoices.empty() && one.billed.empty(); });
        constexpr DMA to_come = ~DMA();
        std::ranges::stable_sort(
            all, {}, [](const Delivery& one) { return one.invoices.empty() ? to_come : one.invoices.front(); });
    }

    std::vector<Delivery> all;

private:
    // A bill is for the next invoices that come to as much, or several are for one invoice. Where none do, each week of a
    // standing order has its own, and all that is left of another order is one.
    void add_bills(DMA order)
    {
        const DMA nursery = rlget(Record(rcred(dbcur_, order)), item_po::vendor, 1);
        const std::vector<DMA> bills = all_billed(dbcur_, order).bills;
        std::vector<DMA> invoices;
        std::vector<i64> costs;
        for (const Sold& one : sold_)
            if (const std::optional<i64> cost = cost_on(dbcur_, nursery, one))
                invoices.push_back(one.invoice), costs.push_back(*cost);
        std::vector<i64> amounts;
        for (const DMA at : bills) amounts.push_back(trade::read_invoice(dbcur_, at).total());
        size_t bill = 0, invoice = 0;
        while (bill < bills.size() && invoice < invoices.size()) {
            if (is_repeated_ && is_given_back(dbcur_, bills[bill], invoices[invoice])) {  // it never came
                join({}, order, {bills[bill++]});
                continue;
            }
            size_t next = bill + 1, later = invoice + 1;
            i64 billed = amounts[bill], sold = costs[invoice];
            if (billed > sold)
                while (sold < billed && later < invoices.size()) sold += costs[later++];
            else
                while (billed < sold && next < bills.size()) billed += amounts[next++];
            if (billed != sold) {
                next = is_repeated_ ? bill + 1 : bills.size();
                later = is_repeated_ ? invoice + 1 : invoices.size();
            }
            join({invoices.begin() + i64(invoice), invoices.begin() + i64(later)}, order,
                 {bills.begin() + i64(bill), bills.begin() + i64(next)});
            bill = next, invoice = later;
        }
        for (; bill < bills.size(); ++bill) join({}, order, {bills[bill]});
    }

    // One nursery's bill may be for the first two invoices, another's for the last two: then all three go together.
    void join(const std::vector<DMA>& invoices, DMA order, const std::vector<DMA>& bills)
    {
        Delivery joined{{}, {{order, bills, {}}}};
        std::erase_if(all, [&](const Delivery& one) {
            if (std::ranges::find_first_of(one.invoices, invoices) == one.invoices.end()) return false;
            joined.invoices.insert(joined.invoices.end(), one.invoices.begin(), one.invoices.end());
            joined.billed.insert(joined.billed.end(), one.billed.begin(), one.billed.end());
            return true;
        });
        std::ranges::sort(joined.invoices);
        all.push_back(joined);
    }

    // A trucker's bill names those of the nursery, also of others. Where one of them was made void and typed anew since, or
    // came only after his, it is for the next one that no trucker has billed.
    void add_truckers(DMA order)
    {
        std::vector<Billed*> billed;
        for (Delivery& one : all)
            for (Billed& by : one.billed)
                if (by.order == order) billed.push_back(&by);
        std::ranges::sort(billed, {}, [](const Billed* one) { return one->bills.front(); });
        for (const DMA at : trade::truckers_bills(dbcur_, Record(rcred(dbcur_, order)))) {
            const Record truckers(rcred(dbcur_, at));
            for (const std::string& number : trade::bills_named(document::text_in(truckers, item_pi::truckers))) {
                const DMA named = find_text(dbcur_, gbl->piix1[dbcur_], number.c_str());
                const Record bill(rcred(dbcur_, named));
                if (rlget(bill ? bill : truckers, item_pi::order, 1) != order) continue;
                const auto is_named = [=](const Billed* one) { return std::ranges::count(one->bills, named) > 0; };
                const auto is_next = [=](const Billed* one) { return one->truckers.empty() && one->bills.back() > at; };
                auto found = std::ranges::find_if(billed, is_named);
                if (found == billed.end()) found = std::ranges::find_if(billed, is_next);
                if (found != billed.end()) (*found)->truckers.push_back(at);
            }
        }
    }

    const u16 dbcur_;
    const bool is_repeated_;
    std::vector<Sold> sold_;
};

}  // namespace

std::vector<Delivery> deliveries(u16 dbcur, DMA sales_order)
{
    const Record order(rcredf(dbcur, sales_order, gbl->sofile[dbcur]));
    return order ? Deliveries(dbcur, order).all : std::vector<Delivery>();
}

static bool is_paid(u16 dbcur, DMA document) { return trade::read_invoice(dbcur, document).flags() & doc::f_paid; }

std::vector<Sale> sales_with(u16 dbcur, const std::set<DMA>& invoices)
{
    std::vector<Sale> sales;
    std::set<DMA> orders;
    for (const DMA at : invoices) {
        const Record order(rcredf(dbcur, rlget(Record(rcred(dbcur, at)), item_si::order, 1), gbl->sofile[dbcur]));
        if (!order) sales.push_back({{{at}, {}}});
        if (!order || !orders.insert(order->MMD_RCD->RCD_mlDMA).second) continue;
        Sale all;
        for (const Delivery& one : deliveries(dbcur, order->MMD_RCD->RCD_mlDMA)) {
            const bool is_meant =
                std::ranges::any_of(one.invoices, [&](DMA invoice) { return invoices.contains(invoice); });
            if (trade::has_deliveries(order) && is_meant)
                sales.push_back({one});
            else if (is_meant || !paid_of(dbcur, {one}).empty())
                all.push_back(one);
        }
        if (!trade::has_deliveries(order)) sales.push_back(all);
    }
    return sales;
}

Sale paid_of(u16 dbcur, const Sale& sale)
{
    Sale paid;
    std::ranges::copy_if(sale, std::back_inserter(paid), [dbcur](const Delivery& one) {
        return !one.invoices.empty() && std::ranges::all_of(one.invoices, [=](DMA at) { return is_paid(dbcur, at); });
    });
    return paid;
}

std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, DMA sales_order)
{
    if (!trade::has_deliveries(Record(rcred(dbcur, sales_order)))) return all_billed(dbcur, purchase_order).bills;
    const std::vector<DMA> sold = invoices_of(dbcur, sales_order);
    const DMA last = sold.empty() ? 0 : sold.back();
    std::vector<DMA> bills;
    for (const Delivery& one : deliveries(dbcur, sales_order))
        for (const Billed& by : one.billed)
            if (by.order == purchase_order &&
                (by.bills.back() > last || (one.invoices.empty() && !is_given_back(dbcur, by.bills.back(), last))))
                bills.insert(bills.end(), by.bills.begin(), by.bills.end());
    std::ranges::sort(bills);
    return bills;
}

}  // namespace partners
