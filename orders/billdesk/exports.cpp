// What billdesk offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "billdesk.h"

using billdesk::Bill;
using billdesk::ini;
using Shared = PostedEntriesOf<billdesk::Bill>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "invoice", Shared::run<&Bill::enter_number>),
    SHARED_ENTRY(12, date),
    ENTRY_AS(13, "names", Shared::run<&Bill::enter_name>),
    ENTRY_AS(14, "quantity", Shared::run<&Bill::enter_line>),
    ENTRY_AS(15, "inventory", Shared::run<&Bill::enter_item>),
    ENTRY_AS(16, "account", Shared::run<&Bill::enter_account>),
    ENTRY_AS(17, "terms", Shared::run<&Bill::enter_terms>),
    SHARED_ENTRY(18, flag),
    SHARED_ENTRY(19, savescreen),
    SHARED_ENTRY(20, savefile),
    SHARED_ENTRY(21, did_it_change),
    SHARED_ENTRY(22, say_void),
    ENTRY_AS(23, "order", Shared::run<&Bill::enter_order>),
    ENTRY_AS(24, "vendorinvoice", Shared::run<&Bill::enter_vendor_number>),
    SHARED_ENTRY(25, superedit_tj),
    SERVICE_AS(26, "billdesk_mmd", Shared::next_record),
    ENTRY_AS(27, "take_freight", Shared::run<&Bill::take_freight>),
};
EXPORTS("billdesk", 172, 172, table)
