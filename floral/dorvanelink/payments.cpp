// What is due to whom once a customer has paid.
#include "payments.h"
#include "../../document/unit_prices.h"
#include "../../trade/box_words.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
#include "../../trade/goods.h"
#include "../../trade/invoices.h"
#include "../../trade/orders.h"
#include "../../trade/payments.h"
#include "../../trade/sales_orders.h"
#include "accounting.h"
#include "deliveries.h"
#include "freight.h"
#include "partners.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/tj.h"
#include "writers.h"

namespace partners
{

using document::text_in;
using namespace rec;

struct Receipt {
    const u16 dbcur;
    const Record record, entry;

    Receipt(u16 dbcur, DMA at)
        : dbcur(dbcur),
          record(rcredf(dbcur, at, gbl->crfile[dbcur])),
          entry(rcred(dbcur, rlget(record, cr::journal, 1)))
    {
    }
    bool stands() const { return entry && !(fixget<u16>(record, cr::status) & cr::f_void); }
    u16 lines() const { return std::max(rllin(record, cr::document), fdlin(record, cr::line)); }
    i64 amount(int field, u16 line) const
    {
        const u16 at = u16(number_in(record, field, line));
        return at ? number_in(entry, tj::amount, at) : 0;
    }
    Record invoice(u16 line) const
    {
        return Record(rcredf(dbcur, rlget(record, cr::document, line), gbl->sifile[dbcur]));
    }
    bool takes_back(u16 line, MMD* invoice) const
    {
        return amount(cr::line, line) > 0 || fixget<u16>(invoice, item_si::status) & doc::f_memo;
    }
    bool has_bounced(u16 line, MMD* invoice) const  // what is taken back is money, and no flowers
    {
        return amount(cr::line, line) > 0 && trade::read_invoice(dbcur, invoice->MMD_RCD->RCD_mlDMA).total() > 0;
    }
    bool gives_change(u16 line, MMD* invoice) const  // it was corrected, and he had paid more than it says now
    {
        return has_bounced(line, invoice) && fixget<u16>(invoice, item_si::status) & doc::f_paid;
    }
    bool is_on_account(u16 line) const  // he has bought nothing for it yet
    {
        const Record owed(rcred(dbcur, rlget(entry, tj::account, u16(number_in(record, cr::line, line)))));
        return !rlget(record, cr::document, line) && owed && fixget<u32>(owed, gl::type) & gl::f_receivable;
    }
};

namespace
{

constexpr int line_freight = item_so::user + 4, line_price = item_so::user + 5,
              line_broker = item_so::user + 6;  // for one, in cents

i64 cents_of(i64 quantity, MMD* order, int cents_for_one, u16 line)
{
    return document::share(quantity, number_in(order, cents_for_one, line), 10'000);
}

i64 sent_of(MMD* order, u16 line) { return trade::came_of(order, trade::sales_orders, line); }

i64 cost_of(i64 quantity, MMD* order, u16 line)
{
    return document::share(quantity, number_in(order, item_so::unit_price, line), 1'000'000);
}

// What others get of so much of a line, and what was never agreed, unless its bill is lower by that already.
i64 less_of_line(i64 quantity, MMD* order, u16 line, i64 bill_is_lower_by = 0)
{
    const i64 agreed = cents_of(quantity, order, line_price, line);
    i64 never_agreed = agreed ? cost_of(quantity, order, line) - agreed : 0;
    if (never_agreed > 0) never_agreed = std::max<i64>(never_agreed - bill_is_lower_by, 0);
    return never_agreed + cents_of(quantity, order, line_freight, line) + cents_of(quantity, order, line_broker, line);
}

}  // namespace

Payee& Payments::payee(std::vector<Payee>& among, DMA name)
{
    const auto known = std::find_if(among.begin(), among.end(), [name](const Payee& p) { return p.name == name; });
    return known != among.end() ? *known : among.emplace_back(Payee{name, {}});
}

Payments::Sale Payments::sale_of(MMD* order, DMA address) const
{
    constexpr std::pair<const char*, const char*> depots[] = {
        {"BOSTON", "FQE "}, {"CHICAGO", "FQM "}, {"FENWORTH", "FQW "}};
    Sale sale{text_in(order, item_so::number), text_in(order, item_so::customer_po), {}, address};
    if (address && address != order->MMD_RCD->RCD_mlDMA)
        sale.delivery = text_in(Record(rcred(dbcur, address)), item_si::number);
    const std::string to = name_of(dbcur, rlget(order, item_so::ship_to, 1));
    for (const auto& [place, code] : depots)
        if (sale.depot.empty() && srhsn(to.c_str(), place)) sale.depot = code;
    return sale;
}

// Red flowers are some of any color, which were ordered.
static bool is_some_of(u16 dbcur, DMA ordered, DMA item)
{
    if (ordered == item || !ordered || !item) return ordered && item;
    const Record goods(rcred(dbcur, item));
    return goods && trade::leader_of(dbcur, goods) == ordered;
}

// Several nurseries may have grown the same: a memo that keeps all lines of its invoice tells them apart by their order.
DMA Payments::grower_of_returned(MMD* memo, u16 returned, MMD* sold) const
{
    const DMA item = rlget(memo, item_si::item, returned);
    std::vector<DMA> growers, of_its_own;  // of some that were ordered as any color, too
    for (u16 line = 1; item && sold && line <= rllin(sold, item_so::item); ++line) {
        const DMA ordered = rlget(sold, item_so::item, line);
        if (!is_some_of(dbcur, ordered, item) || !sent_of(sold, line)) continue;
        growers.push_back(trade::grower_of(dbcur, sold, line));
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

void Payments::add_memos(const Receipt& receipt)
{
    for (u16 line = 1; receipt.stands() && line <= receipt.lines(); ++line) {
        const Record memo(receipt.invoice(line));
        if (!memo || !receipt.takes_back(line, memo) || receipt.has_bounced(line, memo)) continue;
        const DMA address = memo->MMD_RCD->RCD_mlDMA;
        if (std::ranges::find(memos_, address, &Memo::record) == memos_.end())
            memos_.push_back({address, number_in(receipt.record, cr::disc_percent, line)});
    }
}

// A memo's line names the nursery that gives the money back, or brings back what it has grown.
std::vector<Payments::Returned> Payments::returned_on(MMD* memo) const
{
    const Record entry(rcred(dbcur, rlget(memo, item_si::journal, 1))),
        sold(order_sold(dbcur, rlget(memo, item_si::memos, 1)));
    std::vector<Returned> lines;
    for (u16 line = 1; line <= fdlin(memo, item_si::income_line); ++line) {
        const u16 at = u16(number_in(memo, item_si::income_line, line));
        const i64 amount = at ? number_in(entry, tj::amount, at) : 0;
        const std::string id = text_in(memo, item_si::user, line);
        const bool is_named = id.size() == 2 && id >= "01" && id <= "05";
        if (amount)
            lines.push_back(
                {is_named ? name_with_id(dbcur, id.c_str()) : grower_of_returned(memo, line, sold), amount});
    }
    return lines;
}

i64 Payments::returned_to(DMA nursery, MMD* memo) const
{
    i64 sum = 0;
    for (const Returned& one : returned_on(memo)) sum += one.nursery == nursery ? one.amount : 0;
    return sum;
}

static std::vector<Record> memos_on(u16 dbcur, DMA sale)  // that count, in their order
{
    std::vector<Record> memos;
    for (const DMA at : invoices_of(dbcur, sale)) {
        const Record invoice(rcred(dbcur, at));
        for (u16 n = 1; n <= rllin(invoice, item_si::memos); ++n)
            if (Record memo(rcred(dbcur, rlget(invoice, item_si::memos, n)));
                memo && !(fixget<u16>(memo, item_si::status) & doc::f_void))
                memos.push_back(std::move(memo));
    }
    std::ranges::sort(memos, {}, [](const Record& memo) { return memo->MMD_RCD->RCD_mlDMA; });
    return memos;
}

// The nursery has given that back itself, on a memo for its bill: it comes off once. Customers' memos are covered in their
// order, first by what has come off its checks.
Payments::GivenBack Payments::given_back_for(DMA nursery, MMD* memo) const
{
    const Record credited(rcred(dbcur, rlget(memo, item_si::memos, 1))),
        order(trade::order_of_delivery(dbcur, credited));
    if (!nursery || !order) return {};
    struct Own {
        DMA address;
        std::string number;
        i64 had, open;
    };
    std::vector<Own> all;
    const std::string number = trade::order_at_nursery(dbcur, text_in(order, item_so::number), nursery);
    const DMA purchase = find_text(dbcur, gbl->poix1[dbcur], number.c_str());
    for (const DMA at : bills_for(dbcur, purchase, sale_with(dbcur, credited))) {
        const trade::Invoice bill = trade::read_invoice(dbcur, at);
        for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n) {
            const trade::Invoice own = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
            if (!own || own.is_void() || own.name() != nursery) continue;
            const i64 open = bill.flags() & doc::f_paid ? own.paid() - own.total() : 0;  // else it comes with its bill
            all.push_back({own.address(), own.number(), -own.total() - open, open});
        }
    }
    GivenBack covered;
    for (const Record& one : all.empty() ? std::vector<Record>() : memos_on(dbcur, sale_with(dbcur, credited))) {
        if (one->MMD_RCD->RCD_mlDMA > memo->MMD_RCD->RCD_mlDMA) break;
        covered = {};
        DMA taken = 0;  // the check that it has come off already: what was given back after that is for something else
        for (const std::string& check : made("FOR" + text_in(one, item_si::number), nursery, 'N'))
            if (const Record by(rcred(dbcur, find_text(dbcur, gbl->cdix1[dbcur], check.c_str())));
                !taken && by && !(fixget<u16>(by, cd::status) & cd::f_void))
                taken = by->MMD_RCD->RCD_mlDMA;
        i64 left = std::max<i64>(returned_to(nursery, one), 0);
        const auto cover = [&](const Own& own, i64& by) {
            const i64 part = !taken || own.address < taken ? std::clamp<i64>(left, 0, std::max<i64>(by, 0)) : 0;
            by -= part;
            left -= part;
            return part;
        };
        for (Own& own : all) covered.had += cover(own, own.had);
        for (Own& own : all)
            if (const i64 part = cover(own, own.open)) covered.open.emplace_back(own.number, part);
    }
    return covered;
}

// He has it back already by check, out of what customers have paid or out of other money.
Payments::Refunded Payments::refunded(MMD* memo) const
{
    const DMA receipts = rlget(Record(rcone(dbcur, one::company)), company::accounts, company::l_receipts_cash);
    Refunded by = Refunded::no;
    for (u16 n = 1; n <= rllin(memo, item_si::payments); ++n) {
        const Record check(rcredf(dbcur, rlget(memo, item_si::payments, n), gbl->cdfile[dbcur]));
        const Record entry(rcred(dbcur, rlget(check, cd::journal, 1)));
        if (!entry || fixget<u16>(check, cd::status) & cd::f_void) continue;
        if (rlget(entry, tj::account, u16(number_in(check, cd::cash_line))) != receipts) return Refunded::by_us;
        by = Refunded::by_customers;
    }
    return by;
}

// What it has given back of bills that were paid before, for customers who were refunded by check: no receipt takes that.
std::vector<CheckLine> Payments::refunded_for(DMA nursery) const
{
    std::set<DMA> orders;
    const u16 bought = TJ_PURCHASE;
    for (Walk entries(dbcur, gbl->tjix3[dbcur], bought, nursery); const DMA at : entries) {
        if (entries.column<u16>(3) & (TJ_PAID | TJ_SECOND)) continue;
        const trade::Invoice own = trade::read_posted(dbcur, Record(rcred(dbcur, at)));
        if (!own || !own.is_memo()) continue;
        const Record bill(rcred(dbcur, rlget(own.record, own.memos(), 1)));
        const std::string purchase = text_in(Record(rcred(dbcur, rlget(bill, item_pi::order, 1))), item_po::number);
        orders.insert(find_text(dbcur, gbl->soix1[dbcur], trade::sale_behind(purchase).c_str()));
    }
    orders.erase(0);
    std::vector<CheckLine> lines;
    for (const DMA order : orders)
        for (const Record& memo : memos_on(dbcur, order)) {
            if (refunded(memo) == Refunded::no) continue;
            const std::string words = "Credit taken on " + sale_of(Record(rcred(dbcur, order))).words();
            for (const auto& [credit, part] : given_back_for(nursery, memo).open)
                lines.push_back({credit, words, -part, 0, 0, text_in(memo, item_si::number)});
        }
    return lines;
}

// Where we have refunded a customer, what his nursery gives back is left to us of that sale.
void Payments::keep_refunded(const std::vector<CheckLine>& taken)
{
    for (const CheckLine& line : taken) {
        const Record memo(rcred(dbcur, find_text(dbcur, gbl->siix1[dbcur], line.order.c_str())));
        const Record credited(rcred(dbcur, rlget(memo, item_si::memos, 1)));
        if (refunded(memo) != Refunded::by_us) continue;
        const DMA address = sale_with(dbcur, credited);
        const Sale sale = sale_of(order_sold(dbcur, address), address);
        const auto known = std::ranges::find(own_.lines, sale.words_for_others(), &CheckLine::words);
        if (known != own_.lines.end())
            known->amount -= line.amount;
        else
            own_.lines.push_back({{}, sale.words_for_others(), -line.amount, 0, 0, sale.number});
    }
}

// He has had a discount on what he gives back, or will have the one that he took on its invoice.
i64 Payments::less_discount(i64 given_back, MMD* memo) const
{
    const Record credited(rcred(dbcur, rlget(memo, item_si::memos, 1)));
    for (MMD* const document : {memo, credited.get()}) {
        i64 amount = 0, discount = 0;
        for (u16 n = 1; n <= rllin(document, item_si::payments); ++n) {
            const Receipt receipt(dbcur, rlget(document, item_si::payments, n));
            for (u16 line = 1; receipt.stands() && line <= receipt.lines(); ++line) {
                if (rlget(receipt.record, cr::document, line) != document->MMD_RCD->RCD_mlDMA) continue;
                amount -= receipt.amount(cr::line, line);
                discount += receipt.amount(cr::disc_line, line);
            }
        }
        if (amount) return given_back - document::share(given_back, discount, amount);
    }
    return given_back;
}

// Of what a nursery was not paid for a sale, so much is its customer's, whichever receipt he takes it off.
i64 Payments::given_back_on(DMA sale) const
{
    i64 sum = 0;
    for (const Record& memo : memos_on(dbcur, sale)) {
        if (refunded(memo) == Refunded::by_us) continue;
        std::set<DMA> nurseries;
        for (const Returned& one : returned_on(memo))
            if (nurseries.insert(one.nursery).second) sum += less_discount(given_back_for(one.nursery, memo).had, memo);
    }
    return sum;
}

// What its customer has given back of his discount with flowers that the nursery has credited itself.
i64 Payments::discount_returned(DMA nursery, DMA sale) const
{
    i64 sum = 0;
    for (const Record& memo : memos_on(dbcur, sale)) {
        if (refunded(memo) != Refunded::no) continue;
        const i64 given_back = given_back_for(nursery, memo).had;
        sum += given_back - less_discount(given_back, memo);
    }
    return sum;
}

void Payments::read_memo(const Memo& one)
{
    const Record memo(rcred(dbcur, one.record));
    const std::string number = text_in(memo, item_si::number);
    const Record credited(rcred(dbcur, rlget(memo, item_si::memos, 1))),
        order(trade::order_of_delivery(dbcur, credited));
    const Sale sale = sale_of(order);
    i64 all = 0, nobodys = 0;
    const std::map<DMA, i64> taken_off = taken_off_for(number);  // before it was corrected, maybe from another nursery
    std::map<DMA, i64> due;
    for (const auto& [nursery, amount] : taken_off) due[nursery] -= amount;
    for (const auto& [nursery, amount] : returned_on(memo)) {
        all += amount;
        (nursery ? due[nursery] : nobodys) += amount;
    }
    for (auto& [nursery, amount] : due) {
        CheckLine taken{{}, "Credit taken on " + sale.words()};
        if (!taken_off.contains(nursery) && had(made("FOR" + number, nursery, 'N'), taken.words))
            continue;  // by an older check, which has not noted how much
        taken.order = number;
        taken.short_by = one.percent;
        const GivenBack own = given_back_for(nursery, memo);
        amount -= own.had;
        for (const auto& [credit, part] : own.open) {
            amount -= part;
            CheckLine line = taken;
            line.bill = credit;
            line.amount = -part;
            payee(nurseries_, nursery).lines.push_back(line);
        }
        if (!amount) continue;
        (one.percent ? taken.amount : taken.credit) = one.percent ? -amount : amount;
        payee(nurseries_, nursery).lines.push_back(taken);
    }
    const i64 total = -trade::read_invoice(dbcur, one.record).total(), tax = total - all;
    const i64 used = document::share(fixget<i64>(memo, item_si::paid), whole - one.percent, whole);
    const Sale ours{number, sale.their_number, {}};
    if (nobodys) {
        errors_.push_back("ERROR: Credit Memo " + number + " is missing a Nursery ID");
        leave_to_us(ours, document::share(used, nobodys + tax, total));
    } else if (tax)  // he was charged it with the flowers, and that had been left to us
        share_of(own_, 'E', ours, document::share(used, tax, total));
}

// Our own charges and the tax have their share of an early customer's discount: that is none of the nurseries' business.
i64 Payments::on_flowers(i64 discount, MMD* invoice) const
{
    const Record order(order_sold(dbcur, sale_with(dbcur, invoice)));
    if (!discount || !order) return 0;
    std::set<DMA> grown;
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line)
        if (const DMA item = rlget(order, item_so::item, line); item && trade::grower_of(dbcur, order, line))
            grown.insert(item);
    const trade::Invoice sold = trade::read_invoice(dbcur, invoice->MMD_RCD->RCD_mlDMA);
    i64 flowers = 0;
    const auto is_grown = [&](DMA item) {
        return std::ranges::any_of(grown, [=, this](DMA ordered) { return is_some_of(dbcur, ordered, item); });
    };
    for (u16 line = 1; line <= rllin(invoice, item_si::item); ++line)
        if (is_grown(rlget(invoice, item_si::item, line)) && !trade::undiscounted_item(dbcur, sold, line))
            flowers += trade::extension(sold, line);
    const i64 all = sold.total() - trade::undiscounted_goods(dbcur, sold);
    return all > flowers ? document::share(discount, flowers, all) : discount;
}

// By all receipts of a sale, in whatever order its nurseries are paid. What he took back with them comes along.
Payments::Discounts Payments::discounts_on(DMA sale, const std::set<DMA>& receipts)
{
    Discounts sum;
    for (const DMA at : receipts) {
        const Receipt receipt(dbcur, at);
        if (!receipt.stands()) continue;
        add_memos(receipt);
        for (u16 line = 1; line <= receipt.lines(); ++line) {
            const Record paid(receipt.invoice(line));
            if (!paid || fixget<u16>(paid, item_si::status) & doc::f_memo || sale_with(dbcur, paid) != sale) continue;
            const i64 discount = receipt.amount(cr::disc_line, line);
            sum.all += discount;
            sum.on_flowers += on_flowers(discount, paid);
        }
    }
    return sum;
}

// The item is on one of the invoices of the sale that the receipt pays.
bool Payments::pays_for(const Receipt& receipt, DMA sale, DMA item) const
{
    for (u16 n = 1; n <= receipt.lines(); ++n) {
        const Record paid(receipt.invoice(n));
        if (!paid || sale_with(dbcur, paid) != sale) continue;
        for (u16 sold = 1; sold <= rllin(paid, item_si::item); ++sold)
            if (is_some_of(dbcur, item, rlget(paid, item_si::item, sold)) &&
                trade::quantity_in(fdget(paid, item_si::shipped, sold)) != 0)
                return true;
    }
    return false;
}

// By now its standing order says otherwise what others get. That may have been meant for this delivery, too.
bool Payments::is_agreed_anew(MMD* sold, DMA invoice) const
{
    const Record now(rcred(dbcur, rlget(Record(rcred(dbcur, invoice)), item_si::order, 1)));
    const auto says_same = [&](u16 line, u16 was) {
        return std::ranges::all_of(std::array{line_freight, line_price, line_broker}, [&](int field) {
            return s8btd(fdget(now, field, line)) == s8btd(fdget(sold, field, was));
        });
    };
    for (u16 was = 1; now && was <= rllin(sold, item_so::item); ++was) {
        bool is_there = false, is_same = false;
        for (u16 line = 1; line <= rllin(now, item_so::item); ++line) {
            if (!rlget(sold, item_so::item, was) || rlget(now, item_so::item, line) != rlget(sold, item_so::item, was))
                continue;
            is_there = true;
            is_same |= says_same(line, was);
        }
        if (is_there && !is_same) return true;
    }
    return false;
}

// An order may go, and be paid, in parts. What others get of it goes off the bills that are paid now, of those whose goods
// it was agreed for.
void Payments::read_sale(const Receipt& receipt, DMA address)
{
    i64 paid = 0;
    std::set<DMA> receipts;
    const auto add = [&](MMD* sold) {
        paid += fixget<i64>(sold, item_si::paid);
        for (u16 n = 1; n <= rllin(sold, item_si::payments); ++n) receipts.insert(rlget(sold, item_si::payments, n));
    };
    for (const DMA at : invoices_of(dbcur, address)) add(Record(rcred(dbcur, at)));
    same_sales_.insert(receipts.begin(), receipts.end());
    const Record order(order_sold(dbcur, address));
    if (!order) {
        const Record sold(rcred(dbcur, address));
        if (rlget(sold, item_si::order, 1)) {  // it was deleted, and nobody knows whose goods these were
            errors_.push_back("ERROR: Invoice " + text_in(sold, item_si::number) +
                              "\rIts sales order is missing: enter it again,\rand name it on the invoice.");
            return;
        }
        return leave_to_us({text_in(sold, item_si::number), text_in(sold, item_si::customer_po), {}},
                           paid - discounts_on(address, receipts).all);
    }
    i64 freight = 0, brokers = 0;
    std::vector<Grower> growers;
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line) {
        const i64 sent = sent_of(order, line), way = cents_of(sent, order, line_freight, line);
        freight += way;
        brokers += cents_of(sent, order, line_broker, line);
        const DMA item = rlget(order, item_so::item, line), nursery = item ? trade::grower_of(dbcur, order, line) : 0;
        if (!nursery) continue;
        auto grower = std::ranges::find(growers, nursery, &Grower::name);
        if (grower == growers.end()) grower = growers.insert(growers.end(), {nursery});
        grower->cost += cost_of(sent, order, line);
        grower->less += less_of_line(sent, order, line);
        grower->freight += way;
        grower->has_sent |= sent != 0;
        grower->is_paid_for |= pays_for(receipt, address, item);
    }
    const Discounts discounts = discounts_on(address, receipts);
    paid -= discounts.all;
    const Sale sale = sale_of(order, address);
    if (!sale.delivery.empty() && is_agreed_anew(order, address))
        as_agreed_then_ +=
            "\rInvoice " + sale.delivery + " is paid as agreed when it was made. Its order has changed since.";
    const DMA carrier = freight ? carrier_of(order, sale) : 0;
    std::vector<Bill> bills;
    i64 to_come = 0, to_others = 0;
    for (Grower& grower : growers) {
        to_come += add_bills(bills, order, grower, sale);
        if (grower.has_truckers_bill) freight -= grower.freight;
    }
    const auto goes_to = [&](Payee& one, char step, i64 all) {
        to_others += all - std::min<i64>(share_of(one, step, sale, all), 0);  // whoever has had more keeps it
    };
    if (carrier && freight) goes_to(payee(carriers_, carrier), 'F', freight);
    if (broker_.name) goes_to(broker_, 'B', brokers);
    const i64 to_nurseries = share_discount(bills, to_come, discounts.on_flowers, address),
              given_back = given_back_on(address);
    i64 left = paid - to_nurseries - to_others - given_back;
    for (Bill& bill : bills) {
        if (!bill.is_due()) continue;
        if (given_back) {  // what is missing then for the others comes off what else it gets
            const i64 borne =
                std::clamp<i64>(std::min(-left, bill.less - bill.line.credit), 0, due_so_far(bill.nursery));
            bill.line.credit += borne;
            left += borne;
        }
        payee(nurseries_, bill.nursery).lines.push_back(bill.line);
    }
    leave_to_us(sale, left);
}

// What the checks that stand have taken off tells what is left of it: so each nursery bears its part once, whichever receipt
// pays it, and when. Returns what they have had and still get, also of what they have not billed yet.
i64 Payments::share_discount(std::vector<Bill>& bills, i64 to_come, i64 discount, DMA sale) const
{
    std::map<DMA, i64> given_back, returned;
    for (const Bill& bill : bills) given_back[bill.nursery] += bill.line.given_back;
    for (const auto& [nursery, sum] : given_back) returned[nursery] = sum ? discount_returned(nursery, sale) : 0;
    const auto returned_on = [&](const Bill& bill) {
        return document::share(returned[bill.nursery], bill.line.given_back, given_back[bill.nursery]);
    };
    i64 due = to_come, sum = to_come;
    for (const Bill& bill : bills)
        if (bill.is_paid)
            discount -= std::max<i64>(bill.line.credit - bill.less, 0) + returned_on(bill);
        else
            due += bill.line.amount;
    const i64 too_much = std::min<i64>(discount, 0);  // was borne for flowers that turned out not to have come
    discount = std::max<i64>(discount, 0);
    for (Bill& bill : bills) {
        if (!bill.is_paid && bill.line.amount < 0)
            bill.line.credit = std::max(too_much, bill.line.amount);
        else if (!bill.is_paid) {
            const i64 granted = document::share(discount, bill.line.amount, due);
            discount -= granted;
            due -= bill.line.amount;
            const i64 kept = std::max<i64>(bill.line.amount - bill.line.given_back, 0);  // others get none of nothing
            bill.line.credit = std::clamp<i64>(bill.less + std::max<i64>(granted - returned_on(bill), 0), 0, kept);
        }
        sum += bill.line.amount - bill.line.given_back - bill.line.credit;
    }
    return to_come ? sum - discount : sum;
}

// On its check for this receipt, of the sales that are read already.
i64 Payments::due_so_far(DMA nursery)
{
    i64 sum = 0, commission_of = 0;
    for (const CheckLine& line : payee(nurseries_, nursery).lines) {
        sum += line.amount - line.given_back - line.credit;
        commission_of += line.amount - line.given_back;
    }
    return std::max<i64>(sum - document::share(commission_of, rate_, whole_rate), 0);
}

std::vector<std::string> Payments::made_elsewhere(const std::string& order, DMA to, char step) const
{
    std::vector<std::string> checks = made("FOR" + order, to, step);
    for (const std::string& own : made(run(), to, step)) std::erase(checks, own);
    return checks;
}

// What he has still to get of an order, of which other receipts may have paid him a part.
i64 Payments::share_of(Payee& one, char step, const Sale& sale, i64 all) const
{
    all -= had(made_elsewhere(sale.number, one.name, step), sale.words_for_others()).value_or(0);
    if (all > 0 || step == 'E') one.lines.push_back({{}, sale.words_for_others(), all, 0, 0, sale.number});
    return all;
}

void Payments::leave_to_us(const Sale& sale, i64 all)
{
    left_ += all;
    share_of(own_, 'E', sale, all);
}

DMA Payments::carrier_of(MMD* order, const Sale& sale)
{
    const std::string carrier = text_in(order, item_so::ship_via);
    if (carrier.empty() || srhsn(carrier.c_str(), "OWN TRUCK")) return 0;
    const DMA name = trucker(dbcur, carrier.c_str());
    if (!name)
        errors_.push_back("ERROR: " + sale.number + "\rNobody on file is called " + carrier +
                          ": its freight is not paid");
    return name;
}

// By a receipt that its customer's money stands on.
bool Payments::is_paid_here(MMD* bill, DMA nursery) const
{
    for (const DMA at : same_sales_) {
        const Receipt receipt(dbcur, at);
        if (!receipt.stands()) continue;
        for (const std::string& number : made_for_nursery(text_in(receipt.record, cr::number), nursery)) {
            const DMA check = find_text(dbcur, gbl->cdix1[dbcur], number.c_str());
            for (u16 line = 1; check && line <= rllin(bill, item_pi::payments); ++line)
                if (rlget(bill, item_pi::payments, line) == check) return true;
        }
    }
    return false;
}

// With what it has given back after it was paid.
Payments::Credits Payments::credits_on(DMA address) const
{
    std::set<DMA> documents, checks;
    const auto add = [&](const trade::Invoice& one) {
        if (one) documents.insert(one.address());
        for (u16 n = 1; n <= rllin(one.record, one.payments()); ++n)
            checks.insert(rlget(one.record, one.payments(), n));
    };
    const trade::Invoice bill = trade::read_invoice(dbcur, address);
    add(bill);
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n)
        if (const trade::Invoice memo = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n))) add(memo);
    Credits sum;
    for (const DMA at : checks) {
        const Record check(rcredf(dbcur, at, gbl->cdfile[dbcur]));
        const Record entry(rcred(dbcur, rlget(check, cd::journal, 1)));
        const auto amount = [&](int of, u16 line) {
            const u16 column = u16(number_in(check, of, line));
            return column ? number_in(entry, tj::amount, column) : 0;
        };
        for (u16 line = 1; entry && line <= rllin(check, cd::document); ++line) {
            const DMA paid = rlget(check, cd::document, line);
            if (!documents.contains(paid)) continue;
            sum.discount -= amount(cd::disc_line, line);
            if (paid != address) sum.given_back -= amount(cd::line, line);
        }
    }
    return sum;
}

