// Seed stock, looked up by what the user typed. Every workspace has its block, whatever edition it works on.
#include "exports.h"

struct SeedfindStatic {
    DMA chosen;  // by the last lookup
};

void ini_seedfind()
{
    PWS* pws = krt_pws();
    if (!pws->Seedfind)
        pws->Seedfind =
            static_cast<SeedfindStatic*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(SeedfindStatic)));
}

static const krt_export table[] = {SERVICE(10, ini_seedfind)};
EXPORTS("seedfind", 154, 154, table)
