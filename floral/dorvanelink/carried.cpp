#include "carried.h"
#include "../../document/kept.h"
#include "../../trade/freight.h"
#include "deliveries.h"
#include "freight.h"
#include "payments.h"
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
static std::string check_for(u16 dbcur, const Brought& one, DMA trucker, const std::string& order,
                             const std::string& invoice)
{
    const std::string check = check_for_freight(dbcur, trucker, order, invoice);
    const DMA paid = check.empty() ? 0 : find_text(dbcur, gbl->cdix1[dbcur], check.c_str());
    return paid && std::ranges::all_of(one.truckers, [paid](DMA at) { return at > paid; }) ? check : "";
}

// Who has brought it is what the sale says with which it is paid for, as receipts go by that; until then its bill.
static Carried read(u16 dbcur, DMA trucker, MMD* order, const Brought& one)
{
    const Record bill(one.bills.empty() ? nullptr : rcred(dbcur, one.bills.front()));
    const Record sold(one.sale ? order_sold(dbcur, one.sale) : Record()),
        invoice(rcredf(dbcur, one.sale, gbl->sifile[dbcur]));
    std::string by = sold ? text_in(sold, item_so::ship_via) : "";
    if (by.empty() && bill) by = text_in(bill, item_pi::ship_via);
    const DMA carrier = partners::trucker(dbcur, by.c_str());
    Carried own{order->MMD_RCD->RCD_mlDMA, one.sale, {}, one.comes_again, !one.truckers.empty(), {}, false};
    bool is_on_bill = false;  // for the goods
    for (const DMA at : one.bills) {
        const Record nurserys(rcred(dbcur, at));
        own.bills.push_back(text_in(nurserys, item_pi::number));
        is_on_bill |= s8btd(fdget(nurserys, item_pi::freight_line, 1)) != 0;
    }
    const std::string number = text_in(order, item_po::number);
    for (const DMA paid : {carrier, trucker})
        if (own.check.empty() && one.sale && paid)
            own.check = check_for(dbcur, one, paid, number, invoice ? text_in(invoice, item_si::number) : "");
    own.is_open = carrier && carrier == trucker && !own.has_truckers_bill && !is_on_bill && own.check.empty() &&
                  !one.is_given_back &&
                  (sold ? trade::has_freight(dbcur, order, sold) : trade::has_freight(dbcur, order));
    return own;
}

Load::Load(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& shown) : shown_(shown)
{
    const Record own(rcred(dbcur, find_text(dbcur, gbl->poix1[dbcur], purchase_order.c_str())));
    if (!own) return;
    order_ = own->MMD_RCD->RCD_mlDMA;
    const DMA looked_at = find_text(dbcur, gbl->piix1[dbcur], shown.c_str());
    for (const DMA at : trade::orders_brought_with(dbcur, own)) {
        const Record order(rcred(dbcur, at));
        for (Brought& one : brought_for(dbcur, order)) {
            std::erase(one.truckers, looked_at);
            all_.push_back(read(dbcur, trucker, order, one));
        }
    }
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
    constexpr DMA to_come = ~DMA();
    const auto is_later = [&](const Carried& one) {
        if (own && one.order == own->order) return &one > own;
        return own && (one.sale ? one.sale : to_come) > (own->sale ? own->sale : to_come);
    };
    std::vector<std::string> open;
    for (const Carried& one : all_)
        if (&one != own && one.is_open && !one.bills.empty() && !is_later(one)) open.push_back(one.bills.front());
    const std::string question =
        words + "He hasn't billed the freight of " + trade::naming(open) + " yet. Is this bill for that, too";
    return !open.empty() && document::user_agrees(question.c_str()) ? open : std::vector<std::string>();
}

}  // namespace partners
