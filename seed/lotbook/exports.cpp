// What lotbook offers to screens and other libraries.
#include "../../document/kept_entries.h"
#include "lotbook.h"

using namespace lotbook;
using document::Photos;
using Shared = KeptEntriesOf<Lot>;

// Publishes the entries through which screens and other libraries reach the lot book. Those made
// with Shared::run lead to a method of Lot and those with Shared::photos to one of Photos, while
// the rest name functions directly. The two DecimalFill functions switch one shared bit of the
// screen's control word, and QuikAdd changes nothing itself.
static void QuikAdd() { krt_pws(); }  // screens of old name it

// Numbers are typed from the right while the cursor is there.
static void DecimalFillOn() { krt_pws()->G_12control |= GC12_DECIMAL_FILL; }
// Clears that one bit and leaves the others: with 2 as the bit, 6 becomes 4, and 4 stays 4.
// Nothing is counted, so a single call ends the filling however often it was switched on.
static void DecimalFillOff() { krt_pws()->G_12control &= ~GC12_DECIMAL_FILL; }

// The quoted name is what the outside sees, and it often differs from the method: "calc_costs"
// runs Lot::add_up and "inventory" runs Lot::enter_variety. A method can be renamed here freely,
// but a changed string is not noticed by the compiler where callers look entries up by text.
// Numbers rise from 11 to 65 without a gap or a repeat. The cast at "GetPurity" picks the
// show_details that takes no arguments, as a template argument must settle on one overload.
static const krt_export table[] = {
    STANDARD_ENTRIES,
    SHARED_ENTRY(11, savefile),
    ENTRY_AS(12, "inventory", Shared::run<&Lot::enter_variety>),
    ENTRY_AS(13, "name", Shared::run<&Lot::enter_name>),
    ENTRY_AS(14, "number", Shared::run<&Lot::enter_number>),
    ENTRY_AS(15, "calc_costs", Shared::run<&Lot::add_up>),
    ENTRY_AS(16, "account", Shared::run<&Lot::enter_account>),
    ENTRY_AS(17, "unit_of_measure", Shared::run<&Lot::enter_unit>),
    ENTRY_AS(18, "from_lot", Shared::run<&Lot::enter_other_lot>),
    SHARED_ENTRY(19, did_it_change),
    ENTRY_AS(20, "get_ref", Shared::run<&Lot::enter_reference>),
    ENTRY_AS(21, "germ_pure", Shared::run<&Lot::enter_test>),
    ENTRY_AS(22, "other_units", Shared::run<&Lot::show_in_package>),
    ENTRY_AS(23, "price_pc", Shared::run<&Lot::enter_price>),
    ENTRY_AS(24, "pre_uom", Shared::run<&Lot::note_unit>),
    ENTRY_AS(25, "contract", Shared::run<&Lot::enter_contract>),
    ENTRY(26, DecimalFillOn),
    ENTRY(27, DecimalFillOff),
    SERVICE(28, CorrectLot),
    ENTRY_AS(29, "photo", Shared::photos<&Photos::show>),
    ENTRY_AS(30, "big_photo", Shared::photos<&Photos::enlarge>),
    SERVICE(31, ShowPix),
    ENTRY_AS(32, "un_pix", Shared::photos<&Photos::leave>),
    ENTRY_AS(33, "lot_hotprint", Shared::photos<&Photos::print>),
    ENTRY_AS(34, "lot_f5", Shared::photos<&Photos::choose_printer>),
    SERVICE(35, print_lotpix),
    ENTRY_AS(36, "get_photo", Shared::photos<&Photos::enter>),
    ENTRY_AS(37, "pg_updn", Shared::run<&Lot::turn_page>),
    ENTRY_AS(38, "ToggleCheckMark", Shared::run<&Lot::toggle>),
    ENTRY(39, DormantAllLots),
    ENTRY_AS(40, "weed", Shared::run<&Lot::enter_weed>),
    ENTRY_AS(41, "PDF", Shared::run<&Lot::open_pdf>),
    ENTRY(42, QuikAdd),
    ENTRY_AS(43, "StoreCurrency", Shared::run<&Lot::enter_money>),
    SERVICE(44, GetLotCost),
    ENTRY_AS(45, "ExpandComments", Shared::run<&Lot::open_comments>),
    ENTRY_AS(46, "ShrinkComments", Shared::run<&Lot::close_comments>),
    ENTRY_AS(47, "GetPurity", Shared::run<static_cast<void (Lot::*)()>(&Lot::show_details)>),
    ENTRY_AS(48, "PutPurity", Shared::run<&Lot::keep_details>),
    ENTRY(49, GetLot),
    SERVICE(50, put_lots_to_sleep),
    SERVICE(51, lot_on_screen),
    SERVICE(52, lot_on_hand),
    SERVICE(53, lot_unit),
    SERVICE(54, lot_package),
    SERVICE(55, lot_purity),
    SERVICE(56, lot_germination),
    SERVICE(57, lot_tested),
    SERVICE(58, lot_is_of),
    SERVICE(59, lot_germinates),
    SERVICE(60, lot_cost),
    SERVICE_AS(61, "lotbook_mmd", Shared::next_record),
    SERVICE(62, lot_part),
    SERVICE(63, lot_treatment),
    SERVICE(64, variety_before_lot),
    SERVICE(65, lot_called),
};
// Ties the table to the library name "lotbook", so it has to follow the table's definition.
EXPORTS("lotbook", 112, 112, table)
