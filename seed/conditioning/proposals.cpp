// What a line begins with, by what is done to the seed: how much of it there is, what comes out, and at which price.
#include "conditioning.h"
#include "../../document/proposals.h"
#include "../../trade/seed/varieties.h"
#include "rec/lot.h"
#include "rec/registry.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

static bool has_code_of(u16 dbcur, DMA variety, const char* code)
{
    const Record record = seed::stocked_variety(dbcur, variety);
    return record && CheckFlagString(fdget(record, rec::variety::codes, 1), code);
}
bool Process::is_supply(const Seed& seed) const { return has_code_of(dbcur, seed.variety, "NSD"); }

// At that place, else in all of the lot; as the line counts.
i64 Process::there_is(const Seed& seed, const std::string& package, const Measure& wanted) const
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    if (!lot) return 0;
    i64 quantity = 0;
    for (u16 line = 1; !package.empty() && line <= fdlin(lot, rec::lot::sub_package); ++line)
        if (cmpb(text_in(lot, rec::lot::sub_package, line).c_str(), package.c_str()) == 0)
            quantity = s8btd(fdget(lot, rec::lot::sub_quantity, line));
    if (!quantity) quantity = fixget<i64>(lot, rec::lot::on_hand);
    return counted_in(seed, quantity, {}, wanted);
}

static bool is_cleaning(const Operation& done) { return done.cleans || done.coats || done.cleans_again; }
static bool lets_go_on(const Operation& done)
{
    return done.relocates || done.repacks || done.grades || done.sizes || done.treats;
}
static bool takes_what_is_there(const Operation& done)
{
    return is_cleaning(done) || lets_go_on(done) || done.cuts || done.dumps || done.conditions;
}

i64 Process::there_is_at(const Seed& seed, u16 line, const std::string& place) const
{
    const std::string package = text_in(nullptr, p_.p_FH, line);
    return there_is(seed, place.empty() ? "" : package + ":" + place, measure_at(in, line));
}

// All of a lot that lies elsewhere, too, is what lies there.
void Process::follow_place(u16 line, bool comes_out)
{
    const Seed seed = seed_at(in, line);
    if (!seed.lot || !was_proposed(at(in.quantity), line)) return;
    put_number(in.quantity, line, there_is_at(seed, line, text_in(nullptr, p_.p_FLO, line)));
    note_proposed(at(in.quantity), line);
    show_value(in, line);
    if (comes_out) propose_output_quantity(line);
}

void Process::propose_output_quantity(u16 line)
{
    if (operation().cleans) {
        propose_clean(seed_at(in, line), line);
    } else {
        put_number(out.quantity, line, as_it_comes_out(line, number_at(in.quantity, line)));
        note_proposed(at(out.quantity), line);
    }
    show_value(out, line);
}

// ---- What comes out

// The test of a lot says how much of it is clean: "94%" of what goes in, or a quantity. Where all else is in percent 94
// is that, too, unless the lot is hardly larger.
void Process::propose_clean(const Seed& seed, u16 line)
{
    constexpr i64 whole = 100 * 10000;
    if (!is_blank(text_of(p_.p_QT, line))) {
        if (!was_proposed(p_.p_QT, line)) return;
        set_line(p_.p_QT, line, "");
    }
    const Record lot = seed::whole_lot(dbcur, seed.lot);
    for (u16 i = 1; lot && i <= fdlin(lot, rec::lot::cleanout); ++i) {
        const std::string words = text_in(lot, rec::lot::cleanout, i), clean = seed::figure_in(words);
        if (words.empty()) continue;
        const bool is_percent = words.find('%') != words.npos;
        const i64 said = fixed_point(clean.c_str(), 4), goes_in = number_at(in.quantity, line);
        const bool is_share = is_percent || (said <= whole && said < goes_in / 2);
        if (!own_.lets_quantity_open) {
            put_number(out.quantity, line, is_share ? as_it_comes_out(line, share(goes_in, said, whole)) : said);
            note_proposed(p_.p_QT, line);
        }
        const std::string pounds = std::to_string(share(pounds_on(in), said, whole));
        if (on_screen(p_.p_CL)) set(p_.p_CL, (is_share ? pounds : clean).c_str());
        return;
    }
}

