// Whom the hay is from and who hauled it, terms and accounts.
#include "balebuy.h"
#include "../../trade/stacks.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

using namespace trade;

namespace balebuy
{

void HayPurchase::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM || prompt_number == p_.p_TK) enter_name();
    if (prompt_number == p_.p_IN || prompt_number == p_.p_TS) enter_stack();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_FC || prompt_number == p_.p_TN) enter_account();
}

void HayPurchase::enter_number()
{
    document::enter_number_unless(*this, [this](MMD* filed) {
        return kind.status.of(filed) & kind.state_mask ? "Can't select a debit/credit memo with this screen" : nullptr;
    });
}

// ---- Names

void HayPurchase::enter_name()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    if (pws->G_prompt == p_.p_TK)
        enter_trucker();
    else
        enter_farmer();
}

void HayPurchase::enter_trucker()
{
    const u16 line = pws->G_fldlin;
    DMA trucker;
    if (document::enter_name(pws, LK_EMPTY_OK | LK_NO_BOX, 2, trucker) != Entry::chosen) return;
    if (!rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight_gl);
    if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_HA, line);
}

// Who is no vendor is paid at once, out of the cash box. The whole invoice stands on one account.
bool HayPurchase::is_mixed(bool is_vendor, u16 line) const
{
    for (u16 other = 1; other <= rllin(nullptr, p_.p_NM); ++other) {
        const Record name(other == line ? nullptr
                                        : rcredf(dbcur, rlget(nullptr, p_.p_NM, other), gbl->namefile[dbcur]));
        if (name && (rlget(name, rec::name::vendor, 1) != 0) != is_vendor) return true;
    }
    return false;
}

// False: he is left alone.
bool HayPurchase::take_farmer(MMD* name, u16 line)
{
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    if (is_mixed(vendor != nullptr, line)) {
        message(MSGF_NOTE, vendor ? "This invoice is paid in cash.\nEnter what a vendor is owed on another one."
                                  : "He is no vendor, and is paid in cash.\nEnter that on an invoice of its own.");
        return false;
    }
    if (vendor && !own_.record && !own_.hold_flag && CheckFlagString(fdget(vendor, rec::ap::codes, 0), "A")) {
        if (!user_agrees("?All invoices for this vendor will be flagged 'Hold for\xFE"
                         "authorization'. Continue with this vendor"))
            return false;
        own_.hold_flag = 1;
    }
    if (line > 1) return true;
    if (on_screen(p_.p_HASH)) set(p_.p_HASH, address_line(name).c_str());
    if (!vendor)
        take_terms("CASH");
    else if (!own_.record)
        take_terms(terms_of(agreed_with(vendor), own_.company_defaults).c_str());
    show_due_day();
    return true;
}

void HayPurchase::enter_farmer()
{
    const u16 line = pws->G_fldlin;
    DMA chosen;
    const Entry entry = document::enter_name(pws, LK_EMPTY_OK | LK_NO_BOX | LK_NO_RULES, 2, chosen);
    const bool may_stand = entry == Entry::chosen || (entry == Entry::refused && gbl->G_rckav & RES_WRONG_ROLE);
    const Record name(may_stand ? rcredf(dbcur, chosen, gbl->namefile[dbcur]) : nullptr);
    if (!name || take_farmer(name, line)) return;
    set_link(p_.p_NM, line, "", 0);
    go_to(pws, p_.p_NM, line);
}

// ---- Terms, days and accounts

void HayPurchase::take_terms(ctext terms)
{
    uchar text[101];
    cvterms(0, terms, &own_.gblterms, text, sizeof text);
    set(p_.p_TR, ucl(text));
    set_account(p_.p_TN, 0, own_.owed.of(own_.gblterms));
}

void HayPurchase::enter_terms()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    const bool was_paid_at_once = is_paid_at_once();
    const std::string before(ctext(pws->G_old_kout).line());
    take_terms(text_of(p_.p_TR));
    if (is_paid_at_once() != was_paid_at_once && own_.record && cents_at(p_.p_PD, 0) && !was_paid_at_once) {
        message(MSGF_TIMED, "Document is paid. You should un-pay it first.");  // the money would leave a second time
        take_terms(before.c_str());
        hold_warned_entry(pws);
    }
    show_due_day();
    show_totals();
}

void HayPurchase::show_due_day()
{
    uchar date[12];
    if (const u16 day = dttos(text_of(p_.p_DT))) set(p_.p_DD, get_duedate(&own_.gblterms, stodt2000(day, date)));
}

void HayPurchase::enter_day()
{
    if (pws->G_prompt == p_.p_DD) {
        if (!is_looked_for(*this) && !change_refused(*this)) check_date(pws->G_kout);
        return;
    }
    document::enter_date(*this);
    if (!is_looked_for(*this)) show_due_day();
}

void HayPurchase::keep_checksum()
{
    if (!is_blank(pws->G_kout)) own_.checksumDMA = DMA(s8btd(pws->G_kout));
}

void HayPurchase::enter_account()
{
    if (pws->G_action == EXIT_DELETE_LINE) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    if (column == p_.p_TN && !own_.owed.fits(dbcur, own_.gblterms, account)) {
        refuse_account(*this, column, line);
        return go_to(pws, column, line);
    }
    put_account(column, line, account);
    if (column == p_.p_TN) own_.owed.of(own_.gblterms) = account;
    if (column == p_.p_AC && !(fixget<u32>(record, rec::gl::type) & rec::gl::f_payable)) own_.line_gl = account;
}

}  // namespace balebuy
