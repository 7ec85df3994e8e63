// What cashin offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "cashin.h"

using cashin::ini;
using trade::receipts::Receipt;
using Shared = PostedEntriesOf<Receipt>;

// Ties numbers and exported names to the steps of a Receipt, which PostedEntriesOf runs. The
// receipt's own entries take 12 to 22, behind the standard ones. Callers may rely on a number or a
// name, so neither should move to another step.
static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "cashin_name", Shared::run<&Receipt::enter_name>),
    ENTRY_AS(13, "account", Shared::run<&Receipt::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&Receipt::enter_amount>),
    ENTRY_AS(15, "si", Shared::run<&Receipt::enter_invoice>),
    ENTRY_AS(16, "date", Shared::run<&Receipt::enter_day>),
    SHARED_ENTRY(17, savefile),
    SHARED_ENTRY(18, flag),
    ENTRY_AS(19, "did_it_change", Shared::run<&Receipt::did_it_change>),
    SHARED_ENTRY(20, superedit_tj),
    SHARED_ENTRY(21, say_void),
    SERVICE_AS(22, "cashin_mmd", Shared::next_record),
};
EXPORTS("cashin", 18, 18, table)
