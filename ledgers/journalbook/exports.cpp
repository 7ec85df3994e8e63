// What journalbook offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "journalbook.h"

using journalbook::ini;
using journalbook::Journal;
struct Shared : PostedEntriesOf<Journal> {
    static void clear() { run_unless_lost<&Journal::clear_entry>(); }
};

static const krt_export table[] = {
    STANDARD_POSTED_ENTRIES,
    ENTRY_AS(12, "journalbook_name", Shared::run<&Journal::enter_name>),
    ENTRY_AS(13, "account", Shared::run<&Journal::enter_account>),
    ENTRY_AS(14, "amount", Shared::run<&Journal::enter_amount>),
    ENTRY_AS(15, "inventory", Shared::run<&Journal::enter_item>),
    ENTRY_AS(16, "date", Shared::run<&Journal::enter_day>),
    SHARED_ENTRY(17, savescreen),
    SHARED_ENTRY(18, savefile),
    SHARED_ENTRY(19, flag),
    SHARED_ENTRY(20, did_it_change),
    SHARED_ENTRY(21, superedit_tj),
    SHARED_ENTRY(22, say_void),
    SERVICE_AS(23, "journalbook_mmd", Shared::next_record),
};
EXPORTS("journalbook", 42, 42, table)
