// Printer definitions, and the printer a workspace has chosen.
#include "exports.h"
#include "print.h"
#include "screen.h"

void ini_G_printers()
{
    PWS* pws = krt_pws();
    if (pws->ptrs) return;
    pws->ptrs = static_cast<printers_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(printers_static)));
    version_error("8.1(A)", "PRINTERS");
    pws->ptrs->font_quality = 3;
    pws->ptrs->font_width = pws->ptrs->font_weight = 5;  // normal, until a definition says otherwise
    if (gbl->G_MMD_base) pws->ptrs->cur_MMD = rctmp();
}

void release_printer_driver()
{
    PWS* pws = krt_pws();
    if (!pws->ptrs || !pws->ptrs->printer) return;
    ClosePrinter(pws->ptrs->printer);
    pws->ptrs->printer = 0;
}

static bool no_printer()
{
    u32 needed = 0, count = 0;
    EnumPrintersA(PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS, nullptr, 4, nullptr, 0, &needed, &count);
    return !needed;
}

void ptr_setup()
{
    PWS* pws = krt_pws();
    ini_G_printers();
    if (no_printer())
        message(
            MSGF_WARNING,
            "No printers are set up. You must\nuse Windows Print Manager to\ndefine printers before you can print.");
    else if (priv_ok(0x1000005F, 31, 32)) {
        const u16 exit = pws->aux_inp.exit_code;
        screen(SCREEN_BY_NAME | SCREEN_WAIT, 0, 0, "printers");
        pws->aux_inp.exit_code = exit;
    }
    pws->G_want_mouse_msg = 1;
}

static const krt_export table[] = {SERVICE(1, ini_G_printers), SERVICE(13, release_printer_driver),
                                   ENTRY(15, ptr_setup)};
EXPORTS("printers", 66, 66, table)
