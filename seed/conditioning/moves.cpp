// What a process does to lots and varieties: seed goes in and comes out, and its worth with it.
#include "conditioning.h"
#include <sstream>
#include "../lines/varieties.h"
#include "on_file.h"
#include "rec/lot.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
using seed::operator+;
namespace pr = rec::process;

Process::Moves Process::moves_on(MMD* process) const
{
    Moves moves;
    if (!process || stands_still(fixget<u16>(process, pr::status))) return moves;
    moves.used = seed_on(process, seed_used);
    moves.made = seed_on(process, seed_made);
    return moves;
}

// What went in, by the elements of its cost: bags and chemicals are one element each in what comes out.
static void add_shares(u16 dbcur, const SeedMove& used, seedcost& shares)
{
    const std::optional<size_t> element = seed::element_of(dbcur, used.seed);
    for (size_t i = 0; i < used.done.worth.size(); ++i) shares[element.value_or(i)] -= double(used.done.worth[i]);
}

// Until somebody says where it goes, it is where it went in: where its own lot did, else where all of the seed did.
void Process::say_where_it_was(SeedMove& move, u16 line, const std::vector<SeedMove>& used) const
{
    for (u16 from = 1; from <= used.size(); ++from) {
        const SeedMove& one = used[from - 1u];
        const std::string place = seed::parted(one.done.place).place;
        if (one.seed.lot && one.seed.lot == move.seed.lot) {
            if (!move.is_back || from == line) move.left = place;
            move.is_back = true;
        } else if (one.seed.lot && !move.is_back && !is_supply(one.seed)) {
            move.left = move.left.empty() || move.left == place ? place : "HERE";
        }
    }
}

std::vector<SeedMove> Process::typed_moves(const Side& side) const
{
    const bool goes_in = &side == &in;
    std::vector<SeedMove> moves(rllin(nullptr, at(side.seed)));
    for (u16 line = 1; line <= moves.size(); ++line) {
        SeedMove& move = moves[line - 1u];
        move.seed = seed_at(side, line);
        move.quantity = goes_in ? -number_at(side.quantity, line) : number_at(side.quantity, line);
        move.measure = measure_at(side, line);
        std::string place = place_at(side, line);
        if (place.empty()) place = text_in(nullptr, at(side.place), line);  // where its lot lies
        if (!place.empty()) move.measure.package += ":" + place;
    }
    return moves;
}

// Growers are paid by what they have brought, often when some of it is gone. When a load is corrected then, the seed that
// was sold and used has the average of what came, as if it had been right from the beginning: so what growers still get,
// or lose, is shared out alike.
seed::CostRuns Process::cost_runs(MMD* before, MMD* now) const
{
    seed::CostRuns runs(dbcur, own_.address, is_back_ || !before, before);  // a new one is not in its lot yet
    runs.leave_before(own_.former.left_before);
    if (!is_on(Plant::receiver) && before &&
        !now)  // a cost that ends does so for those, too, who bear their part of it
        for (const SeedMove& move : moves_on(before).made)
            if (move.seed.lot && !move.done.quantity)
                runs.exchange(move.seed, {{seed::load_on(before, move.of.line), {0, move.done.worth}}}, {});
    if (!is_on(Plant::receiver) || own_.receivers_have_costs) return runs;
    std::map<DMA, std::pair<Seed, seed::Heaps>> lots;
    const auto add = [&](const std::vector<SeedMove>& loads, const auto& load_at, const auto& quantity_of) {
        for (const SeedMove& load : loads) {
            if (!load.seed.lot) continue;
            auto& [seed, came] = lots[load.seed.lot];
            seed = load.seed;
            came[load_at(load.of.line)].quantity += quantity_of(load);
        }
    };
    if (before)
        add(
            moves_on(before).made, [&](u16 line) { return seed::load_on(before, line); },
            [](const SeedMove& load) { return -load.done.quantity; });
    if (now && !stands_still(fixget<u16>(now, pr::status)))
        add(
            seed_typed(now, seed_made), [&](u16 line) { return when(line, day_of_load(now, line)); },
            [&](const SeedMove& load) {
                const bool stays = codes_on(out, load.of.line).stays;
                return stays ? i64(0) : stocked(load);
            });
    for (const auto& [lot, change] : lots) runs.add(change.first, change.second);
    return runs;
}

// Empty: it is added now. A firm's own screen may not keep that beside its loads: then they are those of their lines.
std::string Process::load_at(u16 line) const
{
    MMD* const filed = before_ ? before_.get() : own_.record;
    if (on_screen(p_.p_CA)) return text_in(nullptr, p_.p_CA, line);
    const bool has_come = filed && !stands_still(fixget<u16>(filed, pr::status)) && rlget(filed, pr::out_variety, line);
    return has_come ? seed::name_of_load(seed::load_on(filed, line)) : "";
}

