// What custledger offers to screens and other libraries.
#include "../../document/named_entries.h"
#include "custledger.h"

using Shared = NamedEntriesOf<Customer>;

// Numbers run from 1 to 36 without a gap, and the published name need not be that of the code
// behind it: "pc_exception" runs Customer::enter_price_level and "custledger_hot_inventory" runs
// Customer::open_item. Rows with Shared::run lead to a method of Customer, while ini,
// ImportCustomers, SnapShot and RWSnapShot are plain functions. A new prompt method therefore
// needs a row here before a screen can reach it by name.
static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    SHARED_ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    ENTRY_AS(11, "arname", Shared::link),
    SHARED_ENTRY(12, account),
    ENTRY_AS(13, "terms", Shared::run<&Customer::enter_terms>),
    SHARED_ENTRY(14, savescreen),
    SHARED_ENTRY(15, savefile),
    SHARED_ENTRY(16, nameid),
    SHARED_ENTRY(17, namefl),
    SHARED_ENTRY(18, alpnam),
    SHARED_ENTRY(19, state),
    SHARED_ENTRY(20, zip),
    SHARED_ENTRY(21, address),
    SHARED_ENTRY(22, did_it_change),
    ENTRY_AS(23, "inv_exception", Shared::run<&Customer::enter_special_price>),
    ENTRY_AS(24, "pc_exception", Shared::run<&Customer::enter_price_level>),
    ENTRY_AS(25, "location", Shared::run<&Customer::enter_location>),
    ENTRY_AS(26, "custledger_hot_inventory", Shared::run<&Customer::open_item>),
    ENTRY(27, ImportCustomers),
    ENTRY(28, SnapShot),
    ENTRY_AS(29, "pg_updn", Shared::run<&Customer::turn_page>),
    ENTRY_AS(30, "expand_comments", Shared::expand),
    ENTRY_AS(31, "shrink_comments", Shared::shrink),
    SERVICE_AS(32, "custledger_mmd", Shared::next_role),
    ENTRY_AS(33, "ToggleImportant", Shared::important),
    ENTRY_AS(34, "SortComments", Shared::sort),
    ENTRY_AS(35, "creditPDF", Shared::run<&Customer::open_document>),
    SERVICE(36, RWSnapShot),
};
// The table is static and so visible in this file alone, which is why it has to be handed over
// here, below its last row.
EXPORTS("custledger", 3, 3, table)