// On which contracts the lot came, by its loads that stand.
std::vector<Record> Process::contracts_behind(const Seed& seed) const
{
    std::vector<Record> contracts;
    if (!own_.reserve.gl || !seed.lot) return contracts;
    for (const DMA name : seed::names_of(dbcur, seed.variety))
        for (Walk receipts(dbcur, gbl->procix7[dbcur], name, seed.lot); const DMA address : receipts) {
            const Record receipt(rcredf(dbcur, address, file()));
            if (!receipt || fixget<u16>(receipt, pr::status) & pr::f_void) continue;
            const Operation done = Operation::of(receipt);
            if (!done.receives || !done.in_process) continue;
            for (u16 load = 1; load <= rllin(receipt, pr::out_lot); ++load) {
                if (rlget(receipt, pr::out_lot, load) != seed.lot) continue;
                Record contract(rcredf(dbcur, seed::contract_of(receipt, load), rec::seed_po::file));
                if (line_on(contract, seed)) contracts.push_back(std::move(contract));
            }
        }
    return contracts;
}

Record Process::contract_behind(const Seed& seed) const  // the last of them
{
    std::vector<Record> contracts = contracts_behind(seed);
    return contracts.empty() ? Record() : std::move(contracts.back());
}

void Process::find_contract_of(const Seed& seed, u16 line)
{
    if (!own_.reserve.gl || !seed.lot) return;
    const Record contract = operation().cleans ? contract_behind(seed) : Record();
    if (own_.record && !is_proposal(p_.p_GC, line)) return;
    if (!contract) {
        if (!was_proposed(p_.p_GC, line)) return;
        set_link(p_.p_GC, line, "", 0);  // another lot had come on it
        uchar codes[1000];
        bool any = false;
        for (u16 other = 1; other <= rllin(nullptr, p_.p_GC); ++other) any |= rlget(nullptr, p_.p_GC, other) != 0;
        if (own_.record && !any && ClearFlagString(cpn(text_of(p_.p_PR), codes, 999), "6")) set(p_.p_PR, codes);
        return;
    }
    set_link(p_.p_GC, line, fdget(contract, 1, 1), contract->MMD_RCD->RCD_mlDMA);
    note_proposed(p_.p_GC, line);
    show_zone(contract);
}

// Cleaning is often ordered before the first load has come.
void Process::find_contracts_of_order()
{
    const bool is_order = typed_status(*this) & pr::f_commits_only;
    if (!is_order || !operation().cleans || has_one_contract() || rlget(nullptr, p_.p_NM, 0)) return;
    for (u16 line = 1, last = lines(in); line <= last; ++line)
        if (!rlget(nullptr, p_.p_GC, line)) find_contract_of(seed_at(in, line), line);
}

// What comes out costs what the seed beside it does; where nothing of it stands there, what its own lot does.
UnitPrice Process::cost_to_come_out(u16 line) const
{
    const Operation done = operation();
    const Seed used = seed_at(in, line);
    const bool is_of_it = used.variety && !is_supply(used) && number_at(out.quantity, line) >= 0 &&
                          (done.makes_seed() || done.samples || done.receives);
    return is_of_it ? cost_of_input(line) : usual_cost(seed_at(out, line), measure_at(out, line));
}

bool Process::has_own_cost(u16 line) const
{
    return !seed_at(out, line).variety || takes_share(operation(), line) || codes_on(out, line).leaves_value();
}

// It comes of nothing that goes in, but for its bags: its price was agreed, or somebody has said it.
bool Process::is_received(u16 line) const
{
    u16 other = lines(in);
    while (other && is_supply(seed_at(in, other)) && !is_supply(seed_at(out, line))) --other;
    return !other && (rlget(nullptr, p_.p_GC, line) || number_at(out.quantity, line) >= 0);
}

