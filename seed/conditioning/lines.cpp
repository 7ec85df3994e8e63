// A line of seed: which variety and lot, in which unit and package, what it costs and on which accounts it stands.
#include "conditioning.h"
#include <cmath>
#include "../../document/proposals.h"
#include "../../trade/seed/varieties.h"
#include "walk.h"
#include "rec/lot.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;

static Record variety_of(u16 dbcur, const Seed& seed)
{
    return Record(rcredf(dbcur, seed.variety, rec::variety::file));
}
static Record lot_of(u16 dbcur, const Seed& seed) { return Record(rcredf(dbcur, seed.lot, rec::lot::file)); }

static bool is_empty(u16 prompt_number, u16 line)
{
    return !on_screen(prompt_number) || is_blank(text_of(prompt_number, line));
}
static void fill(u16 prompt_number, u16 line, const std::string& text)
{
    if (on_screen(prompt_number) && !text.empty() && is_empty(prompt_number, line))
        set_line(prompt_number, line, text.c_str());
}

const Side& Process::side_of(u16 prompt_number) const
{
    const std::vector<u16> outputs = columns(out);
    return std::ranges::find(outputs, prompt_number) != outputs.end() ? out : in;
}

// ---- What it costs

// Nothing has paid for it yet, but maybe for its freight: its bill, or settlement, brings the price of all of it, also of
// what was taken by then.
Seed Process::unpaid_seed_of(const Seed& seed) const
{
    std::set<DMA> seen;
    return unpaid_seed_of(seed, seen);
}

// What was made of such seed waits with it.
Seed Process::unpaid_seed_of(const Seed& seed, std::set<DMA>& seen) const
{
    const Record lot = lot_of(dbcur, seed);
    if (!lot || !seen.insert(seed.lot).second || worth_of(dbcur, lot)[0]) return {};
    if (!seed::still_to_pay(dbcur, seed.lot).empty()) return seed;
    for (const DMA variety : seed::names_of(dbcur, rlget(lot, rec::lot::variety, 1)))
        for (Walk made(dbcur, gbl->procix7[dbcur], variety, seed.lot); const DMA address : made) {
            const Record other(address == own_.address ? nullptr : rcredf(dbcur, address, file()));
            if (!other || fixget<u16>(other, rec::process::status) & rec::process::f_void) continue;
            for (u16 line = 1; line <= rllin(other, rec::process::in_lot); ++line)
                if (const Seed its = unpaid_seed_of(
                        {rlget(other, rec::process::in_variety, line), rlget(other, rec::process::in_lot, line)}, seen);
                    its.lot)
                    return its;
        }
    return {};
}

// The house says what such seed costs, whatever its lot does.
std::optional<UnitPrice> Process::standard_cost(const Seed& seed, const Measure& wanted) const
{
    double standard = 0;
    if (!own_.has_standard_costs || !lot_of(dbcur, seed) || !GetStandardCost(seed.variety, seed.lot, &standard) ||
        unpaid_seed_of(seed).lot)
        return {};
    const Measure its = measure_of({seed.variety, 0});  // standards are for one of the variety, however the lot counts
    return cost_in(seed, UnitPrice(std::llround(standard * 10000)), its, wanted).value_or(UnitPrice());
}

UnitPrice Process::usual_cost(const Seed& seed, const Measure& wanted) const
{
    if (const std::optional<UnitPrice> standard = standard_cost(seed, wanted)) return *standard;
    const Record variety = seed::stocked_variety(dbcur, seed.variety), lot = lot_of(dbcur, seed);
    if (lot) {
        Moves own = is_void() ? Moves() : moves_on(own_.record);
        own.used.insert(own.used.end(), own.made.begin(), own.made.end());
        return seed::cost_without(dbcur, own.used, seed, wanted);
    }
    if (!variety) return 0;
    const i64 usual = s8btd(fdget(variety, rec::variety::standard_cost, 1));
    const UnitPrice cost(usual ? usual : s8btd(fdget(variety, rec::variety::unit_cost, 1)));
    return cost_in(seed, cost, {}, wanted).value_or(UnitPrice());
}

