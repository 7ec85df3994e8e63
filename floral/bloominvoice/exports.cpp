// What bloominvoice offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "bloominvoice.h"

using bloominvoice::ini;
using bloominvoice::Invoice;
using Shared = PostedEntries<bloominvoice::started, bloominvoice::current>;

static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, quit),
    ENTRY_AS(3, "invoice", Shared::run<&Invoice::enter_number>),
    ENTRY_AS(4, "date", Shared::run<&Invoice::enter_day>),
    ENTRY_AS(5, "name", Shared::run<&Invoice::enter_name>),
    ENTRY_AS(6, "order", Shared::run<&Invoice::enter_order>),
    ENTRY_AS(7, "quantity", Shared::run<&Invoice::enter_line>),
    ENTRY_AS(8, "inventory", Shared::run<&Invoice::enter_item>),
    ENTRY_AS(9, "account", Shared::run<&Invoice::enter_account>),
    ENTRY_AS(10, "terms", Shared::run<&Invoice::enter_terms>),
    SHARED_ENTRY(12, savescreen),
    SHARED_ENTRY(13, savefile),
    SHARED_ENTRY(15, superedit_tj),
    ENTRY_AS(16, "update_invoicedesk_no", Shared::run<&Invoice::refresh_number>),
    SHARED_ENTRY(17, say_void),
    SHARED_ENTRY(18, next),
    SHARED_ENTRY(19, previous),
    SHARED_ENTRY(20, group),
    SHARED_ENTRY(21, setkey),
    SHARED_ENTRY(22, clear),
    SHARED_ENTRY(23, view),
    SHARED_ENTRY(24, delet),
    ENTRY_AS(26, "flag", Shared::run<&Invoice::enter_flags>),
    SHARED_ENTRY(28, did_it_change),
    ENTRY_AS(29, "invoicedesk_serial", Shared::run<&Invoice::enter_parts>),
    SHARED_ENTRY(35, file),
    SERVICE_AS(38, "invoicedesk_mmd", Shared::next_record),
};
EXPORTS("bloominvoice", 83, 83, table)
