// Questions answered by keys and clicks, on a workspace with a window's pixels but no host.
#include "error.h"
#include "rec/screen.h"
#include "unseen.h"
#include "waiting_events.h"
#include <gtest/gtest.h>

namespace
{

struct Press {
    u16 key;
    i16 x = 0, y = 0;
};

// The code that asks blocks its caller until somebody answers, so the tests let a second thread
// play the person while their own thread stands in the question. SetUp makes a workspace and keeps
// a picture of its screen; TearDown takes the picture again, so each test also proves that its
// boxes were removed without a trace.
class Asked : public testing::Test
{
protected:
    void SetUp() override
    {
        // The heap handle doubles as the mark that the process-wide settings are made. They are
        // made by the first test and shared by the later ones, while the workspace below is new
        // for each test.
        if (!gbl->heap_handle) {
            gbl->heap_handle = HeapCreate(0, 0, 0);
            gbl->threadID[0] = 0xFFFFFFFF;
            gbl->G_colors[4] = 0xFFFFFF;
            cpn("ARIAL", gbl->G_system_font, 31);
            cpn("ARIAL", gbl->G_system_mask_font, 31);
            gbl->G_font_size = gbl->G_mask_font_size = gbl->G_standard_row = 16;
            gbl->G_standard_col = 8;
            gbl->auxDC = context();
        }
        pws = CreatePWS(nullptr);
        // Both handles are one and the same context, so whatever is drawn through either of them
        // is seen by picture(). The memory context is a separate one with its own bitmap.
        pws->screenDC = pws->hDC = context();
        pws->memDC = context();
        pws->x_adj = pws->y_adj = 100;
        pws->screenMMD = rctmp();
        // An auto-reset event that starts unsignalled: one SetEvent lets one wait through, which
        // is what press() relies on when it hands over its keys singly.
        pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
        pws->app_handle = window();
        // Must come after the contexts are made, since their stripes are the picture that TearDown
        // expects to find again.
        before = picture();
    }
    void TearDown() override
    {
        EXPECT_FALSE(pws->G_hlpmsgMMD);
        EXPECT_EQ(picture(), before) << "what lay under the box must be back";
        // Each button slot has to be empty again, not just the first ones; a slot left filled
        // would belong to a box that is gone.
        EXPECT_EQ(std::count(pws->buttons, std::end(pws->buttons), nullptr), std::ssize(pws->buttons));
    }

    static HDC context()
    {
        const HDC dc = CreateCompatibleDC(0);
        SelectObject(dc, CreateCompatibleBitmap(dc, 700, 400));
        // Five columns white, five left as they were. On a plain ground a piece put back a few
        // pixels aside would look right; on stripes it shows.
        for (i32 x = 0; x < 700; x += 10) {
            const RECT stripe{x, 0, x + 5, 400};
            FillRect(dc, &stripe, GetStockObject(WHITE_BRUSH));
        }
        return dc;
    }
    static HWND window()
    {
        // A static local, so the platform layer is started and the window created at the first
        // call only; later tests get the same window.
        static const HWND one = [] {
            char name[] = "test", *arguments[] = {name, nullptr};
            pf_start(1, arguments);
            const pf_window shape{0, {0, 0, 700, 400}, 0, "", [](HWND, u32, u64, i64) -> i64 { return 0; }};
            return pf_window_create(&shape);
        }();
        return one;
    }
    std::vector<u32> picture() const
    {
        std::vector<u32> pixels;
        // A third of the rows and columns is enough: 134 by 234 samples. Steps of 3 against
        // stripes that repeat after 10 columns hit each of the ten columns in turn, so both
        // colours and their edges are compared.
        for (i32 y = 0; y < 400; y += 3)
            for (i32 x = 0; x < 700; x += 3) pixels.push_back(GetPixel(pws->screenDC, x, y));
        return pixels;
    }