void Process::show_cost(const Side& side, u16 line, UnitPrice cost)
{
    put_number(side.cost, line, cost);
    StoreBasePromptThenExchange(dbcur, dttos(text_of(p_.p_DT)), at(side.cost), line);
    show_value(side, line);
}

// But for what somebody has said.
void Process::show_cost_of_today(const Side& side, u16 line)
{
    const Seed seed = seed_at(side, line);
    const bool takes_none = &side == &out && (operation().revalues || codes_on(out, line).leaves_value());
    if (!seed.variety || takes_none || was_typed(at(side.cost), line)) return;
    show_cost(side, line, usual_cost(seed, measure_at(side, line)));
    note_proposed(at(side.cost), line);
}

// ---- On which accounts

GL Process::offset_of(const Seed& seed) const
{
    constexpr u16 cost_line = 2;
    const Record lot = lot_of(dbcur, seed);
    GL account = own_.offset.gl ? own_.offset : own_account_of(dbcur, seed, SeedAccount::cost);
    if (const DMA centre = lot && account.gl ? rlget(lot, rec::lot::pc1, cost_line) : 0) account.pc1 = centre;
    return account;
}

// Some operations have an account of their own, whatever the seed says.
const GL* Process::account_of_operation(const Operation& done, const Side& side) const
{
    const bool received_in_process = done.receives && done.in_process && !is_on(Plant::receiver);
    const GL* const account = done.develops         ? (&side == &in ? &own_.breeding : nullptr)
                              : done.coats          ? &own_.coating
                              : received_in_process ? &own_.in_dirt
                              : done.relocates      ? &own_.relocating
                                                    : nullptr;
    return account && account->gl ? account : nullptr;
}

GL Process::stock_of(const Seed& seed) const
{
    const GL own = own_account_of(dbcur, seed, SeedAccount::stock);
    return own.gl ? own : own_.stock;
}

GL Process::usual_offset(const Operation& done, const Side& side, const Seed& seed, const GL* agreed) const
{
    if (QuenvaleClient("HALSTRO") && is_on(Plant::process) && !done.coats && !done.relocates) return {};
    GL offset = agreed ? *agreed : offset_of(seed);
    if (!offset.pc1) offset.pc1 = stock_of(seed).pc1;
    if (const GL* const fixed = account_of_operation(done, side))
        for (DMA GL::*const part : {&GL::gl, &GL::pc1, &GL::pc2, &GL::pc3, &GL::pc4, &GL::job})
            if (fixed->*part) offset.*part = fixed->*part;
    return offset;
}

void Process::set_accounts(const Side& side, u16 line, const Seed& seed, const GL* agreed)
{
    if (!rlget(nullptr, at(side.stock), line)) propose_account(at(side.stock), line, stock_of(seed));
    propose_account(at(side.offset), line, usual_offset(operation(), side, seed, agreed));
}

