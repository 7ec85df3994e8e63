#include "freight.h"
#include "order_lines.h"
#include "rec/doc.h"
#include "rec/item_pi.h"
#include "walk.h"

namespace trade
{

namespace pi = rec::item_pi;

bool is_truckers(MMD* bill) { return !is_blank(fdget(bill, pi::truckers, 1)); }

static i64 agreed_on(MMD* order) { return s8btd(fdget(order, rec::item_po::freight_total, 1)); }

Record bill_for_freight(u16 dbcur, MMD* order, DMA but)
{
    if (!agreed_on(order) || is_standing(order, purchase_orders)) return {};
    for (Walk bills(dbcur, gbl->piix5[dbcur], order->MMD_RCD->RCD_mlDMA); const DMA at : bills) {
        Record bill(at == but ? nullptr : rcred(dbcur, at));
        if (!bill || fixget<u16>(bill, pi::status) & (rec::doc::f_void | rec::doc::f_memo)) continue;
        if (is_truckers(bill) || sbtol(fdget(bill, pi::freight_line, 1))) return bill;
    }
    return {};
}

i64 freight_to_come(u16 dbcur, MMD* order, DMA but)
{
    return order && !bill_for_freight(dbcur, order, but) ? agreed_on(order) : 0;
}

}  // namespace trade
