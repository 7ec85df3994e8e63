// Pages of a screen, and turning them.
#include "engine_fixture.h"

using namespace engine_test;

TEST(Pages, AreWholeNumbers)
{
    const struct {
        const char* list;
        u16 page;
        bool listed;
    } cases[] = {{"2,3", 3, true}, {"10,12", 1, false}, {"10,12", 12, true}, {"1, 3", 3, true},
                 {"", 0, false},   {"21,2", 2, true},   {"21,3", 2, false}};
    for (const auto& c : cases) EXPECT_EQ(lists_page(ctext(c.list), c.page), c.listed) << c.list << " has " << c.page;
}

struct PageTurns : Screen {
};

TEST_F(PageTurns, ComeBackToWhereTheCursorWas)
{
    build({{"A", 0, 0, 0, 0, 1, 0, 0, "1"},
           {"B", 0, 0, PA_SKIP, 0, 1, 0, 0, "2"},
           {"C", 0, 0, 0, 0, 1, 0, 0, "2,3"},
           {"D", 0, 0, 0, 0, 3, 0, 0, "2"},
           {"E", 0, 0, 0, 0, 1, 0, 0, "3"}});
    pws->no_display = 1;
    auto at = [this] { return std::pair(pws->G_prompt, pws->G_fldlin); };
    pws->G_prompt = 2;
    swap_page(2);
    EXPECT_EQ(at(), std::pair(u16(4), u16(1)));
    pws->G_prompt = 5;
    pws->G_fldlin = 3;
    pws->G_control = 0;
    swap_page(12);  // there is no such page: the last one
    EXPECT_EQ(pws->G_sc_page, 3);
    EXPECT_EQ(at(), std::pair(u16(4), u16(1)));
    pws->G_control = 0;
    swap_page(2);
    EXPECT_EQ(at(), std::pair(u16(5), u16(3)));
    EXPECT_EQ(ck_whichpage(4), 2);
    EXPECT_EQ(ck_whichpage(0), 0);
    EXPECT_EQ(ck_whichpage(999), 0);
}

TEST_F(PageTurns, LeaveToProgramsWhatTheyHide)
{
    build(
        {{"A", 0, 0, 0, 0, 1, 0, 0, "1"}, {"B", 0, 0, 0, 0, 1, 0, 0, "2"}, {"C", 0, 0, PA_VANISHED, 0, 1, 0, 0, "2"}});
    pws->no_display = 1;
    for (const u16 prompt : {3, 4}) pws->pmtrec[prompt]->vanished = 1;  // as page 1 was painted
    hide_prompt(3);
    show_prompt(4);
    EXPECT_EQ(pws->pmtrec[4]->vanished, 1) << "it lies on another page";
    EXPECT_TRUE(pws->pmtrec[3]->action & PA_VANISHED);
    EXPECT_FALSE(pws->pmtrec[4]->action & PA_VANISHED);
}

struct TurnedPages : Screen {  // and painted
    void SetUp() override
    {
        Painted::SetUp();
        pws->app_handle = 1;
    }
    void TearDown() override
    {
        pws->app_handle = 0;
        Painted::TearDown();
    }
};

TEST_F(TurnedPages, KeepHiddenWhatAProgramHid)
{
    build({{"A", 10, 20, 0, 0, 1, 0, 0, "1"},
           {"B", 10, 60, 0, 0, 1, 0, 0, "1"},
           {"C", 10, 20, 0, 0, 1, 0, 0, "2"},
           {"D", 10, 60, 0, 0, 1, 0, 0, "2"},
           {"E", 10, 100, 0, 0, 1, 0, 0, "1,2"}});
    swap_page(1);
    for (const u16 prompt : {3, 5}) hide_prompt(prompt);  // one in view, one on the other page
    vanish(6, 1);
    for (const u16 page : {2, 1, 2, 1}) {
        swap_page(page);
        EXPECT_EQ(is_hidden(pws->pmtrec[2]), page != 1);
        EXPECT_EQ(is_hidden(pws->pmtrec[4]), page != 2);
        for (const u16 prompt : {3, 5, 6}) EXPECT_TRUE(is_hidden(pws->pmtrec[prompt])) << prompt << " on page " << page;
    }
    for (const u16 prompt : {3, 5}) show_prompt(prompt);
    vanish(6, -1);
    for (const u16 page : {2, 1}) {
        swap_page(page);
        EXPECT_EQ(is_hidden(pws->pmtrec[3]), page != 1);
        EXPECT_EQ(is_hidden(pws->pmtrec[5]), page != 2);
        EXPECT_FALSE(is_hidden(pws->pmtrec[6]));
    }
}

TEST_F(PageTurns, OverlaysAreCounted)
{
    for (int i = 0; i < 20; ++i) push_ovl_screen(nullptr);
    EXPECT_EQ(pws->G_submenu_level, 9);
    for (int i = 0; i < 20; ++i) pop_ovl_screen();
    EXPECT_EQ(pws->G_submenu_level, 1);
}

TEST_F(PageTurns, TheLastPromptThenTheFirst)
{
    build({{"A"}, {"B"}});
    pws->G_prompt = 3;
    pws->last_prompt = 2;
    pws->last_fldlin = 1;
    to_last_prompt();
    EXPECT_EQ(pws->G_prompt, 2);
    to_last_prompt();
    EXPECT_EQ(pws->G_prompt, 1);
    EXPECT_EQ(*get_screen_name(-2), 0);
}
