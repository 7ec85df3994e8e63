// What bloombuy offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "bloombuy.h"

using bloombuy::ini;
using document::PurchaseOrder;
using Shared = KeptEntries<document::purchase_orders_started, document::purchase_order>;

static const krt_export table[] = {PURCHASE_ORDER_ENTRIES(PurchaseOrder)};
EXPORTS("bloombuy", 117, 64, table)