// Another operation was meant.
void Process::follow_operation(const Operation& before)
{
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line) {
            const Seed seed = seed_at(*side, line);
            const u16 offset = at(side->offset);
            const bool is_usual =
                account_text(account_at(offset, line)) == account_text(usual_offset(before, *side, seed, nullptr));
            if (!seed.variety || !is_proposal(offset, line, is_usual)) continue;
            set_account(offset, line, usual_offset(operation(), *side, seed, nullptr));
            note_proposed(offset, line);
        }
    for (u16 line = 1, last = lines(out); before.relocates && !operation().relocates && line <= last; ++line) {
        const Seed seed = seed_at(out, line);
        if (is_supply(seed) && seed.variety == seed_at(in, line).variety && !was_typed(p_.p_IT, line))
            empty_output(line);  // they had only been moved
    }
    // What is done was typed last, or pallets that were used up are only moved.
    bool is_open = true;
    for (u16 line = 1, last = lines(out); line <= last; ++line) is_open &= is_only_proposed(line);
    for (u16 line = 1, last = is_on(Plant::compose) ? u16(0) : lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        if (seed.variety && !seed_at(out, line).variety && (is_open || (operation().relocates && is_supply(seed))))
            propose_output({}, seed, "", line);
    }
    if (own_.record || own_.lets_quantity_open) return;
    // What is packed anew comes out as it goes in, what is cleaned is weighed.
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!is_proposal(at(out.quantity), line)) continue;
        const bool was_cleaned = before.cleans && !operation().cleans;
        if (was_cleaned && was_proposed(at(out.quantity), line)) set_line(at(out.quantity), line, "");
        if (follows_input(operation(), line, number_at(in.quantity, line))) {
            propose_output_quantity(line);
        } else if (was_proposed(at(out.quantity), line)) {
            put_number(out.quantity, line, 0);
            show_value(out, line);
        }
    }
}

// ---- Entering it

// "+" on what comes out is the seed of the line above.
static bool takes_line_above(PWS* pws)
{
    if (pws->G_action != EXIT_CHAR || pws->G_lastkey != '+' || pws->G_fldlin < 2) return false;
    cpn(text_of(pws->G_prompt, u16(pws->G_fldlin - 1)), pws->G_kout, 2049);
    pws->G_action = EXIT_ENTER;
    pws->l_flag |= ED_TOUCHED;
    pws->G_control |= GC_CHANGED;
    return true;
}

// That was the last line. What is made stands above its parts, else below them.
void Process::leave_list(const Side& side) const
{
    const bool makes_product = is_on(Plant::compose), is_upper = (&side == &in) != makes_product;
    if (pws->G_action != EXIT_ENTER) return;
    go_to(pws, !is_upper ? p_.p_CO : makes_product ? p_.p_IF : p_.p_IT);
}

// What is done to seed leaves it what it is. Beside it, screenings and mixtures may be something else.
void Process::tell_other_variety(const Seed& made) const
{
    if (is_on(Plant::receiver) || is_on(Plant::compose) || !operation().makes_seed() || is_supply(made)) return;
    const auto is_same = [&](DMA variety) { return seed::is_same_variety(dbcur, variety, made.variety); };
    const Record went_in = variety_of(dbcur, seed_at(in, 1)), comes_out = variety_of(dbcur, made);
    if (!went_in || !comes_out) return;
    for (u16 line = 1, last = lines(in), last_out = lines(out); line <= last; ++line) {
        const DMA used = seed_at(in, line).variety;
        if (is_same(used)) return;
        for (u16 other = 1; other <= last_out; ++other)
            if (used && seed::is_same_variety(dbcur, used, seed_at(out, other).variety)) return;
    }
    message(MSGF_TIMED,
            (text_in(comes_out, rec::variety::name) + " comes out of " + text_in(went_in, rec::variety::name)).c_str());
}

// Lots in the package of the product come first; one that is added to what comes out is made of what goes in.
Entry Process::look_up_seed(const Side& side, u16 line, Seed& seed, std::string& package)
{
    if (!pws->Seedfind) ini_seedfind();
    if (&side == &in && is_on(Plant::compose)) {
        const Record product(rcredf(dbcur, rlget(nullptr, p_.p_IT, 1), rec::variety::file));
        cpn(product ? fdget(product, rec::variety::package2, 1) : ctext(""),
            reinterpret_cast<uchar*>(pws->Seedfind->package), sizeof pws->Seedfind->package - 1);
    }
    if (&side == &out) pws->Seedfind->made_of = seed_going_in();
    const Entry entry = seed::enter_seed(pws, LK_EMPTY_OK, text_of(at(side.unit), line), seed, package);
    pws->Seedfind->made_of = {};
    return entry;
}

