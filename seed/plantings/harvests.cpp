// What lists tell of harvests: which field has given how much.
#include <map>
#include "plantings.h"
#include "../../trade/goods.h"
#include "../../trade/seed/seed_orders.h"
#include "../../trade/seed/varieties.h"
#include "on_file.h"
#include "rec/process.h"
#include "rec/seed_po.h"

using namespace document;
namespace pr = rec::process;

namespace
{

// Variety and lot of the load make up the seed, and the first contract line that lines_for finds
// for it counts, as whole_of gives it. Zero stands for both no contract and no fitting line.
u16 contract_line(MMD* receiver, MMD* contract, u16 load)
{
    const Seed seed{rlget(receiver, pr::out_variety, load), krt_link_on_file(receiver, pr::out_lot, load)};
    const std::vector<u16> its = contract ? seed::lines_for(get_thread_dbcur(), contract, seed) : std::vector<u16>();
    return its.empty() ? u16(0) : seed::whole_of(contract, its[0]);
}

}  // namespace

// A missing receiver, a missing contract and a load below 1 all give 0. The sign is tested before
// the cast: -1 would turn into load 65535.
i16 harvested_on(DMA address, i16 load)
{
    const u16 dbcur = get_thread_dbcur();
    const Record receiver(rcredf(dbcur, address, pr::file));
    const Record contract = receiver ? linked(dbcur, receiver, pr::contract) : Record();
    return contract && load > 0 ? i16(contract_line(receiver, contract, u16(load))) : i16(0);
}

i64 harvested(DMA address, i16 load)
{
    const u16 dbcur = get_thread_dbcur();
    const Record receiver(rcredf(dbcur, address, pr::file));
    if (!receiver || load <= 0) return 0;
    const Record contract = linked(dbcur, receiver, pr::contract);
    std::map<std::pair<DMA, DMA>, u16> known;  // many loads go into one lot
    const auto grown = [&](u16 at) {
        const DMA variety = rlget(receiver, pr::out_variety, at), lot = rlget(receiver, pr::out_lot, at);
        const auto [its, is_new] = known.try_emplace({variety, lot});
        if (is_new) its->second = contract_line(receiver, contract, at);
        return std::pair(its->second, its->second ? DMA(0) : variety);
    };
    const auto its = grown(u16(load));
    i64 pounds = 0;
    for (u16 at = 1; at <= fdlin(receiver, pr::out_quantity); ++at) {
        if (grown(at) != its) continue;
        // If loads 1 and 3 belong together, load 1 gets the pounds of both and load 3 returns 0
        // here, so a list that adds up its rows counts them once.
        if (at < load) return 0;  // stands there
        const Seed seed{rlget(receiver, pr::out_variety, at), krt_link_on_file(receiver, pr::out_lot, at)};
        pounds += counted_in(seed, s8btd(fdget(receiver, pr::out_quantity, at)),
                             seed::measure_in(receiver, pr::out_unit, pr::out_package, at), {'L'});
    }
    return pounds;
}