// What is typed in place of a load whose receiver is void came when that did: whoever has taken of it since costs the same.
std::string Process::void_load(u16 line) const
{
    std::istringstream lines(reinterpret_cast<const char*>(own_.in_place_of));
    for (std::string one; std::getline(lines, one, ',');)
        if (const size_t name = one.find(' ') + 1;
            name < one.size() && (!is_on(Plant::receiver) || sbtol(one.c_str()) == line))
            return one.substr(name, one.find(' ', name) - name);
    return {};
}

// It was ordered, or all of its seed only promised.
bool Process::has_moved_nothing(MMD* filed) const
{
    const Moves moves = moves_on(filed);
    const auto is_still = [](const SeedMove& move) { return !move.done.quantity && move.done.worth == Worth{}; };
    return std::ranges::all_of(moves.used, is_still) && std::ranges::all_of(moves.made, is_still);
}

// When what stands on a line had come. Trucks follow on the same receipt, and what was ordered is done later: nobody has
// taken of what comes now.
seed::When Process::when(u16 line, u16 day) const
{
    MMD* const filed = before_ ? before_.get() : own_.record;
    const bool is_load = is_on(Plant::receiver);
    const std::string load = is_load ? load_at(line) : "";
    if (!own_.address ||
        (is_load ? load.empty() || stands_still(fixget<u16>(filed, pr::status)) : has_moved_nothing(filed))) {
        seed::When anew = seed::load_named(void_load(line), {seed::being_filed, is_load ? line : u16(0)});
        anew.day = day;
        return anew;
    }
    seed::When came = is_load ? seed::load_named(load, {own_.address, line}) : seed::load_on(filed, line);
    came.day = day;
    return came;
}

void Process::remember_when_it_came(MMD* process, u16 loads) const
{
    if (stands_still(fixget<u16>(process, pr::status))) return void(fdput(process, pr::came_as, 0, ""));
    const bool is_load = is_on(Plant::receiver), was_ordered = before_ && has_moved_nothing(before_);
    for (u16 line = 1; line <= (is_load ? loads : u16(1)); ++line)
        if (const std::string load = is_load ? load_at(line) : ""; !load.empty())
            fdput(process, pr::came_as, line, load.c_str());
        else if (const std::string anew = void_load(line); !anew.empty() && (!before_ || is_load || was_ordered))
            fdput(process, pr::came_as, line, anew.c_str());
        else if (!before_)
            continue;
        else if (is_load || was_ordered)
            fdput(process, pr::came_as, line, std::to_string(krt_new_address(dbcur)).c_str());
}

// On which a line comes out.
u16 Process::day_on(u16 line) const
{
    const u16 own = on_screen(p_.p_LD) ? dttos(text_of(p_.p_LD, line)) : u16(0);
    return own ? own : dttos(text_of(p_.p_DT));
}

// What goes in, by the elements of its cost.
Worth Process::worth_used(const Moves& before) const
{
    Worth worth{};
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        const Record stock(rcred(dbcur, seed.lot ? seed.lot : ::master_of(dbcur, seed.variety)));
        if (!stock) continue;
        const std::optional<size_t> element = seed::element_of(dbcur, seed);
        const bool was_there = line <= before.used.size() && before.used[line - 1u].seed.lot == seed.lot &&
                               before.used[line - 1u].seed.variety == seed.variety;
        const Worth own = seed::spread_like(value_on(in, line),
                                            was_there ? before.used[line - 1u].done.worth : ::worth_of(dbcur, stock));
        for (size_t i = 0; i < own.size(); ++i) worth[element.value_or(i)] += own[i];
    }
    return worth;
}

// All that it did to the lots into which seed came out, and will do again. What went in from one of them was there, too.
std::map<DMA, std::pair<Seed, seed::Heaps>> Process::done_to_lots(MMD* filed) const
{
    const auto later = ends_ ? seed::later_cost : seed::later_cost_while_void;
    std::map<DMA, std::pair<Seed, seed::Heaps>> lots;
    const Moves moves = moves_on(filed);
    const auto add = [&](const SeedMove& move, u16 line) {
        seed::Heap& heap = lots[move.seed.lot].second[seed::load_on(filed, line)];
        heap = heap + seed::Heap{move.done.quantity, move.done.worth + later(dbcur, move)};
    };
    for (const SeedMove& move : moves.made) {
        if (!move.seed.lot || (ends_ && !move.done.quantity)) continue;
        lots[move.seed.lot].first = move.seed;
        add(move, move.of.line);
    }
    for (const SeedMove& move : moves.used)
        if (lots.contains(move.seed.lot)) add(move, 0);
    return lots;
}

