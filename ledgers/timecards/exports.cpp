// What timecards offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "timecards.h"

using namespace timecards;
using Shared = KeptEntriesOf<Ticket>;

// The exported form takes two numbers, but the first is ignored and 0 is passed in its place; only
// restart reaches next_record. The caller gets the record it returns.
static MMD* timecards_mmd(u16, u16 restart) { return Shared::next_record(0, restart); }

// The numbers run from 1 to 23 without a gap. Rows with Shared::run make plain functions of the
// methods of Ticket, under names of their own, such as "cd" for enter_pay_code. The list needs no
// function here, since group is shared as it stands.
static const krt_export table[] = {
    ENTRY(1, ini_G_timecards),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    SHARED_ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    ENTRY_AS(11, "names", Shared::run<&Ticket::enter_employee>),
    ENTRY_AS(12, "account", Shared::run<&Ticket::enter_account>),
    ENTRY_AS(13, "date", Shared::run<&Ticket::enter_day>),
    ENTRY_AS(14, "time", Shared::run<&Ticket::enter_time>),
    ENTRY_AS(15, "category", Shared::run<&Ticket::enter_category>),
    ENTRY_AS(16, "cd", Shared::run<&Ticket::enter_pay_code>),
    ENTRY_AS(17, "rate", Shared::run<&Ticket::enter_rate>),
    SHARED_ENTRY(18, did_it_change),
    SERVICE(19, timecards_mmd),
    ENTRY(20, version_info),
    ENTRY_AS(21, "load_wage_codes", Shared::run<&Ticket::offer_wage_codes>),
    ENTRY_AS(22, "get_wage_rate", Shared::run<&Ticket::enter_wage_code>),
    ENTRY_AS(23, "work", Shared::run<&Ticket::enter_work>),
};
EXPORTS("timecards", 95, 95, table)
