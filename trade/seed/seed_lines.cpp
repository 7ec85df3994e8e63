// Seed on the lines of documents.
#include "seed_lines.h"
#include <limits>
#include <map>
#include <set>
#include "growers_paid.h"
#include "moving_average.h"
#include "on_file.h"
#include "varieties.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

static void touch(Touched& t, u16 dbcur, const std::set<std::pair<DMA, DMA>>& all)
{
    for (const auto& [named, stands_in] : all) {
        t.address(stands_in);
        t.address(named);
        if (const Record lot(rcredf(dbcur, stands_in, gbl->lotfile[dbcur])); lot)
            t.address(rlget(lot, rec::lot::variety, 1));
        else if (const Record variety(rcredf(dbcur, named, gbl->invfile[dbcur])); variety)
            t.address(rlget(variety, rec::variety::master, 1));
    }
}

void touch_seed(Touched& t, u16 dbcur, std::span<const SeedMove> lines)
{
    std::set<std::pair<DMA, DMA>> all;
    for (const SeedMove& line : lines) all.emplace(line.seed.variety, line.seed.lot);
    touch(t, dbcur, all);
}

void touch_seed(Touched& t, u16 dbcur, MMD* record, u16 varieties, u16 lots)
{
    std::set<std::pair<DMA, DMA>> all;
    for (u16 line = 1, last = std::max(rllin(record, varieties), rllin(record, lots)); line <= last; ++line)
        all.emplace(rlget(record, varieties, line), rlget(record, lots, line));
    touch(t, dbcur, all);
}

// ---- Moves

static std::string package_of(const SeedMove& line)
{
    uchar text[100];
    cpn(line.measure.package.c_str(), text, 99);
    std::string normal = reinterpret_cast<char*>(NormalizeHowpak(text, nullptr));
    if (normal.ends_with(':')) normal.pop_back();
    return normal;
}

// Growers are also settled with when nothing is left of what they brought: then only its worth changes.
static bool moves(const SeedMove& line)
{
    return (line.seed.variety || line.seed.lot) &&
           (line.quantity || line.posted.value_or(0) || line.done.worth != Worth{});
}

static bool is_packed_alike(const SeedMove& line, const SeedMove& old)
{
    return line.seed.variety == old.seed.variety && line.seed.lot == old.seed.lot && line.stays == old.stays &&
           package_of(line) == package_of(old);
}

bool is_as_much(const SeedMove& line, const SeedMove& old)
{
    return is_packed_alike(line, old) && line.quantity == old.quantity && line.measure.unit == old.measure.unit;
}

static bool is_same(const SeedMove& line, const SeedMove& old)
{
    const bool same_worth =
        !line.posted || (line.posted == old.posted && (std::all_of(std::begin(line.shares), std::end(line.shares),
                                                                   [](double s) { return s == 0; }) ||
                                                       spread_over(*line.posted, line.shares) == old.done.worth));
    return same_worth && is_as_much(line, old);
}

// The last one first: what one line brought, a later one may have taken.
static bool take_back(SeedStep& step, std::span<const SeedMove> lines)
{
    return std::all_of(lines.rbegin(), lines.rend(),
                       [&](const SeedMove& line) { return !moves(line) || step.take_back(line); });
}

bool take_back_all(u16 dbcur, std::span<const SeedMove> lines)
{
    SeedStep step(dbcur);
    return take_back(step, lines) && step.write();
}

bool repeat_all(u16 dbcur, std::span<const SeedMove> lines)
{
    SeedStep step(dbcur);
    return std::ranges::all_of(lines, [&](const SeedMove& line) { return !moves(line) || step.repeat(line); }) &&
           step.write();
}

