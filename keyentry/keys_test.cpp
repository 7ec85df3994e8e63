// Queued keys and macros.
#include "typing_fixture.h"

using typing_test::keys_of;
using typing_test::Typing;

// Exercises the key queue of a screen from both ends. Tests fill it with put_auto_data and
// put_auto_spec_key, then either empty it through taken() or let keyentry run the field and look
// at its value and exit code. Where a writer has to wait for its reader, or keys must arrive while
// keyentry is running, a second thread plays the driver or the person at the keyboard. Macro
// routines take no argument, so they find their screen through the static driven. TearDown forgets
// what a test left queued, so that the next one starts with an empty buffer and mode 0.
struct Keys : Typing {
    void SetUp() override
    {
        Typing::SetUp();
        // can_wait_for refuses a screen whose app_handle is 0. Without this no writer would ever
        // wait, and the buffer would grow instead.
        pws->app_handle = 1;
    }
    void TearDown() override
    {
        forget_macro(pws);
        pws->app_handle = 0;
    }
    std::vector<u16> taken()
    {
        std::vector<u16> keys;
        for (u16 key; take_macro_key(pws, key);) keys.push_back(key);
        return keys;
    }
};

TEST_F(Keys, MacrosGiveBackWhatWasQueued)
{
    put_auto_data(pws, "AB\xF9\xFE");
    // The codes cover each form of entry. 256 and 512 leave a rest of 0 above their base, which
    // would end the buffer, so they are written with 254: 256 becomes 254 192 196 192. 800 leaves
    // 288 above 512, too much for one byte, and goes the same way.
    const u16 special[] = {13, 249, 256, 301, 481, 512, 800, 1024 + 5, 1024 + 300, 1024 + 256, 2048 + 2, 2048 + 1000};
    for (const u16 key : special) put_auto_spec_key(pws, key);
    std::vector<u16> expected = {KEY_NEW_TEXT, 'A', 'B', 249, 254};
    expected.insert(expected.end(), std::begin(special), std::end(special));
    EXPECT_EQ(taken(), expected);
    // Taking the last key ends the macro; no call of its own is needed for that.
    EXPECT_EQ(pws->G_auto_mode, 0);
}

TEST_F(Keys, MacrosKnowWhereTheCursorWillBe)
{
    pws->G_prompt = 5;
    // The queue is empty, so prompt_to_come answers with G_prompt, which is 5 already, and nothing
    // is queued.
    put_auto_spec_key(pws, KEY_TO_PROMPT + 5);
    EXPECT_EQ(taken(), std::vector<u16>{});
    put_auto_spec_key(pws, KEY_TO_PROMPT + 7);
    put_auto_data(pws, "X");
    // Dropped, because the queue already leads to prompt 7 and typing X does not leave it. The
    // move to 5 after it is kept although G_prompt is still 5: what counts is where the queued
    // keys will have led.
    put_auto_spec_key(pws, KEY_TO_PROMPT + 7);
    put_auto_spec_key(pws, KEY_TO_PROMPT + 5);
    EXPECT_EQ(taken(), (std::vector<u16>{KEY_TO_PROMPT + 7, KEY_NEW_TEXT, 'X', KEY_TO_PROMPT + 5}));
}

TEST_F(Keys, QueuedKeysAreTakenBack)
{
    for (const u16 key : {301, 45, 301, 301, 302}) put_auto_spec_key(pws, key);
    // Removal starts at the front, so the first two 301 go and the third stays behind 45.
    remove_auto_spec_key(pws, 301, 2);
    EXPECT_EQ(taken(), (std::vector<u16>{45, 301, 302}));
}

// A long text waits for room, and the driven screen gets all of it.
TEST_F(Keys, NothingIsLostWhenTheDriverIsFaster)
{
    // Five times the size of the buffer, so the text goes in pieces of about 500 bytes, and the
    // driver has to wait between them.
    const std::string text(5000, 'x');
    std::atomic<bool> done = false;
    std::thread driver([&] {
        put_auto_data(pws, text.c_str());
        for (int i = 0; i < 600; ++i) put_auto_spec_key(pws, KEY_RIGHT);
        done = true;
    });
    size_t letters = 0, arrows = 0;
    // done is read before the queue. Once it is set nothing more is added, so an empty queue is
    // then really the end; asked the other way round, keys added in between could be missed.
    for (u16 key; !done || has_macro_keys(pws);) {
        if (!take_macro_key(pws, key)) continue;
        // KEY_NEW_TEXT also comes through here and is counted as neither.
        letters += key == 'x';
        arrows += key == KEY_RIGHT;
    }
    driver.join();
    EXPECT_EQ(letters, 5000u);
    EXPECT_EQ(arrows, 600u);
}

