// What conditioning offers to screens and other libraries.
#include "../../document/posted_entries.h"
#include "conditioning.h"

using conditioning::ini;
using conditioning::Process;
using Shared = PostedEntriesOf<Process>;

static const krt_export table[] = {
    STANDARD_ENTRIES,
    ENTRY_AS(11, "number", Shared::run<&Process::enter_number>),
    ENTRY_AS(12, "inventory", Shared::run<&Process::enter_seed>),
    ENTRY_AS(13, "gl", Shared::run<&Process::enter_account>),
    SHARED_ENTRY(14, savescreen),
    SHARED_ENTRY(15, savefile),
    ENTRY_AS(16, "procflag", Shared::run<&Process::enter_codes>),
    SHARED_ENTRY(17, did_it_change),
    SHARED_ENTRY(18, superedit_tj),
    SHARED_ENTRY(19, say_void),
    ENTRY_AS(20, "show_inv", conditioning::show_seed),
    ENTRY_AS(21, "contract", Shared::run<&Process::enter_contract>),
    ENTRY_AS(22, "ShowInv", conditioning::show_packed_seed),
    ENTRY_AS(23, "name", Shared::run<&Process::enter_name>),
    ENTRY_AS(24, "UoM", Shared::run<&Process::enter_unit>),
    ENTRY_AS(25, "HowPak", Shared::run<&Process::enter_package>),
    ENTRY_AS(26, "cleanout", Shared::run<&Process::enter_fraction>),
    ENTRY_AS(27, "gross_tare", Shared::run<&Process::enter_weight>),
    ENTRY_AS(28, "flag", Shared::run<&Process::enter_flags>),
    ENTRY_AS(29, "CalcCleaning", Shared::run<&Process::enter_charge>),
    ENTRY_AS(30, "SpreadCosts", Shared::run<&Process::enter_cost>),
    ENTRY_AS(31, "GetWeight", Shared::run<&Process::weigh>),
    ENTRY_AS(32, "GetTime", Shared::run<&Process::enter_time>),
    ENTRY_AS(33, "SampleWeight", Shared::run<&Process::check_sample>),
    ENTRY_AS(34, "pg_updn", conditioning::turn_page),
    ENTRY_AS(35, "quantity", Shared::run<&Process::enter_quantity>),
    ENTRY_AS(36, "QuikAdd", conditioning::add_quickly),
    ENTRY_AS(37, "StoreCurrency", Shared::run<document::keep_currency>),
    ENTRY_AS(38, "SalesOrder", Shared::run<&Process::enter_sales_order>),
    ENTRY_AS(39, "Template", Shared::run<&Process::enter_template>),
    ENTRY_AS(40, "LoadDay", Shared::run<&Process::enter_day>),
    SERVICE_AS(41, "conditioning_mmd", Shared::next_record),
    SERVICE(42, was_settled),
};
EXPORTS("conditioning", 115, 115, table)
