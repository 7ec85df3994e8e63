// What bloombuy offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "bloombuy.h"

using bloombuy::ini;
using trade::PurchaseOrder;
using Shared = KeptEntriesOf<PurchaseOrder>;

static const krt_export table[] = {PURCHASE_ORDER_ENTRIES(PurchaseOrder)};
EXPORTS("bloombuy", 117, 64, table)
