// What kavren offers to screens and other libraries.
#include "exports.h"

extern "C" {
void sign_in();
void sign_out();
}

// The numbers run from 1 to 11 without gap or repeat. Only sign_in and sign_out go through ENTRY,
// with the C linkage declared above.
static const krt_export table[] = {
    SERVICE(1, lock_thread_pool),
    SERVICE(2, get_new_dc),
    SERVICE(3, idle_lock),
    SERVICE(4, protect_screens),
    SERVICE(5, send_message),
    SERVICE(6, change_caret),
    SERVICE(7, post_message),
    SERVICE(8, get_current_version),
    SERVICE(9, delete_PWS_from_window),
    ENTRY(10, sign_in),
    ENTRY(11, sign_out),
};
EXPORTS("kavren", 128, 128, table)
