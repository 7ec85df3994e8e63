// Orders and contracts on which seed has come: found, and what is open of them taken over.
#include "cropbills.h"
#include "../../document/proposals.h"
#include "../../trade/goods.h"
#include "../../trade/orders.h"
#include "../../trade/seed/varieties.h"
#include "rec/name.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace cropbills
{

using namespace document;
namespace po = rec::seed_po;

DMA SeedBill::choose_order()
{
    const auto is_wanted = [this](MMD* order) {
        if (CheckFlagString(fdget(order, po::codes, 1), "0,1")) return false;
        for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line)
            if (rlget(nullptr, p_.p_PO, line) == order->MMD_RCD->RCD_mlDMA) return false;
        return true;
    };
    bool any = false;
    const DMA chosen = choose_open(rlget(nullptr, p_.p_NM, 0), "Price", is_wanted, any);
    if (!any) message(MSGF_OBJECTION, "Vendor has no open orders");
    return chosen;
}

bool SeedBill::belongs_to_vendor(MMD* order)
{
    if (own_.limits_salesman && is_sold_by_others(dbcur, order, po::salesman)) {
        message(MSGF_NOTE | MSGF_LOG, "This order belongs to another\rsalesman. You may not process it.");
        return false;
    }
    const DMA ours = rlget(nullptr, p_.p_NM, 0);
    if (ours) {
        for (u16 line = 1; line <= rllin(order, po::vendor); ++line)  // growers share contracts
            if (rlget(order, po::vendor, line) == ours) return true;
        message(MSGF_TIMED, "Order does not belong to vendor");
        return false;
    }
    const Record name = linked(dbcur, order, po::vendor);
    const Record vendor = name ? linked(dbcur, name, rec::name::vendor) : Record();
    if (name) take_party(name);
    if (!vendor || take_vendor(vendor, 0)) return true;
    set_link(p_.p_NM, 0, "", 0);
    set(p_.p_POUND, "");
    return false;
}

// As it was when the first of its lines came here.
void SeedBill::remember_taken(MMD* order)
{
    const DMA address = order->MMD_RCD->RCD_mlDMA;
    if (seed::links_in(nullptr, p_.p_PO).contains(address)) return;
    const auto place = std::ranges::find_if(
        own_.taken_over, [address](const TakenOrder& one) { return !one.order || one.order == address; });
    if (place != own_.taken_over.end())
        *place = {address, trade::still_to_come(Record(rcredf(dbcur, address, po::file)), open_orders)};
}

// Another vendor was named for a moment.
void SeedBill::find_heading()
{
    for (const DMA address : seed::links_in(nullptr, p_.p_PO)) {
        const Record order(address ? rcredf(dbcur, address, po::file) : nullptr);
        if (order && rlget(order, po::vendor, 1) == rlget(nullptr, p_.p_NM, 0)) return take_heading(order, address);
    }
}

void SeedBill::take_heading(MMD* order, DMA former)
{
    const auto heads = [this](MMD* of) {
        const auto said = [of](int field) { return of ? text_in(of, field) : ""; };
        return trade::PartyHeads{trade::head_name(dbcur, p_.p_ST, of, po::ship_to),
                                 trade::head_name(dbcur, p_.p_SM, of, po::salesman),
                                 {p_.p_SV, said(po::ship_via)},
                                 {p_.p_OB, said(po::invoice_text)},
                                 {p_.p_WA, said(po::invoice_text2)}};
    };
    for (const trade::PartyHead& head : heads(nullptr))
        trade::forget_apart(head.prompt);  // what an order said goes with it
    trade::take_heads(*this, heads(Record(former ? rcredf(dbcur, former, po::file) : nullptr)), heads(order));
    const i32 code = fixget<i32>(order, po::terms_code);
    std::string terms = text_in(order, po::terms);
    if (terms.empty() && code) terms = reinterpret_cast<const char*>(termtb(u32(code)));
    if (!terms.empty() && !trade::is_settled_beside(*this, p_.p_TR, former)) {
        const std::string before = text_in(nullptr, p_.p_TR);
        own_.typed_on.reset(p_.p_TR);
        set(p_.p_TR, terms.c_str());
        trade::read_terms(head(), own_.terms);
        set_account(p_.p_TN, 0, own_.owed.of(own_.terms));
        if (text_in(nullptr, p_.p_TR) != before) show_due();
    }
}

// Without what other lines of this bill have had of it.
std::string SeedBill::open_on(MMD* order, u16 from) const
{
    const std::string open = BoughtSeed::open_on(order, from), number = std::to_string(seed::number_of(order, from));
    const Measure in = seed::order_measure(order, from);
    i64 billed = 0;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line)
        if (rlget(nullptr, p_.p_PO, line) == order->MMD_RCD->RCD_mlDMA && text_in(nullptr, p_.p_PN, line) == number)
            billed += counted_in(seed::linked_seed(p_.p_IN, line), counted(line), quantity_measure(line), in);
    return billed ? trade::quantity_text(
                        std::max<i64>(trade::quantity_in(fdget(order, po::open_quantity, from)) - billed, 0))
                  : open;
}

