#include "carried.h"
#include "../../document/kept.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/sales_orders.h"
#include "deliveries.h"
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

// A check is for what no trucker had billed by then.
static std::string check_for(u16 dbcur, const Billed& one, DMA trucker, const std::string& order,
                             const std::string& invoice)
{
    const std::string check = check_for_freight(dbcur, trucker, order, invoice);
    const DMA paid = check.empty() ? 0 : find_text(dbcur, gbl->cdix1[dbcur], check.c_str());
    return paid && std::ranges::all_of(one.truckers, [paid](DMA at) { return at > paid; }) ? check : "";
}

// The sale says who has brought the goods, as receipts go by that; until there is one, the nursery's bill does. "sold": the
// order with what is invoiced.
static Carried read(u16 dbcur, DMA trucker, const Billed& one, MMD* sold, const std::string& invoice)
{
    const Record order(rcred(dbcur, one.order));
    std::string by = sold ? text_in(sold, item_so::ship_via) : "";
    Carried own{one.order, 0, {}, false, !one.truckers.empty(), {}, false};
    bool is_on_bill = false, is_back = !one.bills.empty();  // for the goods
    for (const DMA at : one.bills) {
        const Record bill(rcred(dbcur, at));
        if (by.empty()) by = text_in(bill, item_pi::ship_via);
        own.bills.push_back(text_in(bill, item_pi::number));
        is_on_bill |= s8btd(fdget(bill, item_pi::freight_line, 1)) != 0;
        is_back &= is_given_back(dbcur, at);
    }
    const DMA carrier = partners::trucker(dbcur, by.c_str());
    for (const DMA paid : {carrier, trucker})
        if (own.check.empty() && sold && paid)
            own.check = check_for(dbcur, one, paid, text_in(order, item_po::number), invoice);
    own.is_open = carrier && carrier == trucker && !own.has_truckers_bill && !is_on_bill && own.check.empty() &&
                  !is_back && (sold ? trade::has_freight(dbcur, order, sold) : trade::has_freight(dbcur, order));
    return own;
}

Load::Load(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& shown) : shown_(shown)
{
    const Record own(rcred(dbcur, order_numbered(dbcur, purchase_order)));
    if (!own) return;
    order_ = own->MMD_RCD->RCD_mlDMA;
    const DMA looked_at = find_text(dbcur, gbl->piix1[dbcur], shown.c_str());
    const std::string number = trade::sale_behind(text_in(own, item_po::number));
    const DMA address = sale_numbered(dbcur, number);
    const Record sale(rcred(dbcur, address));
    const bool comes_again = sale && trade::has_deliveries(sale);
    const auto add = [&](Billed by, const std::vector<DMA>& invoices) {
        constexpr DMA to_come = ~DMA();
        std::erase(by.truckers, looked_at);
        const Record sold(invoices.empty() ? Record() : order_with(dbcur, invoices)),
            first(comes_again && sold ? rcred(dbcur, invoices.front()) : nullptr);
        all_.push_back(
            read(dbcur, trucker, by, sold || comes_again ? sold : sale, first ? text_in(first, item_si::number) : ""));
        all_.back().since = sold ? invoices.front() : to_come;
        all_.back().comes_again = comes_again;
    };
    for (const Delivery& one : comes_again ? deliveries(dbcur, address) : std::vector<Delivery>())
        for (const Billed& by : one.billed) add(by, one.invoices);
    for (const DMA at : comes_again ? std::vector<DMA>() : trade::orders_brought_with(dbcur, own))
        if (!trade::is_standing(Record(rcred(dbcur, at)), trade::purchase_orders))
            add(all_billed(dbcur, at), sale ? invoices_of(dbcur, address) : std::vector<DMA>());
    std::ranges::stable_sort(all_, {}, &Carried::since);
}

const Carried* Load::on_shown() const
{
    for (const Carried& one : all_)
        if (one.order == order_ && (!one.comes_again || std::ranges::find(one.bills, shown_) != one.bills.end()))
            return &one;
    return nullptr;
}

const Carried* Load::last() const
{
    const Carried* found = nullptr;
    for (const Carried& one : all_)
        if (one.order == order_ && (!found || one.is_open || !found->is_open)) found = &one;
    return found;
}

std::vector<std::string> Load::others(const Carried* own, const std::string& words) const
{
    const auto is_later = [&](const Carried& one) {
        if (own && one.order == own->order) return &one > own;
        return own && one.since > own->since;
    };
    std::vector<std::string> open;
    for (const Carried& one : all_)
        if (&one != own && one.is_open && !one.bills.empty() && !is_later(one)) open.push_back(one.bills.front());
    const std::string question =
        words + "He hasn't billed the freight of " + trade::naming(open) + " yet. Is this bill for that, too";
    return !open.empty() && document::user_agrees(question.c_str()) ? open : std::vector<std::string>();
}

}  // namespace partners
