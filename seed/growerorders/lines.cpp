// Lines of seed: variety and lot, in which unit and package, how much and at what cost.
#include "growerorders.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/order_rest.h"
#include "../../trade/orders.h"
#include "../../trade/seed/seasons.h"
#include "../../trade/seed/sold_seed.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/pcontract.h"
#include "rec/variety.h"

namespace growerorders
{

using namespace document;
using trade::decimals_in;
using trade::quantity_in;
using trade::quantity_text;
namespace po = rec::seed_po;

// Quantities are whole numbers of ten-thousandths, which is why follow_factor divides a product of
// two of them by 10000.
static i64 quantity_at(u16 prompt, u16 line) { return decimals_in(text_of(prompt, line)); }
static void put_quantity(u16 prompt, u16 line, i64 quantity)
{
    if (on_screen(prompt)) set_line(prompt, line, quantity_text(quantity).c_str());
}
// A prompt that isn't on the screen counts as empty, so callers must ask on_screen themselves
// before they take empty as leave to write.
static bool is_empty(u16 prompt, u16 line) { return !on_screen(prompt) || is_blank(text_of(prompt, line)); }

// ---- What a line costs

// Two prompts may show it: as a number, and as it was typed.
void SeedOrder::show_cost(u16 line, UnitPrice cost)
{
    put_exact_price(p_.p_UC, line, cost);
    StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_UC, line);
    if (on_screen(p_.p_CP)) set_line(p_.p_CP, line, quantity_text(cost).c_str());
}

// What counts is the open quantity, not the ordered one. Of 100 ordered at 2.00 with 60 already
// here, 40 are open and add 80.00; a line that has come in full adds nothing.
void SeedOrder::show_total()
{
    i64 total = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        total += price_of_all(price_at(p_.p_UC, line), quantity_in(text_of(p_.p_ND, line)));
    put_cents(p_.p_GT, 0, total, "0");
}

// A cost agreed by contract ends the search. The usual price is proposed only where that is zero.
void SeedOrder::propose_cost(const Seed& seed, u16 line)
{
    if (const UnitPrice agreed = agreed_cost(seed, line)) return show_cost(line, agreed);
    propose_price(seed, line);
}

// Seed without a stock account of its own falls back on own_.other_account. The mark as proposed
// lets enter_seed replace it when another variety is chosen, while a typed account stays.
void SeedOrder::set_account_of(const Seed& seed, u16 line)
{
    const GL own = own_account_of(dbcur, seed, SeedAccount::stock);
    set_account(p_.p_AC, line, own.gl ? own : own_.other_account);
    note_proposed(p_.p_AC, line);
}

// ---- Variety and lot

static DMA grower_of(u16 dbcur, DMA address)
{
    // The grower noted on the lot itself comes first, and that of its master lot only where the
    // lot names none. Without a lot, or with no grower on either, the result is 0.
    const Record lot(rcredf(dbcur, address, rec::lot::file));
    const DMA own = lot ? rlget(lot, rec::lot::grower, 1) : 0;
    const Record master = lot && !own ? linked(dbcur, lot, rec::lot::master) : Record();
    return master ? rlget(master, rec::lot::grower, 1) : own;
}

