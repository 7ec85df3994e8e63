#include "costs_told.h"
#include "moving_average.h"
#include "seed_lines.h"
#include "turns.h"
#include "varieties.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

static void put_cost(SeedMove& line, const Worth& cost)
{
    line.posted = sum(cost);
    std::ranges::copy(cost, std::begin(line.shares));
}

// So much of a line, or of another lot: what that would have cost when its document was filed. What was taken before any came
// costs what that did. Nothing: none has come, or another lot costs the same today.
static std::optional<Worth> cost_then(u16 dbcur, MMD* filed, const SeedMove* line, const Seed& seed, i64 quantity)
{
    const DMA own = is_process(filed) ? load_on(filed, 0).filed : filed->MMD_RCD->RCD_mlDMA;
    const Heap taken = line ? Heap{line->done.quantity, line->done.worth} : Heap();
    Average average;
    std::optional<Worth> cost;
    const auto look = [&] {
        if (!cost && average.has_price()) cost = average.cost_of(taken, quantity);
    };
    bool was_taken = false;
    for (const auto& [turn, heap] : all_turns(dbcur, seed, filed->MMD_RCD->RCD_mlDMA, filed)) {
        const bool is_line = line && turn.when.filed == own && !turn.comes && turn.by.line == line->of.line;
        was_taken |= line ? is_line : turn.when.filed >= own;
        if (was_taken) look();
        if (turn.comes)
            average.come(heap);
        else if (!is_line)
            average.take(heap, turn.by, turn.is_typed);
    }
    look();
    if (cost && !line && is_rounding(*cost - average.cost_of(taken, quantity), quantity)) return {};
    return cost;
}

void cost_as_taken(u16 dbcur, MMD* filed, std::span<const SeedMove> before, std::vector<SeedMove>& now)
{
    if (!filed) return;
    std::vector<bool> known(before.size());
    const auto find = [&](auto&& is_it) {
        for (size_t i = 0; i < before.size(); ++i)
            if (!known[i] && is_it(before[i])) return known[i] = true, &before[i];
        return static_cast<const SeedMove*>(nullptr);
    };
    std::vector<SeedMove*> changed;
    for (SeedMove& is : now)
        if (!find([&](const SeedMove& was) { return is_as_much(is, was); }) && is.seed.variety && is.quantity &&
            !is.posted)
            changed.push_back(&is);
    for (SeedMove* const is : changed) {
        const SeedMove* const was = find([&](const SeedMove& one) {
            return one.seed.lot == is->seed.lot && one.seed.variety == is->seed.variety && one.done.quantity &&
                   (one.done.quantity > 0) == (is->quantity > 0);
        });
        const std::optional<i64> quantity = converted(is->seed, is->quantity, is->measure, {});
        if (!quantity) continue;
        if (const auto cost = cost_then(dbcur, filed, was, is->seed, *quantity))
            put_cost(*is, *cost);
        else if (was)
            put_cost(*is, part_of(was->done.worth, *quantity, was->done.quantity));
    }
}

static bool was_sold_from(std::span<const SeedMove> sold, const Seed& seed)
{
    return std::ranges::any_of(sold, [&](const SeedMove& one) { return one.seed.lot == seed.lot; });
}

// So much of it, in stock where it comes back. Nothing: there was none.
static std::optional<Worth> cost_when_sold(u16 dbcur, std::span<const SeedMove> sold, const Seed& back, i64 quantity)
{
    const bool into_other = !was_sold_from(sold, back);  // returns may have a lot of their own
    i64 all = 0;
    Worth worth{};
    for (const SeedMove& one : sold) {
        if (!is_same_variety(dbcur, one.seed.variety, back.variety) || !(into_other || one.seed.lot == back.lot))
            continue;
        all += counted_in(back, -one.done.quantity, measure_of(one.seed), {});
        worth -= one.done.worth;
    }
    return all > 0 ? std::optional(part_of(worth, quantity, all)) : std::nullopt;
}

// Else its lot says what it costs.
static bool has_never_had_any(u16 dbcur, const Seed& seed)
{
    const Record stock(rcred(dbcur, stock_of(dbcur, seed)));
    if (!stock || unit_cost_of(seed, {}) || fixget<i64>(stock, seed.lot ? rec::lot::on_hand : rec::variety::on_hand))
        return false;
    bool has_moved = false;
    each_move_since(dbcur, seed, 0, [&](const SeedMove&) { has_moved = true; });
    return !has_moved;
}

// What it usually costs: as the variety says, else as the newest of its lots that costs something.
static UnitPrice usual_cost(u16 dbcur, const Seed& seed)
{
    UnitPrice cost = cost_of_others(dbcur, seed, {});
    const Record variety = stocked_variety(dbcur, seed.variety);
    for (u16 line = 1; !cost && variety && line <= rllin(variety, rec::variety::lots); ++line)
        cost = unit_cost_of({seed.variety, rlget(variety, rec::variety::lots, line)}, measure_of(seed));
    return cost;
}

void cost_as_sold(u16 dbcur, DMA address, std::vector<SeedMove>& back)
{
    const Record invoice(address ? rcred(dbcur, address) : nullptr);
    const std::vector<SeedMove> sold = invoice ? seed_on(invoice, seed_sold) : std::vector<SeedMove>();
    for (SeedMove& line : back) {
        const std::optional<i64> own =
            line.quantity > 0 && !line.posted ? converted(line.seed, line.quantity, line.measure, {}) : std::nullopt;
        const std::optional<Worth> cost = own ? cost_when_sold(dbcur, sold, line.seed, *own) : std::nullopt;
        if (cost)
            put_cost(line, *cost);
        else if (own && has_never_had_any(dbcur, line.seed))
            line.posted = price_of_all(usual_cost(dbcur, line.seed), Quantity(*own));
    }
}

}  // namespace seed
