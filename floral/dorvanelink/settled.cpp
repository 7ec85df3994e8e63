// What everybody gets of a sale.
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/goods.h"
#include "../../trade/orders.h"
#include "../../trade/payments.h"
#include "../../trade/sales_orders.h"
#include "freight.h"
#include "paid.h"
#include "partners.h"
#include "payments.h"
#include "post.h"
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

i64 cents_of(i64 quantity, MMD* order, int cents_for_one, u16 line)
{
    return share(quantity, number_in(order, cents_for_one, line), 10'000);
}

i64 sent_of(MMD* order, u16 line) { return trade::came_of(order, trade::sales_orders, line); }

// Red flowers are some of any color, which were ordered.
bool is_some_of(u16 dbcur, DMA ordered, DMA item)
{
    if (ordered == item || !ordered || !item) return ordered && item;
    const Record goods(rcred(dbcur, item));
    return goods && trade::leader_of(dbcur, goods) == ordered;
}

struct Grower {
    DMA name;
    i64 cost = 0, above_agreed = 0;              // of what it has sent; above_agreed: by how much
    i64 freight = 0, for_others = 0;             // of that for truckers; for_others: with the brokers'
    i64 billed = 0, taken_off = 0;               // taken_off: as discounts, on the checks that it has had
    i64 gave_back = 0;                           // itself, off the checks for its bills
    i64 came_back = 0, taken = 0, refunded = 0;  // by customers: all, by receipt and by check
    i64 discount_back = 0, percent = 0;          // that they have had on it
    bool has_bill = false, has_truckers_bill = false, is_held = false, has_billed_all = false;
    std::vector<CheckLine> bills{}, credits{};  // credits: of bills that are paid
    // What customers brought back, as far as the nursery has given it back itself.
    i64 covered() const { return std::min(came_back, gave_back); }
};

// Brought by an invoice; by a memo less than nothing.
struct Money {
    i64 paid, discount = 0, percent = 0, refunded = 0, refunded_by_us = 0;
};

class Settling
{
public:
    Settling(u16 dbcur, const Sale& sale) : dbcur_(dbcur)
    {
        for (const trade::Delivery& one : sale) {
            invoices_.insert(invoices_.end(), one.invoices.begin(), one.invoices.end());
            billed_.insert(billed_.end(), one.billed.begin(), one.billed.end());
        }
        std::ranges::sort(invoices_);
    }
    Settled settle();

private:
    void read_order();
    Money money_for(MMD* document) const;
    Grower& grower(DMA name);
    void read_lines();
    i64 taken_off(const trade::Invoice& bill) const;
    void read_bills(const trade::Billed& by);
    void check_bills(Grower& one);
    void read_customers();
    void read_memo(MMD* memo, const Money& money, const Money& sold);
    i64 on_flowers(i64 discount, MMD* invoice) const;
    DMA grower_of_returned(MMD* memo, u16 returned) const;
    i64 pay_others();
    void pay_bills(Grower& one, i64 discount);
    void bear_credits(const Grower& one);
    void add(DMA to, char step, i64 all);
    void error(const std::string& words) { own_.errors.push_back("ERROR: " + words); }

    const u16 dbcur_;
    std::vector<DMA> invoices_;
    std::vector<trade::Billed> billed_;
    Record order_;
    std::string number_, their_number_, words_;
    std::vector<std::string> weeks_;  // of a standing order: the numbers of their invoices
    std::vector<Grower> growers_;
    i64 flowers_discount_ = 0, kept_by_others_ = 0;
    Settled own_;
};

void Settling::read_order()
{
    const Record first(rcred(dbcur_, invoices_.front()));
    const DMA address = rlget(first, item_si::order, 1);
    order_.reset(rcredf(dbcur_, address, gbl->sofile[dbcur_]));
    const bool comes_again = order_ && trade::has_deliveries(order_);
    if (order_)
        order_ = trade::order_with(dbcur_, invoices_);  // its open quantities don't tell: a rest may be given up
    const std::string invoice = text_in(first, item_si::number);
    number_ = order_ ? text_in(order_, item_so::number) : invoice;
    for (const DMA at : comes_again ? invoices_ : std::vector<DMA>())
        weeks_.push_back(text_in(Record(rcred(dbcur_, at)), item_si::number));
    their_number_ = order_ ? text_in(order_, item_so::customer_po) : text_in(first, item_si::customer_po);
    own_.words = comes_again ? "invoice " + invoice : "order " + number_;
    own_.customer = trade::read_invoice(dbcur_, invoices_.front()).name();
    constexpr std::pair<const char*, const char*> depots[] = {
        {"BOSTON", "FQE "}, {"CHICAGO", "FQM "}, {"FENWORTH", "FQW "}};
    const std::string to = order_ ? name_of(dbcur_, rlget(order_, item_so::ship_to, 1)) : "";
    const auto depot = std::ranges::find_if(depots, [&](const auto& one) { return srhsn(to.c_str(), one.first); });
    words_ =
        (depot == std::end(depots) ? "" : depot->second) + ("DV Order: " + number_) + ", Customer PO: " + their_number_;
    if (!order_ && address)  // it was deleted, and nobody knows whose goods these were
        error("Invoice " + invoice + "\rIts sales order is missing: enter it again,\rand name it on the invoice.");
}

Grower& Settling::grower(DMA name)
{
    const auto known = std::ranges::find(growers_, name, &Grower::name);
    return known != growers_.end() ? *known : growers_.emplace_back(Grower{name});
}

void Settling::read_lines()
{
    for (u16 line = 1; line <= rllin(order_, item_so::item); ++line) {
        const i64 sent = sent_of(order_, line);
        if (!sent || !rlget(order_, item_so::item, line)) continue;
        Grower& own = grower(trade::grower_of(dbcur_, order_, line));  // 0: it is nobody's
        const i64 cost = cost_of(sent, order_, line), agreed = cents_of(sent, order_, item_so::agreed_price, line),
                  way = cents_of(sent, order_, item_so::agreed_freight, line);
        own.cost += cost;
        own.freight += way;
        own.for_others += way + cents_of(sent, order_, item_so::agreed_broker, line);
        if (agreed) own.above_agreed += cost - agreed;
    }
}

// ---- What nurseries have billed

// By the checks that have paid it.
i64 Settling::taken_off(const trade::Invoice& bill) const
{
    i64 sum = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.payments()); ++n) {
        const Paid own = check(dbcur_, rlget(bill.record, bill.payments(), n));
        for (u16 line = 1; own && line <= own.lines(); ++line)
            if (own.document(line) == bill.address()) sum -= own.amount(cd::disc_line, line);
    }
    return sum;
}

