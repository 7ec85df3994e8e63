// The lines of a receipt: the invoices it pays, their discounts, and what is left of the money received.
//
// Money that came goes to the invoices in the order in which they are named. What no line takes of it stands as
// "Unapplied" on the first one. What somebody has typed of a line stays.
#include <cmath>
#include "receipts.h"
#include "../document/proposals.h"
#include "../document/unit_prices.h"
#include "rec/cr.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/pi.h"
#include "rec/item_si.h"

namespace trade::receipts
{

namespace
{

constexpr i64 overlooked = 1000;  // cents: who pays the discounted amount but for these still gets the discount

bool is_in_lines(const Posted& m)
{
    const LineRun run = Receipt::started()->pmt.lines();
    return m.pws->G_prompt >= run.first && m.pws->G_prompt <= run.last;
}

bool is_for_customers(const Posted& m, DMA account)
{
    return account_type(m.dbcur, account) & (rec::gl::f_receivable | rec::gl::f_prepayment);
}

// The received amount less what the other lines have taken of it, for an invoice or for something that was sold.
i64 money_left(const Posted& m, const Prompts& p, u16 except)
{
    i64 left = cents_at(p.p_RA, 0);
    for (u16 line = 1; line <= fdlin(nullptr, p.p_NA); ++line)
        if (line != except && !is_rest(m, line)) left -= cents_at(p.p_NA, line);
    return left;
}

void give_account(Posted& m, u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    trade::give_account(payments(), line, read_invoice(m, rlget(nullptr, p.p_SI, line)),
                        account_without_invoice(m, total_of(p.p_NA) < 0));
}

// ---- Items that take no discount

// What the clerk leaves out of the discount on so much of an invoice.
i64 undiscounted(Posted& m, const Invoice& invoice, i64 amount)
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

// A percentage stands for what is really taken off, whatever the line's amount becomes.
void take_off_percent(const Posted& m, u16 line, i64 exempt)
{
    LineMoney(m, payments(), line, exempt).from_percent();
    if (exempt) LineMoney(m, payments(), line, 0).from_discount();
}

bool is_money_said(const Prompts& p, u16 line)
{
    return std::ranges::any_of(std::array{p.p_AM, p.p_DP, p.p_DA, p.p_NA},
                               [line](u16 column) { return was_typed(column, line) || was_emptied(column, line); });
}

void move_cursor(Posted& m, int lines)
{
    if (is_in_lines(m) && m.pws->G_fldlin + lines > 0) m.pws->G_fldlin = u16(m.pws->G_fldlin + lines);
}

}  // namespace

bool keeps_money(const Posted& m, u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    return !rlget(nullptr, p.p_SI, line) && is_for_customers(m, rlget(nullptr, p.p_IA, line));
}

bool is_unapplied(u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    return !rlget(nullptr, p.p_SI, line) && cmpb(text_of(p.p_DS, line), unapplied) == 0;
}

bool is_rest(const Posted& m, u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    const bool is_taken_off = cents_at(p.p_NA, line) < 0 && was_typed(p.p_AM, line);
    return is_unapplied(line) || (keeps_money(m, line) && !is_taken_off);
}

// Income typed for something that was sold is none of it.
void Receipt::begin_rest(u16 line)
{
    if (is_blank(text_of(p_.p_DS, line))) set_line(p_.p_DS, line, unapplied);
    if (const GL prepaid = prepaid_on_file(*this); prepaid.gl) return set_account(p_.p_IA, line, prepaid);
    const GL usual = account_without_invoice(*this, cents_at(p_.p_RA, 0) < 0);
    set_account(p_.p_IA, line, is_for_customers(*this, usual.gl) ? usual : own_.of_customer);
}

static void share_left(Receipt& m);

void Receipt::receive_all()
{
    put_cents(p_.p_RA, 0, total_of(p_.p_NA), "0");
    set_worth(p_.p_RA, 0, worth_of_all(p_.p_NA));
}

void Receipt::balance()
{
    if (own_.fixed_cr_amount) share_left(*this);
    carry_rest();
}

// Where the received amount was typed, a line carries what no document takes of it. Filing does no more than
// this: invoices get what the clerk has seen.
void Receipt::carry_rest()
{
    if (!own_.fixed_cr_amount) receive_all();
    put_cents(p_.p_RT, 0, cents_at(p_.p_RA, 0), "0");
    const i64 missing = cents_at(p_.p_RA, 0) - total_of(p_.p_NA);
    if (!missing || worth_of_all(p_.p_NA) == worth_of(p_.p_RA, 0)) return;
    const u16 line = line_for_rest();
    const i64 left = cents_at(p_.p_NA, line) + missing, discount = cents_at(p_.p_DA, line);
    if (!left && !discount && !rlget(nullptr, p_.p_SI, line)) {
        if (line < pws->G_fldlin) move_cursor(*this, -1);
        remove_line(p_.lines(), line);
        return;
    }
    for (const auto& [column, cents] : {std::pair{p_.p_AM, left + discount}, {p_.p_NA, left}}) {
        put_cents(column, line, cents);
        keep_worth(*this, column, line);
        note_proposed(column, line);
    }
}

// Behind an invoice the cursor has gone on to the next line, where nobody has typed an amount.
u16 Receipt::line_typed() const { return is_in_lines(*this) && pws->G_prompt != p_.p_SI ? pws->G_fldlin : u16(0); }

// The first one, unless that is being typed.
u16 Receipt::line_for_rest()
{
    if (!is_unapplied(1) && (line_typed() == 1 || !cents_at(p_.p_NA, 1) || !is_rest(*this, 1))) {
        open_line(p_.lines(), 1);
        begin_rest(1);
        move_cursor(*this, 1);
    }
    return 1;
}

bool Receipt::keeps_rest() const
{
    for (u16 line = 1; line <= line_count(p_.lines()); ++line)
        if (cents_at(p_.p_NA, line) && is_rest(*this, line)) return true;
    return false;
}

bool Receipt::corrects_received(u16 line) const
{
    return line == 1 && block.record && !block.typed_on.test(p_.p_RA) && !rlget(nullptr, p_.p_SI, 1) &&
           !is_unapplied(1);
}

bool Receipt::is_overspent() const
{
    if (!own_.fixed_cr_amount || cents_at(p_.p_RA, 0) <= 0) return false;  // else money was only given back
    for (u16 line = 1; line <= line_count(p_.lines()); ++line)
        if (cents_at(p_.p_NA, line) < 0 && is_rest(*this, line)) return true;
    return false;
}

void Receipt::did_it_change()
{
    if (begin_change(*this) && copy_line(*this, payments())) balance();
}

// What came pays more of its invoice with a discount beside it.
void Receipt::pay_with_discount(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    const i64 came = cents_at(p_.p_NA, line), rest = hundred_percent - cents_at(p_.p_DP, line);
    if (!invoice || came <= 0 || rest <= 0) return;
    const i64 all = shown_for(*this, open_amount(*this, payments(), invoice) + worth_of(p_.p_AM, line));
    const i64 paid = pws->G_prompt == p_.p_DA ? came + cents_at(p_.p_DA, line) : share(came, hundred_percent, rest);
    put_cents(p_.p_AM, line, std::min(paid, all));
    keep_worth(*this, p_.p_AM, line);
}

// Another invoice, another discount or one line less change nothing about the money that a filed receipt says has come:
// what they leave of it becomes a rest. Only an amount that is corrected changes that.
void Receipt::correct_filed(u16 line, const std::function<void()>& change)
{
    const bool stays = block.record && !own_.fixed_cr_amount && cents_at(p_.p_NA, line);
    if (stays) own_.fixed_cr_amount = 1;
    change();
    if (stays) own_.fixed_cr_amount = keeps_rest();
}

void Receipt::enter_amount()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line(line);
    if (change_refused(*this)) return;
    if (column == p_.p_RA) return enter_received();
    if (refuse_line(*this, payments(), line)) return;
    take_sign(*this, payments(), line, column);
    if (column != p_.p_DP && column != p_.p_DA) return enter_money(column, line);
    correct_filed(line, [&] {
        if (own_.fixed_cr_amount && !was_typed(p_.p_AM, line)) pay_with_discount(line);
        enter_money(column, line);
    });
}