    // Keys are taken one by one, since each click needs its own place of the pointer.
    template <class Ask>
    auto press(std::vector<Press> keys, Ask&& question)
    {
        // Written by the thread that asks and read by the person's thread, hence atomic.
        std::atomic<bool> done = false;
        std::thread person([&] {
            for (const Press& press : keys) {
                // The next key goes in only when the box is up, kput_ptr is back at 0 and somebody
                // waits on the event. A key put in earlier would count as typed before the
                // question, which other tests show to be treated differently.
                const auto waits = [this] { return !pws->kput_ptr && pf_test_waits(pws->event_handle[0]); };
                while (!done && !(pws->G_hlpmsgMMD && waits())) Sleep(1);
                // Held until the end of this round, so that the entry and its signal come as one
                // step for whoever takes the same lock.
                LockWord lock(pws->key_lock);
                add_event(pws, {u16(press.key), 0, i16(press.x), i16(press.y)});
                SetEvent(pws->event_handle[0]);
            }
            // After the last key the question has about three seconds to return. Then the stop
            // flag is raised to get the caller out, and the check after the join reports it, so a
            // question that ignores its keys fails rather than hangs.
            for (int i = 0; i < 3000 && !done; ++i) Sleep(1);
            if (!done) pws->G_2control |= GC2_STOP;
        });
        const auto answer = question();
        // Set before the join, or the person would sit out the whole three seconds after each
        // answer.
        done = true;
        person.join();
        EXPECT_FALSE(pws->G_2control & GC2_STOP) << "the question was not answered";
        // Taken back even after a failure, since several tests call press() repeatedly on one
        // workspace and the next question would find the flag raised.
        pws->G_2control &= ~GC2_STOP;
        return answer;
    }

    void put_away()  // as a key does
    {
        // Has to be set before unhelp(): it marks the text as put away by a person. The test with
        // the closing screen calls unhelp() without it, and there the text comes back.
        pws->G_12control |= GC12_PRESSED;
        unhelp();
    }

    PWS* pws = nullptr;
    std::vector<u32> before;
};

}  // namespace

TEST_F(Asked, KeysAnswerYesOrNo)
{
    // Enter takes the preset, which is No for noyes and Yes for yesno; Esc means No in both. 'x'
    // is passed over, and an arrow or Tab moves to the other button: Right then Enter turns both
    // presets round, Tab then Left ends where it began.
    const struct {
        std::vector<Press> keys;
        bool no_yes, yes_no;  // answers of both kinds
    } cases[] = {
        {{{KEY_ENTER}}, false, true},
        {{{KEY_ESC}}, false, false},
        {{{'y'}}, true, true},
        {{{'N'}}, false, false},
        {{{'x'}, {KEY_RIGHT}, {KEY_ENTER}}, true, false},
        {{{KEY_TAB}, {KEY_LEFT}, {KEY_ENTER}}, false, true},
    };
    // Arbitrary marks that differ from each other; twelve boxes later both must still be there.
    pws->l_edit = 7;
    pws->G_prompt = 3;
    for (const auto& c : cases) {
        EXPECT_EQ(press(c.keys, [] { return noyes(MSGF_BOX, "Delete this record"); }), c.no_yes) << c.keys[0].key;
        EXPECT_EQ(press(c.keys, [] { return yesno(MSGF_BOX, "File it now"); }), c.yes_no) << c.keys[0].key;
    }
    EXPECT_EQ(pws->l_edit, 7) << "the field that was being edited goes on where it was";
    EXPECT_EQ(pws->G_prompt, 3);
}

// Whoever begins to type while a screen opens has not read what it tells first.
TEST_F(Asked, WhatWasTypedBeforeABoxThatNobodyAskedForIsNotItsAnswer)
{
    const std::vector<u16> typed{KEY_ENTER, '7'}, rest{'7'};
    const auto tell = [] { return message(0, "A payment stands in no invoice."); };
    for (const u16 exit : {EXIT_START, EXIT_IDLE, EXIT_KEY}) {
        pws->aux_inp.exit_code = exit;
        for (const u16 key : typed) queue_event(pws, key);
        // With EXIT_KEY the Enter already queued answers at once and only the '7' is left, so no
        // person is needed. In the other two cases the box passes over both keys, needs an Enter
        // of its own and leaves both for the screen.
        exit == EXIT_KEY ? tell() : press({{KEY_ENTER}}, tell);
        std::vector<u16> left;
        for (const InputEvent& event : take_typed_ahead(pws)) left.push_back(event.code);
        EXPECT_EQ(left, exit == EXIT_KEY ? rest : typed) << exit;
    }
}

