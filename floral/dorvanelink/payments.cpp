// The checks for those to whom something is due.
#include "payments.h"
#include "../../trade/delivered.h"
#include "../../trade/freight.h"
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
    i64 unassigned_on(const Paid& in) const;
    i64 unassigned_due();
    bool read_receipt();
    void settle_all(const std::set<DMA>& paid);
    void take(const Settled& one);
    void add_debts();
    std::set<DMA> open_credits(DMA nursery) const;
    bool is_agreed() const;
    void pay_nursery(DMA nursery);
    void pay_commission();
    void pay_others(DMA to, char step, const std::string& heading, u16 company_line = 0, i64 more = 0);
    bool add_bill(Desk& desk, u16& at, const CheckLine& line) const;
    void add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const;
    bool remember_check(const std::string& number, DMA to, char step, std::span<const CheckLine> lines) const;
    void write_check(DMA to, char step, std::span<const CheckLine> lines, const std::function<bool(Desk&)>& fill);
    std::vector<DMA> payees(char step) const;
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

void Payments::take(const Settled& one)
{
    due_.insert(due_.end(), one.due.begin(), one.due.end());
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
        const Settled all = settle(dbcur, one);
        const Sale ready = paid_of(dbcur, one);
        const bool is_paid = ready.size() == one.size() || all.left > -few_cents;
        if (is_paid || !ready.empty()) take(is_paid ? all : settle(dbcur, ready));
        if (!is_paid) waiting.push_back(all);
    }
    const bool is_asked = due_.empty() && unassigned_ <= 0;
    for (const Settled& one : waiting)
        if (is_asked)
            take(one);
        else
            notes_ += "\r" + capital(one.words) + " is paid in part: its nurseries get theirs with the rest.";
    left_ += unassigned_;
    add_debts();
    if (left_ > -few_cents) return;
    const std::string sum = trimmed(document::listed_amount(-left_, "###,###^##"));
    errors_.push_back("The total of cash disbursement checks differs\rfrom the cash receipt amount by $" + sum);
}

// Nurseries that get a check settle with it what they still have to give back, and their credits for bills that are paid.
void Payments::add_debts()
{
    const std::vector<DMA> nurseries = payees('N');
    std::set<DMA> invoices;
    std::set<std::string> known;
    for (const Due& one : due_) known.insert(one.line.invoice);
    for (const DMA nursery : nurseries) {
        invoices.merge(open_credits(nursery));
        for (const std::string& number : remembered(dbcur, "OWED", key_of(nursery, 'N')))
            invoices.insert(find_text(dbcur, gbl->siix1[dbcur], number.c_str()));
    }
    invoices.erase(0);
    for (const Sale& sale : sales_with(dbcur, invoices)) {
        const Sale paid = paid_of(dbcur, sale);
        const Settled older = paid.empty() ? Settled() : settle(dbcur, paid);
        for (const Due& one : older.due)
            if (!known.contains(one.line.invoice) && (std::ranges::count(nurseries, one.to) || one.step == 'E'))
                due_.push_back(one);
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
        trade::Deliveries all = trade::deliveries(dbcur, Record(rcred(dbcur, trade::sale_behind(dbcur, order))));
        const std::vector<DMA>& sold = all[trade::delivery_of(dbcur, bill.address())].invoices;
        if (!sold.empty()) invoices.insert(sold.front());
    }
    return invoices;
}

bool Payments::is_agreed() const
{
    if (errors_.empty()) return true;
    in_popup([this] {
        for (const std::string& error : errors_) ::message(MSGF_WARNING, ("ERROR: " + error).c_str());
    });
    return agrees("The reported errors should be corrected first.\rCreate disbursement checks anyway?");
}

// ---- Checks

// So that none of it is paid twice. What a nursery has borne of credits isn't told by its check's own words.
bool Payments::remember_check(const std::string& number, DMA to, char step, std::span<const CheckLine> lines) const
{
    const bool has_commission = step == 'N' || step == 'C';
    if (!remember(dbcur, of_customer(), has_commission ? "C" : "E", number)) return false;
    return std::ranges::all_of(lines, [&](const CheckLine& line) {
        if (line.sale.empty() || line.is_own_credit()) return true;
        if (step != 'N') return remember(dbcur, "FOR" + line.sale, key_of(to, step), number);
        const std::string borne = std::to_string(line.credit - line.amount);
        return remember(dbcur, "CREDIT" + line.sale, key_of(to, step), borne + ' ' + number);
    });
}

void Payments::write_check(DMA to, char step, std::span<const CheckLine> lines, const std::function<bool(Desk&)>& fill)
{
    if (trade::is_on_hold(dbcur, to)) {  // at a desk that nobody sees, nobody would be asked
        notes_ += "\r" + name_of(dbcur, to) + " gets no check: there is a hold on all its activity.";
        return;
    }
    Desk desk("CD");
    desk.agree_to("uses different checks");
    desk.enter(prompt::p_PAYEE, 1, id_of(dbcur, to).c_str());
    desk.enter(prompt::p_BANK, 1, account(company::l_receipts_cash).c_str());
    const bool is_filled = fill(desk);
    desk.put(prompt::p_MEMO, 1, name_of(dbcur, customer_).c_str());
    const std::string number = desk.text(prompt::p_NUMBER);
    if (is_filled) desk.why();
    const auto remember_it = [&] { return remember_check(number, to, step, lines); };
    if (is_filled && file_asking(desk, "Check for " + name_of(dbcur, to), remember_it))
        checks_.push_back(number);
    else
        krt_tell_user(("The check for " + name_of(dbcur, to) + " is not filed.\r" + desk.why()).c_str());
}

void Payments::add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const
{
    desk.enter(prompt::p_DESCRIPTION, line, words.c_str());
    desk.enter(prompt::p_AMOUNT, line, std::to_string(amount).c_str());
    desk.enter(prompt::p_ACCOUNT, line, account.c_str());
}

std::vector<DMA> Payments::payees(char step) const
{
    std::vector<DMA> all;
    for (const Due& one : due_)
        if (one.step == step && !std::ranges::count(all, one.to)) all.push_back(one.to);
    return all;
}

std::vector<CheckLine> Payments::lines_for(DMA to, char step) const
{
    std::vector<CheckLine> lines;
    for (const Due& one : due_)
        if (one.to == to && one.step == step) lines.push_back(one.line);
    return lines;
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
    const std::vector<CheckLine> lines = lines_for(nursery, 'N');
    std::map<i64, i64> commissions;  // by their rate
    i64 left = 0;
    for (const CheckLine& line : lines) {
        const i64 amount = line.amount - line.given_back;
        if (!line.is_own_credit()) commissions[line.rate] += amount;
        left += amount - line.credit - document::share(line.amount, line.short_by, whole);
    }
    for (auto& [rate, sum] : commissions) left -= sum = document::share(sum, rate, whole_rate);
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
    write_check(nursery, 'N', lines, fill);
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
    write_check(to, step, lines, fill);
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
    for (const DMA nursery : payees('N')) pay_nursery(nursery);
    pay_commission();
    pay_others(own_name(dbcur), 'E', extra, 0, unassigned_due());
    for (const DMA broker : payees('B')) pay_others(broker, 'B', "Broker Commission", company::l_expense);
    for (const DMA trucker : payees('F')) pay_others(trucker, 'F', "Freight Charges", company::l_freight);
    const std::string made = checks_.empty() ? "No checks are due for receipt " + receipt_
                                             : "Checks for receipt " + receipt_ + ": " + trade::naming(checks_);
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
