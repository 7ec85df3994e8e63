// The checks for those to whom something is due.
#include "payments.h"
#include "../../trade/delivered.h"
#include "../../trade/sales_orders.h"
#include "../../trade/vendors.h"
#include "accounting.h"
#include "entries.h"
#include "freight.h"
#include "paid.h"
#include "partners.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/item_pi.h"
#include "rec/one.h"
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

namespace prompt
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

constexpr char commission_at[] = "DV Rivuvu commission at ", extra[] = "DV Rivuvu extra from broker sale";

std::string commission_words(i64 rate) { return commission_at + trimmed(document::listed_amount(rate, "##^##%")); }

std::string capital(std::string words)
{
    words[0] = char(std::toupper(uchar(words[0])));
    return words;
}

class Payments : public Run
{
public:
    Payments(std::string receipt, std::unique_ptr<UnderWay> once) : receipt_(std::move(receipt)), once_(std::move(once))
    {
    }
    void work() override;

private:
    std::string account(u16 line) const;
    i64 rate_for(DMA customer) const;
    i64 unassigned_on(const Paid& in) const;
    i64 unassigned_due();
    bool read_receipt();
    void settle_all(const std::set<DMA>& paid);
    Due with_rate(Due due, const Settled& of) const;
    void take(const Settled& one);
    void add_debts_of(DMA nursery);
    std::set<DMA> open_credits(DMA nursery) const;
    bool is_agreed() const;
    i64 bear_ourselves(CheckLine& of, i64 amount);
    void pay_nursery(DMA nursery);
    void pay_commission();
    void pay_others(DMA to, char step, const std::string& heading, u16 company_line = 0, i64 more = 0);
    bool add_bill(Desk& desk, u16& at, const CheckLine& line) const;
    void add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const;
    bool write_check(DMA to, char step, const std::function<bool(Desk&)>& fill, std::span<const CheckLine> lines);
    std::vector<CheckLine> lines_for(DMA to, char step) const;
    std::string of_customer() const { return "PAID" + std::to_string(customer_); }

    const std::string receipt_;
    const std::unique_ptr<UnderWay> once_;
    std::vector<std::string> errors_, checks_;
    std::string notes_;
    std::vector<Due> due_;
    DMA customer_ = 0;
    i64 left_ = 0, unassigned_ = 0;  // unassigned: what of the receipt is for no order and no invoice
};

std::string Payments::account(u16 line) const
{
    const DMA at = rlget(Record(rcone(dbcur, one::company)), company::accounts, line);
    return text_in(Record(rcred(dbcur, at)), 1);
}

i64 Payments::rate_for(DMA customer) const
{
    const std::string own = setting((id_of(dbcur, customer) + "commission").c_str()),
                      usual = setting("defaultcommission");
    constexpr i64 five_percent = 500;
    return !own.empty() ? s8btd(own.c_str()) : !usual.empty() ? s8btd(usual.c_str()) : five_percent;
}

// ---- What is due

// For no order and no invoice. What is on his account is his until he has bought something for it.
i64 Payments::unassigned_on(const Paid& in) const
{
    i64 sum = 0;
    for (u16 line = 1; in && line <= in.lines(); ++line) {
        const Record owed(rcred(dbcur, in.account(cr::line, line)));
        if (Record(rcredf(dbcur, in.document(line), gbl->sifile[dbcur]))) continue;
        if (in.document(line) || !owed || !(fixget<u32>(owed, gl::type) & gl::f_receivable))
            sum -= in.amount(cr::line, line) + in.amount(cr::disc_line, line);
    }
    return sum;
}

bool Payments::read_receipt()
{
    const Paid in = receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], receipt_.c_str()));
    if (!in) return false;
    customer_ = rlget(in.entry, tj::name, 1);
    std::set<DMA> paid;
    for (u16 line = 1; line <= in.lines(); ++line) {
        const trade::Invoice invoice = trade::read_invoice(dbcur, in.document(line));
        if (!invoice || invoice.purchase) continue;
        const bool has_bounced =
            in.amount(cr::line, line) > 0 && !invoice.is_memo() && !(invoice.flags() & doc::f_paid);
        const DMA credited = invoice.is_memo() ? rlget(invoice.record, invoice.memos(), 1) : 0;
        if (!has_bounced) paid.insert(credited ? credited : invoice.address());
    }
    unassigned_ = unassigned_on(in);
    settle_all(paid);
    return true;
}