// Its buttons cover fields that somebody may just have clicked.
TEST_F(Asked, AClickThatWasMadeBeforeTheQuestionIsNoAnswer)
{
    RECT area{};
    GetClientRect(pws->app_handle, &area);
    // Ten places across and four down, from the middle of the window to 45 pixels below it, each
    // with press and release: 80 events. A hit on Yes would turn the answer to true, so false
    // shows that none counted.
    for (i32 y = 0; y < 60; y += 15)
        for (i32 x = -120; x < 120; x += 25)
            for (const u16 event : {MOUSE_PRESS, MOUSE_RELEASE})
                add_event(pws, {event, 0, i16(area.right / 2 + x), i16(area.bottom / 2 + y)});
    EXPECT_FALSE(press({{'n'}}, [] { return noyes(MSGF_BOX, "File it anyway"); }));
}

// Who files an invoice types the next customer's name at once, and "young" begins like "yes".
TEST_F(Asked, WhatWasTypedBeforeTheQuestionIsNoAnswer)
{
    // After either filing key the whole word is dropped and 'n' has to be pressed. After the other
    // keys the 'y' is the answer, and "oung" stays queued for the screen.
    const struct {
        u16 called_up_by;
        const char *typed, *left;
        bool answer;
    } cases[] = {{KEY_FILE, "young", "", false},
                 {KEY_ENTER, "young", "oung", true},
                 {KEY_FILE_COPY, "young", "", false},
                 {KEY_CLEAR, "young", "oung", true}};
    for (const auto& c : cases) {
        pws->G_lastkey = c.called_up_by;
        for (const char* key = c.typed; *key; ++key) add_event(pws, u16(*key));
        const auto asks = [] { return noyes(MSGF_BOX, "File it anyway") != 0; };
        // Where yes is expected the answer is already in the queue, so the question is asked
        // without a person.
        EXPECT_EQ(c.answer ? asks() : press({{'n'}}, asks), c.answer) << c.typed;
        std::string left;
        for (const InputEvent& event : take_typed_ahead(pws)) left += char(event.code);
        EXPECT_EQ(left, c.left);
    }
}

// At a desktop his fingers go on for a moment after it has come up, also when nobody has called it up.
TEST_F(Asked, WhatIsTypedBeforeAnybodyCouldReadIsNoAnswer)
{
    // Switches to the behaviour at a desktop, where time counts. It is set back at the end because
    // the environment outlives this test.
    setenv("KAV_HEADLESS", "0", 1);
    for (const u16 called_up_by : {u16(KEY_FILE), u16(0)}) {
        pws->G_lastkey = called_up_by;
        pws->aux_inp.exit_code = called_up_by ? EXIT_KEY : EXIT_START;
        std::thread person([this] {
            while (!pws->G_hlpmsgMMD || !pf_test_waits(pws->event_handle[0])) Sleep(1);
            // The letters come 150 ms apart, and the 'n' follows the last of them after 150 + 550
            // = 700 ms. Had the first 'y' counted, the answer would be yes; had the letters been
            // kept, the queue would not be empty.
            for (const char key : {'y', 'o', 'u', 'n', 'g'}) {
                queue_event(pws, u16(key));
                Sleep(150);
            }
            Sleep(550);
            queue_event(pws, 'n');
        });
        EXPECT_FALSE(noyes(MSGF_BOX, "File it anyway"));
        person.join();
        EXPECT_TRUE(take_typed_ahead(pws).empty());
    }
    setenv("KAV_HEADLESS", "1", 1);
}

