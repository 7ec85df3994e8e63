/*
 * Lists what the nurseries have sent for the sale behind one purchase order, and tells for each
 * part whether this trucker is still owed its freight. The constructor does the reading: it goes
 * from the purchase order to the sale, from there to the deliveries, and makes one entry for each
 * nursery's order in a delivery. The queries then only pick from that list, so the pointers they
 * give last no longer than the object. If the purchase order isn't found the list stays empty, and
 * they answer with null or with no bills.
 */
#include "freight_owed.h"
#include "../../document/kept.h"
#include "../../trade/delivered.h"
#include "../../trade/deliveries.h"
#include "../../trade/freight.h"
#include "../../trade/sales_orders.h"
#include "freight.h"
#include "paid.h"
#include "partners.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "walk.h"

namespace partners
{

using document::text_in;
using namespace rec;

// The nursery has asked it on a bill of its own, or has given back all that was brought.
static bool is_settled_with_nursery(u16 dbcur, const std::vector<DMA>& bills)
{
    const auto has_freight = [=](DMA at) { return s8btd(fdget(Record(rcred(dbcur, at)), item_pi::freight_line, 1)); };
    const auto is_back = [=](DMA at) { return trade::is_given_back(dbcur, at); };
    // all_of is true for an empty list, so without the test for bills an order that has none yet
    // would count as given back, and its freight would never be owed.
    return std::ranges::any_of(bills, has_freight) || (!bills.empty() && std::ranges::all_of(bills, is_back));
}

// Each week of a standing order is paid by itself, all of another one together.
static trade::Deliveries sent_with(u16 dbcur, MMD* purchase_order, MMD* sale, bool is_weekly)
{
    if (is_weekly) return trade::deliveries(dbcur, sale);
    if (trade::is_standing(purchase_order, trade::purchase_orders)) return {};  // no sale tells its weeks apart
    trade::Delivery all{sale ? trade::invoices_of(dbcur, sale->MMD_RCD->RCD_mlDMA) : std::vector<DMA>(), {}};
    for (const DMA at : trade::orders_brought_with(dbcur, purchase_order))
        all.billed.push_back({at, trade::bills_of(dbcur, at), trade::truckers_bills(dbcur, Record(rcred(dbcur, at)))});
    // What isn't a weekly order becomes one delivery with the number 1, so the constructor has one
    // loop for both kinds.
    return {{1, all}};
}

FreightOfSale::FreightOfSale(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& bill)
    : bill_(bill)
{
    const Record own(rcred(dbcur, order_numbered(dbcur, purchase_order)));
    if (!own) return;
    order_ = own->MMD_RCD->RCD_mlDMA;
    const std::string number = trade::sale_behind(text_in(own, item_po::number));
    const DMA address = sale_numbered(dbcur, number), on_screen = find_text(dbcur, gbl->piix1[dbcur], bill.c_str());
    const Record sale(rcred(dbcur, address));
    is_weekly = sale && trade::has_deliveries(sale);
    for (auto& [delivery, one] : sent_with(dbcur, own, sale, is_weekly)) {
        // Receipts pay whom the sale names. What was invoiced of it says who that was then.
        const Record sold(one.invoices.empty() ? Record() : trade::order_with(dbcur, one.invoices));
        MMD* const said = sold ? sold : sale;
        const DMA carrier = said ? partners::trucker(dbcur, text_in(said, item_so::ship_via).c_str()) : 0;
        const std::string week =
            is_weekly && sold ? text_in(Record(rcred(dbcur, one.invoices.front())), item_si::number) : "";
        const std::string check = sold && carrier ? check_for_freight(dbcur, carrier, number, week) : "";
        for (trade::Billed& by : one.billed) {
            // The bill on the screen must not count as the trucker's earlier bill, or opening it
            // again would make its own freight look billed already.
            std::erase(by.truckers, on_screen);
            Freight& freight = all_.emplace_back(Freight{by.order, delivery, {}, !by.truckers.empty(), {}, false});
            for (const DMA at : by.bills) freight.bills.push_back(text_in(Record(rcred(dbcur, at)), item_pi::number));
            if (freight.has_truckers_bill) continue;  // then a check has paid only what other nurseries have sent
            freight.check = check;
            // The trucker must be the one whom the invoiced order names, or the sale if nothing is
            // invoiced. A check, a settled bill or an order without freight each end the debt.
            freight.is_owed = carrier && carrier == trucker && check.empty() &&
                              !is_settled_with_nursery(dbcur, by.bills) &&
                              trade::has_freight(dbcur, Record(rcred(dbcur, by.order)), said);
        }
    }
}

const Freight* FreightOfSale::of_bill() const
{
    // In a standing order the same purchase order stands in several weeks, so there the bill's
    // number must match, too.
    for (const Freight& one : all_)
        if (one.order == order_ && (!is_weekly || std::ranges::count(one.bills, bill_))) return &one;
    return nullptr;
}

const Freight* FreightOfSale::of_order() const
{
    const Freight* found = nullptr;
    // A later entry replaces the found one unless that would put a paid week over an owed one. Of
    // weeks owed, paid, owed, paid the third is found; if none is owed, the last.
    for (const Freight& one : all_)
        if (one.order == order_ && (!found || one.is_owed || !found->is_owed)) found = &one;
    return found;
}

std::vector<std::string> FreightOfSale::asked_with(const Freight* own, const std::string& words) const
{
    std::vector<std::string> owed;
    // Own is left out by its address, so it must come from this same object. Without it the
    // deliveries of any week count, otherwise none later than its own.
    for (const Freight& one : all_)
        if (&one != own && one.is_owed && !one.bills.empty() && (!own || one.delivery <= own->delivery))
            owed.push_back(one.bills.back());
    const std::string question =
        words + "He hasn't billed the freight of " + trade::naming(owed) + " yet. Is this bill for that, too";
    // With nothing owed the user isn't asked at all.
    return !owed.empty() && document::user_agrees(question.c_str()) ? owed : std::vector<std::string>();
}

}  // namespace partners