void Process::follow_costs()
{
    const bool is_load = is_on(Plant::receiver);
    if (operation().revalues) return;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (has_own_cost(line) || !is_proposal(at(out.cost), line)) continue;
        if (line_on_file(p_.p_IT, line) && is_received(line) && !number_at(out.cost, line))
            continue;  // its bill tells it
        const UnitPrice cost =
            is_load ? cost_of_load(line, seed_at(out, line), measure_at(out, line)) : cost_to_come_out(line);
        if (cost == number_at(out.cost, line)) continue;
        show_cost(out, line, cost);
        note_proposed(at(out.cost), line);
    }
}

// What comes of seed that was only promised costs what that does once it has gone in. It is told by what both were filed at.
void Process::find_waiting_costs() const
{
    if (is_on(Plant::receiver) || is_on(Plant::compose)) return;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (only_commits(line) && !has_own_cost(line) && cost_to_come_out(line) == number_at(out.cost, line))
            note_proposed(at(out.cost), line);
}

// On file it is told by what it is.
void Process::find_proposals() const
{
    for (u16 line = 1; !has_one_contract() && operation().cleans && line <= rllin(nullptr, p_.p_GC); ++line)
        if (const Record contract = contract_behind(seed_at(in, line));
            contract && contract->MMD_RCD->RCD_mlDMA == rlget(nullptr, p_.p_GC, line))
            note_proposed(p_.p_GC, line);
    if (is_average()) note_proposed(p_.p_CP, 1);
    if (on_screen(p_.p_DR) && rlget(nullptr, p_.p_DR, 0) == owed_on().gl) note_proposed(p_.p_DR, 1);
    if (is_on(Plant::receiver) || is_on(Plant::compose)) return;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        // Also where its lot costs that by now.
        const bool is_said = was_typed(at(out.cost), line) || (is_received(line) && rlget(nullptr, p_.p_GC, line));
        if (takes_share(operation(), line) || (!has_own_cost(line) && !is_said && number_at(out.cost, line) &&
                                               cost_to_come_out(line) == number_at(out.cost, line)))
            note_proposed(at(out.cost), line);
    }
}

static void copy(u16 to, u16 from, u16 line) { set_line(to, line, text_in(nullptr, from, line).c_str()); }

void Process::copy_seed_to_output(u16 line)
{
    for (const u16 behind : {0, 1}) {
        copy(u16(p_.p_IT + behind), u16(p_.p_IF + behind), line);
        rlput(nullptr, u16(p_.p_IT + behind), line, rlget(nullptr, u16(p_.p_IF + behind), line));
    }
}

void Process::copy_to_output(u16 line)
{
    copy_seed_to_output(line);
    copy(p_.p_U2, p_.p_U1, line);
    if (is_blank(text_of(p_.p_TH, line))) {
        copy(p_.p_TH, p_.p_FH, line);
        copy(p_.p_TLO, p_.p_FLO, line);
    }
    if (is_blank(text_of(p_.p_AT, line))) {
        show_cost(out, line, UnitPrice(number_at(in.cost, line)));
        note_proposed(p_.p_AT, line);
    }
    if (!rlget(nullptr, p_.p_G3, line)) propose_account(p_.p_G3, line, account_at(p_.p_G2, line));
    if (!rlget(nullptr, p_.p_G4, line)) propose_account(p_.p_G4, line, account_at(p_.p_G1, line));
}

