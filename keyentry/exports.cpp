// What keyentry offers to screens and other libraries.
#include "exports.h"
#include "internal.h"

// Sets up the workspace's keyentry block and lists the functions that other libraries can reach.
// The block is made once for each workspace: a second call finds inps set and returns at once, so
// block_of can call this whenever it finds none. It comes zeroed from the workspace's own heap, so
// its marks and counters start at 0.
void ini_G_keyentry()
{
    PWS* pws = krt_pws();
    if (pws->inps) return;
    pws->inps = static_cast<keyentry_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(keyentry_static)));
    version_error("9.0(A)", "KEYENTRY");
}

// The numbers also appear elsewhere: 11 and 12 are the ordinals within TRACE_KEYENTRY (4511) and
// TRACE_GETACHAR (4512), so they must change together.
static const krt_export table[] = {
    ENTRY(1, version_info),
    ENTRY(2, mousehelp),
    SERVICE(11, keyentry),
    SERVICE(12, getachar),
    SERVICE(13, ini_G_keyentry),
    SERVICE(14, keyentry_kbhit),
    SERVICE(15, check_for_key),
    SERVICE(16, wait_for_key),
    SERVICE(17, jiggle_mouse),
    SERVICE(18, remove_keystrokes),
    SERVICE(19, is_spec_key),
    SERVICE(20, ctrlc),
    SERVICE(21, reset_ctrlc),
    SERVICE(22, F2F3F4),
    SERVICE(23, put_auto_data),
    SERVICE(24, put_auto_spec_key),
    SERVICE(25, put_auto_wait),
    SERVICE(26, remove_auto_spec_key),
    SERVICE(27, auto_mode_on),
    SERVICE(28, push_inp_vals),
    SERVICE(29, pop_inp_vals),
    SERVICE(30, SetCaretPosKeyentry),
    SERVICE(31, CreateCaretKeyentry),
    SERVICE(32, ShowCaretKeyentry),
    SERVICE(33, SetCursorKeyentry),
    SERVICE(34, put_message),
    SERVICE(35, copy_to_clipboard),
    SERVICE(36, copy_from_clipboard),
    SERVICE(37, help),
    SERVICE(38, unhelp),
    SERVICE(39, rehelp),
    SERVICE(40, savehelp),
    SERVICE(41, restorehelp),
    SERVICE(42, print_text_xyz),
    SERVICE(43, print_text),
    SERVICE(44, measure_text),
    SERVICE(45, measure_text_xyz),
    SERVICE(46, outcolor),
    SERVICE(47, set_barcode_fonts),
};
EXPORTS("keyentry", 45, 45, table)
