// Brenholt's purchase orders: items list them among what is on its way to customers, and jobs don't list them.
#include "tailorkit.h"
#include "../document/orders.h"
#include "../document/purchase_orders.h"

using namespace document;

namespace tailorkit
{

// What the lines come to is the order program's own matter.
void display_brenholt()
{
    PWS* const pws = krt_pws();
    if (!pws->pos) return;
    const AtPrompt total(pws, pws->pos->pmt.p_GT, 1);
    entrypoint("buyorders", "quantity", "");
}

void bldpo_brenholt()
{
    PWS* const pws = krt_pws();
    MMD* const order = pws->pos ? pws->pos->record : nullptr;
    if (!order) return;
    constexpr OrderLists lists = {
        rec::po::item, rec::inv::orders_out, {rec::po::serial, rec::po::lot, rec::po::location}, rec::aux::orders_in};
    const bool is_listed = is_blank(pws->G_arg);  // else the order is taken back
    if (!list_in_goods(pws->G_dbapl, order, lists, is_listed)) krt_rollback();
}

}  // namespace tailorkit
