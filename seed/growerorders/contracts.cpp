// The purchase contract on which a line of an order draws: found, and taken over.
#include "growerorders.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/goods.h"
#include "../../trade/orders.h"
#include "rec/ap.h"
#include "rec/company.h"
#include "rec/name.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace growerorders
{

using namespace document;
using trade::quantity_in;
namespace po = rec::seed_po;

static u16 lines_of(MMD* contract)
{
    return std::max(fdlin(contract, po::open_quantity), fdlin(contract, po::description));
}

// 0: the line's contract, if any, says no price for that.
UnitPrice SeedOrder::agreed_cost(const Seed& seed, u16 line) const
{
    const Record contract = contract_without(rlget(nullptr, p_.p_PC, line));
    const u16 from = contract ? contract_line(contract, seed, line) : u16(0);
    if (!from || !seed::is_same_variety(dbcur, rlget(contract, po::variety, from), seed.variety)) return 0;
    return seed::cost_agreed(contract, from, filed_price(fdget(contract, po::unit_cost, from)), seed,
                             quantity_measure(line));
}

bool SeedOrder::has_agreed_cost(const Seed& seed, u16 line) const
{
    return has_usual_price(seed, line) ||
           (!was_typed(p_.p_UC, line) && price_at(p_.p_UC, line) == agreed_cost(seed, line));
}

// For another day its contract may have agreed on another price.
void SeedOrder::ship_on(u16 line, const std::string& day)
{
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    const bool follows = seed.variety && rlget(nullptr, p_.p_PC, line) && has_agreed_cost(seed, line);
    set_line(p_.p_ID, line, day.c_str());
    if (!follows) return;
    propose_cost(seed, line);
    show_total();
}

// ---- Which one

// As it would be if this order had never been.
Record SeedOrder::contract_without(DMA address) const
{
    return seed::order_without(dbcur, address, seed::Draws::order, own_.address);
}

DMA SeedOrder::choose_contract()
{
    bool any = false;
    const DMA chosen = choose_open(
        rlget(nullptr, p_.p_NM, 0), "Cost",
        [this](MMD* contract) { return contract->MMD_RCD->RCD_mlDMA != own_.address; }, any);
    if (!any) message(MSGF_NOTE, "Vendor has no open contracts");
    return chosen;
}

bool SeedOrder::is_only_link(u16 column, u16 line)
{
    for (u16 other = 1; other <= rllin(nullptr, column); ++other)
        if (other != line && rlget(nullptr, column, other)) return false;
    return true;
}

void SeedOrder::enter_contract()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    const DMA before = link_left(*this);
    DMA address = 0;
    if (typed.empty()) return name_contract(line, "", 0);
    if (typed.ends_with('*')) {
        address = choose_contract();
        if (!address) {
            set_link(p_.p_PC, line, "", 0);
            return go_to(pws, p_.p_PC, line);
        }
    } else {
        address = find_text(dbcur, index(), typed.c_str());
    }
    const Record contract = address == own_.address ? Record() : contract_without(address);
    const bool is_there = contract && !(kind.status.of(contract) & STATUS_VOID);
    if (!is_there) {
        set_link(p_.p_PC, line, typed.c_str(), 0);
        message(MSGF_TIMED, "Contract not found");
    }
    if (!is_there || !belongs_to_vendor(contract)) return go_to(pws, p_.p_PC, line);
    const bool stays = own_.record && has_come(own_.record);  // else all would be expected once more
    const bool has_its_lines =
        !stays && before && before != address && !is_blank(text_of(p_.p_PN, line)) && seed::has_open_lines(contract);
    const bool makes_room = has_its_lines && trade::user_takes_other_lines(fdget(contract, po::number, 1));
    if (makes_room) drop_lines_of(before);
    if (before && before != address) leave_heading(before);
    pull_lines(contract, makes_room);
    take_heading(contract);
    show_total();
}

// The wrong contract had brought them.
void SeedOrder::drop_lines_of(DMA contract)
{
    for (u16 line = lines(); line; --line)
        if (rlget(nullptr, p_.p_PC, line) == contract || line == pws->G_fldlin)
            for (const u16 column : columns_of_list(p_.p_QO)) remove_line({column, column}, line);
    pws->G_fldlin = u16(lines() + 1);  // below those that stay
}

