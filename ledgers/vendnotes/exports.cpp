// What vendnotes offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "vendnotes.h"

using vendnotes::ini;
using vendnotes::start_cr;
using vendnotes::start_dr;
using vendnotes::VendorMemo;
using Shared = PostedEntriesOf<vendnotes::VendorMemo>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "invoice", Shared::run<&VendorMemo::enter_number>),
    SHARED_ENTRY(12, date),
    ENTRY_AS(13, "names", Shared::run<&VendorMemo::enter_name>),
    ENTRY_AS(14, "quantity", Shared::run<&VendorMemo::enter_line>),
    ENTRY_AS(15, "inventory", Shared::run<&VendorMemo::enter_item>),
    ENTRY_AS(16, "account", Shared::run<&VendorMemo::enter_account>),
    ENTRY_AS(17, "credit_invoice", Shared::run<&VendorMemo::enter_invoice>),
    SHARED_ENTRY(18, flag),
    SHARED_ENTRY(19, savescreen),
    SHARED_ENTRY(20, savefile),
    ENTRY(21, start_cr),
    ENTRY(22, start_dr),
    ENTRY_AS(23, "c_d_flag", Shared::run<&VendorMemo::enter_kind>),
    SHARED_ENTRY(24, did_it_change),
    SHARED_ENTRY(25, superedit_tj),
    SHARED_ENTRY(26, say_void),
    SERVICE_AS(27, "vendnotes_mmd", Shared::next_record),
};
EXPORTS("vendnotes", 2, 2, table)