// The old seed is read before the new one is entered, since almost every step below compares the
// two. First goes what only the old seed had brought, then the new one fills what is empty.
// Changing that order would let old prices or growers pass for typed ones and stay.
void SeedOrder::enter_seed()
{
    const u16 line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) return enter_line();
    if (enters_nothing(pws) || is_looked_for(*this) || change_refused(*this)) return;
    const Seed before = seed::linked_seed(p_.p_IN, line);
    Seed now;
    std::string package;
    const Entry entry = seed::enter_seed(pws, LK_EMPTY_OK, text_of(p_.p_UM, line), now, package);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    // Variety and lot are compared apart: going from one lot to another of the same variety
    // changes the price and the grower but not the variety's account.
    const bool other_lot = now.lot != before.lot, other = now.variety != before.variety;
    if (other && on_screen(p_.p_VP)) set_line(p_.p_VP, line, "");
    if (entry == Entry::none) {  // a line in words
        if (other) set_account(p_.p_AC, line, {});
        if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_DS, line);
        return show_total();
    }
    // A line under contract keeps its price when only the lot changes or the variety counts as the
    // same, because the contract agreed on it for that seed.
    const bool is_agreed = rlget(nullptr, p_.p_PC, line) && seed::is_same_variety(dbcur, before.variety, now.variety);
    const bool is_of_lot = has_usual_price(before, line);  // its contract, if any, has agreed on none
    if ((other || other_lot) && is_of_lot) set_line(p_.p_UC, line, "");
    if ((other || other_lot) && !is_agreed) leave_price(before, now, line);
    if (other_lot) follow_live_factor(before, now, line);
    // The cost as words must not outlive the exact price that was just cleared.
    if (is_empty(p_.p_UC, line) && on_screen(p_.p_CP)) set_line(p_.p_CP, line, "");
    const Record variety(rcredf(dbcur, now.variety, rec::variety::file));
    if (!variety) return;
    describe(before, now, package, line, is_agreed);
    // While no seed stood here, the filed line couldn't be found by it, so all that was typed is
    // still open. With 100 typed and 30 that came earlier, open_anew now makes that 70.
    if (!before.variety && !is_empty(p_.p_QO, line) && quantity_at(p_.p_ND, line) == quantity_at(p_.p_QO, line))
        open_anew(line);  // how many was typed first
    if (!before.variety && on_screen(p_.p_ID) && is_empty(p_.p_ID, line)) set_line(p_.p_ID, line, ship_day().c_str());
    if (on_screen(p_.p_VP) && is_empty(p_.p_VP, line))
        set_line(p_.p_VP, line, fdget(seed::stocked_variety(dbcur, now.variety), rec::variety::order_text, 1));
    if (is_empty(p_.p_UC, line)) propose_cost(now, line);
    // The job is read before the account may be replaced and is put back afterwards by
    // stay_with_job.
    const DMA job = account_at(p_.p_AC, line).job;
    if (other_lot) seed::leave_account(dbcur, p_.p_AC, line, before);
    // An account goes in where there is none, or where the variety changed and nobody typed the
    // one that stands there.
    if (!rlget(nullptr, p_.p_AC, line) || (other && !was_typed(p_.p_AC, line))) set_account_of(now, line);
    stay_with_job(p_.p_AC, line, job);
    const DMA grower = grower_of(dbcur, now.lot), grower_before = grower_of(dbcur, before.lot);
    // The name goes only if it is exactly the grower of the lot that was left. Somebody else put
    // there by hand stays, and then the new lot's grower isn't filled in either.
    if (other_lot && on_screen(p_.p_PR) && grower_before && rlget(nullptr, p_.p_PR, line) == grower_before)
        set_link(p_.p_PR, line, "", 0);
    if (grower && on_screen(p_.p_PR) && !rlget(nullptr, p_.p_PR, line))
        if (const Record name(rcred(dbcur, grower)); name) set_name(p_.p_PR, line, name);
    // A contract for another variety is only mentioned. The seed stays as chosen.
    const DMA production = on_screen(p_.p_PD) ? rlget(nullptr, p_.p_PD, line) : 0;
    const Record contract(production ? rcred(dbcur, production) : nullptr);
    if (contract && !seed::is_same_variety(dbcur, rlget(contract, rec::pcontract::variety, 1), now.variety))
        message(MSGF_NOTE, "Variety doesn't match production contract");
    show_total();
}

// ---- Quantities

// A part may have come in pounds, and the rest be written as bags.
i64 SeedOrder::counted_on(u16 line, i64 quantity, const Measure& in) const
{
    return counted_at_least(seed::linked_seed(p_.p_IN, line), quantity, in, quantity_measure(line));
}