// The inventory account would hold what nobody could tell the seed of.
bool misses_seed(const Posted& m, Fate fate, std::initializer_list<std::span<const SeedMove>> lines)
{
    if (m.is_void() && fate != Fate::unvoided) return false;
    const auto is_gone = [&m](const SeedMove& line) {
        const DMA stands_in = line.seed.lot ? line.seed.lot : master_of(m.dbcur, line.seed.variety);
        return line.done.worth != Worth{} && !krt_is_on_file(m.dbcur, stands_in);
    };
    return std::ranges::any_of(lines, [&](const auto& side) { return std::ranges::any_of(side, is_gone); }) &&
           !user_agrees("?A variety or lot on it was deleted. Its cost moves, and no seed - continue");
}

// While a line was typed, others may have deleted its seed, or moved its lot to another variety: it would count nowhere.
static bool tell_lost(u16 dbcur, const Seed& seed)
{
    const Record variety(rcredf(dbcur, seed.variety, gbl->invfile[dbcur])),
        lot(rcredf(dbcur, seed.lot, gbl->lotfile[dbcur]));
    const auto number = [](MMD* record) { return std::string(ctext(fdget(record, 1, 1)).line()); };
    std::string lost;
    if (seed.variety && !variety)
        lost = "A variety was deleted meanwhile";
    else if (seed.lot && !lot)
        lost = "A lot of " + number(variety) + " was deleted meanwhile";
    else if (variety && lot && master_of(dbcur, seed.variety) != rlget(lot, rec::lot::variety, 1))
        lost = "Lot " + number(lot) + " is not of " + number(variety) + " any more";
    if (lost.empty()) return false;
    message(MSGF_TIMED | MSGF_ATTENTION, (lost + ". Nothing was filed.").c_str());
    return true;
}

// Of seed that is no longer on file: as much as before, in proportion, so that its document still agrees with its entry.
static void move_nowhere(SeedMove& line, const SeedMove& old)
{
    const auto more = [&](i64 value) {
        return old.quantity ? i64(__int128(value) * line.quantity / old.quantity) : value;
    };
    line.done = old.done;
    line.done.quantity = more(old.done.quantity);
    for (i64& element : line.done.worth) element = more(element);
    if (line.posted) line.done.worth = spread_over(*line.posted, line.shares);
}

// Once they have moved, nobody else changes them.
static bool are_there(u16 dbcur, const std::vector<SeedMove*>& lines, const std::vector<SeedMove>& before)
{
    std::map<std::pair<DMA, DMA>, bool> known;  // whether their lot is gone
    return std::ranges::all_of(lines, [&](SeedMove* line) {
        const Seed seed = line->seed;
        const auto old = std::ranges::find_if(before, [&seed](const SeedMove& one) {
            return one.seed.variety == seed.variety && one.seed.lot == seed.lot;
        });
        const auto [place, is_new] = known.try_emplace({seed.variety, seed.lot}, false);
        if (old == before.end()) return line->counted || !is_new || !tell_lost(dbcur, seed);  // or it comes back
        if (is_new) place->second = seed.lot && !Record(rcredf(dbcur, seed.lot, gbl->lotfile[dbcur]));
        if (place->second) move_nowhere(*line, *old);
        return true;
    });
}

// A new price brings no more seed and no less, also where a pound of it counts otherwise by now.
static void count_as_before(std::span<SeedMove* const> lines, const std::vector<SeedMove>& gone)
{
    std::vector<bool> known(gone.size());
    for (SeedMove* const line : lines)
        for (size_t n = 0; n < gone.size() && !line->counted; ++n) {
            if (known[n] || line->stays || !is_as_much(*line, gone[n])) continue;
            known[n] = true;
            line->counted = gone[n].done.quantity;
            line->place = gone[n].done.place;
        }
}

// What is only more or less is still where the rest of it was, whatever the lot's bags are called by now.
static void lie_as_before(std::span<SeedMove* const> lines, const std::vector<SeedMove>& gone)
{
    for (SeedMove* const line : lines)
        for (const SeedMove& old : gone)
            if (line->place.empty() && is_packed_alike(*line, old)) line->place = old.done.place;
}

