// Pictures on a screen.
#include "painting_fixture.h"

using painting_test::Painted;

// Writes small bitmap files into the temporary folder and checks how they are loaded, sized,
// painted and scaled. The tests hand the path to the painting functions and then look at the
// bitmap entry, at the pixels on the screen, or at the number of loaded pictures in pws. Picture
// tables and wallpaper handles live in pws and gbl rather than in the fixture, so a test that
// fills the wallpaper slots by hand also empties them. The last test needs no file, for it builds
// its picture in memory.
struct Pictures : Painted {
    static std::string path(const std::string& name)
    {
        char folder[260];
        GetTempPathA(sizeof folder, folder);
        return folder + name;
    }

    // A bitmap file of 24 bits, all of one colour, that may tell lies about its size.
    static void write_bmp(const std::string& name, i32 w, i32 d, i32 told_width)
    {
        // Rows of a bitmap file are padded to a multiple of four bytes: 10 pixels take 30 bytes
        // and fill 32. The size follows the true width w; told_width goes into the header only.
        const u32 bytes = u32((w * 3 + 3) & ~3) * u32(d);
        std::vector<uchar> file(14 + 40 + bytes, 0x80);
        auto* header = new (&file[14]) BITMAPINFOHEADER{40, told_width, d, 1, 24, 0, 0, 0, 0, 0, 0};
        file[0] = 'B', file[1] = 'M';
        const u32 size = u32(file.size()), start = 54;
        std::memcpy(&file[2], &size, 4);
        std::memcpy(&file[10], &start, 4);
        (void)header;
        const HANDLE out = CreateFileA(name.c_str(), FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
        u32 put;
        WriteFile(out, file.data(), size, &put, nullptr);
        CloseHandle(out);
    }
};

TEST_F(Pictures, SizesFollowTheRequest)
{
    write_bmp(path("wide.bmp"), 200, 100, 200);
    const struct {
        u32 w, d;
        i32 shown_w, shown_d;
    } cases[] = {{0, 0, 200, 100}, {100, 0, 100, 50}, {0, 25, 50, 25}, {30, 40, 30, 40}};
    // A side given as 0 follows from the other one in proportion: width 100 of 200 x 100 gives
    // depth 50, and depth 25 gives width 50. With both given, the proportions are dropped, as in
    // 30 x 40.
    for (const auto& c : cases) {
        const bitmap_c* b = load_bitmap(pws, path("wide.bmp").c_str(), 0, 1, 0, 0, c.w, c.d, 0);
        ASSERT_TRUE(b);
        EXPECT_EQ(b->show_width, c.shown_w);
        EXPECT_EQ(b->show_depth, c.shown_d);
    }
    // An ending of a slash and a number on the path is read as the opacity, not as part of the
    // file name.
    EXPECT_EQ(load_bitmap(pws, path("wide.bmp/50").c_str(), 0, 1, 0, 0, 0, 0, 0)->opacity, 50);
    u16 w, d;
    EXPECT_TRUE(bitmap_wd(path("wide.bmp").c_str(), 0, 0, &w, &d));
    EXPECT_EQ(w, 200);
    release_bitmaps();
    EXPECT_EQ(pws->max_bitmaps, 0);
}

TEST_F(Pictures, AFileThatPromisesMoreThanItHoldsIsNotFound)
{
    // The header claims rows of 90000 bytes, while the whole file has 54 + 10 * 32 = 374. The
    // loader has to refuse it before reading pixels and leave no entry in the table.
    write_bmp(path("liar.bmp"), 10, 10, 30000);
    EXPECT_FALSE(load_bitmap(pws, path("liar.bmp").c_str(), 0, 1, 0, 0, 0, 0, 0));
    EXPECT_EQ(pws->max_bitmaps, 0);
    EXPECT_EQ(paint_bitmap(path("liar.bmp").c_str(), 0, 0, 0, 0, 0), 0);
}

// Pictures of 16 bits have no table of colours; the places of their channels may stand in its place.
TEST_F(Pictures, PixelsBeginWhereTheHeaderSays)
{
    // The offset in the file header stays 0 in both rounds, so the start of the pixels has to come
    // from the info header: byte 54 for packing 0, byte 66 when the three masks stand between.
    for (const u32 packing : {0u, 3u}) {
        std::vector<uchar> file(14 + 40 + (packing ? 12 : 0), 0);
        new (&file[14]) BITMAPINFOHEADER{40, 4, 4, 1, 16, packing, 0, 0, 0, 0, 0};
        const u32 masks[3] = {0x7C00, 0x3E0, 0x1F};
        if (packing) std::memcpy(&file[54], masks, 12);
        // The bytes 00 7C make the word 0x7C00, all five red bits set, which shows as full red.
        // Four such pixels fill 8 bytes, so the rows need no padding.
        for (int i = 0; i < 16; ++i) file.insert(file.end(), {0x00, 0x7C});
        file[0] = 'B', file[1] = 'M';
        const std::string name = path("red [3] (" + std::to_string(packing) + ").bmp");
        const HANDLE out = CreateFileA(name.c_str(), FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
        u32 put;
        WriteFile(out, file.data(), u32(file.size()), &put, nullptr);
        CloseHandle(out);
        EXPECT_EQ(paint_bitmap(name.c_str(), 20, 20, 0, 0, 0), 4);
        EXPECT_EQ(pixel(21, 21), 0x0000FFu);
        paint_bitmap((name + "/T=RGB(255,0,0)").c_str(), 40, 20, 0, 0, 0);  // red is left out
        EXPECT_NE(pixel(41, 21), 0x0000FFu);
    }
}

TEST_F(Pictures, PromptsKeepTheirPicturesWhenTheTableIsFull)
{
    // The prompt holds a pointer to its picture, so its entry must survive when 40 further files
    // pass through a table of at most 30. Each of these loads must succeed too, which means that
    // entries of other pictures are given up.
    const u16 n = add({0, 0, 50, 50}, {0, 0, 0, 0});
    write_bmp(path("kept.bmp"), 8, 8, 8);
    fdput(pws->screenMMD, rec::screen::bitmap, n, path("kept.bmp").c_str());
    setup_bitmaps(pws->screenMMD);
    const bitmap_c* kept = pws->pmtrec[n]->pmt_bitmap[0];
    ASSERT_TRUE(kept);
    for (i32 i = 0; i < 40; ++i) {
        const std::string name = path("p" + std::to_string(i) + ".bmp");
        write_bmp(name, 4, 4, 4);
        EXPECT_TRUE(load_bitmap(pws, name.c_str(), 0, 1, 0, 0, 0, 0, 0)) << name;
    }
    EXPECT_EQ(pws->pmtrec[n]->pmt_bitmap[0], kept);
    EXPECT_LE(pws->max_bitmaps, 30);
    display_bitmap(n, 3);  // falls back to the only type there is
    EXPECT_EQ(pixel(2, 2), 0x808080u);
}

TEST_F(Pictures, WallpaperIsLaidFromTheCornerOfTheWindow)
{
    const std::string name = path("paper.bmp");
    constexpr i32 size = 100;
    std::vector<uchar> file(54 + 3 * size * size);
    new (&file[14]) BITMAPINFOHEADER{40, size, size, 1, 24, 0, 0, 0, 0, 0, 0};
    for (i32 y = 0; y < size; ++y)
        for (i32 x = 0; x < size; ++x) {  // blue tells the column, red the row
            // Rows are stored from the bottom up, so row y of the picture is row 99 - y of the
            // file. A row of 300 bytes needs no padding.
            uchar* at = &file[size_t(54 + 3 * ((size - 1 - y) * size + x))];
            at[0] = uchar(x), at[2] = uchar(y);
        }
    const HANDLE out = CreateFileA(name.c_str(), FILE_WRITE, 0, nullptr, FILE_EMPTY, 0, 0);
    u32 put;
    WriteFile(out, file.data(), u32(file.size()), &put, nullptr);
    CloseHandle(out);
    gbl->wallpaper_file[0] = open_file(name.c_str(), 0);
    gbl->wallpaper_bytes[0] = u32(file.size() - 14);
    display_wallpaper(add({150, 30, 120, 40}, {0, 0, 0, 0}), 0);
    const auto at = [](i32 x, i32 y) { return COLORREF(x << 16 | y); };
    EXPECT_EQ(pixel(150, 30), at(50, 30));
    // Tiles are counted from the window's corner, not the prompt's: column 269 shows picture
    // column 69. The prompt ends there, at 150 + 120 - 1, so column 270 must stay unpainted.
    EXPECT_EQ(pixel(269, 69), at(69, 69));  // begins again at 200
    EXPECT_NE(pixel(270, 69), at(70, 69));
    CloseHandle(std::exchange(gbl->wallpaper_file[0], 0));
    DeleteObject(std::exchange(gbl->wallpaper_bitmap[0], 0));
    gbl->wallpaper_on = 0;
}

TEST_F(Pictures, ShrinkingKeepsWhiteWhite)
{
    bitmap_c b{};
    b.image = image_create(90, 60, 24);
    b.width = 90;
    b.depth = 60;
    std::memset(image_pixels(b.image), 255, size_t(image_pitch(b.image)) * 60);
    // Same bits, no opacity and smaller on both sides lead to averaging. Its shares are rounded
    // down, which could turn white into grey; 250 is the least that passes.
    scale_bitmap(&b, 37, 19);
    ASSERT_EQ(image_width(b.scaled_image), 37);
    for (i32 y = 0; y < 19; ++y)
        for (i32 x = 0; x < 37 * 3; ++x)
            ASSERT_GE(image_pixels(b.scaled_image)[y * image_pitch(b.scaled_image) + x], 250);
    image_free(b.scaled_image);
    image_free(b.image);
}
