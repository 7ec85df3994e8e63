// A report on the screen, read by somebody who turns its pages.
#include "rec/screen.h"
#include "report_fixture.h"
#include "waiting_events.h"

namespace f = rec::screen;

namespace
{

// The report runs on the test's own thread while a second thread plays the reader: it puts keys
// into the workspace and polls the report's state until the viewer has followed. The form is built
// by hand in SetUp and drawn into a bitmap, so no window is needed.
class Viewing : public report_test::Running
{
protected:
    void SetUp() override
    {
        Running::SetUp();
        const HDC window = CreateCompatibleDC(0);
        // A new memory DC holds a bitmap of one pixel, and nothing drawn could be read back until
        // a larger one is selected.
        SelectObject(window, CreateCompatibleBitmap(window, 1000, 640));
        SetBkMode(window, TRANSPARENT);
        const RECT all{0, 0, 1000, 640};
        FillRect(window, &all, GetStockObject(WHITE_BRUSH));
        pws->screenDC = pws->hDC = window;
        pws->screenMMD = rctmp();
        pws->screenRCD = rctmp();
        pws->screen_painted = 1;
        pws->G_sc_page = 1;
        pws->G_want_mouse_msg = 1;
        // The event resets itself and starts unset. A key pressed before the viewer waits is not
        // lost, because the event stays set until one wait takes it.
        pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
        constexpr u64 bar = PA_CONTROL | PAH_SCROLL_BAR;
        put(1, "!", {0, 0, 900, 20}, PA_DISPLAY);
        put(2, "!S", {10, 600, 300, 20}, PA_DISPLAY);
        put(3, "@S", {10, 30, 900, 4}, PA_DISPLAY);
        put(4, "@R", {10, 30, 900, 560}, PA_DISPLAY);
        put(5, "", {10, 595, 900, 14}, bar | PA_INSERT);
        put(6, "", {920, 30, 14, 560}, bar);
        nullscreenarrays(pws->screenMMD);
        gbl->G_colors[22] = 0x80FFFF;
        r->to_screen = 1;
    }
    void TearDown() override
    {
        // The pointers are emptied as their buffers go, before the base class takes down the
        // workspace that held them.
        fremod(std::exchange(pws->screenMMD, nullptr));
        fremod(std::exchange(pws->screenRCD, nullptr));
        Running::TearDown();
    }
    void put(u16 prompt, const char* label, std::array<int, 4> box, u64 action)
    {
        const auto set = [&](i32 field, const std::string& text) {
            fdput(pws->screenMMD, field, prompt, text.c_str());
        };
        set(f::label, label);
        set(f::picture, "~");
        set(f::value_x, std::to_string(box[0]));
        set(f::value_y, std::to_string(box[1]));
        set(f::value_w, std::to_string(box[2]));
        set(f::value_d, std::to_string(box[3]));
        set(f::action, std::to_string(i64(action)));
        set(f::lines_shown, "1");
    }
    // The key is queued before the event is set, and the lock is given up in between, so the
    // thread that wakes finds the key and need not wait for the lock.
    void press(u16 key)
    {
        {
            LockWord lock(pws->key_lock);
            add_event(pws, key);
        }
        SetEvent(pws->event_handle[0]);
    }
    // Polls for about three seconds at least, then gives false, so a viewer that hangs fails an
    // expectation instead of stopping the reader here.
    template <class Test>
    bool comes(Test test)
    {
        for (int i = 0; i < 3000; ++i) {
            if (test()) return true;
            Sleep(1);
        }
        return false;
    }
    // Rows count from 1, so row(view_rows) is the bottom one. Field 4 of the record belongs to
    // prompt 4, the "@R" box.
    std::string row(u16 n) const
    {
        uchar text[300];
        return std::string(ctext(cpn(fdget(pws->screenRCD, 4, n), text, 299)).line());
    }
};

}  // namespace

