// Keys that the system presses for the user.
#include "exports.h"
#include "waiting_events.h"

void set_function(u16 key)
{
    PWS* pws = krt_pws();
    {
        LockWord lock(pws->key_lock);
        if (!add_event(pws, key)) return;
    }
    if (pws->event_handle[0]) SetEvent(pws->event_handle[0]);
}

static const krt_export table[] = {SERVICE(1, set_function)};
EXPORTS("mousekit", 137, 137, table)
