// For which loads growers are paid: that is what those have cost.
#include "due.h"
#include "../../document/desk.h"
#include "../../trade/seed/later_costs.h"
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
seed::Came without_earlier(u16 dbcur, DMA payee, const SeedMove& line, DMA contract, const seed::Came& came)
{
    const Record order(rcredf(dbcur, contract, rec::seed_po::file));
    if (!order) return came;
    i64 all = *line.posted;
    seed::Came had;
    for (const seed::GrowersStatement& one : seed::statements_on(dbcur, order, payee)) {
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

}  // namespace

// Who has taken of them costs what they do, and gives that back when the statement is void.
void remember_loads(u16 dbcur, MMD* statement, DMA payee)
{
    const DMA receiver = rlget(statement, pi::receiver, 1);
    for (const SeedMove& move : seed_on(statement, seed_bought)) {
        const DMA contract = rlget(statement, pi::order, move.of.line);
        if (!move.seed.lot || !move.posted.value_or(0) || !contract) continue;
        const seed::Came came = loads_into(dbcur, contract, receiver, move.seed.lot, payee);
        if (came.empty()) continue;
        const seed::Came own = receiver ? came : without_earlier(dbcur, payee, move, contract, came);
        fdput(statement, pi::loads, move.of.line, seed::came_text(own).c_str());
    }
}

}  // namespace settleup
