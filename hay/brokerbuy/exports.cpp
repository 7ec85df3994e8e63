// What brokerbuy offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "brokerbuy.h"

using brokerbuy::ini;
using brokerbuy::Purchase;
using Shared = PostedEntriesOf<Purchase>;

// Lists the entries through which screens run a purchase, each with a number and a name, most of
// them Purchase methods wrapped by Shared. This empty function only gives entry 14 something to
// run.
static void order() {}  // purchases of hay have none

// "quantity" runs enter_line, which also handles prices and amounts. The VI? prompt refers to
// "vendorinvoice" by name, so the two must agree.
static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "invoice", Shared::run<&Purchase::enter_number>),
    SHARED_ENTRY(12, date),
    ENTRY_AS(13, "name", Shared::run<&Purchase::enter_name>),
    ENTRY(14, order),
    ENTRY_AS(15, "quantity", Shared::run<&Purchase::enter_line>),
    ENTRY_AS(16, "inventory", Shared::run<&Purchase::enter_stack>),
    ENTRY_AS(17, "account", Shared::run<&Purchase::enter_account>),
    ENTRY_AS(18, "terms", Shared::run<&Purchase::enter_terms>),
    SHARED_ENTRY(19, did_it_change),
    SHARED_ENTRY(20, superedit_tj),
    SHARED_ENTRY(21, savescreen),
    SHARED_ENTRY(22, savefile),
    SHARED_ENTRY(23, say_void),
    ENTRY_AS(24, "vendorinvoice", Shared::run<&Purchase::enter_vendor_number>),
    SHARED_ENTRY(25, flag),
    SERVICE_AS(26, "brokerbuy_mmd", Shared::next_record),
};
EXPORTS("brokerbuy", 124, 124, table)
