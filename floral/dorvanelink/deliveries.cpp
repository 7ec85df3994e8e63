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

// What was ordered for these invoices of one order, and how much of it they have.
static Record order_with(u16 dbcur, const std::vector<DMA>& invoices)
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

namespace
{

struct Delivery {
    std::vector<DMA> bills;
    std::vector<DMA> invoices;  // the later ones bring what those before had left out; none: it is still to come
    int day, apart = 0;
    bool was_passed = false;  // by an invoice with nothing of this nursery's

    bool is_on(DMA invoice) const { return std::ranges::find(invoices, invoice) != invoices.end(); }
};

// A trucker may bill a month's deliveries at its end, all at once or one by one. His bill names those of the nursery; older
// ones are for the last delivery before them. Where a bill that he names is void by now, or deleted, he has billed the next
// one instead: somebody has typed it anew.
void add_truckers(u16 dbcur, std::vector<Delivery>& all, DMA purchase_order)
{
    std::vector<DMA> for_next;
    for (const DMA at : trade::truckers_bills(dbcur, Record(rcred(dbcur, purchase_order)))) {
        const Record truckers(rcred(dbcur, at));
        const bool is_for_this = rlget(truckers, item_pi::order, 1) == purchase_order;
        for (const std::string& number : trade::bills_named(document::text_in(truckers, item_pi::truckers))) {
            auto one = std::ranges::find_if(all, [&](const Delivery& d) {
                return document::text_in(Record(rcred(dbcur, d.bills.front())), item_pi::number) == number;
            });
            if (one == all.end() && number == "Y")
                for (one = all.begin(); one != all.end(); ++one)
                    if (one + 1 == all.end() || (one + 1)->bills.front() > at) break;
            const Record named(rcred(dbcur, find_text(dbcur, gbl->piix1[dbcur], number.c_str())));
            if (one != all.end())
                one->bills.push_back(at);
            else if (named ? rlget(named, item_pi::order, 1) == purchase_order : is_for_this)
                for_next.push_back(at);
        }
    }
    for (const DMA at : for_next) {
        const auto next = std::ranges::find_if(
            all, [at](const Delivery& one) { return one.bills.front() > at && one.bills.size() == 1; });
        if (next != all.end()) next->bills.push_back(at);
    }
}

// All that the nursery has billed, and as much of it as that.
bool is_sold_on(u16 dbcur, std::span<const DMA> invoices, DMA billed)
{
    const Record bill(rcred(dbcur, billed));
    std::map<DMA, i64> left;
    for (u16 line = 1; line <= rllin(bill, item_pi::item); ++line)
        if (const DMA item = rlget(bill, item_pi::item, line))
            left[item] += trade::quantity_in(fdget(bill, item_pi::received, line));
    for (const DMA at : invoices) {
        const Record invoice(rcred(dbcur, at));
        for (u16 line = 1; line <= rllin(invoice, item_si::item); ++line)
            if (const auto own = left.find(rlget(invoice, item_si::item, line)); own != left.end())
                own->second -= trade::quantity_in(fdget(invoice, item_si::shipped, line));
    }
    return std::ranges::all_of(left, [](const auto& one) { return !one.second; });
}

// Whether the last invoice brings the rest of a delivery that others have begun. What they had been taken for waits again.
bool completes(u16 dbcur, std::vector<Delivery>& all, std::span<const DMA> sold)
{
    for (auto begun = all.rbegin(); begun != all.rend(); ++begun) {
        if (begun->invoices.empty()) continue;
        const DMA bill = begun->bills.front();
        if (is_sold_on(dbcur, begun->invoices, bill)) return false;
        const std::vector<DMA> parts(std::ranges::find(sold, begun->invoices.front()), sold.end());
        if (!is_sold_on(dbcur, parts, bill)) continue;
        for (Delivery& other : all)
            if (std::ranges::any_of(parts, [&other](DMA at) { return other.is_on(at); })) other.invoices.clear();
        begun->invoices = parts;
        begun->apart = 0;
        return true;
    }
    return false;
}

bool is_given_back(u16 dbcur, const trade::Invoice& bill, DMA before = 0)
{
    i64 given_back = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n)
        if (const trade::Invoice memo = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
            memo && !memo.is_void() && (!before || memo.address() < before) && memo.name() == bill.name())
            given_back -= memo.total();
    return given_back > 0 && given_back >= bill.total();
}

