// What custnotes offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "custnotes.h"

using custnotes::CustomerMemo;
using custnotes::ini;
using custnotes::start_cr;
using custnotes::start_dr;
using Shared = PostedEntriesOf<custnotes::CustomerMemo>;

static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, savescreen),
    SHARED_ENTRY(9, savefile),
    SHARED_ENTRY(10, delet),
    SHARED_ENTRY(11, quit),
    SHARED_ENTRY(12, file),
    ENTRY_AS(13, "invoice", Shared::run<&CustomerMemo::enter_number>),
    SHARED_ENTRY(14, date),
    ENTRY_AS(15, "names", Shared::run<&CustomerMemo::enter_name>),
    ENTRY_AS(16, "quantity", Shared::run<&CustomerMemo::enter_amount>),
    ENTRY_AS(17, "inventory", Shared::run<&CustomerMemo::enter_item>),
    ENTRY_AS(18, "account", Shared::run<&CustomerMemo::enter_account>),
    ENTRY_AS(19, "credit_invoice", Shared::run<&CustomerMemo::enter_invoice>),
    SHARED_ENTRY(20, flag),
    ENTRY(21, start_cr),
    ENTRY(22, start_dr),
    ENTRY_AS(23, "c_d_flag", Shared::run<&CustomerMemo::enter_kind>),
    ENTRY_AS(24, "c_d_delline", Shared::run<&CustomerMemo::drop_line>),
    SHARED_ENTRY(25, superedit_tj),
    SHARED_ENTRY(26, say_void),
    SHARED_ENTRY(27, did_it_change),
};
EXPORTS("custnotes", 4, 4, table)
