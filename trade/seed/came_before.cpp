// Which loads are in stock already.
#include "came_before.h"
#include "growers_paid.h"
#include "operation.h"
#include "../../document/posted.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/tj.h"

namespace seed
{

using namespace document;
namespace pi = rec::seed_pi;
namespace ps = rec::process;

// Loads of a receiver that were there with their bill.
static std::vector<SeedMove> loads_billed_ahead(u16 dbcur, MMD* process, DMA stock)
{
    if (!process || !has_brought_crop(process)) return {};
    std::vector<SeedMove> loads = seed_on(process, seed_made);
    std::erase_if(loads, [&](const SeedMove& load) {
        return stock_of(dbcur, load.seed) != stock || !Operation::on_made(process, load.of.line).stays;
    });
    return loads;
}

bool was_counted_by_truck(u16 dbcur, DMA order, DMA stock, i64 quantity)
{
    return std::ranges::any_of(receivers_of(dbcur, order), [&](DMA address) {
        const Record receiver(rcred(dbcur, address));
        return std::ranges::any_of(loads_billed_ahead(dbcur, receiver, stock), [&](const SeedMove& load) {
            return contract_of(receiver, load.of.line) == order && is_same(stocked(load), quantity);
        });
    });
}

std::set<std::string> receivers_billed_ahead(u16 dbcur, DMA lot)
{
    std::set<std::string> numbers;
    for (const DMA address : history_of(dbcur, lot))
        if (const Record process(rcredf(dbcur, address, ps::file)); !loads_billed_ahead(dbcur, process, lot).empty())
            numbers.insert(text_in(process, ps::number));
    return numbers;
}

// All that came with bills, less the loads of which that is known: the first bills first.
BilledAhead billed_ahead(u16 dbcur, const SeedMove& load, const std::set<DMA>& vendors, DMA receiver, i64 named,
                         DMA order, u16 load_day)
{
    if (stocked(load) <= 0) return {};
    const DMA stock = stock_of(dbcur, load.seed);
    const Record ordered(rcredf(dbcur, order, rec::seed_po::file));
    const std::set<DMA> documents = history_of(dbcur, stock);
    for (const DMA address : documents)
        if (const Record process(address == receiver ? nullptr : rcredf(dbcur, address, ps::file)); process)
            for (const SeedMove& one : loads_billed_ahead(dbcur, process, stock)) named += stocked(one);
    BilledAhead ahead;
    for (const DMA address : documents) {
        const Record bill(rcredf(dbcur, address, pi::file)), entry = bill ? entry_of(dbcur, bill) : Record();
        const u16 day = entry ? fixget<u16>(entry, rec::tj::date) : u16(0);
        if (!bill || fixget<u16>(bill, pi::status) & pi::f_void ||
            (entry && !vendors.empty() && !vendors.contains(rlget(entry, rec::tj::name, 1))) ||
            (entry && ordered && day < fixget<u16>(ordered, rec::seed_po::date)))
            continue;
        for (const SeedMove& line : seed_on(bill, seed_bought)) {
            const DMA billed_on = rlget(bill, pi::order, line.of.line);
            if (stock_of(dbcur, line.seed) != stock || (order && billed_on && billed_on != order)) continue;
            const i64 known = std::clamp<i64>(line.done.quantity, 0, std::max<i64>(named, 0)),
                      left = line.done.quantity - known;
            named -= known;
            if (!left || (!load.seed.lot && !order && !is_same_bags(left, day, stocked(load), load_day))) continue;
            if (left > 0) ahead.bills.insert(text_in(bill, pi::number));
            ahead.quantity += left;  // what has gone back is none of it
        }
    }
    return ahead.quantity > 0 ? ahead : BilledAhead();
}

// What is a load on the one may be several lines on the other.
std::string came_otherwise(u16 dbcur, const SeedMove& load, std::span<const SeedMove> loads, u16 day, bool is_of_file,
                           DMA receiver)
{
    constexpr int between = 7;  // days
    i64 with_others = 0;
    for (const SeedMove& one : loads)
        if (one.seed.lot == load.seed.lot) with_others += stocked(one);
    const auto is_it = [&](i64 its) { return is_like(its, stocked(load)) || is_like(its, with_others); };
    std::string number;
    for (const DMA address : history_of(dbcur, load.seed.lot)) {
        const Record process(address == receiver ? nullptr : rcredf(dbcur, address, ps::file));
        if (!process || !has_brought_crop(process) || rllin(process, ps::in_variety)) continue;
        const Record journal = linked(dbcur, process, ps::gj);
        if ((journal && !is_blank(fdget(journal, rec::seed_gj::file_mark, 1))) == is_of_file) continue;
        i64 all = 0;
        bool is_one_line = false;
        for (const SeedMove& one : seed_on(process, seed_made)) {
            if (one.seed.lot != load.seed.lot || std::abs(day_of_load(process, one.of.line) - day) > between) continue;
            all += stocked(one);
            is_one_line |= is_it(stocked(one));
        }
        if (is_one_line || (all && is_it(all))) number = text_in(process, ps::number);
    }
    return number;
}

}  // namespace seed