// What somebody is asked about stands on the screen; only fields without a value may be covered.
TEST_F(Asked, QuestionsKeepOffWhatIsWritten)
{
    prompt_c written{}, empty{};
    // A box of 120 by 40 at the wished place, 280,170, would reach to 400,210 and so cover part of
    // this label. The other prompt fills the whole screen, so any place at all is free only if its
    // empty value does not count.
    written.label_box = {.x = 300, .y = 160, .w = 100, .d = 40};
    empty.value_box = {.x = 0, .y = 0, .w = 700, .d = 400};
    pws->pmtrec[2] = &written;
    pws->pmtrec[3] = &empty;
    pws->maxprompt = 3;
    const POINT near{280, 170};
    const auto is_clear = [&](POINT at) { return at.x + 120 <= 300 || at.x >= 400 || at.y + 40 <= 160 || at.y >= 200; };
    const POINT unwritten = free_place(pws, 120, 40, near, true);
    // The caption makes the difference: before it the label has no text and may be covered, after
    // it the same request must give a place beside it.
    fdput(pws->screenMMD, rec::screen::caption, 2, "Total");
    const POINT aside = free_place(pws, 120, 40, near, true);
    EXPECT_FALSE(is_clear(unwritten)) << unwritten.x << ' ' << unwritten.y;
    EXPECT_TRUE(is_clear(aside)) << aside.x << ' ' << aside.y;
    // Both prompts are locals of this test, so the workspace must let go of them before they end.
    pws->pmtrec[2] = pws->pmtrec[3] = nullptr;
    pws->maxprompt = 0;
}

TEST_F(Asked, QuietCallersGetThePreset)
{
    const WithBits quiet(pws->G_control, GC_QUIET);
    // Nobody is there to press a key, so a box that did open would block here. The presets come
    // back instead: No, Yes, 1 and 0.
    EXPECT_FALSE(noyes(MSGF_BOX, "Delete this record"));
    EXPECT_TRUE(yesno(MSGF_BOX, "File it now"));
    EXPECT_EQ(message(0, "not shown"), 1);
    EXPECT_FALSE(errmsg(MSGF_BOX, "not shown"));
}

TEST_F(Asked, SeriousTroubleBehindAQuietCallerIsSeenAfterwards)
{
    gbl->frame_handle = window();
    gbl->cur_displayPWS = pws;
    {
        // The inner block ends the quiet state before the wait below, as the text may appear only
        // once the caller is no longer quiet.
        const WithBits quiet(pws->G_control, GC_QUIET);
        EXPECT_EQ(message(MSGF_SERIOUS, "The file is damaged."), 1);
    }
    for (int i = 0; i < 3000 && !(pws->G_control & GC_BOX_SHOWN); ++i) Sleep(1);
    EXPECT_TRUE(pws->G_control & GC_BOX_SHOWN);
    put_away();
    gbl->cur_displayPWS = nullptr;
}

