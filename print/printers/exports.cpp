// Printer definitions, and the printer a workspace has chosen.
#include "exports.h"
#include "printers.h"

// Gives a workspace its printer state on the first call and publishes the module's routines in a
// numbered table. Later calls return at once, so any routine may begin with this one, and a state
// taken over from a parent workspace is kept.
void ini_G_printers()
{
    PWS* pws = krt_pws();
    if (pws->ptrs) return;
    // Zeroed memory from the workspace's own heap: only fields that must not start at 0 are set
    // below.
    pws->ptrs = static_cast<printers_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(printers_static)));
    version_error("8.1(A)", "PRINTERS");
    pws->ptrs->font_quality = 3;
    pws->ptrs->font_width = pws->ptrs->font_weight = 5;  // normal, until a definition says otherwise
    // Windows marks a file that isn't open with this value, not with 0.
    pws->ptrs->pole_port = INVALID_HANDLE;
    if (gbl->G_MMD_base) pws->ptrs->cur_MMD = rctmp();
}

static void check_port() {}

static const krt_export table[] = {
    SERVICE(1, ini_G_printers),
    ENTRY(2, version_info),
    ENTRY(3, check_port),
    ENTRY(4, papersize_listbox),
    SERVICE(5, set_printer_copies),
    SERVICE(6, set_copies),
    SERVICE(7, set_printer_margins),
    SERVICE(8, ptr_set_pagesize),
    SERVICE(9, set_landscape),
    SERVICE(10, reset_landscape),
    SERVICE(11, is_landscape),
    SERVICE(12, is_laser),
    SERVICE(13, release_printer_driver),
    SERVICE(14, ptr_select),
    ENTRY(15, ptr_setup),
    ENTRY(16, getprinter),
    ENTRY(17, PrinterDirectory),
    ENTRY(18, load_checks),
    ENTRY(19, button_release),
    ENTRY(20, set_x),
    ENTRY(21, arrows),
    ENTRY(22, paint_button_down),
    ENTRY(23, paint_button_up),
    ENTRY(24, ptr_enter),
    ENTRY(25, ptr_leave),
    SERVICE(26, pos_setup),
    ENTRY(27, display_fonts),
    ENTRY(28, show_font),
    ENTRY(29, file_fonts),
};
EXPORTS("printers", 66, 66, table)
