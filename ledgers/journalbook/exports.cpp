#include "../../document/posting_entries.h"
#include "journalbook.h"

using Shared = PostingEntries<block, entry>;

static const krt_export table[] = {
    STANDARD_POSTING_ENTRIES,
    ENTRY(12, journalbook_name),
    ENTRY(13, account),
    ENTRY(14, amount),
    ENTRY(15, inventory),
    ENTRY(16, date),
    ENTRY(17, savescreen),
    POSTING_ENTRY(18, savefile),
    POSTING_ENTRY(19, flag),
    POSTING_ENTRY(20, did_it_change),
    POSTING_ENTRY(21, superedit_tj),
    POSTING_ENTRY(22, say_void),
    SERVICE_AS(23, "journalbook_mmd", Shared::next_record),
};
EXPORTS("journalbook", 42, 42, table)
