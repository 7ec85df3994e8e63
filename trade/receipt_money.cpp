// Who gets what of the money that has come.
//
// The clerk types how much that is (fixed_cr_amount), else it is what the lines come to. The invoices get it in the order of
// their lines, each as much as is open. An amount that somebody has typed on a line stays. What no line takes is the rest: it
// stands on a line of its own, "Unapplied".
#include <cmath>
#include "receipts.h"
#include "../document/proposals.h"
#include "../document/unit_prices.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/inv.h"

namespace trade::receipts
{

// ---- What is left

bool is_for_customers(const Posted& m, DMA account)
{
    return account_type(m.dbcur, account) & (rec::gl::f_receivable | rec::gl::f_prepayment);
}

bool Receipt::keeps_money(u16 line) const
{
    return !rlget(nullptr, p_.p_SI, line) && is_for_customers(*this, rlget(nullptr, p_.p_IA, line));
}

bool Receipt::is_unapplied(u16 line) const
{
    return !rlget(nullptr, p_.p_SI, line) && cmpb(text_of(p_.p_DS, line), unapplied) == 0;
}

// Money on the customer's account is the rest, too. But where the clerk has typed a minus, what he has here already pays
// beside what came.
bool Receipt::is_rest(u16 line) const
{
    const bool is_taken_off = cents_at(p_.p_NA, line) < 0 && was_typed(p_.p_AM, line);
    return is_unapplied(line) || (keeps_money(line) && !is_taken_off);
}

bool Receipt::keeps_rest() const
{
    for (u16 line = 1, last = line_count(p_.lines()); line <= last; ++line)
        if (cents_at(p_.p_NA, line) && is_rest(line)) return true;
    return false;
}

bool Receipt::is_overspent() const
{
    if (!own_.fixed_cr_amount || cents_at(p_.p_RA, 0) <= 0) return false;  // else money was only given back
    for (u16 line = 1, last = line_count(p_.lines()); line <= last; ++line)
        if (cents_at(p_.p_NA, line) < 0 && is_rest(line)) return true;
    return false;
}

i64 Receipt::money_left(u16 except) const
{
    i64 left = cents_at(p_.p_RA, 0);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_NA); ++line)
        if (line != except && !is_rest(line)) left -= cents_at(p_.p_NA, line);
    return left;
}

// For the invoice on a line. Nothing: as much has come as it is open for.
std::optional<i64> Receipt::money_for(u16 line) const
{
    if (!own_.fixed_cr_amount) return {};
    const i64 left = money_left(line);
    return cents_at(p_.p_RA, 0) > 0 ? std::max<i64>(left, 0) : left;  // it gives nothing back where others got too much
}

bool Receipt::is_spent() const { return own_.fixed_cr_amount && money_left() <= 0; }

// ---- What an invoice gets

// What the clerk leaves out of the discount on so much of an invoice, for items that take none.
static i64 undiscounted(Posted& m, const Invoice& invoice, i64 amount)
{
    i64 exempt = 0;
    if (!invoice || invoice.purchase) return 0;
    if (invoice.is_memo() && amount < 0) {  // what is given back of a paid one has its share of the discount
        const Invoice corrected = corrected_by(m, invoice);
        const bool was_paid = corrected && corrected.flags() & rec::doc::f_paid;
        return was_paid ? 0 : std::max(shown_for(m, undiscounted_goods(m.dbcur, invoice)), amount);
    }
    if (amount <= 0) return 0;
    for (u16 line = 1; line <= rllin(invoice.record, invoice.at->item); ++line) {
        const Record item = undiscounted_item(m.dbcur, invoice, line);
        if (!item) continue;
        // A certificate that pays covers first what takes no discount, as cash does: there is nothing to ask.
        const i64 worth = extension(invoice, line);
        if (worth <= 0) {  // or it hasn't been shipped
            exempt += worth;
            continue;
        }
        const std::string text =
            "Invoice item \"" + text_in(item, rec::inv::description) + "\" is non-discounted. Allow discount anyway";
        if (!(noyes(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, text.c_str()) & 0xFF)) exempt += worth;
    }
    if (exempt <= 0) return 0;
    message(MSGF_TIMED | MSGF_NOTE, "Invoice has non-discounted items which reduce discount");
    return std::min(shown_for(m, left_undiscounted(m, payments(), invoice, exempt)), amount);
}

