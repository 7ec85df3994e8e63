// Pens, brushes and fonts that are kept for painting.
#include "painting_fixture.h"

using painting_test::Painted;

// Checks the drawing lock, the filled lines and the tables of brushes, pens and fonts. Most tests
// compare handles or counts before and after further requests, to show that an equal request is
// answered from the table. Others ask for more tools than a table holds and check that requests
// still succeed afterwards. Painted pixels are read back where the result can only be seen on the
// surface.
struct Tools : Painted {
};

TEST_F(Tools, LockIsNestedByItsHolderAndRefusedToOthers)
{
    EXPECT_EQ(lock_DC(pws), 0);
    EXPECT_EQ(lock_DC(pws), -1);
    i16 other = 0;
    const auto ask = [](void* asked) -> u32 {
        auto& [workspace, answer] = *static_cast<std::pair<PWS*, i16*>*>(asked);
        *answer = lock_DC(workspace);
        return 0;
    };
    // The pair and other live in this frame and the thread writes through them, so the test must
    // wait for the answer before going on.
    std::pair<PWS*, i16*> asked{pws, &other};
    CreateThread(nullptr, 0, ask, &asked, 0, nullptr);
    while (!other) Sleep(1);
    EXPECT_EQ(other, 1);
    // The holder's id is cleared while the lock is still held; after freeing, this could wipe out
    // the id of the next holder.
    pws->DC_lock_id = 0;
    pf_lock_free(&pws->DC_lock);
}

TEST_F(Tools, LinesAreFilledRectanglesOnWindowAndBackBuffer)
{
    want_brush(0x112233);
    // Equal points with thickness 2 fill columns 10 and 11 of rows 5 and 6, so 11,6 is painted and
    // 12,6 is not.
    draw_line(2, 10, 5, 10, 5);
    draw_line(1, 50, 20, 90, 20);
    EXPECT_EQ(pixel(11, 6), 0x112233u);
    EXPECT_NE(pixel(12, 6), 0x112233u);
    EXPECT_EQ(pixel(89, 20), 0x112233u);
    EXPECT_NE(pixel(90, 20), 0x112233u);
    EXPECT_EQ(GetPixel(pws->memDC, 89, 20), 0x112233u);
}

TEST_F(Tools, CachesFindEarlierToolsAndStartOverWhenFull)
{
    const HBRUSH red = want_brush(0x0000FF);
    EXPECT_EQ(want_brush(0x0000FF), red);
    EXPECT_EQ(want_brush(0x010101), GetStockObject(HOLLOW_BRUSH));
    // Seventy more colours do not fit into the table, so it starts over on the way and red has to
    // be made anew afterwards.
    for (u32 i = 0; i < 70; ++i) EXPECT_NE(want_brush(0x100000 + i), 0u);
    EXPECT_LE(pws->max_brushes, 60);
    EXPECT_NE(want_brush(0x0000FF), 0u);

    want_brush(u32(-0x0000FF));  // every other pixel white
    draw_line(1, 0, 0, 2, 0);
    // White and red differ by 0xFFFFFF ^ 0x0000FF = 0xFFFF00 in either order, so it does not
    // matter which pixel is the white one.
    EXPECT_EQ(pixel(0, 0) ^ pixel(1, 0), 0xFFFF00u);

    const HPEN pen = want_pen(0x0000FF, 1);
    save_current_pen(0);
    want_pen(0x00FF00, 1);
    save_current_pen(1);
    EXPECT_EQ(pws->current_pen, pen);
}

TEST_F(Tools, FontsAreMadeOnceAndTheTableNeverFills)
{
    const u16 height = want_font(pws->hDC, 0, 0, 0, 16, 0);
    EXPECT_EQ(height, 16);
    const u16 first = pws->cur_font, live = gbl->max_fonts;
    // Bold needs a font of its own, while another colour does not: the count rises by one and the
    // last request returns to the first entry.
    want_font(pws->hDC, 0, 0, PTR_BOLD, 16, 0);
    want_font(pws->hDC, 0x0000FF, 0, 0, 16, 0);
    EXPECT_EQ(pws->cur_font, first);
    EXPECT_EQ(gbl->max_fonts, live + 1);
    for (u16 size = 20; size < 100; ++size) {
        EXPECT_EQ(want_font(pws->hDC, 0, 0, 0, size, 0), size);
        EXPECT_LT(gbl->max_fonts, 64);
    }
}

TEST_F(Tools, ASavedFontOutlivesItsPlaceInTheTable)
{
    want_font(pws->hDC, 0x0000FF, 0, PTR_BOLD, 23, 0);
    save_font();
    // Eighty other sizes push the saved font out of the table, so restore_font has to bring back
    // its size, colour, face and bold from what was saved.
    for (u16 size = 100; size < 180; ++size) want_font(pws->hDC, 0, 0, 0, size, 0);
    EXPECT_EQ(restore_font(), 23);
    EXPECT_EQ(pws->current_font_rgb, 0x0000FFu);
    uchar face[41];
    u32 flags;
    get_font_info(face, nullptr, &flags, nullptr, nullptr);
    EXPECT_STREQ(reinterpret_cast<char*>(face), "ARIAL");
    EXPECT_EQ(flags, PTR_BOLD);
}

TEST_F(Tools, FontNamesAreNumberedWithoutRegardToCase)
{
    const uchar courier = add_font("Courier New");
    EXPECT_NE(courier, 0);
    EXPECT_EQ(add_font("COURIER NEW"), courier);
    EXPECT_EQ(add_font(""), 0);
}