void Receipt::enter_received()
{
    own_.fixed_cr_amount = !is_blank(text_of(p_.p_RA));  // emptied, it follows from the lines again
    if (!own_.fixed_cr_amount && is_unapplied(1)) remove_line(p_.lines(), 1);
    keep_worth(*this, p_.p_RA, 0);
    balance();
}

// The other amounts of the line follow from the one that was typed.
void Receipt::enter_money(u16 column, u16 line)
{
    const Payments columns = payments();
    LineMoney money(*this, columns, line, 0);
    if (column == p_.p_DP) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
        const bool is_asked = cents_at(p_.p_DP, line);
        take_off_percent(*this, line, is_asked ? undiscounted(*this, invoice, cents_at(p_.p_AM, line)) : 0);
    } else if (column == p_.p_DA) {
        money.from_discount();
    } else if (column != p_.p_NA) {
        money.from_amount();
    } else if (!own_.fixed_cr_amount || line != 1 || !is_unapplied(1)) {  // whose net follows from the others
        money.from_net();
    }
    if (cents_at(p_.p_AM, line))
        give_account(*this, line);
    else
        note_gone(p_.p_AM, line);  // or it would get back what it leaves
    if (corrects_received(line)) receive_all();
    balance();
}

// ---- Invoices

namespace
{

std::string number_in_list(const Invoice& invoice)
{
    if (!invoice.purchase) return invoice.number();
    const char* mark = invoice.flags() & rec::doc::f_credit_memo  ? "{APCR:}"
                       : invoice.flags() & rec::doc::f_debit_memo ? "{APDR:}"
                                                                  : "{PI:}";
    return mark + invoice.number();
}

std::string description_in_list(const Invoice& invoice)
{
    return (invoice.is_layaway() ? "(LAYAWAY)-" : "") + invoice.description();
}

void take_customer(Posted& m, MMD* name)
{
    bring_name(m.pmt.p_NM, 0, name, rec::name::customer);
    show_customer(name);
    m.block.bad_name = 0;
}

void tell_owner(MMD* name)
{
    message(
        MSGF_TIMED,
        ("Invoice belongs to " + text_in(name, rec::name::id) + " - " + text_in(name, rec::name::full_name)).c_str());
}

// Nothing of a cash sale was ever owed, and nothing can be again.
constexpr char cash_sale[] =
    "This is a CASH invoice\rDid its check come back? Type that with a minus, without an invoice, from a customer on "
    "file: "
    "he owes it then.";

// Whoever is on the receipt. Empty: it can be paid.
std::string why_not_paid(u16 dbcur, const Invoice& invoice)
{
    if (!invoice) return "Invoice not found";
    if (invoice.is_void()) return "Invoice is voided";
    if (!Record(rcredf(dbcur, invoice.name(), gbl->namefile[dbcur]))) return "Invoice does not belong to customer";
    return invoice.total_line() ? "" : cash_sale;
}

bool may_be_paid(Receipt& m, const Invoice& invoice)
{
    if (const std::string reason = why_not_paid(m.dbcur, invoice); !reason.empty()) {
        message(invoice.is_void() ? MSGF_NOTE : MSGF_TIMED, reason.c_str());
        return false;
    }
    const DMA owner = invoice.name(), customer = rlget(nullptr, m.pmt.p_NM, 0);
    const Record name(rcredf(m.dbcur, owner, gbl->namefile[m.dbcur]));
    if (!customer)
        take_customer(m, name);
    else if (customer != owner)
        tell_owner(name);
    return customer == owner || !customer || m.pays_for_others();
}

// ---- What an invoice gets

// What the line is for: all of the invoice, or the ticket or stack that it names. That of a deposit on file says where it lay.
i64 open_for_line(const Receipt& m, const Invoice& invoice, u16 line)
{
    const i64 open = open_amount(m, payments(), invoice);
    const Loads wanted = m.pays_for(line);
    const u16 own = line_on_file(payments().nets, line);
    if (wanted.are_all() || (own && !rlget(m.block.record, rec::cr::document, own))) return open;
    const Invoice sale = without_own_payment(m, invoice.address());
    return sale ? open_on_loads(sale, wanted, open) : open;
}

struct Discount {
    double rate = 0;  // by the terms
    i64 exempt = 0;   // of the amount, for items that take none
    i64 cents = 0;
};

// It goes with the money that came: whoever pays the rest of an invoice short of its discount gets it, whoever is further
// behind does not.
Discount discount_for(Receipt& m, const Invoice& invoice, i64 open, i64 came)
{
    const double rate = invoice.purchase ? 0 : terms_discount(m, payments(), invoice);
    const auto on = [rate](i64 cents) { return i64(std::round(double(cents) * rate)); };
    const auto is_behind = [&](i64 discount) { return open - discount - came > overlooked; };
    if (rate == 0 || is_behind(on(open))) return {};
    const i64 exempt = undiscounted(m, invoice, open), cents = on(open - exempt);
    return is_behind(cents) ? Discount() : Discount{rate, exempt, cents};
}

// Credit memos follow their invoice to the lines behind it. What they give back pays the invoice too: who owes 100.00
// less a credit of 40.00 settles it with 60.00.
i64 credit_behind(Receipt& m, const Invoice& invoice, u16 line)
{
    i64 credit = 0;
    for (const Invoice& memo : memos_to_place(m, payments(), invoice, line)) {
        const i64 open = shown_for(m, open_amount(m, payments(), memo));
        if (open < 0) credit -= open - discount_for(m, memo, open, 0).cents;
    }
    return credit;
}

// A check that came back: the invoice gives back what it had got, with its discount.
void give_back(Receipt& m, const Invoice& invoice, u16 line, i64 money)
{
    const Prompts& p = Receipt::started()->pmt;
    const double rate = terms_discount(m, payments(), invoice);
    const i64 amount = rate < 1 ? std::llround(double(money) / (1 - rate)) : money;
    put_worth(m, p.p_AM, line, std::max(amount, -std::max<i64>(invoice.paid(), 0)));
    if (rate != 0) set_line(p.p_DP, line, sftobr(rate * double(hundred_percent)));
    LineMoney(m, payments(), line, 0).from_amount();
}

void pay_all(Receipt& m, u16 line, i64 owed, const Discount& discount)
{
    const Prompts& p = Receipt::started()->pmt;
    put_worth(m, p.p_AM, line, owed);
    if (discount.rate == 0) return LineMoney(m, payments(), line, 0).from_amount();
    set_line(p.p_DP, line, sftobr(discount.rate * double(hundred_percent)));
    take_off_percent(m, line, discount.exempt);
}

// Its part of the discount goes with what came.
void pay_part(Receipt& m, u16 line, i64 came, i64 open, const Discount& discount)
{
    const Prompts& p = Receipt::started()->pmt;
    put_cents(p.p_AM, line, share(came, open, open - discount.cents));
    put_cents(p.p_NA, line, came);
    keep_worth(m, p.p_AM, line);
    LineMoney(m, payments(), line, 0).from_net();
}

// As much as is open, or as has come. typed: so much was said to have come before the invoice was named.
void pay_invoice(Receipt& m, const Invoice& invoice, u16 line, i64 typed = 0)
{
    const cashin_static& b = *Receipt::started();
    const Prompts& p = b.pmt;
    const i64 received = cents_at(p.p_RA, 0), left = typed ? typed : money_left(m, p, line);
    const bool is_limited = typed || b.fixed_cr_amount, goes_back = left < 0 && (typed || received < 0);
    rlput(nullptr, p.p_SI, line, 0);  // or it would count as paid there
    for (const u16 column : {p.p_AM, p.p_DP, p.p_DA, p.p_NA}) set_line(column, line, "");
    if (is_limited && goes_back && !invoice.purchase && !invoice.is_memo()) {
        give_back(m, invoice, line, left);
    } else {
        const i64 owed = open_for_line(m, invoice, line), open = shown_for(m, owed);
        i64 came = std::max<i64>(open, 0);
        if (is_limited && open > 0) came = left + credit_behind(m, invoice, line);
        if (received > 0) came = std::max<i64>(came, 0);  // else it would owe what others got too much
        const Discount discount = discount_for(m, invoice, open, came);
        if (open - discount.cents > came)
            pay_part(m, line, came, open, discount);
        else
            pay_all(m, line, owed, discount);
    }
    rlput(nullptr, p.p_SI, line, invoice.address());
}

// Differences of a few cents are settled at once when the clerk agrees.
void settle_cents(Receipt& m, const Invoice& invoice, u16 line)
{
    const cashin_static& b = *Receipt::started();
    const Prompts& p = b.pmt;
    if (!b.fixed_cr_amount || invoice.purchase) return;
    const i64 left = money_left(m, p, 0) + credit_behind(m, invoice, line);
    rlput(nullptr, p.p_SI, line, 0);
    const i64 owed = open_for_line(m, invoice, line), unpaid = shown_for(m, owed) - cents_at(p.p_AM, line);
    rlput(nullptr, p.p_SI, line, invoice.address());
    const auto agrees = [&](const char* text) {
        return yesno(MSGF_PLACED | MSGF_BOX | MSGF_QUESTION, ("Invoice " + invoice.number() + text).c_str(), 12, 20) &
               0xFF;
    };
    const bool is_over = !unpaid && left > 0 && left <= let_go, is_short = !left && unpaid > 0 && unpaid <= let_go;
    if (is_over && agrees(" is overpaid by 10 cents or less.\xFE"
                          "Apply the rest to this invoice"))
        put_cents(p.p_NA, line, cents_at(p.p_NA, line) + left);
    else if (is_short && agrees(" is paid to within 10 cents.\xFE"
                                "Discount the rest"))
        put_worth(m, p.p_AM, line, owed);
    else
        return;
    LineMoney(m, payments(), line, 0).from_net();
}

}  // namespace

