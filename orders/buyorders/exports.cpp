// What buyorders offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "buyorders.h"

using buyorders::ini;
using document::PurchaseOrder;
using Shared = KeptEntries<document::purchase_orders_started, document::purchase_order>;

static const krt_export table[] = {PURCHASE_ORDER_ENTRIES(PurchaseOrder)};
EXPORTS("buyorders", 64, 64, table)
