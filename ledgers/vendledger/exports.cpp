// What vendledger offers to screens and other libraries.
#include "../../document/named_entries.h"
#include "vendledger.h"

using Shared = NamedEntriesOf<Vendor>;

static void reenter_screen() {}  // screens of older companies name it

static const krt_export table[] = {
    ENTRY(1, ini_G_vendledger),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    SHARED_ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    ENTRY_AS(11, "apname", Shared::link),
    SHARED_ENTRY(12, account),
    ENTRY_AS(13, "terms", Shared::run<&Vendor::enter_terms>),
    SHARED_ENTRY(14, savescreen),
    SHARED_ENTRY(15, savefile),
    SHARED_ENTRY(16, nameid),
    SHARED_ENTRY(17, namefl),
    SHARED_ENTRY(18, alpnam),
    SHARED_ENTRY(19, state),
    SHARED_ENTRY(20, zip),
    SHARED_ENTRY(21, address),
    ENTRY_AS(22, "pg_updn", Shared::run<&Vendor::turn_page>),
    ENTRY(23, reenter_screen),
    SHARED_ENTRY(24, did_it_change),
    SERVICE_AS(25, "vendledger_mmd", Shared::next_role),
    ENTRY(26, version_info),
    ENTRY_AS(27, "expand_comments", Shared::expand),
    ENTRY_AS(28, "shrink_comments", Shared::shrink),
    ENTRY(29, VendorSnapshot),
    SERVICE(30, RWVendorSnapshot),
    ENTRY_AS(31, "ToggleImportant", Shared::important),
    ENTRY_AS(32, "SortComments", Shared::sort),
};
EXPORTS("vendledger", 1, 1, table)
