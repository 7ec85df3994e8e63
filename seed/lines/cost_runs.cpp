// Who has taken of seed whose cost changes.
#include "cost_runs.h"
#include <numeric>
#include "../../document/posted.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/tj.h"

namespace seed
{

using namespace document;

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
    each_move_since(dbcur_, seed, u16(day - 1), [&](const SeedMove& move) {
        const Record document(rcred(dbcur_, move.of.document));
        if (!document) return;
        const bool is_process = document->MMD_RCD->RCD_fl == rec::process::file;
        const Record journal = is_process ? linked(dbcur_, document, rec::process::gj) : Record();
        const Record entry = is_process && !journal ? Record() : entry_of(dbcur_, is_process ? journal : document);
        const u16 posted = entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
        const bool stays = !entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported || is_closed(posted);
        moves.push_back({move, posted, stays});
    });
    std::ranges::stable_sort(moves, [](const Moved& a, const Moved& b) {
        return std::pair(a.day, a.move.done.quantity < 0) < std::pair(b.day, b.move.done.quantity < 0);
    });
    return moves;
}

void CostRuns::take(const SeedMove& line, i64 cents)
{
    const Record document(rcred(dbcur_, line.of.document));
    users_.insert(text_in(document, 1));
    i64& all = parts_.try_emplace({line.of.document, {line.of.slots, line.of.line}}, Part{line, 0}).first->second.cents;
    all = std::max(all + cents, -worth_of(line));  // nothing costs less than nothing
}

// What came out of it, each by what it was worth.
void CostRuns::run_through(const SeedMove& used, u16 day, i64 cents)
{
    const Record process(rcred(dbcur_, used.of.document));
    const std::vector<SeedMove> made = seed_on(process, seed_made);
    i64 all = 0;
    for (const SeedMove& line : made) all += worth_of(line);
    if (!all) return;
    for (const SeedMove& line : made) {
        const i64 own = worth_of(line), part = share(cents, own, all);
        all -= own;
        cents -= part;
        if (!part) continue;
        take(line, part);
        add(line.seed, day, part);
    }
}

void CostRuns::add(const Seed& seed, u16 day, i64 cents)
{
    if (!seed.lot || !cents || !under_way_.insert(seed.lot).second) return;
    const std::vector<Moved> moves = moves_since(seed, day);
    std::set<DMA> returned;  // by the same document: moved within the lot
    const Record lot(rcredf(dbcur_, seed.lot, rec::lot::file));
    i64 there = lot ? fixget<i64>(lot, rec::lot::on_hand) : 0;
    for (const Moved& moved : moves) {
        there -= moved.move.done.quantity;
        if (moved.move.of.slots == &seed_made) returned.insert(moved.move.of.document);
    }
    for (const auto& [move, on_day, stays] : moves) {
        const i64 before = there;
        there += move.done.quantity;
        if (move.done.quantity >= 0 || returned.contains(move.of.document)) continue;
        const bool is_sold = move.of.slots == &seed_sold;
        if (!is_sold && move.of.slots != &seed_used) continue;
        const i64 own = -move.done.quantity >= before ? cents : share(cents, -move.done.quantity, before);
        const i64 part = std::max(own, -worth_of(move));
        if (!part) continue;
        if (stays) {
            closed_.insert(text_in(Record(rcred(dbcur_, move.of.document)), 1));
            continue;
        }
        cents -= part;
        take(move, part);
        if (!is_sold) run_through(move, on_day, part);
    }
    under_way_.erase(seed.lot);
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