void SeedBill::take_line(MMD* order, u16 from, u16 line)
{
    const i64 said = was_typed(p_.p_AM, line) ? cents_at(p_.p_AM, line) : 0;  // for all of it, however that is counted
    take_open_line(order, from, line);
    set_link(p_.p_PO, line, fdget(order, po::number, 1), order->MMD_RCD->RCD_mlDMA);
    set_line(p_.p_PN, line, std::to_string(seed::number_of(order, from)).c_str());
    propose_live_factor(line);
    put_cents(p_.p_AM, line, said, "");
    if (said) set_line(p_.p_UP, line, "");
    if (said) note_typed(p_.p_AM, line);
    show_amount(line);
    const GL account = seed::account_in(order, po::account, from);
    set_account(p_.p_AC, line, account.gl ? account : usual_account(line));
    follow_worth(line);
}

// One line for each that is still open, from the cursor on. Whatever stands there already moves down.
void SeedBill::take_lines(MMD* order)
{
    const u16 first = pws->G_fldlin;
    const Seed wanted = seed::linked_seed(p_.p_IN, first);
    const std::vector<u16> its = open_lines_for(order, first);
    const auto is_free = [this](u16 line) {
        return !rlget(nullptr, p_.p_IN, line) && is_blank(text_of(p_.p_DS, line)) && is_blank(text_of(p_.p_UP, line));
    };
    const auto is_billed = [&](u16 from) {  // on this bill: who types its order once more adds something of his own
        const std::string number = std::to_string(seed::number_of(order, from));
        for (u16 at = 1; at <= rllin(nullptr, p_.p_PO); ++at)
            if (rlget(nullptr, p_.p_PO, at) == order->MMD_RCD->RCD_mlDMA && text_in(nullptr, p_.p_PN, at) == number)
                return true;
        return false;
    };
    const u16 last = seed::lines_on(order);
    u16 line = first;
    for (u16 from = 1; from <= last; ++from) {
        if (!seed::is_line_open(order, from) || (wanted.variety ? !std::ranges::count(its, from) : is_billed(from)))
            continue;
        if (line != first && !is_free(line)) open_line(columns(), line);
        take_line(order, from, line);
        const Record variety = seed::stocked_variety(dbcur, rlget(order, po::variety, from));
        if (variety) offer_commission(line, variety);
        line = u16(line + (variety && is_commission(u16(line + 1)) ? 2 : 1));
    }
    if (line == first) {
        if (is_free(first) && CheckFlagString(fdget(order, po::codes, 1), "1") && !seed::has_open_lines(order))
            message(MSGF_TIMED,
                    ("All of order " + text_in(order, po::number) + " has come: type what is billed.").c_str());
        set_line(p_.p_PN, first, "");  // it was that of a line of the order before
        set_link(p_.p_PO, first, fdget(order, po::number, 1), order->MMD_RCD->RCD_mlDMA);
        if (wanted.variety && has_usual_price(wanted, first)) propose_cost(wanted, first);
        return is_free(first) ? go_to(pws, p_.p_IN, first) : void();
    }
    go_to(pws, p_.p_PO, line);
}

void SeedBill::enter_order()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    if (hears_scanner()) return go_to(pws, p_.p_IN, line);
    take_star(pws);
    std::string typed(ctext(ucl(pws->G_kout)).line());
    std::erase(typed, ' ');
    const DMA before = link_left(*this);
    set_link(p_.p_PO, line, "", 0);
    if (typed.empty()) return void(own_.left = {});  // it has come without an order
    const bool asks_list = typed.ends_with('*');
    const DMA found = asks_list ? choose_order() : find_text(dbcur, gbl->poix1[dbcur], typed.c_str());
    const Record order = seed::order_without(dbcur, found, seed::Draws::invoice, own_.address);
    const bool is_there = order && !CheckFlagString(fdget(order, po::codes, 1), "0");
    if (!is_there && !asks_list) message(MSGF_TIMED, "Order not found");
    if (is_there && found == before) return set_link(p_.p_PO, line, fdget(order, po::number, 1), found);
    if (!is_there || !belongs_to_vendor(order)) return go_to(pws, p_.p_PO, line);
    remember_taken(order);
    const std::set<DMA> others = seed::links_in(nullptr, p_.p_PO);
    // What was typed there since, or filed, stays.
    const bool has_its_head = own_.record ? !others.empty() : others.contains(found);
    if (before || !has_its_head) take_heading(order, before);
    const bool has_its_lines = before && !is_blank(text_of(p_.p_PN, line)) && seed::has_open_lines(order);
    if (has_its_lines && trade::user_takes_other_lines(fdget(order, po::number, 1))) drop_lines_of(before);
    take_lines(order);
    show_total();
}

// With what is withheld of them.
void SeedBill::drop_lines_of(DMA order)
{
    for (u16 line = lines(); line; --line) {
        if (rlget(nullptr, p_.p_PO, line) != order && line != pws->G_fldlin) continue;
        drop_commission(line);
        remove_line(columns(), line);
    }
    pws->G_fldlin = u16(lines() + 1);  // below those that stay
}

}  // namespace cropbills
