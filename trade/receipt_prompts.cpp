// The head of a receipt and the accounts of its lines.
#include "receipts.h"
#include "../document/proposals.h"
#include "rec/ar.h"
#include "rec/gl.h"
#include "rec/name.h"

namespace trade::receipts
{

namespace
{

GL account_of_customer(MMD* customer, bool is_income)
{
    const cashin_static& b = *Receipt::started();
    GL account;
    GetSubrelGL(0, customer, is_income ? rec::ar::sales_account : rec::ar::receivable_account, 1, &account, nullptr);
    if (account.gl) return account;
    return is_income ? b.Rglinc : b.glar;
}

// Where money without an invoice goes: to what the customer owes, or to income when he always pays at once. He may owe from
// before that was agreed.
GL account_of_customer(MMD* customer)
{
    const bool pays_cash =
        fixget<i64>(customer, rec::ar::balance) <= 0 && (terms_flags(fdget(customer, rec::ar::terms, 1)) & TERMS_CASH ||
                                                         fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only);
    return account_of_customer(customer, pays_cash);
}

void tell_status(MMD* customer)
{
    const u16 flags = fixget<u16>(customer, rec::ar::flags);
    if (flags & rec::ar::f_hold) message(MSGF_NOTE | MSGF_LOG, "Customer has status of 'OBTAIN AUTHORIZATION'");
    if (flags & rec::ar::f_cash_only) message(MSGF_NOTE | MSGF_LOG, "Customer has status of 'CASH ONLY'");
}

// Income that the clerk has typed for a line is linked to its description: whoever pays, it is no money of his.
void keep_typed_income(u16 line, DMA account) { rlput(nullptr, Receipt::started()->pmt.p_DS, line, account); }

// Lines without an invoice that stand where the money of the customer before belonged.
void move_lines(const GL& from, const GL& to)
{
    const Prompts& p = Receipt::started()->pmt;
    for (u16 line = 1, last = line_count(p.lines()); line <= last; ++line)
        if (!rlget(nullptr, p.p_SI, line) && from.gl && rlget(nullptr, p.p_IA, line) == from.gl &&
            rlget(nullptr, p.p_DS, line) != from.gl)
            set_account(p.p_IA, line, to);
}

Record customer_of(const Posted& m, MMD* name)
{
    const DMA link = name ? rlget(name, rec::name::customer, 0) : 0;
    return Record(rcredf(m.dbcur, link, gbl->arfile[m.dbcur]));
}

}  // namespace

bool Receipt::pays_balance() const
{
    return own_.custbal && !block.record && !own_.fixed_cr_amount && !rlget(nullptr, p_.p_SI, 1) &&
           is_blank(text_of(p_.p_DS, 1)) && worth_of(p_.p_AM, 1) == own_.custbal;
}

bool Receipt::drop_balance()
{
    if (!pays_balance()) return false;
    if (was_typed(p_.p_AM, 1)) {  // that has come, whatever it is for
        put_cents(p_.p_RA, 0, cents_at(p_.p_AM, 1));
        own_.fixed_cr_amount = 1;
    }
    remove_line(p_.lines(), 1);
    balance();
    return true;
}

// A check that comes back is owed, also by whoever always pays at once.
GL account_without_invoice(const Posted& m, bool comes_back)
{
    const cashin_static& b = *Receipt::started();
    const bool is_usual =
        account_text(b.Rglcustgross) == account_text(b.of_customer);  // else the clerk has typed another
    const DMA name = comes_back && is_usual ? rlget(nullptr, b.pmt.p_NM, 0) : 0;
    const Record customer = name ? customer_of(m, Record(rcredf(m.dbcur, name, gbl->namefile[m.dbcur]))) : Record();
    return customer ? account_of_customer(customer, false) : b.Rglcustgross;
}

i64 owed_by(const Posted& m, DMA name)
{
    const Record customer = customer_of(m, Record(rcredf(m.dbcur, name, gbl->namefile[m.dbcur])));
    return customer ? fixget<i64>(customer, rec::ar::balance) : 0;
}

i64 Receipt::balance_of(DMA name) const { return owed_by(*this, name); }

void show_customer(MMD* name)
{
    cashin_static& b = *Receipt::started();
    const AddressBlock address = address_of(name, " ", " ");
    set(b.pmt.p_OO, address.name.c_str());
    if (name) set_line(b.pmt.p_OO, 2, address.street.c_str());
    if (name) set_line(b.pmt.p_OO, 3, address.city.c_str());
    const Record customer = customer_of(Receipt(krt_pws()), name);
    b.is_AR = customer != nullptr;
    b.custbal = customer ? fixget<i64>(customer, rec::ar::balance) : 0;
    const GL usual = customer ? account_of_customer(customer) : b.Rglinc, before = std::exchange(b.of_customer, usual);
    if (account_text(b.Rglcustgross) == account_text(before))
        b.Rglcustgross = usual;  // else the clerk has typed another
    move_lines(before, usual);
}

void Receipt::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    Record name;
    const DMA paid_before = rlget(nullptr, p_.p_NM, 0);
    const Entry entry = enter_party(*this, LK_NO_BOX, 1, name);
    if (entry == Entry::only_looked) return;
    const bool is_another = !name || name->MMD_RCD->RCD_mlDMA != paid_before;
    if (is_another && !was_typed(p_.p_AM, 1)) drop_balance();  // this one has not paid that
    own_.is_AR = 0;
    if (entry == Entry::none) show_customer(nullptr);  // else the money would seem to be from the one before
    if (!name) return;
    show_customer(name);
    const Record customer = customer_of(*this, name);
    if (customer) tell_status(customer);
    tell_invoice_of_another(*this, name->MMD_RCD->RCD_mlDMA);
}

void Receipt::enter_account()
{
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    const u32 type = fixget<u32>(record, rec::gl::type);
    if (type & rec::gl::f_receivable && !own_.is_AR) {
        message(MSGF_TIMED, "Name is not a customer");
        refuse_account(*this, prompt_number, line);
        return;
    }
    put_account(prompt_number, line, account);
    if (prompt_number == p_.p_IA) {
        const bool is_owed = type & rec::gl::f_receivable;
        if (!is_owed) own_.Rglcustgross = account;
        keep_typed_income(line, is_owed ? 0 : account.gl);
        if (!block.record) balance();  // what was sold takes its part of the money
    }
    if (prompt_number != p_.p_CC) return;
    if (!block.record) own_.glcash = account;  // of the next receipt, too
    if (!(type & rec::gl::f_cash)) message(MSGF_TIMED, "NOTE - Account type is not CASH");
}

}  // namespace trade::receipts
