// The lines of a check: their money, and the invoices they pay.
#include <cmath>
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
i64 freight_of(const Posted& m, const Invoice& invoice, i64 percent)
{
    if (!invoice || !invoice.purchase) return 0;
    if (invoice.is_memo()) return -undiscounted_credit(m, payments(), invoice);
    return left_undiscounted(m, payments(), invoice, invoice.freight(), percent);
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

// Of what was typed before the bills above were named, as long as nobody says what else it is for.
bool is_rest(u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const bool is_his = was_typed(p.p_DS, line) || was_typed(p.p_IA, line);
    return line > 1 && !rlget(nullptr, p.p_PI, line) && was_proposed(p.p_AM, line) && !is_his;
}

// The functions of a line that is being deleted run while it still stands.
void drop_line(Posted& m, u16 line)
{
    if (!begin_change(m)) return;
    cashout_static& b = *Check::started();
    drop_credits(m, payments(), line);
    for (const u16 column : {b.pmt.p_AM, b.pmt.p_NA}) set_line(column, line, "");
    stop_leading(payments(), b.pmt.p_IN, line, typed_account(b.pmt.p_IA, line),
                 usual_for(m.dbcur, rlget(nullptr, b.pmt.p_NM, 0), b.company_defaults), b.glvendgross);
    if (line == 1 && is_rest(2)) note_typed(b.pmt.p_AM, 2);  // it stands as he typed it, before any bill
    show_totals();
    static_cast<Check&>(m).share_anew(rlget(nullptr, b.pmt.p_PI, line), line);
}

void compute_line(Posted& m, u16 prompt_number, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const Invoice invoice = read_invoice(m, rlget(nullptr, p.p_PI, line));
    const i64 freight = freight_of(m, invoice, cents_at(p.p_DP, line));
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

// What a customer had paid twice, or ahead, goes back from where it lies: it is no expense.
void give_back_unapplied(Check& m)
{
    const cashout_static& b = *Check::started();
    const Prompts& p = b.pmt;
    const i64 amount = worth_of(p.p_AM, 1);
    const bool says_more = was_typed(p.p_IA, 1) || rlget(nullptr, p.p_IN, 1) || line_count(p.lines()) > 1;
    if (b.record || b.is_AP || amount <= 0 || says_more || pays_documents(payments())) return;
    if (const GL account = where_unapplied(m, payments(), amount); account.gl) set_account(p.p_IA, 1, account);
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
    const bool says_so = cmpb(text_of(p.p_DS, 1), on_account) == 0;
    const bool says_nothing = is_blank(text_of(p.p_DS, 1)) && !was_typed(p.p_IA, 1) && !rlget(nullptr, p.p_IN, 1);
    return owed && !rlget(nullptr, p.p_PI, 1) && worth_of(p.p_AM, 1) == owed && (says_so || says_nothing);
}

void Check::did_it_change()
{
    if (!begin_change(*this)) return;
    const u16 last_used = p_.p_LI;
    for (u16 line = 2; pws->G_prompt == last_used && on_screen(last_used) && line <= 4; ++line)
        set_line(last_used, line, "");  // what its last check had paid
    if (copy_line(*this, payments())) show_totals();
}

void Check::put_rate(u16 line, double rate)
{
    set_line(p_.p_DA, line, "");
    set_line(p_.p_DP, line, rate == 0 ? ctext("") : ctext(sftobr(rate * double(hundred_percent))));
    compute_line(*this, p_.p_AM, line);
}

void Check::enter_amount()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE)
        drop_line(*this, line);
    else if (!change_refused(*this) && !refuse_line(*this, payments(), line)) {
        take_sign(*this, payments(), line, pws->G_prompt);
        compute_line(*this, pws->G_prompt, line);
        discount_credits(line);
        share_anew(rlget(nullptr, p_.p_PI, line), line);
        if (line == 1 && pws->G_prompt == p_.p_AM) give_back_unapplied(*this);
        const i64 off = rlget(nullptr, p_.p_PI, line) || was_typed(p_.p_IA, line) ? 0 : -worth_of(p_.p_AM, line);
        if (off > 0 && own_.is_AP && spare_on_account(*this, payments()) >= off) set_account(p_.p_IA, line, own_.glap);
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

// He has the money already, whichever invoice it was for.
bool is_paid_out(const Posted& m, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    return m.block.record && rlget(nullptr, p.p_PI, line) && cents_at(p.p_AM, line);
}

// Credits that go or come beside it leave the sum of the check as it is.
void add_to_line(Posted& m, u16 line, i64 cents)
{
    const Prompts& p = Check::started()->pmt;
    for (const u16 column : {p.p_AM, p.p_NA}) put_worth(m, column, line, cents_at(column, line) + cents);
}

u16 line_of_rest()  // 0 = nothing is left
{
    u16 line = line_count(Check::started()->pmt.lines());
    while (line && !is_rest(line)) --line;
    return line;
}

// What a check on file has paid for nothing in particular is out as well.
i64 said_on(u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const bool is_out = Check::started()->record && !rlget(nullptr, p.p_PI, line);
    return is_out || is_rest(line) || is_said_beforehand(payments(), line) ? cents_at(p.p_AM, line) : 0;
}

struct Due {
    i64 open, percent, discount;
};
Due due_on(const Posted& m, const Invoice& invoice)
{
    const i64 open = open_amount(m, payments(), invoice);
    const i64 percent = std::llround(terms_discount(m, payments(), invoice) * double(hundred_percent));
    return {open, percent, share(percent, open - freight_of(m, invoice, percent), hundred_percent)};
}

// As people write a check: for what the bill comes to less its discount, or for several of them.
bool pays_all(const Posted& m, const Invoice& invoice, i64 said)
{
    const Due due = due_on(m, invoice);
    return invoice.purchase && due.open > 0 && (said > due.open || said == due.open - due.discount);
}

// What is out is out, but pays the right bill with that one's own discount.
void discount_anew(const Posted& m, const Invoice& invoice, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const i64 net = cents_at(p.p_NA, line);
    const auto [open, percent, discount] = due_on(m, invoice);
    if (!invoice.purchase || net <= 0 || open <= 0) return;
    for (const u16 column : {p.p_AM, p.p_DA}) set_line(column, line, "");
    put_cents(p.p_DP, line, percent);
    if (net >= open - discount) put_worth(m, p.p_AM, line, net + discount);
}

// What the bills above leave of it is for the next one, or stays with the payee.
void keep_rest(Posted& m, u16 line, i64 more)
{
    const cashout_static& b = *Check::started();
    const i64 rest = more + (is_rest(line) ? cents_at(b.pmt.p_AM, line) : 0);
    if (!is_rest(line)) make_room(b.pmt.lines(), line);
    if (rest <= 0 || line > most_payment_lines) {
        remove_line(b.pmt.lines(), line);
        return show_totals();
    }
    put_cents(b.pmt.p_AM, line, rest);
    note_proposed(b.pmt.p_AM, line);
    propose(b.pmt.p_DS, line, on_account);
    const GL prepaid = prepaid_on_file(m);
    set_account(b.pmt.p_IA, line, prepaid.gl ? prepaid : b.is_AP ? b.glap : b.glvendgross);
    compute_line(m, b.pmt.p_AM, line);
}

// False: the line stays as it is. One chosen from the list brings its own money, whatever was typed before.
bool place_invoice(Posted& m, const Invoice& invoice, u16 line, bool listed = false)
{
    const Prompts& p = Check::started()->pmt;
    if (invoice.is_void()) {
        message(MSGF_NOTE, "Invoice is voided");
        return false;
    }
    const DMA before = rlget(nullptr, p.p_PI, line);
    if (before != invoice.address() && (!may_pay_hold(invoice) || !may_pay_card(invoice))) return false;
    if (!rlget(nullptr, p.p_NM, 0)) {
        if (!may_pay(m, invoice.name())) return false;
        take_payee(m, invoice.name());
        show_name_notes(invoice.name(), rec::name::vendor);
        Check::started()->bad_name = 0;
    }
    // The money and text of a wrong one go with it, and those of the whole balance, which Enter had put there.
    const bool corrected = before ? before != invoice.address() : line == 1 && pays_balance(Check::started()->vendbal);
    const bool is_out = is_paid_out(m, line);
    const auto give_way = [line](u16 column) {
        set_line(column, line, "");
        forget_who_said(column, line);
    };
    if (corrected) {
        give_way(p.p_DS);
        static_cast<Check&>(m).drop_hay(line);
    }
    if (!is_out && said_on(line) && pays_all(m, invoice, worth_of(p.p_AM, line)))
        for (const u16 column : {p.p_AM, p.p_NA}) give_way(column);
    const i64 dropped = corrected && before ? drop_companions(m, payments(), before, line) : 0;
    if (is_out && dropped) add_to_line(m, line, dropped);
    if (is_out && corrected) discount_anew(m, invoice, line);
    if ((corrected || listed) && !is_out)
        for (const u16 column : {p.p_AM, p.p_DP, p.p_DA, p.p_NA}) give_way(column);
    const bool is_owed = invoice.purchase && invoice.name() == rlget(nullptr, p.p_NM, 0);
    if (line > 1 && is_owed && pays_balance(Check::started()->vendbal))
        clear_line(p.lines(), 1);                                    // that includes this one
    if (before != invoice.address()) put_account(p.p_IA, line, {});  // paid on another account it would stay open
    give_account(payments(), line, invoice, Check::started()->glap);
    if (!is_out && !cents_at(p.p_AM, line)) {  // a credit may have left nothing to pay: that is no discount
        put_worth(m, p.p_AM, line, open_amount(m, payments(), invoice));
        const std::optional<i64> back =
            invoice.purchase ? discount_given_back(m, payments(), invoice) : discount_on_refund(m, payments(), invoice);
        const double rate = invoice.purchase && !back ? terms_discount(m, payments(), invoice) : 0;
        const bool is_agreed = was_typed(p.p_DP, line) || was_typed(p.p_DA, line);
        if (back.value_or(0))
            put_worth(m, p.p_DA, line, *back);
        else if (!is_agreed)
            set_line(p.p_DA, line, "");
        if (!is_agreed) set_line(p.p_DP, line, rate == 0 ? ctext("") : ctext(sftobr(rate * double(hundred_percent))));
    }
    set_link(p.p_PI, line, invoice_number(invoice).c_str(), invoice.address());
    if (is_proposal(p.p_DS, line) || cmpb(text_of(p.p_DS, line), on_account) == 0)
        set_line(p.p_DS, line, ((invoice.purchase ? "" : "SI:") + invoice.description()).c_str());
    compute_line(m, is_out ? p.p_NA : p.p_PI, line);
    return true;
}

bool place_memo(Posted& m, const Invoice& memo, u16 line) { return place_invoice(m, memo, line); }

// The invoice with its memos. Answers the last line used, 0 = none.
u16 place_with_memos(Posted& m, const Invoice& invoice, u16 line, bool listed = false)
{
    const Prompts& p = Check::started()->pmt;
    const bool is_out = is_paid_out(m, line);
    const i64 said = listed ? 0 : said_on(line), all = total_of(p.p_NA);
    const bool was_for_all = line > 1 && pays_balance(Check::started()->vendbal) && was_typed(p.p_AM, 1);
    if (!place_invoice(m, invoice, line, listed)) return 0;
    static_cast<Check&>(m).discount_credits(line);  // that stood there before it
    const u16 own = static_cast<Check&>(m).placed(invoice, line);
    const u16 last = place_memos(m, payments(), invoice, own, place_memo);
    i64 credited = 0, off = 0;
    for (u16 n = u16(own + 1); n <= last; ++n) {
        credited += cents_at(p.p_NA, n);
        off -= worth_of(p.p_AM, n);
    }
    if (is_out && credited) {
        add_to_line(m, line, -credited);
        show_totals();
    } else if (said > 0 && off > 0 && cents_at(p.p_AM, line) == said) {  // a part, which the credits pay beside it
        const i64 open = open_amount(m, payments(), invoice);
        put_worth(m, p.p_AM, line, worth_of(p.p_AM, line) + std::clamp<i64>(off, 0, std::max<i64>(open, 0)));
        compute_line(m, p.p_AM, line);
    }
    i64 paid = 0;
    for (u16 n = line; n <= own; ++n) paid += cents_at(p.p_AM, n);
    const bool is_more = was_for_all || (said && (said > paid || m.block.record));
    const u16 rest = line_of_rest();
    if (is_more || rest) keep_rest(m, rest ? rest : u16(last + 1), all - total_of(p.p_NA));
    return rest && rest < last && !is_rest(rest) ? u16(last - 1) : last;  // nothing is left above it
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
    const auto is_open = [](const Invoice& invoice) {
        return !invoice.is_void() && !(invoice.flags() & rec::doc::f_paid);
    };
    const auto is_paid_here = [](const Invoice& invoice) {
        const u16 column = Check::started()->pmt.p_PI;
        u16 other = rllin(nullptr, column);
        while (other && rlget(nullptr, column, other) != invoice.address()) --other;
        return other != 0;
    };
    put_first(is_open);
    put_first([&](const Invoice& invoice) { return is_open(invoice) && !is_paid_here(invoice); });  // for two orders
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

void take_number(Posted& m, const std::string& number, u16 line)
{
    const Prompts& p = Check::started()->pmt;
    const std::vector<DMA> candidates = invoices_numbered(m, number, line);
    Invoice chosen;
    for (const DMA address : candidates) {
        Invoice invoice = read_invoice(m, address);
        if (!invoice) continue;
        const DMA payee = rlget(nullptr, p.p_NM, 0);
        const bool may_ask = static_cast<Check&>(m).pays_for_others();
        if (payee && invoice.name() != payee &&
            !(may_ask && user_agrees("Purchase invoice has different vendor. Pay anyway")))
            continue;
        chosen = std::move(invoice);
        break;
    }
    if (!chosen) chosen = sales_invoice(m, number);
    if (!chosen) {
        message(candidates.empty() ? MSGF_NOTE : MSGF_TIMED, why_refused(m, line).c_str());
        rlput(nullptr, p.p_PI, line, 0);
        m.pws->G_control |= GC_STAY;
        hold_refused_entry(m.pws);
        return;
    }
    const bool lacks_payee = !rlget(nullptr, p.p_NM, 0) && pays_documents(payments());  // he was emptied
    const u16 last = place_with_memos(m, chosen, line);
    if (last && lacks_payee) static_cast<Check&>(m).pay_own_parts();
    if (!last) {
        set_link(p.p_PI, line, "", 0);
        m.pws->G_control |= GC_STAY;
        hold_refused_entry(m.pws);
    } else if (goes_on(m.pws)) {
        go_on_behind(m, payments(), last);
    }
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

// Without an invoice the first line pays what the vendor is owed.
void pay_on_account(Posted& m, u16 line)
{
    cashout_static& b = *Check::started();
    const Prompts& p = b.pmt;
    rlput(nullptr, p.p_PI, line, 0);
    if (!goes_on(m.pws) || line != 1 || cents_at(p.p_AM, 1) || rlget(nullptr, p.p_IN, 1)) return;  // it buys goods
    if (was_typed(p.p_IA, 1)) return;                   // an expense, of which the amount is still to be said
    b.vendbal = owed_to(m, rlget(nullptr, p.p_NM, 0));  // another check may have paid him since he was typed
    if (!b.vendbal || pays_documents(payments()) || !begin_change(m)) return;  // what is owed includes those invoices
    const OwedOn owed = where_owed(m, payments(), rlget(nullptr, p.p_NM, 0), b.vendbal, b.glap);
    if (!owed.documents.empty()) return static_cast<Check&>(m).pay_each(owed.documents);
    if (!may_pay_balance(m)) return;
    put_worth(m, p.p_AM, 1, b.vendbal);
    note_proposed(p.p_AM, 1);
    propose(p.p_DS, 1, on_account);
    set_account(p.p_IA, 1, owed.account);
    compute_line(m, p.p_PI, 1);
}

}  // namespace

std::string why_refused(Posted& m, u16 line)
{
    const std::string number = text_in(nullptr, Check::started()->pmt.p_PI, line);
    return invoices_numbered(m, number, line).empty() ? "Invoice not found" : "Invoice does not belong to vendor";
}

void Check::enter_invoice() { enter_invoices(*this, payments(), {drop_line, pay_on_account, take_number}); }

Invoice Check::invoice_numbered(const std::string& number, u16 line)
{
    const std::vector<DMA> bills = invoices_numbered(*this, number, line);  // his come first
    Invoice bill = bills.empty() ? Invoice() : read_invoice(*this, bills.front());
    return bill && bill.name() == rlget(nullptr, pmt.p_NM, 0) ? std::move(bill) : sales_invoice(*this, number);
}

u16 Check::place(const Invoice& invoice, u16 line, bool is_listed)
{
    return place_with_memos(*this, invoice, line, is_listed && !is_rest(line) && !block.record);  // that is out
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
    const bool has_own_part = !invoice || !invoice.parts.empty();
    if (has_own_part || block.record || was_typed(p_.p_AM, line) || was_typed(p_.p_NA, line)) return;
    put_worth(*this, p_.p_AM, line, open_amount(*this, payments(), invoice) + worth_of(p_.p_AM, line));
    compute_line(*this, p_.p_AM, line);
}

// An invoice owes each of its names his own part. What nobody has typed is proposed as if this one had been named at once.
void Check::pay_own_parts()
{
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PI); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_PI, line));
        if (invoice.parts.empty()) continue;
        const bool is_out = is_paid_out(*this, line);
        const bool is_said = is_out || was_typed(p_.p_AM, line) || was_typed(p_.p_NA, line);
        if (!is_out) drop_companions(*this, payments(), invoice.address(), line);
        for (const u16 column : {p_.p_AM, p_.p_DP, p_.p_DA, p_.p_NA})
            if (!is_said && !was_typed(column, line)) set_line(column, line, "");
        if (!was_typed(p_.p_DS, line)) set_line(p_.p_DS, line, "");
        if (!was_typed(p_.p_IA, line)) put_account(p_.p_IA, line, {});
        if (!was_typed(p_.p_SK, line)) drop_hay(line);
        line = std::max(line, place_with_memos(*this, invoice, line));
    }
}

}  // namespace trade::checks
