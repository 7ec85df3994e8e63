// What the user did and a screen's thread has yet to take. A click means the place where it was made, however long it
// waits, so its place travels with it. Whoever calls this holds the workspace's key_lock.
#pragma once
#include "guards.h"
#include <vector>

// Among the bits of an Enter: a scanner has typed what is in front of it, as many characters as the high byte tells.
inline constexpr u16 KEY_ENDS_CODE = 0x40;
inline constexpr u16 KEY_ENDS_AMOUNT = 0x08;  // or three fingers on a number block, which are almost as quick
inline u16 length_of_code(u16 bits) { return bits & KEY_ENDS_CODE ? u16(bits >> 8) : u16(0); }

// Among the bits of what a scanner has typed: something had to be answered first. It is meant for what stood on the screen
// by then, and for no other, and goes with it.
inline constexpr u16 KEY_HAS_WAITED = 0x10;

inline bool is_text(u16 key) { return key >= ' ' && key < 256; }

struct InputEvent {
    u16 code = 0, bits = 0;
    i16 x = 0, y = 0;
};

// As a scanner types it that begins each code with a character of its own.
inline std::vector<InputEvent> led_code(char lead, std::string_view code)
{
    std::vector<InputEvent> typed{{uchar(lead)}};
    for (const char c : code) typed.push_back({uchar(c)});
    typed.push_back({KEY_ENTER, KEY_ENDS_CODE});
    return typed;
}

inline std::vector<InputEvent> that_waited(std::vector<InputEvent> scanned)
{
    for (InputEvent& event : scanned) event.bits |= KEY_HAS_WAITED;
    return scanned;
}

inline constexpr u16 most_events = u16(std::size(decltype(PWS::kchar_buf){}) - 1);

inline InputEvent event_at(const PWS* pws, u16 n)
{
    return {pws->kchar_buf[n], pws->kctrl_buf[n], pws->kmouse_x[n], pws->kmouse_y[n]};
}

inline bool add_event(PWS* pws, const InputEvent& event)  // false = there is no room
{
    const u16 n = pws->kput_ptr;
    if (n >= most_events) return false;
    pws->kchar_buf[n] = event.code;
    pws->kctrl_buf[n] = event.bits;
    pws->kmouse_x[n] = event.x;
    pws->kmouse_y[n] = event.y;
    pws->kchar_buf[pws->kput_ptr = u16(n + 1)] = 0;
    return true;
}

// As if the user had done it where the pointer is.
inline bool add_event(PWS* pws, u16 code) { return add_event(pws, {code, 0, pws->G_mouse_x, pws->G_mouse_y}); }

inline void remove_event(PWS* pws, u16 n)
{
    const auto close_up = [&](auto& of) { std::copy(of + n + 1, of + pws->kput_ptr, of + n); };
    close_up(pws->kchar_buf);
    close_up(pws->kctrl_buf);
    close_up(pws->kmouse_x);
    close_up(pws->kmouse_y);
    pws->kchar_buf[--pws->kput_ptr] = 0;
}

// Wakes the screen's own thread with a key, as if the user had pressed it. Takes the lock itself.
inline void queue_event(PWS* pws, u16 key)
{
    {
        const LockWord lock(pws->key_lock);
        if (!add_event(pws, key)) return;
    }
    SetEvent(pws->event_handle[0]);
}

// What is typed from now on is meant for the screen that comes: the host keeps it until that one has its window. Null =
// nobody with a window has asked for it, the menu for instance.
#pragma GCC visibility push(default)
extern "C" void krt_type_ahead(PWS* opener);
extern "C" void krt_no_screen_comes(PWS* ended);  // it has shown no window; null = the menu has opened nothing
extern "C" u64 pf_moment();                       // nanoseconds
// What has come up on the screen that waits there, by a person. Who plays a day has looked whether it waits.
extern "C" i32 pf_is_seen(HANDLE event, u64 since);
#pragma GCC visibility pop

// Fingers go on when something comes up that takes their keys. Nobody has read it until they rest: what was meant for the
// fields below falls, with one beep.
class Fingers
{
public:
    explicit Fingers(const PWS* pws) : pws_(pws) {}
    void go_on() { since_ = pf_moment(); }
    bool rest() const { return pws_->G_auto_mode || pf_is_seen(pws_->event_handle[0], since_); }
    void let_fall()
    {
        if (!std::exchange(has_beeped_, true) || rest()) MessageBeep(0);
        go_on();
    }

private:
    const PWS* pws_;
    u64 since_ = 0;
    bool has_beeped_ = false;
};

// What was typed ahead, for whom it is meant; clicks stay where they were made. These take the lock themselves.
inline std::vector<InputEvent> take_typed(PWS* pws, bool has_waited)
{
    std::vector<InputEvent> typed;
    const LockWord lock(pws->key_lock);
    for (u16 n = 0; n < pws->kput_ptr;) {
        if (pws->kchar_buf[n] < KEY_481 && !(pws->kctrl_buf[n] & KEY_HAS_WAITED) == !has_waited) {
            typed.push_back(event_at(pws, n));
            remove_event(pws, n);
        } else
            ++n;
    }
    return typed;
}
inline std::vector<InputEvent> take_typed_ahead(PWS* pws) { return take_typed(pws, false); }
inline std::vector<InputEvent> take_what_waited(PWS* pws) { return take_typed(pws, true); }

inline void put_in_front(PWS* pws, std::vector<InputEvent> typed)
{
    if (typed.empty()) return;
    {
        const LockWord lock(pws->key_lock);
        for (u16 n = 0; n < pws->kput_ptr; ++n) typed.push_back(event_at(pws, n));
        pws->kput_ptr = pws->kchar_buf[0] = 0;
        for (const InputEvent& event : typed) add_event(pws, event);
    }
    SetEvent(pws->event_handle[0]);
}

// What a scanner types behind the first character of a code, which has been taken, up to its Enter.
inline std::vector<InputEvent> rest_of_code(PWS* pws, u32 ms_between_keys = 300, u32 ms_in_all = 5000)
{
    const auto take_next = [pws](InputEvent& key) {
        const LockWord lock(pws->key_lock);
        u16 n = 0;
        while (n < pws->kput_ptr && pws->kchar_buf[n] >= MOUSE_PRESS) ++n;
        if (n == pws->kput_ptr) return false;
        key = event_at(pws, n);
        const bool is_typed = is_text(key.code) || key.code == KEY_ENTER;
        if (is_typed) remove_event(pws, n);
        return is_typed;
    };
    std::vector<InputEvent> code;
    const u32 begun = timeGetTime();
    for (u32 since = begun; timeGetTime() - since < ms_between_keys && timeGetTime() - begun <= ms_in_all;) {
        InputEvent next;
        if (!take_next(next)) {
            Sleep(1);
            continue;
        }
        code.push_back(next);
        if (next.code == KEY_ENTER) break;
        since = timeGetTime();
    }
    return code;
}
