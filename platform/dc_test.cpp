// Drawing, on screen and on pages.
#include <cmath>
#include <cairo.h>
#include <gtest/gtest.h>
#include <jpeglib.h>
#include <random>
#include "draw.h"
#include "font.h"

namespace
{

struct Canvas {  // a bitmap selected into a memory context
    // Members are initialised in the order they are declared, so dc must stay ahead of bitmap,
    // which is made from it.
    Canvas(i32 width, i32 depth) : dc(CreateCompatibleDC(0)), bitmap(CreateCompatibleBitmap(dc, width, depth))
    {
        before = SelectObject(dc, bitmap);
        const RECT all = {0, 0, width, depth};
        FillRect(dc, &all, GetStockObject(WHITE_BRUSH));
    }
    ~Canvas()
    {
        // The former bitmap goes back first, so that the canvas's own is no longer selected when
        // it is deleted.
        SelectObject(dc, before);
        DeleteObject(bitmap);
        DeleteDC(dc);
    }
    void fill(RECT area, COLORREF colour) const
    {
        const HBRUSH brush = CreateSolidBrush(colour);
        FillRect(dc, &area, brush);
        DeleteObject(brush);
    }
    // Reads through GetPixel, which answers 0xFFFFFFFF outside the clip. Pixels that are clipped
    // away therefore match no colour, and a caller that wants the whole canvas has to drop the
    // clip first.
    i32 count(COLORREF colour, i32 width, i32 depth) const
    {
        i32 n = 0;
        for (i32 y = 0; y < depth; ++y) {
            for (i32 x = 0; x < width; ++x) n += GetPixel(dc, x, y) == colour;
        }
        return n;
    }
    HDC dc;
    HBITMAP bitmap;
    HANDLE before;
};

// Height follows the sign rule of LOGFONT: positive for the whole cell, negative for the letters
// without internal leading. A width or weight of 0 leaves the choice to the font mapper. The turn
// is in tenths of a degree and sets both escapement and orientation.
HFONT font(const char* face, i32 height, i32 width = 0, i32 weight = 0, bool italic = false, i32 turn = 0)
{
    LOGFONTA wanted = {height, width, turn, turn, weight, italic, 0, 0, {}};
    // A name too long for the field is cut and still ends in a zero.
    std::snprintf(wanted.lfFaceName, sizeof wanted.lfFaceName, "%s", face);
    return CreateFontIndirectA(&wanted);
}

// A COLORREF holds red in its lowest byte, the reverse of the 0xRRGGBB order in which surfaces and
// pages keep their pixels.
constexpr COLORREF red = 0x0000FF, green = 0x00FF00, white = 0xFFFFFF;

}  // namespace

