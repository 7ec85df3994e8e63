// The screen of floral purchase orders. Other programs fill its prompts by number.
#include "bloombuy.h"

namespace bloombuy
{

static constexpr auto prompts =
    trade::purchase_order_prompts({"QO:32", "ND:33", "IN:34+3", "DS:38", "UC:41", "XC", "AC:44+5"});
PROMPTS(prompts)

void ini() { trade::start_purchase_orders(prompts, "8.2(B)"); }

}  // namespace bloombuy
