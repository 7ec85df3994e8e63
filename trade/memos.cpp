// Memos on their screens: an empty one, one from file, in lists and in searches.
#include "memos.h"
#include "rec/company.h"
#include "rec/name.h"

namespace trade
{

static_assert(rec::item_si::paid == rec::item_pi::paid && rec::item_si::status == rec::item_pi::status);

Memo::Memo(const MemoLedger& l, PWS* p, u16 db, memo_static& b, memo_pmt& prompts)
    : MovingDocument(b.is_debit ? l.debit : l.credit, p, db, b, prompts), ledger(l), block(b), pmt(prompts)
{
}

// ---- Credit or debit

// What is handed down from another screen says it, else the screen's own argument.
void choose_memo(PWS* pws, memo_static& block, const MemoLedger& ledger)
{
    const PWS* const parent = pws->parentPWS;
    const DMA handed = parent ? parent->G_SuperEditDMA.load() : 0;
    const u16 dbcur = pws->G_dbapl;
    const Record memo(handed ? rcredf(dbcur, handed, (KRT_get_global()->*ledger.credit.file)[dbcur]) : nullptr);
    const u16 status = ledger.credit.status.of(memo);
    if (status & rec::doc::f_memo)
        block.is_debit = (status & rec::doc::f_debit_memo) != 0;
    else if (pws->G_arg[0])
        block.is_debit = std::toupper(pws->G_arg[0]) == 'D';
}

void Memo::show_kind()
{
    set(pmt.p_DC, block.is_debit ? "DEBIT" : "CREDIT");
    gbl->is_credit_memo = !block.is_debit;  // for scripts
    gbl->is_debit_memo = block.is_debit;
}

void Memo::become(bool debit)
{
    if (debit == (block.is_debit != 0)) return show_kind();
    block.is_debit = debit;
    show_kind();
    const u32 letters = btflag(text_of(pmt.p_FL)) & ~u32(rec::doc::f_memo);
    set(pmt.p_FL, flagtb(letters | (debit ? ledger.debit : ledger.credit).state));
    if (block.record) return;
    uchar number[102];
    set(pmt.p_NO, next_number(dbcur, counter(), number, 99));
}

void Memo::enter_kind()
{
    if (is_looked_for(*this) || leads_elsewhere(pws) || change_refused(*this)) return;
    become(std::toupper(pws->G_kout[0]) != 'C');
}

// Invoices share the file, and the other kind of memo has its own mode.
void Memo::enter_number()
{
    const DMA found = numbered(pws->G_kout);
    const Record filed(found && found != block.address ? rcredf(dbcur, found, file()) : nullptr);
    if (!filed || is_mine(*this, found)) return document::enter_number(*this);
    if (something_typed(*this, pmt.p_NO)) return;  // it is that of a new memo, and raised when it is filed
    if (is_hidden(filed))
        message(MSGF_NOTE | MSGF_LOG, "This memo belongs to another\rsalesman. You may not view it.");
    else
        message(MSGF_NOTE | MSGF_LOG, (std::string("Can't edit ") + ledger.invoice + " or " +
                                       (block.is_debit ? "credit" : "debit") + " memo with this screen")
                                          .c_str());
    pws->G_control &= ~GC_CHANGED;
    set(pmt.p_NO, pws->G_old_kout);
    go_to(pws, pmt.p_NO);
}

// ---- An empty one

void Memo::put_defaults()
{
    block.lines_of = 0;
    show_kind();
    set(pmt.p_FL, flagtb(kind.state));
    set_account(pmt.p_TN, 0, block.total_account);
    block.line_account = block.usual_account;
    block.payment = terms_in(fdget(block.company_defaults, rec::company::values, u16(ledger.company_terms)));
}

// ---- From file

void Memo::show_invoices()
{
    for (u16 line = 1; line <= rllin(block.record, ledger.memos); ++line) {
        const Invoice invoice = read_invoice(dbcur, rlget(block.record, ledger.memos, line));
        if (invoice.record) set_link(pmt.p_TO, line, number_of(invoice).c_str(), invoice.address());
    }
}

void Memo::show_own()
{
    MMD* const memo = block.record;
    const Filed filed{memo, block.entry};
    block.lines_of = rlget(memo, ledger.memos, 1);
    block.is_debit = (status() & rec::doc::f_debit_memo) != 0;
    show_kind();
    show_invoices();
    block.line_account = block.usual_account;
    block.payment = terms_in(fdget(memo, ledger.terms, 1));
    put_cents(pmt.p_PD, 0, owed() * fixget<i64>(memo, rec::item_si::paid));
    for (u16 line = 1; line <= fdlin(memo, ledger.quantity); ++line)
        if (const uchar* const quantity = fdget(memo, ledger.quantity, line); !is_blank(quantity))
            set_line(pmt.p_QO, line, quantity_text(stored() * quantity_in(quantity)).c_str());
    if (!filed.entry) return;
    const Record name = show_posted_name(*this, filed);
    set(pmt.p_POUND, address_line(name).c_str());
    const u16 lines =
        std::max({fdlin(memo, ledger.line), fdlin(memo, ledger.quantity), rllin(memo, ledger.goods.item)});
    for (u16 line = 1; line <= lines; ++line) {
        put_cents(pmt.p_XP, line, -stored() * posted_amount(filed, ledger.line, line));
        show_posted_account(filed, ledger.line, line, pmt.p_AC);
        show_line(filed, line);
    }
    for (const u16 total : {pmt.p_TT, pmt.p_GT})
        put_cents(total, 0, stored() * posted_amount(filed, ledger.total_line, 1), "0");
    set_account(pmt.p_TN, 0, account_with(name ? linked(dbcur, name, ledger.role) : Record()));
    show_posted_account(filed, ledger.total_line, 1, pmt.p_TN);
}

std::string Memo::described_by() const { return name_on(pmt.p_POUND); }

// ---- In lists and searches

PickList Memo::make_list() const
{
    return PickList(pws, {{"Date", COL_DATE, 70},
                          {"Invoice", COL_ID, 90},
                          {"Name", COL_TEXT, 180},
                          {"Description", COL_TEXT, 200},
                          {"Amount", COL_MONEY, 100}});
}

void Memo::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const memo = filed.document;
    const std::string amount =
        kind.status.of(memo) & STATUS_VOID ? "      **VOID**" : listed_amount(posted_total(filed), "###,###,###^##-");
    const Record name = filed.entry ? name_of(dbcur, filed.entry) : Record();
    list.add(address, {short_date(date_of(filed)).c_str(), fdget(memo, kind.number, 1),
                       name ? ctext(fdget(name, rec::name::full_name, 1)) : ctext(""),
                       fdget(memo, ledger.description, 1), amount.c_str()});
}

