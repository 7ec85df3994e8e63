// Keys between two screens: who gets what was typed while one opened the other.
#include "kavren.h"
#include "keyentry.h"
#include "waiting_events.h"
#include <gtest/gtest.h>

namespace
{

using Keys = std::vector<u16>;
constexpr u16 file = KEY_F10, other = KEY_F4;

PWS* screen_below(PWS* parent)
{
    PWS* pws = CreatePWS(parent);
    pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
    pws->app_handle = 1;
    return pws;
}

Keys left_to(PWS* pws)
{
    Keys keys;
    for (const InputEvent& event : take_typed_ahead(pws)) keys.push_back(event.code);
    return keys;
}

struct Case {
    const char* what;
    Keys waiting;  // when the program opens the other screen, because of F10
    u32 question;
    Keys typed;  // until that one has its window
    Keys to_opener, to_opened;
};

TEST(TypedAhead, GoesToTheScreenThatItIsMeantFor)
{
    if (!gbl->heap_handle) gbl->heap_handle = HeapCreate(0, 0, 0);
    gbl->threadID[0] = 0xFFFFFFFF;
    const Case cases[] = {
        {"in its order", {'1', '2'}, 0, {'3', KEY_ENTER}, {}, {'1', '2', '3', KEY_ENTER}},
        {"the same key again meant the old one", {file}, 0, {file, 'a', file}, {}, {'a', file}},
        {"another command doesn't", {other}, 0, {file}, {}, {other, file}},
        {"a click says that the old one is meant", {'1', MOUSE_PRESS, '2'}, 0, {'3'}, {'1', '2', '3'}, {}},
        {"a question of the old one is answered", {}, GC8_QUESTION_WAITS, {'y'}, {'y'}, {}},
        {"closing it, too", {KEY_QUIT}, 0, {}, {KEY_QUIT}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        PWS* const opener = screen_below(nullptr);
        opener->kchar = file;
        if (c.to_opener == Keys{KEY_QUIT}) opener->G_2control |= GC2_CLOSE_ASKED;
        for (const u16 key : c.waiting) add_event(opener, key);
        krt_type_ahead(opener);
        opener->G_8control |= c.question;
        for (const u16 key : c.typed) host::key_typed(opener, key, 0);
        PWS* const opened = screen_below(opener);
        host::screen_opened(opened);
        EXPECT_EQ(left_to(opener), c.to_opener);
        EXPECT_EQ(left_to(opened), c.to_opened);
        host::forget_openings(opener);
    }
}

TEST(TypedAhead, WaitsForTheSignInBeforeThereIsAMenu)
{
    host::key_typed(nullptr, 'a', 0);
    PWS* const sign_in = screen_below(nullptr);
    host::screen_opened(sign_in);
    host::key_typed(sign_in, KEY_ENTER, 0);
    EXPECT_EQ(left_to(sign_in), (Keys{'a', KEY_ENTER}));
}

TEST(TypedAhead, ComesBackWhenNoScreenOpens)
{
    PWS* const opener = screen_below(nullptr);
    add_event(opener, 'a');
    krt_type_ahead(opener);
    host::key_typed(opener, 'b', 0);
    EXPECT_EQ(left_to(opener), Keys());
    host::no_screen_opened(screen_below(opener));
    host::key_typed(opener, 'c', 0);
    EXPECT_EQ(left_to(opener), (Keys{'a', 'b', 'c'}));
}

}  // namespace