// The check that pays a bill takes what the nursery has given back of it.
i64 Payments::open_credits(DMA address) const
{
    const trade::Invoice bill = trade::read_invoice(dbcur, address);
    i64 sum = 0;
    for (u16 n = 1; n <= rllin(bill.record, bill.memos()); ++n)
        if (const trade::Invoice memo = trade::read_invoice(dbcur, rlget(bill.record, bill.memos(), n));
            memo && !memo.is_void() && !(memo.flags() & doc::f_paid) && memo.name() == bill.name())
            sum += memo.paid() - memo.total();
    return sum;
}

// The same flowers may be ordered twice, in other words or at another price, and share out otherwise. Or they come in two
// boxes. known: how many of each line others on the bill are for.
static u16 line_billed(u16 dbcur, MMD* bill, u16 billed, MMD* sold, DMA nursery, const std::map<u16, i64>& known)
{
    const std::string words = text_in(bill, item_pi::description, billed);
    const i64 price = i64(document::filed_price(fdget(bill, item_pi::unit_cost, billed)));
    u16 found = 0;
    int best = -1;
    for (u16 line = 1; line <= rllin(sold, item_so::item); ++line) {
        const DMA item = rlget(sold, item_so::item, line);
        const auto others = known.find(line);
        if (!item || !is_some_of(dbcur, item, rlget(bill, item_pi::item, billed)) ||
            (others != known.end() && others->second >= sent_of(sold, line)) ||
            trade::grower_of(dbcur, sold, line) != nursery)
            continue;
        const i64 quantity = trade::quantity_in(fdget(bill, item_pi::received, billed));
        const bool has_words = trade::without_box_codes(text_in(sold, item_so::description, line)) == words;
        const int fits = 16 * (number_in(sold, item_so::unit_price, line) == price) +
                         8 * (sent_of(sold, line) == quantity) + 4 * has_words +
                         2 * (item == rlget(bill, item_pi::item, billed)) + (others == known.end());
        if (fits > best) found = line, best = fits;
    }
    return found;
}

