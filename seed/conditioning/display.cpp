// From the record to the screen, and back.
#include "conditioning.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/seed/varieties.h"
#include "rec/name.h"
#include "rec/screen.h"
#include "rec/seed_gj.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

// ---- Lines

u16 Process::lines(const Side& side) const
{
    u16 last = rllin(nullptr, at(side.seed));
    for (const auto column : {side.seed, side.quantity, side.cost}) last = std::max(last, fdlin(nullptr, at(column)));
    return last;
}

Seed Process::seed_at(const Side& side, u16 line) const
{
    const u16 column = at(side.seed);
    return {rlget(nullptr, column, line), rlget(nullptr, u16(column + 1), line)};
}

Measure Process::measure_at(const Side& side, u16 line) const
{
    const uchar unit = text_of(at(side.unit), line)[0];
    return {is_blank(&unit) ? uchar(0) : unit, text_in(nullptr, at(side.package), line)};
}

i64 Process::number_at(u16 Prompts::*column, u16 line) const { return s8btd(text_of(at(column), line)); }

void Process::put_number(u16 Prompts::*column, u16 line, i64 value) const
{
    if (on_screen(at(column))) set_line(at(column), line, value ? std::to_string(value).c_str() : "");
}

// A line without seed says nothing: those below it move up. What is packed with other seed still shares its cost once
// nothing beside it tells that any more.
void Process::drop_empty_lines(const Side& side)
{
    const std::vector<u16> all = columns(side);
    for (u16 line = lines(side); line; --line) {
        const bool is_in_another = was_proposed(at(side.quantity), line) && !number_at(side.quantity, line);
        if (rlget(nullptr, at(side.seed), line) && !is_in_another) continue;
        for (u16 other = 1; &side == &out && is_in_another && other <= lines(out); ++other)
            if (was_proposed(p_.p_CT, other)) forget_who_said(p_.p_CT, other);
        if (const DMA lot = seed_at(out, line).lot; &side == &in && lot && lot == seed_at(in, u16(line + 1)).lot)
            drop_output(line);  // who left a line empty has typed on there
        for (const u16 column : all) remove_line({column, column}, line);
    }
}

// Charges and hours count at once, too, and no longer when their line is taken out.
void Process::double_line()
{
    const bool is_deleted = pws->G_action == EXIT_DELETE_LINE;
    const auto has_cursor = [this](const std::vector<u16>& list) {
        return std::ranges::find(list, pws->G_prompt) != list.end();
    };
    for (const u16 counted : {p_.p_CC, p_.p_STM, p_.p_LH}) {
        if (!on_screen(counted) || !has_cursor(columns_of_list(counted))) continue;
        if (is_deleted) set_line(counted, pws->G_fldlin, "");  // it still stands
        if (!is_deleted && !double_in_list(*this)) return;
        return counted == p_.p_CC ? show_charges() : show_hours();
    }
    const Side& side = side_of(pws->G_prompt);
    if (!has_cursor(columns(side))) return;
    if (&side == &in && pws->G_action == EXIT_SPLIT_LINE) open_output(pws->G_fldlin);
    if (!double_in_list(*this)) return;
    const u16 line = pws->G_fldlin;
    if (&side == &in) double_output(line);
    if (&side == &out) begin_load(u16(line + 1));
    follow_lines();
    if (on_screen(p_.p_NW)) follow_loads();
}

// ---- Showing

static void show_packages(MMD* process, int field, u16 package, u16 place)
{
    for (u16 line = 1; line <= fdlin(process, field); ++line) {
        const seed::Packed packed = seed::parted(text_in(process, field, line));
        if (!packed.package.empty()) set_line(package, line, packed.package.c_str());
        if (!packed.place.empty()) set_line(place, line, packed.place.c_str());
    }
}

void Process::show_own()
{
    MMD* const process = own_.record;
    show_packages(process, pr::in_package, p_.p_FH, p_.p_FLO);
    show_packages(process, pr::out_package, p_.p_TH, p_.p_TLO);
    const Record contract = linked(dbcur, process, pr::contract);
    const Record name = own_.entry ? name_of(dbcur, own_.entry) : Record();
    if (on_screen(p_.p_MF) && contract)
        seed::show_growers(dbcur, seed::growers_on(contract), growers());
    else if (name)
        set_name(p_.p_NM, 0, name);
    if (name) set(p_.p_POUND, address_line(name).c_str());
    for (u16 line = 1, last = has_one_contract() ? 1 : rllin(process, pr::contract); line <= last; ++line)
        if (const Record one = linked(dbcur, process, pr::contract, line))
            set_link(p_.p_GC, line, fdget(one, 1, 1), one->MMD_RCD->RCD_mlDMA);
    show_loads(process);
    show_words(process);
}