// A line without a lot, or with p_PS empty, may stay as it is. With both, it may only if its filed
// line was counted live already, so a line that was never filed may not. The record in before_ is
// asked first, and own_.record only without it.
bool SeedOrder::stays_live(u16 line) const
{
    if (!rlget(nullptr, u16(p_.p_IN + 1), line) || is_empty(p_.p_PS, line)) return true;
    MMD* const filed = before_ ? before_.get() : own_.record;
    const u16 was = filed ? trade::filed_line(filed, {po::variety}, p_.p_IN, line) : u16(0);
    return was && seed::order_measure(filed, was).counts_live;
}

// Who types too little at first finds nothing open, and that no longer tells what came; nor does it in another unit.
i64 SeedOrder::came_when_filed(u16 line) const
{
    // Taken from the record as filed, not from the screen, so it stays right whatever is typed
    // meanwhile. It is then counted in the line's present unit. With 100 ordered, 40 open and
    // nothing beyond, 60 came. Without a record or a filed line it is 0.
    MMD* const filed = own_.record;
    const u16 was = filed ? trade::filed_line(filed, {po::variety}, p_.p_IN, line) : u16(0);
    if (!was) return 0;
    const i64 came =
        trade::came_of(decimals_in(fdget(filed, po::ordered, was)),
                       {decimals_in(fdget(filed, po::open_quantity, was)), decimals_in(fdget(filed, po::beyond, was))});
    return counted_on(line, came, seed::order_measure(filed, was));
}

// The caller must pass the quantity from before the change, since the open one still belongs to
// it. With 100 ordered and 40 open, 60 came. If 50 is typed next, nothing is open; when that
// becomes 80, the larger of 50 and the filed 60 counts, and 20 are open again.
i64 SeedOrder::came_of(u16 line, i64 ordered) const
{
    const i64 open = quantity_at(p_.p_ND, line);
    return open ? ordered - open : std::max(ordered, came_when_filed(line));
}

// Reads the ordered quantity from the screen, so that must be written before this is called.
void SeedOrder::put_open(u16 line, i64 came)
{
    put_quantity(p_.p_ND, line, trade::rest_of(quantity_at(p_.p_QO, line), came).open);
}

// The inherited enter_unit may recount the ordered quantity, so it is compared with the value from
// before. What came is then counted in the new unit and taken off again, since converting the open
// quantity alone wouldn't show what had come.
void SeedOrder::enter_unit()
{
    const u16 line = pws->G_fldlin;
    const i64 ordered = quantity_at(p_.p_QO, line);
    BoughtSeed::enter_unit();
    if (quantity_at(p_.p_QO, line) != ordered) {  // the same seed, counted otherwise
        if (on_screen(p_.p_OQ) && was_proposed(p_.p_OQ, line))
            propose(p_.p_OQ, line, text_in(nullptr, p_.p_QO, line).c_str());
        if (!was_typed(p_.p_QA, line)) follow_factor(p_.p_QO, line);
    }
    const i64 came = pws->G_control & GC_CHANGED && pws->G_action != EXIT_DELETE_LINE ? came_when_filed(line) : 0;
    if (came <= 0 || is_empty(p_.p_ND, line)) return;
    put_open(line, came);
    show_total();
}

// Taken out and typed again, a line has had what came of it. Of a contract's part its whole line keeps that.
void SeedOrder::open_anew(u16 line)
{
    // All is open at first; what came is taken off only if there was any, so a new line stays
    // fully open.
    set_line(p_.p_ND, line, text_in(nullptr, p_.p_QO, line).c_str());
    const i64 came = is_contract() && is_part(line) ? 0 : came_when_filed(line);
    if (came > 0) put_open(line, came);
}

// The argument is the ordered quantity from before, already replaced on the screen. An empty open
// quantity can't tell what came, so then the filed record is asked.
void SeedOrder::follow_open(u16 line, i64 before)
{
    if (is_empty(p_.p_ND, line))
        open_anew(line);
    else
        put_open(line, came_of(line, before));
}