void Settling::read_bills(const trade::Billed& by)
{
    const Record order(rcred(dbcur_, by.order));
    const auto known = std::ranges::find(growers_, rlget(order, item_po::vendor, 1), &Grower::name);
    if (known == growers_.end()) return;
    known->has_truckers_bill |= !by.truckers.empty();
    known->has_billed_all |= (fixget<u16>(order, item_po::status) & item_po::f_closed) != 0;
    for (const DMA at : by.bills) {
        const trade::Invoice bill = trade::read_invoice(dbcur_, at);
        i64 total = bill.total();
        if (!total)
            for (u16 line = 1; line <= fdlin(order, item_po::ordered); ++line)
                total += share(trade::came_of(order, trade::purchase_orders, line),
                               i64(document::filed_price(fdget(order, item_po::unit_cost, line))), 1'000'000);
        const i64 open = total - bill.paid();
        const std::string number = bill.number();
        CheckLine line{number, words_, open};
        for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n) {
            const trade::Invoice memo = trade::read_invoice(dbcur_, rlget(bill.record, bill.memos(), n));
            if (!memo || memo.is_void() || memo.name() != known->name) continue;
            const i64 left = memo.paid() - memo.total();
            known->gave_back -= memo.paid();
            known->taken_off += taken_off(memo);
            if (open)
                line.given_back += left;
            else if (left)
                known->credits.push_back({memo.number(), "Credit taken on " + words_, -left});
        }
        known->gave_back += line.given_back;
        known->billed += total;
        known->taken_off += taken_off(bill);
        if (known->has_bill && known->billed != known->cost)
            error("Two purchase invoices for PO " + text_in(order, item_po::number) +
                  "\rPI: " + known->bills.back().bill + "\rPI: " + number);
        known->has_bill = true;
        const bool is_held = open && bill.is_on_hold();
        if (is_held)
            error(name_of(dbcur_, known->name) + "\rPurchase invoice " + number + "\ris on hold, and not paid.");
        known->is_held |= is_held;
        line.given_back = is_held ? 0 : line.given_back;
        line.amount = is_held ? 0 : open;
        known->bills.push_back(line);
    }
}