bool exchange_seed(u16 dbcur, const std::vector<SeedMove>& before, std::vector<SeedMove>& now)
{
    std::vector<SeedMove> gone = before;
    std::vector<SeedMove*> come;
    for (SeedMove& line : now) {
        if (!moves(line)) continue;
        const auto same =
            std::find_if(gone.begin(), gone.end(), [&line](const SeedMove& old) { return is_same(line, old); });
        if (same == gone.end()) {
            come.push_back(&line);
        } else {
            line.done = same->done;
            gone.erase(same);
        }
    }
    count_as_before(come, gone);
    lie_as_before(come, gone);
    SeedStep step(dbcur);
    return take_back(step, gone) && std::ranges::all_of(come, [&](SeedMove* line) { return step.move(*line); }) &&
           step.write(true) && are_there(dbcur, come, before);
}

UnitPrice cost_without(u16 dbcur, std::span<const SeedMove> own, const Seed& seed, const Measure& wanted)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    const auto is_its = [&](const SeedMove& move) { return move.seed.lot == seed.lot; };
    if (!lot || std::ranges::none_of(own, is_its)) return unit_cost_of(seed, wanted);
    i64 quantity = fixget<i64>(lot, rec::lot::on_hand), worth = sum(::worth_of(dbcur, lot));
    for (const SeedMove& move : own) {
        if (!is_its(move)) continue;
        quantity -= move.done.quantity;
        worth -= sum(move.done.worth);
    }
    if (quantity <= 0) return unit_cost_of(seed, wanted);
    if (worth <= 0) return {};
    return cost_in(seed, price_of_one(worth, Quantity(quantity)), {}, wanted).value_or(unit_cost_of(seed, wanted));
}

UnitPrice cost_of_others(u16 dbcur, const Seed& seed, const Measure& wanted)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file)), variety = stocked_variety(dbcur, seed.variety);
    const DMA master = lot ? rlget(lot, rec::lot::master, 1) : 0;
    if (const UnitPrice cost = master ? unit_cost_of({seed.variety, master}, wanted) : UnitPrice(); cost || !variety)
        return cost;
    const uchar* const standard = fdget(variety, rec::variety::standard_cost, 1);
    const UnitPrice price(s8btd(is_blank(standard) ? fdget(variety, rec::variety::unit_cost, 1) : standard));
    return cost_in(seed, price, measure_of({seed.variety, 0}), wanted).value_or(UnitPrice());
}

// They cost nothing until their bill comes, or their growers are paid.
static std::vector<Load> unpaid_loads(u16 dbcur, DMA lot)
{
    std::vector<Load> loads = Deliveries(dbcur, lot).unbilled(0);
    std::map<DMA, std::set<DMA>> paid;  // receivers, by contract
    std::erase_if(loads, [&](const Load& load) {
        const auto [its, is_new] = paid.try_emplace(load.contract);
        if (const Record contract(is_new ? rcredf(dbcur, load.contract, rec::seed_po::file) : nullptr); contract)
            for (const GrowersStatement& one : statements_on(dbcur, contract))
                its->second.insert(one.paid_for.begin(), one.paid_for.end());
        return load.cents || load.quantity <= 0 || its->second.contains(load.receiver);
    });
    return loads;
}

