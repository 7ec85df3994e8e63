// Who has taken of seed whose cost changes.
#include "cost_runs.h"
#include <numeric>
#include "../../document/posted.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/si.h"
#include "rec/tj.h"

namespace seed
{

using namespace document;

std::map<u16, i64> by_day(const Came& came, i64 cents)
{
    std::map<u16, i64> parts;
    i64 all = 0;
    for (const auto& [day, quantity] : came) all += quantity;
    if (all == cents) return came;  // they are the cents of each day
    for (const auto& [day, quantity] : came) {
        parts[day] = share(cents, quantity, all);
        cents -= parts[day];
        all -= quantity;
    }
    return parts;
}

// "46356 95000000,46375 95000000"
std::string came_text(const Came& came)
{
    std::string text;
    for (const auto& [day, quantity] : came)
        text += (text.empty() ? "" : ",") + std::to_string(day) + " " + std::to_string(quantity);
    return text;
}

static Came came_in(const std::string& text)
{
    Came came;
    for (size_t at = 0; at < text.size(); at = std::min(text.find(',', at), text.size() - 1) + 1) {
        const size_t space = text.find(' ', at);  // without a quantity it all came on that day
        if (const u16 day = u16(sbtol(text.substr(at, 5).c_str())))
            came[day] = space == text.npos ? 1 : s8btd(text.substr(space + 1, text.find(',', at) - space - 1).c_str());
    }
    return came;
}

std::map<u16, i64> ran_by_day(MMD* statement, u16 line, i64 cents)
{
    return by_day(came_in(text_in(statement, rec::seed_pi::ran_from, line)), cents);
}

// What it has cost; out of a lot that owes more than it has, seed may have left for less than nothing.
static i64 worth_of(const SeedMove& line)
{
    const i64 worth = std::accumulate(line.done.worth.begin(), line.done.worth.end(), i64(0));
    return std::max<i64>(line.done.quantity < 0 ? -worth : worth, 0);
}

std::string CostRuns::named(const std::set<std::string>& numbers)
{
    constexpr size_t room = 120;
    std::string names;
    for (const std::string& one : numbers) names += (names.empty() ? "" : ", ") + one;
    if (names.size() > room) names.replace(room, names.npos, "...");
    return names;
}

// In the order of their days; on each, seed comes before it leaves.
std::vector<CostRuns::Moved> CostRuns::moves_since(const Seed& seed, u16 day)
{
    std::vector<Moved> moves;
    std::set<DMA> returned;  // by the same document: moved within the lot
    each_move_since(
        dbcur_, seed, u16(day - 1),
        [&](const SeedMove& move) {
            const Record document(rcred(dbcur_, move.of.document));
            if (!document) return;
            if (move.of.slots == &seed_made) returned.insert(move.of.document);
            const bool is_process = document->MMD_RCD->RCD_fl == rec::process::file,
                       is_sale = move.of.slots == &seed_sold;
            const bool is_void = is_process ? fixget<u16>(document, rec::process::status) & rec::process::f_void
                                            : is_sale && fixget<u16>(document, rec::si::status) & rec::doc::f_void;
            const Record journal = is_process ? linked(dbcur_, document, rec::process::gj) : Record();
            const Record entry = is_process && !journal ? Record() : entry_of(dbcur_, is_process ? journal : document);
            const u16 posted = entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
            const bool stays = !entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported || is_closed(posted);
            const bool leaves = move.done.quantity < 0 && (is_sale || move.of.slots == &seed_used);
            moves.push_back({move, posted, stays && !is_void, leaves, is_void});
        },
        true);
    for (Moved& moved : moves) moved.leaves &= !returned.contains(moved.move.of.document);
    std::ranges::stable_sort(moves, [](const Moved& a, const Moved& b) {
        return std::pair(a.day, a.move.done.quantity < 0) < std::pair(b.day, b.move.done.quantity < 0);
    });
    return moves;
}

void CostRuns::take(const SeedMove& line, i64 cents, bool is_void)
{
    const Record document(rcred(dbcur_, line.of.document));
    if (!is_void) users_.insert(text_in(document, 1));
    i64& all = parts_.try_emplace({line.of.document, {line.of.slots, line.of.line}}, Part{line, 0}).first->second.cents;
    all = std::max(all + cents, -worth_of(line));  // nothing costs less than nothing
}

// What came out of it, each by what it was worth. Of what had cost nothing each pound is alike.
void CostRuns::run_through(const Moved& used, i64 cents)
{
    const Record process(rcred(dbcur_, used.move.of.document));
    const std::vector<SeedMove> made = seed_on(process, seed_made);
    const bool has_worth = std::ranges::any_of(made, worth_of);
    const auto weight = [has_worth](const SeedMove& line) {
        return has_worth ? worth_of(line) : std::max<i64>(line.done.quantity, 0);
    };
    i64 all = 0;
    for (const SeedMove& line : made) all += weight(line);
    if (!all) return;
    for (const SeedMove& line : made) {
        const i64 own = weight(line), part = share(cents, own, all);
        all -= own;
        cents -= part;
        if (!part) continue;
        take(line, part, used.is_void);
        if (!used.is_void) add(line.seed, used.day, part);
    }
}

bool CostRuns::give(const Moved& to, i64 cents)
{
    if (!cents) return false;
    if (to.stays) {
        closed_.insert(text_in(Record(rcred(dbcur_, to.move.of.document)), 1));
        return false;
    }
    take(to.move, cents, to.is_void);
    if (to.move.of.slots == &seed_used) run_through(to, cents);
    return true;
}

void CostRuns::add(const Seed& seed, u16 day, i64 cents)
{
    if (cents) run(seed, day, cents, {});
}

void CostRuns::add_quantity(const Seed& seed, const Came& more)
{
    if (std::ranges::any_of(more, [](const auto& one) { return one.second != 0; }))
        run(seed, more.begin()->first, 0, more);
}

// What one who takes seed bears of the cost that comes, and no longer bears since more seed came: with it the cost that
// he has is that of a larger heap.
static i64 part_of(i64 cents, i64 cost, i64 leaving, i64 before, i64 more)
{
    const i64 there = before + more;
    if (leaving <= there) return share(cents, leaving, there) - share(cost, more, there);
    return more && before > leaving ? cents + share(cost, before - leaving, leaving) : cents;  // he has all of it
}

void CostRuns::run(const Seed& seed, u16 day, i64 cents, const Came& more)
{
    if (!seed.lot || !under_way_.insert(seed.lot).second) return;
    const std::vector<Moved> moves = moves_since(seed, day);
    const Record lot(rcredf(dbcur_, seed.lot, rec::lot::file));
    i64 there = lot ? fixget<i64>(lot, rec::lot::on_hand) : 0;
    for (const Moved& moved : moves)
        if (!moved.is_void) there -= moved.move.done.quantity;
    i64 come = 0;
    auto next = more.begin();
    for (const Moved& moved : moves) {
        for (; next != more.end() && next->first <= moved.day; ++next) come += next->second;
        const i64 before = there, leaving = -moved.move.done.quantity;
        if (!moved.is_void) there -= leaving;
        if (!moved.leaves) continue;
        const i64 cost = worth_of(moved.move), part = std::max(part_of(cents, cost, leaving, before, come), -cost);
        if (give(moved, part) && !moved.is_void) cents -= part;
    }
    under_way_.erase(seed.lot);
}

// Who took it last has what is still missing. What all of them were told it costs, the lot owes.
void CostRuns::add_missing(const Seed& seed, i64 quantity, i64 cents)
{
    const Record lot(rcredf(dbcur_, seed.lot, rec::lot::file));
    const i64 missing = lot ? -fixget<i64>(lot, rec::lot::on_hand) : 0;
    if (missing <= 0 || quantity <= 0) return;
    const Worth worth = ::worth_of(dbcur_, lot);
    const i64 owed = -std::accumulate(worth.begin(), worth.end(), i64(0));
    i64 left = std::min(missing, quantity), later = missing - left,
        more = share(cents, left, quantity) - share(owed, left, missing);
    const std::vector<Moved> moves = moves_since(seed, 1);
    for (auto taken = moves.rbegin(); taken != moves.rend() && left && more; ++taken) {
        if (!taken->leaves || taken->is_void) continue;
        const i64 all = -taken->move.done.quantity, waits = std::min(all, later), own = std::min(all - waits, left);
        const i64 part = std::max(share(more, own, left), -worth_of(taken->move));
        later -= waits;
        left -= own;
        more -= part;
        give(*taken, part);
    }
}

void CostRuns::add_back(MMD* statement)
{
    const std::vector<SeedMove> lines = seed_on(statement, seed_bought);
    for (u16 line = 1; line <= lines.size(); ++line)
        for (const auto& [day, cents] : ran_by_day(statement, line, lines[line - 1u].posted.value_or(0)))
            add(lines[line - 1u].seed, day, -cents);
}

void CostRuns::touches(Touched& t) const
{
    std::vector<SeedMove> lines;
    for (const auto& [key, part] : parts_) {
        lines.push_back(part.line);
        const Record document(rcred(dbcur_, key.first));
        t.address(key.first);
        if (!document) continue;
        const DMA entries = document->MMD_RCD->RCD_fl == rec::process::file ? rlget(document, rec::process::gj, 1) : 0;
        t.address(entries);
        const Record journal(entries ? rcred(dbcur_, entries) : nullptr);
        t.address(rlget(journal ? journal.get() : document.get(), POSTED_ENTRIES, 1));
    }
    touch_seed(t, dbcur_, lines);
}

bool CostRuns::carry_out() const
{
    return std::ranges::all_of(parts_, [this](const auto& part) {
        return !part.second.cents || add_worth(dbcur_, part.second.line, part.second.cents);
    });
}

}  // namespace seed
