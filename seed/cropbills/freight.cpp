// For which loads of a lot freight was paid: they cost more by it.
#include "cropbills.h"
#include <ranges>

namespace cropbills
{

using namespace document;
using seed::f_not_here;

// What comes on the bill itself has its freight there, whatever had come into the lot before.
seed::Came SeedBill::brought_along(MMD* bill, const std::vector<SeedMove>& lines, const Seed& seed) const
{
    seed::Came own;
    const DMA stock = seed::stock_of(dbcur, seed);
    const seed::When load{own_.address ? own_.address : seed::being_filed, 0, dttos(text_of(p_.p_DT))};
    for (u16 line = 1; line <= lines.size(); ++line)
        if (const SeedMove& its = lines[line - 1u]; its.seed.variety && its.quantity > 0 &&
                                                    !(seed::flags_on(bill, line) & f_not_here) &&
                                                    seed::stock_of(dbcur, its.seed) == stock)
            own[load] += stocked(its);
    return own;
}

// A trucker says how much he has carried: the load that is as much, else the last ones. Who says what all of it comes to
// names no quantity to speak of.
static seed::Came last_loads(const seed::Came& came, i64 quantity)
{
    constexpr i64 torn = 10;  // one bag of so many
    if (came.empty() || quantity <= came.rbegin()->second / torn) return came;
    const auto same =
        std::find_if(came.rbegin(), came.rend(), [quantity](const auto& load) { return load.second == quantity; });
    if (same != came.rend()) return {*same};
    seed::Came its;
    const i64 enough = quantity / torn;
    for (const auto& [load, its_own] : std::views::reverse(came)) {
        if (!its.empty() && quantity <= std::max(enough, its_own / 2)) break;  // he is paid for what isn't clean, too
        its[load] = its_own;
        quantity -= its_own;
    }
    return its;
}

// For which this is the bill.
static seed::Came loads_billed(const seed::BilledLines& received, const std::vector<SeedMove>& lines, const Seed& seed)
{
    seed::Came own;
    for (const auto& [line, its] : received)
        if (lines[line - 1u].seed.lot == seed.lot && (seed.lot || lines[line - 1u].seed.variety == seed.variety))
            for (const auto& [load, part] : its.loads) own[load] += part.quantity;
    return own;
}

// Freight for more of a lot, or less, is for as many of its loads, the last first, unless it was for part of each. What has
// left is among them only where nothing else is, but known: it may be typed anew, or the bill put right again.
static seed::Came loads_for(const SeedMove& was, const SeedMove& now, const seed::Came& loads, const seed::Came& there)
{
    i64 all = 0, left = stocked(now);
    for (const auto& [load, quantity] : loads) all += quantity;
    const bool has_names = std::ranges::all_of(loads, [](const auto& load) { return load.first.filed != 0; });
    constexpr i64 torn = 10;  // one bag of so many
    if (!has_names || left <= 0 || (all - stocked(was) > all / torn && left <= all)) return loads;
    const i64 enough = left / torn;
    seed::Came its;
    for (const seed::Came* const from : {&loads, &there})
        for (const auto& [load, quantity] : std::views::reverse(*from))
            if (left > std::max(enough, from == &there ? quantity / 2 : i64(0)) &&
                its.try_emplace(load, quantity).second)
                left -= quantity;
    return its;
}

// For what it was when it was filed, it is still. Where another lot is typed, it has gone there with its load, or was for
// another one.
seed::Came SeedBill::carried_as_filed(MMD* filed, const std::vector<SeedMove>& before, const SeedMove& now,
                                      u16 line) const
{
    const auto is_alike = [&now](const SeedMove& old) {
        return old.seed.variety == now.seed.variety && old.seed.lot == now.seed.lot;
    };
    const u16 own = line_before(line);
    if (!own || own > before.size() || is_blank(fdget(filed, pi::loads, own))) return {};
    const SeedMove& was = before[own - 1u];
    seed::Came loads = seed::loads_paid(filed, own);
    if (is_alike(was))
        return was.quantity == now.quantity ? loads : loads_for(was, now, loads, seed::came_to(dbcur, now.seed));
    std::set<std::string> names;
    for (const auto& [load, quantity] : loads) names.insert(seed::name_of_load(load));
    seed::Came moved = seed::came_to(dbcur, now.seed);
    std::erase_if(moved, [&](const auto& load) { return !names.contains(seed::name_of_load(load.first)); });
    return moved;
}

void SeedBill::remember_freight(MMD* bill, const std::vector<SeedMove>& now, const seed::BilledLines& billed) const
{
    MMD* const filed = filed_last();
    const std::vector<SeedMove> before = filed ? seed_on(filed, seed_bought) : std::vector<SeedMove>();
    for (u16 line = 1; line <= now.size(); ++line) {
        const Seed& seed = now[line - 1u].seed;
        if (!seed.variety || !(seed::flags_on(bill, line) & f_not_here)) continue;
        if (const auto its = billed.find(line); its != billed.end() && !its->second.loads.empty()) {
            seed::remember(bill, line, its->second);
            continue;
        }
        const seed::Came received = loads_billed(billed, now, seed);
        // The rest of a load that a receiver has brought has its freight there.
        seed::Came came = received.empty() ? brought_along(bill, now, seed) : seed::Came();
        if (came.empty()) came = carried_as_filed(filed, before, now[line - 1u], line);
        if (came.empty()) came = received;
        if (came.empty()) {
            const SeedMove& freight = now[line - 1u];
            // Money comes back to those that had paid. Truckers' bills may be late.
            if (freight.posted.value_or(0) < 0) came = seed::came_to(dbcur, seed, spread_over(-1, freight.shares));
            if (came.empty()) came = seed::came_to(dbcur, seed, spread_over(1, freight.shares));
            if (came.empty()) came = seed::came_to(dbcur, seed);
            came = last_loads(came, std::abs(stocked(freight)));
        }
        if (came.empty()) came[{.day = dttos(text_of(p_.p_DT))}] = 1;  // the trucker's bill was first
        fdput(bill, pi::loads, line, seed::came_text(came).c_str());
    }
}

}  // namespace cropbills
