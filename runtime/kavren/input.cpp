// Keys and mouse events on their way from a window to its screen's thread. Their codes come from the platform layer.
#include <atomic>
#include "kavren.h"
#include "keyentry.h"
#include "waiting_events.h"

namespace host
{
namespace
{

bool is_move(u16 code) { return code == MOUSE_MOVE || code == MOUSE_DRAG || code == MOUSE_DRAG + 1; }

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

void queue_event(PWS* pws, const InputEvent& event)
{
    const bool moves = is_move(event.code);
    bool taken = false;
    {
        LockWord lock(pws->key_lock);
        u16& count = pws->kput_ptr;
        if (moves && count && pws->kchar_buf[count - 1] == event.code) --count;  // only the last place matters
        if (count >= most_events)
            if (const u16* move = std::find_if(pws->kchar_buf, pws->kchar_buf + count, is_move);
                move != pws->kchar_buf + count)
                remove_event(pws, u16(move - pws->kchar_buf));
        taken = add_event(pws, event);
    }
    if (!taken && !moves) MessageBeep(0);
    SetEvent(pws->event_handle[0]);
}

}  // namespace

void queue_key(PWS* pws, u16 code, u16 bits) { queue_event(pws, {code, bits}); }

void key_pressed(PWS* pws, u16 code, u16 bits)
{
    mark_breaks(pws, code);
    if (code >= ' ' && code < 127 && !pws->in_wait) pws->wfe_kchar = code;
    queue_key(pws, code, bits);
}

// A hand moves the pointer a little while it clicks. Nothing is dragged until it has gone some way, and from then on
// each pixel counts.
static bool is_shaking(u16 code, i16 x, i16 y)
{
    constexpr int slack = 4;
    static std::atomic<i16> from_x, from_y;  // there is one pointer
    static std::atomic<bool> rests;
    if (code == MOUSE_PRESS || code == MOUSE_RIGHT || code == MOUSE_DOUBLE) from_x = x, from_y = y, rests = true;
    if (code != MOUSE_DRAG && code != MOUSE_DRAG + 1) return false;
    if (std::abs(x - from_x) >= slack || std::abs(y - from_y) >= slack) rests = false;
    return rests;
}

// The screen learns of place and buttons when it takes the event: it may still be at work on the last one.
void mouse_moved(PWS* pws, u16 code, i16 x, i16 y)
{
    if (!is_shaking(code, x, y)) queue_event(pws, {code, 0, x, y});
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