void Settling::check_bills(Grower& one)
{
    one.has_billed_all |= one.billed >= one.cost;
    const std::string name = name_of(dbcur_, one.name);
    if (one.has_bill) {
        const bool has_credited_missing = one.billed > one.cost && one.billed - one.gave_back <= one.cost;
        if (one.billed != one.cost && !has_credited_missing)
            error(name + "\rPurchase invoice " + one.bills.back().bill + "\rAmount doesn't match purchase order.");
        return;
    }
    const std::string order = trade::order_at_nursery(dbcur_, number_, one.name);
    if (order_numbered(dbcur_, order))
        error(name + "\rPurchase invoice missing for\rpurchase order " + order);
    else
        error(number_ + "\rNursery PO is missing for " + name);
}

// ---- What customers have paid, and taken back

Money Settling::money_for(MMD* document) const
{
    Money sum{fixget<i64>(document, item_si::paid)};
    const DMA address = document->MMD_RCD->RCD_mlDMA;
    const DMA ours = rlget(Record(rcone(dbcur_, one::company)), company::accounts, company::l_receipts_cash);
    for (u16 n = 1; n <= rllin(document, item_si::payments); ++n) {
        const DMA at = rlget(document, item_si::payments, n);
        const Paid in = receipt(dbcur_, at), out = check(dbcur_, at);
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

void Settling::read_customers()
{
    for (const DMA at : invoices_) {
        const Record invoice(rcred(dbcur_, at));
        const Money money = money_for(invoice);
        own_.left += money.paid - money.discount;
        flowers_discount_ += on_flowers(money.discount, invoice);
        for (u16 n = 1; n <= rllin(invoice, item_si::memos); ++n)
            if (const Record memo(rcred(dbcur_, rlget(invoice, item_si::memos, n)));
                memo && !(fixget<u16>(memo, item_si::status) & doc::f_void)) {
                const Money back = money_for(memo);
                own_.left += back.paid - back.discount + back.refunded_by_us;
                if (order_) read_memo(memo, back, money);
            }
    }
}

// A memo's line names the nursery that gives the money back, or brings back what it has grown.
void Settling::read_memo(MMD* memo, const Money& money, const Money& sold)
{
    const trade::Invoice own = trade::read_invoice(dbcur_, memo->MMD_RCD->RCD_mlDMA);
    const i64 total = -own.total(), by_receipts = -money.paid - money.refunded;
    bool is_known = true;
    for (u16 line = 1; total && line <= fdlin(memo, item_si::income_line); ++line) {
        const u16 at = u16(number_in(memo, item_si::income_line, line));
        const i64 amount = at ? number_in(own.entry, tj::amount, at) : 0;
        if (!amount) continue;
        const std::string id = text_in(memo, item_si::user, line);
        const bool is_named = id.size() == 2 && id >= "01" && id <= "05";
        const DMA nursery = is_named ? name_with_id(dbcur_, id.c_str()) : grower_of_returned(memo, line);
        is_known &= nursery != 0;
        if (!nursery) continue;
        Grower& from = grower(nursery);
        from.came_back += amount;
        from.taken += share(amount, by_receipts, total);
        from.refunded += share(amount, money.refunded, total);
        if (by_receipts)
            from.discount_back += share(amount, -money.discount, by_receipts);
        else if (!money.refunded)  // as he will have it when he takes this
            from.discount_back += share(amount, sold.discount, sold.paid);
        if (money.percent) from.percent = money.percent;
    }
    if (!is_known && by_receipts) error("Credit Memo " + own.number() + " is missing a Nursery ID");
}

// Several nurseries may have grown the same: a memo that keeps all lines of its invoice tells them apart by their order.
DMA Settling::grower_of_returned(MMD* memo, u16 returned) const
{
    const DMA item = rlget(memo, item_si::item, returned);
    std::vector<DMA> growers, of_its_own;  // of some that were ordered as any color, too
    for (u16 line = 1; item && line <= rllin(order_, item_so::item); ++line) {
        const DMA ordered = rlget(order_, item_so::item, line);
        if (!is_some_of(dbcur_, ordered, item) || !sent_of(order_, line)) continue;
        growers.push_back(trade::grower_of(dbcur_, order_, line));
        if (ordered == item) of_its_own.push_back(growers.back());
    }
    const auto are_one = [](const std::vector<DMA>& all) {
        return !all.empty() && std::ranges::count(all, all[0]) == std::ssize(all);
    };
    if (are_one(growers)) return growers[0];
    size_t above = 0, all = 0;
    for (u16 line = 1; line <= rllin(memo, item_si::item); ++line)
        if (rlget(memo, item_si::item, line) == item) ++all, above += line < returned;
    if (all == growers.size() && all) return growers[above];
    return are_one(of_its_own) ? of_its_own[0] : 0;
}

// Our own charges and the tax have their share of an early customer's discount: that is none of the nurseries' business.
i64 Settling::on_flowers(i64 discount, MMD* invoice) const
{
    if (!discount || !order_) return 0;
    const trade::Invoice sold = trade::read_invoice(dbcur_, invoice->MMD_RCD->RCD_mlDMA);
    i64 flowers = 0;
    const auto is_grown = [&](DMA item) {
        for (u16 line = 1; line <= rllin(order_, item_so::item); ++line)
            if (is_some_of(dbcur_, rlget(order_, item_so::item, line), item) && trade::grower_of(dbcur_, order_, line))
                return true;
        return false;
    };
    for (u16 line = 1; line <= rllin(invoice, item_si::item); ++line)
        if (is_grown(rlget(invoice, item_si::item, line)) && !trade::undiscounted_item(dbcur_, sold, line))
            flowers += trade::extension(sold, line);
    const i64 all = sold.total() - trade::undiscounted_goods(dbcur_, sold);
    return all > flowers ? share(discount, flowers, all) : discount;
}

// ---- Who gets what

// Truckers, brokers and we ourselves get what is missing of all that is theirs. Whoever has had more keeps it.
void Settling::add(DMA to, char step, i64 all)
{
    const std::vector<std::string> checks = remembered(dbcur_, "FOR" + number_, key_of(to, step));
    const std::string words = words_of_sale(number_, weeks_.empty() ? "" : weeks_[0]);
    i64 before = weeks_.empty() ? had(dbcur_, checks, words) : 0;
    for (const std::string& week : weeks_) before += had(dbcur_, checks, words_of_sale(number_, week));
    const i64 due = all - before;
    if (step == 'E' && due <= -few_cents)
        own_.to_put_back = std::min(before, -due);
    else if (due > 0 || (due && step == 'E'))
        own_.due.push_back({to, step, {{}, words + their_number_, due, 0, 0, number_}});
    if (step == 'E') return;
    own_.left -= std::max(all, before);
    kept_by_others_ += std::max<i64>(-due, 0);
}

i64 Settling::pay_others()
{
    i64 freight = 0, brokers = 0, all = 0;
    for (const Grower& one : growers_) {
        freight += one.has_truckers_bill ? 0 : one.freight;
        brokers += one.for_others - one.freight;
        all += one.for_others;
    }
    const std::string carrier = text_in(order_, item_so::ship_via);
    if (!carrier.empty() && !srhsn(carrier.c_str(), "OWN TRUCK")) {
        if (const DMA name = trucker(dbcur_, carrier.c_str()))
            add(name, 'F', freight);
        else if (freight)
            error(number_ + "\rNobody on file is called " + carrier + ": its freight is not paid");
    }
    if (const DMA broker = name_with_id(dbcur_, setting("BROKER ID").c_str())) add(broker, 'B', brokers);
    return all;
}

// A nursery's bills, less what others get of the sale, what its cost is above the agreed price, and its part of a customer's
// discount. Of what it has not billed yet, all that comes off its next bill.
void Settling::pay_bills(Grower& one, i64 discount)
{
    const i64 unbilled = one.cost - one.billed, to_come = one.has_billed_all ? 0 : unbilled;
    i64 above_agreed = one.above_agreed;
    if (one.has_billed_all)
        above_agreed -= std::clamp<i64>(unbilled, 0, std::max<i64>(above_agreed, 0));  // it has billed less
    if (one.covered() > 0) discount -= share(one.discount_back, one.covered(), one.came_back);
    const i64 all_off = one.for_others + above_agreed + discount, off_to_come = share(all_off, to_come, one.cost);
    i64 off = all_off - off_to_come - one.taken_off;
    own_.left -= one.billed + to_come - one.gave_back - one.taken_off - off_to_come;
    for (CheckLine& line : one.bills) {
        if (!line.amount) continue;
        line.credit = line.amount > 0 ? std::clamp<i64>(off, 0, line.amount) : std::clamp<i64>(off, line.amount, 0);
        off -= line.credit;
        own_.left += line.credit;
        own_.due.push_back({one.name, 'N', line});
    }
    if (one.is_held) own_.left += off;
}

// A nursery bears what customers gave back of its flowers, but for what it has given back itself.
void Settling::bear_credits(const Grower& one)
{
    const std::string key = weeks_.empty() ? number_ : weeks_[0];
    i64 borne = weeks_.empty() ? credit_borne(dbcur_, number_, one.name) : 0, own_credits = 0;
    for (const std::string& week : weeks_) borne += credit_borne(dbcur_, week, one.name);
    for (const CheckLine& credit : one.credits) own_credits -= credit.amount;
    const i64 back = one.taken + std::clamp<i64>(one.gave_back + own_credits - one.taken, 0, one.refunded);
    i64 due = std::max<i64>(back - one.gave_back, 0) - borne;
    own_.left += share(borne + due, whole - one.percent, whole);
    for (CheckLine credit : one.credits) {
        credit.sale = key;
        credit.amount = -std::clamp<i64>(due, 0, -credit.amount);
        credit.short_by = one.percent;
        due += credit.amount;
        if (credit.amount) own_.due.push_back({one.name, 'N', credit});
    }
    if (due) {
        CheckLine line{{}, "Credit taken on " + words_, 0, one.percent, 0, key};
        (one.percent ? line.amount : line.credit) = one.percent ? -due : due;
        own_.due.push_back({one.name, 'N', line});
    }
    // It may have given back more than its customer has taken yet: that is his.
    if (const i64 not_taken = one.covered() - one.taken - one.refunded; not_taken > 0)
        own_.left -= share(not_taken, one.came_back - one.discount_back, one.came_back);
}

Settled Settling::settle()
{
    read_order();
    if (!own_.errors.empty()) return own_;
    if (order_) read_lines();
    for (const trade::Billed& by : billed_) read_bills(by);
    read_customers();
    i64 flowers = 0, done = 0, others = order_ ? pay_others() : 0;
    for (const Grower& one : growers_) flowers += one.name ? one.cost : 0;
    for (Grower& one : growers_) {
        if (!one.name) continue;
        if (one.cost) check_bills(one);
        if (others) one.for_others += share(kept_by_others_, one.for_others, others);
        const i64 discount =
            share(flowers_discount_, done + one.cost, flowers) - share(flowers_discount_, done, flowers);
        done += one.cost;
        pay_bills(one, discount);
        bear_credits(one);
    }
    add(own_name(dbcur_), 'E', own_.left);
    for (Due& one : own_.due) one.line.invoice = text_in(Record(rcred(dbcur_, invoices_.front())), item_si::number);
    return own_;
}

}  // namespace

Settled settle(u16 dbcur, const Sale& sale) { return Settling(dbcur, sale).settle(); }

}  // namespace partners
