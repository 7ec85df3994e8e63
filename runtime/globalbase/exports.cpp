// What globalbase offers to screens and other libraries.
#include "exports.h"

static const krt_export table[] = {SERVICE(1, KRT_get_global)};
EXPORTS("globalbase", 145, 145, table)
