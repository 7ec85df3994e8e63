/*
 * Adds up one sale from its invoices, nursery bills, checks, receipts and memos into a SoFar with
 * a Grower for each nursery. The steps of so_far() depend on their order: the lines of the sales
 * order create the growers, bills are matched to growers already there and checked against cost,
 * and the payments and memos of customers come last. All steps write into the same SoFar, and what
 * doesn't fit becomes a text in its errors. A sale without an order has no growers, so just the
 * money received is counted.
 */
#include "so_far.h"
#include "../../trade/delivered.h"
#include "../../trade/goods.h"
#include "../../trade/payments.h"
#include "../../trade/sales_orders.h"
#include "paid.h"
#include "partners.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/one.h"

namespace partners
{

using document::share;
using document::text_in;
using namespace rec;

namespace
{

i64 number_in(MMD* record, int field, u16 line) { return s8btd(fdget(record, field, line)); }

// ---- What was sold, and has gone

// Where a customer's own depot takes the flowers in.
std::string depot_at(const std::string& place)
{
    for (const auto& [city, depot] : {std::pair{"BOSTON", "FQE "}, {"CHICAGO", "FQM "}, {"FENWORTH", "FQW "}})
        if (srhsn(place.c_str(), city)) return depot;
    return "";
}

// Its numbers and words, and its order with all that has gone.
SoFar head_of(u16 dbcur, const std::vector<DMA>& invoices)
{
    const trade::Invoice first = trade::read_invoice(dbcur, invoices.front());
    const DMA address = rlget(first.record, item_si::order, 1);
    const Record order(rcredf(dbcur, address, gbl->sofile[dbcur]));
    // The plain order only shows that there is one. The sale keeps what order_with() builds from
    // all invoices, since sent_of() counts from it what has gone.
    SoFar sale{.order = order ? trade::order_with(dbcur, invoices) : Record()};
    sale.invoice = first.number();
    if (order && trade::has_deliveries(order)) sale.week = sale.invoice;
    sale.number = order ? text_in(order, item_so::number) : first.number();
    sale.their_number = order ? text_in(sale.order, item_so::customer_po) : text_in(first.record, item_si::customer_po);
    sale.words = (order ? depot_at(name_of(dbcur, rlget(sale.order, item_so::ship_to, 1))) : "") +
                 "DV Order: " + sale.number + ", Customer PO: " + sale.their_number;
    // An invoice that names no order (address 0) is known too: it was sold without one. Only an
    // address that leads to no order makes the sale unknown, and so_far() then stops.
    sale.is_known = order || !address;
    if (!sale.is_known)
        sale.errors.push_back("Invoice " + first.number() +
                              "\rIts sales order is missing: enter it again,\rand name it on the invoice.");
    return sale;
}

i64 sent_of(MMD* order, u16 line)
{
    return rlget(order, item_so::item, line) ? trade::came_of(order, trade::sales_orders, line) : 0;
}

// Finds the nursery's entry or appends one. Appending can move the whole vector, so the reference
// holds only until the next call.
Grower& grower(SoFar& sale, DMA name)
{
    const auto known = std::ranges::find(sale.growers, name, &Grower::name);
    return known != sale.growers.end() ? *known : sale.growers.emplace_back(Grower{name});
}

// Creates the growers from lines that have gone. A nursery none of whose flowers have left gets no
// entry, and read_bills() then passes over its bills.
void read_lines(u16 dbcur, SoFar& sale)
{
    for (u16 line = 1; line <= rllin(sale.order, item_so::item); ++line) {
        const i64 sent = sent_of(sale.order, line);
        // Agreed amounts and unit prices are filed at different scales, hence the two divisors: a
        // unit price of 2500000 and an agreed price of 25000 come to the same sum.
        const auto cents = [&](int for_one) { return share(sent, number_in(sale.order, for_one, line), 10'000); };
        if (!sent) continue;
        Grower& own = grower(sale, trade::grower_of(dbcur, sale.order, line));  // 0: it is nobody's
        const i64 cost = share(sent, number_in(sale.order, item_so::unit_price, line), 1'000'000),
                  agreed = cents(item_so::agreed_price);
        own.cost += cost;
        own.agreed += agreed ? agreed : cost;
        own.freight += cents(item_so::agreed_freight);
        own.for_others += cents(item_so::agreed_freight) + cents(item_so::agreed_broker);
    }
}

// ---- What nurseries have billed

// By the checks that have paid it.
i64 taken_off(u16 dbcur, const trade::Invoice& bill)
{
    i64 sum = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.payments()); ++n) {
        const Paid own = check(dbcur, rlget(bill.record, bill.payments(), n));
        for (u16 line = 1; own && line <= own.lines(); ++line)
            if (own.document(line) == bill.address()) sum -= own.amount(cd::disc_line, line);
    }
    return sum;
}

// One that was filed without prices comes to what its order says.
i64 billed_on(const trade::Invoice& bill, MMD* order)
{
    // The loop tests the bill's own total, not the sum growing in it, or it would end after the
    // first line with a price.
    i64 total = bill.total();
    for (u16 line = 1; !bill.total() && line <= fdlin(order, item_po::ordered); ++line)
        total += share(trade::came_of(order, trade::purchase_orders, line),
                       i64(document::filed_price(fdget(order, item_po::unit_cost, line))), 1'000'000);
    return total;
}

// The nursery's own memos. Those of an open bill come along with it, the others are taken with what customers gave back.
void read_credits(u16 dbcur, Grower& own, const trade::Invoice& bill, CheckLine& line)
{
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n) {
        const trade::Invoice memo = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
        if (!memo || memo.is_void() || memo.name() != own.name) continue;
        // Memos are filed below zero. One of -500 of which -200 is used has left = -200 + 500 =
        // 300. The 200 count as given back, and the 300 go along with the open bill or, if that is
        // paid, into credits as -300.
        const i64 left = memo.paid() - memo.total();
        own.gave_back -= memo.paid();
        if (line.amount)
            line.given_back += left;
        else if (left)
            own.credits.push_back({memo.number(), "Credit taken on " + line.words, -left});
    }
    own.gave_back += line.given_back;
}

void read_bills(u16 dbcur, SoFar& sale, const trade::Billed& by)
{
    const Record order(rcred(dbcur, by.order));
    const auto own = std::ranges::find(sale.growers, rlget(order, item_po::vendor, 1), &Grower::name);
    if (own == sale.growers.end()) return;
    own->has_truckers_bill |= !by.truckers.empty();
    for (const DMA at : by.bills) {
        const trade::Invoice bill = trade::read_invoice(dbcur, at);
        const i64 total = billed_on(bill, order);
        // The amount is what is still open. It must be set before read_credits(), which decides by
        // it whether memos go with this bill.
        CheckLine line{bill.number(), sale.words, total - bill.paid()};
        read_credits(dbcur, *own, bill, line);
        own->billed += total;
        own->taken_off += taken_off(dbcur, bill);
        // billed already holds this bill. Bills of 600 and 400 for a cost of 1000 pass, but 1000
        // filed twice makes 2000 and is told.
        if (!own->bills.empty() && own->billed != own->cost)
            sale.errors.push_back("Two purchase invoices for PO " + text_in(order, item_po::number) +
                                  "\rPI: " + own->bills.back().bill + "\rPI: " + line.bill);
        if (line.amount && bill.is_on_hold()) {
            sale.errors.push_back(name_of(dbcur, own->name) + "\rPurchase invoice " + line.bill +
                                  "\ris on hold, and not paid.");
            own->is_held = true;
            // Nothing is to be paid on it now, yet the line stays in bills, so check_bills()
            // doesn't report the bill as missing.
            line.amount = line.given_back = 0;
        }
        own->bills.push_back(line);
    }
}

void check_bills(u16 dbcur, SoFar& sale, const Grower& own)
{
    const std::string name = name_of(dbcur, own.name), order = trade::order_at_nursery(dbcur, sale.number, own.name);
    // Too much was billed, but the nursery's memos bring it down to cost or below: with cost 900,
    // billed 1000 and 100 given back there is no error.
    const bool has_credited_missing = own.billed > own.cost && own.billed - own.gave_back <= own.cost;
    if (own.bills.empty())
        sale.errors.push_back(order_numbered(dbcur, order)
                                  ? name + "\rPurchase invoice missing for\rpurchase order " + order
                                  : sale.number + "\rNursery PO is missing for " + name);
    else if (own.billed != own.cost && !has_credited_missing)
        sale.errors.push_back(name + "\rPurchase invoice " + own.bills.back().bill +
                              "\rAmount doesn't match purchase order.");
}

// ---- What customers have paid, and taken back

// Brought by an invoice; by a memo less than nothing.
struct Money {
    i64 paid, discount = 0, percent = 0, refunded = 0, refunded_by_us = 0;
};

Money money_for(u16 dbcur, MMD* document)
{
    Money sum{fixget<i64>(document, item_si::paid)};
    const DMA address = document->MMD_RCD->RCD_mlDMA;
    const DMA ours = rlget(Record(rcone(dbcur, one::company)), company::accounts, company::l_receipts_cash);
    for (u16 n = 1; n <= rllin(document, item_si::payments); ++n) {
        const DMA at = rlget(document, item_si::payments, n);
        // Each payment is tried as a receipt and as a check; the loop of one that comes out empty
        // doesn't run.
        const Paid in = receipt(dbcur, at), out = check(dbcur, at);
        for (u16 line = 1; in && line <= in.lines(); ++line) {
            if (in.document(line) != address) continue;
            sum.discount += in.amount(cr::disc_line, line);
            if (const i64 percent = number_in(in.record, cr::disc_percent, line)) sum.percent = percent;
        }
        for (u16 line = 1; out && line <= out.lines(); ++line) {
            if (out.document(line) != address) continue;
            sum.refunded += out.amount(cd::line, line);
            if (out.account(cd::cash_line, 1) != ours) sum.refunded_by_us += out.amount(cd::line, line);
        }
    }
    return sum;
}

// Several nurseries may have grown the same: a memo that keeps all lines of its invoice tells them apart by their order. Red
// flowers may be some of any color that were ordered.
DMA grower_of_returned(u16 dbcur, MMD* order, MMD* memo, u16 returned)
{
    const DMA item = rlget(memo, item_si::item, returned);
    const Record goods(rcred(dbcur, item));
    const DMA any_color = goods ? trade::leader_of(dbcur, goods) : 0;
    std::vector<DMA> growers, of_its_own;
    for (u16 line = 1; goods && line <= rllin(order, item_so::item); ++line) {
        const DMA ordered = rlget(order, item_so::item, line);
        if (!sent_of(order, line) || (ordered != item && ordered != any_color)) continue;
        growers.push_back(trade::grower_of(dbcur, order, line));
        if (ordered == item) of_its_own.push_back(growers.back());
    }
    size_t above = 0, all = 0;
    for (u16 line = 1; line <= rllin(memo, item_si::item); ++line)
        if (rlget(memo, item_si::item, line) == item) ++all, above += line < returned;
    // With as many memo lines as order lines for the item, they are paired by position. If A and
    // then B grew it, the second memo line has one above it and goes to growers[1], which is B.
    if (all == growers.size()) return growers[above];
    const std::vector<DMA>& meant = of_its_own.empty() ? growers : of_its_own;
    // Lines of the very item outweigh those of its leader. If they name more than one nursery the
    // answer is 0, and read_memo() leaves the line to nobody.
    return !meant.empty() && std::ranges::count(meant, meant[0]) == std::ssize(meant) ? meant[0] : 0;
}

// Its lines name the nursery that gives the money back, or bring back what one has grown.
void read_memo(u16 dbcur, SoFar& sale, MMD* memo, const Money& money)
{
    const trade::Invoice own = trade::read_invoice(dbcur, memo->MMD_RCD->RCD_mlDMA);
    // The sums of a memo are turned above zero. One of -500, used up and with 200 of it refunded
    // by check, leaves by_receipts = 500 - 200 = 300.
    const i64 total = -own.total(), by_receipts = -money.paid - money.refunded;
    bool is_known = true;
    for (u16 line = 1; total && line <= fdlin(memo, item_si::income_line); ++line) {
        const u16 at = u16(number_in(memo, item_si::income_line, line));
        const i64 amount = at ? number_in(own.entry, tj::amount, at) : 0;
        if (!amount) continue;
        const std::string id = text_in(memo, item_si::user, line);
        const bool is_named = id.size() == 2 && id >= "01" && id <= "05";
        const DMA nursery =
            is_named ? name_with_id(dbcur, id.c_str()) : grower_of_returned(dbcur, sale.order, memo, line);
        is_known &= nursery != 0;
        if (!nursery) continue;
        Grower& from = grower(sale, nursery);
        from.came_back += amount;
        // Each line has its part in both ways of payment: 300 of a memo of 500, with 300 off
        // receipts and 200 refunded, gives taken 180 and refunded 120.
        from.taken += share(amount, by_receipts, total);
        from.refunded += share(amount, money.refunded, total);
        from.discount_back += share(amount, -money.discount, by_receipts);
        if (money.percent) from.percent = money.percent;
    }
    if (!is_known && by_receipts) sale.errors.push_back("Credit Memo " + own.number() + " is missing a Nursery ID");
}

// Our own charges and the tax have their share of it: that is none of the nurseries' business. What nurseries have given back
// has none.
void share_discount(SoFar& sale, i64 discount, i64 discounted)
{
    i64 flowers = 0;
    for (const Grower& one : sale.growers) flowers += one.name ? one.cost : 0;
    for (Grower& one : sale.growers) {
        // Taking the larger base keeps the nurseries' shares from exceeding the discount. With a
        // discount of 20 on 1000, of which 800 are flowers, a cost of 500 gets 10.
        one.discount = share(discount, one.cost, std::max(flowers, discounted));
        // covered() above zero means that the divisor came_back is, too. If 8 of discount came
        // back on 400 and the nursery gave back 100, 2 are taken off.
        if (one.covered() > 0) one.discount -= share(one.discount_back, one.covered(), one.came_back);
    }
}

void read_customers(u16 dbcur, SoFar& sale, const std::vector<DMA>& invoices)
{
    i64 discount = 0, all = 0;
    for (const DMA at : invoices) {
        const trade::Invoice invoice = trade::read_invoice(dbcur, at);
        const Money money = money_for(dbcur, invoice.record);
        sale.received += money.paid - money.discount;
        discount += money.discount;
        all += invoice.total() - trade::undiscounted_goods(dbcur, invoice);
        for (u16 n = 1; n <= rllin(invoice.record, item_si::memos); ++n) {
            const Record memo(rcred(dbcur, rlget(invoice.record, item_si::memos, n)));
            if (!memo || fixget<u16>(memo, item_si::status) & doc::f_void) continue;
            const Money back = money_for(dbcur, memo);
            // What a memo has paid is below zero and lowers the sum. Refunds from another account
            // than that of receipts are added back: -300 paid and 300 so refunded come to 0.
            sale.received += back.paid - back.discount + back.refunded_by_us;
            if (sale.order) read_memo(dbcur, sale, memo, back);
        }
    }
    share_discount(sale, discount, all);
}

}  // namespace

SoFar so_far(u16 dbcur, const Sale& deliveries)
{
    std::vector<DMA> invoices;
    for (const trade::Delivery& one : deliveries)
        invoices.insert(invoices.end(), one.invoices.begin(), one.invoices.end());
    SoFar sale = head_of(dbcur, invoices);
    if (!sale.is_known) return sale;
    if (sale.order) read_lines(dbcur, sale);
    // The bills of all deliveries are added up before any is checked, because cost covers
    // everything that has gone.
    for (const trade::Delivery& one : deliveries)
        for (const trade::Billed& by : one.billed) read_bills(dbcur, sale, by);
    for (const Grower& one : sale.growers)
        if (one.name && one.cost) check_bills(dbcur, sale, one);
    read_customers(dbcur, sale, invoices);
    return sale;
}

}  // namespace partners