u16 SeedOrder::filed(u16 line) const { return trade::filed_line(own_.record, {po::variety}, p_.p_IN, line); }
// Whether a line is a part is read from the filed record, so a line typed just now isn't one until
// the order has been filed with it.
bool SeedOrder::is_part(u16 line) const
{
    return filed(line) && !is_blank(fdget(own_.record, po::parted, filed(line)));
}

// What came as lots of its own is what its acres have yielded, too.
i64 SeedOrder::parted_from(u16 line) const
{
    i64 all = 0;
    for (u16 part = u16(line + 1); own_.record && is_part(part); ++part)
        all += counted_on(line, quantity_at(p_.p_QO, part), quantity_measure(part));
    return all;
}

// A lot that came on a grower's contract has a line of its own, parted from the one above. Both stay for as much as was
// agreed: what the one is for is taken off the other. came: with a part that is taken out.
void SeedOrder::follow_part(u16 line, i64 before, i64 now, i64 came)
{
    // Say the whole line has 60 and its part 40. When the part becomes 55, all is 60 + 40 = 100
    // and the whole line gets 45.
    if (!is_contract() || !own_.record || !is_part(line)) return;
    u16 whole = line;
    while (whole > 1 && is_part(whole)) --whole;
    const auto agreed = [&](u16 at) {
        return counted_on(whole, decimals_in(fdget(own_.record, po::ordered, filed(at))),
                          seed::order_measure(own_.record, filed(at)));
    };
    const auto there = [&](i64 quantity) { return counted_on(whole, quantity, quantity_measure(line)); };
    // A whole line at 0 may have been cut off there, so the sum can't be told from it. If 120 was
    // typed for a part of 100 and is then corrected to 50, the filed 60 + 40 give 100 again and
    // the whole line gets 50.
    const i64 left = quantity_at(p_.p_QO, whole), all = left ? left + there(before) : agreed(whole) + agreed(line);
    // Must be worked out before the whole line's quantity is replaced, as it is the difference
    // between the old ordered quantity and what is open.
    const i64 came_there = came_of(whole, left);
    put_quantity(p_.p_QO, whole, std::max<i64>(all - there(now), 0));
    put_open(whole, came_there + there(came));
}

// The quantity from before the typing is only left in G_old_kout. The open quantity comes first,
// then yield or acres, and last the whole line if this one is a part of it.
void SeedOrder::take_ordered(u16 line)
{
    const i64 before = decimals_in(pws->G_old_kout);
    follow_open(line, before);
    if (on_screen(p_.p_AD) && own_.record) set_line(p_.p_AD, line, stodt(gbl->G_sys_date));
    follow_factor(p_.p_QO, line);
    follow_part(line, before, quantity_at(p_.p_QO, line));
}

// Acres and their yield, say: the third of quantity, factor and their product follows from the other two.
void SeedOrder::follow_factor(u16 column, u16 line)
{
    // Acres times yield equal the quantity of this line and its parts together. 40 acres at 50
    // make 2000; if parts have 300 of it, the line keeps 1700.
    if (!on_screen(p_.p_QA)) return;
    const i64 factor = quantity_at(p_.p_AR, line), times = quantity_at(p_.p_QA, line),
              rest = quantity_at(p_.p_QO, line), parted = parted_from(line), all = rest + parted;
    // A typed yield changes the quantity. With acres known, any other change recomputes the yield,
    // 2000 / 40 = 50; without acres they are found from the yield, 2000 / 50 = 40. With neither,
    // nothing happens.
    if (column == p_.p_QA && factor) {
        const i64 product = share(times, factor, 10000);
        put_quantity(p_.p_QO, line, std::max<i64>(product - parted, 0));
        // The old quantity goes along, because the line already shows the new one and what came
        // must be measured against the old.
        follow_open(line, rest);
        propose(p_.p_OQ, line, quantity_text(product).c_str());
    } else if (factor) {
        put_quantity(p_.p_QA, line, share(all, 10000, factor));
    } else if (times) {
        put_quantity(p_.p_AR, line, share(all, 10000, times));
    }
}

