// What datastore offers to screens and other libraries.
#include "exports.h"

// Pairs service numbers with the functions that answer them and hands the table to EXPORTS under
// the name "datastore". The three functions declared here take no arguments and return nothing;
// they are listed with ENTRY, the others with SERVICE.
void directory_ready();
void directory_pick();
void directory_quit();

static const krt_export table[] = {
    SERVICE(1, ini_G_datastore),
    SERVICE(28, set_thread_dbcur),
    SERVICE(29, get_thread_dbcur),
    SERVICE(30, close_database),
    SERVICE(101, dbopn),
    SERVICE(102, dbcls),
    SERVICE(103, open_database),
    SERVICE(104, close_all_databases),
    SERVICE(105, krt_create_database),
    SERVICE(106, krt_edition),
    SERVICE(107, directory_setup),
    SERVICE(108, directory),
    SERVICE(109, in_dir),
    SERVICE(110, directory_display),
    SERVICE(111, move_dir_line),
    SERVICE(112, load_listbox),
    SERVICE(113, list_box),
    ENTRY(114, directory_ready),
    ENTRY(115, directory_pick),
    ENTRY(116, directory_quit),
};
EXPORTS("datastore", 148, 148, table)
