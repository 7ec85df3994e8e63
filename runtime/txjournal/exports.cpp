// What txjournal offers to screens and other libraries.
#include "exports.h"
#include "txjournal.h"

void ini_G_txjournal(void)
{
    PWS* pws = krt_pws();
    if (!pws->trs) pws->trs = static_cast<txjournal_static*>(HeapAlloc(pws->heap_handle, 8, sizeof(txjournal_static)));
}

static const krt_export table[] = {
    SERVICE(8, ini_G_txjournal),     SERVICE(101, trnfil),         SERVICE(102, trnunpost),    SERVICE(103, trnpost),
    SERVICE(104, trnreverse),        SERVICE(105, trndel),         SERVICE(106, batch),        SERVICE(107, get_batch),
    SERVICE(108, txjournal_rebuild), SERVICE(109, txjournal_fill), SERVICE(110, trnfil_owned),
};

GBL* gbl;

// Balances must be in the very first account that anybody reads.
static void attach()
{
    gbl = KRT_get_global();
    gbl->exception_address[152] = const_cast<krt_library*>(&krt_exports);
    krt_after_read(txjournal_fill);
}
extern "C" const krt_library krt_exports = {"txjournal", "9.0(A)", 152, 152, attach, table, u16(std::size(table))};
