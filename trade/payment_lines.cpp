// Naming invoices on the lines of a check or receipt: their memos come along, and their terms discount them.
#include "../document/doubled_line.h"
#include "../document/proposals.h"
#include "payments.h"
#include "vendors.h"
#include "../document/unit_prices.h"
#include "rec/cd.h"
#include "rec/doc.h"
#include "rec/inv.h"
#include "rec/name.h"

namespace trade
{

static bool is_on_lines(const Payments& p, DMA document)
{
    for (u16 line = 1; line <= rllin(nullptr, p.documents); ++line)
        if (rlget(nullptr, p.documents, line) == document) return true;
    return false;
}

bool goes_on(const PWS* pws) { return pws->G_action <= EXIT_NEXT && pws->G_action != EXIT_UP; }

// A number that was typed counts however its prompt is left, also by a click or F10: else it would stand there and pay
// nothing.
static bool enters_invoice(const PWS* pws)
{
    switch (pws->G_action) {
        case EXIT_ESC:
        case EXIT_SPLIT_LINE:
        case EXIT_HELP:
        case EXIT_JOIN_LINE:
        case EXIT_COPY_ROW:
        case EXIT_COPY_LINE:
        case EXIT_SEARCH:
            return false;
        default:
            return goes_on(pws) || (pws->G_control & GC_CHANGED && !leads_elsewhere(pws));
    }
}

bool refuse_line(Posted& m, const Payments& p, u16 line)
{
    if (line <= most_payment_lines) return false;
    message(p.told_beyond_last_line.flags, p.told_beyond_last_line.text);
    clear_line(p.run, line);
    go_to(m.pws, m.pws->G_prompt, u16(line - 1));
    return true;
}

// Who gives back what he had paid in part gets no more than that: the rest of its invoice comes along. Empty: he owes
// nothing of it, or never paid it.
static Invoice owed_beside(const Posted& m, const Payments& p, const Invoice& memo)
{
    Invoice corrected = memo.purchase == p.pays_purchases ? Invoice() : corrected_by(m, memo);
    if (!corrected || corrected.is_void() || corrected.name() != memo.name() || !corrected.paid()) return {};
    const i64 owed = open_amount(m, p, corrected), credit = p.turned(memo, memo.total() - memo.paid());
    return owed < 0 && owed + credit > 0 ? std::move(corrected) : Invoice();
}

std::vector<Invoice> memos_to_place(const Posted& m, const Payments& p, const Invoice& invoice, u16 line)
{
    std::vector<Invoice> wanted;
    if (rlget(nullptr, p.documents, u16(line + 1))) return wanted;
    if (invoice.is_memo()) {
        if (Invoice owed = owed_beside(m, p, invoice); owed && !is_on_lines(p, owed.address()))
            wanted.push_back(std::move(owed));
        return wanted;
    }
    const u16 memos = invoice.memos();
    for (u16 i = 1; i <= rllin(invoice.record, memos); ++i) {
        Invoice memo = read_invoice(m.dbcur, rlget(invoice.record, memos, i));
        if (!memo || memo.is_void() || memo.flags() & rec::doc::f_paid || is_on_lines(p, memo.address())) continue;
        if (memo.name() != invoice.name()) continue;  // the invoice became another's since
        wanted.push_back(std::move(memo));
    }
    return wanted;
}

u16 PayingDocument::place_memos(const Invoice& invoice, u16 line)
{
    const Payments p = columns();
    for (const Invoice& memo : memos_to_place(*this, p, invoice, line)) {
        if (rlget(nullptr, p.documents, u16(line + 1)) || refuse_line(*this, p, u16(line + 1))) break;
        make_room(p.run, u16(line + 1));
        if (!place_alone(memo, u16(line + 1))) break;
        note_proposed(p.documents, ++line);
    }
    return line;
}

// The cursor goes on to the next line that waits for an invoice, behind the memos that came along.
static void go_on_behind(const Posted& m, const Payments& p, u16 line)
{
    do ++line;
    while (rlget(nullptr, p.documents, line) && was_proposed(p.documents, line));
    go_to(m.pws, p.documents, line);
}

void drop_companions(const Payments& p, u16 line)
{
    for (const u16 next = u16(line + 1); rlget(nullptr, p.documents, next) && was_proposed(p.documents, next);)
        remove_line(p.run, next);
}

bool copy_line(Posted& m, const Payments& p)
{
    PWS* const pws = m.pws;
    const u16 line = pws->G_fldlin, next = u16(line + 1);
    if (!wants_double(pws, p.run)) return false;
    if (line_count(p.run) >= most_payment_lines) {
        message(p.told_beyond_last_line.flags, p.told_beyond_last_line.text);
        return true;
    }
    double_columns(m.block, p.run, line);
    if (rlget(nullptr, p.documents, line)) {  // an invoice is paid once
        clear_line({p.documents, p.documents}, next);
        clear_line({p.amounts, u16(p.accounts - 1)}, next);
    }
    return true;
}

// As the list shows it, and the line: "CN:P201".
static std::string without_mark(std::string number)
{
    for (const std::string_view mark : {"CN:", "SI:", "ARCM:", "ARDM:"})
        if (number.starts_with(mark)) return number.substr(mark.size());
    return number;
}

void PayingDocument::enter_invoice()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return drop_line(line);
    const bool wants_list = pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR;
    if (!wants_list && !enters_invoice(pws)) return;
    if (wants_list ? !begin_change(*this) : change_refused(*this)) return;
    if (refuse_line(*this, columns(), line)) return;
    uchar typed[32];
    rmvwhite(cpn(pws->G_kout, typed, 29));
    if (wants_list || cmpb(typed, "*") == 0)
        pick_invoices(line);
    else if (!typed[0])
        pay_on_account(line);
    else if (const u16 last = take_number(without_mark(reinterpret_cast<char*>(typed)), line)) {
        if (goes_on(pws)) go_on_behind(*this, columns(), last);
        balance();
    } else {
        rlput(nullptr, columns().documents, line, 0);
        pws->G_control |= GC_STAY;
        hold_refused_entry(pws);
    }
}

