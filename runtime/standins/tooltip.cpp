// Texts about the lines of a pick list, handed from the entry that knows them to the one that shows them.
#include "exports.h"

void ini_G_tooltip()
{
    PWS* pws = krt_pws();
    if (!pws->tols)
        pws->tols = static_cast<tooltip_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(tooltip_static)));
}

static const krt_export table[] = {SERVICE(1, ini_G_tooltip)};
EXPORTS("tooltip", 136, 136, table)
