// Stored screens ask for this library by number. Typed data comes from the macro routine of a workspace.
#include "exports.h"

void start_auto_data() {}

static const krt_export table[] = {SERVICE(1, start_auto_data)};
EXPORTS("autofill", 138, 138, table)
