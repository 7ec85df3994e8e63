// What one customer may buy of a variety in a year, and what his open orders already hold of it.
#include "many.h"
#include "services.h"
#include "../../trade/seed/varieties.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_customer.h"
#include "rec/seed_so.h"

using namespace document;
namespace rv = rec::variety;
namespace so = rec::seed_so;

namespace varietybook
{

namespace
{

// The last day that counts: the one set in the company record, or 31 December of the current year
// if that gives 0. The text of today keeps what follows month and day, so 06152024 becomes
// 12312024.
u16 end_of_year(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    if (company)
        if (const u16 day = dttos(fdget(company, rec::company::values, rec::company::l_allocation_end))) return day;
    const std::string today(ctext(stodt2000(gbl->G_sys_date)).line());
    return dttos(("1231" + today.substr(4)).c_str());
}

// Adds up one customer's order lines for a variety in two passes, through its lots and through the
// variety itself. A line counts only in the pass whose lot equals its own, 0 being no lot, so an
// order reached both ways isn't counted twice.
class Promised
{
public:
    Promised(u16 dbcur, DMA variety, DMA customer, u16 until, uchar unit)
        : dbcur_(dbcur), variety_(variety), customer_(customer), until_(until), in_{unit}
    {
    }

    i64 on_lots(MMD* variety)
    {
        i64 all = 0;
        for (u16 line = 1; line <= rllin(variety, rv::lots); ++line) {
            const DMA address = rlget(variety, rv::lots, line);
            const Record lot(rcredf(dbcur_, address, gbl->lotfile[dbcur_]));
            if (!lot || CheckFlagString(fdget(lot, rec::lot::codes, 1), "DRM")) continue;
            all += on_orders(lot, rec::lot::committing, address);
        }
        return all;
    }
    i64 without_lot(MMD* variety) { return on_orders(variety, rv::committing, 0); }

private:
    i64 on_orders(MMD* from, int relation, DMA lot)
    {
        // on_lines goes through the whole order, so an order listed more than once must be taken
        // once. Two lines of 100 and 50, listed twice, give 150 and not 300. A repeated address
        // yields an empty Record and is skipped.
        std::set<DMA> seen;
        i64 all = 0;
        for (u16 line = 1; line <= rllin(from, u16(relation)); ++line) {
            const DMA address = rlget(from, u16(relation), line);
            const Record order(seen.insert(address).second ? rcredf(dbcur_, address, gbl->sofile[dbcur_]) : nullptr);
            if (!order || rlget(order, so::customer, 1) != customer_) continue;
            // Closed orders count where they name a lot, and not where they don't.
            if (!lot && fixget<u16>(order, so::status) & (so::f_void | so::f_closed)) continue;
            all += on_lines(order, lot);
        }
        return all;
    }

    i64 on_lines(MMD* order, DMA lot) const
    {
        i64 all = 0;
        for (u16 line = 1; line <= rllin(order, so::variety); ++line) {
            if (rlget(order, so::lot, line) != lot) continue;
            // An order can hold other varieties too, and in the pass without a lot the test above
            // doesn't tell them apart.
            if (!seed::is_same_variety(dbcur_, rlget(order, so::variety, line), variety_)) continue;
            uchar date[100];
            u16 from = 0, to = 0;
            cpn(fdget(order, so::line_ship_date, line), date, 99);
            InterpretShipdte(0, fixget<u16>(order, so::ship_date), date, &from, &to, fdget(order, so::number, 1));
            // Only the start of the shipping period decides. A line that may ship from before the
            // last day until after it counts in full.
            if (from > until_) continue;
            const std::string typed = text_in(order, so::quantity, line), unit = text_in(order, so::unit, line);
            // Quantities are whole numbers with four implied decimals, 2.5 being 25000. A line
            // with no quantity counts as one piece, and one with no unit is taken to be in the
            // allocation's unit.
            const i64 quantity = typed.empty() ? one_piece : fixed_point(typed.c_str(), 4);
            const Measure as_ordered{unit.empty() ? in_.unit : uchar(unit[0]), text_in(order, so::package, line)};
            all += counted_in({variety_, lot}, quantity, as_ordered, in_);
        }
        return all;
    }

    const u16 dbcur_;
    const DMA variety_, customer_;
    const u16 until_;
    const Measure in_;
};

double natural(i64 value) { return double(value) / 10000; }

}  // namespace

// Null outputs are skipped. With no allocation record, only `committed` is set, to 0, so a caller
// must preset the others. With a record that doesn't name the variety, `shipped` is 0 and
// `allocated` is -1, which tells it from an allocation of 0; `unit` stays as it was.
void GetAllocation(DMA variety, MMD* given, DMA customer, double* committed, double* shipped, double* allocated,
                   uchar* unit, u16 end)
{
    namespace sc = rec::seed_customer;
    const u16 dbcur = krt_pws()->G_dbapl;
    if (committed) *committed = 0;
    const Record name(customer ? rcred(dbcur, customer) : nullptr);
    const Record allocation = name ? linked(dbcur, name, 1) : Record();
    if (!allocation) return;
    if (shipped) *shipped = 0;
    if (allocated) *allocated = -1;
    const u16 last = rllin(allocation, sc::alloc_variety);
    u16 line = 1;  // the first one that names it counts
    while (line <= last && rlget(allocation, sc::alloc_variety, line) != variety) ++line;
    if (line > last) return;
    if (shipped) *shipped = natural(s8btd(fdget(allocation, sc::shipped, line)));
    if (allocated) *allocated = natural(s8btd(fdget(allocation, sc::allocated, line)));
    const uchar letter = fdget(allocation, sc::alloc_unit, line)[0];
    if (unit) unit[0] = letter;
    // The variety is read here only if the caller brought no record. `own` has to outlive the sums
    // below, since `record` may point to what it holds.
    const Record own(given ? nullptr : rcredf(dbcur, variety, gbl->invfile[dbcur]));
    MMD* const record = given ? given : own.get();
    // Without `committed` there is no need to go through the orders.
    if (!record || !committed) return;
    // An `end` of 0 means the end of the allocation year. The allocation's own unit is passed on,
    // so that `committed` can be compared with `allocated`.
    Promised promised(dbcur, variety, customer, end ? end : end_of_year(dbcur), letter);
    *committed = natural(promised.on_lots(record) + promised.without_lot(record));
}

}  // namespace varietybook
