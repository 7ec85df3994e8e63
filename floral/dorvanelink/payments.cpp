// A customer has paid: the nurseries whose goods he got are paid in turn, less the broker's commission, and so are those
// who shipped them.
#include "../../document/unit_prices.h"
#include "accounting.h"
#include "entries.h"
#include "freight.h"
#include "partners.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/one.h"
#include "rec/item_pi.h"
#include "rec/item_po.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/tj.h"
#include "run.h"
#include "unseen.h"
#include "walk.h"
#include "writers.h"

namespace partners
{

using document::Desk;
using document::text_in;
using namespace rec;

namespace
{

namespace check
{
enum : u16 {
    p_NUMBER = 10,
    p_PAYEE,
    p_BANK = 16,
    p_MEMO = 24,
    p_INVOICE = 29,
    p_DESCRIPTION,
    p_AMOUNT,
    p_PERCENT = 33,
    p_DISCOUNT,
    p_ACCOUNT = 38
};
}

constexpr i64 whole = 1'000'000;    // 100 % of a discount
constexpr i64 whole_rate = 10'000;  // and of a commission
constexpr i64 few_cents = 11;       // rounding leaves less
constexpr int line_freight = item_so::user + 4, line_price = item_so::user + 5,
              line_broker = item_so::user + 6;  // for one, in cents

struct CheckLine {
    std::string bill, words;
    i64 amount = 0, short_by = 0, credit = 0;  // short_by: part of the amount that the customer did not pay
};
struct Payee {
    DMA name = 0;
    std::vector<CheckLine> lines;
};

i64 number_in(MMD* record, int field, u16 line = 1) { return s8btd(fdget(record, field, line)); }

i64 cents_of(i64 quantity, MMD* order, int cents_for_one, u16 line)
{
    return document::share(quantity, number_in(order, cents_for_one, line), 10'000);
}

i64 cost_of_sent(MMD* order, u16 line)
{
    const i64 sent = quantity_at(order, item_so::ordered, line) - quantity_at(order, item_so::open, line);
    return document::share(sent, number_in(order, item_so::unit_price, line), 1'000'000);
}

class Payments : public Run
{
public:
    Payments(std::string receipt, std::unique_ptr<UnderWay> once) : receipt_(std::move(receipt)), once_(std::move(once))
    {
    }
    void work() override;

private:
    struct Sale {  // a sales order of which something was paid
        std::string number, their_number, depot;
        i64 short_by = 0;
        std::string words() const { return depot + "DV Order: " + number + ", Customer PO: " + their_number; }
    };

    std::string account(u16 line) const;
    Payee& payee(std::vector<Payee>& among, DMA name);
    Sale sale_of(MMD* order) const;

    bool read_receipt();
    DMA grower_of_item(MMD* order, DMA item) const;
    void read_memo(MMD* memo, i64 percent);
    void read_order(DMA order, i64 discount);
    void share_out(MMD* order, const Sale& sale);
    void add_bills(DMA nursery, const Sale& sale, i64 cost);
    void add_carrier(MMD* order, const Sale& sale, i64 freight);
    void balance();
    bool is_agreed() const;

    void pay_nursery(const Payee& one);
    void pay_others(const Payee& one, const char* heading, u16 company_line);
    void pay_own(const std::string& words, i64 amount, char step);
    void add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const;
    std::string run() const { return "PAY" + receipt_; }
    bool is_made(DMA to, char step) const;
    bool write_check(DMA to, char step, const std::function<void(Desk&)>& fill);

    const std::string receipt_;
    const std::unique_ptr<UnderWay> once_;
    std::vector<std::string> errors_, checks_;
    std::vector<Payee> nurseries_, carriers_;
    Payee broker_;
    DMA customer_ = 0;
    i64 received_ = 0, paid_before_ = 0, unpaid_ = 0, freight_ = 0, brokers_ = 0, extra_ = 0, rate_ = 0,
        commission_ = 0;
};

std::string Payments::account(u16 line) const
{
    const DMA at = rlget(Record(rcone(dbcur, one::company)), company::accounts, line);
    return text_in(Record(rcred(dbcur, at)), 1);
}

Payee& Payments::payee(std::vector<Payee>& among, DMA name)
{
    const auto known = std::find_if(among.begin(), among.end(), [name](const Payee& p) { return p.name == name; });
    return known != among.end() ? *known : among.emplace_back(Payee{name, {}});
}

// ---- What was paid

Payments::Sale Payments::sale_of(MMD* order) const
{
    constexpr std::pair<const char*, const char*> depots[] = {
        {"BOSTON", "FQE "}, {"CHICAGO", "FQM "}, {"FENWORTH", "FQW "}};
    Sale sale{text_in(order, item_so::number), text_in(order, item_so::customer_po), {}};
    const std::string to = name_of(dbcur, rlget(order, item_so::ship_to, 1));
    for (const auto& [place, code] : depots)
        if (sale.depot.empty() && srhsn(to.c_str(), place)) sale.depot = code;
    return sale;
}

DMA Payments::grower_of_item(MMD* order, DMA item) const
{
    for (u16 line = 1; item && line <= rllin(order, item_so::item); ++line)
        if (rlget(order, item_so::item, line) == item) return grower_of(dbcur, order, line);
    return 0;
}

// A memo's line names the nursery that gives the money back, or brings back what it has grown.
void Payments::read_memo(MMD* memo, i64 percent)
{
    const Record entry(rcred(dbcur, rlget(memo, item_si::journal, 1))),
        credited(rcred(dbcur, rlget(memo, item_si::memos, 1))), order(rcred(dbcur, rlget(credited, item_si::order, 1)));
    const Sale sale = sale_of(order);
    bool is_complete = true;
    for (u16 line = 1; line <= fdlin(memo, item_si::income_line); ++line) {
        const u16 at = u16(number_in(memo, item_si::income_line, line));
        const i64 amount = at ? number_in(entry, tj::amount, at) : 0;
        if (!amount) continue;
        const std::string id = text_in(memo, item_si::user, line);
        const DMA nursery = id.size() == 2 && id >= "01" && id <= "05"
                                ? name_with_id(dbcur, id.c_str())
                                : grower_of_item(order, rlget(memo, item_si::item, line));
        is_complete &= nursery != 0;
        if (!nursery) continue;
        CheckLine taken{{}, "Credit taken on " + sale.words()};
        (percent ? taken.amount : taken.credit) = percent ? -amount : amount;
        taken.short_by = percent;
        payee(nurseries_, nursery).lines.push_back(taken);
    }
    if (!is_complete)
        errors_.push_back("ERROR: Credit Memo " + text_in(memo, item_si::number) + " is missing a Nursery ID");
}

void Payments::read_order(DMA address, i64 discount)
{
    const Record order(rcredf(dbcur, address, gbl->sofile[dbcur]));
    if (!order) return;
    i64 cost = 0, price = 0, freight = 0, brokers = 0;
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line) {
        const auto for_all = [&](int of_one) {
            return cents_of(quantity_at(order, item_so::ordered, line), order, of_one, line);
        };
        cost += cost_of_sent(order, line);
        price += for_all(line_price);
        freight += for_all(line_freight);
        brokers += for_all(line_broker);
    }
    Sale sale = sale_of(order);
    const i64 left = (price ? price : cost) - freight - brokers - discount;
    if (cost > 0 && left < cost) {
        constexpr i64 step = 1000;  // a tenth of a percent
        sale.short_by = (document::share(cost - left, whole, cost) + step / 2) / step * step;
        unpaid_ += cost - left;
    }
    freight_ += freight;
    brokers_ += brokers;
    const std::string words = sale.number + ", PO: " + sale.their_number;
    if (brokers) broker_.lines.push_back({{}, words, brokers});
    add_carrier(order, sale, freight);
    share_out(order, sale);
}

void Payments::add_carrier(MMD* order, const Sale& sale, i64 freight)
{
    const std::string carrier = text_in(order, item_so::ship_via);
    if (!freight || carrier.empty() || srhsn(carrier.c_str(), "OWN TRUCK")) return;
    if (const DMA name = trucker(dbcur, carrier.c_str()))
        payee(carriers_, name).lines.push_back({{}, sale.number + ", PO: " + sale.their_number, freight});
    else
        errors_.push_back("ERROR: " + sale.number + "\rNobody on file is called " + carrier +
                          ": its freight is not paid");
}

void Payments::share_out(MMD* order, const Sale& sale)
{
    std::vector<std::pair<DMA, i64>> growers;  // and what they have sent
    for (u16 line = 1; line <= rllin(order, item_so::item); ++line) {
        const DMA nursery = rlget(order, item_so::item, line) ? grower_of(dbcur, order, line) : 0;
        if (!nursery) continue;
        const i64 cost = cost_of_sent(order, line);
        const auto known =
            std::find_if(growers.begin(), growers.end(), [&](const auto& grower) { return grower.first == nursery; });
        if (known != growers.end())
            known->second += cost;
        else
            growers.emplace_back(nursery, cost);
    }
    for (const auto& [nursery, cost] : growers) add_bills(nursery, sale, cost);
}

void Payments::add_bills(DMA nursery, const Sale& sale, i64 cost)
{
    const std::string number = sale.number + "-" + id_of(dbcur, nursery), name = name_of(dbcur, nursery);
    const DMA address = find_text(dbcur, gbl->poix1[dbcur], number.c_str());
    if (!address) return errors_.push_back("ERROR: " + sale.number + "\rNursery PO is missing for " + name);
    std::string first;
    for (Walk bills(dbcur, gbl->piix5[dbcur], address); const DMA at : bills) {
        const Record bill(rcred(dbcur, at));
        if (!bill || fixget<u16>(bill, item_pi::status) & (doc::f_void | doc::f_memo)) continue;
        const std::string called = text_in(bill, item_pi::number);
        if (!first.empty())
            errors_.push_back("ERROR: Two purchase invoices for PO " + number + "\rPI: " + first + "\rPI: " + called);
        first = called;
        const u16 total_at = u16(number_in(bill, item_pi::total_line));
        i64 total =
            total_at ? -number_in(Record(rcred(dbcur, rlget(bill, item_pi::journal, 1))), tj::amount, total_at) : 0;
        if (!total) {
            const Record order(rcred(dbcur, address));
            for (u16 line = 1; line <= fdlin(order, item_po::ordered); ++line)
                total += document::share(
                    quantity_at(order, item_po::ordered, line) - quantity_at(order, item_po::open, line),
                    i64(document::filed_price(fdget(order, item_po::unit_cost, line))), 1'000'000);
        }
        if (total != cost)
            errors_.push_back("ERROR: " + name + "\rPurchase invoice " + called +
                              "\rAmount doesn't match purchase order.");
        if (fixget<i64>(bill, item_pi::paid) && !is_made(nursery, 'N')) {
            paid_before_ += total;
            errors_.push_back("ERROR: " + name + "\rPurchase invoice " + called + "\rhas been paid before.");
            continue;
        }
        payee(nurseries_, nursery).lines.push_back({called, sale.words(), total, sale.short_by});
    }
    if (first.empty()) errors_.push_back("ERROR: " + name + "\rPurchase invoice missing for\rpurchase order " + number);
}

bool Payments::read_receipt()
{
    const Record receipt(rcred(dbcur, find_text(dbcur, gbl->crix1[dbcur], receipt_.c_str())));
    const Record entry(rcred(dbcur, rlget(receipt, cr::journal, 1)));
    if (!entry || fixget<u16>(receipt, cr::status) & cr::f_void) return false;
    const auto amount = [&](int field, u16 line) {
        const u16 at = u16(number_in(receipt, field, line));
        return at ? number_in(entry, tj::amount, at) : 0;
    };
    customer_ = rlget(entry, tj::name, 1);
    received_ = amount(cr::cash_line, 1);
    const std::string own_rate = setting((id_of(dbcur, customer_) + "commission").c_str()),
                      usual = setting("defaultcommission");
    constexpr i64 five_percent = 500;
    rate_ = !own_rate.empty() ? s8btd(own_rate.c_str()) : !usual.empty() ? s8btd(usual.c_str()) : five_percent;
    std::vector<std::pair<DMA, i64>> orders;  // each once, with the discount on all of its invoices
    std::vector<u16> memos;                   // lines; they stand behind what they are taken off
    for (u16 line = 1; line <= rllin(receipt, cr::document); ++line) {
        const Record paid(rcredf(dbcur, rlget(receipt, cr::document, line), gbl->sifile[dbcur]));
        if (!paid) continue;
        if (amount(cr::line, line) > 0 || fixget<u16>(paid, item_si::status) & doc::f_memo) {
            memos.push_back(line);
            continue;
        }
        const DMA order = rlget(paid, item_si::order, 1);
        const auto known = std::ranges::find(orders, order, &std::pair<DMA, i64>::first);
        const i64 discount = amount(cr::disc_line, line);
        if (known == orders.end())
            orders.emplace_back(order, discount);
        else
            known->second += discount;
    }
    for (const auto& [order, discount] : orders) read_order(order, discount);
    for (const u16 line : memos)
        read_memo(Record(rcred(dbcur, rlget(receipt, cr::document, line))), number_in(receipt, cr::disc_percent, line));
    return true;
}

// What is left of the receipt is the broker's.
void Payments::balance()
{
    i64 checks = 0;
    for (const Payee& one : nurseries_)
        for (const CheckLine& line : one.lines) checks += line.amount - line.credit;
    const i64 left = received_ - (paid_before_ + checks - unpaid_ + freight_ + brokers_);
    if (left >= few_cents) extra_ = left;
    if (left > -few_cents) return;
    const std::string sum = trimmed(document::listed_amount(-left, "###,###^##"));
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

// ---- Checks

// By this receipt, and neither voided nor deleted since.
bool Payments::is_made(DMA to, char step) const
{
    const std::string number = marked(dbcur, run(), std::to_string(to) + step);
    const Record earlier(rcred(dbcur, find_text(dbcur, gbl->cdix1[dbcur], number.c_str())));
    return earlier && !(fixget<u16>(earlier, cd::status) & cd::f_void);
}

bool Payments::write_check(DMA to, char step, const std::function<void(Desk&)>& fill)
{
    if (is_made(to, step)) return true;
    Desk desk("CD");
    desk.agree_to("uses different checks");
    desk.enter(check::p_PAYEE, 1, id_of(dbcur, to).c_str());
    desk.enter(check::p_BANK, 1, account(company::l_receipts_cash).c_str());
    fill(desk);
    desk.put(check::p_MEMO, 1, name_of(dbcur, customer_).c_str());
    const std::string number = desk.text(check::p_NUMBER);
    desk.why();
    if (file_asking(desk, "Check for " + name_of(dbcur, to),
                    [&] { return mark(dbcur, run(), std::to_string(to) + step, number); }))
        return checks_.push_back(number), true;
    krt_tell_user(("The check for " + name_of(dbcur, to) + " is not filed.\r" + desk.why()).c_str());
    return false;
}

void Payments::add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const
{
    desk.enter(check::p_DESCRIPTION, line, words.c_str());
    desk.enter(check::p_AMOUNT, line, std::to_string(amount).c_str());
    desk.enter(check::p_ACCOUNT, line, account.c_str());
}

std::string commission_words(i64 rate)
{
    return "DV Rivuvu commission at " + trimmed(document::listed_amount(rate, "##^##%"));
}

void Payments::pay_nursery(const Payee& one)
{
    i64 sum = 0;
    for (const CheckLine& line : one.lines) sum += line.amount;
    const i64 commission = document::share(sum, rate_, whole_rate);
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        for (const CheckLine& line : one.lines) {
            ++at;
            if (!line.bill.empty()) desk.enter(check::p_INVOICE, at, line.bill.c_str());
            desk.enter(check::p_AMOUNT, at, std::to_string(line.amount).c_str());
            if (line.short_by) desk.enter(check::p_PERCENT, at, std::to_string(line.short_by).c_str());
            if (line.credit) desk.enter(check::p_DISCOUNT, at, std::to_string(line.credit).c_str());
            if (desk.text(check::p_ACCOUNT, at).empty())
                desk.enter(check::p_ACCOUNT, at,
                           at > 1 ? desk.text(check::p_ACCOUNT, at - 1u).c_str() : account(company::l_payable).c_str());
            desk.enter(check::p_DESCRIPTION, at, line.words.c_str());
        }
        if (commission) add_line(desk, at + 1u, commission_words(rate_), -commission, account(company::l_income));
    };
    if (write_check(one.name, 'N', fill)) commission_ += commission;
}

// What goes to others has left the firm; what goes to itself is cash as before.
void Payments::pay_others(const Payee& one, const char* heading, u16 company_line)
{
    const DMA services = account_of_services(dbcur, one.name, company_line);
    const std::string booked_to =
        one.name == own_name(dbcur) ? account(company::l_cash) : text_in(Record(rcred(dbcur, services)), 1);
    write_check(one.name, *heading, [&](Desk& desk) {
        desk.enter(check::p_DESCRIPTION, 1, heading);
        u16 at = 1;
        for (const CheckLine& line : one.lines) add_line(desk, ++at, line.words, line.amount, booked_to);
    });
}

void Payments::pay_own(const std::string& words, i64 amount, char step)
{
    const DMA own = own_name(dbcur);
    if (own && amount)
        write_check(own, step, [&](Desk& desk) { add_line(desk, 1, words, amount, account(company::l_cash)); });
}

void Payments::work()
{
    if (!read_receipt()) return;
    balance();
    if (!is_agreed()) return;
    const Turn turn;
    for (const Payee& one : nurseries_) pay_nursery(one);
    pay_own(commission_words(rate_), commission_, 'C');
    pay_own("DV Rivuvu extra from broker sale", extra_, 'E');
    broker_.name = name_with_id(dbcur, setting("BROKER ID").c_str());
    if (broker_.name && brokers_) pay_others(broker_, "Broker Commission", company::l_expense);
    for (const Payee& one : carriers_) pay_others(one, "Freight Charges", company::l_freight);
    std::string made;
    for (const std::string& number : checks_) made += (made.empty() ? "" : ", ") + number;
    krt_tell_user(
        (made.empty() ? "No checks are due for receipt " + receipt_ : "Checks for receipt " + receipt_ + ": " + made)
            .c_str());
}

}  // namespace

// On the screen of receipts, for the one that was filed or is shown.
void pay_on_receipt()
{
    const std::string number = filed_number();
    if (number.empty()) return;
    if (auto once = UnderWay::by_key("PAY" + number)) begin(std::make_unique<Payments>(number, std::move(once)));
}

}  // namespace partners
