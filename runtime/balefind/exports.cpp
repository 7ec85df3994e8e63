// Hay stock, looked up by what the user typed. Every workspace has its block, whatever edition it works on.
#include "exports.h"

void ini_G_balefind() {}  // its lookups keep nothing between calls

static const krt_export table[] = {SERVICE(101, ini_G_balefind)};
EXPORTS("balefind", 163, 163, table)
