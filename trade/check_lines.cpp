// The lines of a check: their money, and the invoices they pay. What somebody has typed of a line stays, also when another
// invoice is named there; the rest follows from the invoice.
#include "checks.h"
#include "../document/proposals.h"
#include "vendors.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/si.h"
#include "rec/tj.h"
#include "walk.h"

namespace trade::checks
{

namespace
{

// ---- Money

// Terms discounts leave freight out.
i64 freight_of(const Posted& m, const Invoice& invoice)
{
    return invoice && invoice.purchase ? left_undiscounted(m, payments(), invoice, invoice.freight()) : 0;
}

// Whoever types the next bill goes on: only this one's money is explained.
void tell_freight(i64 freight)
{
    uchar cents[32], amount[32], text[100] = {};
    s8dtb(freight, cents, 31);
    rmvwhite(using_(31, "###,###^##", amount, cents, nullptr));
    cpcat(99, text, "Freight of $", amount, " is not\nincluded in discount.", nullptr);
    message(MSGF_TIMED | MSGF_NOTE, text);
}

void compute_line(Posted& m, u16 prompt_number, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const Invoice invoice = read_invoice(m, rlget(nullptr, p.p_PI, line));
    const i64 freight = freight_of(m, invoice);
    const bool had_discount = cents_at(p.p_DA, line) != 0;
    const Payments columns = payments();
    LineMoney money(m, columns, line, shown_for(m, freight));
    if (prompt_number == p.p_DP)
        money.from_percent();
    else if (prompt_number == p.p_DA)
        money.from_discount();
    else if (prompt_number == p.p_NA)
        money.from_net();
    else
        money.from_amount();
    if (!is_blank(text_of(p.p_NA, line))) give_account(columns, line, invoice, Check::started()->glvendgross);
    show_totals();
    const bool new_discount = cents_at(p.p_DA, line) && (!had_discount || prompt_number != p.p_AM);
    if (m.pws->G_control & GC_CHANGED && freight > 0 && new_discount) tell_freight(freight);
}

}  // namespace

void show_totals()
{
    const Prompts& p = Check::started()->pmt;
    const i64 worth = worth_of_all(p.p_NA);
    put_cents(p.p_CA, 0, total_of(p.p_NA), "0");
    set_worth(p.p_CA, 0, worth);
    uchar text[32];
    set(p.p_CT, numtowords(decimal(s8dtb(worth, text, 31), 2)));
}

bool pays_balance(i64 owed)
{
    const Prompts& p = Check::started()->pmt;
    if (Check::started()->record) return false;  // on file it is what was paid then, whatever is owed by now
    return owed && !rlget(nullptr, p.p_PI, 1) && worth_of(p.p_AM, 1) == owed &&
           cmpb(text_of(p.p_DS, 1), on_account) == 0;
}

void Check::did_it_change()
{
    if (!begin_change(*this)) return;
    const u16 last_used = p_.p_LI;
    for (u16 line = 2; pws->G_prompt == last_used && on_screen(last_used) && line <= 4; ++line)
        set_line(last_used, line, "");  // what its last check had paid
    if (copy_line(*this, payments())) show_totals();
}

void Check::enter_amount()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE)
        drop_line(line);
    else if (!change_refused(*this) && !refuse_line(*this, payments(), line)) {
        take_sign(*this, payments(), line, pws->G_prompt);
        compute_line(*this, pws->G_prompt, line);
    }
}

// ---- Invoices

bool may_pay_hold(const Invoice& invoice, const std::string& notice)
{
    if (!invoice.is_on_hold()) return true;
    message(MSGF_NOTE, notice.c_str());
    if (!invoice.purchase) return true;
    if (!holds(rights::vendors, RIGHT_CHANGE)) {
        message(MSGF_ATTENTION | MSGF_NOTE | MSGF_LOG,
                "Purchase invoice status is HOLD.\nYou are not authorized to proceed.");
        return false;
    }
    const bool agrees = user_agrees(
        "Purchase invoice status is HOLD.\xFE"
        "Are you authorized to proceed");
    Check::started()->pays_held |= agrees;
    return agrees;
}

