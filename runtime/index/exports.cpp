// What index offers to screens and other libraries.
#include "exports.h"

void ini_G_index();

static const krt_export table[] = {
    SERVICE(11, ini_G_index), SERVICE(101, ixopen), SERVICE(102, ixdel), SERVICE(103, reinx), SERVICE(104, ixtmp),
};
EXPORTS("index", 150, 150, table)