// ---- Whose it is

void SeedOrder::take_party(DMA address)
{
    const Record name(rcredf(dbcur, address, rec::name::file));
    if (!name) return;
    bring_name(p_.p_NM, 1, name, rec::name::vendor);
    set(p_.p_POUND, address_line(name).c_str());
    own_.bad_name = 0;
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    take_terms(trade::terms_of(trade::agreed_with(vendor), own_.company_defaults));  // where his contract says none
    // Typed once more, he leaves what his contract says.
    trade::agree_with(*this);
}

bool SeedOrder::leaves_contract(MMD* owner)
{
    const std::string question =
        owner ? "Contract belongs to " + text_in(owner, rec::name::full_name) + ". Process anyway"
              : "Contract doesn't belong to vendor. Process anyway";
    const bool leaves = !user_agrees(question.c_str());
    if (!leaves) own_.told_for = rlget(nullptr, p_.p_NM, 0);
    return leaves;
}

// The vendor, or grower, was put right after his contracts had been typed.
bool SeedOrder::has_others_contract()
{
    const DMA ours = rlget(nullptr, p_.p_NM, 0);
    if (own_.told_for == ours || (own_.record && rlget(own_.record, po::vendor, 1) == ours)) return false;
    for (const auto& [column, party] : {std::pair{p_.p_PC, po::vendor}, {p_.p_PD, rec::pcontract::growers}})
        for (u16 line = 1; on_screen(column) && line <= rllin(nullptr, column); ++line) {
            const Record contract(rcred(dbcur, rlget(nullptr, column, line)));
            const Record owner = contract ? linked(dbcur, contract, party) : Record();
            if (!owner || owner->MMD_RCD->RCD_mlDMA == ours) continue;
            if (!leaves_contract(owner)) return false;
            go_to(pws, column, line);
            return true;
        }
    return false;
}

bool SeedOrder::belongs_to_vendor(MMD* contract)
{
    const DMA his = rlget(contract, po::vendor, 1), ours = rlget(nullptr, p_.p_NM, 0);
    const Record name(his ? rcredf(dbcur, his, rec::name::file) : nullptr);
    if (ours && his != ours && leaves_contract(name)) {
        set_link(p_.p_PC, pws->G_fldlin, "", 0);
        return false;
    }
    const Record vendor = name ? linked(dbcur, name, rec::name::vendor) : Record();
    if (vendor && !trade::deals_despite_hold(vendor)) {
        set_link(p_.p_PC, pws->G_fldlin, "", 0);
        rlput(nullptr, p_.p_NM, 1, 0);
        own_.bad_name = 1;
        return false;
    }
    if (!ours && his) take_party(his);
    return true;
}

// ---- What is still open in it

void SeedOrder::pull_line(MMD* contract, u16 from, u16 line)
{
    const auto take = [&](u16 column, int field) {
        if (on_screen(column)) set_line(column, line, text_in(contract, field, from).c_str());
    };
    take_open_line(contract, from, line);
    take(p_.p_EN, po::first_ordered);
    take(p_.p_TT, po::t_tt);
    take(p_.p_CT, po::t_ct);
    take(p_.p_ID, po::line_ship_date);
    take(p_.p_VP, po::order_text);
    if (on_screen(p_.p_CP) && !is_blank(text_of(p_.p_UC, line)))
        set_line(p_.p_CP, line, trade::quantity_text(price_at(p_.p_UC, line)).c_str());
    if (on_screen(p_.p_PN)) set_line(p_.p_PN, line, std::to_string(seed::number_of(contract, from)).c_str());
    if (const Record producer = on_screen(p_.p_PR) ? linked(dbcur, contract, po::producer, from) : Record(); producer)
        set_name(p_.p_PR, line, producer);
    set_link(p_.p_PC, line, fdget(contract, po::number, 1), contract->MMD_RCD->RCD_mlDMA);
    const GL account = seed::account_in(contract, po::account, from);
    set_account(p_.p_AC, line, account.gl ? account : own_.other_account);
}

