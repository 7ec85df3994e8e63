// Buttons on a screen.
#include "painting_fixture.h"

using painting_test::Painted;

// Checks that a button is placed by the screen's scale, answers with its key, and on removal gives
// back its handle and the pixels it covered.
struct Buttons : Painted {
    BS describe(const char* text)
    {
        BS bs{};
        bs.x = 100, bs.y = 50, bs.w = 120, bs.d = 30;
        bs.key = KEY_F10;
        bs.text = ctext(text);
        return bs;
    }
};

TEST_F(Buttons, AreScaledAndKeepAMargin)
{
    add({0, 0, 0, 0}, {0, 0, 0, 0});
    pws->x_adj = 150;
    pws->y_adj = 80;
    BS bs = describe("Go");
    const u16 handle = button(&bs);
    const pcoord* box = get_button_xyz(handle);
    ASSERT_TRUE(box);
    // At 150 percent 100 becomes 150 and 120 becomes 180; at 80 percent 50 becomes 40 and 30
    // becomes 24.
    EXPECT_EQ(box->x, 150);
    EXPECT_EQ(box->y, 40);
    EXPECT_EQ(box->w, 180);
    EXPECT_EQ(box->d, 24);
    EXPECT_EQ(box->left_margin, 4);
    BS change{};
    change.handle = handle;
    change.state = 3;
    EXPECT_EQ(button(&change), KEY_F10);
    kill_button(handle);
    EXPECT_FALSE(get_button_xyz(handle));
}

TEST_F(Buttons, ARemovedButtonGivesTheScreenBack)
{
    add({0, 0, 0, 0}, {0, 0, 0, 0});
    want_brush(0x123456);
    draw_line(1, 0, 0, 300, 200);
    BS bs = describe("");
    bs.flags = BTN_SAVE;
    const u16 handle = button(&bs);
    // Without this check the last one would also pass if the button had never been drawn.
    EXPECT_NE(pixel(110, 60), 0x123456u);
    kill_button(handle);
    EXPECT_EQ(pixel(110, 60), 0x123456u);
}
