// Purchase orders of the standard edition: screen PO.
#pragma once
#include "../../trade/purchase_orders.h"

namespace buyorders
{

void ini();

}  // namespace buyorders
