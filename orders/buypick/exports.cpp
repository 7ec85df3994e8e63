// What buypick offers to screens and other libraries.
#include "exports.h"
#include "buypick.h"

using buypick::ini_G_buypick;
using buypick::Selection;

template <auto Step>
static void run()
{
    PWS* const pws = krt_pws();
    if (!is_started_on(pws, pws->ppos)) return;
    Selection selection(pws);
    std::invoke(Step, selection);
}

static const krt_export table[] = {
    ENTRY(1, ini_G_buypick),
    ENTRY_AS(2, "select", run<&Selection::select>),
    ENTRY_AS(3, "remov", run<&Selection::remove>),
    ENTRY_AS(4, "quit", run<&Selection::quit>),
    ENTRY_AS(5, "file", run<&Selection::make_invoices>),
    ENTRY_AS(6, "number", run<&Selection::enter_number>),
    ENTRY_AS(7, "amount", run<&Selection::enter_amount>),
    ENTRY_AS(8, "move", run<&Selection::move>),
    ENTRY_AS(9, "toggle", run<&Selection::toggle>),
    ENTRY_AS(10, "leave_hilited", run<&Selection::leave_hilited>),
    ENTRY_AS(11, "resort", run<&Selection::resort>),
    ENTRY_AS(12, "vendor", run<&Selection::enter_party>),
    ENTRY_AS(13, "clear", run<&Selection::clear>),
    ENTRY_AS(14, "mouse_click", run<&Selection::mouse_click>),
    ENTRY(15, version_info),
    ENTRY_AS(16, "stayfield", run<&Selection::stay_in_column>),
    ENTRY_AS(17, "did_it_change", run<&Selection::change>),
};
EXPORTS("buypick", 65, 65, table)
