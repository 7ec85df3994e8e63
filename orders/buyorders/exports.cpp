// What buyorders offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "buyorders.h"

using buyorders::ini;
using trade::PurchaseOrder;
using Shared = KeptEntriesOf<PurchaseOrder>;

static const krt_export table[] = {PURCHASE_ORDER_ENTRIES(PurchaseOrder)};
EXPORTS("buyorders", 64, 64, table)