// Nothing is left to invoice of what the nursery has taken back as a whole, nor of what an invoice has passed and somebody
// has paid by hand. What was given back or paid only behind this invoice may be its own; but for goods that an invoice has
// passed some nurseries give their credit weeks later.
bool was_over_before(u16 dbcur, const Delivery& one, DMA invoice)
{
    const trade::Invoice bill = trade::read_invoice(dbcur, one.bills.front());
    if (is_given_back(dbcur, bill, one.was_passed ? 0 : invoice)) return true;
    if (!one.was_passed || !(bill.flags() & doc::f_paid)) return false;
    for (u16 n = 1; n <= rllin(bill.record, bill.payments()); ++n)
        if (rlget(bill.record, bill.payments(), n) > invoice) return false;
    return true;
}

// Of several that were sent ahead the first whose goods are on the invoice, else the next: some of them may have been
// broken. What waits before one that was invoiced was left out. Where none waits, one that was billed behind the invoice
// before, and is nearer to this one. What brings just the rest of the last one is no further delivery.
void add_invoice(u16 dbcur, std::vector<Delivery>& all, std::span<const DMA> sold, int day)
{
    const DMA address = sold.back();
    Delivery *same = nullptr, *next = nullptr, *late = nullptr;
    bool was_left_out = false;
    for (Delivery& one : all) {
        if (!one.invoices.empty()) {
            was_left_out = true;
            if (std::abs(day - one.day) < one.apart) late = &one;
            continue;
        }
        if (was_over_before(dbcur, one, address)) continue;
        if (std::exchange(was_left_out, false) || !next) next = &one;
        if (!same && is_sold_on(dbcur, sold.last(1), one.bills.front())) same = &one;
    }
    if (!same && completes(dbcur, all, sold)) return;
    if (Delivery* const own = same ? same : next ? next : late) {
        own->invoices = {address};
        own->apart = 0;
    }
}

// Whether it had something to deliver, or to ship, for this invoice, and has. One that was filed before its order was kept
// doesn't tell.
bool had_part_in(u16 dbcur, DMA nursery, DMA invoice)
{
    const Record sold = order_with(dbcur, {invoice});
    if (!sold || sold->MMD_RCD->RCD_mlDMA) return true;
    for (u16 line = 1; line <= rllin(sold, item_so::item); ++line)
        if ((rlget(sold, item_so::nursery, line) == nursery || rlget(sold, item_so::ship_from, line) == nursery) &&
            trade::came_of(sold, trade::sales_orders, line))
            return true;
    return false;
}

// The nursery asks for a delivery before it is invoiced; some invoice first, and send the order then, or days later. A bill
// behind an invoice that has none is for that, unless the next one is dated nearer to it. What others have delivered is none
// of this nursery's.
std::vector<Delivery> deliveries(u16 dbcur, DMA purchase_order, DMA sales_order)
{
    const DMA nursery = rlget(Record(rcred(dbcur, purchase_order)), item_po::vendor, 1);
    std::vector<Delivery> all;
    std::vector<DMA> sold;
    int day = 0;
    std::vector<DMA> filed = by_age(dbcur, gbl->siix2[dbcur], sales_order);
    for (const DMA bill : by_age(dbcur, gbl->piix5[dbcur], purchase_order)) filed.push_back(bill);
    std::ranges::sort(filed);
    for (const DMA at : filed) {
        const trade::Invoice one = trade::read_invoice(dbcur, at);
        if (!one.purchase) {
            if (!had_part_in(dbcur, nursery, at)) {
                for (Delivery& waiting : all) waiting.was_passed = true;
                continue;
            }
            sold.push_back(at), day = one.date();
            add_invoice(dbcur, all, sold, day);
        } else if (!trade::is_truckers(one.record)) {
            const auto is_known = [&all](DMA invoice) {
                return std::ranges::any_of(all, [=](const Delivery& d) { return d.is_on(invoice); });
            };
            Delivery own{{at}, {}, one.date()};
            if (!sold.empty() && !is_known(sold.back()))
                own.invoices = {sold.back()}, own.apart = std::abs(one.date() - day);
            for (auto first = sold.end(); first != sold.begin() && !is_known(*--first);)
                if (const std::vector<DMA> parts(first, sold.end()); is_sold_on(dbcur, parts, at)) {
                    if (parts.size() > 1) own.invoices = parts, own.apart = 0;
                    break;
                }
            all.push_back(own);
        }
    }
    add_truckers(dbcur, all, purchase_order);
    return all;
}

// All invoices of its delivery: what one nursery has brought may be on the first two, another's on the last two.
std::vector<DMA> parts_with(u16 dbcur, DMA invoice)
{
    const DMA address = rlget(Record(rcred(dbcur, invoice)), item_si::order, 1);
    const Record order(rcredf(dbcur, address, gbl->sofile[dbcur]));
    const Record sold(order && trade::has_deliveries(order) ? order_with(dbcur, {invoice}) : Record());
    if (!sold || trade::is_complete(sold, trade::sales_orders)) return {invoice};
    std::vector<std::vector<DMA>> parted;
    for (const DMA at : trade::orders_at_nurseries(dbcur, document::text_in(order, item_so::number)))
        for (const Delivery& one : deliveries(dbcur, at, address)) parted.push_back(one.invoices);
    std::set<DMA> all{invoice};
    for (size_t known = 0; std::exchange(known, all.size()) != all.size();)
        for (const std::vector<DMA>& parts : parted)
            if (std::ranges::any_of(parts, [&all](DMA at) { return all.contains(at); }))
                all.insert(parts.begin(), parts.end());
    return {all.begin(), all.end()};
}

}  // namespace

