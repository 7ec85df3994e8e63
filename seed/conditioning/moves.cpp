// What a process does to lots and varieties: seed goes in and comes out, and its worth with it.
#include "conditioning.h"
#include <sstream>
#include "../../trade/seed/varieties.h"
#include "on_file.h"
#include "rec/lot.h"
#include "rec/variety.h"

namespace conditioning
{

using namespace document;
namespace pr = rec::process;

Process::Moves Process::moves_on(MMD* process) const
{
    Moves moves;
    if (!process || stands_still(fixget<u16>(process, pr::status))) return moves;
    moves.used = seed_on(process, seed_used);
    moves.made = seed_on(process, seed_made);
    return moves;
}

// What went in, by the elements of its cost.
static void add_shares(u16 dbcur, const SeedMove& used, seedcost& shares)
{
    const Worth made = seed::as_made(dbcur, used.seed, used.done.worth);
    for (size_t i = 0; i < made.size(); ++i) shares[i] -= double(made[i]);
}

static std::string place_left(const SeedMove& used) { return seed::parted(used.done.place).place; }

// "HERE" says no more than that it stays.
std::string Process::place_of_all(const std::vector<SeedMove>& used) const
{
    std::string all;
    for (const SeedMove& one : used)
        if (const std::string place = place_left(one); one.seed.lot && place != all && !is_supply(one.seed))
            all = all.empty() ? place : "HERE";
    return all;
}

// Until somebody says where it goes, it is where it went in: where its own lot did, else where all of the seed did.
static void say_where_it_was(SeedMove& move, u16 line, const std::vector<SeedMove>& used, const std::string& all)
{
    const auto is_of_it = [&](const SeedMove& one) { return one.seed.lot && one.seed.lot == move.seed.lot; };
    auto own = std::ranges::find_if(used, is_of_it);
    move.is_back = own != used.end();
    if (line <= used.size() && is_of_it(used[line - 1u])) own = used.begin() + line - 1;
    move.left = move.is_back ? place_left(*own) : all;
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

// Empty: it is added now. A firm's own screen may not keep that beside its loads: then they are those of their lines.
std::string Process::load_at(u16 line) const
{
    MMD* const filed = before_ ? before_.get() : own_.record;
    if (on_screen(p_.p_CA)) return text_in(nullptr, p_.p_CA, line);
    const bool has_come = filed && !stands_still(fixget<u16>(filed, pr::status)) && rlget(filed, pr::out_variety, line);
    return has_come ? seed::name_of_load(seed::load_on(filed, line)) : "";
}

// Seed that was billed with an earlier load came when that did: whoever has taken of it since costs the same. None: it comes now.
seed::When Process::load_billed(u16 line) const
{
    const DMA stock = seed::stock_of(dbcur, seed_at(out, line));
    for (const seed::Waiting& one : own_.billed)
        if (one.load.filed && (!is_on(Plant::receiver) || one.stock == stock)) return one.load;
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
        seed::When anew = load_billed(line);
        if (!anew.filed) anew = {seed::being_filed, is_load ? line : u16(0)};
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
        else if (const seed::When billed = load_billed(line); billed.filed && (!before_ || is_load || was_ordered))
            fdput(process, pr::came_as, line, seed::name_of_load(billed).c_str());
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

static const Worth& worth_done(const SeedMove& move) { return move.done.worth; }

bool Process::move_seed(const Operation& done)
{
    MMD* const process = own_.record;
    const Moves before = moves_on(before_);
    std::vector<SeedMove> typed = typed_moves(in);
    std::ranges::copy(typed_moves(out), std::back_inserter(typed));
    seed::LaterCosts later(dbcur, process, before_, typed,
                           is_back_ || (!before_ && (is_on(Plant::receiver) || own_.has_bill)));
    if (is_back_ && !(seed::repeat_all(dbcur, before.used) && seed::repeat_all(dbcur, before.made))) return false;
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
    seed::cost_as_taken(dbcur, before_, before.used, now.used);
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
    const std::string place_of_used = place_of_all(now.used);
    for (u16 line = 1; line <= now.made.size(); ++line) {
        SeedMove& move = now.made[line - 1u];
        const Operation its = on_line(done, out, line);
        const bool has_worth = !its.posts_nothing || its.has_cost_all_same;
        begin(move, its, has_worth ? value_on(out, line) : i64(0));
        if (!its.relocates) say_where_it_was(move, line, now.used, place_of_used);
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
    store_seed(process, seed_used, now.used);
    store_seed(process, seed_made, now.made);
    remember_when_it_came(process, u16(now.made.size()));
    return later.settle(process);
}

}  // namespace conditioning
