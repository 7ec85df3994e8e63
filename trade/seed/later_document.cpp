#include "later_document.h"
#include <bit>
#include "../../document/making.h"
#include "seed_lines.h"
#include "varieties.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"

namespace seed
{

using namespace document;
namespace gj = rec::seed_gj;

static u16 list_of_later_costs(MMD* cause)
{
    const int file = cause->MMD_RCD->RCD_fl;
    return file == rec::process::file   ? rec::process::later_costs
           : file == rec::seed_si::file ? rec::seed_si::later_costs
                                        : rec::seed_pi::later_costs;
}

std::string later_documents(u16 dbcur, MMD* cause)
{
    std::string text;
    const u16 list = cause ? list_of_later_costs(cause) : u16(0);
    for (u16 line = 1; cause && line <= rllin(cause, list); ++line)
        if (const Record journal = linked(dbcur, cause, list, line); journal)
            text += (text.empty() ? " - " : ", ") + text_in(journal, gj::number);
    return text;
}

static bool is_open(MMD* entry)
{
    const u16 day = fixget<u16>(entry, rec::tj::date);
    return !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported) && day >= GetPeriodDates() && !is_closed(day);
}

static LaterLines lines_on(MMD* journal)
{
    LaterLines lines;
    for (const SeedMove& move : seed_on(journal, seed_booked))
        if (const u16 line = move.of.line; move.seed.variety)
            lines[{move.seed.variety, move.seed.lot, rlget(journal, gj::process, line),
                   load_named(text_in(journal, gj::came_with, line), {})}] = move.done.worth;
    return lines;
}

// What a process has passed on moves from one stock to others, on the account over which its own value does. The rest costs
// what is sold of that seed.
static JournalMap write(u16 dbcur, MMD* journal, const LaterLines& lines)
{
    for (const int field : {gj::description, gj::entry, gj::moved, gj::came_with}) fdput(journal, field, 0, "");
    for (const u16 relation : {gj::variety, gj::lot, gj::process}) empty_relation(journal, relation);
    JournalMap map;
    std::vector<SeedMove> moves;
    std::map<std::array<DMA, 6>, i64> others;  // accounts
    const auto post = [&](i64 cents, const GL& account, const std::string& words) {
        moves.emplace_back();
        fdput(journal, gj::description, u16(moves.size()), words.c_str());
        map.add(journal, gj::entry, u16(moves.size()), cents, account);
    };
    for (const auto& [line, worth] : lines) {
        const Seed seed{line.variety, line.lot};
        const Record process(line.process ? rcred(dbcur, line.process) : nullptr);
        post(sum(worth), account_of(dbcur, seed, SeedAccount::stock),
             "Later cost" + (process ? ": " + text_in(process, rec::process::number) : ""));
        const u16 own = u16(moves.size());
        moves.back() = {.seed = seed, .stays = true};
        moves.back().done.worth = worth;
        rlput(journal, gj::variety, own, seed.variety);
        if (seed.lot) rlput(journal, gj::lot, own, seed.lot);
        if (process) rlput(journal, gj::process, own, line.process);
        if (line.came.filed) fdput(journal, gj::came_with, own, name_of_load(line.came).c_str());
        const GL offset = process ? account_in(process, rec::process::in_offset, 1) : GL();
        others[std::bit_cast<std::array<DMA, 6>>(offset.gl ? offset : account_of(dbcur, seed, SeedAccount::cost))] -=
            sum(worth);
    }
    for (const auto& [account, cents] : others)
        if (cents) post(cents, std::bit_cast<GL>(account), "Later cost of what is gone");
    store_seed(journal, seed_booked, moves);
    return map;
}

bool post_later(u16 dbcur, MMD* cause, const LaterLines& more)
{
    const u16 list = list_of_later_costs(cause), last = rllin(cause, list);
    Record journal, entry;
    if (last && (!hold_other(dbcur, rlget(cause, list, last), journal) ||
                 (journal && !hold_other(dbcur, rlget(journal, gj::tj, 1), entry))))
        return false;
    const bool goes_on = entry && is_open(entry);
    LaterLines lines = goes_on ? lines_on(journal) : LaterLines();
    if (goes_on && !take_back_all(dbcur, seed_on(journal, seed_booked))) return false;
    for (const auto& [line, worth] : more) lines[line] += worth;
    std::erase_if(lines, [](const auto& line) { return !sum(line.second); });
    if (lines.empty()) {
        if (!goes_on) return true;
        trndel(dbcur, entry.release());
        rcdel(dbcur, journal.release());
        return rldel(cause, list, last), true;
    }
    if (!goes_on) {
        Making making(dbcur, places::journal_documents);
        const JournalMap map = write(dbcur, making.record(), lines);
        return making.post(map, {.day = today_in_period(), .kind = TJ_JOURNAL}) && making.keep() &&
               repeat_all(dbcur, seed_on(making.record(), seed_booked)) &&
               (rlput(cause, list, u16(last + 1), making.address()), true);
    }
    const JournalMap map = write(dbcur, journal, lines);
    const DMA posted = map.file({.dbcur = dbcur,
                                 .day = fixget<u16>(entry, rec::tj::date),
                                 .kind = TJ_JOURNAL,
                                 .name = 0,
                                 .document = journal->MMD_RCD->RCD_mlDMA,
                                 .before = entry.release()});
    return posted && repeat_all(dbcur, seed_on(journal, seed_booked)) &&
           (rlput(journal, gj::tj, 1, posted), rcwrt(dbcur, journal));
}

}  // namespace seed