// The percentage then stands for what is really taken off, whatever the line's amount becomes.
static void take_off_percent(const Posted& m, u16 line, i64 exempt)
{
    LineMoney(m, payments(), line, exempt).from_percent();
    if (exempt) LineMoney(m, payments(), line, 0).from_discount();
}

void Receipt::take_percent(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    take_off_percent(*this, line, cents_at(p_.p_DP, line) ? undiscounted(*this, invoice, cents_at(p_.p_AM, line)) : 0);
}

namespace
{

constexpr i64 overlooked = 1000;  // cents: who pays the discounted amount but for these still gets the discount

struct Discount {
    double rate = 0;  // by the terms
    i64 exempt = 0;   // of the amount, for items that take none
    i64 cents = 0;
};

// An invoice on a line, and what it gets there.
class PaidInvoice
{
public:
    PaidInvoice(Receipt& m, const Invoice& invoice, u16 line) : m_(m), invoice_(invoice), line_(line) {}

    // All that is open, or as much of it as this money pays.
    void pay(std::optional<i64> money)
    {
        rlput(nullptr, p_.p_SI, line_, 0);  // or it would count as paid there
        for (const u16 column : {p_.p_AM, p_.p_DP, p_.p_DA, p_.p_NA}) set_line(column, line_, "");
        owed_ = open_for_line();
        const i64 open = shown_for(m_, owed_);
        if (money && *money < 0 && !invoice_.purchase && !invoice_.is_memo()) {
            give_back(*money);
        } else {
            const i64 came = money && open > 0 ? *money + credit_behind() : std::max<i64>(open, 0);
            const Discount discount = discount_for(invoice_, open, came);
            if (open - discount.cents > came)
                pay_part(came, open, discount);
            else
                pay_all(discount);
        }
        rlput(nullptr, p_.p_SI, line_, invoice_.address());
    }

    // Differences of a few cents are settled at once when the clerk agrees.
    void settle_cents()
    {
        const i64 left = m_.money_left() + credit_behind(), unpaid = shown_for(m_, owed_) - cents_at(p_.p_AM, line_);
        const bool is_over = !unpaid && left > 0 && left <= let_go, is_short = !left && unpaid > 0 && unpaid <= let_go;
        if (is_over && agrees(" is overpaid by 10 cents or less.\xFE"
                              "Apply the rest to this invoice"))
            put_cents(p_.p_NA, line_, cents_at(p_.p_NA, line_) + left);
        else if (is_short && agrees(" is paid to within 10 cents.\xFE"
                                    "Discount the rest"))
            put_worth(m_, p_.p_AM, line_, owed_);
        else
            return;
        money().from_net();
    }

private:
    LineMoney money() const { return {m_, payments(), line_, 0}; }

    bool agrees(const char* text) const
    {
        const std::string question = "Invoice " + invoice_.number() + text;
        return yesno(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, question.c_str(), 12, 20) & 0xFF;
    }

    // All of it, or of the loads that the line names. The stack of a deposit on file only says what hay that was put down for.
    i64 open_for_line() const
    {
        const i64 open = open_amount(m_, payments(), invoice_);
        const Loads wanted = m_.pays_for(line_);
        const u16 own = line_on_file(p_.p_NA, line_);
        if (wanted.are_all() || (own && !rlget(m_.block.record, rec::cr::document, own))) return open;
        const Invoice sale = without_own_payment(m_, invoice_.address());
        return sale ? open_on_loads(sale, wanted, open) : open;
    }

    // It goes with the money that came: whoever pays the rest short of its discount gets it, whoever is further behind
    // does not.
    Discount discount_for(const Invoice& invoice, i64 open, i64 came) const
    {
        const double rate = invoice.purchase ? 0 : terms_discount(m_, payments(), invoice);
        const auto on = [rate](i64 cents) { return i64(std::round(double(cents) * rate)); };
        const auto is_behind = [&](i64 discount) { return open - discount - came > overlooked; };
        if (rate == 0 || is_behind(on(open))) return {};
        const i64 exempt = undiscounted(m_, invoice, open), cents = on(open - exempt);
        return is_behind(cents) ? Discount() : Discount{rate, exempt, cents};
    }

