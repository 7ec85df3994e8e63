// What brokercashin offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "brokercashin.h"

using brokercashin::ini;
using brokercashin::SaleReceipt;
using Shared = PostedEntriesOf<brokercashin::SaleReceipt>;

// Lists the entries through which screens run a receipt, each with its number and name. Names
// don't always match the methods behind them: "inv" runs enter_stack and "si" runs enter_invoice,
// so look here before renaming or renumbering anything that a screen may call.
static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "name", Shared::run<&SaleReceipt::enter_name>),
    ENTRY_AS(13, "account", Shared::run<&SaleReceipt::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&SaleReceipt::enter_amount>),
    ENTRY_AS(15, "inv", Shared::run<&SaleReceipt::enter_stack>),
    ENTRY_AS(16, "si", Shared::run<&SaleReceipt::enter_invoice>),
    ENTRY_AS(17, "date", Shared::run<&brokercashin::SaleReceipt::enter_day>),
    SHARED_ENTRY(18, savefile),
    SHARED_ENTRY(19, flag),
    ENTRY_AS(20, "did_it_change", Shared::run<&SaleReceipt::did_it_change>),
    SHARED_ENTRY(21, superedit_tj),
    SHARED_ENTRY(22, say_void),
};
EXPORTS("brokercashin", 122, 122, table)