// Weights are kept with four decimals, and shown in whole pounds.
void Process::show_loads(MMD* process) const
{
    if (on_screen(p_.p_CP)) {
        const bool deducts = fixget<u16>(process, pr::status) & pr::f_by_deduction;
        u32 fraction = fixget<u32>(process, pr::fraction);
        constexpr u32 hundredths_before = 10000;  // of a percent: old receivers, and only what is clean
        if (!deducts && fraction < hundredths_before) fraction *= 100;
        if (fraction) set(deducts ? p_.p_CP : p_.p_PE, std::to_string(fraction).c_str());
        show_fraction_prompt();
    }
    if (!on_screen(p_.p_NW)) return;
    for (u16 line = 1; line <= std::max(fdlin(process, pr::gross), fdlin(process, pr::tare)); ++line) {
        const i64 gross = s8btd(fdget(process, pr::gross, line)) / 10000,
                  tare = s8btd(fdget(process, pr::tare, line)) / 10000;
        if (!gross && !tare) continue;
        set_line(p_.p_GW, line, std::to_string(gross).c_str());
        if (!is_blank(fdget(process, pr::tare, line))) set_line(p_.p_TW, line, std::to_string(tare).c_str());
        set_line(p_.p_NW, line, std::to_string(gross - tare).c_str());
    }
    show_load_totals();
}

void Process::show_words(MMD* process) const
{
    if (on_screen(p_.p_TN)) {
        std::string names(ctext(fdget(process, pr::templates, 0)).whole());
        std::ranges::replace(names, '\xFF', ',');
        set(p_.p_TN, names.c_str());
    }
    for (u16 line = 1; on_screen(p_.p_T1) && line <= 6; ++line) {
        std::string text = text_in(process, pr::t_t1, line);
        std::ranges::replace(text, '\xFE', '\xFF');
        fdput(nullptr, u16(p_.p_T1 + line - 1), 0, text.c_str());
    }
    if (!on_screen(p_.p_TG)) return;
    set(p_.p_TG, fixget<u16>(process, pr::status) & pr::f_charges ? "Y" : had_charges(process) ? "N" : "");
    const Record entries(rcred(dbcur, entries_of(process))),
        charge(entries ? rcredf(dbcur, rlget(entries, POSTED_ENTRIES, 2), gbl->tjfile[dbcur]) : nullptr);
    if (charge && (fixget<u16>(process, pr::status) & (pr::f_charges | pr::f_void)) == pr::f_charges) {
        if (on_screen(p_.p_DT2)) set(p_.p_DT2, stodt2000(fixget<u16>(charge, rec::tj::date)));
        for (const auto& [prompt_number, line] : {std::pair{p_.p_DR, 1}, {p_.p_CR, 2}}) {
            GL account{};
            uchar text[101] = "";
            trnaccount(charge, u16(line), &account, text, 100, nullptr, 0);
            put_account(prompt_number, 0, account, text);
        }
    }
    show_charge_heading();
    propose_charge_accounts();
}

// Where a line doesn't say what it costs, its entry does.
void Process::show_costs_posted(MMD* entries) const
{
    u16 row = 1;
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = rllin(nullptr, at(side->seed)); line <= last; ++line, row = u16(row + 2)) {
            const Quantity quantity(number_at(side->quantity, line));
            if (!is_blank(text_of(at(side->cost), line)) || !quantity) continue;
            const i16 number = sbtos(fdget(entries, rec::seed_gj::entry, row));
            const i64 posted = own_.entry && number > 0 ? s8btd(fdget(own_.entry, rec::tj::amount, u16(number))) : 0,
                      cents = own_.entry ? posted : s8btd(fdget(entries, rec::seed_gj::value, row));
            put_number(side->cost, line, price_of_one(cents, quantity));
        }
}

void Process::show_journal()
{
    const Record entries(rcred(dbcur, entries_of(own_.record)));
    const std::string number = entries ? text_in(entries, rec::seed_gj::number) : "";
    if (entries) show_costs_posted(entries);
    if (own_.locked || is_void() || (entries && number == text_in(own_.record, pr::number))) return;
    const std::string text = entries ? "Journal entry #" + number + " doesn't match process number"
                                     : "No journal entry for this process record";
    message(MSGF_NOTE, text.c_str());
}

