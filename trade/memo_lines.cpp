// What is typed on a memo: whom it is for, its lines and accounts.
#include "memos.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace trade
{

void Memo::look_up(u16 prompt_number)
{
    if (prompt_number == pmt.p_NM) enter_name();
    if (prompt_number == pmt.p_TO) enter_invoice();
    if (prompt_number == pmt.p_AC || prompt_number == pmt.p_TN || prompt_number == Posted::pmt.p_PC) enter_account();
}

// ---- Whom it is for

void Memo::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != pmt.p_NM) {  // the salesman
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, 3, chosen);
        return;
    }
    const DMA before = rlget(nullptr, pmt.p_NM, 0);
    Record name;
    if (const Record party = enter_partner(*this, ledger.role, ledger.party, pmt.p_POUND, name))
        take_party(party, before);
}

bool Memo::stays_on_accounts(DMA before) const
{
    return block.record && (rlget(nullptr, pmt.p_NM, 0) == before || rlget(nullptr, pmt.p_TO, 0));
}

void Memo::take_terms(const std::string& agreed)
{
    const bool keeps_own = block.record && !has_other_name(*this);
    std::string terms = keeps_own ? text_in(block.record, ledger.terms) : agreed;
    if (terms.empty()) terms = text_in(block.company_defaults, rec::company::values, u16(ledger.company_terms));
    block.payment = terms_in(terms.c_str());
}

// ---- Accounts

bool Memo::allows_account(u16 prompt_number, u32 type)
{
    if (prompt_number == pmt.p_TN && ledger.purchases && !(type & rec::gl::f_payable))
        message(MSGF_TIMED, "Account type should be ACCOUNTS PAYABLE");
    return true;
}

void Memo::enter_account()
{
    if (pws->G_action == EXIT_DELETE_LINE) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    const u32 type = fixget<u32>(record, rec::gl::type);
    if (!allows_account(column, type)) return refuse_account(*this, column, line);
    put_account(column, line, account);
    const u32 owed_on = rec::gl::f_prepayment | (ledger.purchases ? rec::gl::f_payable : rec::gl::f_receivable);
    if (column == pmt.p_AC && !(type & owed_on) && !comes_into_stock(dbcur, linked_goods(pmt.p_IN, line), account.gl))
        block.line_account = account;
}

}  // namespace trade
