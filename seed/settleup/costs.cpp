// What growers get is what their seed has cost. Most of it is gone by then: the cost follows to whoever took it.
#include "due.h"
#include "../../document/desk.h"
#include "../lines/cost_runs.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/tj.h"

namespace settleup
{

using namespace document;
namespace pi = rec::seed_pi;

namespace
{

struct Brought {  // into one lot, by the statements of a run
    Seed seed;
    seed::Came cents;  // by load
    Worth like{};      // in which elements of the cost
    struct Line {
        DMA statement;
        u16 number;
        seed::Came came;
    };
    std::vector<Line> lines;
};

// What one payment is for: the loads of its receiver, or all of the contract.
seed::Came loads_into(u16 dbcur, DMA contract, DMA receiver, DMA lot, DMA payee)
{
    const Record order(rcredf(dbcur, contract, rec::seed_po::file));
    if (!order) return {};
    const seed::HadOn had(dbcur, order);
    seed::Came into_lot, all, paid_by_bills;
    for (const DMA address : receiver ? std::vector<DMA>{receiver} : receivers_of(dbcur, contract)) {
        const Record brought(rcredf(dbcur, address, rec::process::file));
        if (!brought) continue;
        for (const SeedMove& load : loads_on(brought, contract)) {
            if (load.done.quantity <= 0) continue;
            const seed::When own = seed::load_on(brought, load.of.line);
            const i64 unpaid = had.of(payee, address, load.seed.lot).left(load.done.quantity);
            if (load.seed.lot == lot) (unpaid ? into_lot : paid_by_bills)[own] += unpaid ? unpaid : load.done.quantity;
            if (unpaid) all[own] += unpaid;
        }
    }
    return !into_lot.empty() ? into_lot : !paid_by_bills.empty() ? paid_by_bills : all;
}

// All that he gets is for all that came; so a load that was corrected since his advance changes its own cost.
seed::Came without_earlier(u16 dbcur, MMD* statement, const SeedMove& line, DMA contract, const seed::Came& came)
{
    const Record order(rcredf(dbcur, contract, rec::seed_po::file)), entry = entry_of(dbcur, statement);
    if (!order || !entry) return came;
    i64 all = *line.posted;
    seed::Came had;
    for (const seed::GrowersStatement& one : earlier_statements(dbcur, order, rlget(entry, rec::tj::name, 1))) {
        const Record earlier(rcredf(dbcur, one.address, pi::file));
        const std::vector<SeedMove> moves = earlier ? seed_on(earlier, seed_bought) : std::vector<SeedMove>();
        for (u16 at = 1; at <= moves.size(); ++at) {
            if (moves[at - 1u].seed.lot != line.seed.lot) continue;
            for (const auto& [load, cents] : seed::ran_by_load(earlier, at, moves[at - 1u].posted.value_or(0))) {
                had[load] += cents;
                all += cents;
            }
        }
    }
    if (had.empty()) return came;
    seed::Came more = seed::by_load(came, all);
    for (const auto& [load, cents] : had) more[load] -= cents;
    std::erase_if(more, [](const auto& one) { return !one.second; });
    return more;
}

std::map<DMA, Brought> brought_by(u16 dbcur, const std::vector<DMA>& statements)
{
    std::map<DMA, Brought> lots;
    std::map<std::array<DMA, 4>, seed::Came> known;
    for (const DMA address : statements) {
        const Record statement(rcredf(dbcur, address, pi::file));
        const std::vector<SeedMove> moves = statement ? seed_on(statement, seed_bought) : std::vector<SeedMove>();
        const Record entry = statement ? entry_of(dbcur, statement) : Record();
        const DMA payee = entry ? rlget(entry, rec::tj::name, 1) : 0;
        for (u16 line = 1; line <= moves.size(); ++line) {
            const SeedMove& move = moves[line - 1u];
            const DMA contract = rlget(statement, pi::order, line), receiver = rlget(statement, pi::receiver, 1);
            const bool has_run = !is_blank(fdget(statement, pi::ran_from, line));
            if (has_run || !move.seed.lot || !move.posted.value_or(0) || !contract) continue;
            const auto [came, is_new] = known.try_emplace({contract, receiver, move.seed.lot, payee});
            if (is_new) came->second = loads_into(dbcur, contract, receiver, move.seed.lot, payee);
            if (came->second.empty()) continue;
            const seed::Came own =
                receiver ? came->second : without_earlier(dbcur, statement, move, contract, came->second);
            Brought& lot = lots[move.seed.lot];
            lot.seed = move.seed;
            lot.like = move.done.worth;
            for (const auto& [load, cents] : seed::by_load(own, *move.posted)) lot.cents[load] += cents;
            lot.lines.push_back({address, line, own});
        }
    }
    return lots;
}

seed::CostRuns runs_of(u16 dbcur, const Brought& lot, u16 first_open)
{
    seed::CostRuns runs(dbcur);
    runs.leave_before(first_open);
    std::map<seed::When, Worth> money;
    for (const auto& [load, cents] : lot.cents) money[load] = seed::spread_like(cents, lot.like);
    runs.add_money(lot.seed, money);
    return runs;
}

// The statements remember it, also where nobody has taken any yet: whoever does takes its cost along, and gives it back
// when they are voided. Else he would bear it twice once the growers are paid anew.
bool run_on(u16 dbcur, const Brought& lot, const seed::FormerPeriods& former)
{
    const auto runs_now = [&] { return runs_of(dbcur, lot, former.left_before); };
    Touched touched;
    const auto all = [&](Touched& t) {
        for (const Brought::Line& line : lot.lines) {
            t.address(line.statement);
            if (const Record statement(rcred(dbcur, line.statement)); statement) t.relation(statement, pi::tj);
        }
        seed::touch_seed(t, dbcur, std::vector<SeedMove>{{.seed = lot.seed}});
        runs_now().touches(t);
    };
    if (!touched.hold(dbcur, all, {}, false)) return runs_now().empty();
    const OnePiece running;
    const seed::CostRuns runs = runs_now();
    for (size_t n = 0; n < lot.lines.size(); ++n) {
        const Brought::Line& line = lot.lines[n];
        Record statement;
        if (!hold_other(dbcur, line.statement, statement) || !statement) return false;
        if (!is_blank(fdget(statement, pi::ran_from, line.number))) return false;  // another station was there first
        fdput(statement, pi::ran_from, line.number, seed::came_text(line.came).c_str());
        former.remember(statement);
        if ((!n && !runs.carry_out(statement)) || !rcwrt(dbcur, statement)) return false;
    }
    return true;
}

// Who sells, or uses, seed that is paid takes his part of the money at once, and would bear it twice.
bool was_taken_since(u16 dbcur, const Brought& lot)
{
    const DMA first = std::ranges::min(lot.lines, {}, &Brought::Line::statement).statement;
    bool was_taken = false;
    each_move_since(dbcur, lot.seed, 0, [&](const SeedMove& move) {
        was_taken |= move.seed.lot == lot.seed.lot && move.done.quantity < 0 && move.of.document > first;
    });
    return was_taken;
}

seed::FormerPeriods former_periods_of(u16 dbcur, const std::map<DMA, Brought>& lots)
{
    std::vector<seed::CostRuns> runs;
    for (const auto& [address, lot] : lots) runs.push_back(runs_of(dbcur, lot, 0));
    seed::FormerPeriods former{};
    former.ask("Seed of these growers", nullptr, runs);
    return former;
}

}  // namespace

static void run_all(u16 dbcur, const std::map<DMA, Brought>& lots)
{
    std::string left;
    const seed::FormerPeriods former = former_periods_of(dbcur, lots);
    for (const auto& [address, lot] : lots) {
        const OwnStep alone;
        if (run_on(dbcur, lot, former) && commits()) continue;
        krt_rollback();
        left += (left.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, address)), rec::lot::number);
    }
    if (!left.empty())
        message(MSGF_NOTE | MSGF_LOG,
                ("The growers are paid. Somebody is changing a document with seed of lot " + left +
                 ": what was sold and used of it keeps the cost it had. When that is filed, F5 makes up for it.")
                    .c_str());
}

void run_costs_on(u16 dbcur, const std::vector<DMA>& statements) { run_all(dbcur, brought_by(dbcur, statements)); }

void make_up_for_costs(u16 dbcur)
{
    std::map<DMA, Brought> lots = brought_by(dbcur, statements_not_run(dbcur));
    std::string taken;
    std::erase_if(lots, [&](const auto& one) {
        if (!was_taken_since(dbcur, one.second)) return false;
        taken += (taken.empty() ? "" : ", ") + text_in(Record(rcred(dbcur, one.first)), rec::lot::number);
        return true;
    });
    if (!lots.empty()) run_all(dbcur, lots);
    if (!taken.empty())
        message(MSGF_NOTE | MSGF_LOG,
                ("What was sold and used of lot " + taken +
                 " before its growers were paid keeps the cost it had, until their statements are voided and the "
                 "growers paid anew.")
                    .c_str());
}

}  // namespace settleup