// The invoice on a line, where nobody has said what it gets of the money.
static Invoice sharing(Posted& m, u16 line)
{
    const Prompts& p = Receipt::started()->pmt;
    Invoice invoice = is_money_said(p, line) ? Invoice() : read_invoice(m, rlget(nullptr, p.p_SI, line));
    return invoice && !invoice.purchase && !invoice.is_memo() ? std::move(invoice) : Invoice();
}

// What is left of the money is for the invoices which had got too little, the first ones first. Once it is less, the last
// ones get less.
static void share_left(Receipt& m)
{
    const Prompts& p = Receipt::started()->pmt;
    const bool stays = m.block.record && m.pws->G_prompt != p.p_RA;  // nobody knows any more what was said
    if (stays || !Receipt::started()->fixed_cr_amount || cents_at(p.p_RA, 0) < 0) return;
    const auto share = [&](u16 line, bool is_more) {
        const Invoice invoice = sharing(m, line);
        if (!invoice || (is_more && open_amount(m, payments(), invoice) <= 0)) return;
        pay_invoice(m, invoice, line);
        give_account(m, line);  // it may have got nothing yet
    };
    const u16 last = rllin(nullptr, p.p_SI);
    for (u16 line = 1; line <= last && money_left(m, p, 0) > 0; ++line) share(line, true);
    for (u16 line = last; line && money_left(m, p, 0) < 0; --line) share(line, false);
}