void Process::propose_output(const Seed& before, const Seed& seed, const std::string& package, u16 line)
{
    const Operation done = operation();
    const bool comes_out = done.relocates || !is_supply(seed);
    if (!takes_what_is_there(done)) return;
    if (is_blank(text_of(p_.p_QF, line))) {
        put_number(in.quantity, line, there_is(seed, package, measure_at(in, line)));
        note_proposed(at(in.quantity), line);
        show_value(in, line);
    }
    if (before.lot && is_blank(text_of(p_.p_QT, line))) copy(p_.p_U2, p_.p_U1, line);
    if (is_cleaning(done)) {
        if (done.cleans) {
            propose_clean(seed, line);
            find_contract_of(seed, line);
        }
    } else if (!lets_go_on(done)) {
        return;
    } else if (is_blank(text_of(p_.p_QT, line)) && !own_.lets_quantity_open && comes_out) {
        propose(p_.p_QT, line, text_in(nullptr, p_.p_QF, line).c_str());
        set_line(p_.p_U2, line, text_in(nullptr, p_.p_U1, line).c_str());
    }
    const Seed there = seed_at(out, line);
    const bool is_open = !there.variety || there.variety == before.variety;  // another one gets a lot of its own
    if (!there.lot && is_open && comes_out) copy_to_output(line);
    follow_lot(before, seed, line);
    show_value(out, line);
}

// Two lots are packed into one, and somebody has typed what comes out of both: what was only proposed beside the other one
// is in that, but for what is lost, and so is its cost. Pallets that are moved along are in none.
void Process::follow_packed()
{
    if (!lets_go_on(operation()) || is_on(Plant::compose)) return;
    const auto is_seed = [&](u16 line) { return !is_supply(seed_at(out, line)); };
    const auto is_only_proposed = [&](u16 line) {
        return is_seed(line) && was_proposed(at(out.quantity), line) && !was_typed(p_.p_IT, line);
    };
    i64 left = pounds_on(in) * 10000;
    for (u16 line = 1, last = lines(out); line <= last; ++line)
        if (is_seed(line) && !is_only_proposed(line)) left -= weight_at(out, line);
    bool any_packed = false;
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (!is_only_proposed(line)) continue;
        const i64 own = weight_at(in, line);
        const bool is_packed = left < own / 2;
        any_packed |= is_packed;
        if (!is_packed) left -= own;
        if (is_packed == !number_at(out.quantity, line)) continue;
        set_line(at(out.quantity), line,
                 std::to_string(is_packed ? 0 : as_it_comes_out(line, number_at(in.quantity, line))).c_str());
        note_proposed(at(out.quantity), line);
        show_value(out, line);
    }
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const bool has_others = any_packed && !is_only_proposed(line) && weight_at(out, line) > weight_at(in, line);
        if (has_others == was_proposed(p_.p_CT, line)) continue;
        if (has_others) propose(p_.p_CT, line, "K");
        if (!has_others) set_line(p_.p_CT, line, "");
        follow_costs();
    }
}

// Another lot was meant: it is that one which comes out.
void Process::follow_lot(const Seed& before, const Seed& seed, u16 line)
{
    const Operation done = operation();
    const Seed there = seed_at(out, line);
    if (!is_cleaning(done) && !lets_go_on(done)) return;
    const bool is_its = there.variety && there.variety == before.variety && there.lot == before.lot;
    if (is_its && seed.variety != before.variety && is_supply(seed) && !done.relocates) return empty_output(line);
    if (!there.lot || there.lot != before.lot || seed.lot == before.lot) return;
    copy_seed_to_output(line);
    if (seed.variety != before.variety && !is_cleaning(done)) copy(p_.p_U2, p_.p_U1, line);  // that was weighed
    set_line(p_.p_AT, line, "");
    place_line(out, line, before, seed, "");
}

// Only what the lot is worth changes: all of it, on the account of what seed has cost.
void Process::propose_adjustment(const Seed& seed, u16 line)
{
    if (!operation().revalues || !seed.lot) return;
    if (is_blank(text_of(p_.p_QT, line))) put_number(out.quantity, line, there_is(seed, "", measure_at(out, line)));
    const GL account = own_account_of(dbcur, seed, SeedAccount::cost);
    set_account(p_.p_G4, line, account.gl ? account : own_.offset);
    note_proposed(p_.p_G4, line);
    show_value(out, line);
}