// By what is on the bill: others may have had theirs of his goods already, or still get it of somebody else's. What it says
// in words has its share.
i64 Payments::less_of(const trade::Invoice& bill, i64 total, MMD* sold, const Grower& grower) const
{
    i64 less = 0;
    std::map<u16, i64> known;
    for (u16 billed = 1; billed <= rllin(bill.record, item_pi::item); ++billed) {
        const u16 line = line_billed(dbcur, bill.record, billed, sold, grower.name, known);
        if (!line) continue;
        const i64 quantity = trade::quantity_in(fdget(bill.record, item_pi::received, billed)),
                  cost = trade::extension(bill, billed);
        known[line] += quantity;
        less += less_of_line(quantity, sold, line, cost_of(quantity, sold, line) - cost);
        total -= cost;
    }
    return less + document::share(grower.less, total, grower.cost);
}

// Returns what he has still to get of what he has sent, and not billed. Who has sent nothing yet waits, though his bill may
// be here.
i64 Payments::add_bills(std::vector<Bill>& bills, MMD* sold, Grower& grower, const Sale& sale)
{
    const DMA nursery = grower.name;
    const std::string number = trade::order_at_nursery(dbcur, sale.number, nursery), name = name_of(dbcur, nursery);
    const DMA address = find_text(dbcur, gbl->poix1[dbcur], number.c_str());
    const Record order(rcred(dbcur, address));
    if (!order) {
        errors_.push_back("ERROR: " + sale.number + "\rNursery PO is missing for " + name);
        return grower.cost - grower.less;
    }
    std::string last;
    std::vector<std::string> doubts;  // unless all its bills come to what was sent
    const size_t others = bills.size();
    i64 sum = 0, credited = 0;
    bool is_any_ours = false;
    for (const DMA at : bills_for(dbcur, address, sale.address)) {
        const trade::Invoice billed = trade::read_invoice(dbcur, at);
        MMD* const bill = billed.record;
        if (trade::is_truckers(bill)) {
            grower.has_truckers_bill = true;
            continue;
        }
        const std::string called = text_in(bill, item_pi::number);
        if (!last.empty())
            doubts.push_back("ERROR: Two purchase invoices for PO " + number + "\rPI: " + last + "\rPI: " + called);
        last = called;
        if (!grower.has_sent && !fixget<i64>(bill, item_pi::paid)) continue;
        const u16 total_at = u16(number_in(bill, item_pi::total_line));
        i64 total =
            total_at ? -number_in(Record(rcred(dbcur, rlget(bill, item_pi::journal, 1))), tj::amount, total_at) : 0;
        if (!total)
            for (u16 line = 1; line <= fdlin(order, item_po::ordered); ++line)
                total += document::share(trade::came_of(order, trade::purchase_orders, line),
                                         i64(document::filed_price(fdget(order, item_po::unit_cost, line))), 1'000'000);
        sum += total;
        if (total != grower.cost)
            doubts.push_back("ERROR: " + name + "\rPurchase invoice " + called +
                             "\rAmount doesn't match purchase order.");
        const bool is_paid = fixget<i64>(bill, item_pi::paid), is_held = !is_paid && billed.is_on_hold();
        // Corrected since, it is owed the difference, or has to give that back.
        const i64 had = is_paid && total_at ? fixget<i64>(bill, item_pi::paid) : total;
        is_any_ours |= !is_paid || had != total || is_paid_here(bill, nursery);
        if (is_held)
            errors_.push_back("ERROR: " + name + "\rPurchase invoice " + called + "\ris on hold, and not paid.");
        const Credits credits = is_paid ? credits_on(at) : Credits{open_credits(at), 0};
        credited += credits.given_back;
        const i64 less = less_of(billed, total, sold, grower), less_had = had == total ? less
                                                                          : had < total
                                                                              ? std::min(less, credits.discount)
                                                                              : document::share(less, had, total);
        bills.push_back({nursery,
                         {called, sale.words(), had, 0, credits.discount, {}, credits.given_back},
                         less_had,
                         is_paid,
                         is_held});
        if (had != total) bills.push_back({nursery, {called, sale.words(), total - had}, less - less_had});
    }
    if (!grower.has_sent && !sum) return 0;
    const bool has_credited_missing = sum > grower.cost && sum - credited <= grower.cost;  // two of ten never came
    if (sum != grower.cost && !has_credited_missing) errors_.insert(errors_.end(), doubts.begin(), doubts.end());
    if (has_credited_missing && bills.size() == others + 1) bills.back().less = grower.less;
    if (last.empty())
        errors_.push_back("ERROR: " + name + "\rPurchase invoice missing for\rpurchase order " + number);
    else if (!is_any_ours && grower.is_paid_for)
        errors_.push_back("ERROR: " + name + "\rPurchase invoice " + last + "\rhas been paid before.");
    const bool has_billed_all = fixget<u16>(order, item_po::status) & item_po::f_closed || sum >= grower.cost;
    const i64 to_come = has_billed_all ? 0 : grower.cost - sum;
    return to_come - document::share(grower.less, to_come, grower.cost);
}