// A screen that types into itself, or into the one that waits for it, would wait for ever.
TEST_F(Keys, WhoCannotReadIsNotWaitedFor)
{
    const auto types = [this] {
        put_auto_data(pws, std::string(2000, 'x').c_str());
        put_auto_spec_key(pws, KEY_ENTER);
        const std::vector<u16> keys = taken();
        // 2000 letters, KEY_NEW_TEXT in front of them and KEY_ENTER behind. The keys are taken
        // only after all have been put, so a writer that waited for room would hang here.
        return keys.size() == 2002 && keys.back() == KEY_ENTER;
    };
    EXPECT_TRUE(types());
    pws->waiting_for_screen_exit = 1;
    // On another thread the screen no longer types for itself, so it is the flag alone that
    // forbids waiting. It must stay set until the thread is joined.
    std::thread([&] { EXPECT_TRUE(types()); }).join();
    pws->waiting_for_screen_exit = 0;
}

// Esc may still be down that closed another screen, and a macro may be typing into a third one.
TEST_F(Keys, AScreenHearsWhatItTypesForItself)
{
    gbl->G_control |= GBL_MACRO_WORKER;
    put_auto_spec_key(pws, KEY_481);
    EXPECT_EQ(wait_for_key(), KEY_481);
    // Typed by the screen itself, the key sets mode 4 and not 10. In mode 10 take_macro_key would
    // expect more from the worker whose flag is set, and would leave the mode on.
    EXPECT_EQ(pws->G_auto_mode, 0);
    gbl->G_control &= ~GBL_MACRO_WORKER;
}

TEST_F(Keys, AMacroTypesIntoTheLineItFinds)
{
    put_picture("~");
    field.options = PA_INSERT | PA_KEEP_CURSOR;
    put("old");
    put_auto_data(pws, "new text");
    EXPECT_EQ(value(), "old") << "the line is replaced when the text arrives";
    put_auto_spec_key(pws, KEY_ENTER);
    keyentry(&field);
    EXPECT_EQ(value(), "new text");
    EXPECT_EQ(field.exit_code, EXIT_ENTER);

    field.options |= PA_READ_ONLY;
    put_auto_data(pws, "other");
    // A read-only line swallows the text, but the move behind it is still obeyed.
    put_auto_spec_key(pws, KEY_TO_PROMPT + 3);
    keyentry(&field);
    EXPECT_EQ(value(), "new text");
    EXPECT_EQ(pws->G_prompt, 3);
    EXPECT_EQ(field.exit_code, EXIT_ENTER);
}

TEST_F(Keys, AnEmptyTextStartsAMacroOrEmptiesItsLine)
{
    put_picture("~");
    field.options = PA_INSERT | PA_KEEP_CURSOR;
    put("old");
    fdputf(nullptr, 3, 1, "other");
    // With mode 0, an empty queue and an empty text, only the mode is set. No KEY_NEW_TEXT is
    // queued, which is why the old value survives.
    put_auto_data(pws, "");
    EXPECT_EQ(pws->G_auto_mode, 10);
    put_auto_spec_key(pws, KEY_ENTER);
    keyentry(&field);
    EXPECT_EQ(value(), "old");

    // This key makes the queue non-empty, so the empty text behind it is queued as a bare
    // KEY_NEW_TEXT and clears the line.
    put_auto_spec_key(pws, KEY_RIGHT);
    put_auto_data(pws, "");
    put_auto_spec_key(pws, KEY_TO_PROMPT + 3);
    keyentry(&field);
    EXPECT_EQ(value(), "");
    EXPECT_EQ(pws->G_prompt, 3);
    EXPECT_EQ(ctext(fdget(nullptr, 3, 1)).line(), "other");
}

static PWS* driven;
static void routine()
{
    // start_macro_worker does nothing once this is null, so the routine types only once.
    driven->auto_data_routine = nullptr;
    put_auto_data(driven, "by routine");
    put_auto_spec_key(driven, KEY_TAB);
}

TEST_F(Keys, TheMacroRoutineRunsOnAThreadOfItsOwn)
{
    put_picture("~");
    driven = pws;
    pws->auto_data_routine = routine;
    field.options = PA_INSERT;
    keyentry(&field);
    EXPECT_EQ(value(), "by routine");
    EXPECT_EQ(field.exit_code, EXIT_NEXT);
    // The worker clears its flag after the routine has returned, which may be later than the end
    // of keyentry; hence up to 1000 short waits.
    for (int i = 0; i < 1000 && (gbl->G_control & GBL_MACRO_WORKER); ++i) Sleep(1);
    EXPECT_FALSE(gbl->G_control & GBL_MACRO_WORKER) << "no other macro could ever run";
}