// ---- Products

void Process::show_grams() const
{
    const Seed seed = seed_at(out, 1);
    if (!on_screen(p_.p_GM) || !seed.variety) return;
    Measure one = measure_at(out, 1);
    if (!one.package.empty()) one.unit = 'U';
    const i64 grams = converted(seed, 10000, one, {'G', one.package}).value_or(0);
    set(p_.p_GM, std::to_string(grams).c_str());
    if (on_screen(p_.p_OP)) set(p_.p_OP, std::to_string(grams * 11 / 10).c_str());
}

// Of the product on the screen, by whatever name it is sold.
DMA Process::recipe_kept() const
{
    const DMA product = rlget(nullptr, p_.p_IT, 1);
    DMA entry = 0;
    if (!product || GetRegistry(dbcur, &entry, 0, product, "COMPOSE", 0)) return entry;
    for (const DMA name : seed::names_of(dbcur, product))
        if (GetRegistry(dbcur, &entry, 0, name, "COMPOSE", 0)) return entry;
    return 0;
}

// What it is made of, as the first one that was composed.
void Process::take_recipe()
{
    show_grams();
    const DMA entry = rlget(nullptr, p_.p_IF, 1) ? 0 : recipe_kept();
    if (!entry) return;
    const Record recipe(rcred(dbcur, entry));
    for (u16 line = 1, to = 1; recipe && line <= rllin(recipe, rec::registry::inputs); ++line) {
        const Seed seed{rlget(recipe, rec::registry::inputs, line), 0};
        const Record variety(rcredf(dbcur, seed.variety, rec::variety::file));
        if (!variety) continue;
        set_link(p_.p_IF, to, fdget(variety, rec::variety::number, 1), seed.variety);
        set_line(p_.p_U1, to, text_in(recipe, rec::registry::unit, line).c_str());
        set_line(p_.p_QF, to, text_in(recipe, rec::registry::quantity, line).c_str());
        place_seed(in, to, seed, seed, text_in(recipe, rec::registry::package, line));
        ++to;
    }
    if (number_at(out.quantity, 1)) follow_product();
}

// ---- All of a new line

void Process::propose_rest(const Side& side, u16 line, const Seed& before, const Seed& now, const std::string& package)
{
    // Seed that is added to a process on file comes out as on a new one.
    const bool goes_in = &side == &in, is_added = !is_on(Plant::compose) && (!before.variety || is_supply(before));
    if (!goes_in || (own_.record && !is_added)) {
        if (is_on(Plant::compose))
            take_recipe();
        else if (!goes_in)
            propose_adjustment(now, line);
        else {
            if (operation().cleans && now.lot != before.lot) find_contract_of(now, line);
            follow_lot(before, now, line);
        }
    } else if (!is_on(Plant::compose)) {
        propose_output(before, now, package, line);
    }
    if (is_blank(text_of(at(side.codes), line)))
        set_line(at(side.codes), line, seed::line_code(text_in(nullptr, p_.p_PR)));
    if (!on_screen(p_.p_IP) || action(p_.p_IP) & PA_VANISHED) return;
    for (u16 i = 1; rlget(nullptr, p_.p_GC, 1) && i <= rllin(nullptr, p_.p_NM); ++i) {
        if (now.variety == before.variety && s8btd(text_of(p_.p_IP, i))) continue;
        const u16 is_member = text_of(p_.p_MF, i)[0] == 'M';
        set_line(p_.p_IP, i, std::to_string(now.lot ? get_halstro_grower_price(now.lot, is_member, 1, 0) : 0).c_str());
    }
    const Record lot = seed::whole_lot(dbcur, now.lot);
    if (line == 1 && lot && on_screen(p_.p_PL) && is_blank(text_of(p_.p_PL)))
        set(p_.p_PL, text_in(lot, rec::lot::place).c_str());
}

}  // namespace conditioning
