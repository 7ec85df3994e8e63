// What buyorders offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "buyorders.h"

using buyorders::ini;
using buyorders::Order;
using Shared = KeptEntries<buyorders::started, buyorders::order>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "order", Shared::number),
    ENTRY_AS(12, "date", Shared::run<document::enter_own_day>),
    ENTRY_AS(13, "name", Shared::run<&Order::enter_name>),
    ENTRY_AS(14, "inventory", Shared::run<&Order::enter_item>),
    ENTRY_AS(15, "account", Shared::run<&Order::enter_account>),
    ENTRY_AS(16, "terms", Shared::run<&Order::enter_terms>),
    ENTRY_AS(17, "quantity", Shared::run<&Order::enter_line>),
    SHARED_ENTRY(18, savescreen),
    SHARED_ENTRY(19, savefile),
    SHARED_ENTRY(20, did_it_change),
    SERVICE_AS(21, "buyorders_mmd", Shared::next_record),
};
EXPORTS("buyorders", 64, 64, table)
