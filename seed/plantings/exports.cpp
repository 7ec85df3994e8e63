// What plantings offers to screens and other libraries.
#include "../../document/history.h"
#include "../../document/kept_entries.h"
#include "numbered.h"
#include "plantings.h"

using plantings::Crop;
using plantings::ini;
using Shared = KeptEntriesOf<Crop>;

// The page limit is read from the current PWS at each call, not once at load, so it fits whichever
// screen is asking.
static void NextPage() { document::turn_page(krt_pws()->G_sc_maxpages); }
static void QuikAdd() { krt_pws(); }  // screens of old name it

// Numbers run from 1 to 24 without a gap. SHARED_ENTRY takes its function from
// KeptEntriesOf<Crop>. ENTRY_AS gives a function another name outside: "plant" runs
// Crop::enter_variety through Shared::run, so a method may be renamed here while its quoted name
// has to stay.
static const krt_export table[] = {
    ENTRY(1, ini),
    SHARED_ENTRY(2, next),
    SHARED_ENTRY(3, previous),
    SHARED_ENTRY(4, group),
    SHARED_ENTRY(5, setkey),
    SHARED_ENTRY(6, clear),
    SHARED_ENTRY(7, view),
    SHARED_ENTRY(8, savefile),
    SHARED_ENTRY(9, delet),
    SHARED_ENTRY(10, quit),
    SHARED_ENTRY(11, file),
    ENTRY_AS(12, "id_number", Shared::number),
    ENTRY_AS(13, "plant", Shared::run<&Crop::enter_variety>),
    ENTRY_AS(14, "land", Shared::run<&Crop::enter_land>),
    ENTRY_AS(15, "name", Shared::run<&Crop::enter_grower>),
    SERVICE_AS(16, "crop_mmd", Shared::next_record),
    SHARED_ENTRY(17, did_it_change),
    SERVICE(18, getcrop),
    ENTRY_AS(19, "quantity", Shared::run<&Crop::enter_quantity>),
    ENTRY_AS(20, "multicontract", Shared::run<&Crop::enter_contract>),
    ENTRY(21, NextPage),
    ENTRY(22, QuikAdd),
    SERVICE(23, harvested_on),
    SERVICE(24, harvested),
};
EXPORTS("plantings", 104, 104, table)
