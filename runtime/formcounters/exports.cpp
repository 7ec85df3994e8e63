// What formcounters offers to screens and other libraries.
#include "exports.h"

static const krt_export table[] = {
    SERVICE(101, GetModscreenCounter),
    SERVICE(102, GetModscreenValue),
    SERVICE(103, PutModscreenCounter),
    SERVICE(104, BeginModscreenCounter),
};
EXPORTS("formcounters", 158, 158, table)
