// The invoice that a memo corrects: found by its number or in a list, and copied into an empty memo.
#include "memos.h"
#include "orders.h"
#include "../document/unit_prices.h"
#include "walk.h"
#include "rec/gl.h"

namespace trade
{

Invoice Memo::credited() const { return read_invoice(dbcur, rlget(nullptr, pmt.p_TO, 0)); }

bool Memo::has_lines() const
{
    for (u16 line = 1, last = used_lines(); line <= last; ++line)
        for (const u16 column : {pmt.p_QO, pmt.p_DS, pmt.p_XP})
            if (!is_blank(text_of(column, line))) return true;
    return false;
}

// ---- Finding it

DMA Memo::pick_invoice(const std::string& begins)
{
    PickList list(pws, {{"Date", COL_DATE, 70},
                        {"Invoice", COL_TEXT, 120},
                        {"Description", COL_TEXT, 250},
                        {"Balance", COL_MONEY, 120}});
    constexpr u16 flags_column = 3;
    reset_ctrlc();
    for (Walk entries(dbcur, gbl->tjix3[dbcur], kind.entry_kind, rlget(nullptr, pmt.p_NM, 0));
         const DMA entry : entries) {
        if (list.user_is_done() || ctrlc()) break;
        if (entries.column<u16>(flags_column) & (TJ_PAID | TJ_SECOND)) continue;
        const Record record(rcredf(dbcur, entry, gbl->tjfile[dbcur]));
        const Invoice invoice = read_invoice(dbcur, record ? rlget(record, rec::tj::document, 1) : 0);
        if (!invoice || invoice.is_void() || invoice.is_memo() || invoice.flags() & rec::doc::f_paid) continue;
        const std::string number = number_of(invoice);
        if (cmpbn(begins.c_str(), number.substr(0, begins.size()).c_str())) continue;
        list.add(invoice.address(), {short_date(invoice.date()).c_str(), number.c_str(),
                                     ((invoice.is_layaway() ? "(LAYAWAY)-" : "") + invoice.description()).c_str(),
                                     listed_amount(invoice.total() - invoice.paid(), "###,###,###^##-").c_str()});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED,
            ledger.purchases ? "No invoices found for this vendor." : "No unpaid invoices for this customer");
    return 0;
}

DMA Memo::find_invoice(const std::string& number)
{
    if (!ledger.purchases) return find_text(dbcur, gbl->siix1[dbcur], number.c_str());
    return bill_numbered(dbcur, number.c_str(), rlget(nullptr, pmt.p_NM, 0), false);
}

bool Memo::may_correct(const Invoice& invoice)
{
    std::string why;
    if (!invoice)
        why = "Invoice not found";
    else if (invoice.name() != rlget(nullptr, pmt.p_NM, 0))
        why = std::string("Invoice doesn't belong to this ") + ledger.party;
    else if (invoice.is_memo())
        why = "Can't select another debit/credit invoice";
    else if (const char* const refused = why_not_credited(invoice))
        why = refused;
    if (!why.empty()) message(MSGF_TIMED, why.c_str());
    return why.empty();
}

DMA Memo::choose_invoice(const std::string& begins)
{
    if (rlget(nullptr, pmt.p_NM, 0)) return pick_invoice(begins);
    const std::string party = ledger.party;
    message(MSGF_TIMED, ("You must enter a " + party + " ID in the\r" + party + " field before using *.").c_str());
    return 0;
}

void Memo::enter_invoice()
{
    const bool wants_list = pws->G_action == EXIT_CHAR && pws->G_lastkey == KEY_STAR;
    if (!wants_list && (leads_elsewhere(pws) || !(pws->G_control & GC_CHANGED))) return;
    if (is_looked_for(*this) || (wants_list ? !begin_change(*this) : change_refused(*this))) return;
    uchar typed[32];
    rmvwhite(cpn(pws->G_kout, typed, 29));
    const std::string all = reinterpret_cast<char*>(typed), number = all.substr(0, all.find('*'));
    const bool in_list = wants_list || all.ends_with('*');
    if (number.empty() && !in_list) return set_link(pmt.p_TO, 0, "", 0);
    const DMA before = rlget(nullptr, pmt.p_TO, 0), found = in_list ? choose_invoice(number) : find_invoice(number);
    const bool stays = in_list && !found;  // the list was left without a choice, or there is none
    const Invoice invoice = read_invoice(dbcur, stays ? before : found);
    if (stays ? !invoice : !may_correct(invoice)) {
        set_link(pmt.p_TO, 0, "", 0);
        pws->G_control |= GC_STAY;
        return hold_refused_entry(pws);
    }
    set_link(pmt.p_TO, 0, number_of(invoice).c_str(), invoice.address());
    if (wants_list) pws->G_action = EXIT_ENTER;  // on to the lines, as when its number is typed
    if (!brings_lines(invoice) && has_lines()) return follow_invoice(invoice);
    if (!has_lines()) drop_lines();  // an account alone
    copy_invoice(invoice);
}

// ---- Copying it

void Memo::copy_line(const Filed& invoice, u16 from, u16 to)
{
    const i64 amount = posted_amount(invoice, ledger.line, from);
    const uchar* const words = fdget(invoice.document, ledger.description, from);
    const DocumentSlots& slots = document_slots(dbcur, invoice.document->MMD_RCD->RCD_fl);
    set_line(pmt.p_DS, to, is_blank(words) ? ctext(words_of(invoice.document, slots, from).c_str()) : ctext(words));
    const uchar* const price = fdget(invoice.document, ledger.price, from);
    const Quantity sold = quantity_in(fdget(invoice.document, ledger.quantity, from));
    const i64 worth = std::abs(amount);
    set_line(pmt.p_UP, to, price);
    // Something was given off: a part of it comes back at what was paid for it.
    if (!is_blank(price) && sold && std::abs(price_of_all(filed_price(price), sold)) != worth)
        put_price_for(pmt.p_UP, to, worth, abs(sold));
    put_cents(pmt.p_XP, to, ledger.purchases ? amount : -amount);
    if (const GL account = account_posted(invoice, ledger.line, from); account.gl) set_account(pmt.p_AC, to, account);
}

// What was paid at once left a bank account, where nothing is owed.
void Memo::copy_rest(const Filed& invoice, u16)
{
    const DMA owed_on = account_posted(invoice, ledger.total_line, 1).gl;
    if (!(account_type(dbcur, owed_on) & rec::gl::f_cash)) show_posted_account(invoice, ledger.total_line, 1, pmt.p_TN);
    show_totals(true);
}

// Below what the clerk has added himself.
void Memo::copy_invoice(const Invoice& corrected)
{
    const Filed invoice{corrected.record, corrected.entry};
    MMD* const document = invoice.document;
    const u16 above = used_lines();
    for (u16 i = 0; i < block.row_count; ++i) {
        const Mapped& row = block.rows[i];
        const bool is_copied = row.slot.as == As::item || (row.slot.as == As::text && row.prompt != pmt.p_NO);
        const bool is_head = row.slot.find == Find::user && list_of(row.prompt) != list_of(pmt.p_QO);
        if (is_copied) show_row(*this, document, row, is_head ? u16(0) : above);
    }
    const u16 last = std::max({fdlin(document, ledger.line), fdlin(document, ledger.quantity),
                               fdlin(document, ledger.description), rllin(document, ledger.goods.item)});
    for (u16 line = 1; line <= last; ++line) {
        set_line(pmt.p_QO, u16(above + line), fdget(document, ledger.quantity, line));
        copy_line(invoice, line, u16(above + line));
    }
    block.payment = terms_in(fdget(document, ledger.terms, 1));
    copy_rest(invoice, u16(above + last));
    if (above) show_totals();
}

}  // namespace trade