// Keys are typed as the screen shows amounts.
i32 Memo::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest key(block.sr, dbcur);
    MMD* const memo = filed.document;
    if (prompt_number == pmt.p_QO)
        return KeyTest::any_of(fdlin(memo, ledger.quantity), [&](u16 line) {
            const uchar* const quantity = fdget(memo, ledger.quantity, line);
            const std::string text = is_blank(quantity) ? "" : quantity_text(stored() * quantity_in(quantity));
            return key.decimals(reinterpret_cast<const uchar*>(text.c_str()));
        });
    if (prompt_number == pmt.p_XP)
        return KeyTest::any_of(fdlin(memo, ledger.line), [&](u16 line) {
            return key.number(-stored() * posted_amount(filed, ledger.line, line));
        });
    const i64 on_account = stored() * posted_amount(filed, ledger.total_line, 1);
    if (prompt_number == pmt.p_TT) return key.number(on_account);
    if (prompt_number == pmt.p_GT)
        return key.number(on_account + (ledger.cash_line ? stored() * posted_amount(filed, ledger.cash_line, 1) : 0));
    if (prompt_number == pmt.p_PD) return key.number(owed() * fixget<i64>(memo, rec::item_si::paid));
    return 1;
}

void Memo::resolve_key(u16 prompt_number)
{
    if (prompt_number != pmt.p_TO) return;
    if (ledger.purchases)
        resolve_number(block.sr, dbcur, {gbl->piix1[dbcur], gbl->piix4[dbcur]});
    else
        resolve_number(block.sr, dbcur, {gbl->siix1[dbcur]});
}

}  // namespace trade