// Safflower comes from the list of trucks, which has put the lot of each load in place of its ticket.
void Process::take_lots_of_trucks()
{
    if (!is_on(Plant::receiver) || !on_screen(p_.p_WT) || is_void()) return;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_WT); ++line) {
        const std::string number = text_in(nullptr, p_.p_WT, line);
        const Record contract = linked(dbcur, own_.record, pr::contract, line);
        if (number.empty() || !contract || seed_at(out, line).variety || !is_blank(text_of(p_.p_IT, line))) continue;
        const std::set<DMA> varieties = seed::links_in(contract, rec::seed_po::variety);
        if (varieties.empty()) continue;
        DMA variety = *varieties.begin(), lot = 0;  // a new lot is asked about like one that is typed here
        for (const DMA each : varieties)
            if (lot = numbered_within(dbcur, gbl->lotix1[dbcur], number.c_str(), each); lot) {
                variety = each;
                break;
            }
        const Record its(rcred(dbcur, variety));
        set_link(p_.p_IT, line, (text_in(its, rec::variety::number) + "." + number).c_str(), variety);
        rlput(nullptr, u16(p_.p_IT + 1), line, lot);
        if (lot) place_seed(out, line, {}, {variety, lot}, "");
        set_line(p_.p_WT, line, "");
        if (!own_.locked) own_.lent = 1;  // it counts when this is filed, also by whoever changes nothing else
    }
}

// What a line has posted is its value, however its cost is rounded.
void Process::show_values_filed() const
{
    const Operation done = operation();
    if (done.posts_nothing || stands_still(fixget<u16>(own_.record, pr::status))) return;
    for (const auto& [side, slots] : {std::pair{&in, &seed_used}, {&out, &seed_made}}) {
        const std::vector<SeedMove> moves = seed_on(own_.record, *slots);
        for (u16 line = 1; line <= moves.size(); ++line) {
            const Operation its = on_line(done, *side, line);
            if (!its.posts_nothing && !its.only_commits)
                put_value(*side, line, slots->sign * moves[line - 1u].posted.value_or(0));
        }
    }
}

// Percentages with one decimal at least, however they were typed.
void Process::show_tests() const
{
    for (const u16 column : {p_.p_DK, p_.p_MO})
        for (u16 line = 1; on_screen(column) && line <= fdlin(nullptr, column); ++line) {
            std::string text = text_in(nullptr, column, line);
            if (text.empty()) continue;
            if (text.find('.') == text.npos) text = reinterpret_cast<const char*>(decimal(text.c_str(), 1));
            set_line(column, line, (text + (text.ends_with('.') ? "0" : "")).c_str());
        }
}

void Process::shown()
{
    std::ranges::fill(own_.weighed, 0);
    for (u16 line = 1; on_screen(p_.p_CA) && !is_still() && line <= rllin(own_.record, pr::out_variety); ++line)
        if (rlget(own_.record, pr::out_variety, line))
            set_line(p_.p_CA, line, seed::name_of_load(seed::load_on(own_.record, line)).c_str());
    take_lots_of_trucks();
    show_journal();
    find_waiting_costs();
    for (const Side* const side : {&in, &out})
        for (u16 line = 1, last = lines(*side); line <= last; ++line) {
            if (const Record variety = Record(rcredf(dbcur, rlget(nullptr, at(side->seed), line), gbl->invfile[dbcur])))
                set_line(u16(at(side->seed) + 1), line, seed::described(dbcur, variety).c_str());
            show_value(*side, line);
            if (!is_blank(fdget(own_.record, side == &in ? pr::in_cost_typed : pr::out_cost_typed, line)))
                note_typed(at(side->cost), line);
            if (is_promised(*side, line) && (side == &in || !is_received(line))) show_cost_of_today(*side, line);
        }
    if (is_still()) {
        find_contracts_of_order();
        follow_costs();
        share_out();
    }
    show_values_filed();
    own_.billed = {};
    if (is_void()) follow_bills();  // its bill was corrected, or another receiver typed for it
    own_.was_clean = s8btd(fdget(own_.record, pr::was_clean, 1));
    stand_beside();
    find_proposals();
    show_hours();
    show_grams();
    if (is_on(Plant::receiver)) {
        show_tests();
        find_typed_clean();
        i64 clean = 0;
        for (u16 line = 1, last = lines(out); line <= last; ++line) clean += number_at(out.quantity, line);
        if (on_screen(p_.p_TC)) set(p_.p_TC, std::to_string(share(clean, 1, 10000)).c_str());
    } else {
        if (on_screen(p_.p_CL) && !is_blank(text_of(p_.p_TI)))
            set(p_.p_CL,
                std::to_string(s8btd(text_of(p_.p_TI)) - s8btd(text_of(p_.p_DI)) - s8btd(text_of(p_.p_SC))).c_str());
        find_typed_charges();
        show_charges();
        follow_weighed();
    }
}

