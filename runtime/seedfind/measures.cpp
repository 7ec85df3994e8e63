// How seed counts in the measure that somebody asks for, and what one of it costs.
#include "units.h"
#include "rec/lot.h"
#include "rec/variety.h"

// Converts quantities and costs between measures by multiplying ratios first and rounding once at
// the end. The ratio of units and packages comes from pieces, that between bulk and pure live seed
// from live_part, and where no ratio is known the result stays empty. Costs run through the same
// conversion with the two measures exchanged. Lots may state their costs for another size than
// their stock unit, which costs_in_basis takes into account.
Measure measure_of(const Seed& seed)
{
    const InStock stock = in_stock(get_thread_dbcur(), seed);
    return {stock.unit, stock.package};
}

Measure measure_of(u16 dbcur, MMD* lot)
{
    const InStock stock = in_stock(dbcur, lot);
    return {stock.unit, stock.package};
}

// Of seed that nobody has tested all counts.
static Ratio live_part(DMA lot, MMD* record, const Measure& from, const Measure& to)
{
    if (from.counts_live == to.counts_live) return {1};
    // A share that comes with a measure goes before the one on the lot. With 8000, 100 of bulk
    // count as 80 live, and 80 live as 100 of bulk.
    const i64 said = from.live ? from.live : to.live, live = said ? said : live_share(lot, record);
    if (live <= 0) return {1};
    return to.counts_live ? Ratio{live, 10000} : Ratio{10000, live};
}

std::optional<i64> converted(const Seed& seed, i64 quantity, const Measure& from, const Measure& to)
{
    if (from.unit == 'L' && to.unit == 'L' && from.counts_live == to.counts_live) return quantity;  // whatever it is
    const Ratio ratio = pieces(in_stock(get_thread_dbcur(), seed), from, to) * live_part(seed.lot, nullptr, from, to);
    return ratio ? times(quantity, ratio) : std::nullopt;
}

i64 counted_in(const Seed& seed, i64 quantity, const Measure& from, const Measure& to)
{
    return quantity ? converted(seed, quantity, from, to).value_or(0) : 0;
}

i64 counted_at_least(const Seed& seed, i64 quantity, const Measure& from, const Measure& to)
{
    // The caller can't tell from the result that nothing was converted.
    return converted(seed, quantity, from, to).value_or(quantity);
}

std::optional<i64> converted(u16 dbcur, MMD* lot, i64 quantity, const Measure& from, const Measure& to)
{
    const Ratio ratio = pieces(in_stock(dbcur, lot), from, to) * live_part(0, lot, from, to);
    return ratio ? times(quantity, ratio) : std::nullopt;
}

static std::optional<UnitPrice> price_of(std::optional<i64> number)
{
    return number ? std::optional(UnitPrice(*number)) : std::nullopt;
}

std::optional<UnitPrice> cost_in(const Seed& seed, UnitPrice cost, const Measure& from, const Measure& to)
{
    // A cost goes the other way than a quantity: 2.0000 a pound is 100.0000 for a bag of 50
    // pounds, because one bag converts to 50 pounds.
    return price_of(converted(seed, i64(cost), to, from));
}

std::optional<UnitPrice> cost_in(u16 dbcur, MMD* lot, UnitPrice cost, const Measure& from, const Measure& to)
{
    return price_of(converted(dbcur, lot, cost, to, from));
}

// "100L": the lot's costs are those of a hundred pounds, "U": of one bag.
static std::optional<Size> cost_basis_of(MMD* lot)
{
    return size_typed(ctext(fdget(lot, rec::lot::cost_basis, 1)).line());
}

Ratio costs_in_basis(const InStock& stock, MMD* lot, const Measure& in)
{
    const Size said = cost_basis_of(lot).value_or(Size{{0}, 0});
    // How many basis units one of the asked measure holds. With "100L" a pound is 1/100 of the
    // basis, so a cost of 45.0000 becomes 0.4500 a pound.
    const Ratio ratio = pieces(stock, in, {said.unit ? said.unit : stock.unit});
    return said.number ? ratio / said.number : ratio;
}

UnitPrice cost_as_in(u16 dbcur, MMD* lot, MMD* other, UnitPrice cost)
{
    const InStock stock = in_stock(dbcur, other), own = in_stock(dbcur, lot);
    // The first ratio leads from the other lot's basis to one stock unit of this lot, the second
    // from there to this lot's own basis.
    const Ratio ratio = costs_in_basis(stock, other, {own.unit, own.package}) / costs_in_basis(own, lot, {});
    return ratio ? UnitPrice(times(cost, ratio).value_or(0)) : UnitPrice();
}

bool says_cost_basis(u16 dbcur, MMD* lot)
{
    return cost_basis_of(lot) && costs_in_basis(in_stock(dbcur, lot), lot, {});
}

UnitPrice unit_cost_of(const Seed& seed, const Measure& in)
{
    const u16 dbcur = get_thread_dbcur();
    Record record = stocked_record(dbcur, seed);
    if (!record) return 0;
    if (is_lot(record)) {
        const InStock stock = in_stock(dbcur, record);
        return UnitPrice(
            times(s8btd(fdget(record, rec::lot::unit_cost, 1)), costs_in_basis(stock, record, in)).value_or(0));
    }
    // A master that can be read replaces the whole record, so its cost is converted by its own
    // unit and package.
    if (const DMA master = rlget(record, rec::variety::master, 1))
        if (Record other(rcredf(dbcur, master, gbl->invfile[dbcur])); other) record = std::move(other);
    return UnitPrice(
        times(s8btd(fdget(record, rec::variety::unit_cost, 1)), pieces(in_stock(dbcur, record), in, {})).value_or(0));
}