Invoice Receipt::invoice_numbered(const std::string& number, u16)
{
    DMA found = find_text(dbcur, gbl->siix1[dbcur], number.c_str());
    const DMA customer = rlget(nullptr, pmt.p_NM, 0);
    if (!found && customer) found = bill_numbered(dbcur, number.c_str(), customer);  // a customer who is a vendor too
    return read_invoice(*this, found);
}

bool Receipt::place_alone(const Invoice& invoice, u16 line, bool)
{
    if (!may_be_paid(*this, invoice)) return false;
    const DMA before = rlget(nullptr, p_.p_SI, line);
    if (before != invoice.address() || !is_money_said(p_, line)) {
        const bool is_another = before && before != invoice.address();
        if (is_another) drop_companions(payments(), line);
        const i64 typed = !before && was_typed(p_.p_AM, line) ? cents_at(p_.p_AM, line) : 0;
        if (is_another || !was_typed(p_.p_DS, line)) set_line(p_.p_DS, line, invoice.description().c_str());
        put_account(p_.p_IA, line, GL{});
        trade::give_account(payments(), line, invoice, own_.glar);
        for (const u16 column : {p_.p_AM, p_.p_DP, p_.p_DA, p_.p_NA}) forget_who_said(column, line);
        pay_invoice(*this, invoice, line, typed);
        const i64 rest = typed - cents_at(p_.p_NA, line);
        if (typed > 0 ? rest > 0 : rest < 0 && typed)
            own_.fixed_cr_amount = 1;  // it is for the next one, or stays on his account
        else if (typed)
            note_typed(p_.p_AM, line);
        settle_cents(*this, invoice, line);
    }
    set_link(p_.p_SI, line, number_of(invoice).c_str(), invoice.address());
    placed(invoice, line);
    return true;
}

