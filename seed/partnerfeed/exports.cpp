// What partnerfeed offers to its screen.
#include "exports.h"
#include "partnerfeed.h"

// Ties the numbers and names by which the screen calls in to functions of partnerfeed; the two
// names may differ, as "file" leads to create_orders, so renaming a function needs no change to
// its entry's name.
static const krt_export table[] = {
    ENTRY_AS(1, "ini", partnerfeed::ini),
    ENTRY_AS(2, "quit", partnerfeed::quit),
    ENTRY_AS(3, "EDIselect", partnerfeed::read_orders),
    ENTRY_AS(4, "file", partnerfeed::create_orders),
    ENTRY_AS(5, "clear", partnerfeed::clear),
    ENTRY_AS(6, "delet", partnerfeed::remove_line),
    ENTRY_AS(7, "browse_application", partnerfeed::browse_application),
    ENTRY_AS(8, "PrintEDIReport", partnerfeed::print_summary),
    ENTRY_AS(9, "PLWship", partnerfeed::send_out),
    ENTRY_AS(10, "PLWimport", partnerfeed::take_in),
    ENTRY_AS(11, "ToggleWhichFile", partnerfeed::toggle_file),
};
EXPORTS("partnerfeed", 116, 116, table)