static std::atomic<bool> has_typed;
static void stubborn_routine()
{
    put_auto_data(driven, "half");
    while (has_macro_keys(driven)) Sleep(1);
    // Called on the worker's own thread while it runs, this marks the routine as broken off; the
    // two calls below then return without queuing anything.
    forget_macro(driven);  // Esc
    put_auto_data(driven, " an entry");
    put_auto_spec_key(driven, KEY_FILE);
    has_typed = true;
}

TEST_F(Keys, EscStopsAMacroAndWhatItsRoutineStillTypes)
{
    put_picture("~");
    driven = pws;
    pws->auto_data_routine = stubborn_routine;
    field.options = PA_INSERT;
    // Tab is pressed only when the routine has tried everything and its thread is done, so nothing
    // it typed could arrive after the check.
    std::thread person([&] {
        while (!has_typed || (gbl->G_control & GBL_MACRO_WORKER)) Sleep(1);
        queue({KEY_TAB, 0});
    });
    keyentry(&field);
    person.join();
    EXPECT_EQ(value(), "half");
    EXPECT_EQ(field.exit_code, EXIT_NEXT);
    EXPECT_EQ(pws->auto_data_routine.load(), nullptr);
}

TEST_F(Keys, BreakKeysAreSeenUntilTheyAreForgotten)
{
    keyentry_static* own = block_of(pws);
    for (const int key : {int(KEY_ESC), int(KEY_QUIT), int(KEY_ESC), int('x'), int(KEY_ESC)}) queue({u16(key), 0});
    EXPECT_EQ(ctrlc(), 0);
    own->break_esc = 1;
    EXPECT_EQ(ctrlc(), 1);
    // A break stays reported until reset_ctrlc.
    EXPECT_EQ(ctrlc(), 1);
    reset_ctrlc();
    EXPECT_EQ(ctrlc(), 0);
    InputEvent next{};
    // Esc and KEY_QUIT in front of the x are gone, but the x itself is still there to be read.
    EXPECT_TRUE(take_queued_key(pws, next));
    EXPECT_EQ(next.code, 'x');

    gbl->G_stop_idle = 2;
    own->break_f9 = 1;
    EXPECT_EQ(ctrlc(), 0) << "F9 belongs to somebody else";
    own->break_esc = 1;
    EXPECT_EQ(ctrlc(), 1);
    gbl->G_stop_idle = 0;

    own->break_f3 = 3, own->break_f4 = 4;
    // Each call reports one key and clears it, F3 before F4.
    EXPECT_EQ(F2F3F4(), 3);
    EXPECT_EQ(F2F3F4(), 4);
    EXPECT_EQ(F2F3F4(), 0);

    pws->G_auto_mode = 10;
    pws->ctrlc_key = 9;
    EXPECT_EQ(ctrlc(), 0) << "a macro is not broken off";
    EXPECT_EQ(pws->ctrlc_key, 0);
    pws->G_auto_mode = 0;
    reset_ctrlc();
}

TEST_F(Keys, WaitsAndLooksAtTheQueue)
{
    remove_keystrokes();
    EXPECT_EQ(check_for_key(), 0);
    queue({KEY_F10, 0});
    EXPECT_EQ(check_for_key(), KEY_F10);
    queue({KEY_TAB, 2});
    // The second number of an event is the state of the modifier keys: Tab with 2 comes back under
    // another code.
    EXPECT_EQ(wait_for_key(), KEY_SHIFT_LEFT + 4);
    EXPECT_EQ(is_spec_key(), 1);
    queue({MOUSE_MOVE, 0});
    queue({'a', 0});
    // The mouse movement in front is passed over.
    EXPECT_EQ(wait_for_key(), 'a');

    // Home from the window menu counts twice.
    gbl->win_menu = 3;
    EXPECT_EQ(wait_for_key(), KEY_HOME);
    EXPECT_EQ(wait_for_key(), KEY_HOME);
    EXPECT_EQ(gbl->win_menu, 0);

    pws->G_2control |= GC2_STOP;
    EXPECT_EQ(wait_for_key(), KEY_QUIT) << "a screen that is to end does not wait";
    pws->G_2control &= ~GC2_STOP;
}

