// Everything the system says and asks: messages, questions and help boxes over a screen, the log, and what happens
// when a program fails.
#include "exports.h"
#include "error.h"

void ini_G_error()
{
    PWS* pws = krt_pws();
    if (!pws->ers)
        pws->ers = static_cast<error_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(error_static)));
}

static const krt_export table[] = {
    SERVICE(1, errmsg),
    SERVICE(2, noyes),
    SERVICE(3, yesno),
    SERVICE(4, query),
    SERVICE(5, msg_window),
    SERVICE(6, kaverr),
    SERVICE(7, version_error),
    SERVICE(8, ini_G_error),
    SERVICE(9, message),
    SERVICE(10, message_window),
    SERVICE(11, message_window_ini),
    SERVICE(12, message_window_reset),
    SERVICE_AS(13, "msg_capsule", message),
    SERVICE(14, do_hotdata),
    SERVICE(15, noerrormsg_on),
    SERVICE(16, noerrormsg_off),
    SERVICE_AS(17, "kavtrace", pf_log),
    SERVICE(18, exception_trap),
    SERVICE_AS(19, "noyes_zel", noyes),
    SERVICE_AS(20, "yesno_zel", yesno),
};
EXPORTS("error", 134, 134, table)
