// Whom the order goes to, on which terms, and on which account its total will be owed.
#include "buyorders.h"
#include "rec/ap.h"
#include "rec/gl.h"
#include "rec/name.h"

using namespace document;

namespace buyorders
{

void Order::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM || prompt_number == p_.p_ST) enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_TA) enter_account();
}

// ---- The vendor

// Where the vendor delivers for us: one place is filled in, several are offered.
void Order::offer_ship_to(MMD* vendor, bool may_fill)
{
    const u16 places = vendor ? rllin(vendor, rec::ap::ship_to) : u16(0);
    offer_places(*this, p_.p_ST, vendor, rec::ap::ship_to);
    if (!may_fill) return;
    const Record only = places == 1 ? linked(dbcur, vendor, rec::ap::ship_to) : Record();
    if (only)
        set_link(p_.p_ST, 0, fdget(only, rec::name::id, 1), only->MMD_RCD->RCD_mlDMA);
    else
        set_link(p_.p_ST, 0, "", 0);
}

void Order::take_vendor(MMD* vendor)
{
    offer_ship_to(vendor, true);
    const uchar* const usual = fdget(vendor, rec::ap::terms, 1);
    set(p_.p_TR, is_blank(usual) ? termtb(fixget<u32>(vendor, rec::ap::terms_code)) : usual);
    read_terms();
    set(p_.p_SV, fdget(vendor, rec::ap::ship_via, 1));
    GL account;
    GetSubrelGL(0, vendor, rec::ap::expense_account, 1, &account, nullptr);
    if (account.gl) own_.expense = account;
    set_account(p_.p_TA, 0, own_.terms.terms_flags & TERMS_CARD ? own_.alternate : own_.payable);
}

void Order::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        return;
    }
    Record name;
    const Entry entry = enter_party(*this, LK_NO_BOX, 2, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    set(p_.p_POUND, "");
    if (!name) return;
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    if (!vendor) {
        message(MSGF_TIMED, "Name must be a vendor");
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    set(p_.p_POUND, address_line(name).c_str());
    if (own_.record)  // an order keeps what was agreed
        offer_ship_to(vendor, false);
    else
        take_vendor(vendor);
}

// ---- Terms and the account of the total

void Order::read_terms()
{
    uchar text[101];
    cvterms(0, text_of(p_.p_TR), &own_.terms, text, sizeof text);
    set(p_.p_TR, ucl(text));
}

GL& Order::account_of_terms()
{
    const u32 flags = own_.terms.terms_flags;
    return flags & TERMS_CARD ? own_.alternate : flags & TERMS_CASH ? own_.cash : own_.payable;
}

void Order::enter_terms()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    read_terms();
    set_account(p_.p_TA, 0, account_of_terms());
}

bool Order::fits_terms(const GL& account)
{
    const u32 flags = own_.terms.terms_flags, type = account_type(dbcur, account.gl);
    if (flags & TERMS_CARD) return true;
    const bool cash = flags & TERMS_CASH;
    if (type & (cash ? rec::gl::f_cash : rec::gl::f_payable)) return true;
    message(MSGF_TIMED, cash ? "Account type must be CASH" : "Account type must be ACCOUNTS PAYABLE");
    return false;
}

void Order::enter_account()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool of_total = column == p_.p_TA;
    GL account;
    if (document::enter_account(*this, account) != Entry::chosen) return;
    if (of_total && !fits_terms(account)) {
        refuse_account(*this, column, line);
        return go_to(pws, column, line);
    }
    put_account(column, line, account);
    if (!of_total)
        own_.expense = account;
    else if (!(own_.terms.terms_flags & TERMS_CARD))
        account_of_terms() = account;
}

}  // namespace buyorders