    // Credit memos follow their invoice to the lines behind it. What they give back pays it, too: who owes 100.00 less a
    // credit of 40.00 settles it with 60.00.
    i64 credit_behind() const
    {
        i64 credit = 0;
        for (const Invoice& memo : memos_to_place(m_, payments(), invoice_, line_)) {
            const i64 open = shown_for(m_, open_amount(m_, payments(), memo));
            if (open < 0) credit -= open - discount_for(memo, open, 0).cents;
        }
        return credit;
    }

    void pay_all(const Discount& discount) const
    {
        put_worth(m_, p_.p_AM, line_, owed_);
        if (discount.rate == 0) return money().from_amount();
        put_percent(discount.rate);
        take_off_percent(m_, line_, discount.exempt);
    }

    // Its part of the discount goes with what came.
    void pay_part(i64 came, i64 open, const Discount& discount) const
    {
        put_cents(p_.p_AM, line_, share(came, open, open - discount.cents));
        put_cents(p_.p_NA, line_, came);
        keep_worth(m_, p_.p_AM, line_);
        money().from_net();
    }

    // A check came back: so does the discount on what it had paid.
    void give_back(i64 came) const
    {
        const double rate = terms_discount(m_, payments(), invoice_);
        const i64 amount = rate < 1 ? std::llround(double(came) / (1 - rate)) : came;
        put_worth(m_, p_.p_AM, line_, std::max(amount, -std::max<i64>(invoice_.paid(), 0)));
        if (rate != 0) put_percent(rate);
        money().from_amount();
    }

    void put_percent(double rate) const { set_line(p_.p_DP, line_, sftobr(rate * double(hundred_percent))); }

    Receipt& m_;
    const Invoice& invoice_;
    const u16 line_;
    const Prompts& p_ = Receipt::started()->pmt;
    i64 owed_ = 0;  // on the line, in the company's currency
};

}  // namespace

// ---- In what order

bool Receipt::is_money_said(u16 line) const
{
    return std::ranges::any_of(std::array{p_.p_AM, p_.p_DP, p_.p_DA, p_.p_NA},
                               [line](u16 column) { return was_typed(column, line) || was_emptied(column, line); });
}

void Receipt::take_account(u16 line)
{
    trade::give_account(payments(), line, read_invoice(*this, rlget(nullptr, p_.p_SI, line)),
                        account_without_invoice(*this, total_of(p_.p_NA) < 0));
}

// An amount that was typed before its invoice was named has come for it.
void Receipt::pay_named(const Invoice& invoice, u16 line)
{
    const bool has_come = !rlget(nullptr, p_.p_SI, line) && was_typed(p_.p_AM, line) && cents_at(p_.p_AM, line);
    const i64 typed = cents_at(p_.p_AM, line);
    for (const u16 column : {p_.p_AM, p_.p_DP, p_.p_DA, p_.p_NA}) forget_who_said(column, line);
    PaidInvoice paid(*this, invoice, line);
    paid.pay(has_come ? typed : money_for(line));
    if (has_come && cents_at(p_.p_NA, line) == typed)
        note_typed(p_.p_AM, line);
    else if (has_come)
        own_.fixed_cr_amount = 1;  // the rest is for the next one, or stays on his account
    if (own_.fixed_cr_amount && !invoice.purchase) paid.settle_cents();
}

// The invoice on a line, where nobody has said what it gets.
Invoice Receipt::sharing(u16 line) const
{
    Invoice invoice = is_money_said(line) ? Invoice() : read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    return invoice && !invoice.purchase && !invoice.is_memo() ? std::move(invoice) : Invoice();
}