// What was typed stays, at the price that was agreed for it.
void SeedOrder::name_contract(u16 line, ctext number, DMA address)
{
    const Seed seed = seed::linked_seed(p_.p_IN, line);
    const bool is_other = rlget(nullptr, p_.p_PC, line) != address, is_proposed = has_agreed_cost(seed, line);
    set_link(p_.p_PC, line, number, address);
    if (!is_other) return;
    if (on_screen(p_.p_PN)) set_line(p_.p_PN, line, "");
    if (seed.variety && is_proposed) propose_cost(seed, line);
    show_total();
}

void SeedOrder::pull_lines(MMD* contract, bool has_room)
{
    const u16 current = pws->G_fldlin;
    const DMA address = contract->MMD_RCD->RCD_mlDMA;
    const Seed wanted = seed::linked_seed(p_.p_IN, current);
    const std::vector<u16> its = open_lines_for(contract, current);
    const auto is_there = [&](u16 from) {
        const std::string number = std::to_string(seed::number_of(contract, from));
        for (u16 line = 1; on_screen(p_.p_PN) && line <= rllin(nullptr, p_.p_PC); ++line)
            if (rlget(nullptr, p_.p_PC, line) == address && text_in(nullptr, p_.p_PN, line) == number) return true;
        return false;
    };
    bool has_quantities = false;
    for (u16 line = 1, last = lines(); line <= last; ++line) has_quantities |= !is_blank(text_of(p_.p_QO, line));
    if (has_quantities && !has_room) return name_contract(current, fdget(contract, po::number, 1), address);
    u16 line = current;
    for (u16 from = 1, last = lines_of(contract); from <= last; ++from)
        if (seed::is_line_open(contract, from) && (!wanted.variety || std::ranges::count(its, from)) && !is_there(from))
            pull_line(contract, from, line++);
    if (line == current) set_link(p_.p_PC, current, fdget(contract, po::number, 1), address);
}

// Where the wrong contract had sent the order, and how, goes with it.
void SeedOrder::leave_heading(DMA address)
{
    const Record contract(is_only_link(p_.p_PC, pws->G_fldlin) ? rcredf(dbcur, address, file()) : nullptr);
    if (!contract) return;
    const bool was_brought = !own_.record && !own_.typed_on[p_.p_NM];  // by that contract
    const DMA agreed = was_brought ? 0 : rlget(nullptr, p_.p_NM, 0);
    const Record vendor = trade::partner_of(dbcur, agreed, rec::name::vendor);
    trade::PartyHeads usual = trade::vendor_heads(dbcur, head(), vendor);
    usual.insert(usual.end(),
                 {{p_.p_FO, vendor ? text_in(vendor, rec::ap::fo) : ""}, {p_.p_BR, ""}, {p_.p_SP, ""}, {p_.p_BN, ""}});
    trade::forget_heads(*this, usual,
                        {trade::head_name(dbcur, p_.p_ST, contract, po::ship_to),
                         {p_.p_SV, text_in(contract, po::ship_via)},
                         {p_.p_FO, text_in(contract, po::fob)},
                         trade::head_name(dbcur, p_.p_BR, contract, po::broker),
                         {p_.p_SP, text_in(contract, po::t_sp)},
                         {p_.p_BN, text_in(contract, po::t_bn)}});
}

void SeedOrder::take_heading(MMD* contract)
{
    take_terms(text_in(contract, po::terms));
    const auto take = [&](u16 prompt_number, int field) {
        if (on_screen(prompt_number) && is_blank(text_of(prompt_number)))
            set(prompt_number, text_in(contract, field).c_str());
    };
    const auto take_name = [&](u16 prompt_number, u16 relation) {
        if (!on_screen(prompt_number) || rlget(nullptr, prompt_number, 0)) return;
        if (const Record name = linked(dbcur, contract, relation)) set_name(prompt_number, 0, name);
    };
    take(p_.p_SV, po::ship_via);
    take_name(p_.p_BR, po::broker);
    take_name(p_.p_ST, po::ship_to);
    take(p_.p_FO, po::fob);
    take(p_.p_SP, po::t_sp);
    take(p_.p_BN, po::t_bn);
}

}  // namespace growerorders
