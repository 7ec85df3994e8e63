#include "exports.h"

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
};
EXPORTS("datastore", 148, 148, table)