// The key that puts the news away would answer a question that nobody sees any more.
TEST_F(Asked, TroubleElsewhereWaitsForTheAnswer)
{
    gbl->frame_handle = window();
    gbl->cur_displayPWS = pws;
    const i32 users = pws->in_use;
    std::thread person([&] {
        const auto box = [this] {
            const DrawingLock drawing(pws);  // while its buttons are painted it looks as if there were none
            return pws->G_hlpmsgMMD;
        };
        while (!(pws->G_control & GC_BOX_SHOWN)) Sleep(1);
        const MMD* const asked = box();
        for (const char* news : {"The first trouble.", "That is over.", "The second trouble."}) tell_later(news);
        krt_tell_no_more("That is over.");
        // The count of users shows from outside that the news has reached this screen and is held
        // up there. Without it the check that the box is unchanged could pass simply because the
        // news had not arrived yet.
        const i32 both = users + 2;  // the question that waits, and the news that has come to its screen
        for (int i = 0; i < 10'000 && pws->in_use < both; ++i) Sleep(1);
        EXPECT_GE(pws->in_use, both);
        Sleep(10);  // it looks whether anybody is asked there
        EXPECT_EQ(box(), asked);
        while (!pf_test_waits(pws->event_handle[0])) Sleep(1);
        LockWord lock(pws->key_lock);
        add_event(pws, 'Y');
        SetEvent(pws->event_handle[0]);
    });
    EXPECT_TRUE(noyes(MSGF_BOX, "Delete this record") & 0xFF);
    person.join();
    // Three were told and one was withdrawn, so exactly two come up, one after the other, and
    // after the second nothing may follow.
    for (int news = 0; news < 2; ++news) {
        for (int i = 0; i < 3000 && !(pws->G_control & GC_BOX_SHOWN); ++i) Sleep(1);
        EXPECT_TRUE(pws->G_control & GC_BOX_SHOWN);
        Sleep(100);
        put_away();
    }
    Sleep(100);
    EXPECT_FALSE(pws->G_control & GC_BOX_SHOWN);
    gbl->cur_displayPWS = nullptr;
}

// A screen that closes takes the text along before anybody could read it, and its window is in front for a moment more.
TEST_F(Asked, TroubleOnAScreenThatClosesIsSeenOnTheNextOne)
{
    gbl->frame_handle = window();
    gbl->cur_displayPWS = pws;
    const auto is_shown = [this](u32 ms) {
        // Returns as soon as a box is up, so a long limit costs nothing when one is expected;
        // where none may come, the full time is waited.
        for (; ms && !pws->G_hlpmsgMMD; --ms) Sleep(1);
        return pws->G_hlpmsgMMD != nullptr;
    };
    tell_later("The order is not filed.");
    EXPECT_TRUE(is_shown(3000));
    const HWND window = pws->app_handle;
    // The box goes while the screen is being torn down and no key was pressed, so its text still
    // counts as unread.
    pws->G_9control |= GC9_TEARDOWN;
    unhelp();
    pws->app_handle = 0;
    pws->in_wait = 1;  // the next one, whose window is yet to come
    EXPECT_FALSE(is_shown(100));
    pws->G_9control &= ~GC9_TEARDOWN;
    pws->app_handle = window;
    EXPECT_TRUE(is_shown(3000));
    // This time it is put away as by a key, and so it must not come a third time.
    put_away();
    EXPECT_FALSE(is_shown(100));
    gbl->cur_displayPWS = nullptr;
}

TEST_F(Asked, ObjectionsAreAcceptedOrChanged)
{
    gbl->G_rckav = 0;
    // Enter accepts the objection, giving 1 and leaving the refusal bit clear; Esc gives 0 and
    // sets it.
    EXPECT_EQ(press({{KEY_ENTER}}, [] { return message(MSGF_OBJECTION, "Not a kit"); }), 1);
    EXPECT_FALSE(gbl->G_rckav & RES_REFUSED);
    EXPECT_EQ(press({{KEY_ESC}}, [] { return message(MSGF_OBJECTION, "Not a kit"); }), 0);
    EXPECT_TRUE(gbl->G_rckav & RES_REFUSED);
}

TEST_F(Asked, TypedAnswersFitTheirRoom)
{
    uchar reply[8];
    const auto ask_for = [&reply](u32 size, const char* allowed) {
        // The size and the allowed characters are copied, because ask_for() has returned by the
        // time press() runs the question; the reply buffer lives in the test and may be referred
        // to.
        return [&reply, size, allowed] {
            query(MSGF_TYPED, "Cost: ~   ", 0, 0, reply, size, allowed);
            return std::string(reinterpret_cast<char*>(reply));
        };
    };
    // Characters outside the allowed set are dropped, so 1a.5 becomes 1.5. With room for three the
    // 'd' is lost. With room for one the letter is made a capital and answers without Enter.
    EXPECT_EQ(press({{'1'}, {'a'}, {'.'}, {'5'}, {KEY_ENTER}}, ask_for(7, "0123456789.")), "1.5");
    EXPECT_EQ(press({{'a'}, {'b'}, {'c'}, {'d'}, {KEY_ENTER}}, ask_for(3, "")), "abc");
    EXPECT_EQ(press({{'v'}}, ask_for(1, "VDQ")), "V");
    EXPECT_EQ(press({{'x'}, {KEY_ESC}}, ask_for(7, "")), "");
    EXPECT_EQ(pws->l_keyhit, KEY_ESC);
}
