// Brokered stock, looked up by what the user typed. Every workspace has its block, whatever edition it works on.
#include "exports.h"

struct BrokerfindStatic {
    DMA chosen;  // by the last lookup
};

void ini_G_brokerfind()
{
    PWS* pws = krt_pws();
    if (!pws->Brokerfind)
        pws->Brokerfind =
            static_cast<BrokerfindStatic*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(BrokerfindStatic)));
}

static const krt_export table[] = {SERVICE(101, ini_G_brokerfind)};
EXPORTS("brokerfind", 164, 164, table)
