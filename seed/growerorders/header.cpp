// Whom an order goes to, who grows for us, on which terms, and where the total will stand.
#include "growerorders.h"
#include "../../document/posted.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/name.h"

namespace growerorders
{

using namespace document;
namespace po = rec::seed_po;

// The handlers for accounts and for the other names serve several prompts each, so they read the
// column from pws->G_prompt again instead of being told it here.
void SeedOrder::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_IN) enter_seed();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_TA) enter_account();
    for (const u16 other : {p_.p_ST, p_.p_BR, p_.p_FM, p_.p_SM, p_.p_CL, p_.p_PR})
        if (prompt_number == other) enter_other_name();
}

// ---- The vendor, or the grower

static trade::LastVendor last_vendor;

void SeedOrder::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {
        if (line == 1) seed::show_second_grower(dbcur, p_.p_NM, p_.p_POUND);
        return;
    }
    const DMA before = rlget(nullptr, p_.p_NM, 1);
    const Delivery as_agreed = delivery();
    take_name(line);
    if (const DMA now = rlget(nullptr, p_.p_NM, 1); now && now != before) stay_with_contract_of(now, as_agreed);
    // A vendor that take_name turned away has lost his link by now, so the cursor doesn't move on
    // to the shares.
    const bool is_named = rlget(nullptr, p_.p_NM, line) && !(pws->G_control & GC_STAY);
    if (is_named && pws->G_action == EXIT_ENTER && on_screen(p_.p_PA)) go_to(pws, p_.p_PA, line);
}

void SeedOrder::take_name(u16 line)
{
    last_vendor.repeat(pws);
    if (line > 1) {  // somebody who shares the contract
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, rec::name::vendor, chosen);
        return;
    }
    const DMA before = rlget(nullptr, p_.p_NM, 1);
    Record name;
    const Record vendor = enter_partner(*this, rec::name::vendor, "vendor", p_.p_POUND, name);
    if (!vendor) return;
    // This returns before last_vendor.keep, so an inactive vendor isn't the one to be repeated on
    // the next order. His link and number are emptied and own_.bad_name is set.
    if (CheckFlagString(fdget(vendor, rec::ap::codes, 1), "0")) {
        message(MSGF_NOTE, "Vendor is inactive");
        set_link(p_.p_NM, 1, "", 0);
        set(p_.p_POUND, "");
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    last_vendor.keep(name);
    if (on_screen(p_.p_GL) && is_blank(text_of(p_.p_GL, 1))) set_line(p_.p_GL, 1, "G");
    const bool is_other = before != name->MMD_RCD->RCD_mlDMA;
    const std::string his = trade::terms_of(trade::agreed_with(vendor), own_.company_defaults);
    // An order that already stands on his terms follows its record and skips everything below: no
    // marks are proposed, and own_.line_account stays as it is.
    if (trade::is_agreed_with(*this, p_.p_TR, his))
        return trade::follow_record(*this, trade::vendor_heads(dbcur, head(), vendor));
    if (is_other) seed::propose_marks(vendor, growers());
    const auto heads = [this](MMD* of) -> trade::PartyHeads {
        return {{p_.p_CN, of ? text_in(of, rec::ap::ca) : ""}, {p_.p_FO, of ? text_in(of, rec::ap::fo) : ""}};
    };
    // Both sets of heads are handed over, those of the former vendor and those of the new one.
    // Without a former vendor his are empty texts.
    trade::take_heads(*this, heads(trade::partner_of(dbcur, before, rec::name::vendor)), heads(vendor));
    const trade::Agreed agreed = trade::take_vendor(*this, head(), before, vendor, own_.terms, own_.owed);
    own_.line_account = own_or_company(agreed.expense, own_.company_defaults, rec::company::l_expense);
}

// Only p_PR gets a text made here, the id and the full name with a comma between. An emptied name
// isn't Entry::chosen and leaves before that.
void SeedOrder::enter_other_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt == p_.p_PR) leave_number_typed();
    DMA chosen;
    if (document::enter_name(pws, LK_EMPTY_OK, 0, chosen) != Entry::chosen || pws->G_prompt != p_.p_PR) return;
    if (const Record name(rcredf(dbcur, chosen, rec::name::file)); name)
        set_line(p_.p_PR, pws->G_fldlin,
                 (text_in(name, rec::name::id) + ", " + text_in(name, rec::name::full_name)).c_str());
}

// Deleting only begins the change and leaves the shares alone. They are spread again when one is
// typed.
void SeedOrder::enter_share()
{
    if (pws->G_action == EXIT_DELETE_LINE) return void(begin_change(*this));  // whoever stands there goes
    if (!change_refused(*this)) seed::spread_shares(p_.p_PA, pws->G_fldlin);
}

// ---- Terms and accounts

void SeedOrder::enter_terms()
{
    if (!trade::enters_terms(*this, p_.p_TR)) return;
    trade::read_terms(head(), own_.terms);
}

// Those of a contract.
void SeedOrder::take_terms(const std::string& agreed)
{
    // Terms that were already said win over those of the contract, and a contract without terms
    // changes nothing.
    if (agreed.empty() || trade::is_said(*this, p_.p_TR)) return;
    set(p_.p_TR, agreed.c_str());
    trade::read_terms(head(), own_.terms);
}

// An account in p_AC belongs to its line, and one in the other column becomes own_.owed.payable.
// On a line without linked seed it is also kept in own_.line_account, which enter_line gives to
// later lines in words that have no account.
void SeedOrder::enter_account()
{
    if (leads_elsewhere(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    if (document::enter_account(*this, account) != Entry::chosen) return;
    put_account(column, line, account);
    if (column != p_.p_AC)
        own_.owed.payable = account;
    else if (!rlget(nullptr, p_.p_IN, line))  // seed is stock, and what is ordered in words behind it isn't
        own_.line_account = account;
}

// ---- Dates

std::string SeedOrder::ship_day() const
{
    // Day 0 stands for no date and gives an empty text, which callers take as nothing to ship on.
    const u16 day = on_screen(p_.p_SH) ? dttos(text_of(p_.p_SH)) : u16(0);
    return day ? short_date(day) : "";
}

// The ship date of the order is that of every line, also of those that are still to be typed.
void SeedOrder::enter_ship_date()
{
    if (change_refused(*this)) return;
    const std::string text = ship_day();
    if (const u16 day = dttos(text_of(p_.p_SH)); day < gbl->G_sys_date) warn_of_year(pws, day);
    if (text.empty() || !on_screen(p_.p_ID)) return;
    for (u16 line = 1, last = std::max<u16>(lines(), 1); line <= last; ++line)
        if (line == 1 || !is_blank(text_of(p_.p_DS, line))) ship_on(line, text);
}

}  // namespace growerorders
