// Links in texts on the screen.
#include "painting/painting_fixture.h"

// Moves the mouse over a prompt with two links and checks both the stored target and the pixels.
// The background is white and only the highlighted text colour is red, so red columns show where
// the light is. A dummy prompt is the current one, which leaves the prompt with the links drawn in
// the colours of one that is not.
struct Links : painting_test::Painted {
    static constexpr COLORREF lit = 0x0000FF;

    void SetUp() override
    {
        Painted::SetUp();
        pws->G_mskd = pws->G_mskp = {};
        for (pcolor* c : {&pws->G_mskd, &pws->G_mskp}) c->rgb_bottom = c->rgb_top = 0xFFFFFF, c->rgb_text_hi = lit;
        add({}, {1, 1, 1, 1});
        notes = add({}, {10, 100, 380, 20});
        pws->G_prompt = 1;
    }
    void move_to(i32 x)
    {
        point(x, 110);
        pws->l_keyhit = MOUSE_MOVE;
        u16 prompt = 0, line = 0;
        standard_mouse(&prompt, &line);
    }
    // The first and the last column in which the lit colour appears.
    std::pair<i32, i32> lit_columns() const
    {
        // A pair of zeros means that the colour was found nowhere.
        std::pair<i32, i32> seen{0, 0};
        for (i32 x = 0; x < width; ++x)
            for (i32 y = 100; y < 120; ++y)
                if (pixel(x, y) == lit) seen = {seen.first ? seen.first : x, x};
        return seen;
    }
    i32 width_of(const char* text) { return measure_text_xyz(1, text, &pws->pmtrec[notes]->value_box); }

    u16 notes = 0;
};

TEST_F(Links, TheLinkUnderThePointerIsLitAndKnown)
{
    fdput(nullptr, notes, 1, "See {{DD=cust ledger, 40960}}{Balance} and {{DD=TEST,5}}{more}");
    const i32 first = 11 + width_of("See "), behind = first + width_of("Balance"), second = behind + width_of(" and ");

    move_to(first + 5);
    EXPECT_STREQ(reinterpret_cast<const char*>(pws->dd_screen), "CUSTLEDGER");
    EXPECT_EQ(s8btd(pws->dd_record), 40960);
    EXPECT_NEAR(lit_columns().first, first, 5);
    EXPECT_NEAR(lit_columns().second, behind, 3);

    // The first red column must now be in the second link, which also proves that the first link
    // was printed plain again.
    move_to(second + 5);
    EXPECT_STREQ(reinterpret_cast<const char*>(pws->dd_screen), "TEST");
    EXPECT_NEAR(lit_columns().first, second, 6);

    // This point is on "See", to the left of both links.
    move_to(15);
    EXPECT_FALSE(pws->G_2control & GC2_LINK_LIT);
    EXPECT_EQ(lit_columns().second, 0);
}
