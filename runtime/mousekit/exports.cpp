// Keys that the system presses for the user.
#include "exports.h"

void set_function(u16 key)
{
    PWS* pws = krt_pws();
    {
        LockWord lock(pws->key_lock);
        const u16 place = pws->kput_ptr;
        if (place >= std::size(pws->kchar_buf)) return;
        pws->kchar_buf[place] = key;
        pws->kctrl_buf[place] = 0;
        pws->kput_ptr = u16(place + 1);
    }
    if (pws->event_handle[0]) SetEvent(pws->event_handle[0]);
}

static const krt_export table[] = {SERVICE(1, set_function)};
EXPORTS("mousekit", 137, 137, table)