// Words that name a unit of their own are converted to that of the line, and others are taken in
// the given measure. Where no conversion is possible the price is zero, which callers read as no
// price.
UnitPrice SeedOrder::price_said(const std::string& words, const Measure& in, u16 line) const
{
    const auto [price, its] = seed::price_said(words, in);
    return cost_in(seed::linked_seed(p_.p_IN, line), price, its, measure_on(line)).value_or(UnitPrice());
}

// A column that is left unchanged does nothing, so passing through a line can't overwrite what was
// worked out from others.
void SeedOrder::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        // Emptying the quantity afterwards makes the second call skip this, or the whole line
        // would be given the part's quantity twice.
        if (!is_empty(p_.p_QO, line)) {  // once, though the screen tells it twice where a variety stands
            const i64 ordered = quantity_at(p_.p_QO, line);
            follow_part(line, ordered, 0, came_of(line, ordered));
            set_line(p_.p_QO, line, "");
        }
        // The open quantity still stands here, so it is the blank price that takes the line out of
        // the total.
        set_line(p_.p_UC, line, "");
        return show_total();
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UC) || change_refused(*this)) return;
    if (!(pws->G_control & GC_CHANGED)) return;
    if (column == p_.p_DS && !is_empty(column, line)) {
        seed::tell_seed_in_words(p_.p_IN, column, line);
        if (!rlget(nullptr, p_.p_AC, line)) set_account(p_.p_AC, line, own_.line_account);
        if (is_empty(p_.p_UC, line) && pws->G_action == EXIT_ENTER)
            go_to(pws, on_screen(p_.p_CP) ? p_.p_CP : p_.p_UC, line);
    }
    if (column == p_.p_ND && trade::refuses_open(*this, {p_.p_QO, p_.p_ND, p_.p_IN}, line)) return;
    if (column == p_.p_QO) take_ordered(line);
    // The typed quantity fills ordered and open only where they are empty, and never replaces
    // them.
    if (column == p_.p_OQ)
        for (const u16 quantity : {p_.p_QO, p_.p_ND})
            if (is_empty(quantity, line)) set_line(quantity, line, text_in(nullptr, p_.p_OQ, line).c_str());
    if (column == p_.p_CP) {
        const std::string words = text_in(nullptr, column, line);
        const UnitPrice said = price_said(words, measure_on(line), line);
        // Words without a digit from 1 to 9, such as a plain 0, may mean no cost and pass
        // silently.
        if (!said && words.find_first_of("123456789") != words.npos) message(MSGF_TIMED, seed::no_price);
        put_exact_price(p_.p_UC, line, said);
        StoreBasePrompt(dbcur, dttos(text_of(p_.p_DT)), p_.p_UC, line);
        // Seed of one lot has one price, whichever truck has brought it.
        const auto is_same = [&](u16 other, u16 in) {
            return text_in(nullptr, in, other) == text_in(nullptr, in, line);
        };
        // Seed without a lot has nothing in common with other lines, so a lot of 0 ends the loop
        // at once. Lines in another unit or package keep their own price.
        const DMA lot = seed::linked_seed(p_.p_IN, line).lot;
        for (u16 other = 1, last = lines(); lot && other <= last; ++other) {
            if (seed::linked_seed(p_.p_IN, other).lot != lot || !is_same(other, p_.p_UM) || !is_same(other, p_.p_HP))
                continue;
            set_line(column, other, words.c_str());
            put_exact_price(p_.p_UC, other, said);
        }
    }
    if (column == p_.p_UC) show_cost(line, price_at(p_.p_UC, line));
    if (column == p_.p_AR || column == p_.p_QA) follow_factor(column, line);
    if (column == p_.p_ID) {
        uchar text[100];
        u16 from = 0, to = 0;
        cpn(text_of(column, line), text, 99);
        constexpr u16 looks_only = 2;
        // Only text with a digit from 1 to 9 is checked, so a word such as ASAP draws no message.
        // The message doesn't stop the entry.
        if (text_in(nullptr, column, line).find_first_of("123456789") != std::string::npos &&
            !InterpretShipdte(looks_only, 0, text, &from, &to, ""))
            message(MSGF_TIMED, "That names no day. 3/15/27 is one, and so are 3/1-3/15 and March.");
        InterpretShipdte(0, dttos(text_of(p_.p_DT)), text, &from, &to, "");
        // The line gets its former text back first, so ship_on finds it as it was before the
        // typing and the new date comes only as its argument.
        set_line(column, line, pws->G_old_kout);
        ship_on(line, reinterpret_cast<const char*>(text));
    }
    show_total();
}

