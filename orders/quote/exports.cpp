// What quote offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "quote.h"

using quote::ini;
using quote::launch_ship;
using quote::Quote;
using Shared = KeptEntriesOf<quote::Quote>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "order", Shared::run<&Quote::enter_number>),
    ENTRY_AS(12, "date", Shared::run<&Quote::enter_day>),
    ENTRY_AS(13, "name", Shared::run<&Quote::enter_name>),
    ENTRY_AS(14, "inventory", Shared::run<&Quote::enter_item>),
    ENTRY_AS(15, "quantity", Shared::run<&Quote::enter_line>),
    SHARED_ENTRY(16, savescreen),
    SHARED_ENTRY(17, savefile),
    ENTRY_AS(18, "purchase_invoice", Shared::run<&Quote::enter_customer_order>),
    SHARED_ENTRY(19, did_it_change),
    ENTRY(20, launch_ship),
    SERVICE_AS(21, "quote_mmd", Shared::next_record),
};
EXPORTS("quote", 70, 70, table)