u16 Receipt::place(const Invoice& invoice, u16 line, bool)
{
    if (!place_alone(invoice, line)) return 0;
    const u16 last = place_memos(invoice, line);
    if (line == 1 || !drop_balance(*this, own_.custbal)) return last;  // what he owes includes this invoice
    move_cursor(*this, -1);
    return u16(last - 1);
}

bool Receipt::is_spent() const { return own_.fixed_cr_amount && money_left(*this, p_, 0) <= 0; }

OpenDocuments Receipt::open_documents() const
{
    return {.kind = TJ_SALES,
            .other_kind = lists_bills() ? u16(TJ_PURCHASE) : u16(0),
            .memos_first = !document_slots(dbcur, rec::si::file).line_paid,
            .number = number_in_list,
            .number_on_line = number_of,
            .description = description_in_list,
            .date = [](const Invoice& invoice) { return invoice.date(); },
            .date_heading = "Date",
            .balance_mask = "##,###,###,###^##"};
}

std::string Receipt::why_refused(u16 line)
{
    const std::string reason = why_not_paid(dbcur, invoice_numbered(text_in(nullptr, p_.p_SI, line), line));
    return reason.empty() ? "Invoice does not belong to customer" : reason;
}

void Receipt::propose_anew(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    if (!invoice || block.record || is_money_said(p_, line)) return;  // what came has come
    for (u16 next = rllin(nullptr, p_.p_SI); own_.fixed_cr_amount && next > line; --next)
        if (sharing(*this, next))  // they get what this one leaves
            for (const u16 column : {p_.p_AM, p_.p_NA}) put_cents(column, next, 0);
    pay_invoice(*this, invoice, line);
    balance();
}

