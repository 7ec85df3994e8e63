// What menu offers to screens and other libraries.
#include "exports.h"
#include "menu.h"

static const krt_export table[] = {
    SERVICE(1, set_menu_text),
    SERVICE(2, build_menu),
    SERVICE(3, menu_task),
    SERVICE(4, contents_changed),
};
EXPORTS("menu", 135, 135, table)