Due Payments::with_rate(Due due, const Settled& of) const
{
    due.line.rate = rate_for(of.customer);
    return due;
}

void Payments::take(const Settled& one)
{
    for (const Due& due : one.due) due_.push_back(with_rate(due, one));
    if (one.to_put_back)
        notes_ += "\r" + trimmed(document::listed_amount(one.to_put_back, "###,###^##")) + " of " + one.words +
                  " had been left to us, and are its customer's now:\rput them back into account " +
                  account(company::l_receipts_cash) + ".";
    errors_.insert(errors_.end(), one.errors.begin(), one.errors.end());
    left_ += one.left;
}

// A sale that is paid in part holds up nobody else's money, and takes none of it. Is there nothing else to pay, the user is
// asked whether its nurseries get theirs at once.
void Payments::settle_all(const std::set<DMA>& paid)
{
    std::vector<Settled> waiting;
    for (const Sale& one : sales_with(dbcur, paid)) {
        Settled all = settle(dbcur, one);
        const Sale ready = paid_of(dbcur, one);
        if (all.left <= -few_cents && ready.size() < one.size()) {
            waiting.push_back(std::move(all));
            if (!ready.empty()) take(settle(dbcur, ready));
        } else
            take(all);
    }
    if (due_.empty() && unassigned_ <= 0)
        for (const Settled& one : std::exchange(waiting, {})) take(one);
    for (const Settled& one : waiting)
        notes_ += "\r" + capital(one.words) + " is paid in part: its nurseries get theirs with the rest.";
    left_ += unassigned_;
    std::set<DMA> nurseries;
    for (const Due& one : due_)
        if (one.step == 'N') nurseries.insert(one.to);
    for (const DMA nursery : nurseries) add_debts_of(nursery);
    if (left_ > -few_cents) return;
    const std::string sum = trimmed(document::listed_amount(-left_, "###,###^##"));
    errors_.push_back("ERROR: The total of cash disbursement checks differs\rfrom the cash receipt amount by $" + sum);
}

// A nursery that gets a check settles with it what it still has to give back, and its credits for bills that are paid.
void Payments::add_debts_of(DMA nursery)
{
    std::set<DMA> invoices = open_credits(nursery);
    for (const std::string& number : remembered(dbcur, "OWED", key_of(nursery, 'N')))
        invoices.insert(find_text(dbcur, gbl->siix1[dbcur], number.c_str()));
    invoices.erase(0);
    for (const Sale& sale : sales_with(dbcur, invoices)) {
        const Sale paid = paid_of(dbcur, sale);
        const Settled older = paid.empty() ? Settled() : settle(dbcur, paid);
        for (const Due& one : older.due) {
            const auto is_same = [&](const Due& known) {
                return known.to == one.to && known.step == one.step && known.line.bill == one.line.bill &&
                       known.line.invoice == one.line.invoice;
            };
            if ((one.to == nursery || one.step == 'E') && std::ranges::none_of(due_, is_same))
                due_.push_back(with_rate(one, older));
        }
    }
}