void Receipt::enter_invoice()
{
    if (block.record && change_refused(*this)) return;
    correct_filed(pws->G_fldlin, [this] { PayingDocument::enter_invoice(); });
}

void Receipt::drop_line(u16 line)
{
    if (!begin_change(*this)) return;
    correct_filed(line, [&] {
        const bool was_rest = is_unapplied(line);
        for (const u16 column : {p_.p_AM, p_.p_NA, p_.p_DS}) set_line(column, line, "");
        set_link(p_.p_SI, line, "", 0);
        if (was_rest && !keeps_rest()) own_.fixed_cr_amount = 0;  // only without that has less come
        balance();
    });
}

u16 Receipt::take_number(const std::string& number, u16 line)
{
    const Invoice invoice = invoice_numbered(number, line);
    if (!invoice) message(MSGF_TIMED, "Invoice not found");
    return invoice ? place(invoice, line, false) : u16(0);
}

// Without an invoice the first line takes what the customer owes.
void Receipt::pay_on_account(u16 line)
{
    if (rlget(nullptr, p_.p_SI, line)) rlput(nullptr, p_.p_SI, line, 0);
    if (!goes_on(pws) || own_.fixed_cr_amount || line != 1 || cents_at(p_.p_AM, 1)) return;
    own_.custbal = owed_by(*this, rlget(nullptr, p_.p_NM, 0));  // he may have paid since he was typed
    if (!own_.custbal || pays_documents(payments()) || !begin_change(*this)) return;  // that includes those invoices
    put_worth(*this, p_.p_AM, 1, own_.custbal);
    note_proposed(p_.p_AM, 1);
    const GL usual = own_.Rglcustgross;
    if (is_for_customers(*this, usual.gl)) set_account(p_.p_IA, 1, where_owed(*this, payments(), usual));
    give_account(*this, 1);
    LineMoney(*this, payments(), 1, 0).from_amount();
    balance();
}

// The customer may be corrected when his invoices are on the lines already.
void tell_invoice_of_another(Posted& m, DMA customer)
{
    for (u16 line = 1; line <= rllin(nullptr, Receipt::started()->pmt.p_SI); ++line) {
        const Invoice invoice = read_invoice(m, rlget(nullptr, Receipt::started()->pmt.p_SI, line));
        if (!invoice || invoice.name() == customer) continue;
        const Record owner(rcredf(m.dbcur, invoice.name(), gbl->namefile[m.dbcur]));
        if (owner) return tell_owner(owner);
    }
}

}  // namespace trade::receipts
