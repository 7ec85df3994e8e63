// What a receipt writes beside its money, and when it may no longer be touched.
#include "receipts.h"
#include "rec/gl.h"

namespace trade::receipts
{

bool is_receivable(const Posted& m, DMA account) { return account_type(m.dbcur, account) & rec::gl::f_receivable; }

// A stranger pays a customer's invoice: what customers owe would fall, but nobody's balance.
static bool credits_nobody(Posted& m)
{
    const cashin_static& b = *Receipt::started();
    if (b.is_AR || has_filed_name(m)) return false;
    for (u16 line = 1; line <= rllin(nullptr, b.pmt.p_IA); ++line) {
        if (cents_at(b.pmt.p_AM, line) && is_receivable(m, rlget(nullptr, b.pmt.p_IA, line)))
            return refuse(m, b.pmt.p_NM, "Name is not a customer");
    }
    return false;
}

// Who types only what came, and files, may have meant the oldest invoices, or a deposit. Empty: there is nothing to say.
static const char* said_of_rest(const Receipt& m)
{
    const cashin_static& b = *Receipt::started();
    if (m.block.record || !m.is_unapplied(1)) return "";
    for (u16 line = 1; line <= rllin(nullptr, b.pmt.p_SI); ++line)
        if (rlget(nullptr, b.pmt.p_SI, line) && cents_at(b.pmt.p_AM, line)) return "";
    if (owed_by(m, rlget(nullptr, b.pmt.p_NM, 0)) > 0)
        return "This money is unapplied: it pays no invoice yet.\rOn the receipt, * under Invoice lists what is open.";
    if (rlget(nullptr, b.pmt.p_DS, 1)) return "";  // the clerk has typed the account
    if (!b.is_AR && leaves_open(m, payments(), TJ_PURCHASE))
        return "This money settles no credit of the vendor.\rOn the receipt, * under Invoice lists what is open.";
    if (m.keeps_money(1) || rlget(nullptr, b.pmt.p_IA, 1) != b.of_customer.gl) return "";
    return b.is_AR  // some always pay at once, and have no account to keep it on
               ? "This money is income: his terms say that he pays at once.\rA deposit needs another account on its "
                 "line."
               : "Without a customer this money is income.\rWho leaves a deposit has to be a customer on file.";
}

// Who has paid may be corrected when his invoices stand there already.
bool Receipt::refuses_invoice_of_another()
{
    if (pays_for_others() || (block.record && !has_other_name(*this))) return false;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_SI); ++line) {
        const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
        if (invoice && invoice.name() != rlget(nullptr, p_.p_NM, 0))
            return refuse(*this, p_.p_SI, "Invoice does not belong to customer", line);
    }
    return false;
}

bool Receipt::refuses()
{
    if (Posted::refuses()) return true;
    if (only_marks()) return false;
    if (refuses_without_name(*this, payments())) return refuse(*this, p_.p_NM, "Name error: who paid is missing");
    const bool is_reconciled = block.record && changes_reconciled(rec::cr::f_reconciled);
    if (is_reconciled && !user_agrees("?Receipt has been reconciled - proceed with change")) return true;
    carry_rest();
    if (lacks_account(*this, payments()) || refuses_invoice_of_another() || credits_nobody(*this) ||
        refuses_closed_layaway(*this) || refuses_to_pay_again(*this, payments(), "file", shown_number, false) ||
        !user_hands_over(*this, payments()))
        return true;
    const bool owes_less = pays_balance() && owed_by(*this, rlget(nullptr, p_.p_NM, 0)) < own_.custbal,
               brings_nothing = cents_at(p_.p_RA, 0) <= 0 && !only_clears();
    if ((owes_less && !user_agrees("?The customer owes less by now - file anyway")) ||
        (is_overspent() && !user_agrees("?More is applied than was received - file anyway")) ||
        (brings_nothing && !user_agrees("?Receipt total is less than or equal to zero - file anyway")))
        return true;
    if (const char* const said = said_of_rest(*this); *said) remark(*this, said);
    return false;
}

static void begin_counter(const Receipt& m)
{
    uchar number[102];
    if (m.block.altered || next_number(m.dbcur, m.counter(), number, 99)[0]) return;
    BeginModscreenCounter(m.dbcur, "cr", "no", incdoc(cpn(text_of(m.pmt.p_NO), number, 99)));
}

bool Receipt::write_own()
{
    begin_counter(*this);
    fixput<u16>(block.record, rec::cr::reconciled_on, dttos(text_of(p_.p_RD)));
    return post_payments(*this, payments()) && close_layaways(*this);
}

const char* Receipt::why_final() const
{
    return closed_a_layaway(*this) ? "This receipt closed a layaway and can't be changed" : nullptr;
}

// Another receipt may have closed the layaway since this one was opened, and moved on what it had put by.
bool Receipt::take_back(Fate fate) { return !tells_final() && take_back_payments(*this, payments(), fate); }

bool Receipt::objects(Fate fate)
{
    const bool does_nothing = is_void() && fate == Fate::deleted;  // its money was given back before
    if (!does_nothing && tells_final()) return true;
    if (fate == Fate::unvoided)
        return refuses_to_come_back() || refuses_to_pay_again(*this, payments(), "unvoid", shown_number);
    return refuses_to_end_reconciled(fate, rec::cr::f_reconciled);
}

// What paid an invoice stays behind: it is paid. So do the two lines that closed a layaway.
void Receipt::keep_copy()
{
    for (u16 line = line_count(p_.lines()); line; --line) {
        const bool closed = cmpb(text_of(p_.p_DS, line), closes_layaway) == 0;
        if (closed) remove_line(p_.lines(), u16(line + 1));
        if (closed || rlget(nullptr, p_.p_SI, line) || !is_blank(text_of(p_.p_SI, line))) remove_line(p_.lines(), line);
    }
    own_.fixed_cr_amount = 0;
    balance();
    set(p_.p_RA, "");  // nothing has been received yet
}

}  // namespace trade::receipts
