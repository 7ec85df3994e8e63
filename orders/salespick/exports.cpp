// What salespick offers to screens and other libraries.
#include "exports.h"
#include "salespick.h"

using salespick::ini_G_salespick;
using salespick::Selection;
using Shared = trade::PickEntries<Selection>;

static const krt_export table[] = {
    ENTRY(1, ini_G_salespick),
    ENTRY_AS(2, "select", Shared::run<&Selection::select>),
    ENTRY_AS(3, "remov", Shared::run<&Selection::remove>),
    ENTRY_AS(4, "quit", Shared::run<&Selection::quit>),
    ENTRY_AS(5, "file", Shared::run<&Selection::make_invoices>),
    ENTRY_AS(6, "number", Shared::run<&Selection::enter_number>),
    ENTRY_AS(7, "amount", Shared::run<&Selection::enter_line>),
    ENTRY_AS(8, "move", Shared::run<&Selection::move>),
    ENTRY_AS(9, "toggle", Shared::run<&Selection::toggle>),
    ENTRY_AS(10, "leave_hilited", Shared::run<&Selection::leave_hilited>),
    ENTRY_AS(11, "resort", Shared::run<&Selection::resort>),
    ENTRY_AS(12, "customer", Shared::run<&Selection::enter_party>),
    ENTRY_AS(13, "item", Shared::run<&Selection::enter_wanted_item>),
    ENTRY_AS(14, "clear", Shared::run<&Selection::clear>),
    ENTRY_AS(15, "mouse_click", Shared::run<&Selection::mouse_click>),
    ENTRY(16, version_info),
    ENTRY_AS(17, "stayfield", Shared::run<&Selection::stay_in_column>),
    ENTRY_AS(18, "did_it_change", Shared::did_it_change),
};
EXPORTS("salespick", 80, 80, table)