// It has come to cost something else while it was void.
seed::CostRuns Process::returning_costs(MMD* filed) const
{
    seed::CostRuns runs(dbcur, own_.address, true);
    runs.leave_before(own_.former.left_before);
    for (auto& [lot, its] : done_to_lots(filed)) {
        for (const SeedMove& move : moves_on(filed).made)
            if (move.seed.lot == lot && !on_line(operation(), out, move.of.line).posts_nothing) {
                seed::Heap& heap = its.second[seed::load_on(filed, move.of.line)];
                const i64 more = value_on(out, move.of.line) - move.posted.value_or(0);  // by its bill
                heap.worth = heap.worth + seed::spread_like(more, move.done.worth);
            }
        runs.add(its.first, its.second);
    }
    return runs;
}

// What came out of one that ends never did: whoever has taken of it since costs what the rest does.
seed::CostRuns Process::ending_costs(MMD* filed) const
{
    seed::CostRuns runs(dbcur, own_.address, false, before_);
    runs.leave_before(own_.former.left_before);
    for (const auto& [lot, its] : done_to_lots(filed)) runs.exchange(its.first, its.second, {});
    return runs;
}

// A process that is corrected makes dearer seed, or cheaper; some of it is gone. Some was sold before it was entered.
seed::CostRuns Process::corrected_costs() const
{
    MMD* const filed = before_ ? before_.get() : own_.record;
    seed::CostRuns runs(dbcur, own_.address, false, before_);
    runs.leave_before(own_.former.left_before);
    const Operation done = operation();
    if (stands_still(typed_status(*this)) || (is_on(Plant::receiver) && !own_.receivers_have_costs)) return runs;
    if (ends_) return ending_costs(filed);
    if (is_back_ || is_void()) return returning_costs(filed);
    struct Made {
        Seed seed;
        seed::Heaps was, is;
    };
    const Moves before = moves_on(filed);
    const Worth used = worth_used(before);
    std::map<DMA, Made> lots;
    for (const SeedMove& old : before.made) {
        Made& made = lots[old.seed.lot];
        made.seed = old.seed;
        seed::Heap& was = made.was[seed::load_on(filed, old.of.line)];
        was = was + seed::Heap{old.done.quantity, old.done.worth};
    }
    for (u16 line = 1, last = lines(out); line <= last; ++line) {
        const Seed seed = seed_at(out, line);
        const Operation its = on_line(done, out, line);
        Made& made = lots[seed.lot];
        made.seed = seed;
        const bool has_worth = !its.posts_nothing || its.has_cost_all_same;
        const std::optional<i64> comes =
            its.stays ? 0  // the seed was there, and costs something else
                      : converted(seed, number_at(out.quantity, line), measure_at(out, line), {});
        const seed::Heap was = all_of(made.was);
        const i64 value = has_worth ? value_on(out, line) : i64(0);
        // Another value has another share of what was put on it.
        const bool is_as_filed = line <= before.made.size() && before.made[line - 1u].posted == value;
        const bool is_alike = its.stays || (was.quantity && (is_as_filed || used == Worth{}));
        seed::Heap& is = made.is[when(line, day_on(line))];
        is = is + seed::Heap{comes.value_or(0), seed::spread_like(value, is_alike ? was.worth : used)};
    }
    std::erase_if(lots, [](const auto& one) { return !one.first || all_of(one.second.is).quantity < 0; });
    // What goes in from one of them was there, too.
    const auto use = [&](const Seed& seed, const seed::Heap& heap) {
        const auto lot = lots.find(seed.lot);
        if (lot == lots.end() || done.posts_nothing) return;
        seed::Heap& is = lot->second.is[when(1, day_on(1))];
        is = is - heap;
    };
    for (const SeedMove& old : before.used) use(old.seed, {old.done.quantity, old.done.worth});
    for (u16 line = 1, last = lines(in); line <= last; ++line) {
        const Seed seed = seed_at(in, line);
        const Record lot(only_commits(line) ? nullptr : rcredf(dbcur, seed.lot, rec::lot::file));
        if (!lot) continue;
        const bool was_there = line <= before.used.size() && before.used[line - 1u].seed.lot == seed.lot;
        const Worth like = was_there ? before.used[line - 1u].done.worth : ::worth_of(dbcur, lot);
        use(seed, {converted(seed, number_at(in.quantity, line), measure_at(in, line), {}).value_or(0),
                   seed::spread_like(value_on(in, line), like)});
    }
    for (const auto& [lot, made] : lots) {
        if (!before.made.empty() || own_.in_place_of[0])  // it may have come out into another lot
            runs.exchange(made.seed, made.was, made.is);
        else
            runs.add_missing(made.seed, made.is);
    }
    return runs;
}

