// The checks for those to whom something is due.
#include <sstream>
#include "../../trade/delivered.h"
#include "../../trade/sales_orders.h"
#include "../../trade/vendors.h"
#include "accounting.h"
#include "entries.h"
#include "freight.h"
#include "partners.h"
#include "payments.h"
#include "plain_text.h"
#include "rec/cd.h"
#include "rec/company.h"
#include "rec/cr.h"
#include "rec/item_si.h"
#include "rec/item_so.h"
#include "rec/one.h"
#include "rec/tj.h"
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

constexpr char commission_at[] = "DV Rivuvu commission at ", credit_taken[] = "Credit taken on ";

std::string commission_words(i64 rate) { return commission_at + trimmed(document::listed_amount(rate, "##^##%")); }

}  // namespace

static std::vector<std::string> checks_marked(u16 dbcur, const std::string& by, DMA to, char step)
{
    std::vector<std::string> checks;
    std::istringstream numbers(marked(dbcur, by, std::to_string(to) + step));
    for (std::string number; std::getline(numbers, number, '|');)
        if (!number.empty()) checks.push_back(number);
    return checks;
}

std::string words_of_sale(const std::string& order, const std::string& invoice)
{
    return order + (invoice.empty() ? "" : " invoice " + invoice) + ", PO: ";
}

std::string check_for_freight(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& invoice)
{
    const std::string sale = trade::sale_behind(purchase_order);
    for (const std::string& number : checks_marked(dbcur, "FOR" + sale, trucker, 'F')) {
        const Record check(rcred(dbcur, find_text(dbcur, gbl->cdix1[dbcur], number.c_str())));
        if (!check || fixget<u16>(check, cd::status) & cd::f_void) continue;
        for (u16 line = 1; line <= fdlin(check, cd::description); ++line)
            if (invoice.empty() || text_in(check, cd::description, line).starts_with(words_of_sale(sale, invoice)))
                return number;
    }
    return {};
}

std::string Payments::account(u16 line) const
{
    const DMA at = rlget(Record(rcone(dbcur, one::company)), company::accounts, line);
    return text_in(Record(rcred(dbcur, at)), 1);
}

// For him by this receipt, or for an order, whatever has become of them.
std::vector<std::string> Payments::made(const std::string& by, DMA to, char step) const
{
    return checks_marked(dbcur, by, to, step);
}

std::vector<std::string> Payments::made_for_nursery(const std::string& receipt, DMA nursery) const
{
    std::vector<std::string> checks = made("PAY" + receipt, nursery, 'N');
    for (const std::string& later : made("PAY" + receipt, nursery, 'O')) checks.push_back(later);
    return checks;
}

static void each_line(u16 dbcur, const std::vector<std::string>& checks,
                      const std::function<void(const std::string& words, i64 amount)>& take)
{
    for (const std::string& number : checks) {
        const Record check(rcred(dbcur, find_text(dbcur, gbl->cdix1[dbcur], number.c_str())));
        if (!check || fixget<u16>(check, cd::status) & cd::f_void) continue;
        const Record entry(rcred(dbcur, rlget(check, cd::journal, 1)));
        for (u16 line = 1; line <= fdlin(check, cd::description); ++line) {
            const u16 at = u16(number_in(check, cd::line, line));
            take(text_in(check, cd::description, line), at ? number_in(entry, tj::amount, at) : 0);
        }
    }
}

// What stands on them under these words; nothing where no such line does.
std::optional<i64> Payments::had(const std::vector<std::string>& checks, const std::string& words) const
{
    std::optional<i64> sum;
    each_line(dbcur, checks, [&](const std::string& said, i64 amount) {
        if (said == words) sum = sum.value_or(0) + amount;
    });
    return sum;
}

// From each nursery, besides its own credits: the memo may be corrected later, and the checks tell only of the order.
std::map<DMA, i64> Payments::taken_off_for(const std::string& memo) const
{
    std::map<DMA, i64> sums;
    std::istringstream checks(marked(dbcur, "FOR" + memo, "N"));
    DMA nursery = 0;
    i64 amount = 0;
    for (std::string check; checks >> nursery >> amount && std::getline(checks >> std::ws, check, '|');) {
        bool stands = false;
        each_line(dbcur, {check}, [&](const std::string& words, i64) { stands |= words.starts_with(credit_taken); });
        if (stands) sums[nursery] += amount;
    }
    return sums;
}

