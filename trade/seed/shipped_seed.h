// Sales orders of seed, and what invoices ship of them.
#pragma once
#include "seed_lines.h"
#include "../order_rest.h"

#pragma GCC visibility push(default)
namespace seed
{

Measure ordered_in(MMD* order, u16 line);  // in which a sales order counts it
i64 gone_of(MMD* order, u16 line);         // with what went beyond it, and what nobody wants any more
// Nothing of its seed is still to go, or of the work where it has none: then it closes, and opens again for what is ordered
// later. What the clerk has closed while some was open stays closed.
bool is_complete(MMD* order);
void follow_rest(MMD* order, bool was_complete);
// An order keeps how much each invoice has of its lines. What this one had goes back, and its lines as they are now take the
// place. Null: it is new, or ends. False: another user holds the order, and was named.
bool ship_from_order(u16 dbcur, DMA order, MMD* before, MMD* now);
Record order_without(u16 dbcur, DMA order, MMD* invoice);  // as it would be, had that never been filed
// An order that is filed again keeps what has gone of each line. on_file: where that stood; 0: it is new.
void follow_shipped(u16 dbcur, MMD* before, MMD* order, const std::vector<u16>& on_file);
// What each invoice of the order has of seed that the order doesn't name. It counts once the order does.
trade::DrawnBy gone_unordered(u16 dbcur, MMD* order, const Seed& seed, const Measure& in);
// In the lots and varieties of its lines, while it stands.
bool list_committed(u16 dbcur, MMD* order, bool stands);
void touch_committed(Touched& t, u16 dbcur, DMA order);

}  // namespace seed
#pragma GCC visibility pop
