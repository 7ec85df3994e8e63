// What cropdeals offers to screens and other libraries.
#include "../../document/history.h"
#include "../../document/kept_entries.h"
#include "cropdeals.h"

using cropdeals::Contract;
using cropdeals::ini;
using cropdeals::IsProductionLocked;
using Shared = KeptEntriesOf<Contract>;

// The page count is read from the PWS at each call, so one entry serves screens of different
// lengths.
static void NextPage() { document::turn_page(krt_pws()->G_sc_maxpages); }
static void QuikAdd() { krt_pws(); }  // screens of old name it

// The string is the name a caller asks for, as krt_find does with "getcrop" of "plantings", and it
// often differs from the method's: "po" runs enter_order, "status" enter_flags, "alloc_by_grower"
// enter_share and "grower" enter_name. A method can therefore be renamed freely, while a changed
// string is no longer found by those that ask for it. Rows that go through Shared::run call a
// method of Contract; NextPage and QuikAdd are plain functions and need none. The numbers run from
// 1 to 30 without gap or repeat.
static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, delet),
    SHARED_ENTRY(9, quit),
    SHARED_ENTRY(10, file),
    SHARED_ENTRY(11, savescreen),
    SHARED_ENTRY(12, savefile),
    ENTRY_AS(13, "number", Shared::run<&Contract::enter_number>),
    ENTRY_AS(14, "variety", Shared::run<&Contract::enter_variety>),
    ENTRY_AS(15, "grower", Shared::run<&Contract::enter_name>),
    SHARED_ENTRY(16, did_it_change),
    ENTRY_AS(17, "po", Shared::run<&Contract::enter_order>),
    ENTRY_AS(18, "refresh", Shared::run<&Contract::refresh>),
    SERVICE(19, IsProductionLocked),
    ENTRY_AS(20, "CustomerContract", Shared::run<&Contract::enter_customer_contract>),
    ENTRY_AS(21, "alloc_by_grower", Shared::run<&Contract::enter_share>),
    ENTRY(22, NextPage),
    ENTRY_AS(23, "crop", Shared::run<&Contract::enter_crop>),
    ENTRY(24, QuikAdd),
    ENTRY_AS(25, "StoreCurrency", Shared::run<document::keep_currency>),
    ENTRY_AS(26, "status", Shared::run<&Contract::enter_flags>),
    ENTRY_AS(27, "make_grower_contract", Shared::run<&Contract::make_grower_contract>),
    ENTRY_AS(28, "first_season", Shared::run<&Contract::enter_first_season>),
    ENTRY_AS(29, "measure", Shared::run<&Contract::enter_measure>),
    SERVICE_AS(30, "cropdeals_mmd", Shared::next_record),
};
EXPORTS("cropdeals", 102, 102, table)
