// Windows, messages and typed input without a display.
#include <gtest/gtest.h>
#include "headless.h"
#include "settings.h"
#include "surface.h"
#include "thread.h"
#include "unseen_window.h"
#include "window.h"
#include "workspace.h"

namespace
{

// Drives the window layer with made-up mouse and key input and checks what comes of it: messages
// received, pixels composed, values returned. Windows made here have listen as their procedure,
// which appends what it gets, PFM_ACTIVE apart, to the shared told. The fixture keeps one frame
// for the process, opens windows inside it through window() and destroys them after the test.
// Mouse events wait in the queue, so a test dispatches them before it looks at told; drain()
// dispatches and then forgets.
struct Told {
    HWND window;
    u32 message;
    u64 what;
    i64 value;
    bool operator==(const Told&) const = default;
};
std::vector<Told> told;

i64 listen(HWND window, u32 message, u64 what, i64 value)
{
    // Without PFM_ACTIVE the exact counts in the tests, such as two for a click, hold whether or
    // not activation is told as well.
    if (message != PFM_ACTIVE) told.push_back({window, message, what, value});
    return i64(what) + 1;
}

HWND make(HWND parent, RECT outer, u32 style, const char* title = "")
{
    const pf_window wanted{parent, outer, style, title, listen};
    return pf_window_create(&wanted);
}

// One frame for all tests, as in a process of the system.
class Windows : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        if (frame) return;
        ASSERT_EQ(pf_start(0, nullptr), 0);
        frame = make(0, {}, 0, "Frame");
    }
    void SetUp() override { drain(); }
    void TearDown() override
    {
        // A window that the test has destroyed itself is still in this list, so pf_window_destroy
        // has to accept a handle that is gone.
        for (const HWND window : made) pf_window_destroy(window);
        made.clear();
    }
    HWND window(RECT outer, u32 style = WS_ANY_FRAME, const char* title = "")
    {
        made.push_back(make(frame, outer, style, title));
        drain();
        return made.back();
    }
    static void drain()
    {
        for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
        told.clear();
    }
    static void click(i32 x, i32 y)
    {
        pf::mouse_event(MOUSE_PRESS, x, y);
        pf::mouse_event(MOUSE_RELEASE, x, y);
        for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
    }
    static COLORREF seen(i32 x, i32 y)
    {
        pf::Surface whole(pf::desk.width, pf::desk.depth);
        pf::renew_captions();
        pf::compose(whole, whole.bounds());
        const uchar* pixel = whole.row(y) + x * 4;
        // A pixel has four bytes with blue first, while a COLORREF has red in its lowest byte:
        // bytes 0, 0, 255 give 0x0000FF.
        return pixel[2] | pixel[1] << 8 | pixel[0] << 16;
    }

    static HWND frame;
    std::vector<HWND> made;
};
HWND Windows::frame = 0;

void colour(HWND window, COLORREF colour)
{
    RECT area;
    GetClientRect(window, &area);
    const HDC dc = pf_window_dc(window);
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &area, brush);
    DeleteObject(brush);
    DeleteDC(dc);
}

}  // namespace

TEST_F(Windows, TheFrontWindowHidesOthersAndTakesTheClick)
{
    const HWND back = window({100, 100, 400, 400}), front = window({200, 200, 500, 500});
    colour(back, 0x0000FF);
    colour(front, 0x00FF00);
    EXPECT_EQ(seen(300, 300), 0x00FF00u);
    EXPECT_EQ(seen(150, 300), 0x0000FFu);
    click(300, 300);
    ASSERT_EQ(told.size(), 2u);
    // The client area begins one column and 30 rows inside the outer corner, at 201, 230, so the
    // press arrives as 99, 70.
    EXPECT_EQ(told[0], (Told{front, PFM_MOUSE, MOUSE_PRESS, pf::pack(300 - 201, 300 - 230)}));

    told.clear();
    click(150, 300);
    EXPECT_EQ(told.at(0).window, back);
    EXPECT_EQ(seen(300, 300), 0x0000FFu) << "a click brings a window forward";
}

