// Brenholt's purchase orders, which jobs don't list.
#include "tailorkit.h"
#include "../trade/orders.h"
#include "../trade/purchase_orders.h"

using namespace trade;

namespace tailorkit
{

// What the lines come to is the order program's own matter. The order may be shown in the middle of an entry: what
// happens to a line of it happens to no total.
void display_brenholt()
{
    PWS* const pws = krt_pws();
    if (!pws->pos) return;
    const AtPrompt total(pws, pws->pos->pmt.p_GT, 1);
    const Keep action(pws->G_action, u16(EXIT_NONE));
    const WithBits unchanged(pws->G_control, GC_CHANGED, false);
    entrypoint("buyorders", "quantity", "");
}

void bldpo_brenholt()
{
    PWS* const pws = krt_pws();
    MMD* const order = pws->pos ? pws->pos->record : nullptr;
    if (!order) return;
    const bool is_open = !(fixget<u16>(order, rec::item_po::status) & (rec::item_po::f_void | rec::item_po::f_closed));
    if (!list_in_goods(pws->G_dbapl, order, purchase_lists, is_open)) krt_rollback();
}

}  // namespace tailorkit
