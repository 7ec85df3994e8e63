// The prompts of a screen: loading, labels and defaults.
#include "engine_fixture.h"

using namespace engine_test;
namespace f = rec::screen;

// Loads small screens through the engine and checks the slots, labels and defaults that result.
// The fixture's build puts its first entry at prompt 2, so "A" is prompt 2 and prompt 1 carries
// the presets. Most tests change columns of the record, call nullscreenarrays and read pmtrec; the
// label and default tests call their functions directly.
struct Prompts : Screen {
};

TEST_F(Prompts, EmptyLinesTakeTheFirstOfTheirColumn)
{
    build({{"A", 10, 20}, {"B", 10, 40}});
    set(f::caption_d, 1, "24");
    set(f::caption_d, 3, "30");
    set(f::caption_size, 1, "20");
    set(f::caption_size, 2, "8");
    set(f::value_attr, 1, std::to_string(i64(BOXH_NO_FRAME)));
    nullscreenarrays(pws->screenMMD);
    EXPECT_EQ(pws->pmtrec[2]->label_box.d, 24);
    EXPECT_EQ(pws->pmtrec[3]->label_box.d, 30);
    EXPECT_EQ(pws->pmtrec[2]->label_box.font_size, 8);
    EXPECT_EQ(pws->pmtrec[3]->label_box.font_size, 20);
    EXPECT_EQ(pws->pmtrec[3]->value_box.attr, BOXH_NO_FRAME);
    EXPECT_EQ(pws->pmtrec[3]->maxlines, -1);
}

TEST_F(Prompts, TooManyAreLeftOut)
{
    // Without the popup flag, which would keep the bars away.
    fixput<u16>(pws->screenMMD, f::flags, 0);
    std::string captions;
    for (int i = 0; i < 600; ++i) captions += "x\xFF";
    fdput(pws->screenMMD, f::caption, 0, captions.c_str());
    nullscreenarrays(pws->screenMMD);
    EXPECT_EQ(pws->maxprompt, 512);  // 510 and the two bars
    EXPECT_TRUE(is_bar(action(512)));
    EXPECT_EQ(action(513), 0u);
    EXPECT_EQ(action(60000), 0u);
    // The large build's slots still exist; maxprompt must fall to two prompts and two bars.
    fdput(pws->screenMMD, f::caption, 0, "one\xFFtwo");
    nullscreenarrays(pws->screenMMD);
    EXPECT_EQ(pws->maxprompt, 4);
}

TEST_F(Prompts, FollowTheSizeOfTheWindow)
{
    build({{"A", 100, 40}});
    set(f::value_left, 2, "1");
    set(f::value_top, 2, "3");
    set(f::value_w, 2, "50");
    pws->x_adj = 150;
    pws->y_adj = 30;
    nullscreenarrays(pws->screenMMD);
    const pcoord& b = pws->pmtrec[2]->value_box;
    EXPECT_EQ(b.x, 150);
    // The right edge goes from 150 to 225 and the left from 100 to 150.
    EXPECT_EQ(b.w, 75);
    EXPECT_EQ(b.left_margin, 1);
    // 3 at 30 percent is below 1 and is held there, while the left margin of 1 does not grow at
    // 150.
    EXPECT_EQ(b.top_margin, 1);
    EXPECT_EQ(b.y, 12);
}

TEST_F(Prompts, AreFoundByLabel)
{
    build({{"AMOUNTS"}, {"AMOUNT"}, {"123456789"}});
    // Lower case finds the label, and "AMOUNTS" at prompt 2 is passed over.
    EXPECT_EQ(pmtlbl("amount"), 3);
    EXPECT_EQ(pmtlbl("1234567890"), 4);
    clear(pws->G_5control, 0);
    ::set(pws->G_5control, GC5_QUIET_LABELS);
    EXPECT_EQ(pmtlbl("AMOUN"), 1);
    // The label exists in this window, but the parent is asked and there is none.
    EXPECT_EQ(pmtlbl_ext(0xFFFFFFFF, "AMOUNT"), 0);
}

TEST_F(Prompts, DefaultsFillEmptyOnes)
{
    build({{"A"}, {"B", 0, 0, PA_LISTBOX}, {"C", 0, 0, PA_DATE}, {"D"}, {"E"}, {"F"}});
    // Entry 0 belongs to prompt 1, so the typed value meets "kept" at prompt 5, and "[#]" at 6
    // shuts out "behind" at 7.
    const char* presets[] = {"", "one\xFEtwo", "never", "[TODAY]", "kept", "[#]", "behind"};
    for (u16 i = 0; i < 7; ++i) set(f::preset, u16(i + 1), presets[i]);
    value(5, 1, "typed");
    // Fixes the day, so that "[TODAY]" has a known result.
    gbl->G_sys_date = dttos("03012024");
    load_defaults(0);
    const char* now[] = {"one", "", "03012024", "typed", "", ""};
    for (u16 i = 0; i < 6; ++i) EXPECT_EQ(value(u16(i + 2), 1), now[i]) << i;
    EXPECT_EQ(value(2, 2), "two");
    // Asked for by number, the default replaces what was typed.
    load_defaults(5);
    EXPECT_EQ(value(5, 1), "kept");
    store_defaults(5, "other");
    EXPECT_EQ(ctext(fdget(pws->screenMMD, f::preset, 5)).line(), "kept");
}

TEST_F(Prompts, WhatAProgramHidesOrLocksStaysSoWhenTheScreenIsRebuilt)
{
    build({{"A", 10, 20}, {"B", 10, 40}});
    vanish(2, 1);
    prompt(0x40, 3);
    // The rebuild wipes the slots, so both states can come back just from the record.
    nullscreenarrays(pws->screenMMD);
    EXPECT_TRUE(is_hidden(pws->pmtrec[2]));
    EXPECT_TRUE(action(3) & PA_DISPLAY);
    vanish(2, -1);
    prompt(0x80, 3);
    nullscreenarrays(pws->screenMMD);
    EXPECT_FALSE(is_hidden(pws->pmtrec[2]));
    EXPECT_FALSE(action(3) & PA_DISPLAY);
}