std::string invoice_number(const Invoice& invoice)
{
    if (!invoice.purchase) {
        const u16 flags = invoice.flags();
        const char* mark = flags & rec::doc::f_credit_memo  ? "{ARCM:}"
                           : flags & rec::doc::f_debit_memo ? "{ARDM:}"
                                                            : "{SI:}";
        return mark + invoice.number();
    }
    const std::string vendors = invoice.vendor_number();
    return vendors.empty() ? "{CN:}" + invoice.number() : vendors;
}

namespace
{

// Hay is known by the stacks it was bought from.
std::string description_in_list(const Invoice& invoice)
{
    std::string stacks;
    for (u16 line = 1; invoice.purchase && invoice.at->stack && line <= rllin(invoice.record, invoice.at->stack);
         ++line)
        if (const Record stack(rcred(get_thread_dbcur(), rlget(invoice.record, invoice.at->stack, line))); stack)
            stacks += (stacks.empty() ? "Stk: " : ", ") + text_in(stack, known_by);
    return stacks.empty() ? invoice.description() : stacks;
}

// Its vendor has been paid by card, and would be once more.
bool may_pay_card(const Invoice& invoice)
{
    const DMA payee = rlget(nullptr, Check::started()->pmt.p_NM, 0);
    const bool is_his = invoice.purchase && (!payee || payee == invoice.name());
    return !is_his || !(terms_in(invoice.terms().c_str()).terms_flags & TERMS_CARD) ||
           user_agrees("This was bought by card: what is owed now is owed to the card's bank. Pay the vendor anyway");
}

// How much is paid: else it follows from the invoice. What is on file is out already.
bool is_money_said(const Posted& m, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    return was_typed(p.p_AM, line) || was_typed(p.p_NA, line) || (m.block.record && cents_at(p.p_AM, line));
}

// False: it isn't, and why was told.
bool may_be_paid(Posted& m, const Invoice& invoice, bool is_new)
{
    if (invoice.is_void()) {
        message(MSGF_NOTE, "Invoice is voided");
        return false;
    }
    if (is_new && (!may_pay_hold(invoice) || !may_pay_card(invoice))) return false;
    if (rlget(nullptr, m.pmt.p_NM, 0)) return true;
    if (!may_pay(m, invoice.name())) return false;
    take_payee(m, invoice.name());
    show_name_notes(invoice.name(), rec::name::vendor);
    Check::started()->bad_name = 0;
    return true;
}

// Another invoice is named on the line: what the first one had brought goes. The money of a check on file has gone out, and
// pays the new one, without the discount of the first.
void leave_other(Check& m, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    if (rlget(nullptr, p.p_PI, line)) drop_companions(payments(), line);
    if (!was_typed(p.p_DS, line)) set_line(p.p_DS, line, "");
    put_account(p.p_IA, line, {});  // paid on another account it would stay open
    m.drop_hay(line);
    if (!m.block.record || !cents_at(p.p_AM, line)) return;
    put_worth(m, p.p_AM, line, worth_of(p.p_NA, line));
    for (const u16 column : {p.p_DP, p.p_DA}) set_line(column, line, "");
}

// One chosen from the list brings its own money, whatever was typed before.
void drop_proposed_money(const Posted& m, u16 line, bool listed)
{
    const Prompts& p = Check::started()->pmt;
    const bool is_said = is_money_said(m, line);
    for (const u16 column : {p.p_AM, p.p_NA, p.p_DP, p.p_DA}) {
        const bool is_money = column == p.p_AM || column == p.p_NA;
        if (!listed && (is_money ? is_said : was_typed(column, line))) continue;
        set_line(column, line, "");
        forget_who_said(column, line);
    }
}

void propose_money(Posted& m, const Invoice& invoice, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    if (cents_at(p.p_AM, line)) return;
    put_worth(m, p.p_AM, line, open_amount(m, payments(), invoice));
    const double rate = invoice.purchase || invoice.is_memo() ? terms_discount(m, payments(), invoice) : 0;
    const bool is_agreed = was_typed(p.p_DP, line) || was_typed(p.p_DA, line);
    if (rate != 0 && !is_agreed) set_line(p.p_DP, line, sftobr(rate * double(hundred_percent)));
}

// Purchase invoices by the vendor's number, then by our own; the payee's come first, and of those the open ones.
std::vector<DMA> invoices_numbered(Posted& m, const std::string& number, u16 line)
{
    std::vector<DMA> found;
    for (MMD* index : {gbl->piix4[m.dbcur], gbl->piix1[m.dbcur]})
        for (Walk bills(m.dbcur, index, ctext(number.c_str())); const DMA address : bills)
            if (std::find(found.begin(), found.end(), address) == found.end()) found.push_back(address);
    // A bill that was entered wrong is made void, and comes again under its number.
    const DMA payee = rlget(nullptr, m.pmt.p_NM, 0), shown = rlget(nullptr, Check::started()->pmt.p_PI, line);
    const auto put_first = [&](auto wanted) {
        std::stable_partition(found.begin(), found.end(), [&](DMA address) {
            const Invoice invoice = read_invoice(m, address);
            return invoice && wanted(invoice);
        });
    };
    put_first([&m](const Invoice& invoice) { return !invoice.is_void() && open_amount(m, payments(), invoice); });
    put_first([payee](const Invoice& invoice) { return invoice.name() == payee; });
    put_first([shown](const Invoice& invoice) { return invoice.address() == shown; });  // typed again
    return found;
}

// A customer's invoice is taken only when it is the payee's own.
Invoice sales_invoice(Posted& m, const std::string& number)
{
    Invoice invoice = read_invoice(m, find_text(m.dbcur, gbl->siix1[m.dbcur], number.c_str()));
    const DMA payee = rlget(nullptr, m.pmt.p_NM, 0);
    return invoice && payee && invoice.name() == payee ? std::move(invoice) : Invoice();
}

// Among all that he is owed may be what is not to be paid yet.
bool may_pay_balance(Posted& m)
{
    constexpr u16 flags_column = 3;
    const DMA payee = rlget(nullptr, Check::started()->pmt.p_NM, 0);
    for (Walk bills(m.dbcur, gbl->tjix3[m.dbcur], u16(TJ_PURCHASE), payee); const DMA address : bills) {
        if (bills.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND)) continue;
        const Record entry(rcredf(m.dbcur, address, gbl->tjfile[m.dbcur]));
        const Invoice bill = read_invoice(m, entry ? rlget(entry, rec::tj::document, 0) : 0);
        if (bill && !bill.is_void() && bill.is_on_hold() && open_amount(m, payments(), bill))
            return may_pay_hold(bill, "What is owed includes " + bill.number() + ": its status is HOLD, don't pay");
    }
    return true;
}

}  // namespace

