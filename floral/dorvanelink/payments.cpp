// A customer has paid: the nurseries whose goods he got are paid in turn, less the broker's commission, and so are those who
// shipped them.
#include <span>
#include "../../trade/freight.h"
#include "../../trade/vendors.h"
#include "accounting.h"
#include "due.h"
#include "entries.h"
#include "freight.h"
#include "partners.h"
#include "plain_text.h"
#include "post.h"
#include "rec/company.h"
#include "run.h"
#include "unseen.h"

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

i64 commission_rate(u16 dbcur, DMA customer)
{
    const std::string own = setting((id_of(dbcur, customer) + "commission").c_str()),
                      usual = setting("defaultcommission");
    constexpr i64 five_percent = 500;
    return !own.empty() ? s8btd(own.c_str()) : !usual.empty() ? s8btd(usual.c_str()) : five_percent;
}

std::string commission_words(i64 rate) { return commission_at + trimmed(document::listed_amount(rate, "##^##%")); }

class Payments : public Run
{
public:
    Payments(std::string receipt, std::unique_ptr<UnderWay> once) : receipt_(std::move(receipt)), once_(std::move(once))
    {
    }
    void work() override;

private:
    bool is_agreed() const;
    void pay_nursery(DMA nursery);
    void pay_commission();
    i64 unassigned_due() const;
    void pay_others(DMA to, char step, const std::string& heading, u16 company_line = 0, i64 more = 0);
    bool add_bill(Desk& desk, u16& at, const CheckLine& line) const;
    void add_line(Desk& desk, u16 line, const std::string& words, i64 amount, const std::string& account) const;
    bool remember_check(const std::string& number, DMA to, char step, std::span<const CheckLine> lines) const;
    void write_check(DMA to, char step, std::span<const CheckLine> lines, const std::function<bool(Desk&)>& fill);
    std::vector<CheckLine> lines_for(DMA to, char step) const;
    std::string account(u16 line) const { return text_of_account(dbcur, line); }
    std::string of_customer() const { return "PAID" + std::to_string(due_.customer); }

    const std::string receipt_;
    const std::unique_ptr<UnderWay> once_;
    AllDue due_;
    std::vector<std::string> checks_;
};

bool Payments::is_agreed() const
{
    if (due_.errors.empty()) return true;
    in_popup([this] {
        for (const std::string& error : due_.errors) ::message(MSGF_WARNING, ("ERROR: " + error).c_str());
    });
    return agrees("The reported errors should be corrected first.\rCreate disbursement checks anyway?");
}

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
        due_.notes.push_back(name_of(dbcur, to) + " gets no check: there is a hold on all its activity.");
        return;
    }
    Desk desk("CD");
    desk.agree_to("uses different checks");
    desk.enter(prompt::p_PAYEE, 1, id_of(dbcur, to).c_str());
    desk.enter(prompt::p_BANK, 1, account(company::l_receipts_cash).c_str());
    const bool is_filled = fill(desk);
    desk.put(prompt::p_MEMO, 1, name_of(dbcur, due_.customer).c_str());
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

std::vector<CheckLine> Payments::lines_for(DMA to, char step) const
{
    std::vector<CheckLine> lines;
    for (const Due& one : due_.lines)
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
    const i64 rate = commission_rate(dbcur, due_.customer);
    i64 sum = 0, left = 0;
    for (const CheckLine& line : lines) {
        const i64 amount = line.amount - line.given_back;
        if (!line.is_own_credit()) sum += amount;
        left += amount - line.credit - document::share(line.amount, line.short_by, whole);
    }
    const i64 commission = document::share(sum, rate, 10'000);
    left -= commission;
    if (left < 0) {
        for (const CheckLine& line : lines) remember(dbcur, "OWED", key_of(nursery, 'N'), line.invoice);
        due_.notes.push_back(name_of(dbcur, nursery) +
                             " gets no check: it has more to give back.\rThat goes off its next one.");
        return;
    }
    const auto fill = [&](Desk& desk) {
        u16 at = 0;
        if (!left) desk.agree_to("less than or equal to zero");  // its bill and what it gave back settle each other
        if (!std::ranges::all_of(lines, [&](const CheckLine& line) { return add_bill(desk, at, line); })) return false;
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
        if (amount) due_.lines.push_back({own_name(dbcur), 'C', {{}, words, amount}});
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
i64 Payments::unassigned_due() const
{
    if (due_.unassigned) remember(dbcur, of_customer(), "R", receipt_);
    i64 sum = -had(dbcur, remembered(dbcur, of_customer(), "E"), extra);
    for (const std::string& number : remembered(dbcur, of_customer(), "R"))
        sum += unassigned_on(dbcur, receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], number.c_str())));
    return sum;
}

void Payments::work()
{
    std::optional<AllDue> due = due_for(dbcur, receipt_);
    if (!due) return;
    due_ = std::move(*due);
    if (!is_agreed()) return;
    const Turn turn;
    for (const DMA nursery : due_.payees('N')) pay_nursery(nursery);
    pay_commission();
    pay_others(own_name(dbcur), 'E', extra, 0, unassigned_due());
    for (const DMA broker : due_.payees('B')) pay_others(broker, 'B', "Broker Commission", company::l_expense);
    for (const DMA trucker : due_.payees('F')) pay_others(trucker, 'F', "Freight Charges", company::l_freight);
    std::string told = checks_.empty() ? "No checks are due for receipt " + receipt_
                                       : "Checks for receipt " + receipt_ + ": " + trade::naming(checks_);
    for (const std::string& note : due_.notes) told += "\r" + note;
    krt_tell_user(told.c_str());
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
