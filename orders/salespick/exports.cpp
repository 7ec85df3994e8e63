// What salespick offers to screens and other libraries.
#include "exports.h"
#include "salespick.h"

using salespick::ini_G_salespick;
using salespick::Selection;

template <auto Step>
static void run()
{
    PWS* const pws = krt_pws();
    if (!is_started_on(pws, pws->psos)) return;
    Selection selection(pws);
    std::invoke(Step, selection);
}

static const krt_export table[] = {
    ENTRY(1, ini_G_salespick),
    ENTRY_AS(2, "select", run<&Selection::select>),
    ENTRY_AS(3, "remov", run<&Selection::remove>),
    ENTRY_AS(4, "quit", run<&Selection::quit>),
    ENTRY_AS(5, "file", run<&Selection::make_invoices>),
    ENTRY_AS(6, "number", run<&Selection::enter_number>),
    ENTRY_AS(7, "amount", run<&Selection::enter_line>),
    ENTRY_AS(8, "move", run<&Selection::move>),
    ENTRY_AS(9, "toggle", run<&Selection::toggle>),
    ENTRY_AS(10, "leave_hilited", run<&Selection::leave_hilited>),
    ENTRY_AS(11, "resort", run<&Selection::resort>),
    ENTRY_AS(12, "customer", run<&Selection::enter_party>),
    ENTRY_AS(13, "item", run<&Selection::enter_wanted_item>),
    ENTRY_AS(14, "clear", run<&Selection::clear>),
    ENTRY_AS(15, "mouse_click", run<&Selection::mouse_click>),
    ENTRY(16, version_info),
    ENTRY_AS(17, "stayfield", run<&Selection::stay_in_column>),
    ENTRY_AS(18, "did_it_change", run<&Selection::change>),
};
EXPORTS("salespick", 80, 80, table)