// What a receipt that is void now has left to us, and its commission, count for the one that was typed in its place.
void Payments::take_over_from_void()
{
    for (const std::string& earlier : void_before())
        for (const char step : {'C', 'E'})
            if (take_over(earlier, step)) note_receipt();
}

bool Payments::take_over(const std::string& earlier, char step)
{
    const std::string by = "PAY" + earlier, ours = std::to_string(own_.name) + step, checks = marked(dbcur, by, ours);
    if (checks.empty()) return false;
    if (mark(dbcur, run(), ours, marked(dbcur, run(), ours) + checks)) mark(dbcur, by, ours, "");
    return true;
}

std::vector<std::string> Payments::void_before() const
{
    std::vector<std::string> receipts = made("LEFT", customer_, 'E');
    std::erase_if(receipts, [this](const std::string& earlier) {
        return Receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], earlier.c_str())).stands();
    });
    return receipts;
}

bool Payments::find_receipt()
{
    const Receipt receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], receipt_.c_str()));
    if (!receipt.stands()) return false;
    customer_ = rlget(receipt.entry, tj::name, 1);
    broker_.name = name_with_id(dbcur, setting("BROKER ID").c_str());
    own_.name = own_name(dbcur);
    const std::string own_rate = setting((id_of(dbcur, customer_) + "commission").c_str()),
                      usual = setting("defaultcommission");
    constexpr i64 five_percent = 500;
    rate_ = !own_rate.empty() ? s8btd(own_rate.c_str()) : !usual.empty() ? s8btd(usual.c_str()) : five_percent;
    return true;
}