TEST_F(Windows, AWindowKeepsTheMouseWhileAButtonIsDown)
{
    const HWND one = window({100, 100, 300, 300}, 1);
    window({400, 100, 600, 300}, 1);
    pf::mouse_event(MOUSE_PRESS, 200, 200);
    pf::mouse_event(MOUSE_DRAG, 450, 90);
    pf::mouse_event(MOUSE_RELEASE, 450, 90);
    for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
    ASSERT_EQ(told.size(), 3u);
    // With style 1 the client area begins at the outer corner, 100, 100. The drag arrives as 450 -
    // 100 = 350 and 90 - 100 = -10, so pack has to carry negative values.
    EXPECT_EQ(told[1], (Told{one, PFM_MOUSE, MOUSE_DRAG, pf::pack(350, -10)}));
    EXPECT_EQ(told[2].window, one);
}

// Each press is followed by its own release in the same window, whatever happens in between, and by no other.
TEST_F(Windows, ReleasesBelongToTheirPresses)
{
    const HWND one = window({100, 100, 300, 300}, 1);
    const auto codes = [] {
        std::vector<u64> list;
        for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
        for (const Told& each : told) list.push_back(each.what);
        told.clear();
        return list;
    };
    pf::mouse_event(MOUSE_RELEASE, 200, 200);
    EXPECT_EQ(codes(), std::vector<u64>{});
    pf::mouse_event(MOUSE_PRESS, 200, 200);
    pf::mouse_event(MOUSE_RIGHT, 200, 200);
    // Column 450 is outside the window, which ends at 300, and two buttons are down: both releases
    // must still arrive.
    pf::mouse_event(MOUSE_RIGHT_UP, 450, 200);
    pf::mouse_event(MOUSE_RELEASE, 450, 200);
    EXPECT_EQ(codes(), (std::vector<u64>{MOUSE_PRESS, MOUSE_RIGHT, MOUSE_RIGHT_UP, MOUSE_RELEASE}));

    pf::mouse_event(MOUSE_PRESS, 200, 200);
    pf::window(one)->dialog = frame;  // a question was asked meanwhile
    pf::mouse_event(MOUSE_RELEASE, 200, 200);
    EXPECT_EQ(codes(), (std::vector<u64>{MOUSE_PRESS, MOUSE_RELEASE}));
    pf::window(one)->dialog = 0;
}

TEST_F(Windows, CaptionMovesMaximisesAndCloses)
{
    const HWND one = window({100, 100, 400, 300});
    pf::mouse_event(MOUSE_PRESS, 200, 110);
    pf::mouse_event(MOUSE_DRAG, 260, 160);
    pf::mouse_event(MOUSE_RELEASE, 260, 160);
    // The drag moved the window by 60, 50 to 160, 150, so its client area begins at 161, 180. Seen
    // from there, the desktop's corner is at -161, -180.
    POINT corner{};
    ScreenToClient(one, &corner);
    EXPECT_EQ(corner.x, -161);
    EXPECT_EQ(corner.y, -180);

    const RECT room{200, 0, 1000, 700};
    pf_window_room(frame, &room);
    drain();
    pf::mouse_event(MOUSE_DOUBLE, 260, 160);
    drain();
    RECT area;
    GetClientRect(one, &area);
    // The room is 800 by 700. One column on either side leaves 798; 30 rows above and one below
    // leave 669.
    EXPECT_EQ(area.right, 798);
    EXPECT_EQ(area.bottom, 669);

    pf::mouse_event(MOUSE_RIGHT, 980, 10);  // only the left button works there
    pf::mouse_event(MOUSE_RIGHT_UP, 980, 10);
    click(980, 10);
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].message, PFM_CLOSE);

    const RECT small{200, 0, 300, 120};  // less room while it was maximised: it returns to where it can be reached
    pf_window_room(frame, &small);
    pf::maximise(pf::window(one), false);
    corner = {};
    ScreenToClient(one, &corner);
    // The client area may begin at column 221 at the most, so the outer edge is at 220 and 80
    // columns stay within the room that ends at 300.
    EXPECT_GE(corner.x, -(300 - 80 + 1));
    EXPECT_GE(corner.y, -120);
    // Later tests share the frame, so its room is set back to an empty rectangle.
    const RECT all{};
    pf_window_room(frame, &all);
}