// Sets up a clip with a hole in it and checks that fills, copies and stretches all colour exactly
// the open pixels, neither more nor fewer.
TEST(Drawing, ClipRegionsBoundEveryOperation)
{
    const Canvas canvas(100, 50), source(100, 50);
    source.fill({0, 0, 100, 50}, green);
    const HRGN region = CreateRectRgn(10, 10, 60, 40);
    SelectClipRgn(canvas.dc, region);
    // The region can go at once: the checks below expect the context to hold on to the clip
    // without it.
    DeleteObject(region);
    ExcludeClipRect(canvas.dc, 20, 20, 30, 30);
    RECT box;
    GetClipBox(canvas.dc, &box);
    // The box surrounds the whole clip, so the hole does not change it.
    EXPECT_EQ(std::tie(box.left, box.top, box.right, box.bottom), std::make_tuple(10, 10, 60, 40));
    // The three points lie on the first open pixel, in the hole, and just past the right edge,
    // which is exclusive.
    EXPECT_TRUE(PtVisible(canvas.dc, 10, 10) && !PtVisible(canvas.dc, 25, 25) && !PtVisible(canvas.dc, 60, 10));
    // The pixel in the hole is white underneath, but a clipped point is not read.
    EXPECT_EQ(GetPixel(canvas.dc, 25, 25), 0xFFFFFFFFu);

    // The region of 50 by 30 less the hole of 10 by 10 leaves 1400 pixels.
    const i32 open = 50 * 30 - 100;
    // Each round whitens the open part, paints, and counts with the clip removed, because only
    // then would GetPixel reveal paint that strayed outside. The same clip is then built again for
    // the next round.
    const auto painted = [&](const char* what, COLORREF colour, auto&& paint) {
        SCOPED_TRACE(what);
        canvas.fill({0, 0, 100, 50}, white);
        paint();
        SelectClipRgn(canvas.dc, 0);
        EXPECT_EQ(canvas.count(colour, 100, 50), open);
        const HRGN again = CreateRectRgn(10, 10, 60, 40);
        SelectClipRgn(canvas.dc, again);
        DeleteObject(again);
        ExcludeClipRect(canvas.dc, 20, 20, 30, 30);
    };
    // The area reaches beyond the canvas on all sides, so nothing but the clip and the bitmap's
    // edges limits it.
    painted("fill", red, [&] { canvas.fill({-5, -5, 500, 500}, red); });
    painted("copy", green, [&] { BitBlt(canvas.dc, -3, -3, 200, 200, source.dc, -3, -3, SRCCOPY); });
    // A green block of 20 by 10 is enlarged five times to cover the canvas.
    painted("stretch", green, [&] { StretchBlt(canvas.dc, 0, 0, 100, 50, source.dc, 5, 5, 20, 10, SRCCOPY); });
}