std::string Check::why_refused(u16 line)
{
    const std::string number = text_in(nullptr, p_.p_PI, line);
    return invoices_numbered(*this, number, line).empty() ? "Invoice not found" : "Invoice does not belong to vendor";
}

// The functions of a line that is being deleted run while it still stands.
void Check::drop_line(u16 line)
{
    if (!begin_change(*this)) return;
    for (const u16 column : {p_.p_AM, p_.p_NA}) set_line(column, line, "");
    show_totals();
}

bool Check::place_alone(const Invoice& invoice, u16 line, bool is_listed)
{
    const bool is_new = rlget(nullptr, p_.p_PI, line) != invoice.address();
    if (!may_be_paid(*this, invoice, is_new)) return false;
    const bool is_out = block.record && cents_at(p_.p_AM, line);
    if (is_new) leave_other(*this, line);
    if (!is_out) drop_proposed_money(*this, line, is_listed);
    const bool is_owed = invoice.purchase && invoice.name() == rlget(nullptr, p_.p_NM, 0);
    if (line > 1 && is_owed && pays_balance(own_.vendbal)) clear_line(p_.lines(), 1);  // that includes this one
    give_account(payments(), line, invoice, own_.glap);
    propose_money(*this, invoice, line);
    set_link(p_.p_PI, line, invoice_number(invoice).c_str(), invoice.address());
    if (is_blank(text_of(p_.p_DS, line)))
        set_line(p_.p_DS, line, ((invoice.purchase ? "" : "SI:") + invoice.description()).c_str());
    compute_line(*this, p_.p_PI, line);
    return true;
}

