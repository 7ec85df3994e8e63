// Orders of a seed house: varieties and lots, by unit and package. Lots and varieties list what they are promised to.
#include "bloomorders.h"
#include "accounting.h"
#include "../../document/proposals.h"
#include "../../trade/seed/varieties.h"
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

i64 Order::gone_when_filed(u16 line) const
{
    const u16 was = own_.record ? filed_line(own_.record, {so::variety}, p_.p_IN, line) : u16(0);
    if (was)
        return counted_in(seed_at(line), seed::gone_of(own_.record, was), seed::ordered_in(own_.record, was),
                          measure_at(line));
    i64 gone = 0;
    if (own_.record)
        for (const auto& [invoice, its] : seed::gone_unordered(dbcur, own_.record, seed_at(line), measure_at(line)))
            gone += its;
    return gone;
}

// Another variety goes for the rest of the line. If it was meant from the beginning, what has gone of it counts now.
void Order::open_seed_anew(u16 line, u16 was)
{
    MMD* const filed = own_.record;
    if (!filed || is_blank(text_of(p_.p_QO, line))) return;
    const auto quantity = [&](int field) { return was ? decimals_in(fdget(filed, field, was)) : 0; };
    const i64 own = gone_when_filed(line),
              gone = own ? own : std::max<i64>(quantity(so::first_ordered) - quantity(so::quantity), 0);
    set_line(p_.p_ND, line, quantity_text(rest_of(decimals_in(text_of(p_.p_QO, line)), gone).open).c_str());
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
        set_line(p_.p_ND, line, quantity_text(rest_of(decimals_in(text_of(p_.p_QO, line)), gone).open).c_str());
    follow_measure(line);
}

// Others make orders that only say how many are still to go.
void Order::take_ordered_seed(u16 line)
{
    const i64 before = decimals_in(pws->G_old_kout), now = decimals_in(text_of(p_.p_QO, line));
    const i64 open = decimals_in(text_of(p_.p_ND, line));
    const i64 gone = std::max({before - open, open ? 0 : gone_when_filed(line), i64(0)});
    set_line(p_.p_ND, line, quantity_text(rest_of(now, gone).open).c_str());
    follow_seed_quantity(line, before);
    show_amount(line);
}

// Who had a line still has it when that is for another seed, unless it stands elsewhere now.
std::vector<u16> Order::seed_lines_on_file() const
{
    std::vector<u16> all(lines());
    for (u16 line = 1; line <= all.size(); ++line)
        all[line - 1u] = filed_line(own_.record, {so::variety}, p_.p_IN, line);
    for (u16 line = 1; line <= all.size(); ++line)
        if (const u16 was = line_on_file(p_.p_IN, line); !all[line - 1u] && !std::ranges::count(all, was))
            all[line - 1u] = was;
    return all;
}

bool Order::write_seed_order()
{
    MMD* const order = own_.record;
    const std::string number = text_in(nullptr, p_.p_PO);
    fdput(order, so::customer_po, 1, (number.empty() ? "" : "," + number).c_str());
    if (filed_seed_) seed::follow_shipped(dbcur, filed_seed_, order, seed_lines_);
    seed::follow_rest(order, was_complete_);
    own_.written = 1;
    seed::follow_lots(dbcur, order, so::variety, so::lot);
    return seed::list_committed(dbcur, order, true);
}

}  // namespace bloomorders
