// Brokered stock, looked up by what the user typed. Every workspace has its block, whatever edition it works on.
#include "exports.h"
#include "stacks.h"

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

DMA brokerfind_getstack(u32 flags, DMA, DMA, DMA)
{
    PWS* const pws = krt_pws();
    ini_G_brokerfind();
    return pws->Brokerfind->chosen = find_stack(pws->G_dbapl, flags);
}

void adjust_stack(u16 dbcur, DMA stack, i32 bales, i32 pounds) { adjust_hay(dbcur, stack, bales, pounds); }

static const krt_export table[] = {SERVICE(101, ini_G_brokerfind), SERVICE_AS(102, "getstack", brokerfind_getstack),
                                   SERVICE(103, adjust_stack)};
EXPORTS("brokerfind", 164, 164, table)