TEST(Drawing, CopiesWithinOneStoreKeepWhatTheyStillNeed)
{
    const Canvas canvas(60, 60);
    // Each row is coloured with its own number, so a pixel read later tells which row it came
    // from.
    for (i32 y = 0; y < 60; ++y) canvas.fill({0, y, 60, y + 1}, COLORREF(y));
    // Source and destination overlap. Row 59 must receive the old row 49; copying from the top
    // down would have overwritten that row already and left 9 there.
    BitBlt(canvas.dc, 0, 10, 60, 50, canvas.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(GetPixel(canvas.dc, 5, 59), 49u);
    EXPECT_EQ(GetPixel(canvas.dc, 5, 5), 5u);
    const RECT area = {10, 10, 50, 40};
    RECT uncovered;
    // Only rows 10 to 39 take part, moving up by 5. Row 39 held 29 after the first copy and keeps
    // it, and the uncovered strip is rows 35 to 39.
    ScrollDC(canvas.dc, 0, -5, &area, nullptr, 0, &uncovered);
    EXPECT_EQ(GetPixel(canvas.dc, 20, 10), 5u);   // came up from row 15
    EXPECT_EQ(GetPixel(canvas.dc, 20, 39), 29u);  // uncovered: stays
    EXPECT_EQ(GetPixel(canvas.dc, 5, 10), 0u);    // beside the area
    EXPECT_EQ(uncovered.top, 35);
}

TEST(Drawing, SectionsShareTheirPixelsWithTheCaller)
{
    // Ten pixels of 24 bits take 30 bytes, which a DIB pads to 32 for each row. The positive
    // height of 6 means rows are stored from the bottom up.
    BITMAPINFO format = {{40, 10, 6, 1, 24, 0, 0, 0, 0, 0, 0}, {}};
    void* pixels = nullptr;
    const HDC dc = CreateCompatibleDC(0);
    const HBITMAP section = CreateDIBSection(dc, &format, 0, &pixels, 0, 0);
    const HANDLE before = SelectObject(dc, section);
    const RECT corner = {0, 0, 2, 1};
    const HBRUSH brush = CreateSolidBrush(red);
    FillRect(dc, &corner, brush);
    auto* bytes = static_cast<uchar*>(pixels);
    // Row 5 in memory is row 0 on screen, and offset 2 is red, as the bytes run blue, green, red.
    EXPECT_EQ(bytes[5 * 32 + 2], 255);  // the top row is stored last
    // Writes green straight into the first stored pixel, which is the bottom left one; the context
    // must see it without being told.
    bytes[1] = 255;
    EXPECT_EQ(GetPixel(dc, 0, 5), green);
    DeleteObject(section);  // still selected: goes when the context lets go of it
    EXPECT_EQ(GetPixel(dc, 0, 0), red);
    SelectObject(dc, before);
    // Once deselected the section is really gone, so its handle can no longer be selected.
    EXPECT_EQ(SelectObject(dc, section), 0u);
    DeleteObject(brush);
    DeleteDC(dc);
}

TEST(Drawing, MixesByAlphaAndLeavesAColourOut)
{
    const Canvas canvas(20, 10);
    const u32 image = image_create(10, 10, 32);
    uchar* pixels = image_pixels(image);
    for (i32 i = 0; i < 100; ++i) {
        // The bytes are blue, green, red, alpha: the upper five rows are red at half strength and
        // the lower five are fully transparent.
        const uchar pixel[4] = {0, 0, 255, uchar(i < 50 ? 128 : 0)};
        std::memcpy(pixels + i * 4, pixel, 4);
    }
    EXPECT_TRUE(image_draw(image, canvas.dc, 0, 0, 10, 10));
    // Red stays 255, while green and blue fall to 255 * 127 / 255 = 127, or 0x7F, over white.
    EXPECT_EQ(GetPixel(canvas.dc, 3, 3), 0x7F7FFFu);
    EXPECT_EQ(GetPixel(canvas.dc, 3, 8), white);
    const u32 smaller = image_create(5, 5, 32);
    SetStretchBltMode(image_dc(smaller), HALFTONE);
    image_draw(image, image_dc(smaller), 0, 0, 5, 5);  // scaling keeps colour and alpha apart
    // Red weighted by its alpha would read 128 here instead of 255.
    EXPECT_EQ(image_pixels(smaller)[2], 255);
    EXPECT_EQ(image_pixels(smaller)[3], 128);

    const Canvas source(10, 10);
    source.fill({0, 0, 5, 10}, red);
    // The red left half is skipped and the white right half is copied, so no red may arrive on the
    // canvas.
    TransparentBlt(canvas.dc, 10, 0, 10, 10, source.dc, 0, 0, 10, 10, red);
    EXPECT_EQ(canvas.count(red, 20, 10), 0);
    image_free(image);
    image_free(smaller);
}

// A handle that outlives its object has to be refused by each call, with an error code set,
// instead of reaching freed memory.
TEST(Drawing, ObjectsThatAreGoneAreRecognised)
{
    const HDC dc = CreateCompatibleDC(0);
    DeleteDC(dc);
    const RECT area = {0, 0, 5, 5};
    EXPECT_EQ(FillRect(dc, &area, GetStockObject(WHITE_BRUSH)), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    EXPECT_EQ(TextOutA(dc, 0, 0, "x", 1), 0);
    EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSX), 0);
    // Deleting a handle that is already gone still counts as success.
    EXPECT_TRUE(DeleteObject(dc));
}

