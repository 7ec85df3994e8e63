// Types of the expressions that the report designer tries out; the compiler works them out.
#include "exports.h"

static const krt_export table[] = {SERVICE(3, wi_type_size)};
EXPORTS("langtypes", 140, 140, table)
