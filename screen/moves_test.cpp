// Where the cursor goes.
#include "engine_fixture.h"

using namespace engine_test;

struct Moves : Screen {
    struct Place {
        u16 prompt, line;
        bool operator==(const Place&) const = default;
    };
    Place press(Place from, u16 exit, u32 control = 0)
    {
        pws->G_prompt = from.prompt;
        pws->G_fldlin = from.line;
        pws->G_action = exit;
        pws->G_control = control;
        screen_keys(pws);
        return {pws->G_prompt, pws->G_fldlin};
    }
    struct Case {
        Place from;
        u16 exit;
        Place to;
    };
    void expect(const std::vector<Case>& cases)
    {
        for (const Case& c : cases) {
            const Place at = press(c.from, c.exit);
            EXPECT_TRUE(at == c.to) << "prompt " << c.from.prompt << " line " << c.from.line << " exit " << c.exit
                                    << " went to " << at.prompt << "," << at.line;
        }
    }
};

TEST_F(Moves, ByNumberPastWhatTakesNoCursor)
{
    build({{"A"}, {"B"}, {"C", 0, 0, PA_DISPLAY}, {"D", 0, 0, PA_SKIP}, {"E", 0, 0, 0, 0, 1, 0, 7}, {"F"}, {"G"}});
    pws->pmtrec[7]->next_prompt = 0;
    pws->pmtrec[6]->next_prompt = 8;  // E sends the cursor on to G
    expect({{{2, 1}, EXIT_ENTER, {3, 1}},
            {{3, 1}, EXIT_ENTER, {6, 1}},  // D is passed by Enter
            {{3, 1}, EXIT_NEXT, {5, 1}},   // but not by Tab
            {{6, 1}, EXIT_NEXT, {8, 1}},
            {{8, 1}, EXIT_UP, {6, 1}},     // back to who names it
            {{8, 1}, EXIT_ENTER, {2, 1}},  // round, past the heading
            {{2, 1}, EXIT_BACK, {8, 1}},
            {{3, 1}, EXIT_ESC, {3, 1}}});
    EXPECT_EQ(press({2, 1}, EXIT_ENTER, GC_SKIP_TURN).prompt, 6);
    EXPECT_FALSE(pws->G_control & GC_SKIP_TURN);
}

TEST_F(Moves, AScreenWithoutAPromptForTheCursorIsLeft)
{
    build({{"A", 0, 0, PA_DISPLAY}, {"B", 0, 0, PA_VANISHED}});
    press({2, 1}, EXIT_ENTER);
    EXPECT_TRUE(pws->G_control & GC_LEAVE);
    EXPECT_EQ(pws->G_prompt, 1);
}

TEST_F(Moves, InAList)
{
    // 2 above, three columns 3 to 5 with four lines, 6 below
    build({{"A", 10, 10},
           {"X", 10, 50, PA_BY_LINE, 3, 4, 6},
           {"Y", 80, 50, PA_BY_LINE, 3, 4, 6},
           {"Z", 150, 50, PA_BY_LINE, 3, 4, 6},
           {"N", 10, 200}});
    for (u16 line = 1; line <= 3; ++line) value(3, line, "x"), value(4, line, "y");
    expect({{{3, 1}, EXIT_ENTER, {4, 1}},
            {{5, 1}, EXIT_ENTER, {3, 2}},  // first column of the next line
            {{5, 4}, EXIT_ENTER, {6, 1}},  // an empty line ends the list
            {{4, 2}, EXIT_DOWN, {4, 3}},
            {{4, 4}, EXIT_DOWN, {6, 1}},
            {{4, 2}, EXIT_UP, {4, 1}},
            {{4, 1}, EXIT_UP, {2, 1}},
            {{3, 3}, EXIT_BACK, {5, 2}},  // last column of the line above
            {{4, 3}, EXIT_BACK, {3, 3}},
            {{4, 2}, EXIT_NEXT, {5, 2}},
            {{5, 2}, EXIT_NEXT, {6, 1}},
            {{4, 2}, EXIT_ALT_DOWN, {4, 3}},
            {{4, 4}, EXIT_ALT_DOWN, {6, 1}},
            {{3, 2}, EXIT_ALT_RIGHT, {4, 2}},
            {{5, 2}, EXIT_ALT_RIGHT, {5, 2}}});
    value(3, 2, "");
    value(4, 2, "");  // between others it is not the end
    expect({{{4, 2}, EXIT_DOWN, {4, 3}}, {{5, 2}, EXIT_ENTER, {3, 3}}, {{4, 4}, EXIT_DOWN, {6, 1}}});
}