// Prints onto an image in memory, so that what lands on the paper can be read back pixel by pixel.
TEST(Drawing, PagesTakeWhatScreensTake)
{
    cairo_surface_t* paper = cairo_image_surface_create(CAIRO_FORMAT_RGB24, 900, 300);
    auto page = std::make_shared<pf::Page>();
    // At 600 dots to the inch, 900 by 300 dots is a page of 1.5 by 0.5 inches.
    page->device.dots_x = page->device.dots_y = 600;
    page->device.paper_width = 900;
    page->device.paper_depth = 300;
    const HDC printer = pf::dc_on(page);
    // The page has no cairo context until the next line, so this call must do without one.
    TextOutA(printer, 0, 0, "lost", 4);  // no page is open yet
    page->cairo = cairo_create(paper);
    const RECT all = {0, 0, 900, 300}, half = {0, 0, 450, 300};
    FillRect(printer, &all, GetStockObject(WHITE_BRUSH));
    const HRGN region = CreateRectRgn(0, 0, 450, 300);
    SelectClipRgn(printer, region);
    DeleteObject(region);
    const HBRUSH brush = CreateSolidBrush(green);
    FillRect(printer, &all, brush);
    SelectClipRgn(printer, 0);
    FillRect(printer, &half, GetStockObject(WHITE_BRUSH));

    SetBkMode(printer, TRANSPARENT);
    // A memory context made from the printer takes over its resolution, so widths measured there
    // hold for the page.
    const HDC measuring = CreateCompatibleDC(printer);
    EXPECT_EQ(GetDeviceCaps(measuring, LOGPIXELSX), 600);
    for (const char* face : {"ARIAL", "BARS CODE 39"}) {
        const HFONT made = font(face, 100);
        SelectObject(printer, made);
        SelectObject(measuring, made);
        SIZE size;
        GetTextExtentPoint32A(measuring, "HIH", 3, &size);
        FillRect(printer, &all, GetStockObject(WHITE_BRUSH));
        TextOutA(printer, 20, 100, "HIH", 3);
        // Text on a page is held back at first; without this call the letters might not be on the
        // paper when it is read.
        pf::put_waiting_text(*page);
        cairo_surface_flush(paper);
        const auto* pixels = reinterpret_cast<const u32*>(cairo_image_surface_get_data(paper));
        i32 last = 0;
        for (i32 x = 0; x < 900; ++x) {
            // RGB24 takes 4 bytes a pixel, so rows of 900 have no padding and can be indexed this
            // way. Row 150 runs through the middle of letters 100 high that start at 100, and last
            // ends as the rightmost dark pixel.
            if ((pixels[150 * 900 + x] & 0xFF) < 0x80) last = x;
        }
        EXPECT_NEAR(last, 20 + size.cx, 12) << face;  // less what the last letter keeps free beside it
        DeleteObject(made);
    }
    const Canvas picture(10, 10);
    picture.fill({0, 0, 10, 10}, red);
    EXPECT_TRUE(StretchBlt(printer, 700, 100, 100, 100, picture.dc, 0, 0, 10, 10, SRCCOPY));
    cairo_surface_flush(paper);
    // The point is the centre of the enlarged picture. The paper holds 0xRRGGBB, hence 0xFF0000
    // for red; the mask drops the unused top byte.
    EXPECT_EQ(reinterpret_cast<const u32*>(cairo_image_surface_get_data(paper))[150 * 900 + 750] & 0xFFFFFF, 0xFF0000u);
    // A page has no surface to read from.
    EXPECT_EQ(GetPixel(printer, 0, 0), 0xFFFFFFFFu);
    DeleteDC(measuring);
    DeleteDC(printer);
    DeleteObject(brush);
    // The test made the cairo context and the paper itself, so it also destroys them, after the
    // printer context that drew on them.
    cairo_destroy(page->cairo);
    cairo_surface_destroy(paper);
}

