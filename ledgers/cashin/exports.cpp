#include "../../document/posting_entries.h"
#include "cashin.h"

using Shared = PostingEntries<block, receipt>;

static const krt_export table[] = {
    STANDARD_POSTING_ENTRIES,
    ENTRY(12, cashin_name),
    ENTRY(13, account),
    ENTRY(14, amount),
    ENTRY(15, si),
    POSTING_ENTRY(16, date),
    POSTING_ENTRY(17, savefile),
    POSTING_ENTRY(18, flag),
    ENTRY(19, did_it_change),
    POSTING_ENTRY(20, superedit_tj),
    POSTING_ENTRY(21, say_void),
    SERVICE_AS(22, "cashin_mmd", Shared::next_record),
};
EXPORTS("cashin", 18, 18, table)
