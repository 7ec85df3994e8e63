#include "../../document/posting_entries.h"
#include "cashout.h"

using Shared = PostingEntries<block, check>;

static const krt_export table[] = {
    STANDARD_POSTING_ENTRIES, ENTRY(12, name),
    ENTRY(13, account),       ENTRY(14, amount),
    ENTRY(15, inv),           ENTRY(16, pi),
    POSTING_ENTRY(17, date),  POSTING_ENTRY(18, savefile),
    POSTING_ENTRY(19, flag),  ENTRY(20, did_it_change),
    ENTRY(21, superedit_tj),  POSTING_ENTRY(22, say_void),
    ENTRY(23, recurring),     SERVICE_AS(24, "cashout_mmd", Shared::next_record),
};
EXPORTS("cashout", 10, 10, table)