TEST_F(Keys, CtrlReckonsInTheField)
{
    gbl->G_sys_date = dttos("12152013");
    // Each row gives the picture, the value before, the keys, the value after and the options. An
    // operand without a point counts in the last decimals: 1250 less 2 is 1248, while 2 with a
    // point makes 12.50 into 25.00. Dates reckon in days, so 12/15/2013 plus 30 is 01/14/2014; an
    // empty date starts from G_sys_date, and a lone 5 is the fifth of its month. After = a digit
    // begins a new sum: 3 times 4 is 12, and the 9 before it is forgotten.
    const struct {
        const char *picture, *before, *keys, *after;
        u32 options = 0;
    } cases[] = {
        {"~", "", "<^1><^2><^k+><^3><^=>", "15"},
        {"~", "7", "<^k/><^2><^=>", "3.5"},
        {"~", "7", "<^k/><^0><^=>", "0"},  // no number can be divided by nothing
        {">#######.##", "1250", "<^k*><^2><^k.><^=>", "2500", PA_NUMBER | PA_DECIMALS_2},
        {"##/##/####", "12152013", "<^k+><^3><^0><^=>", "01142014", PA_DATE},
        {"##/##/####", "", "<^k+><^3><^=>", "12182013", PA_DATE},
        {"##/##/####", "5", "<^k+><^3><^=>", "12082013", PA_DATE},
        {"~", "7", "<^k+><^2><^=>", "7", PA_READ_ONLY},
        {"~", "7", "<^k+><^2><^=><^3><^k*><^4><^=>", "12"},
        {"~", "Jane Miller", "<^=><^k-><^=>", "Jane Miller"},
        {"~", "00123", "<^=>", "00123"},
        {">#######.##", "10000", "<^k*><^1><^k.><^0><^8><^2><^5><^=>", "10825", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "10000", "<^k*><^k.><^0><^8><^2><^5><^=>", "825", PA_NUMBER | PA_DECIMALS_2},
        {">**********", "2.5", "<^k*><^3><^=>", "7.5", PA_NUMBER},  // a quantity
        {">**********", "3", "<^k*><^1><^2><^k.><^5><^=>", "37.5", PA_NUMBER},
        {">**********", "10", "<^k/><^3><^=>", "3.3333", PA_NUMBER},
        {">#######.##", "1250", "<^k->", "1250", PA_NUMBER | PA_DECIMALS_2},
        {">#######.##", "1250", "<^k-><^2>", "1248", PA_NUMBER | PA_DECIMALS_2},
    };
    // As the host sends them while Ctrl is held.
    const std::map<std::string_view, u16> operators = {{"k+", 0x6B}, {"k-", 0x6D}, {"k*", 0x6A},
                                                       {"k/", 0x6F}, {"k.", 0x6E}, {"=", 0xBB}};
    for (const auto& c : cases) {
        put_picture(c.picture);
        put(c.before);
        field.options = PA_INSERT | c.options;
        uchar of_quantities[] = "0123456789.-";
        field.allowed_chars = c.options & PA_NUMBER ? of_quantities : nullptr;
        field.cursor = 0;
        remove_keystrokes();
        std::thread person([&, text = std::string_view(c.keys)]() mutable {
            while (!text.empty()) {
                // A key is written as <^name>: of "<^k+>" the name is "k+", and the 3 added below
                // covers the other signs. What is not in operators is sent as its first character,
                // with 1 for Ctrl.
                const std::string_view name = text.substr(2, text.find('>') - 2);
                const auto found = operators.find(name);
                queue({found != operators.end() ? found->second : u16(uchar(name[0])), 1});
                text.remove_prefix(name.size() + 3);
            }
            while (is_key_queued(pws) || !pf_test_waits(pws->event_handle[0])) Sleep(1);
            // Only a row that does not end in = still has its sum open here; letting go of Ctrl
            // finishes it.
            if (block_of(pws)->calc_active) {  // Ctrl goes up
                block_of(pws)->calc_end = 1;
                queue({0xBB, 1});
            }
            queue({KEY_ENTER, 0});
        });
        keyentry(&field);
        person.join();
        EXPECT_EQ(value(), c.after) << c.keys;
    }
}

TEST_F(Keys, AClickMeansThePlaceWhereItWasMade)
{
    for (const InputEvent& event :
         {InputEvent{MOUSE_PRESS, 0, 40, 50}, {MOUSE_RELEASE, 0, 41, 50}, {MOUSE_MOVE, 0, 300, 9}})
        queue(event);
    const Keep as_they_come(pws->G_want_mouse_msg, u16(1));
    const auto next = [&] {
        // A braced list is evaluated from left to right, so getachar has set the mouse fields
        // before they are read.
        return std::array<int, 4>{getachar(nullptr), pws->G_mouse_x, pws->G_mouse_y, pws->G_lbuttondown};
    };
    // All three events are queued by now, yet the place is that of the press and not of the last
    // movement.
    EXPECT_EQ(next(), (std::array<int, 4>{MOUSE_PRESS, 40, 50, 1}));
    EXPECT_EQ(next(), (std::array<int, 4>{MOUSE_RELEASE, 41, 50, 0}));
    EXPECT_EQ(next(), (std::array<int, 4>{MOUSE_MOVE, 300, 9, 0}));
}
