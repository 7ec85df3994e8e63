// The boxes that prompts and messages are painted in.
#include "painting_fixture.h"

using painting_test::Painted;

struct Boxes : Painted {
    pcolor colours{};
    pcoord box{};
    void SetUp() override
    {
        Painted::SetUp();
        add({0, 0, 0, 0}, {0, 0, 0, 0});
        colours.rgb_fill = 0x111111;
        colours.rgb_bottom = 0x222222;
        colours.rgb_top = 0x333333;
        colours.rgb_top30 = 0x444444;
        box.x = 50, box.y = 40, box.w = 100, box.d = 30;
        box.top_margin = box.bottom_margin = box.left_margin = box.right_margin = 4;
    }
};

TEST_F(Boxes, MarginsAndFieldHaveTheirOwnColours)
{
    DisplayPrompt(0, &box, &colours, "", 1, 0);
    EXPECT_EQ(pixel(51, 41), 0x111111u);
    EXPECT_EQ(pixel(100, 55), 0x222222u);
    EXPECT_EQ(pixel(49, 41), 0u);
    EXPECT_EQ(pixel(150, 41), 0u);
}

TEST_F(Boxes, EdgesComeFromTheWordOfTheStateThatIsPainted)
{
    box.attr = BOX_TOP;
    box.attr_hi = BOX_TOP | BOX_LEFT | BOX_NO_HOVER;
    DisplayPrompt(0, &box, &colours, "", 1, 0);
    EXPECT_EQ(pixel(60, 40), 0x444444u);
    EXPECT_EQ(pixel(50, 60), 0x111111u);
    DisplayPrompt(0x8, &box, &colours, "", 1, 0);
    EXPECT_EQ(pixel(50, 60), 0x444444u);
}

TEST_F(Boxes, AnOpenMessageBoxStaysOnTopAndItsPixelsStayCurrent)
{
    const HDC under = context(), own = context();
    Record record(getmod(sizeof(help_box)));
    auto* shown = new (record->MMD_buf) help_box{60, 45, 20, 10, own, under, 0, 0, 0, 0, {}};
    const RECT area{60, 45, 80, 55};
    for (HDC dc : {pws->screenDC, pws->memDC}) FillRect(dc, &area, want_brush(0xABCDEF));
    pws->G_hlpmsgMMD = record;
    DisplayPrompt(0, &box, &colours, "", 1, 0);
    pws->G_hlpmsgMMD = nullptr;
    EXPECT_EQ(pixel(70, 50), 0xABCDEFu);
    EXPECT_EQ(GetPixel(shown->save_dc, 10, 5), 0x222222u);
    EXPECT_EQ(pixel(90, 50), 0x222222u);
}

TEST_F(Boxes, LinesOfAValueShareItsDepth)
{
    pcoord in{}, out;
    in.y = 100;
    in.d = 62;
    in.top_margin = in.bottom_margin = 2;
    in.attr = 0x1000000;  // two pixels between lines
    get_display_xywd(0, &in, 3, 2, &out);
    EXPECT_EQ(out.d, 18);
    EXPECT_EQ(out.y, 100 + 2 + 20);
    get_display_xywd(0, &in, 0, 0, &out);
    EXPECT_EQ(out.y, 102);
    EXPECT_EQ(out.d, 58);
}
