// What growers get is what their seed has cost. Most of it is gone by then: the cost follows to whoever took it.
#include "settleup.h"
#include "../lines/cost_runs.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_pi.h"

namespace settleup
{

using namespace document;
namespace pi = rec::seed_pi;

namespace
{

struct Brought {  // into one lot, by the statements of a run
    Seed seed;
    u16 day = 0;  // on which the first of it came
    i64 cents = 0;
    std::vector<std::pair<DMA, u16>> lines;  // of which statements
};

u16 first_load(u16 dbcur, DMA contract)
{
    u16 first = 0;
    for (const DMA address : receivers_of(dbcur, contract)) {
        const Record receiver(rcredf(dbcur, address, rec::process::file));
        if (!receiver || !brings_crop(receiver)) continue;
        for (u16 line = 1; line <= rllin(receiver, rec::process::out_lot); ++line) {
            const u16 load = dttos(fdget(receiver, rec::process::load_date, line)),
                      day = load ? load : fixget<u16>(receiver, rec::process::date);
            if (!first || day < first) first = day;
        }
    }
    return first;
}

std::map<DMA, Brought> brought_by(u16 dbcur, const std::vector<DMA>& statements)
{
    std::map<DMA, Brought> lots;
    std::map<DMA, u16> days;  // of contracts
    for (const DMA address : statements) {
        const Record statement(rcredf(dbcur, address, pi::file));
        const std::vector<SeedMove> moves = statement ? seed_on(statement, seed_bought) : std::vector<SeedMove>();
        for (u16 line = 1; line <= moves.size(); ++line) {
            const SeedMove& move = moves[line - 1u];
            const DMA contract = rlget(statement, pi::order, line);
            if (!move.seed.lot || !move.posted.value_or(0) || !contract) continue;
            const auto [day, is_new] = days.try_emplace(contract, u16(0));
            if (is_new) day->second = first_load(dbcur, contract);
            if (!day->second) continue;
            Brought& lot = lots[move.seed.lot];
            lot.seed = move.seed;
            lot.day = lot.day ? std::min(lot.day, day->second) : day->second;
            lot.cents += *move.posted;
            lot.lines.push_back({address, line});
        }
    }
    return lots;
}

// The statements remember it, also where nobody has taken any yet: whoever does takes its cost along, and gives it back
// when they are voided. Else he would bear it twice once the growers are paid anew.
bool run_on(u16 dbcur, const Brought& lot)
{
    const auto runs_now = [&] {
        seed::CostRuns runs(dbcur);
        runs.add(lot.seed, lot.day, lot.cents);
        return runs;
    };
    Touched touched;
    const auto all = [&](Touched& t) {
        for (const auto& [statement, line] : lot.lines) t.address(statement);
        seed::touch_seed(t, dbcur, std::vector<SeedMove>{{.seed = lot.seed}});
        runs_now().touches(t);
    };
    if (!touched.hold(dbcur, all, {}, false)) return runs_now().empty();
    const OnePiece running;
    if (!runs_now().carry_out()) return false;
    for (const auto& [address, line] : lot.lines) {
        Record statement;
        if (!hold_other(dbcur, address, statement) || !statement) return false;
        fdput(statement, pi::ran_from, line, std::to_string(lot.day).c_str());
        if (!rcwrt(dbcur, statement)) return false;
    }
    return true;
}

}  // namespace

void run_costs_on(u16 dbcur, const std::vector<DMA>& statements)
{
    std::string left;
    for (const auto& [address, lot] : brought_by(dbcur, statements)) {
        if (run_on(dbcur, lot) && commits()) continue;
        krt_rollback();
        left += (left.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, address)), rec::lot::number);
    }
    if (!left.empty())
        message(MSGF_NOTE | MSGF_LOG,
                ("The growers are paid. Somebody is changing a document with seed of lot " + left +
                 ": what was sold and used of it keeps the cost it had, until their statements are voided and "
                 "the growers paid anew.")
                    .c_str());
}

}  // namespace settleup