UnitPrice cost_paid(u16 dbcur, const Seed& seed, const Measure& wanted)
{
    const Record lot(rcredf(dbcur, seed.lot, rec::lot::file));
    const UnitPrice cost = unit_cost_of(seed, wanted);
    const i64 there = lot ? fixget<i64>(lot, rec::lot::on_hand) : i64(0);
    i64 all = there, unpaid = 0;
    if (there <= 0) return cost;
    if (!s8btd(fdget(lot, rec::lot::worth, 1))) return {};
    u16 since = std::numeric_limits<u16>::max();
    for (const Load& load : unpaid_loads(dbcur, seed.lot)) {
        unpaid += load.quantity;
        since = std::min(since, load.when.day);
    }
    if (!unpaid) return cost;
    std::map<DMA, i64> moved;  // what has left since was as much of the paid seed as of the other
    each_move_since(dbcur, seed, u16(std::max<u16>(since, 1) - 1),
                    [&](const SeedMove& move) { moved[move.of.document] += move.done.quantity; });
    for (const auto& [document, quantity] : moved) all -= std::min<i64>(quantity, 0);
    const i64 paid = all > unpaid ? share(there, all - unpaid, all) : 0;
    if (!paid) return {};
    return cost_in(seed, price_of_one(sum(::worth_of(dbcur, lot)), Quantity(paid)), {}, wanted).value_or(cost);
}

Worth as_made(u16 dbcur, const Seed& used, const Worth& worth)
{
    const Record variety = stocked_variety(dbcur, used.variety);
    const auto is = [&](const char* code) {
        return variety && CheckFlagString(fdget(variety, rec::variety::codes, 1), code);
    };
    if (used.lot && !is("NSD")) return worth;
    Worth made{};
    made[is("PAK") ? 9 : is("CHM,TRT") ? 6 : is("TST") ? 8 : 0] = sum(worth);
    return made;
}

using Lists = std::set<std::pair<DMA, u16>>;  // of a record, in a relation

static Lists lists_of(u16 dbcur, MMD* process)
{
    using namespace rec::process;
    Lists lists;
    const u16 bits = process ? fixget<u16>(process, status) : u16(f_void);
    if (bits & (f_void | f_unlisted | f_template)) return lists;
    const bool all = bits & f_commits_only;
    for (u16 line = 1; line <= rllin(process, in_variety); ++line) {
        if (!all && !CheckFlagString(fdget(process, in_codes, line), "CMT")) continue;
        lists.insert({rlget(process, in_lot, line), u16(rec::lot::committing)});
        lists.insert({master_of(dbcur, rlget(process, in_variety, line)), u16(rec::variety::committing)});
    }
    for (u16 line = 1; all && line <= rllin(process, out_variety); ++line)
        lists.insert({master_of(dbcur, rlget(process, out_variety, line)), u16(rec::variety::expecting)});
    return lists;
}

bool list_promised(u16 dbcur, MMD* before, MMD* now, DMA process)
{
    const Lists was = lists_of(dbcur, before), is = lists_of(dbcur, now);
    const auto change = [&](const Lists& of, const Lists& others, bool listed) {
        return std::ranges::all_of(of, [&](const auto& list) {
            return !list.first || others.contains(list) || list_in(dbcur, list.first, list.second, process, listed);
        });
    };
    return change(was, is, false) && change(is, was, true);
}

bool in_history(u16 dbcur, DMA lot, DMA document, u16 day, const std::string& words, bool listed)
{
    Record record;
    if (!hold_other(dbcur, lot, record)) return false;
    if (!record) return true;
    u16 found = 0;
    for (u16 line = rllin(record, rec::lot::history); line; --line) {
        if (rlget(record, rec::lot::history, line) != document) continue;
        if (listed && !found) {
            found = line;
            continue;
        }
        fddel(record, rec::lot::history_text, line);
        fddel(record, rec::lot::history_date, line);
        rldel(record, rec::lot::history, line);
        if (found) --found;
    }
    if (listed) {
        const u16 line =
            found ? found : u16(std::max(fdlin(record, rec::lot::history_text), rllin(record, rec::lot::history)) + 1);
        fdput(record, rec::lot::history_text, line, words.substr(0, 38).c_str());
        fdput(record, rec::lot::history_date, line, stodt2000(day));
        rlput(record, rec::lot::history, line, document);
    }
    return rcwrt(dbcur, record);
}

}  // namespace seed
