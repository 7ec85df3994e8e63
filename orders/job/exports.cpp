// What job offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "job.h"

using job::Charge;
using job::ini;
using job::Job;
using Shared = KeptEntriesOf<job::Job>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "names", Shared::run<&Job::enter_name>),
    ENTRY_AS(12, "number", Shared::run<&Job::enter_number>),
    ENTRY_AS(13, "amount", Shared::run<&Job::enter_amount>),
    ENTRY_AS(14, "account", Shared::run<&Job::enter_account>),
    SHARED_ENTRY(15, savescreen),
    SHARED_ENTRY(16, savefile),
    SHARED_ENTRY(17, did_it_change),
    ENTRY(18, version_info),
    ENTRY_AS(19, "ExpandComments", Shared::run<&Job::open_comments>),
    ENTRY_AS(20, "ShrinkComments", Shared::run<&Job::close_comments>),
    ENTRY_AS(21, "pg_updn", Shared::run<&Job::turn_page>),
    ENTRY_AS(22, "inventory", Shared::run<&Job::enter_item>),
    ENTRY_AS(23, "ExpandLabor", Shared::run<&Job::open_details<Charge::labour>>),
    ENTRY_AS(24, "ShrinkLabor", Shared::run<&Job::close_details>),
    ENTRY_AS(25, "ExpandInventory", Shared::run<&Job::open_details<Charge::items>>),
    ENTRY_AS(26, "ShrinkInventory", Shared::run<&Job::close_details>),
    ENTRY_AS(27, "ExpandPI", Shared::run<&Job::open_details<Charge::purchase>>),
    ENTRY_AS(28, "ShrinkPI", Shared::run<&Job::close_details>),
    ENTRY_AS(29, "LoadBillPage", Shared::run<&Job::fill_billing>),
    ENTRY_AS(30, "ToggleBill", Shared::run<&Job::toggle>),
    ENTRY_AS(31, "MakeSO", Shared::run<&Job::make_order>),
    ENTRY_AS(32, "graphic", Shared::run<&Job::open_document>),
    SERVICE_AS(33, "job_mmd", Shared::next_record),
};
EXPORTS("job", 43, 43, table)