DMA sale_with(u16 dbcur, MMD* invoice)
{
    const Record order(rcredf(dbcur, rlget(invoice, item_si::order, 1), gbl->sofile[dbcur]));
    if (order && !trade::has_deliveries(order)) return order->MMD_RCD->RCD_mlDMA;
    return parts_with(dbcur, invoice->MMD_RCD->RCD_mlDMA).front();
}

std::vector<DMA> invoices_of(u16 dbcur, DMA sale)
{
    if (!Record(rcredf(dbcur, sale, gbl->sifile[dbcur]))) return by_age(dbcur, gbl->siix2[dbcur], sale);
    return parts_with(dbcur, sale);
}

Record order_sold(u16 dbcur, DMA sale)
{
    Record order(rcredf(dbcur, sale, gbl->sofile[dbcur]));
    if (order && trade::has_deliveries(order)) return order;
    const std::vector<DMA> sold = invoices_of(dbcur, sale);  // its open quantities don't tell: a rest may be given up
    return sold.empty() ? std::move(order) : order_with(dbcur, sold);
}

// Of an order that is delivered once, however many bills that takes.
static std::vector<DMA> all_bills(u16 dbcur, DMA purchase_order)
{
    std::vector<DMA> all = by_age(dbcur, gbl->piix5[dbcur], purchase_order);
    std::erase_if(all, [dbcur](DMA at) { return trade::is_truckers(Record(rcred(dbcur, at))); });
    for (const DMA at : trade::truckers_bills(dbcur, Record(rcred(dbcur, purchase_order)))) all.push_back(at);
    return all;
}

std::vector<DMA> bills_for(u16 dbcur, DMA purchase_order, DMA sale)
{
    const Record invoice(rcredf(dbcur, sale, gbl->sifile[dbcur]));
    if (!invoice) return all_bills(dbcur, purchase_order);
    const std::vector<DMA> parts = parts_with(dbcur, sale);
    for (const Delivery& one : deliveries(dbcur, purchase_order, rlget(invoice, item_si::order, 1)))
        if (std::ranges::any_of(parts, [&one](DMA at) { return one.is_on(at); })) return one.bills;
    return {};
}

std::vector<Brought> brought_for(u16 dbcur, MMD* purchase_order)
{
    const DMA address = purchase_order->MMD_RCD->RCD_mlDMA;
    const std::string number = trade::sale_behind(document::text_in(purchase_order, item_po::number));
    const Record sale(rcred(dbcur, find_text(dbcur, gbl->soix1[dbcur], number.c_str())));
    const DMA sold = sale ? sale->MMD_RCD->RCD_mlDMA : 0;
    std::vector<Brought> all;
    const bool comes_again = sale && trade::has_deliveries(sale);
    const auto add = [&](const std::vector<DMA>& bills, DMA paid_with) {
        Brought one{{}, {}, paid_with, false, comes_again};
        for (const DMA at : bills)
            (trade::is_truckers(Record(rcred(dbcur, at))) ? one.truckers : one.bills).push_back(at);
        one.is_given_back = !one.bills.empty() && std::ranges::all_of(one.bills, [dbcur](DMA at) {
            return is_given_back(dbcur, trade::read_invoice(dbcur, at));
        });
        all.push_back(one);
    };
    if (comes_again)
        for (const Delivery& one : deliveries(dbcur, address, sold))
            add(one.bills, one.invoices.empty() ? DMA() : parts_with(dbcur, one.invoices.front()).front());
    else if (!trade::is_standing(purchase_order, trade::purchase_orders))
        add(all_bills(dbcur, address), sold);
    return all;
}

std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, DMA sales_order)
{
    const std::vector<DMA> sold = by_age(dbcur, gbl->siix2[dbcur], sales_order);
    std::vector<DMA> bills;
    for (const Delivery& one : deliveries(dbcur, purchase_order, sales_order)) {
        const DMA bill = one.bills.front();
        if (!one.invoices.empty() && one.invoices.front() > bill)
            bills.clear();  // those before it will never be invoiced
        else if (one.invoices.empty() || bill > sold.back())
            bills.push_back(bill);
    }
    return bills;
}

}  // namespace partners