TEST_F(Windows, AFrameThatShrinksKeepsWholeWindowsWhole)
{
    const RECT room{200, 0, 1000, 700}, small{200, 0, 800, 600}, all{};
    pf_window_room(frame, &room);
    // The first touches the right and lower edges of the room, the second is 700 across and can't
    // fit into 600, and the third already reaches beyond the room.
    const HWND fits = window({500, 250, 1000, 700}), wide = window({300, 20, 1000, 300}),
               partly = window({700, 20, 1100, 300});
    pf_window_room(frame, &small);
    const auto left_and_top = [](HWND w) { return std::pair(pf::window(w)->outer.left, pf::window(w)->outer.top); };
    EXPECT_EQ(left_and_top(fits), std::pair(300, 150));
    EXPECT_EQ(left_and_top(wide), std::pair(200, 20));
    EXPECT_EQ(pf::window(wide)->outer.right, 800);
    EXPECT_EQ(left_and_top(partly), std::pair(700, 20));
    pf_window_room(frame, &room);
    // 200 + 700 = 900: the width comes back, but not the old place, which ended at 1000.
    EXPECT_EQ(pf::window(wide)->outer.right, 900);  // as wide as before
    pf_window_room(frame, &all);
}

TEST_F(Windows, AWindowThatGrowsShowsMoreOfItsGround)
{
    const HWND grows = window({0, 0, 100, 100}, 1);
    colour(grows, 0xF8F6F4);
    const RECT larger{0, 0, 200, 150};
    pf_window_place(grows, &larger);
    const HDC dc = pf_window_dc(grows);
    // This point lies outside the 100 by 100 that were painted, so its colour must have been
    // filled in when the window grew.
    EXPECT_EQ(GetPixel(dc, 150, 120), 0xF8F6F4u);
    DeleteDC(dc);
}

TEST_F(Windows, TheSecondHalfOfADoubleClickMeansNothingElse)
{
    const auto second_click = [] {
        told.clear();
        pf::mouse_event(MOUSE_DOUBLE, 50, 50);
        pf::mouse_event(MOUSE_RELEASE, 50, 50);
        for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
        return told.size();
    };
    // The second window covers the point 50, 50. Once it is gone, the second half would land on
    // the one behind, which must hear nothing of it.
    const HWND below = window({0, 0, 300, 300}, 1), list = window({0, 0, 200, 200}, 1);
    click(50, 50);
    pf_window_destroy(list);  // the first click has chosen
    EXPECT_EQ(second_click(), 0u);
    pf::mouse_event(MOUSE_MOVE, 90, 90);  // he goes elsewhere, and comes back
    click(50, 50);
    ASSERT_EQ(second_click(), 2u);
    EXPECT_EQ(told[0], (Told{below, PFM_MOUSE, MOUSE_DOUBLE, told[0].value}));
    // Half a second later the desktop takes it for a click of its own.
    const HWND next_list = window({0, 0, 200, 200}, 1);
    click(150, 150);
    pf_window_destroy(next_list);
    told.clear();
    // Two columns and one row from the last click still counts as its second half and is dropped;
    // 30 columns away, at 120, is a new click.
    click(152, 149);
    EXPECT_TRUE(told.empty());
    click(120, 150);
    EXPECT_FALSE(told.empty());
}