// ---- Ordered again

// A lot that came has taken a line for any lot, or a part of one. Ordered again, all of it is for any lot once more.
void SeedOrder::begin_copy()
{
    // Runs while the lots still stand on their lines, because the agreed cost is looked up by the
    // linked seed.
    for (u16 line = 1, last = on_screen(p_.p_PC) ? rllin(nullptr, p_.p_PC) : u16(0); line <= last; ++line)
        if (rlget(nullptr, p_.p_PC, line) && has_agreed_cost(seed::linked_seed(p_.p_IN, line), line))
            note_proposed(p_.p_UC, line);  // the next contract may have agreed on another
    const Record order(rcredf(dbcur, own_.address, file()));
    if (!order) return;
    const auto filed = [&](u16 line, int field) {
        const u16 at = trade::filed_line(order, {po::variety}, p_.p_IN, line);
        return at ? text_in(order, field, at) : "";
    };
    const u16 lot = u16(p_.p_IN + 1);
    std::vector<u16> parts;
    // Parts are noted before any of them is removed. A lot is dropped only if the filed order says
    // it was given to the line on arrival; a lot that was chosen when ordering stays.
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (!filed(line, po::parted).empty()) parts.push_back(line);
        if (filed(line, po::lot_given) != std::to_string(rlget(nullptr, lot, line))) continue;
        const DMA variety = rlget(nullptr, p_.p_IN, line);
        rlput(nullptr, lot, line, 0);
        set_link(p_.p_IN, line, seed::seed_text(dbcur, {variety, 0}).c_str(), variety);
    }
    for (; !parts.empty(); parts.pop_back()) {
        const u16 part = parts.back();
        u16 whole = part;
        while (whole > 1 && std::ranges::find(parts, whole) != parts.end()) --whole;
        // A whole line that still has a lot isn't for any lot, so its part keeps a line of its
        // own.
        if (rlget(nullptr, lot, whole)) continue;
        const i64 came = counted_on(whole, quantity_at(p_.p_QO, part), quantity_measure(part));
        put_quantity(p_.p_QO, whole, quantity_at(p_.p_QO, whole) + came);
        for (const u16 column : columns_of_list(p_.p_QO)) remove_line({column, column}, part);
    }
}

// ---- Boxes that are ticked

void SeedOrder::tick()
{
    const auto [box, line] = ticked_box(pws);
    if (!on_screen(box) || (box != p_.p_PL && box != p_.p_RCV) || !line || line > lines()) return;
    pws->G_control |= GC_CHANGED;
    if (!begin_change(*this)) return;
    const bool on = is_blank(text_of(box, line));
    // show_pure_live runs while the box is ticked in both directions: before the mark goes, and
    // after it is set.
    if (box == p_.p_PL && !on) show_pure_live(line, false);
    set_line(box, line, on ? seed::check_mark : "");
    if (box == p_.p_PL && on) show_pure_live(line, true);
    if (box == p_.p_PL) show_total();
    prompt(PF_VALUE, box);
    pws->G_control |= GC_STAY;
}

// ---- A line once more

void SeedOrder::double_line()
{
    // The number of the new line is fixed beforehand, since doubling may move the cursor.
    const std::vector<u16> all = columns_of_list(p_.p_QO);
    const u16 fresh = u16(pws->G_fldlin + 1);
    if (std::ranges::find(all, pws->G_prompt) == all.end() || !double_in_list(*this)) return;
    begin_line(fresh);
    show_total();
}

}  // namespace growerorders
