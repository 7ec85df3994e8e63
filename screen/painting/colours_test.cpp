// Colours by name, and colour schemes.
#include "painting_fixture.h"

using painting_test::Painted;

// Checks how texts become colours, how shades and names are derived, and how a scheme record fills
// the colour sets. Palette colours are expected by slot number, so the tests depend on the order
// of the slots in colours.cpp.
struct Colours : Painted {
};

TEST_F(Colours, NamesAndFormsBecomeColours)
{
    // PATCH is read from the current set, so the set gets a value that is easy to recognise.
    pws->G_patd.rgb_text = 0x123456;
    const struct {
        const char* text;
        COLORREF colour;
    } cases[] = {{"RED", gbl->G_colors[13]},
                 {"_RED", gbl->G_colors[13]},
                 {"RESTLESS", gbl->G_colors[13]},
                 {"RGB(255,0,0)", 0x020000FF},
                 {"RGB(1,2,3)", 0x02030201},
                 {"PAL(5)", 0x01000005},
                 {"PAL(5,1,2,3)", 0x030201},
                 {"PALEGRAY", 0xDCDCDC},
                 {"PATCH", 0x123456},
                 {"DKGRAY", gbl->G_colors[1]},
                 {"DKXXXX", 0},
                 {"BLUEGRAY", gbl->G_colors[31]},
                 {"BLUE", gbl->G_colors[6]},
                 {"YELLOWGREEN", gbl->G_colors[20]},
                 {"XYZ", gbl->G_colors[0]},
                 {"", gbl->G_colors[0]}};
    for (const auto& c : cases) EXPECT_EQ(trans_color(c.text), c.colour) << c.text;
}

TEST_F(Colours, ShadesAndNamesOfColours)
{
    // 255 * 40 / 100 is 102, hex 66; below, 255 * 60 / 100 is 153, hex 99.
    EXPECT_EQ(rgb_adjust(0x000000, 40), 0x666666u);
    EXPECT_EQ(rgb_adjust(0xFFFFFF, -40), 0x999999u);
    EXPECT_EQ(rgb_adjust(0x02102030, 0), 0x102030u);
    EXPECT_STREQ(reinterpret_cast<char*>(color_name(gbl->G_colors[13])), "Red");
    EXPECT_STREQ(reinterpret_cast<char*>(color_name(0x0F0E0D)), "rgb(13,14,15)");
}

TEST_F(Colours, ElementsOfASchemeSetTheirColoursUpToTheFirstGap)
{
    Record scheme(rctmp());
    load_screen_features(scheme, 1);
    EXPECT_EQ(fdlin(scheme, 1), 26);
    fdput(scheme, 2, 1, "Red");
    fdput(scheme, 2, 2, "rgb(1,2,3)");
    // Value 3 stays empty and ends the run, so this colour for the prompt patch bottom must not
    // replace the 7.
    fdput(scheme, 2, 4, "Red");
    pws->G_patp.rgb_bottom = 7;
    put_color(0, scheme);
    EXPECT_EQ(pws->G_patd.rgb_top, gbl->G_colors[13]);
    EXPECT_EQ(pws->G_patd.rgb_top40, rgb_adjust(gbl->G_colors[13], 40));
    // The rgb( form leaves 2 in the highest byte, which is masked off before comparing.
    EXPECT_EQ(pws->G_mskd.rgb_fill & 0xFFFFFF, 0x030201u);
    EXPECT_EQ(gbl->G_patd.rgb_top, pws->G_patd.rgb_top);
    EXPECT_EQ(pws->G_patp.rgb_bottom, 7u);
}