// By the customer: one of his receipts may be typed anew.
bool Payments::note_receipt() const
{
    const std::vector<std::string> known = made("LEFT", customer_, 'E');
    const std::string key = std::to_string(customer_) + 'E';
    return std::ranges::find(known, receipt_) != known.end() ||
           mark(dbcur, "LEFT", key, marked(dbcur, "LEFT", key) + '|' + receipt_);
}

bool Payments::write_check(DMA to, char step, const std::function<bool(Desk&)>& fill,
                           std::span<const CheckLine> for_orders)
{
    if (trade::is_on_hold(dbcur, to)) {  // at a desk that nobody sees, nobody would be asked
        without_check_ += "\r" + name_of(dbcur, to) + " gets no check: there is a hold on all its activity.";
        return false;
    }
    Desk desk("CD");
    desk.agree_to("uses different checks");
    desk.enter(check::p_PAYEE, 1, id_of(dbcur, to).c_str());
    desk.enter(check::p_BANK, 1, account(company::l_receipts_cash).c_str());
    const bool is_filled = fill(desk);
    desk.put(check::p_MEMO, 1, name_of(dbcur, customer_).c_str());
    const std::string number = desk.text(check::p_NUMBER);
    if (is_filled) desk.why();
    const std::string key = std::to_string(to) + step;
    const auto mark_all = [&] {
        std::set<std::pair<std::string, std::string>> known = {{run(), key}};
        for (const CheckLine& line : for_orders) {
            if (!line.order.empty()) known.emplace("FOR" + line.order, key);
            if (!line.receipt.empty()) known.emplace("PAY" + line.receipt, std::to_string(to) + 'O');
        }
        if (step == 'N') known.emplace(run(), std::to_string(own_.name) + 'C');
        const auto add_to = [&](const auto& by) {
            return mark(dbcur, by.first, by.second, marked(dbcur, by.first, by.second) + '|' + number);
        };
        const auto add_taken_off = [&](const CheckLine& line) {
            const std::string memo = "FOR" + line.order;
            const i64 amount = line.bill.empty() ? line.credit - line.amount : 0;
            return step != 'N' || line.order.empty() ||
                   mark(dbcur, memo, "N",
                        marked(dbcur, memo, "N") + std::to_string(to) + ' ' + std::to_string(amount) + ' ' + number +
                            '|');
        };
        return note_receipt() && std::ranges::all_of(known, add_to) && std::ranges::all_of(for_orders, add_taken_off);
    };
    if (is_filled && file_asking(desk, "Check for " + name_of(dbcur, to), mark_all))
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

// By this receipt, and not on a check yet.
std::vector<CheckLine> Payments::due_to(DMA nursery) const
{
    std::vector<CheckLine> due;
    const auto one = std::ranges::find(nurseries_, nursery, &Payee::name);
    if (one == nurseries_.end()) return due;
    for (const CheckLine& line : one->lines) {
        due.push_back(line);
        due.back().rate = rate_;
    }
    return due;
}

// By earlier receipts, whose credits were more than its goods came to: one by one no receipt might ever cover them.
void Payments::add_owed(std::vector<CheckLine>& lines, DMA nursery) const
{
    std::set<std::string> receipts;
    for (const std::string& earlier : made("OWED", nursery, 'N')) receipts.insert(earlier);
    std::vector<std::string> by = void_before();
    by.push_back(receipt_);
    for (const std::string& one : by)  // their checks are void now
        for (const std::string& earlier : made("PAY" + one, nursery, 'W')) receipts.insert(earlier);
    receipts.erase(receipt_);
    for (const std::string& earlier : receipts) {
        Payments before(earlier, nullptr);
        before.dbcur = dbcur;
        if (!before.find_receipt()) continue;
        before.read_receipt();
        for (CheckLine& line : before.due_to(nursery)) {
            const auto is_same = [&](const CheckLine& one) {
                return one.receipt != earlier && one.bill == line.bill && one.order == line.order;
            };
            if (std::ranges::any_of(lines, is_same)) continue;
            line.receipt = earlier;
            lines.push_back(line);
        }
    }
}

void Payments::pay_nursery(DMA nursery)
{
    std::vector<CheckLine> lines = due_to(nursery);
    if (lines.empty()) return;
    const auto is_owed = [](const CheckLine& line) { return line.is_bill() && line.amount >= 0; };
    const bool has_bill = std::ranges::any_of(lines, is_owed);
    add_owed(lines, nursery);
    std::vector<CheckLine> refunded = has_bill ? refunded_for(nursery) : std::vector<CheckLine>();
    std::erase_if(refunded, [&lines](const CheckLine& own) {  // its customer takes it off here all the same
        return std::ranges::any_of(lines, [&own](const CheckLine& line) { return line.bill == own.bill; });
    });
    lines.insert(lines.end(), refunded.begin(), refunded.end());
    std::map<i64, i64> commissions;  // by their rate
    i64 left = 0;
    for (const CheckLine& line : lines) {
        const i64 amount = line.amount - line.given_back;
        if (line.is_bill() || line.bill.empty()) commissions[line.rate] += amount;
        left += amount - line.credit - document::share(line.amount, line.short_by, whole);
    }
    for (auto& [rate, sum] : commissions) left -= sum = document::share(sum, rate, whole_rate);
    if (left < 0 && !std::ranges::all_of(lines, is_owed)) return owe(nursery, !has_bill);
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        if (!left) desk.agree_to("less than or equal to zero");  // its bill and what it gave back settle each other
        for (const CheckLine& line : lines) {
            ++at;
            if (!line.bill.empty()) desk.enter(check::p_INVOICE, at, line.bill.c_str());
            if (!line.bill.empty() && !desk.link(check::p_INVOICE, at)) return false;  // it would stay open
            desk.enter(check::p_AMOUNT, at, std::to_string(line.amount).c_str());
            if (line.short_by) desk.enter(check::p_PERCENT, at, std::to_string(line.short_by).c_str());
            if (line.credit || !line.short_by)  // no other one, whatever terms it grants: the customer has paid for all
                desk.enter(check::p_DISCOUNT, at, std::to_string(line.credit).c_str());
            if (line.bill.empty() && line.amount)  // as where it is a discount; nothing has left the stock
                desk.enter(check::p_ACCOUNT, at, account(company::l_purchase_discount).c_str());
            if (desk.text(check::p_ACCOUNT, at).empty())
                desk.enter(check::p_ACCOUNT, at,
                           at > 1 ? desk.text(check::p_ACCOUNT, at - 1u).c_str() : account(company::l_payable).c_str());
            desk.enter(check::p_DESCRIPTION, at, line.words.c_str());
            while (desk.link(check::p_INVOICE, at + 1u)) ++at;  // credits that its bill has brought along
        }
        for (const auto& [rate, commission] : commissions)
            if (commission) add_line(desk, ++at, commission_words(rate), -commission, account(company::l_income));
        return true;
    };
    const std::string to = std::to_string(nursery), owed = marked(dbcur, "OWED", to + 'N');
    if (!write_check(nursery, 'N', fill, lines)) return;
    keep_refunded(refunded);
    if (!owed.empty() && mark(dbcur, run(), to + 'W', marked(dbcur, run(), to + 'W') + owed))
        mark(dbcur, "OWED", to + 'N', "");
}

