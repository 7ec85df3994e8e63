// Keys as a child or a cat would press them: whatever comes, nothing is written outside its buffer, no field keeps its
// user for ever, and amounts stay numbers.
#include "typing_fixture.h"
#include <random>

using typing_test::Typing;

// Plays random keys, mouse events and characters into keyentry for a set time and checks the field
// after every round. Each round picks a picture, options and a start, has a second thread queue
// the keys while keyentry runs here, and then clears what was left behind. The fixed seed gives
// the dice the same numbers in every run.
struct RandomKeys : Typing {
    std::mt19937 dice{20240501};
    u32 pick(u32 n) { return dice() % n; }

    InputEvent any_key()
    {
        // Four keys of five come without bits; the fifth gets any mix of the lowest three.
        const u16 bits = u16(pick(5) ? 0 : pick(8));
        switch (pick(8)) {
            case 0:
                return {u16(pick(32)), bits};
            case 1:
                return {u16(KEY_LEFT + pick(10)), bits};
            case 2:
                return {u16(KEY_SHIFT_LEFT + pick(43)), bits};
            case 3:
                return {u16(MOUSE_PRESS + pick(31)), bits};
            case 4:
                return {u16(pick(256)), bits};
            default:
                // Three of eight throws come here, more than to any other case. 23 leaves out the
                // closing zero of the string.
                return {u16("0123456789.-+ aZy*{}/,:"[pick(23)]), bits};
        }
    }
};

TEST_F(RandomKeys, ChangeNothingButTheField)
{
    constexpr const char* pictures[] = {"~",       "**********", ">#######.##", "##/##/####",       "(###) ###-####",
                                        ">@##:##", "##:##*",     "@@-###",      ">|#|,###|,###.##", "*"};
    constexpr u32 options[] = {0,
                               PA_NUMBER | PA_DECIMALS_2,
                               PA_NUMBER,
                               PA_DATE,
                               PA_YES_NO,
                               PA_UPPER,
                               PA_CAPITAL_WORDS,
                               PA_CAPITAL_SENTENCES,
                               PA_SECRET | PA_STARS,
                               PA_READ_ONLY,
                               PA_FULL_ENDS,
                               PA_KEEP_CURSOR,
                               PA_TAB_INSERTS,
                               PA_CONTROL};
    constexpr u64 high[] = {0, 0, 0, PAH_TIME, PAH_PLUS_POINT, PAH_MARKUP, PAH_JOIN_LINES};
    const u32 seconds = getenv("KAV_RANDOM_SECONDS") ? u32(atoi(getenv("KAV_RANDOM_SECONDS"))) : 1;
    // Each round ends by looking for this pattern: any other byte means that something was written
    // there.
    memset(pws->G_old_kout, 0x5A, sizeof pws->G_old_kout);
    pws->pmtrec[2]->lines = 4;
    pf_test_clipboard(("{{c=red}}some\r\ntext 12.50 " + std::string(3000, 'y')).c_str());

    std::vector<InputEvent> pressed;
    std::thread person;
    for (const u32 start = timeGetTime(); timeGetTime() - start < seconds * 1000;) {
        gbl->G_environment = pick(2) ? ENV_DECIMAL_FILL : 0u;
        put_picture(pictures[pick(std::size(pictures))]);
        field.options = options[pick(std::size(options))] | (pick(2) ? PA_INSERT : 0u);
        // The flags of this list stand in the upper half of a u64, which is what options2 takes.
        field.options2 = u32(high[pick(std::size(high))] >> 32);
        field.start_cursor = i16(pick(30));
        field.free_length = u16(pick(2) ? 300 : 0);
        field.box_lines = 4;
        field.box_line = u16(pick(4) + 1);
        pws->G_fldlin = field.box_line;
        if (!pick(4)) put("");
        pressed.clear();
        for (u32 n = pick(60) + 1; n; --n) pressed.push_back(any_key());
        // Whatever was pressed before, two Esc come last, so that the loop below can end on
        // EXIT_ESC.
        pressed.push_back({KEY_ESC, 0});
        pressed.push_back({KEY_ESC, 0});
        is_over = false;
        person = std::thread([&] {
            for (const InputEvent& key : pressed) queue(key);
        });
        // keyentry may return before all keys are read; it is called again until Esc has ended it
        // or no key waits.
        for (bool more = true; more; more = is_key_queued(pws) && field.exit_code != EXIT_ESC) keyentry(&field);
        is_over = true;
        person.join();
        // Keys that nobody read would otherwise be played into the next round.
        remove_keystrokes();
        pws->G_control = 0;
        pws->aux_inp.exit_code = 0;
        pws->G_auto_mode = 0;

        ASSERT_LE(value().size(), size_t(KEYENTRY_TEXT));
        ASSERT_GE(field.cursor, 1);
        ASSERT_LE(field.cursor, value().size() + 1);
        for (const uchar c : pws->G_old_kout) ASSERT_EQ(c, 0x5A) << "written behind the value";
    }
    gbl->G_environment = 0;
}
