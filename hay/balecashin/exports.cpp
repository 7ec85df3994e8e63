// What balecashin offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "balecashin.h"

using balecashin::BaleReceipt;
using balecashin::ini;
using Shared = PostedEntriesOf<balecashin::BaleReceipt>;

static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "name", Shared::run<&BaleReceipt::enter_name>),
    ENTRY_AS(13, "account", Shared::run<&BaleReceipt::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&BaleReceipt::enter_amount>),
    ENTRY_AS(15, "si", Shared::run<&BaleReceipt::enter_invoice>),
    ENTRY_AS(16, "date", Shared::run<&balecashin::BaleReceipt::enter_day>),
    SHARED_ENTRY(17, savefile),
    SHARED_ENTRY(18, flag),
    SERVICE_AS(19, "cashin_mmd", Shared::next_record),
    ENTRY_AS(20, "did_it_change", Shared::run<&BaleReceipt::did_it_change>),
    SHARED_ENTRY(21, superedit_tj),
    ENTRY_AS(22, "stack", Shared::run<&BaleReceipt::enter_stack>),
    SHARED_ENTRY(23, say_void),
};
EXPORTS("balecashin", 120, 120, table)