// Who has to give back more than he gets is paid nothing.
void Payments::owe(DMA nursery, bool is_all)
{
    const std::vector<std::string> earlier = made("OWED", nursery, 'N');
    const std::string key = std::to_string(nursery) + 'N';
    if (std::ranges::find(earlier, receipt_) == earlier.end())
        mark(dbcur, "OWED", key, marked(dbcur, "OWED", key) + '|' + receipt_);
    without_check_ +=
        "\r" + name_of(dbcur, nursery) + " gets no check: it has more to give back.\rThat goes off its next one.";
    if (!is_all) without_check_ += "\rIts share of receipt " + receipt_ + " comes with that, too.";
}

// What goes to others has left the firm; what goes to itself is cash as before, and cents that rounding leaves stay.
void Payments::pay_others(const Payee& one, const std::string& heading, char step, u16 company_line, i64 more)
{
    std::vector<CheckLine> lines = one.lines;
    lines.insert(lines.begin(), CheckLine{{}, heading, more});
    i64 sum = 0;
    for (CheckLine& line : lines) sum += line.amount -= had(made(run(), one.name, step), line.words).value_or(0);
    if (!one.name || sum < (step == 'E' ? few_cents : 1)) return;
    const std::string booked_to =
        one.name == own_.name ? account(company::l_cash)
                              : text_in(Record(rcred(dbcur, account_of_services(dbcur, one.name, company_line))), 1);
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        for (const CheckLine& line : lines) {
            if (line.amount)
                add_line(desk, ++at, line.words, line.amount, booked_to);
            else if (!at)
                desk.enter(check::p_DESCRIPTION, ++at, line.words.c_str());
        }
        return true;
    };
    write_check(one.name, step, fill, lines);
}

