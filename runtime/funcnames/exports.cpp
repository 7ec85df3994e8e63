// Names that people type on the Task line and designers write into function lists become the numbers that the
// dispatcher calls.
#include "funcnames.h"
#include "exports.h"

static const krt_export table[] = {SERVICE(1, func_resolve), SERVICE(101, krt_screen_name)};
EXPORTS("funcnames", 142, 142, table)
