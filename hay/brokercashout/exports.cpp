// What brokercashout offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "brokercashout.h"

using brokercashout::HayCheck;
using brokercashout::ini;
using Shared = PostedEntriesOf<brokercashout::HayCheck>;

static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "name", Shared::run<&HayCheck::enter_payee>),
    ENTRY_AS(13, "account", Shared::run<&HayCheck::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&HayCheck::enter_amount>),
    ENTRY_AS(15, "inv", Shared::run<&HayCheck::enter_stack>),
    ENTRY_AS(16, "pi", Shared::run<&HayCheck::enter_invoice>),
    ENTRY_AS(17, "date", Shared::run<&brokercashout::HayCheck::enter_day>),
    SHARED_ENTRY(18, savefile),
    SHARED_ENTRY(19, flag),
    ENTRY_AS(20, "did_it_change", Shared::run<&HayCheck::did_it_change>),
    ENTRY_AS(21, "superedit_tj", Shared::run<&HayCheck::show_what_stands_there>),
    SHARED_ENTRY(22, say_void),
};
EXPORTS("brokercashout", 121, 121, table)