// The memos come along, unless somebody has said what is paid.
u16 Check::place(const Invoice& invoice, u16 line, bool is_listed)
{
    if (!place_alone(invoice, line, is_listed)) return 0;
    const u16 last = placed(invoice, line);
    return is_money_said(*this, line) ? last : place_memos(invoice, last);
}

u16 Check::take_number(const std::string& number, u16 line)
{
    const std::vector<DMA> bills = invoices_numbered(*this, number, line);
    const DMA payee = rlget(nullptr, p_.p_NM, 0);
    const auto is_wanted = [&](DMA address) {
        const Invoice bill = read_invoice(*this, address);
        return bill && (!payee || bill.name() == payee ||
                        (pays_for_others() && user_agrees("Purchase invoice has different vendor. Pay anyway")));
    };
    const auto bill = std::ranges::find_if(bills, is_wanted);
    const Invoice chosen = bill == bills.end() ? sales_invoice(*this, number) : read_invoice(*this, *bill);
    if (!chosen) {
        message(bills.empty() ? MSGF_NOTE : MSGF_TIMED, why_refused(line).c_str());
        return 0;
    }
    const bool lacks_payee = !payee && pays_documents(payments());  // he was emptied
    const u16 last = place(chosen, line, false);
    if (!last) set_link(p_.p_PI, line, "", 0);
    if (last && lacks_payee) pay_own_parts();
    return last;
}

// Without an invoice the first line pays what the vendor is owed.
void Check::pay_on_account(u16 line)
{
    rlput(nullptr, p_.p_PI, line, 0);
    const bool buys_goods = rlget(nullptr, p_.p_IN, 1), is_expense = was_typed(p_.p_IA, 1);  // whose amount is to come
    if (!goes_on(pws) || line != 1 || cents_at(p_.p_AM, 1) || buys_goods || is_expense) return;
    own_.vendbal = owed_to(*this, rlget(nullptr, p_.p_NM, 0));  // another check may have paid him since he was typed
    if (!own_.vendbal || pays_documents(payments()) || !begin_change(*this)) return;  // that includes those invoices
    if (!may_pay_balance(*this)) return;
    put_worth(*this, p_.p_AM, 1, own_.vendbal);
    note_proposed(p_.p_AM, 1);
    propose(p_.p_DS, 1, on_account);
    set_account(p_.p_IA, 1, where_owed(*this, payments(), own_.glap));
    compute_line(*this, p_.p_PI, 1);
}

Invoice Check::invoice_numbered(const std::string& number, u16 line)
{
    const std::vector<DMA> bills = invoices_numbered(*this, number, line);  // his come first
    Invoice bill = bills.empty() ? Invoice() : read_invoice(*this, bills.front());
    return bill && bill.name() == rlget(nullptr, pmt.p_NM, 0) ? std::move(bill) : sales_invoice(*this, number);
}

OpenDocuments Check::open_documents() const
{
    return {.kind = TJ_PURCHASE,
            .other_kind = own_.allow_si ? u16(TJ_SALES) : u16(0),
            .memos_first = false,
            .number = trade::checks::invoice_number,
            .number_on_line = trade::checks::invoice_number,
            .description = description_in_list,
            .date = [](const Invoice& invoice) { return invoice.due(); },
            .date_heading = "Due",
            .balance_mask = "###,###,###,###^##"};
}

void Check::propose_anew(u16 line)
{
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_PI, line));
    if (invoice && !is_money_said(*this, line)) place_alone(invoice, line);
}

// An invoice owes each of its names his own part. What nobody has typed is proposed as if this one had been named at once.
void Check::pay_own_parts()
{
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PI); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_PI, line));
        if (invoice.parts.empty()) continue;
        drop_companions(payments(), line);
        rlput(nullptr, p_.p_PI, line, 0);
        line = std::max(line, place(invoice, line, false));
    }
}

}  // namespace trade::checks
