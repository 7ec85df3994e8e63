// What is painted and worked out between two inputs.
#include "painting/painting_fixture.h"

using painting_test::Painted;

struct Cycles : Painted {
    void value(u16 prompt, u16 line, const char* text) { fdput(pws->screenRCD, prompt, line, text); }
    std::string shown(u16 prompt, u16 line) const { return std::string(ctext(fdget(nullptr, prompt, line)).line()); }
    u16 paint(u16 prompt, u16 line, u16 flags)
    {
        pws->G_prompt = prompt;
        pws->G_fldlin = line;
        return display_prompt(flags);
    }
};

TEST_F(Cycles, PromptsOfOtherPagesStayHidden)
{
    add({0, 0, 0, 0}, {0, 0, 0, 0});
    const u16 second = add({10, 10, 50, 20}, {60, 10, 90, 20}), both = add({10, 40, 50, 20}, {60, 40, 90, 20});
    pws->pmtrec[second]->page = 2;
    pws->pmtrec[both]->page = 255;
    fdput(pws->screenMMD, rec::screen::page, both, "2,13");
    const struct {
        u16 prompt, page, flags;
        bool seen;
    } cases[] = {{second, 1, 3, false}, {second, 1, 0x103, true}, {second, 2, 0x103, true},
                 {both, 1, 3, false},   {both, 3, 3, false},      {both, 13, 0x103, true}};
    for (const auto& c : cases) {
        pws->G_sc_page = uchar(c.page);
        pws->pmtrec[c.prompt]->vanished = 0;
        paint(c.prompt, 1, c.flags);
        EXPECT_EQ(pws->pmtrec[c.prompt]->vanished, c.seen ? 255 : 1) << c.prompt << " on page " << c.page;
    }
    EXPECT_EQ(paint(0, 1, 3), 0);
    EXPECT_EQ(paint(900, 1, 3), 0);
}

TEST_F(Cycles, EmptyPromptsTakeTheirDefaultAndDatesAreWorkedOut)
{
    add({0, 0, 0, 0}, {0, 0, 0, 0});
    const u16 n = add({0, 0, 0, 0}, {60, 10, 90, 20});
    fdput(pws->screenMMD, rec::screen::picture, n, "**********");
    fdput(pws->screenMMD, rec::screen::preset, n, "one\xFEtwo");
    paint(n, 2, 7);
    EXPECT_EQ(shown(n, 1), "");
    paint(n, 1, 7);
    EXPECT_EQ(shown(n, 1), "one");
    EXPECT_EQ(shown(n, 2), "two");
    pws->pmtrec[n]->action = PA_DATE;
    gbl->G_sys_date = dttos("03012024");
    value(n, 1, "[TODAY+1]");
    paint(n, 1, 3);
    EXPECT_EQ(shown(n, 1), "03022024");
    EXPECT_EQ(shown(n, 2), "two");
}

TEST_F(Cycles, AListMovesUntilItsCurrentLineIsSeen)
{
    add({0, 0, 0, 0}, {0, 0, 0, 0});
    const u16 list = add({0, 0, 0, 0}, {10, 10, 80, 100}, 0, 5, 2);
    const u16 column = add({0, 0, 0, 0}, {90, 10, 80, 100}, 0, 5, 2);
    const u16 bar = add({170, 10, 16, 100}, {170, 26, 16, 20}, PA_CONTROL | PAH_SCROLL_BAR | PA_LIST_ROW, 1, 2);
    for (u16 i = 1; i <= 12; ++i) value(list, i, "a"), value(column, i, "b");
    const i32 moves[][2] = {{9, 5}, {3, 3}, {4, 3}, {12, 8}};
    for (const auto& [line, top] : moves) {
        paint(column, u16(line), 0x4B);
        EXPECT_EQ(get_topline(column), top) << line;
        EXPECT_EQ(sbtos(fdget(pws->screenMMD, rec::screen::top_line, list)), top);
    }
    paint(column, 1, 3);  // as when the cursor leaves it
    EXPECT_EQ(get_topline(list), 1);
    EXPECT_EQ(get_thumb_position(bar), 0);
    paint(column, 12, 0x4B);
    hi_lo_bar(1, 0x1A00);
    EXPECT_EQ(pws->bar_coupled, list);
    EXPECT_EQ(pws->bar_line, 12);
    put_topline(column, 2);
    EXPECT_EQ(pws->pmtrec[list]->topline, 2);
    hi_lo_bar(0, 0);
    EXPECT_EQ(pws->bar_coupled, 0);
}