// ---- Storing

static void store_packages(MMD* process, int field, u16 package, u16 place)
{
    fdput(process, field, 0, "");
    for (u16 line = 1, last = std::max(fdlin(nullptr, package), fdlin(nullptr, place)); line <= last; ++line) {
        const std::string where = text_in(nullptr, place, line);
        const std::string text = text_in(nullptr, package, line) + (where.empty() ? "" : ":" + where);
        if (!text.empty()) fdput(process, field, line, text.c_str());
    }
}

void Process::store_own(MMD* process) const
{
    store_packages(process, pr::in_package, p_.p_FH, p_.p_FLO);
    store_packages(process, pr::out_package, p_.p_TH, p_.p_TLO);
    empty_relation(process, pr::contract);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_GC); ++line)
        if (const DMA contract = rlget(nullptr, p_.p_GC, line)) rlput(process, pr::contract, line, contract);
    if (on_screen(p_.p_TN)) {
        std::string names(ctext(text_of(p_.p_TN)).line());
        std::ranges::replace(names, ',', '\xFF');
        fdput(process, pr::templates, 0, names.c_str());
    }
    for (u16 line = 1; on_screen(p_.p_T1) && line <= 6; ++line) {
        std::string text(ctext(fdget(nullptr, u16(p_.p_T1 + line - 1), 0)).whole());
        std::ranges::replace(text, '\xFF', '\xFE');
        fdput(process, pr::t_t1, line, text.c_str());
    }
    // What is only promised costs what it will when it is done, and what came may have made its lot cost just that. What
    // went in costs what its lot did, also when that turns out to be something else: but for what somebody has said.
    for (const auto& [side, typed] : {std::pair{&in, pr::in_cost_typed}, {&out, pr::out_cost_typed}}) {
        fdput(process, typed, 0, "");
        for (u16 line = 1, last = lines(*side); line <= last; ++line) {
            const bool goes_in = side == &in;
            const bool is_standard =
                goes_in && !is_promised(in, line) &&
                standard_cost(seed_at(in, line), measure_at(in, line)) == UnitPrice(number_at(in.cost, line));
            if (is_standard ||
                ((goes_in || is_promised(*side, line) || is_received(line)) && was_typed(at(side->cost), line)))
                fdput(process, typed, line, "Y");
        }
    }
    store_charge_heading(process);
    if (is_on(Plant::receiver)) store_loads(process);
}

// All of them come on the contract at the head, and stand where the truck was sent.
void Process::store_loads(MMD* process) const
{
    fixput<u16>(process, pr::status, fixget<u16>(process, pr::status) | pr::f_receiver);
    if (const u16 from = is_by_deduction() ? p_.p_CP : p_.p_PE; on_screen(from))
        fixput<u32>(process, pr::fraction, u32(s8btd(text_of(from))));
    fdput(process, pr::was_clean, 0, own_.was_clean ? std::to_string(own_.was_clean).c_str() : "");
    for (const auto& [column, field] : {std::pair{p_.p_GW, int(pr::gross)}, {p_.p_TW, int(pr::tare)}}) {
        if (!on_screen(column)) continue;
        fdput(process, field, 0, "");
        for (u16 line = 1; line <= fdlin(nullptr, column); ++line)
            if (!is_blank(text_of(column, line)))
                fdput(process, field, line, std::to_string(s8btd(text_of(column, line)) * 10000).c_str());
    }
    for (const auto& [column, field] : {std::pair{p_.p_DK, int(pr::dockage)}, {p_.p_MO, int(pr::moisture)}})
        for (u16 line = 1; on_screen(column) && line <= fdlin(nullptr, column); ++line)
            if (const std::string text = text_in(nullptr, column, line); !text.empty())
                fdput(process, field, line, seed::percent_on_file(text).c_str());
    const DMA contract = rlget(nullptr, p_.p_GC, 1);
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        if (contract && has_one_contract()) rlput(process, pr::contract, line, contract);
        const std::string pallet = place_at(out, line);
        if (!pallet.empty())
            fdput(process, pr::out_package, line, (text_in(nullptr, p_.p_TH, line) + ":" + pallet).c_str());
    }
}

}  // namespace conditioning
