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
    if (is_mixed(true)) {
        set_link(p_.p_TK, line, "", 0);
        go_to(pws, p_.p_TK, line);
        return;
    }
    if (!rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight_gl);
    if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_HA, line);
}

// Who is no vendor is paid at once, out of the cash box. The whole invoice stands on one account, also what is owed to
// truckers. Told.
bool HayPurchase::is_mixed(bool is_vendor) const
{
    const auto is_other = [&](DMA address) {
        const Record name(rcredf(dbcur, address, gbl->namefile[dbcur]));
        return name && (rlget(name, rec::name::vendor, 1) != 0) != is_vendor;
    };
    if (std::ranges::none_of(named(), is_other)) return false;
    message(MSGF_NOTE, is_vendor ? "This invoice is paid in cash.\nEnter what a vendor is owed on another one."
                                 : "He is no vendor, and is paid in cash.\nEnter that on an invoice of its own.");
    return true;
}

// False: he is left alone.
bool HayPurchase::take_farmer(MMD* name, u16 line, DMA before)
{
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    if (is_mixed(vendor != nullptr)) return false;
    if (!follow_hold(*this, head(), line, before)) return false;
    if (line > 1) {
        enter_vendor_number();
        return true;
    }
    if (on_screen(p_.p_HASH)) set(p_.p_HASH, address_line(name).c_str());
    take_party(vendor);
    return true;
}

// Else one farmer were paid for what leaves the stack of another.
void HayPurchase::leave_others_stack(u16 line)
{
    const DMA stack = rlget(nullptr, p_.p_IN, line);
    const std::string whose = whose_stack(dbcur, stack, {.farmer = rlget(nullptr, p_.p_NM, line)});
    if (whose.empty()) return;
    set_link(p_.p_IN, line, "", 0);
    forget_stack(line, stack);
    message(MSGF_TIMED, whose.c_str());
}

void HayPurchase::enter_farmer()
{
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_NM, line);
    DMA chosen;
    const Entry entry = document::enter_name(pws, LK_EMPTY_OK | LK_NO_BOX | LK_NO_RULES, 2, chosen);
    const bool may_stand = entry == Entry::chosen || (entry == Entry::refused && gbl->G_rckav & RES_WRONG_ROLE);
    const Record name(may_stand ? rcredf(dbcur, chosen, gbl->namefile[dbcur]) : nullptr);
    if (!name) return;
    if (take_farmer(name, line, before)) {
        leave_others_stack(line);
        // His own number is known with him, and asked for once.
        const bool asks_number = line == 1 && !before && pws->G_action == EXIT_ENTER && on_screen(p_.p_VI);
        if (asks_number && is_blank(text_of(p_.p_VI))) go_to(pws, p_.p_VI);
        return;
    }
    set_link(p_.p_NM, line, "", 0);
    go_to(pws, p_.p_NM, line);
}

// ---- Days

void HayPurchase::show_due_day() { show_due(*this, p_.p_DD, own_.gblterms, dttos(text_of(p_.p_DT))); }

void HayPurchase::enter_day()
{
    if (pws->G_prompt == p_.p_DD) {
        if (!is_looked_for(*this) && !change_refused(*this)) check_date(pws->G_kout);
        return;
    }
    const bool was_agreed = is_due_as_agreed(*this, p_.p_DD, own_.gblterms, dttos(pws->G_old_kout));
    document::enter_date(*this);
    if (!is_looked_for(*this) && !was_agreed) show_due_day();
}

void HayPurchase::keep_checksum()
{
    if (!is_blank(pws->G_kout)) own_.checksumDMA = DMA(s8btd(pws->G_kout));
}

}  // namespace balebuy