// Paints random texts on an opaque green ground and compares the width of the green with the
// measured one, over many mixes of face, size, spacing and justification.
TEST(Text, PaintsExactlyAsWideAsItMeasures)
{
    // A fixed seed makes the generator yield the same numbers on each run, so that a failure can
    // be repeated.
    std::mt19937 random(7);
    // The result runs from 0 to n with both ends included.
    const auto up_to = [&](i32 n) { return i32(random() % u32(n + 1)); };
    constexpr const char* faces[] = {"ARIAL", "COURIER NEW", "No Such Face", "TIMES NEW ROMAN"};
    const Canvas canvas(3000, 60);
    SetBkMode(canvas.dc, OPAQUE);
    SetBkColor(canvas.dc, green);
    for (int round = 0; round < 120; ++round) {
        const HFONT made = font(faces[up_to(3)], 8 + up_to(30), up_to(1) * (6 + up_to(12)), up_to(1) * 700, up_to(1));
        SelectObject(canvas.dc, made);
        std::string text;
        // About one character in five is a blank; the others run from 33 to 167 and so go beyond
        // ASCII.
        for (i32 n = 1 + up_to(60); n; --n) text += char(up_to(4) ? 33 + up_to(134) : 32);
        SetTextCharacterExtra(canvas.dc, up_to(3) - 1);
        const i32 blanks = i32(std::count(text.begin(), text.end(), ' '));
        // The space to share out runs from -5 to 35, over at least one blank and at most as many
        // as the text has. Without blanks the count is 0.
        SetTextJustification(canvas.dc, up_to(40) - 5, blanks ? 1 + up_to(blanks - 1) : 0);

        SIZE size;
        GetTextExtentPoint32A(canvas.dc, text.data(), i32(text.size()), &size);
        canvas.fill({0, 0, 3000, 60}, white);
        TextOutA(canvas.dc, 5, 5, text.data(), i32(text.size()));
        ASSERT_GT(size.cx, 0);
        i32 first = 3000, last = 0;
        for (i32 x = 0; x < 3000; ++x) {
            bool cell = false;
            // One green pixel is enough for a column to count, since letters cover part of the
            // ground but seldom a full column.
            for (i32 y = 5; y < 5 + size.cy; ++y) cell |= GetPixel(canvas.dc, x, y) == green;
            if (!cell) continue;
            first = std::min(first, x);
            last = x;
        }
        EXPECT_EQ(first, 5);
        EXPECT_EQ(last - first + 1, size.cx) << text;

        // Justification is switched off first, because sharing out a remainder among blanks
        // depends on the whole text and the parts would not add up.
        SetTextJustification(canvas.dc, 0, 0);
        // The cut may fall at either end, so an empty part is measured too and must add nothing.
        const i32 cut = up_to(i32(text.size()));
        SIZE whole, a, b;
        GetTextExtentPoint32A(canvas.dc, text.data(), i32(text.size()), &whole);
        GetTextExtentPoint32A(canvas.dc, text.data(), cut, &a);
        GetTextExtentPoint32A(canvas.dc, text.data() + cut, i32(text.size()) - cut, &b);
        EXPECT_EQ(whole.cx, a.cx + b.cx);
        DeleteObject(made);
    }
}

TEST(Text, FontsKeepTheSizeAskedFor)
{
    const HDC dc = CreateCompatibleDC(0);
    TEXTMETRICA metrics;
    SelectObject(dc, font("ARIAL", 20));
    GetTextMetricsA(dc, &metrics);
    // A positive height asks for the whole cell, which ascent and descent have to fill exactly.
    EXPECT_EQ(metrics.tmHeight, 20);
    EXPECT_EQ(metrics.tmAscent + metrics.tmDescent, 20);
    SelectObject(dc, font("ARIAL", -20, 14));
    GetTextMetricsA(dc, &metrics);
    // A negative height leaves out the internal leading, so the cell itself may be taller than 20.
    EXPECT_EQ(metrics.tmHeight - metrics.tmInternalLeading, 20);
    EXPECT_EQ(metrics.tmAveCharWidth, 14);
    char face[40];
    GetTextFaceA(dc, sizeof face, face);
    EXPECT_STREQ(face, "ARIAL");  // a listed stand-in counts as found
    SelectObject(dc, font("No Such Face", 20));
    GetTextFaceA(dc, sizeof face, face);
    // For an unknown face the name reported is that of the font really used, not the one asked
    // for.
    EXPECT_STRNE(face, "NO SUCH FACE");
    DeleteDC(dc);
}

TEST(Text, TurnsAboutItsTopLeftCorner)
{
    const Canvas canvas(200, 200);
    SetBkMode(canvas.dc, TRANSPARENT);
    for (const char* face : {"ARIAL", "BARS CODE 39"}) {
        canvas.fill({0, 0, 200, 200}, white);
        // 900 tenths are a quarter turn anticlockwise: the text runs upwards from its starting
        // point, and the cell's height of 20 extends to the right.
        SelectObject(canvas.dc, font(face, 20, 0, 0, false, 900));
        TextOutA(canvas.dc, 100, 150, "ABC", 3);
        i32 left = 200, top = 200, right = 0, bottom = 0;
        for (i32 y = 0; y < 200; ++y) {
            for (i32 x = 0; x < 200; ++x) {
                if (GetPixel(canvas.dc, x, y) == white) continue;
                left = std::min(left, x), right = std::max(right, x), top = std::min(top, y),
                bottom = std::max(bottom, y);
            }
        }
        // The limits are x 100 to 120 and y up to 150, with one pixel to spare. If nothing were
        // painted, top would still be 200 and the last condition would fail.
        EXPECT_TRUE(left >= 99 && right <= 121 && bottom <= 151 && top < 125)
            << face << " " << left << " " << top << " " << right << " " << bottom;
    }
}