void Process::enter_seed()
{
    const Side& side = pws->G_prompt == p_.p_IT ? out : in;
    const u16 line = pws->G_fldlin;
    if (&side == &out) takes_line_above(pws);
    if (line_goes() || enters_nothing(pws)) return;
    if (!(pws->G_control & GC_CHANGED) && is_blank(text_of(pws->G_prompt, line))) return leave_list(side);
    if (is_looked_for(*this) || change_refused(*this)) return;
    if (&side == &in) stand_beside();
    const Seed before = seed_at(side, line);
    Seed now;
    std::string package;
    const Entry entry = look_up_seed(side, line, now, package);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    if (entry == Entry::none) return leave_list(side);
    const bool was_by_deduction = is_by_deduction();
    place_seed(side, line, before, now, package);
    if (is_by_deduction() != was_by_deduction && has_tests()) take_tests();  // whatever was typed first
    follow_lines();
    if (&side == &out && now.variety != before.variety) tell_other_variety(now);
}

// Comes out in other bags, or out of bags: as much seed as was proposed, for as much. True: its cost is what was agreed.
bool Process::follow_bags(u16 line, const Seed& seed_before, const Seed& seed, const Measure& before)
{
    const bool is_agreed = follow_order(line, seed_before, seed, before);
    const Measure now = measure_at(out, line);
    if (before.package.empty() || (before.unit == now.unit && before.package == now.package)) return is_agreed;
    const i64 proposed = as_it_comes_out(line, number_at(in.quantity, line));
    const bool is_open = was_proposed(at(out.quantity), line);
    if (converted(seed, number_at(out.quantity, line), before, now) == proposed)
        put_number(out.quantity, line, proposed);
    if (is_open) note_proposed(at(out.quantity), line);
    if (!is_agreed) convert_cost(out, line, before, now);
    return is_agreed;
}

void Process::place_seed(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& chosen)
{
    const std::string package =
        &side == &in && chosen.empty() ? seed::other_bags_left(dbcur, now) : chosen;  // what lies there goes in
    const bool takes_all = &side == &in && now.lot != before.lot && was_proposed(at(in.quantity), line);
    const i64 quantity = number_at(in.quantity, line);
    const bool comes_out = &side == &in && quantity && follows_input(operation(), line, quantity);
    if (takes_all) set_line(at(in.quantity), line, "");
    const Measure measure_before = measure_at(side, line);
    place_line(side, line, before, now, package);
    if (&side == &in && is_on(Plant::compose) && before.variety) keep_part(line, measure_before);
    propose_rest(side, line, before, now, package);
    if (comes_out && seed_at(out, line).variety) propose_output_quantity(line);
    if (&side == &in) show_value_taken(line);
    follow_costs();
}

// As somebody has said for another truck of the same; else what the lot does that it comes into, or what was agreed.
UnitPrice Process::cost_of_load(u16 line, const Seed& seed, const Measure& measure) const
{
    for (u16 other = 1, last = lines(out); seed.lot && other <= last; ++other)
        if (other != line && seed_at(out, other).lot == seed.lot && !is_proposal(at(out.cost), other))
            return UnitPrice(number_at(out.cost, other));
    const Record lot = lot_of(dbcur, seed), contract(rcredf(dbcur, rlget(nullptr, p_.p_GC, 1), rec::seed_po::file));
    const u16 agreed = line_on(contract, seed);
    const bool has_seed = lot && fixget<i64>(lot, rec::lot::on_hand);  // then another load costs what it does
    const UnitPrice usual = usual_cost(seed, measure);
    return agreed && !(has_seed && usual) ? agreed_cost(contract, agreed, seed, measure) : usual;
}

