// Scroll bars and the lists they move.
#include "painting_fixture.h"

using painting_test::Painted;

// Checks how a bar's stored position and range become the thumb's place in pixels, how a bar
// coupled to a list shifts the current line, and how a bar made on demand appears and is hidden
// again. The tests add their prompts through the fixture, and bar supplies one common geometry, so
// the expected places follow from a single track. Results are read back from the prompt records
// and the workspace that the calls change.
struct ScrollBars : Painted {
    static constexpr u64 vertical = u64(PA_CONTROL) | PAH_SCROLL_BAR, coupled = vertical | PA_LIST_ROW;

    // 200 deep, arrows of 16, a thumb of 20: the thumb travels 148 pixels.
    u16 bar(u64 action = vertical, u16 group = 0)
    {
        // The label box holds the whole bar and the value box its thumb, which starts below the
        // upper arrow at 30 + 16 = 46.
        const u16 n = add({100, 30, 16, 200}, {100, 46, 16, 20}, action, 1, group);
        pws->pmtrec[n]->label_box.top_margin = pws->pmtrec[n]->label_box.bottom_margin = 16;
        return n;
    }
    i32 thumb(u16 n) const { return pws->pmtrec[n]->value_box.y; }
};

TEST_F(ScrollBars, ThumbStandsWherePositionAndRangeSay)
{
    // Position 50 of 200 gives 50 * 148 / 200 = 37 pixels below the arrow; 250 is cut to 200 and
    // -5 to 0. With PA_SKIP the scale runs from the bottom: 70 * 148 / 100 = 103.6, cut to 103. A
    // range of 0 leaves the thumb at the top and stores position 0.
    const struct {
        u64 action;
        i32 position, range, stored, y;
    } cases[] = {{vertical, 50, 200, 50, 30 + 16 + 37},
                 {vertical, 250, 200, 200, 30 + 16 + 148},
                 {vertical, -5, 200, 0, 46},
                 {vertical | PA_SKIP, 30, 100, 30, 46 + 103},
                 {vertical, 0, 0, 0, 46},
                 {vertical, 7, 0, 0, 46}};
    for (const auto& c : cases) {
        const u16 n = bar(c.action);
        set_thumb_position(n, c.position, c.range);
        EXPECT_EQ(get_thumb_position(n), c.stored) << c.position << " of " << c.range;
        EXPECT_EQ(thumb(n), c.y) << c.position << " of " << c.range;
        EXPECT_GE(get_thumb_range(n), 1);
    }
}

TEST_F(ScrollBars, MinusOneKeepsWhatIsStored)
{
    const u16 n = bar();
    set_thumb_position(n, 50, 200);
    // Here -1 as position and -2 as range both leave the stored value alone.
    set_thumb_position(n, -1, -2);
    EXPECT_EQ(get_thumb_position(n), 50);
    EXPECT_EQ(get_thumb_range(n), 200);
    // This prompt is number 2 and no scroll bar, so it takes no range.
    set_scrollbar_range(add({0, 0, 5, 5}, {0, 0, 5, 5}), 9);
    EXPECT_EQ(get_thumb_range(2), 0);
    EXPECT_EQ(get_thumb_position(0), 0);
}

TEST_F(ScrollBars, ACoupledBarMovesTheLineOfItsList)
{
    const u16 list = add({0, 0, 0, 0}, {10, 30, 80, 100}, 0, 5, 1);
    const u16 n = bar(coupled, list);
    for (u16 i = 1; i <= 10; ++i) fdput(pws->screenRCD, list, i, "x");
    pws->G_prompt = list;
    pws->G_fldlin = 9;
    set_thumb_position(n, 8, 10);
    pws->scrollbarprompt = n;
    // Only two steps are left up to the range of 10, so the thumb goes from 8 to 10 and the line
    // moves by the same two, from 9 to 11.
    pws->aux_inp.exit_code = EXIT_BAR_PGDN;
    vert_scrollbar_block();
    EXPECT_EQ(get_thumb_position(n), 10);
    EXPECT_EQ(pws->G_fldlin, 11);
    EXPECT_TRUE(pws->G_control & GC_STAY);
}

TEST_F(ScrollBars, ABarOfTheEnginesOwnComesAndGoes)
{
    add({0, 0, 9, 9}, {0, 0, 9, 9});
    add({0, 0, 0, 0}, {50, 0, 9, 9});
    add({0, 0, 9, 9}, {0, 0, 0, 0});
    const u16 n = make_scrollbar(1, 0, 200, 10, 120, 16);
    ASSERT_EQ(n, pws->maxprompt);
    const prompt_c& p = *pws->pmtrec[n];
    EXPECT_TRUE(is_coupled(p.action));
    EXPECT_EQ(p.label_box.d, 120);
    EXPECT_EQ(p.label_box.top_margin, 16);
    EXPECT_EQ(p.value_box.y, 26);

    // A click on it paints nothing else, least of all the sheet under all prompts.
    const RECT beside{0, 0, 9, 9};
    // The patch lies on prompt 1, far from the bar at x 200, so repainting that prompt or the
    // sheet would wipe out the colour at 4,4.
    FillRect(pws->screenDC, &beside, want_brush(0x0000FF));
    fdput(pws->screenMMD, rec::screen::caption, 1, "Sheet");
    fdput(pws->screenMMD, rec::screen::picture, 1, "~");
    pws->G_prompt = 2;
    pws->G_mouse_pressing = n;
    pws->l_keyhit = MOUSE_RELEASE;
    point(205, 80);
    standard_mouse(nullptr, nullptr);
    EXPECT_EQ(pixel(4, 4), COLORREF(0x0000FF));
    // All zeros hide the bar and return 0, but its record stays, so p can still be read.
    EXPECT_EQ(make_scrollbar(0, 0, 0, 0, 0, 0), 0);
    EXPECT_TRUE(is_hidden(&p));
}