static const Worth& worth_done(const SeedMove& move) { return move.done.worth; }

bool Process::move_seed(const Operation& done)
{
    MMD* const process = own_.record;
    const Moves before = moves_on(before_);
    const seed::CostRuns runs =
        runs_ && !is_back_ ? std::move(*runs_) : cost_runs(is_back_ ? nullptr : before_.get(), process);
    const seed::CostRuns corrected = !own_.corrects_users ? seed::CostRuns(dbcur)
                                     : corrected_         ? std::move(*corrected_)
                                                          : corrected_costs();
    if (is_back_ && !(seed::repeat_all(dbcur, before.used) && seed::repeat_all(dbcur, before.made) &&
                      seed::take_later_costs(dbcur, before_, false)))
        return false;
    Moves now;
    if (!stands_still(fixget<u16>(process, pr::status))) now = {typed_moves(in), typed_moves(out)};
    const auto begin = [&](SeedMove& line, const Operation& its, i64 posted) {
        line.done = {};
        line.posted = posted;
        line.stays = its.stays;
        if (its.only_commits) {
            line.quantity = 0;
            line.posted.reset();
        }
        if (const int element = its.element(); element >= 0) {
            std::ranges::fill(line.shares, 0);
            line.shares[element] = 1;
        }
    };
    seed::cost_as_taken(dbcur, before.used, now.used);
    for (u16 line = 1; line <= now.used.size(); ++line) {
        SeedMove& move = now.used[line - 1u];
        if (move.posted != -value_on(in, line)) std::ranges::fill(move.shares, 0);  // typed: as the lot's
        begin(move, on_line(done, in, line), -value_on(in, line));
        if (done.posts_nothing) move.posted.reset();  // its share of what the lot is worth
    }
    if (!seed::exchange_seed(dbcur, before.used, now.used)) return false;
    // Its elements may have changed since, by what was learned of its cost.
    const bool is_as_filed = before_ && text_in(before_, pr::codes) == text_in(nullptr, p_.p_PR) &&
                             std::ranges::equal(before.used, now.used, {}, worth_done, worth_done);
    seedcost all{};
    for (const SeedMove& move : now.used) add_shares(dbcur, move, all);
    for (u16 line = 1; line <= now.made.size(); ++line) {
        SeedMove& move = now.made[line - 1u];
        const Operation its = on_line(done, out, line);
        const bool has_worth = !its.posts_nothing || its.has_cost_all_same;
        begin(move, its, has_worth ? value_on(out, line) : i64(0));
        if (!its.relocates) say_where_it_was(move, line, now.used);
        if (is_on(Plant::receiver)) {  // what a grower is paid
            std::ranges::fill(move.shares, 0);
            move.shares[1] = 1;
        } else if (its.element() < 0 && move.quantity >= 0) {  // what is taken back is spread as its lot is
            seedcost own{};
            const bool keeps_lines = its.keeps_lines() && !now.used.empty();
            if (keeps_lines) add_shares(dbcur, now.used[std::min<size_t>(line, now.used.size()) - 1], own);
            std::ranges::copy(keeps_lines ? own : all, std::begin(move.shares));
            if (std::ranges::all_of(move.shares, [](double share) { return share == 0; })) move.shares[0] = 1;
            if (is_as_filed && line <= before.made.size() && before.made[line - 1u].posted == move.posted &&
                text_in(before_, pr::out_codes, line) == text_in(nullptr, p_.p_CT, line))
                std::ranges::copy(before.made[line - 1u].done.worth, std::begin(move.shares));
        }
    }
    if (!seed::exchange_seed(dbcur, before.made, now.made)) return false;
    if (!is_back_ &&
        !(seed::move_later_costs(dbcur, before.used, now.used) && seed::move_later_costs(dbcur, before.made, now.made)))
        return false;
    store_seed(process, seed_used, now.used);
    store_seed(process, seed_made, now.made);
    remember_when_it_came(process, u16(now.made.size()));
    own_.former.remember(process);
    return runs.carry_out(process) && corrected.carry_out(process) &&
           (!is_back_ || (rcwrt(dbcur, process) && seed::share_missing(dbcur, process, {}, now.used)));
}

}  // namespace conditioning