// Its customer still owes something, and that is missing for those who get theirs.
bool Payments::is_paid_in_part(const Receipt& receipt, DMA sale) const
{
    const auto is_paid = [this](DMA at) { return trade::read_invoice(dbcur, at).flags() & doc::f_paid; };
    if (std::ranges::all_of(invoices_of(dbcur, sale), is_paid)) return false;
    Payments alone(receipt_, nullptr);
    alone.dbcur = dbcur;
    if (!alone.find_receipt()) return false;
    alone.read_sale(receipt, sale);
    return alone.left_ <= -few_cents;
}

// What is paid in part holds up nobody else's money, and takes none of it.
std::vector<DMA> Payments::let_wait(const Receipt& receipt, std::vector<DMA>& sales)
{
    std::vector<DMA> rest;
    std::ranges::copy_if(sales, std::back_inserter(rest), [&](DMA one) { return is_paid_in_part(receipt, one); });
    if (rest.size() == sales.size() && others_ <= 0) return {};  // he is asked whether they get theirs at once
    for (const DMA one : rest) {
        std::erase(sales, one);
        const Sale sale = sale_of(order_sold(dbcur, one), one);
        without_check_ += "\r" + (sale.delivery.empty() ? "Order " + sale.number : "Invoice " + sale.delivery) +
                          " is paid in part: its nurseries get theirs with the rest.";
    }
    return rest;
}