std::set<DMA> Payments::open_credits(DMA nursery) const
{
    std::set<DMA> invoices;
    const u16 bought = TJ_PURCHASE;
    for (Walk entries(dbcur, gbl->tjix3[dbcur], bought, nursery); const DMA at : entries) {
        if (entries.column<u16>(3) & (TJ_PAID | TJ_SECOND)) continue;
        const trade::Invoice own = trade::read_posted(dbcur, Record(rcred(dbcur, at)));
        if (!own || !own.is_memo()) continue;
        const trade::Invoice bill = trade::read_invoice(dbcur, rlget(own.record, own.memos(), 1));
        if (!bill || !(bill.flags() & doc::f_paid)) continue;  // else it comes with that
        const Record order(rcred(dbcur, rlget(bill.record, item_pi::order, 1)));
        for (const auto& [number, one] :
             trade::deliveries(dbcur, Record(rcred(dbcur, trade::sale_behind(dbcur, order)))))
            for (const trade::Billed& by : one.billed)
                if (std::ranges::count(by.bills, bill.address()) && !one.invoices.empty())
                    invoices.insert(one.invoices.front());
    }
    return invoices;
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

bool Payments::write_check(DMA to, char step, const std::function<bool(Desk&)>& fill, std::span<const CheckLine> lines)
{
    if (trade::is_on_hold(dbcur, to)) {  // at a desk that nobody sees, nobody would be asked
        notes_ += "\r" + name_of(dbcur, to) + " gets no check: there is a hold on all its activity.";
        return false;
    }
    Desk desk("CD");
    desk.agree_to("uses different checks");
    desk.enter(prompt::p_PAYEE, 1, id_of(dbcur, to).c_str());
    desk.enter(prompt::p_BANK, 1, account(company::l_receipts_cash).c_str());
    const bool is_filled = fill(desk);
    desk.put(prompt::p_MEMO, 1, name_of(dbcur, customer_).c_str());
    const std::string number = desk.text(prompt::p_NUMBER);
    if (is_filled) desk.why();
    const auto mark_all = [&] {
        const bool has_commission = step == 'N' || step == 'C';
        const auto add = [&](const CheckLine& line) {
            if (step != 'N') return line.sale.empty() || remember(dbcur, "FOR" + line.sale, key_of(to, step), number);
            const i64 borne = line.bill.empty() ? line.credit - line.amount : 0;
            return !borne ||
                   remember(dbcur, "CREDIT" + line.sale, key_of(to, step), std::to_string(borne) + ' ' + number);
        };
        return remember(dbcur, of_customer(), has_commission ? "C" : "E", number) && std::ranges::all_of(lines, add);
    };
    if (is_filled && file_asking(desk, "Check for " + name_of(dbcur, to), mark_all))
        return checks_.push_back(number), true;
    krt_tell_user(("The check for " + name_of(dbcur, to) + " is not filed.\r" + desk.why()).c_str());
    return false;
}

void Payments::add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const
{
    desk.enter(prompt::p_DESCRIPTION, line, words.c_str());
    desk.enter(prompt::p_AMOUNT, line, std::to_string(amount).c_str());
    desk.enter(prompt::p_ACCOUNT, line, account.c_str());
}

std::vector<CheckLine> Payments::lines_for(DMA to, char step) const
{
    std::vector<CheckLine> lines;
    for (const Due& one : due_)
        if (one.to == to && one.step == step) lines.push_back(one.line);
    return lines;
}

// Flowers that all came back have cost their freight nevertheless: that is ours, where the nursery's check would be below zero.
i64 Payments::bear_ourselves(CheckLine& of, i64 amount)
{
    of.credit -= amount;
    for (Due& one : due_)
        if (one.step == 'E' && one.line.invoice == of.invoice) one.line.amount -= amount;
    return amount;
}

// False: its bill isn't there any more, and would stay open.
bool Payments::add_bill(Desk& desk, u16& at, const CheckLine& line) const
{
    const auto enter = [&](u16 prompt, const std::string& value) { desk.enter(prompt, at, value.c_str()); };
    ++at;
    if (!line.bill.empty()) enter(prompt::p_INVOICE, line.bill);
    if (!line.bill.empty() && !desk.link(prompt::p_INVOICE, at)) return false;
    enter(prompt::p_AMOUNT, std::to_string(line.amount));
    if (line.short_by) enter(prompt::p_PERCENT, std::to_string(line.short_by));
    if (line.credit || !line.short_by)  // no other one, whatever terms it grants: the customer has paid for all
        enter(prompt::p_DISCOUNT, std::to_string(line.credit));
    if (line.bill.empty() && line.amount)  // as where it is a discount; nothing has left the stock
        enter(prompt::p_ACCOUNT, account(company::l_purchase_discount));
    if (desk.text(prompt::p_ACCOUNT, at).empty())
        enter(prompt::p_ACCOUNT, at > 1 ? desk.text(prompt::p_ACCOUNT, at - 1u) : account(company::l_payable));
    enter(prompt::p_DESCRIPTION, line.words);
    while (desk.link(prompt::p_INVOICE, at + 1u)) ++at;  // credits that its bill has brought along
    return true;
}

void Payments::pay_nursery(DMA nursery)
{
    std::vector<CheckLine> lines = lines_for(nursery, 'N');
    std::map<i64, i64> commissions;  // by their rate
    i64 left = 0;
    for (const CheckLine& line : lines) {
        const i64 amount = line.amount - line.given_back;
        if (line.is_bill() || line.bill.empty()) commissions[line.rate] += amount;
        left += amount - line.credit - document::share(line.amount, line.short_by, whole);
    }
    for (auto& [rate, sum] : commissions) left -= sum = document::share(sum, rate, whole_rate);
    if (std::ranges::all_of(lines, [](const CheckLine& line) { return line.is_bill() && line.amount > 0; }))
        for (CheckLine& line : lines) left += bear_ourselves(line, std::clamp<i64>(-left, 0, line.credit));
    if (left < 0) {
        for (const CheckLine& line : lines) remember(dbcur, "OWED", key_of(nursery, 'N'), line.invoice);
        notes_ +=
            "\r" + name_of(dbcur, nursery) + " gets no check: it has more to give back.\rThat goes off its next one.";
        return;
    }
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        if (!left) desk.agree_to("less than or equal to zero");  // its bill and what it gave back settle each other
        if (!std::ranges::all_of(lines, [&](const CheckLine& line) { return add_bill(desk, at, line); })) return false;
        for (const auto& [rate, commission] : commissions)
            if (commission) add_line(desk, ++at, commission_words(rate), -commission, account(company::l_income));
        return true;
    };
    write_check(nursery, 'N', fill, lines);
}