// In which unit and bags it counts, and where it lies.
void Process::place_package(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& chosen)
{
    const bool is_out = &side == &out, is_other = now.variety != before.variety || now.lot != before.lot;
    const bool is_open = is_empty(at(side.quantity), line) || was_proposed(at(side.quantity), line);
    const bool is_no_seed = before.variety && is_supply(before) != is_supply(now);  // any more, or was none
    if (is_other && (!is_out || now.lot) && (is_open || is_no_seed))
        set_line(at(side.unit), line, "");  // pounds don't become bags, nor bags pounds
    const std::string package_before = text_in(nullptr, at(side.package), line),
                      place_before = text_in(nullptr, at(side.place), line);
    const bool is_its = before.variety && seed::is_same_variety(dbcur, before.variety, now.variety),
               has_usual_bags = package_before == seed::usual_package(dbcur, before),
               keeps_bags = is_its && !is_proposal(at(side.package), line, has_usual_bags),
               is_its_place = before.lot && place_before == seed::usual_place(dbcur, before.lot),
               stays = !is_other || (is_out && is_its && !is_proposal(at(side.place), line, is_its_place));
    if (is_other)
        for (const auto column : {side.package, side.place}) set_line(at(column), line, "");
    fill(at(side.unit), line, std::string(1, char(measure_of(now).unit)));
    if (is_out && is_on(Plant::receiver)) set_line(at(side.unit), line, "L");

    const Record lot = lot_of(dbcur, now);
    std::string packed = chosen;
    if (packed.empty()) packed = lot ? seed::package_of(dbcur, lot) : seed::usual_package(dbcur, now);
    if (packed.empty() && lot) packed = package_before;
    const auto [package, place] = seed::parted(packed);
    fill(at(side.package), line, keeps_bags ? package_before : package);
    fill(at(side.place), line, place.empty() && stays ? place_before : place);
}

void Process::propose_cost(const Side& side, u16 line, const Seed& before, const Seed& now, const Measure& was_in)
{
    const bool is_load = is_on(Plant::receiver) && &side == &out, is_other = now.variety != before.variety,
               is_changed = is_other || now.lot != before.lot;
    if (&side == &out && (operation().revalues || codes_on(out, line).leaves_value())) return;
    const auto proposed = [&](const Seed& seed, const Measure& measure) {
        return is_load ? cost_of_load(line, seed, measure) : usual_cost(seed, measure);
    };
    const auto follows = [&] {
        if (&side == &in) return !was_typed(at(side.cost), line) || (before.variety && is_changed);
        return is_load && is_changed &&
               is_proposal(at(side.cost), line,
                           (before.variety && is_other) || number_at(side.cost, line) == proposed(before, was_in));
    };
    if (!is_empty(at(side.cost), line) && !follows()) return;
    show_cost(side, line, proposed(now, measure_at(side, line)));
    note_proposed(at(side.cost), line);
}

void Process::place_line(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& package)
{
    const Record variety = variety_of(dbcur, now);
    if (!variety || !seed::stocked_variety(dbcur, now.variety)) return;
    const bool is_load = is_on(Plant::receiver) && &side == &out;
    if (now.variety != before.variety)
        for (const auto account : {side.stock, side.offset}) put_account(at(account), line, {}, "");
    if (now.lot != before.lot) seed::leave_account(dbcur, at(side.stock), line, before);
    if (now.lot != before.lot && &side == &out) begin_load(line);
    set_line(u16(at(side.seed) + 1), line, seed::described(dbcur, variety).c_str());
    const Measure was_in = measure_at(side, line);
    place_package(side, line, before, now, package);
    const bool is_agreed = &side == &out && follow_bags(line, before, now, was_in);
    if (!is_agreed) propose_cost(side, line, before, now, was_in);
    const Record contract(is_load ? rcredf(dbcur, rlget(nullptr, p_.p_GC, 1), rec::seed_po::file) : nullptr);
    set_accounts(side, line, now, contract && own_.reserve.gl ? &own_.reserve : nullptr);
    if (const u16 agreed = line_on(contract, now); agreed && on_screen(p_.p_PL))
        fill(p_.p_PL, 1, seed::parted(text_in(contract, rec::seed_po::package, agreed)).place);
    follow_safflower();
    if (is_load && is_empty(p_.p_LD, line) && on_screen(p_.p_LD)) propose_day(line);
}

}  // namespace conditioning