// A customer's check has bounced, and his nursery's is void: what that had kept for us we have taken already, and it counts
// for the check that is made when he pays again.
void Payments::take_over_commission()
{
    for (const DMA at : same_sales_) {
        const Record receipt(rcredf(dbcur, at, gbl->crfile[dbcur]));
        const std::string earlier = receipt ? text_in(receipt, cr::number) : receipt_;
        i64 taken = 0;
        each_line(dbcur, made("PAY" + earlier, own_.name, 'C'), [&](const std::string& words, i64 amount) {
            if (words.starts_with(commission_at)) taken += amount;
        });
        if (earlier != receipt_ && taken > 0) take_over(earlier, 'C');
    }
}

// What the nurseries' checks have kept for us, and ours have not taken yet: the same words stand on both.
void Payments::pay_commission()
{
    take_over_commission();
    const std::string usual = commission_words(rate_);
    std::set<std::string> others;
    each_line(dbcur, made(run(), own_.name, 'C'), [&](const std::string& words, i64) {
        if (words.starts_with(commission_at) && words != usual) others.insert(words);
    });
    Payee ours{own_.name, {}};
    for (const std::string& words : others) ours.lines.push_back({{}, words});
    pay_others(ours, usual, 'C');
}

// What a nursery had given back was left to us, and its customer has a credit for that now. No check brings it back.
void Payments::tell_what_we_owe()
{
    std::set<std::pair<std::string, std::string>> left;  // with which receipt, and of which order
    for (const Memo& one : memos_) {
        const Record memo(rcred(dbcur, one.record)), credited(rcred(dbcur, rlget(memo, item_si::memos, 1))),
            order(trade::order_of_delivery(dbcur, credited));
        for (u16 n = 1; order && n <= rllin(credited, item_si::payments); ++n)
            if (const Record receipt(rcredf(dbcur, rlget(credited, item_si::payments, n), gbl->crfile[dbcur])); receipt)
                left.emplace(text_in(receipt, cr::number), text_in(order, item_so::number));
    }
    for (const auto& [earlier, order] : left) {
        Payments before(earlier, nullptr);
        before.dbcur = dbcur;
        const std::vector<std::string> checks = made(before.run(), own_.name, 'E');
        if (earlier == receipt_ || checks.empty() || !before.find_receipt()) continue;
        before.read_receipt();
        i64 sum = 0;
        for (const CheckLine& line : before.own_.lines)
            if (line.order == order) sum += had(checks, line.words).value_or(0) - line.amount;
        if (sum >= few_cents)
            without_check_ += "\r" + trimmed(document::listed_amount(sum, "###,###^##")) + " of order " + order +
                              " had been left to us, and are its customer's now:\rput them back into account " +
                              account(company::l_receipts_cash) + ".";
    }
}

void Payments::work()
{
    if (!find_receipt()) return;
    take_over_from_void();
    read_receipt();
    balance();
    if (!is_agreed()) return;
    const Turn turn;
    for (const Payee& one : nurseries_) pay_nursery(one.name);
    pay_commission();
    pay_others(own_, "DV Rivuvu extra from broker sale", 'E', 0, others_);
    pay_others(broker_, "Broker Commission", 'B', company::l_expense);
    for (const Payee& one : carriers_) pay_others(one, "Freight Charges", 'F', company::l_freight);
    if (!checks_.empty()) tell_what_we_owe();
    std::string made;
    for (const std::string& number : checks_) made += (made.empty() ? "" : ", ") + number;
    made = made.empty() ? "No checks are due for receipt " + receipt_ : "Checks for receipt " + receipt_ + ": " + made;
    krt_tell_user((made + without_check_ + as_agreed_then_).c_str());
}

// On the screen of receipts, for the one that was filed or is shown.
void pay_on_receipt()
{
    const std::string number = number_as_shown();
    if (number.empty()) return;
    if (auto once = UnderWay::by_key("PAY" + number)) begin(std::make_unique<Payments>(number, std::move(once)));
}

}  // namespace partners