TEST_F(Moves, HiddenColumnsDontEndALineOfAList)
{
    build({{"A", 10, 10},
           {"X", 10, 50, PA_BY_LINE, 3, 4},
           {"Y", 80, 50, PA_BY_LINE, 3, 4},
           {"Z", 150, 50, PA_VANISHED, 3, 4},
           {"N", 10, 200}});
    value(3, 1, "x");
    expect({{{4, 1}, EXIT_ENTER, {3, 2}}, {{4, 2}, EXIT_ENTER, {6, 1}}});
}

TEST_F(Moves, UpPastAListThatIsOnlyPickedFrom)
{
    build({{"A", 10, 10},
           {"X", 10, 50, PA_LIST_ROW | PA_BY_LINE, 3, 4},
           {"Y", 80, 50, PA_LIST_ROW | PA_BY_LINE, 3, 4},
           {"P", 10, 150, PA_BY_LINE, 5, 4},
           {"Q", 80, 150, PA_BY_LINE, 5, 4}});
    expect({{{6, 1}, EXIT_UP, {2, 1}}, {{5, 1}, EXIT_BACK, {2, 1}}});
}

TEST_F(Moves, ByPagesOfLines)
{
    build({{"T", 10, 10, PA_BY_LINE, 0, 5}, {"N", 10, 200}});
    for (u16 line = 1; line <= 12; ++line) value(2, line, "text");
    expect({{{2, 10}, EXIT_PGDN, {2, 12}},
            {{2, 2}, EXIT_PGDN, {2, 7}},
            {{2, 7}, EXIT_PGUP, {2, 2}},
            {{2, 2}, EXIT_PGUP, {2, 1}},
            {{2, 2}, EXIT_LAST, {2, 13}},
            {{2, 12}, EXIT_ENTER, {2, 13}},
            {{2, 13}, EXIT_ENTER, {3, 1}}});
}

TEST_F(Moves, ToTheLastLineOfAListThatIsShown)
{
    build({{"X", 10, 50, PA_BY_LINE, 2, 4}, {"Y", 80, 50, PA_BY_LINE, 2, 4}});
    for (u16 line = 1; line <= 9; ++line) value(2, line, "x");
    expect({{{2, 1}, EXIT_PGDN, {2, 4}}, {{2, 4}, EXIT_PGDN, {2, 8}}, {{2, 3}, EXIT_PGUP, {2, 1}}});
}

TEST_F(Moves, AClickGoesToItsLine)
{
    build({{"A"}, {"T", 10, 50, PA_BY_LINE, 0, 5}, {"H", 0, 0, PA_VANISHED}});
    value(3, 1, "x");
    for (const u16 line : {2, 4}) {  // below its text it goes on with the next line
        pws->G_mouse_prompt = 3;
        pws->G_mouse_line = line;
        EXPECT_TRUE((press({2, 1}, EXIT_ESC) == Place{3, 2}));
    }
    pws->G_mouse_prompt = 600;  // a button's number is no prompt
    EXPECT_TRUE((press({2, 1}, EXIT_ENTER) == Place{3, 1}));
}

TEST_F(Moves, MenuLetters)
{
    build({{"1"}, {"2"}, {"3"}, {"4"}});
    const char* captions[] = {"", "  1. Accounts", "{B}ills", "Budget", "Accruals"};
    for (u16 i = 0; i < 5; ++i) set(rec::screen::caption, u16(i + 1), captions[i]);
    nullscreenarrays(pws->screenMMD);
    auto letter = [this](u16 from, char c) {
        pws->G_prompt = from;
        pws->G_kout[0] = uchar(c);
        pws->G_kout[1] = 0;
        menu();
        return pws->G_prompt;
    };
    EXPECT_EQ(letter(2, 'b'), 3);
    EXPECT_EQ(letter(3, 'b'), 4);
    EXPECT_EQ(letter(4, 'b'), 3);
    EXPECT_EQ(letter(3, 'a'), 5);
    EXPECT_EQ(letter(5, '1'), 2);
    EXPECT_EQ(letter(5, 'q'), 5);
}
