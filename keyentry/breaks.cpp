// Long runs ask now and then whether the user wants to stop. The host notes these keys as they are pressed, ahead of
// the queue, so asking takes nothing out of its order.
#include "editing.h"

ushort ctrlc()
{
    PWS* pws = krt_pws();
    if (pws->G_auto_mode) {
        pws->ctrlc_key = 0;
        return 0;
    }
    const keyentry_static* own = block_of(pws);
    InputEvent taken;
    if (own->break_f9 && gbl->G_stop_idle != 2) {
        take_queued_key(pws, taken, KEY_QUIT);
        return own->break_f9;
    }
    if (own->break_esc) {
        pws->aux_inp.exit_code = 0;
        take_queued_key(pws, taken, KEY_ESC);
        return own->break_esc;
    }
    return own->break_f9 ? ushort(0) : pws->ctrlc_key;
}

void reset_ctrlc()
{
    PWS* pws = krt_pws();
    keyentry_static* own = block_of(pws);
    own->break_f2 = own->break_f3 = own->break_f4 = own->break_f9 = own->break_esc = 0;
    pws->ctrlc_key = 0;
    for (InputEvent taken; take_queued_key(pws, taken, KEY_ESC) || take_queued_key(pws, taken, KEY_QUIT);) {}
    for (const i32 key : {VK_CANCEL, VK_ESCAPE, VK_F9}) GetAsyncKeyState(key);  // forgets earlier presses
}

ushort F2F3F4()
{
    PWS* pws = krt_pws();
    if (pws->G_auto_mode) return 0;
    keyentry_static* own = block_of(pws);
    u16 key = KEY_F2;
    for (shared<uchar>* mark : {&own->break_f2, &own->break_f3, &own->break_f4}) {
        if (const uchar pressed = mark->exchange(0)) {
            InputEvent taken;
            take_queued_key(pws, taken, key);
            return pressed;
        }
        ++key;
    }
    return 0;
}
