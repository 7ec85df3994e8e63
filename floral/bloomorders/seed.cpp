// Orders of a seed house: varieties and lots, by unit and package. Lots and varieties list what they are promised to.
#include "bloomorders.h"
#include "accounting.h"
#include "../../document/proposals.h"
#include "../../seed/lines/varieties.h"
#include "rec/seed_so.h"

using namespace trade;

namespace bloomorders
{

namespace so = rec::seed_so;

// The customer's own number stands behind a comma.
void Order::show_seed_order()
{
    const std::string number = text_in(own_.record, so::customer_po);
    set(p_.p_PO, number.c_str() + number.starts_with(','));
}

// Who types too little at first finds nothing open, and that no longer tells what has gone; nor does it in another unit.
i64 Order::gone_when_filed(u16 line) const
{
    MMD* const filed = own_.record;
    const u16 was = filed ? filed_line(filed, {so::variety}, p_.p_IN, line) : u16(0);
    if (!was) return gone_unordered(line);
    const i64 open = decimals_in(fdget(filed, so::quantity, was)),
              gone = counted_in(seed_at(line), decimals_in(fdget(filed, so::first_ordered, was)) - open,
                                seed::ordered_in(filed, was), measure_at(line));
    return open ? gone : gone + seed::shipped_beyond(dbcur, filed, seed_at(line).variety, measure_at(line));
}

// What had gone before the order named it counts once it does.
i64 Order::gone_unordered(u16 line) const
{
    MMD* const filed = own_.record;
    const DMA variety = seed_at(line).variety;
    if (!filed || !variety) return 0;
    for (const DMA other : seed::links_in(filed, so::variety))
        if (seed::is_same_variety(dbcur, other, variety)) return 0;
    return seed::shipped_beyond(dbcur, filed, variety, measure_at(line));
}

// Another variety goes for the rest of the line. If it was meant from the beginning, what has gone of it counts now.
void Order::open_seed_anew(u16 line, u16 was)
{
    MMD* const filed = own_.record;
    if (!filed || is_blank(text_of(p_.p_QO, line))) return;
    const auto quantity = [&](int field) { return was ? decimals_in(fdget(filed, field, was)) : 0; };
    const i64 rest = std::max<i64>(quantity(so::first_ordered) - quantity(so::quantity), 0),
              own = filed_line(filed, {so::variety}, p_.p_IN, line) ? 0 : gone_unordered(line), gone = own ? own : rest;
    set_line(p_.p_ND, line, quantity_text(std::max<i64>(decimals_in(text_of(p_.p_QO, line)) - gone, 0)).c_str());
}

void Order::enter_ordered_seed()
{
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    u16 was = before && own_.record ? filed_line(own_.record, {so::variety}, p_.p_IN, line) : u16(0);
    if (before && !was) was = line_on_file(p_.p_IN, line);  // another one had been typed there already
    enter_seed();
    if (!before && own_.record) was = filed_line(own_.record, {so::variety}, p_.p_IN, line);  // typed again
    if (const DMA now = rlget(nullptr, p_.p_IN, line); now && !seed::is_same_variety(dbcur, before, now))
        open_seed_anew(line, was);
}

void Order::take_measure(u16 line)
{
    if (const i64 gone = gone_when_filed(line); gone > 0)
        set_line(p_.p_ND, line, quantity_text(std::max<i64>(decimals_in(text_of(p_.p_QO, line)) - gone, 0)).c_str());
    follow_measure(line);
}

// Others make orders that only say how many are still to go.
void Order::take_ordered_seed(u16 line)
{
    const i64 before = decimals_in(pws->G_old_kout), now = decimals_in(text_of(p_.p_QO, line));
    const i64 open = decimals_in(text_of(p_.p_ND, line));
    const i64 gone = std::max({before - open, open ? 0 : gone_when_filed(line), i64(0)});
    set_line(p_.p_ND, line, quantity_text(std::max<i64>(now - gone, 0)).c_str());
    follow_seed_quantity(line, before);
    show_amount(line);
}

// Who types that less is to go than nobody has sent yet doesn't want the rest any more, whatever comes back later.
std::vector<i64> Order::given_up() const
{
    MMD* const filed = own_.record;
    std::vector<i64> all(lines());
    for (u16 line = 1; line <= all.size(); ++line) {
        const u16 was = seed_at(line).variety ? filed_line(filed, {so::variety}, p_.p_IN, line) : u16(0);
        if (!was || is_blank(fdget(filed, so::first_ordered, was))) continue;
        const auto quantity = [&](int field) { return decimals_in(fdget(filed, field, was)); };
        const i64 gone =
            counted_in(seed_at(line), quantity(so::first_ordered) - quantity(so::quantity) - quantity(so::given_up),
                       seed::ordered_in(filed, was), measure_at(line));
        all[line - 1u] =
            std::max<i64>(decimals_in(text_of(p_.p_QO, line)) - decimals_in(text_of(p_.p_ND, line)) - gone, 0);
    }
    return all;
}

bool Order::write_seed_order()
{
    MMD* const order = own_.record;
    const std::string number = text_in(nullptr, p_.p_PO);
    fdput(order, so::customer_po, 1, (number.empty() ? "" : "," + number).c_str());
    fdput(order, so::given_up, 0, "");
    for (u16 line = 1; line <= given_up_.size(); ++line)
        if (const i64 its = given_up_[line - 1u]) fdput(order, so::given_up, line, quantity_text(its).c_str());
    seed::follow_charges(dbcur, order);
    seed::follow_rest(order, was_complete_);
    own_.written = 1;
    seed::follow_lots(dbcur, order, so::variety, so::lot);
    return seed::list_committed(dbcur, order, true);
}

}  // namespace bloomorders
