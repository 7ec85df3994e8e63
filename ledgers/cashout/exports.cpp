// What cashout offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "cashout.h"

using cashout::ini;
using trade::checks::Check;
using Shared = PostedEntriesOf<Check>;

// Ties numbers and exported names to the steps of a Check, with its own entries from 12 up behind
// the standard ones. Some names differ from the method they run: "inv" runs enter_item, "pi" runs
// enter_invoice and "superedit_tj" runs show_what_stands_there. Look here before renaming either
// side.
static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "name", Shared::run<&Check::enter_payee>),
    ENTRY_AS(13, "account", Shared::run<&Check::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&Check::enter_amount>),
    ENTRY_AS(15, "inv", Shared::run<&Check::enter_item>),
    ENTRY_AS(16, "pi", Shared::run<&Check::enter_invoice>),
    ENTRY_AS(17, "date", Shared::run<&Check::enter_day>),
    SHARED_ENTRY(18, savefile),
    SHARED_ENTRY(19, flag),
    ENTRY_AS(20, "did_it_change", Shared::run<&Check::did_it_change>),
    ENTRY_AS(21, "superedit_tj", Shared::run<&Check::show_what_stands_there>),
    SHARED_ENTRY(22, say_void),
    ENTRY_AS(23, "recurring", Shared::run<&Check::start_recurring>),
    SERVICE_AS(24, "cashout_mmd", Shared::next_record),
};
EXPORTS("cashout", 10, 10, table)