TEST_F(Viewing, PagesAreTurnedSearchedAndLeft)
{
    std::thread person([&] {
        PutPWS(pws);
        // Until the spool is complete the end of the report still moves, and KEY_END would have no
        // fixed place to go.
        EXPECT_TRUE(comes([&] { return r->view_open && r->spool_complete; }));
        const u32 rows = r->view_rows;
        EXPECT_GT(rows, 20u);
        press(KEY_PGDN);
        // view_top counts from 0, so one page down from the top lands exactly on the number of
        // visible rows.
        EXPECT_TRUE(comes([&] { return r->view_top == rows; })) << r->view_top;
        press(KEY_END);
        EXPECT_TRUE(comes([&] { return r->view_top > rows; }));
        EXPECT_TRUE(comes([&] { return row(u16(rows)).find("Customer 300") != std::string::npos; })) << row(u16(rows));
        press(KEY_HOME);
        EXPECT_TRUE(comes([&] { return !r->view_top; }));
        // The text has to stand in search_key before the key that starts the search.
        cpn("customer 200", reinterpret_cast<uchar*>(r->search_key), 50);
        press(KEY_PRINT_NOW);
        EXPECT_TRUE(comes([&] { return r->hit_line != 0; }));
        EXPECT_EQ(r->hit_line, 3 * 66 + 20u);
        EXPECT_TRUE(comes([&] { return row(u16(r->hit_row)).find("Customer 200") != std::string::npos; }))
            << row(u16(r->hit_row));
        // Expectations do not end the thread, so this key is sent even after a failure and the
        // report can be left.
        press(KEY_ESC);
    });
    for (int line = 1; line <= 300; ++line) {
        print(("Customer " + std::to_string(line)).c_str(), 2);
        print("9,999,999.99", 40);
        end_line();
    }
    rm_rprint(1, 3);
    person.join();
    EXPECT_FALSE(r->ptr_thread_on);
    EXPECT_EQ(r->ptr_abort, 3);
}

// The thread that prints shows in the same record how far it is.
TEST_F(Viewing, WhatAReportHasReadFromItsScreenStaysAsItWas)
{
    fdput(nullptr, 9, 1, "12/22/2026");
    r->ptr_thread_on = 1;
    const uchar* const date = fdget(nullptr, 9, 1);
    fdput(nullptr, 5, 1, "Page 9 Spooling");
    // The new text is one character longer than the old, 16 against 15, so the field cannot simply
    // be overwritten in place while the date is being read.
    fdput(nullptr, 5, 1, "Page 10 Spooling");
    EXPECT_EQ(std::string(ctext(date).line()), "12/22/2026");
    r->ptr_thread_on = 0;
    EXPECT_EQ(std::string(ctext(fdget(nullptr, 9, 1)).line()), "12/22/2026");
    EXPECT_EQ(std::string(ctext(fdget(nullptr, 5, 1)).line()), "Page 10 Spooling");
}

// Letters are larger there than the columns, and large amounts lay over each other.
TEST_F(Viewing, LettersAreNarrowedUntilColumnsHoldThem)
{
    r->cpi = 10;
    pws->G_horz_pix_cvt = 96 * 78 / 10;
    pcoord box{};
    box.font_size = 12;
    box.font_no = add_font("ARIAL");
    Report report(pws);
    const auto pitch = [&](const char* line, u32 before) { return narrow_letters_shown(report, box, {line}, before); };
    EXPECT_EQ(pitch("{{x0}}{{l11}}HAMMER{{r52}}123.75{{r61}}12.50{{z}}", 0), 10u);
    // The last amount has 11 characters and ends at column 61, so at 10 to the inch it reaches
    // back to the amount ending at column 52. The 5 characters of 12.50 did not.
    const u32 narrowed = pitch("{{x0}}{{l11}}HAMMER{{r52}}123.75{{r61}}12,345.6789{{z}}", 0);
    EXPECT_GT(narrowed, 12u);
    EXPECT_LT(narrowed, 20u);
    EXPECT_EQ(pitch("{{x0}}HAMMER{{z}}", narrowed), narrowed);  // the next lines look alike
    // a link as wide as its column covers nobody
    EXPECT_EQ(pitch("{{x0}}{{dd=INVENTORY,5400}}{CYMBIDIUM      }{{x14}}Cymbidium{{z}}", 0), 10u);
}
