// Who grows it, what and where, and under which contract.
#include "plantings.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/party_heads.h"
#include "numbered.h"
#include "../../trade/seed/production.h"
#include "../../trade/seed/varieties.h"
#include "rec/land.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace plantings
{

using namespace document;
namespace pc = rec::pcontract;

void Crop::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_grower();
    if (prompt_number == p_.p_VA) enter_variety();
    if (prompt_number == p_.p_LA) enter_land();
    if (prompt_number == p_.p_CT) enter_contract();
}

// The same entry serves two fields. At p_NM a vendor is entered together with his address; at
// another prompt a name is entered that may stay empty, and nothing else on the screen follows
// from it.
void Crop::enter_grower()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {  // the field man
        DMA chosen;
        enter_name(pws, LK_EMPTY_OK, 0, chosen);
        return;
    }
    Record name;
    enter_partner(*this, rec::name::vendor, "grower", p_.p_AD, name);
}

void Crop::enter_variety()
{
    if (enters_nothing(pws) || change_refused(*this)) return;
    seed::enter_variety(pws, p_.p_VA);
}

void Crop::enter_land()
{
    if (enters_nothing(pws) || pws->G_action == EXIT_DELETE_LINE || change_refused(*this)) return;
    const u16 line = pws->G_fldlin;
    // The old land has to be read before enter_linked replaces the link, as its notes and its crop
    // text are needed afterwards to tell what came from it.
    const Record before(rcred(dbcur, rlget(nullptr, p_.p_LA, line)));
    const Notes own = notes_without(line == 1 ? before.get() : nullptr);
    DMA found;
    if (enter_linked(
            pws, [] { return getland(LK_EMPTY_OK, 0); }, found) == Entry::only_looked ||
        line > 1)
        return;
    const Record land(rcredf(dbcur, found, rec::land::file));
    show_notes(land, own);
    if (before) trade::leave_heads(*this, {{p_.p_31, text_in(before, rec::land::crop_text)}});
    // The land's crop text fills a blank field only. What still stands there after leave_heads is
    // kept.
    if (land && on_screen(p_.p_31) && is_blank(text_of(p_.p_31))) set(p_.p_31, fdget(land, rec::land::crop_text, 1));
}

// ---- Seasons

void Crop::enter_quantity()
{
    if (!change_refused(*this)) show_totals();
}

void Crop::double_line()
{
    const std::vector<u16> seasons = columns_of_list(p_.p_AC);
    const bool is_deleted = pws->G_action == EXIT_DELETE_LINE;
    if (std::ranges::find(seasons, pws->G_prompt) == seasons.end()) return;
    // Without this the total would still count the line that is going away.
    if (is_deleted) set_line(p_.p_AC, pws->G_fldlin, "");  // it still stands
    if (is_deleted || double_in_list(*this)) show_totals();
}

// This does more than compare: while the screen has no grower, the contract's first one is put
// there with his address, and the answer is yes. Otherwise the two links must be equal.
bool Crop::belongs_to_grower(MMD* contract)
{
    const DMA his = rlget(contract, pc::growers, 1), ours = rlget(nullptr, p_.p_NM, 0);
    if (ours) return his == ours;
    if (const Record name = linked(dbcur, contract, pc::growers)) {
        bring_name(p_.p_NM, 0, name, rec::name::vendor);
        set(p_.p_AD, address_line(name).c_str());
    }
    return true;
}

// Works like belongs_to_grower, filling a blank variety from the contract, but compares through
// is_same_variety instead of by address.
bool Crop::is_of_variety(MMD* contract)
{
    const DMA its = rlget(contract, pc::variety, 1), ours = rlget(nullptr, p_.p_VA, 1);
    if (ours) return seed::is_same_variety(dbcur, its, ours);
    if (const Record variety = linked(dbcur, contract, pc::variety)) seed::show_variety(p_.p_VA, variety);
    return true;
}

void Crop::enter_contract()
{
    const u16 line = pws->G_fldlin;
    // An exclamation mark opens the contract screen to add one. It has to pass the test for empty
    // entry below, since nothing has been chosen yet. When nothing was added, the record stays
    // empty and the method ends.
    const bool adds = pws->G_action == EXIT_CHAR && pws->G_lastkey == '!';
    if (pws->G_action == EXIT_DELETE_LINE) return enter_quantity();
    if ((!adds && enters_nothing(pws)) || is_looked_for(*this) || change_refused(*this)) return;
    const DMA added = adds ? add_on_its_screen("APMULTICONTRACT") : 0;
    const Record contract = added ? Record(rcredf(dbcur, added, pc::file))
                            : adds
                                ? Record()
                                : seed::enter_production(*this, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_VA, 1));
    if (!contract) return;
    // Both are called before either result is tested, because each may also fill a blank field.
    // Joined by && the variety would stay blank whenever the grower differs.
    const bool is_his = belongs_to_grower(contract), suits = is_of_variety(contract);
    if (!is_his || !suits) {
        // When both differ, the variety is what the message names. A wrong grower is only a
        // warning, and the link is still stored below; a wrong variety ends the entry.
        message(MSGF_TIMED, suits ? "Contract does not belong to grower" : "Contract is for a different variety");
        go_to(pws, p_.p_CT, line);
    }
    if (!suits) return;  // who shares a contract with its grower sows his own fields for it
    set_link(p_.p_CT, line, fdget(contract, pc::number, 1), contract->MMD_RCD->RCD_mlDMA);
    propose(p_.p_SE, line, std::to_string(fixget<u16>(contract, pc::first_season)).c_str());
}

}  // namespace plantings