TEST(Text, TheListOfTextsFollowsWhatAPersonSees)
{
    // The switch is shared by the whole program, so it is set before any text is painted and put
    // back at the end.
    pf::note_texts = true;
    auto store = std::make_shared<pf::Surface>(400, 100);
    const HDC window = pf::dc_on(store);
    const Canvas saved(400, 100);
    SetBkMode(window, TRANSPARENT);
    TextOutA(window, 10, 10, "Customer", 8);
    // The second copy lies one pixel off the first and must replace it in the list, not add to it.
    TextOutA(window, 11, 11, "Customer", 8);  // a raised text is painted more than once
    TextOutA(window, 200, 10, "Smith", 5);
    const auto seen = [&] {
        std::string all;
        for (const auto& text : store->texts()) all += text.bytes + "|";
        return all;
    };
    EXPECT_EQ(seen(), "Customer|Smith|");
    // A copy takes the noted texts along with the pixels, which the last step relies on.
    BitBlt(saved.dc, 0, 0, 400, 100, window, 0, 0, SRCCOPY);
    const RECT box = {0, 0, 300, 100};
    // The box covers the places where both texts begin, so both leave the list.
    FillRect(window, &box, GetStockObject(WHITE_BRUSH));
    EXPECT_EQ(seen(), "");
    // Only the left 150 columns return, and Smith starts at 200.
    BitBlt(window, 0, 0, 150, 100, saved.dc, 0, 0, SRCCOPY);
    EXPECT_EQ(seen(), "Customer|");
    DeleteDC(window);
    pf::note_texts = false;
}

namespace
{

std::vector<uchar> jpeg(u32 width, u32 depth)  // all of one red
{
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    uchar* bytes = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&info, &bytes, &size);
    info.image_width = width;
    info.image_height = depth;
    info.input_components = 3;
    info.in_color_space = JCS_RGB;
    jpeg_set_defaults(&info);
    jpeg_start_compress(&info, TRUE);
    std::vector<uchar> line(width * 3);
    // The vector starts as zeros, so green and blue stay 0; the same line then serves for all
    // rows.
    for (u32 x = 0; x < width; ++x) line[x * 3] = 200;
    for (u32 y = 0; y < depth; ++y) {
        JSAMPROW row = line.data();
        jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    std::vector<uchar> file(bytes, bytes + size);
    // The library allocated this buffer with malloc and does not release it when the compressor is
    // destroyed.
    std::free(bytes);
    return file;
}

// A drawing as office programs store it, put together step by step.
class Steps
{
public:
    // The header of an enhanced metafile: 20 numbers after the 8 bytes of kind and size make 88
    // bytes. The bounds of 0 to 99 and 0 to 49 include their last pixel, so the drawing is 100 by
    // 50.
    Steps() { add(1, {0, 0, 99, 49, 0, 0, 2600, 1300, 0x464D4520, 0x10000, 0, 0, 0, 0, 0, 0, 100, 50, 26, 13}); }
    void add(u32 kind, const std::vector<i32>& numbers)
    {
        // The size counts the record's own 8 leading bytes, so a record with one number is 12
        // bytes long.
        const u32 head[2] = {kind, u32(8 + numbers.size() * 4)};
        put(head, sizeof head);
        put(numbers.data(), numbers.size() * 4);
    }
    std::vector<uchar> bytes;

private:
    void put(const void* data, size_t size)
    {
        const auto* from = static_cast<const uchar*>(data);
        bytes.insert(bytes.end(), from, from + size);
    }
};

}  // namespace

