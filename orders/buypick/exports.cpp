// What buypick offers to screens and other libraries.
#include "exports.h"
#include "buypick.h"

using buypick::ini_G_buypick;
using buypick::Selection;
using Shared = trade::PickEntries<Selection>;

static const krt_export table[] = {
    ENTRY(1, ini_G_buypick),
    ENTRY_AS(2, "select", Shared::run<&Selection::select>),
    ENTRY_AS(3, "remov", Shared::run<&Selection::remove>),
    ENTRY_AS(4, "quit", Shared::run<&Selection::quit>),
    ENTRY_AS(5, "file", Shared::run<&Selection::make_invoices>),
    ENTRY_AS(6, "number", Shared::run<&Selection::enter_number>),
    ENTRY_AS(7, "amount", Shared::run<&Selection::enter_amount>),
    ENTRY_AS(8, "move", Shared::run<&Selection::move>),
    ENTRY_AS(9, "toggle", Shared::run<&Selection::toggle>),
    ENTRY_AS(10, "leave_hilited", Shared::run<&Selection::leave_hilited>),
    ENTRY_AS(11, "resort", Shared::run<&Selection::resort>),
    ENTRY_AS(12, "vendor", Shared::run<&Selection::enter_party>),
    ENTRY_AS(13, "clear", Shared::run<&Selection::clear>),
    ENTRY_AS(14, "mouse_click", Shared::run<&Selection::mouse_click>),
    ENTRY(15, version_info),
    ENTRY_AS(16, "stayfield", Shared::run<&Selection::stay_in_column>),
    ENTRY_AS(17, "did_it_change", Shared::did_it_change),
};
EXPORTS("buypick", 65, 65, table)
