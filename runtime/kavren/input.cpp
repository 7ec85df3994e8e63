// Keys and mouse events on their way from a window to its screen's thread. The platform layer has given them their codes.
#include "kavren.h"
#include "keyentry.h"

namespace host
{
namespace
{

constexpr u16 queue_size = u16(std::size(decltype(PWS::kchar_buf){}));

bool is_move(u16 code) { return code == MOUSE_MOVE || code == MOUSE_DRAG || code == MOUSE_DRAG + 1; }

void take_out(PWS* pws, u16 n)
{
    --pws->kput_ptr;
    std::copy(pws->kchar_buf + n + 1, pws->kchar_buf + queue_size, pws->kchar_buf + n);
    std::copy(pws->kctrl_buf + n + 1, pws->kctrl_buf + queue_size, pws->kctrl_buf + n);
}

// Long jobs look at these marks without waiting for the queue.
void mark_breaks(PWS* pws, u16 code)
{
    keyentry_static* inps = pws->inps;
    if (!inps) return;
    if (code == 27) inps->break_esc = 1;
    if (code == KEY_QUIT) inps->break_f9 = 1;
    if (code == KEY_RUN) inps->break_f2 = 1;
    if (code == KEY_PRINT) inps->break_f3 = 1;
    if (code == KEY_TO_FILE) inps->break_f4 = 1;
}

}  // namespace

void queue_key(PWS* pws, u16 code, u16 bits)
{
    bool full = false;
    {
        LockWord lock(pws->key_lock);
        u16& count = pws->kput_ptr;
        if (is_move(code) && count && pws->kchar_buf[count - 1] == code) --count;  // only the last place matters
        if (count >= queue_size - 1)
            if (const u16* move = std::find_if(pws->kchar_buf, pws->kchar_buf + count, is_move);
                move != pws->kchar_buf + count)
                take_out(pws, u16(move - pws->kchar_buf));
        full = count >= queue_size - 1;
        if (!full) {
            pws->kchar_buf[count] = code;
            pws->kctrl_buf[count] = bits;
            ++count;
            pws->kchar_buf[count] = 0;
        }
    }
    if (full && !is_move(code)) MessageBeep(0);
    SetEvent(pws->event_handle[0]);
}

void key_pressed(PWS* pws, u16 code, u16 bits)
{
    mark_breaks(pws, code);
    if (code >= ' ' && code < 127 && !pws->in_wait) pws->wfe_kchar = code;
    queue_key(pws, code, bits);
}

void mouse_moved(PWS* pws, u16 code, i16 x, i16 y)
{
    pws->G_mouse_x = x;
    pws->G_mouse_y = y;
    if (code == MOUSE_PRESS || code == MOUSE_DOUBLE) pws->G_lbuttondown = 1;
    if (code == MOUSE_RELEASE) pws->G_lbuttondown = 0;
    if (code == MOUSE_RIGHT || code == MOUSE_RIGHT_DOUBLE) pws->G_rbuttondown = 1;
    if (code == MOUSE_RIGHT_UP) pws->G_rbuttondown = 0;
    queue_key(pws, code, 0);
}

// Letting go of Ctrl ends the calculation, as "=" would.
void modifiers_changed(PWS* pws, u16 bits)
{
    keyentry_static* inps = pws->inps;
    const bool ctrl = bits & 1;
    if (!ctrl && inps && inps->calc_active && !inps->calc_end) {
        inps->calc_end = 1;
        queue_key(pws, 0xBB, 1);
    }
}

}  // namespace host
