// Declarations of functions for the scripts that are being designed; the compiler keeps them.
#include "exports.h"

static const krt_export table[] = {SERVICE(7, declare_function)};
EXPORTS("langcompile", 141, 141, table)
