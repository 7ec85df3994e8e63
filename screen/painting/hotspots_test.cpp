// What lies under the mouse.
#include "painting_fixture.h"

using painting_test::Painted;

// Checks is_hot_spot and touching_lbx_button against prompts and buttons placed at known pixels. A
// test adds its boxes, at() moves the mouse and unpacks the answer, and expect() compares number,
// line and zone. The workspace comes from Painted, so changes to a prompt's record take effect at
// the next at().
struct HotSpots : Painted {
    struct Spot {
        u32 number;
        i32 line;
        u16 zone;
    };
    // The upper half goes through i16, since rows of list buttons come back negative.
    Spot at(i32 x, i32 y)
    {
        point(x, y);
        u16 zone;
        const u32 found = is_hot_spot(&zone);
        return {found & 0xffff, i16(found >> 16), zone};
    }
    void expect(const Spot& is, u32 number, i32 line, u16 zone)
    {
        EXPECT_EQ(is.number, number);
        EXPECT_EQ(is.line, line);
        EXPECT_EQ(is.zone, zone);
    }
    // Fills slot 0, hence the number 1000. The block is zeroed, so the margins are 0 and the rows
    // divide the whole depth of 40.
    u16 push_button(u32 flags, uchar rows)
    {
        auto* b = static_cast<button_c*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(button_c)));
        b->box.x = 300, b->box.y = 200, b->box.w = 60, b->box.d = 40;
        b->btn_key = KEY_ENTER;
        b->btn_flags = flags;
        b->btn_rows = rows;
        pws->buttons[0] = b;
        return 1000;
    }
};

TEST_F(HotSpots, BoxesHitWithTheirEdgesAndZonesWithinTheirMargins)
{
    const u16 n = add({10, 10, 50, 20}, {60, 10, 100, 20});
    pws->pmtrec[n]->value_box.left_margin = 5;
    expect(at(160, 30), n, 1, 2);
    expect(at(161, 30), 0, 0, 0);
    // The left margin ends at 60 + 5 = 65. That pixel still belongs to the edge, 66 is the first
    // one within.
    expect(at(66, 20), n, 1, 4);
    expect(at(65, 20), n, 1, 2);
    expect(at(20, 20), n, 1, 3);
    pws->screen_painted = 0;
    expect(at(20, 20), 0, 0, 0);
}

TEST_F(HotSpots, LinesCountFromTheTopOfTheList)
{
    const u16 n = add({0, 0, 0, 0}, {10, 100, 100, 60}, 0, 3);
    // Three rows of 20 pixels, probed on both sides of each boundary.
    const i32 lines[][2] = {{0, 1}, {19, 1}, {21, 2}, {39, 2}, {41, 3}, {60, 3}};
    for (const auto& [offset, line] : lines) EXPECT_EQ(at(50, 100 + offset).line, line) << offset;
    pws->pmtrec[n]->topline = 11;
    EXPECT_EQ(at(50, 130).line, 12);
}

TEST_F(HotSpots, TheHighestNumberWinsAndShownOnesLetThrough)
{
    const u16 low_one = add({10, 10, 100, 20}, {0, 0, 0, 0}), high_one = add({10, 10, 100, 20}, {0, 0, 0, 0});
    EXPECT_EQ(at(20, 20).number, high_one);
    pws->pmtrec[high_one]->action = PA_DISPLAY;
    EXPECT_EQ(at(20, 20).number, low_one);
    EXPECT_EQ(pws->nip_prompt, high_one);
    pws->pmtrec[low_one]->vanished = 1;
    EXPECT_EQ(at(20, 20).number, 0u);
}

TEST_F(HotSpots, ButtonsAnswerTheirKeyOrRowAndTheBoxItsPlace)
{
    push_button(0, 0);
    expect(at(310, 210), 1000, KEY_ENTER, 0);
    push_button(BTN_LIST, 4);
    // Four rows of 10 pixels: 25 / 10 + 1 = 3, given back as -3. At 240 the row would be 5, which
    // gives 0.
    expect(at(310, 225), 1000, -3, 0);
    expect(at(310, 240), 1000, 0, 0);
    pws->G_hlp_x = 20, pws->G_hlp_y = 30, pws->G_hlp_w = 100, pws->G_hlp_d = 50;
    // The place is counted from the corner of the box: 45 - 20 = 25 on top of 10000, and 37 - 30 =
    // 7 as the line.
    expect(at(45, 37), 10025, 7, 0);
    pws->G_hlp_w = 0;
}

TEST_F(HotSpots, ListButtonsNeedRoomBesideTheValue)
{
    const u16 n = add({0, 0, 0, 0}, {10, 10, 100, 20}, PA_LISTBOX);
    point(105, 20);
    EXPECT_FALSE(touching_lbx_button(n, 1));
    // A margin of 16 puts the button at 94 to 110, so 105 touches it and 50 does not.
    pws->pmtrec[n]->value_box.right_margin = 16;
    EXPECT_TRUE(touching_lbx_button(n, 1));
    point(50, 20);
    EXPECT_FALSE(touching_lbx_button(n, 1));
}