Invoice corrected_by(const Posted& m, const Invoice& memo)
{
    return memo.is_memo() ? read_invoice(m.dbcur, rlget(memo.record, memo.memos(), 1)) : Invoice();
}

i64 extension(const Invoice& invoice, u16 line)
{
    return price_of_all(filed_price(fdget(invoice.record, invoice.at->price, line)),
                        quantity_in(fdget(invoice.record, invoice.at->quantity, line)));
}

Record undiscounted_item(u16 dbcur, const Invoice& invoice, u16 line)
{
    Record item(rcredf(dbcur, rlget(invoice.record, invoice.at->item, line), gbl->invfile[dbcur]));
    const bool takes_none = item && fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_discount;
    return takes_none ? std::move(item) : Record();
}

i64 undiscounted_goods(u16 dbcur, const Invoice& sale)
{
    i64 sum = 0;
    for (u16 line = 1; !sale.purchase && line <= rllin(sale.record, sale.at->item); ++line)
        if (undiscounted_item(dbcur, sale, line)) sum += extension(sale, line);
    return sum;
}

static double rate_today(const Posted& m, const Invoice& agreed)  // for a payment on the day of the screen
{
    uchar date[10];
    term_struct terms = terms_in(agreed.terms().c_str());
    if (agreed.at->on_vendors_terms) {
        const Record name(rcredf(m.dbcur, agreed.name(), gbl->namefile[m.dbcur]));
        const Record vendor = name ? linked(m.dbcur, name, rec::name::vendor) : Record();
        terms = terms_in(agreed_with(vendor).terms.c_str());
    }
    double rate = 0;
    calc_discount(&terms, stodt2000(agreed.date(), date), text_of(m.pmt.p_DT), &rate);
    return rate;
}

// Of what others have paid.
static double rate_taken(const Posted& m, const Invoice& invoice)
{
    i64 paid = 0, discounts = 0;
    std::set<DMA> known{m.block.address};
    for (u16 n = 1; n <= rllin(invoice.record, invoice.payments()); ++n) {
        const DMA address = rlget(invoice.record, invoice.payments(), n);
        const Record payment(address && known.insert(address).second ? rcred(m.dbcur, address) : nullptr);
        if (!payment || fixget<u16>(payment, rec::cd::status) & STATUS_VOID) continue;
        const Record entry = entry_of(m.dbcur, payment);
        for (u16 line = 1; entry && line <= rllin(payment, rec::cd::document); ++line) {
            if (rlget(payment, rec::cd::document, line) != invoice.address()) continue;
            paid += posted_amount({payment, entry}, rec::cd::line, line);
            discounts -= posted_amount({payment, entry}, rec::cd::disc_line, line);
        }
    }
    return paid ? std::clamp(double(discounts) / double(paid), 0., 1.) : 0;
}

// What a memo takes off an invoice is worth what is paid for that. Of one that is paid money can only come back, with the
// discount that it had.
double terms_discount(const Posted& m, const Payments& p, const Invoice& invoice)
{
    const bool is_all_freight = invoice.freight() > 0 && invoice.freight() >= invoice.total();
    if (invoice.flags() & invoice.at->no_discount || is_all_freight) return 0;
    const Invoice corrected = corrected_by(m, invoice);
    const bool stands = corrected && !corrected.is_void();
    if (!stands && invoice.flags() & rec::doc::f_credit_memo) return 0;  // given as it stands, for no invoice
    const Invoice& agreed = stands ? corrected : invoice;
    const bool is_paid = agreed.total() > 0 && agreed.paid() >= agreed.total() && !is_on_lines(p, agreed.address());
    if (is_paid) return rate_taken(m, agreed);
    const i64 freight = stands && agreed.purchase ? std::max<i64>(agreed.freight(), 0) : 0;
    return freight ? rate_today(m, agreed) * (1 - double(freight) / double(agreed.total())) : rate_today(m, agreed);
}

// Discounts that were proposed go by the day on which the money came, also when that is typed last.
void PayingDocument::enter_day()
{
    enter_date(*this);
    const Payments p = columns();
    for (u16 line = 1; !block.record && line <= rllin(nullptr, p.documents); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p.documents, line));
        if (!invoice || invoice.purchase != p.pays_purchases) continue;
        const i64 discount = std::abs(cents_at(p.discounts, line));
        if (terms_discount(*this, p, invoice) == 0 ? discount > let_go : discount == 0) propose_anew(line);
    }
}

}  // namespace trade
