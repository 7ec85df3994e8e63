// Which keys and buttons are down, and which were pressed since somebody asked last.
#include "window.h"
#include "waiting_events.h"

namespace pf
{
namespace
{

struct Key {
    std::atomic<bool> down = false, pressed = false;
};
Key left_button, break_key, escape, f9, shift;

Key* key_named(i32 key)
{
    switch (key) {
        case VK_LBUTTON:
            return &left_button;
        case VK_CANCEL:
            return &break_key;
        case VK_SHIFT:
            return &shift;
        case VK_ESCAPE:
            return &escape;
        case VK_F9:
            return &f9;
    }
    return nullptr;
}

}  // namespace

void note_key(u32 code)
{
    if (code == 3) break_key.pressed = true;
    if (code == 27) escape.pressed = true;
    if (code == KEY_QUIT) f9.pressed = true;
}

// Nobody types so fast, and a key that is held down has no Enter behind it. Some scanners end with Tab: the next code
// would become the item's description.
u32 end_of_code(u32& code, u32 ms)
{
    constexpr u32 between_keys = 60, within_amount = 30, shortest = 3;
    static u32 last = 0, length = 0, slowest = 0;  // keys come from one thread
    const u32 pause = ms - std::exchange(last, ms);
    if (pause > between_keys) length = 0;
    slowest = length ? std::max(slowest, pause) : 0;
    if (code >= ' ' && code < 256) return void(++length), 0;
    const u32 typed = std::exchange(length, 0);
    if (code == KEY_TAB && typed >= shortest && slowest <= within_amount) code = KEY_ENTER;
    if (typed < shortest || code != KEY_ENTER) return 0;
    return KEY_ENDS_CODE | (slowest > within_amount ? KEY_ENDS_AMOUNT : 0) | std::min(typed, 255u) << 8;
}

void note_held(i32 key, bool down)
{
    if (Key* known = key_named(key)) known->down = down;
}

void note_mouse(u32 code)
{
    if (code == MOUSE_PRESS || code == MOUSE_DOUBLE) left_button.pressed = left_button.down = true;
    if (code == MOUSE_RELEASE) left_button.down = false;
}

}  // namespace pf

using namespace pf;

i16 GetAsyncKeyState(i32 code)
{
    Key* key = key_named(code);
    if (!key) return 0;
    return i16((key->down ? 0x8000 : 0) | (key->pressed.exchange(false) ? 1 : 0));
}

i16 GetKeyState(i32 code)
{
    const Key* key = key_named(code);
    return key && key->down ? i16(-0x8000) : i16(0);
}

i32 GetCursorPos(POINT* place)
{
    Tree held(tree);
    *place = desk.pointer;
    return 1;
}

i32 ScreenToClient(HWND handle, POINT* place)
{
    const WindowRef w = window(handle);
    if (!w) return 0;
    Tree held(tree);
    const RECT client = on_frame(*w);
    place->x -= client.left;
    place->y -= client.top;
    return 1;
}