TEST(Pictures, PlayDrawings)
{
    Steps steps;
    steps.add(39, {1, 0, i32(red), 0});  // a red brush
    steps.add(37, {1});
    steps.add(37, {i32(0x80000008)});  // no outline
    steps.add(43, {0, 0, 50, 50});
    steps.add(82, {2, -20, 0, 0, 0, 700, 0, 0, 'A', 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    steps.add(37, {2});
    // The letter follows 17 numbers, so it starts 8 + 17 * 4 = 76 bytes into the record, the
    // offset given in it.
    steps.add(84, {0, 0, 0, 0, 1, 0, 0, 60, 10, 1, 76, 0, 0, 0, 0, 0, 0, 'H'});
    // Each point packs x into the lower half and y into the upper one; the last, plain 99, is x 99
    // and y 0.
    steps.add(87, {0, 0, 0, 0, 3, 50 | 49 << 16, 99 | 49 << 16, 99});
    steps.add(59, {});
    steps.add(27, {0, 0});
    steps.add(54, {10, 10});
    steps.add(60, {});
    steps.add(64, {0, 0, 0, 0});
    // The path must join the line and the two later pieces into one figure of 20 by 10 before it
    // is filled.
    steps.add(59, {});  // a box drawn in three pieces
    steps.add(27, {70, 38});
    steps.add(54, {90, 38});
    steps.add(89, {0, 0, 0, 0, 1, 90 | 48 << 16});
    steps.add(89, {0, 0, 0, 0, 1, 70 | 48 << 16});
    steps.add(61, {});
    steps.add(60, {});
    steps.add(62, {0, 0, 0, 0});
    steps.add(14, {0, 0, 0});
    const Canvas canvas(300, 100);
    const HENHMETAFILE file = SetEnhMetaFileBits(u32(steps.bytes.size()), steps.bytes.data());
    ASSERT_TRUE(file);
    RECT bounds;
    pf_metafile_bounds(file, &bounds);
    EXPECT_EQ(bounds.right, 100);
    EXPECT_TRUE(pf_metafile_draw(file, canvas.dc, 50, 0, 200, 100));  // twice as large
    // Doubled in size, the square of 50 covers 100 by 100 and the box 40 by 20, with no outline to
    // add or cover red.
    EXPECT_EQ(canvas.count(red, 300, 100), 100 * 100 + 40 * 20);
    i32 letter = 0;
    for (i32 y = 10; y < 90; ++y) {
        for (i32 x = 160; x < 240; ++x) letter += GetPixel(canvas.dc, x, y) < 0x404040;
    }
    EXPECT_GT(letter, 100);
    DeleteEnhMetaFile(file);

    std::mt19937 random(5);
    for (int round = 0; round < 1500; ++round) {
        std::vector<uchar> damaged = steps.bytes;
        // Damage begins after the 88 bytes of the header, so that the steps themselves are put to
        // the test. A refused file is as good as one that is drawn; neither may crash.
        for (u32 n = 1 + random() % 6; n; --n) damaged[88 + random() % (damaged.size() - 88)] = uchar(random());
        if (const HENHMETAFILE odd = SetEnhMetaFileBits(u32(damaged.size()), damaged.data())) {
            pf_metafile_draw(odd, canvas.dc, 0, 0, 60, 40);
            DeleteEnhMetaFile(odd);
        }
    }
    // Thirty bytes cannot even hold the header.
    EXPECT_FALSE(SetEnhMetaFileBits(30, steps.bytes.data()));
    std::vector<uchar> far = steps.bytes;
    // The corners keep the size of 100 by 50 but sit at the lowest i32. Subtracting such a corner
    // from 0 gives 2^31, one more than an i32 can hold.
    const i32 corners[] = {INT32_MIN, INT32_MIN, INT32_MIN + 99, INT32_MIN + 49};
    std::memcpy(&far[8], corners, sizeof corners);
    const HENHMETAFILE aside = SetEnhMetaFileBits(u32(far.size()), far.data());
    EXPECT_TRUE(pf_metafile_draw(aside, canvas.dc, 0, 0, 60, 40));
    DeleteEnhMetaFile(aside);

    Steps senseless;                                           // a circle larger than any page would be drawn for ever
    constexpr i32 huge = 0x7E967699, circle = 42, units = 35;  // 10 to the 38th
    // The scale is passed as the bits of a float. Multiplied by 50 it goes past the largest float,
    // and the drawing still has to come to an end.
    senseless.add(units, {huge, 0, 0, huge, 0, 0});
    senseless.add(circle, {0, 0, 50, 50});
    senseless.add(14, {0, 0, 0});
    const HENHMETAFILE large = SetEnhMetaFileBits(u32(senseless.bytes.size()), senseless.bytes.data());
    ASSERT_TRUE(large);
    EXPECT_TRUE(pf_metafile_draw(large, canvas.dc, 0, 0, 60, 40));
    DeleteEnhMetaFile(large);
}

TEST(Pictures, ReadWhatWasWrittenAndRefuseDamage)
{
    pf::Surface surface(7, 5);
    pf::fill_area(surface, {0, 0, 3, 5}, 0xFF102030);
    std::vector<uchar> png = pf::png_of(surface);
    const u32 image = image_load(png.data(), png.size());
    ASSERT_TRUE(image);
    EXPECT_EQ(image_width(image), 7);
    // The first byte is blue, the lowest byte of 0xFF102030.
    EXPECT_EQ(image_pixels(image)[0], 0x30);
    image_free(image);

    // The sizes are the file header, the info header, two colours and two rows; 9 pixels of one
    // bit need 2 bytes, padded to 4.
    uchar bmp[14 + 40 + 8 + 8] = {'B', 'M'};  // 9 x 2 pixels of one bit
    const BITMAPINFOHEADER header = {40, 9, 2, 1, 1, 0, 0, 0, 0, 2, 0};
    const u32 offset = 62, colours[2] = {0x0000FF, 0xFFFFFF};
    std::memcpy(bmp + 10, &offset, 4);
    std::memcpy(bmp + 14, &header, 40);
    std::memcpy(bmp + 54, colours, 8);
    // Rows are stored from the bottom up, so the second one is the top, and its highest bit is the
    // leftmost pixel.
    bmp[62 + 4] = 0x80;  // top left
    const u32 flat = image_load(bmp, sizeof bmp);
    ASSERT_TRUE(flat);
    EXPECT_EQ(image_pixels(flat)[1], 255);
    // Byte 1 is the green of the white pixel, byte 4 that of the blue pixel beside it, at three
    // bytes a pixel.
    EXPECT_EQ(image_pixels(flat)[4], 0);
    image_free(flat);
    // Header, colours and rows come to 40 + 8 + 8 = 56 bytes; with one byte less, the answer is 0.
    EXPECT_EQ(pf_dib_bytes(bmp + 14, sizeof bmp - 14), sizeof bmp - 14);
    EXPECT_EQ(pf_dib_bytes(bmp + 14, sizeof bmp - 15), 0u);

    const std::vector<uchar> photo = jpeg(20, 15);
    const u32 loaded = image_load(photo.data(), photo.size());
    ASSERT_TRUE(loaded);
    EXPECT_EQ(image_depth(loaded), 15);
    // JPEG does not keep colours exactly, hence the margin.
    EXPECT_NEAR(image_pixels(loaded)[2], 200, 8);
    image_free(loaded);

    std::mt19937 random(3);
    const std::vector<uchar> files[] = {png, {bmp, bmp + sizeof bmp}, photo};
    for (int round = 0; round < 6000; ++round) {
        std::vector<uchar> damaged = files[round % 3];
        for (u32 n = 1 + random() % 4; n; --n) damaged[random() % damaged.size()] = uchar(random());
        if (random() % 3 == 0) damaged.resize(random() % damaged.size());
        // With no spare capacity behind the data, a read past the end leaves the allocation, where
        // a memory checker can notice it.
        damaged.shrink_to_fit();
        if (const u32 made = image_load(damaged.data(), damaged.size())) {
            // A damaged file may still load, but its rows must then have room for three bytes a
            // pixel.
            EXPECT_GE(image_pitch(made), image_width(made) * 3);
            image_free(made);
        }
    }
}