TEST_F(Cycles, TheLockStaysWithTheThreadThatLightsALine)
{
    const u16 list = add({0, 0, 0, 0}, {10, 10, 80, 100}, 0, 5, 1);
    DrawingLock held(pws);
    hilite(list, 2);
    lolite(list, 2);
    EXPECT_EQ(lock_DC(pws), -1);
}

TEST_F(Cycles, TheCursorStaysInFilledLines)
{
    for (u16 i = 0; i < 6; ++i) add({0, 0, 0, 0}, {10, 10, 80, 100}, 0, 5, 5);
    for (u16 i = 1; i <= 3; ++i) value(5, i, "x");
    const struct {
        u16 line, exit, after;
        bool stays;
    } cases[] = {{1, EXIT_UP, 1, true}, {3, EXIT_DOWN, 3, true}, {2, EXIT_DOWN, 2, false}, {3, EXIT_ENTER, 3, false}};
    for (const auto& c : cases) {
        pws->G_control &= ~GC_STAY;
        pws->G_fldlin = c.line;
        pws->aux_inp.exit_code = c.exit;
        stayfield();
        EXPECT_EQ(pws->G_fldlin, c.after);
        EXPECT_EQ(bool(pws->G_control & GC_STAY), c.stays) << c.line << " after " << c.exit;
    }
    value(5, 0, "");
    pws->aux_inp.exit_code = EXIT_DOWN;
    stayfield();
    EXPECT_EQ(pws->G_fldlin, 1);
}

// A text that does not fit is shown larger while it is edited; whatever is painted next gets its place back.
TEST_F(Cycles, ALongTextIsEnlargedUntilAnotherPromptIsPainted)
{
    namespace f = rec::screen;
    add({0, 0, width, depth}, {0, 0, 0, 0}, PA_DISPLAY);  // the sheet
    const u16 n = add({10, 10, 40, 20}, {60, 10, 50, 20}), below = add({10, 40, 40, 20}, {60, 40, 50, 20});
    const struct {
        i32 field;
        const char* text;
    } design[] = {{f::picture, "~"},       {f::big_picture, "~"},  {f::value_x, "60"},     {f::value_y, "10"},
                  {f::value_w, "50"},      {f::value_d, "20"},     {f::caption_x, "10"},   {f::caption_y, "10"},
                  {f::caption_w, "40"},    {f::caption_d, "20"},   {f::big_value_x, "60"}, {f::big_value_y, "10"},
                  {f::big_value_w, "200"}, {f::big_value_d, "60"}, {f::big_length, "190"}};
    for (const auto& d : design) fdput(pws->screenMMD, d.field, n, d.text);
    fdput(pws->screenMMD, f::picture, below, "~");
    pws->pmtrec[n]->hsize = 50;

    value(n, 1, "it");
    paint(n, 1, 0x44B);
    EXPECT_EQ(pws->big_prompt, 0);
    EXPECT_EQ(pws->G_big_pmtno, n);

    value(n, 1, "much too long for its box");
    constexpr COLORREF neighbours = 0x123456;
    want_brush(neighbours);
    draw_line(1, 100, 10, width, 250);
    EXPECT_EQ(paint(n, 1, 0x44B), 2);
    EXPECT_NE(pixel(220, 40), neighbours);
    EXPECT_EQ(pws->big_prompt, n);
    EXPECT_EQ(pws->pmtrec[n]->value_box.w, 200);
    EXPECT_EQ(pws->pmtrec[n]->value_box.d, 60);

    pws->scr_idle = 1;
    idlefunc();
    paint(below, 1, 3);
    EXPECT_EQ(pws->big_prompt, 0);
    EXPECT_EQ(pws->pmtrec[n]->value_box.w, 50);
    EXPECT_EQ(pws->pmtrec[n]->value_box.d, 20);
    EXPECT_EQ(pixel(220, 40), neighbours);
    EXPECT_EQ(pixel(220, 240), neighbours);
}

TEST_F(Cycles, EveryValueWrittenByAProgramIsPainted)
{
    while (pws->maxprompt < 330) add({0, 0, 0, 0}, {0, 0, 0, 0});
    const u16 last = add({0, 0, 0, 0}, {60, 10, 90, 20});
    pws->pmtrec[last]->page = 1;
    value(2, 1, "has no place on the screen");
    value(last, 1, "x");
    redisplay();
    EXPECT_EQ(pws->pmtrec[last]->vanished, 255);  // it was seen
}