// Our commission is kept on the nurseries' checks for this customer, and taken by our own: the same words stand on both.
void Payments::pay_commission()
{
    std::map<std::string, i64> kept;
    each_line(dbcur, remembered(dbcur, of_customer(), "C"), [&](const std::string& words, i64 amount) {
        if (words.starts_with(commission_at)) kept[words] -= amount;
    });
    for (const auto& [words, amount] : kept)
        if (amount) due_.push_back({own_name(dbcur), 'C', {{}, words, amount}});
    pay_others(own_name(dbcur), 'C', "");
}

// A check to the firm itself is cash as before. It gets none for the few cents that rounding leaves.
void Payments::pay_others(DMA to, char step, const std::string& heading, u16 company_line, i64 more)
{
    std::vector<CheckLine> lines = lines_for(to, step);
    if (!heading.empty()) lines.insert(lines.begin(), CheckLine{{}, heading, more});
    i64 sum = 0;
    for (const CheckLine& line : lines) sum += line.amount;
    if (!to || sum < (step == 'E' ? few_cents : 1)) return;
    const std::string booked_to = to == own_name(dbcur)
                                      ? account(company::l_cash)
                                      : text_in(Record(rcred(dbcur, account_of_services(dbcur, to, company_line))), 1);
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        for (const CheckLine& line : lines) {
            if (line.amount)
                add_line(desk, ++at, line.words, line.amount, booked_to);
            else if (!at)
                desk.enter(prompt::p_DESCRIPTION, ++at, line.words.c_str());
        }
        return true;
    };
    write_check(to, step, fill, lines);
}

// Once, also when its receipt is void and typed anew.
i64 Payments::unassigned_due()
{
    if (unassigned_) remember(dbcur, of_customer(), "R", receipt_);
    i64 sum = -had(dbcur, remembered(dbcur, of_customer(), "E"), extra);
    for (const std::string& number : remembered(dbcur, of_customer(), "R"))
        sum += unassigned_on(receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], number.c_str())));
    return sum;
}

void Payments::work()
{
    if (!read_receipt() || !is_agreed()) return;
    const Turn turn;
    std::vector<std::pair<DMA, char>> payees;
    for (const Due& one : due_)
        if (std::ranges::find(payees, std::pair(one.to, one.step)) == payees.end())
            payees.emplace_back(one.to, one.step);
    for (const auto& [to, step] : payees)
        if (step == 'N') pay_nursery(to);
    pay_commission();
    pay_others(own_name(dbcur), 'E', extra, 0, unassigned_due());
    for (const auto& [to, step] : payees)
        if (step == 'B') pay_others(to, step, "Broker Commission", company::l_expense);
    for (const auto& [to, step] : payees)
        if (step == 'F') pay_others(to, step, "Freight Charges", company::l_freight);
    std::string made;
    for (const std::string& number : checks_) made += (made.empty() ? "" : ", ") + number;
    made = made.empty() ? "No checks are due for receipt " + receipt_ : "Checks for receipt " + receipt_ + ": " + made;
    krt_tell_user((made + notes_).c_str());
}

}  // namespace

// On the screen of receipts, for the one that was filed or is shown.
void pay_on_receipt()
{
    const std::string number = number_as_shown();
    if (number.empty()) return;
    if (auto once = UnderWay::by_key("PAY" + number)) begin(std::make_unique<Payments>(number, std::move(once)));
}

}  // namespace partners
