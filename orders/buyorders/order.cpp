// The screen of purchase orders.
#include "buyorders.h"

namespace buyorders
{

static constexpr auto prompts =
    trade::purchase_order_prompts({"QO:29", "ND:30", "IN:31+3", "DS:35", "UC:36", "XC:37", "AC:38+5"});
PROMPTS(prompts)

void ini() { trade::start_purchase_orders(prompts, "9.0(A)"); }

}  // namespace buyorders
