// Purchase orders of the floral edition: screen PO, whose lines count boxes, too.
#pragma once
#include "../../trade/purchase_orders.h"

namespace bloombuy
{

void ini();

}  // namespace bloombuy