// What is left is for the invoices which had got too little, the first ones first. Once it is less, the last ones get less.
// On file that is done only when the clerk corrects what came: nobody knows any more which amounts were typed.
void Receipt::share_left()
{
    if ((block.record && pws->G_prompt != p_.p_RA) || cents_at(p_.p_RA, 0) < 0) return;
    const auto pay = [&](u16 line, bool is_more) {
        const Invoice invoice = sharing(line);
        if (!invoice || (is_more && open_amount(*this, payments(), invoice) <= 0)) return;
        PaidInvoice(*this, invoice, line).pay(money_for(line));
        take_account(line);  // it may have got nothing yet
    };
    const u16 last = rllin(nullptr, p_.p_SI);
    for (u16 line = 1; line <= last && money_left() > 0; ++line) pay(line, true);
    for (u16 line = last; line && money_left() < 0; --line) pay(line, false);
}

void Receipt::propose_anew(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    if (!invoice || block.record || is_money_said(line)) return;  // what came has come
    for (u16 next = rllin(nullptr, p_.p_SI); own_.fixed_cr_amount && next > line; --next)
        if (sharing(next))  // they get what this one leaves
            for (const u16 column : {p_.p_AM, p_.p_NA}) put_cents(column, next, 0);
    PaidInvoice(*this, invoice, line).pay(money_for(line));
    balance();
}

// ---- The rest

static bool is_in_lines(const Posted& m)
{
    const LineRun run = Receipt::started()->pmt.lines();
    return m.pws->G_prompt >= run.first && m.pws->G_prompt <= run.last;
}

// Behind an invoice the cursor has gone on to the next line, where nobody has typed an amount.
u16 Receipt::line_typed() const { return is_in_lines(*this) && pws->G_prompt != p_.p_SI ? pws->G_fldlin : u16(0); }

void Receipt::move_cursor(int lines)
{
    if (is_in_lines(*this) && pws->G_fldlin + lines > 0) pws->G_fldlin = u16(pws->G_fldlin + lines);
}

// The first one. Where something else stands or is being typed there, a new one comes in above.
u16 Receipt::line_for_rest()
{
    const bool is_there = is_unapplied(1) || (line_typed() != 1 && cents_at(p_.p_NA, 1) && is_rest(1));
    if (!is_there) {
        open_line(p_.lines(), 1);
        begin_rest(1);
        move_cursor(1);
    }
    return 1;
}

// Income typed for something that was sold is none of it.
void Receipt::begin_rest(u16 line)
{
    if (is_blank(text_of(p_.p_DS, line))) set_line(p_.p_DS, line, unapplied);
    if (const GL prepaid = prepaid_on_file(*this); prepaid.gl) return set_account(p_.p_IA, line, prepaid);
    const GL usual = account_without_invoice(*this, cents_at(p_.p_RA, 0) < 0);
    set_account(p_.p_IA, line, is_for_customers(*this, usual.gl) ? usual : own_.of_customer);
}

void Receipt::receive_all()
{
    put_cents(p_.p_RA, 0, total_of(p_.p_NA), "0");
    set_worth(p_.p_RA, 0, worth_of_all(p_.p_NA));
}

void Receipt::balance()
{
    if (own_.fixed_cr_amount) share_left();
    carry_rest();
}

// Filing does no more than this: invoices get what the clerk has seen.
void Receipt::carry_rest()
{
    if (!own_.fixed_cr_amount) receive_all();
    put_cents(p_.p_RT, 0, cents_at(p_.p_RA, 0), "0");
    const i64 missing = cents_at(p_.p_RA, 0) - total_of(p_.p_NA);
    if (!missing || worth_of_all(p_.p_NA) == worth_of(p_.p_RA, 0)) return;
    const u16 line = line_for_rest();
    const i64 left = cents_at(p_.p_NA, line) + missing, discount = cents_at(p_.p_DA, line);
    if (!left && !discount && !rlget(nullptr, p_.p_SI, line)) {
        if (line < pws->G_fldlin) move_cursor(-1);
        remove_line(p_.lines(), line);
        return;
    }
    for (const auto& [column, cents] : {std::pair{p_.p_AM, left + discount}, {p_.p_NA, left}}) {
        put_cents(column, line, cents);
        keep_worth(*this, column, line);
        note_proposed(column, line);
    }
}

}  // namespace trade::receipts