TEST_F(Windows, SentMessagesAreAnsweredAcrossThreadsAndGoneWindowsRecognised)
{
    const HWND one = window({0, 0, 50, 50}, 1);
    // The thread's function is passed as a plain pointer and can't capture anything, so the answer
    // is static. 0 means that none has come.
    static std::atomic<i64> answer;
    answer = 0;
    CloseHandle(CreateThread(
        nullptr, 0,
        [](void* to) {
            answer = SendMessageA(HWND(reinterpret_cast<std::uintptr_t>(to)), WM_COMMAND, 41, 0);
            return 0u;
        },
        reinterpret_cast<void*>(std::uintptr_t(one)), 0, nullptr));
    // The window belongs to this thread, so the message is answered while it pumps; waiting for
    // the other thread instead would hang. The rounds are limited so that a lost answer fails the
    // test.
    for (u32 round = 0; !answer && round < 1000; ++round) pf_pump(1);
    EXPECT_EQ(answer, 42);

    pf_window_destroy(one);
    EXPECT_EQ(SendMessageA(one, WM_COMMAND, 1, 0), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    EXPECT_EQ(pf_window_dc(one), 0u);
}

TEST_F(Windows, KeysGoToTheActiveWindowAndCountUntilAskedFor)
{
    window({0, 0, 100, 100});
    const HWND two = window({0, 0, 100, 100}, WS_ANY_FRAME, "Second");
    // Asking empties the count, so this first call drops presses left by earlier tests.
    GetAsyncKeyState(VK_ESCAPE);
    pf_test_command("key 27");
    EXPECT_EQ(told.at(0), (Told{two, PFM_KEY, 27, 0}));
    EXPECT_EQ(GetAsyncKeyState(VK_ESCAPE), 1);
    EXPECT_EQ(GetAsyncKeyState(VK_ESCAPE), 0);
    pf_window_destroy(two);
    drain();
    pf_test_command("text ab");
    ASSERT_EQ(told.size(), 2u);
    EXPECT_EQ(told[1].window, made[0]) << "the next window takes over";
}

TEST_F(Windows, AnUnseenWindowTakesNoKeysUntilItIsShown)
{
    const HWND typed_in = window({100, 100, 400, 400});
    const HWND unseen = window({100, 100, 400, 400}, WS_ANY_FRAME | WS_UNSEEN);
    EXPECT_EQ(pf::desk.active, typed_in);
    ShowWindow(unseen, 1);
    EXPECT_EQ(pf::desk.active, unseen);
}

TEST_F(Windows, TheCaretIsSeenButNeverInTheStore)
{
    const HWND one = window({100, 100, 300, 300}, 1);
    colour(one, 0xFFFFFF);
    CreateCaret(one, 0, 2, 16);
    SetCaretPos(10, 20);
    // The caret covers columns 10 and 11 and rows 20 to 35 of the client area, so 110, 125 on the
    // desktop lies in it, but it isn't shown yet.
    EXPECT_EQ(seen(110, 125), 0xFFFFFFu);
    pf_caret_show(one, 1);
    EXPECT_NE(seen(110, 125), 0xFFFFFFu);
    const HDC dc = pf_window_dc(one);
    EXPECT_EQ(GetPixel(dc, 10, 25), 0xFFFFFFu);
    DeleteDC(dc);
}

TEST_F(Windows, QuestionsAndPickersTakePreparedAnswers)
{
    EXPECT_EQ(MessageBoxA(0, "Go on?", "", MB_YESNO | MB_DEFAULT_NO), ID_NO);
    pf_test_command("answer yes");
    EXPECT_EQ(MessageBoxA(0, "Go on?", "", MB_YESNO | MB_DEFAULT_NO), ID_YES);
    char name[20];
    // The answer yes was used up by the question, so the picker counts as cancelled.
    EXPECT_FALSE(pf_pick_file(0, "", "", 0, name, sizeof name));
    EXPECT_EQ(GetLastError(), ERROR_CANCELLED);
    pf_test_command("answer C:\\A.PDF");
    EXPECT_TRUE(pf_pick_file(0, "", "PDF", 0, name, sizeof name));
    EXPECT_STREQ(name, "C:\\A.PDF");
}

TEST_F(Windows, TheClipboardKeepsLinesAndSigns)
{
    const auto copied = [](const char* text) {
        const HGLOBAL block = GlobalAlloc(0x42, std::strlen(text) + 1);
        std::strcpy(static_cast<char*>(GlobalLock(block)), text);
        GlobalUnlock(block);
        OpenClipboard(0);
        SetClipboardData(CF_TEXT, block);
        const HGLOBAL got = GetClipboardData(CF_TEXT);
        // This block belongs to the clipboard, so its text is copied before the clipboard is
        // closed.
        const std::string back = static_cast<const char*>(GlobalLock(got));
        CloseClipboard();
        EXPECT_FALSE(GlobalLock(block) || GlobalLock(got)) << "a station that looks at every pause would run out";
        return back;
    };
    EXPECT_EQ(copied("one\r\ntwo\tcaf\x82"), "one\r\ntwo\tcaf\x82");
    EXPECT_EQ(copied("one\rtwo\nthree"), "one\r\ntwo\r\nthree");
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_TEXT));
    OpenClipboard(0);
    EmptyClipboard();
    CloseClipboard();
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_TEXT));
}
