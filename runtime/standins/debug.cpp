// What the report designer calls to step through a script.
#include "exports.h"

void debug_setup() { message(MSGF_NOTE, "There is no script debugger."); }

static const krt_export table[] = {SERVICE(1, debug_setup)};
EXPORTS("debug", 139, 139, table)