void Payments::read_receipt()
{
    const Receipt receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], receipt_.c_str()));
    std::vector<DMA> sales;  // each once
    for (u16 line = 1; line <= receipt.lines(); ++line) {
        const Record paid(receipt.invoice(line));
        if (!paid) {
            if (!receipt.is_on_account(line))
                others_ -= receipt.amount(cr::line, line) + receipt.amount(cr::disc_line, line);
            continue;
        }
        if (receipt.takes_back(line, paid) && !receipt.gives_change(line, paid)) continue;
        const DMA sale = sale_with(dbcur, paid);
        if (std::ranges::find(sales, sale) == sales.end()) sales.push_back(sale);
    }
    const std::vector<DMA> waiting = let_wait(receipt, sales);
    // Where all came back, others get theirs of what the nursery is paid for the rest: that has to be known by then.
    std::ranges::stable_partition(sales, [this](DMA sale) { return !given_back_on(sale); });
    for (const DMA sale : sales) read_sale(receipt, sale);
    add_memos(receipt);
    std::erase_if(memos_, [&](const Memo& one) {
        const Record credited(rcred(dbcur, rlget(Record(rcred(dbcur, one.record)), item_si::memos, 1)));
        return credited && std::ranges::find(waiting, sale_with(dbcur, credited)) != waiting.end();
    });
    for (const Memo& memo : memos_) read_memo(memo);  // they stand behind what they are taken off
    left_ += others_;
}

// Receipts before this one count, and so does what was paid out for them.
void Payments::balance()
{
    if (left_ > -few_cents) return;
    const std::string sum = trimmed(document::listed_amount(-left_, "###,###^##"));
    errors_.push_back("ERROR: The total of cash disbursement checks differs\rfrom the cash receipt amount by $" + sum);
}

bool Payments::is_agreed() const
{
    if (errors_.empty()) return true;
    in_popup([this] {
        for (const std::string& error : errors_) ::message(MSGF_WARNING, error.c_str());
    });
    return agrees("The reported errors should be corrected first.\rCreate disbursement checks anyway?");
}

}  // namespace partners
