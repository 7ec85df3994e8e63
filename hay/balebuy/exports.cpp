// What balebuy offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "balebuy.h"

using balebuy::HayPurchase;
using balebuy::ini;
using Shared = PostedEntriesOf<HayPurchase>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "invoice", Shared::run<&HayPurchase::enter_number>),
    ENTRY_AS(12, "date", Shared::run<&HayPurchase::enter_day>),
    ENTRY_AS(13, "name", Shared::run<&HayPurchase::enter_name>),
    ENTRY_AS(14, "quantity", Shared::run<&HayPurchase::enter_line>),
    ENTRY_AS(15, "inventory", Shared::run<&HayPurchase::enter_stack>),
    ENTRY_AS(16, "account", Shared::run<&HayPurchase::enter_account>),
    ENTRY_AS(17, "terms", Shared::run<&HayPurchase::enter_terms>),
    SHARED_ENTRY(18, savescreen),
    SHARED_ENTRY(19, savefile),
    SHARED_ENTRY(20, flag),
    ENTRY_AS(21, "checksum", Shared::run<&HayPurchase::keep_checksum>),
    SERVICE_AS(22, "billdesk_mmd", Shared::next_record),
    SHARED_ENTRY(23, did_it_change),
    SHARED_ENTRY(24, superedit_tj),
    SHARED_ENTRY(25, say_void),
    ENTRY_AS(26, "vendorinvoice", Shared::run<&HayPurchase::enter_vendor_number>),
};
EXPORTS("balebuy", 123, 123, table)
