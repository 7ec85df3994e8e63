// Keys between two screens. Who knows what comes waits for nothing: what he types while a screen opens or closes is
// meant for the next one, though the window of the last one still gets it.
#include "kavren.h"
#include "../menu/menu.h"
#include "waiting_events.h"

namespace host
{
namespace
{

constexpr u32 patience = 2000;  // ms; whoever sees nothing come for so long means what he sees

struct Opening {
    PWS* opener;    // null = the menu
    PWS* in_front;  // gets the keys meanwhile; null = the menu
    u16 opening_key;
    u32 since;
    std::vector<InputEvent> typed;
};
i32 openings_lock;  // taken before any key_lock
std::vector<Opening> openings;

// Message-loop thread: from the end of one window until the next one is in front, and while there is neither screen nor
// menu, at the beginning and the end of a session
bool is_between = false;
std::vector<InputEvent> typed_between;

PWS* screen_in_front()
{
    PWS* pws = gbl->cur_displayPWS;
    return pws && pws->app_handle ? who_answers(pws) : nullptr;
}

// Who presses a key once more because nothing has happened yet means the screen that he sees.
// F10 would file another one.
void drop_repeated(std::vector<InputEvent>& typed, u16 last)
{
    if (last < KEY_F1) return;
    typed.erase(typed.begin(), std::find_if(typed.begin(), typed.end(), [last](auto& e) { return e.code != last; }));
}

// He has clicked on it since, or wants it closed.
bool is_still_meant(PWS* opener)
{
    if (opener->G_2control & GC2_CLOSE_ASKED) return true;
    const LockWord lock(opener->key_lock);
    return std::find(opener->kchar_buf, opener->kchar_buf + opener->kput_ptr, MOUSE_PRESS) !=
           opener->kchar_buf + opener->kput_ptr;
}

void type_into(PWS* pws, const std::vector<InputEvent>& typed)
{
    for (const InputEvent& event : typed) pws ? key_pressed(pws, event.code, event.bits) : menu_key_pressed(event.code);
}

bool is_kept(PWS* pws, const InputEvent& event)
{
    if (pws && pws->G_8control & GC8_QUESTION_WAITS) return false;  // it came up after the other screen was asked for
    for (Opening& opening : openings) {
        if (opening.in_front != pws) continue;
        opening.typed.push_back(event);
        return true;
    }
    return false;
}

template <class Test>
bool take_opening(Opening& taken, Test&& is_meant)
{
    LockWord lock(openings_lock);
    const auto found = std::find_if(openings.begin(), openings.end(), is_meant);
    if (found == openings.end()) return false;
    taken = std::move(*found);
    openings.erase(found);
    return true;
}

bool take_opening_of(PWS* screen, Opening& taken)
{
    PWS* opener = screen ? screen->parentPWS.load() : nullptr;
    if (opener && !opener->app_handle) opener = nullptr;
    return take_opening(taken, [&](const Opening& o) { return o.opener == opener || (screen && o.opener == screen); });
}

}  // namespace

void key_typed(PWS* pws, u16 code, u16 bits)
{
    const InputEvent event{code, bits};
    if (is_between || (!pws && !menu_takes_keys())) return typed_between.push_back(event);
    {
        LockWord lock(openings_lock);
        if (is_kept(pws, event)) return;
        if (pws) return key_pressed(pws, code, bits);
    }
    menu_key_pressed(code);
}

void screen_opened(PWS* pws)
{
    if (!is_between) type_into(pws, std::exchange(typed_between, {}));
    Opening done{};
    if (!take_opening_of(pws, done)) return;
    drop_repeated(done.typed, done.opening_key);
    type_into(pws, done.typed);
}

void no_screen_opened(PWS* ended)
{
    if (Opening done{}; take_opening_of(ended, done)) type_into(done.in_front, done.typed);
}

void give_up_late_screens()
{
    const u32 now = timeGetTime();
    for (Opening late{}; take_opening(late, [now](const Opening& o) { return now - o.since > patience; });)
        type_into(late.in_front, late.typed);
}

// Its window is gone, and the platform tells in a moment which one is in front now.
void screen_closed(PWS* pws)
{
    if (!(pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED))) {
        std::vector<InputEvent> typed = take_typed_ahead(pws);
        drop_repeated(typed, pws->kchar);
        typed_between.insert(typed_between.end(), typed.begin(), typed.end());
    }
    is_between = true;
    post_message(gbl->frame_handle, pws, WM_COMMAND, HOST_NEXT_IN_FRONT, 0);
}

static void hand_on(PWS* now)
{
    for (const InputEvent& event : std::exchange(typed_between, {})) key_typed(now, event.code, event.bits);
}

void menu_filled()
{
    if (!is_between) hand_on(screen_in_front());
}

void next_in_front(PWS* closed)
{
    if (gbl->cur_displayPWS == closed) gbl->cur_displayPWS = nullptr;  // it was the last one
    PWS* const now = screen_in_front();
    {
        LockWord lock(openings_lock);
        for (Opening& opening : openings)  // it has opened another one and left
            if (opening.in_front == closed) opening.in_front = now;
    }
    is_between = false;
    hand_on(now);
}

void forget_openings(PWS* pws)
{
    LockWord lock(openings_lock);
    std::erase_if(openings, [pws](const Opening& o) { return o.opener == pws || o.in_front == pws; });
}

}  // namespace host

using namespace host;

void krt_type_ahead(PWS* opener)
{
    if (opener && is_still_meant(opener)) return;
    PWS* const in_front = opener ? opener : screen_in_front();
    LockWord lock(openings_lock);
    for (Opening& opening : openings)
        if (opening.opener == opener) return void(opening.since = timeGetTime());
    openings.push_back({opener, in_front, opener ? opener->kchar : u16(0), timeGetTime(),
                        opener ? take_typed_ahead(opener) : std::vector<InputEvent>()});
}

void krt_no_screen_comes(PWS* ended) { post_message(gbl->frame_handle, ended, WM_COMMAND, HOST_NOT_OPENED, 0); }
