// Texts with codes: where they are placed, measured and painted.
#include <random>
#include "canvas.h"
#include "typing_fixture.h"

namespace
{

// A COLORREF keeps red in its lowest byte and blue in the third, so 0x0000FF is red here.
constexpr COLORREF black = 0x000000, white = 0xFFFFFF, red = 0x0000FF, high = 0x00C000;

// The tests print or measure a marked-up text in one box and then read the pixels back. What isn't
// white counts as ink, so the ground has to be white before anything is painted and a test may
// only compare places inside 600 by 200.
class MarkedText : public typing_test::Typing
{
protected:
    void SetUp() override
    {
        Typing::SetUp();
        gbl->G_colors[0] = black;
        // The box covers x from 10 to 590 and y from 50 to 74; the places expected below are
        // worked out from these numbers.
        box.x = 10, box.y = 50, box.w = 580, box.d = 24;
        box.font_size = 16;
        clear();
    }

    // The screen and the back buffer are both wiped, because PaintsWhatItMeasures compares them
    // pixel by pixel.
    void clear() const
    {
        const RECT all{0, 0, 600, 200};
        for (const HDC dc : {pws->screenDC, pws->memDC}) FillRect(dc, &all, GetStockObject(WHITE_BRUSH));
    }

    // Wipes first, so two calls never show together. A test that needs other colours or several
    // texts in one picture calls print_text_xyz() itself.
    i32 print(const char* text)
    {
        clear();
        return print_text_xyz(text, black, white, &box);
    }

    i32 width(const char* text) { return measure_text_xyz(1, text, &box); }

    // Where something is painted that satisfies a test of the colour; left > right = nowhere.
    template <class Test>
    RECT find(Test&& is, RECT in = {0, 0, 600, 200}) const
    {
        // The start is turned inside out, so the first hit sets all four sides. Right and bottom
        // are the last pixels found, not one past them: a painted width is right - left + 1.
        // Without a hit right stays -1, and a check that it lies beyond some place fails.
        RECT found{600, 200, -1, -1};
        for (i32 y = in.top; y < in.bottom; ++y) {
            for (i32 x = in.left; x < in.right; ++x) {
                if (!is(GetPixel(pws->screenDC, x, y))) continue;
                found = {std::min(found.left, x), std::min(found.top, y), std::max(found.right, x),
                         std::max(found.bottom, y)};
            }
        }
        return found;
    }
    RECT ink(RECT in = {0, 0, 600, 200}) const
    {
        return find([](COLORREF c) { return c != white; }, in);
    }
    // Blue isn't looked at. The limit on green leaves out pale edges of letters: half red and half
    // white has green near 0x80, above 0x60.
    static bool is_red(COLORREF c) { return (c & 0xFF) > 0xC0 && (c >> 8 & 0xFF) < 0x60; }

    pcoord box{};
};

}  // namespace

TEST_F(MarkedText, PlacesTextWhereTheCodesSay)
{
    const i32 ab = width("AB");
    // Most widths below are sums with ab, which would prove little if the font measured as
    // nothing.
    ASSERT_GT(ab, 10);
    // A width is the distance from the start of the text to its furthest end. With ab = 20, cn200
    // puts AB at 201 - 10 = 191 and ends at 211. After d100 the decimal point stands at 100, so
    // only ".50" lies beyond it. Three tabs make 18, six each. Remarks, braces and hidden data
    // take no room, the longer of two lines counts, and an opening without its end is measured as
    // plain text.
    const std::tuple<const char*, i32> cases[] = {
        {"BoxCode{{x70}}Dimensions{{r270}}Weight{{r320}}Cost", 321},
        {"{{x100}}AB", 100 + ab},
        {"AB{{h20}}AB", 2 * ab + 20},
        {"{{r200}}AB", 201},
        {"{{cn200}}AB", 201 - ab / 2 + ab},
        {"{{d100}}12.50", 100 + width(".50")},
        {"{{x = 50}}AB", 50 + ab},
        {"{{50,3}}AB", 50 + ab},
        {"{{hl100}}AB", 100 + ab},
        {"[[a remark]]AB", ab},
        {"{AB}{AB}", 2 * ab},
        {"{AB;hidden data}AB", 2 * ab},
        {"{{*,q5,x60}}AB", 60 + ab},
        {"{{f=,a=,s=,c=}}AB", ab},
        {"\t\t\tAB", 18 + ab},
        {"AB\r\nABAB", 2 * ab},
        {"{{", width("\\{{") - width("\\")},
    };
    for (const auto& [text, wanted] : cases) {
        EXPECT_EQ(width(text), wanted) << text;
        // Set anew after each case, so that no scale left by one text can reach the next.
        pws->x_adj = 100;
    }
    pws->x_adj = 50;
    // A place is scaled by x_adj as a percentage: 100 * 50 / 100 = 50. No letters follow, so the
    // place alone makes the width.
    EXPECT_EQ(width("{{x100}}"), 50);
    pws->x_adj = 100;
}

TEST_F(MarkedText, PaintsWhatItMeasures)
{
    for (const char* text : {"Customer", "{{x100}}Customer{{x300}}Total", "{{s=24}}Big{{s=}} small", "{{r300}}Right"}) {
        print(text);
        const RECT seen = ink();
        // Text begins one pixel inside the box. The tolerance is for the blank margin that a last
        // letter may have within its own width.
        EXPECT_NEAR(seen.right, left_of(box) + 1 + width(text), 3) << text;
    }
    // Only the last text is still there to compare. Every seventh column over the full height
    // makes 86 columns, enough to meet each letter without reading all pixels.
    for (i32 x = 0; x < 600; x += 7) {  // the back buffer holds the same picture
        for (i32 y = 0; y < 200; ++y) ASSERT_EQ(GetPixel(pws->screenDC, x, y), GetPixel(pws->memDC, x, y));
    }
}

TEST_F(MarkedText, LightColoursAreDarkenedOnLightGround)
{
    for (const char* text : {"{{c=white}}AB", "{{c=gold}}AB"}) {
        clear();
        print(text);
        // White has 255 in green, so text left in that colour finds nothing here and right would
        // be -1.
        const auto is_dark = [](COLORREF c) { return (c >> 8 & 0xFF) < 170; };
        EXPECT_GT(find(is_dark).right, 5) << text;
    }
}

TEST_F(MarkedText, ChangesLastUntilTheyAreTakenBack)
{
    print("{{c=rgb(255,0,0)}}AB{{c=,x200}}AB");
    // The empty c= takes the red back before the second AB, so no red may be found at 200 or
    // beyond.
    EXPECT_LT(find(is_red).right, 100);
    EXPECT_GT(ink({200, 0, 600, 200}).right, 200);
    clear();
    // The handle is kept in apart and has to be put back below, since later measuring uses it
    // again.
    const HDC apart = std::exchange(pws->measure_scrDC, HDC(0));  // as before the first change of size
    print_text_xyz("A{{r300}}AB", red, white, &box);              // measured before it is painted
    pws->measure_scrDC = apart;
    EXPECT_GT(find(is_red).right, 280);
    const i32 plain = ink().bottom - ink().top;
    print("{{s=30}}A{{s=,x200}}A");
    EXPECT_GT(ink({0, 0, 100, 200}).bottom - ink({0, 0, 100, 200}).top, plain + 5);
    // Same height as the plain letters: the empty s= has restored the size, not merely changed it.
    EXPECT_EQ(ink({200, 0, 600, 200}).bottom - ink({200, 0, 600, 200}).top, plain);
    // v moves what follows down by ten pixels and v-10 up again; the areas are cut so that each
    // holds one of the three letters.
    print("A{{v10}}{{x200}}A{{v-10}}{{x300}}A");
    EXPECT_EQ(ink({200, 0, 290, 200}).top, ink({0, 0, 100, 200}).top + 10);
    EXPECT_EQ(ink({300, 0, 600, 200}).top, ink({0, 0, 100, 200}).top);
    // Shifts add up: 10 - 4 = 6.
    print("A{{v10}}{{v-4}}{{x200}}A");  // codes side by side
    EXPECT_EQ(ink({200, 0, 290, 200}).top, ink({0, 0, 100, 200}).top + 6);
    print("{{a=o}}A");
    print("AB");
    const i32 end = ink().right;
    // TextOut fills the ground behind its characters if the background mode is opaque. Eight
    // blanks over the start of the text would then wipe out AB and move its right end.
    TextOutA(pws->screenDC, left_of(box), box.y, "        ", 8);  // what comes later covers nothing
    EXPECT_EQ(ink().right, end);
}

TEST_F(MarkedText, AFitEndsAtTheNextOne)
{
    std::string text;
    // ends_fit() sees the next sq, so each code fits a single letter. Nested, with only three
    // measurings a level, 14 levels would already take 3 to the 14th, about 4.8 million.
    for (int i = 0; i < 14; ++i) text += "{{sq9}}a";
    print(text.c_str());  // one inside the other it would take for ever
    EXPECT_GT(ink().right, 0);
}

// Without a context of its own, measuring shares the one that is painted in.
TEST_F(MarkedText, MeasuringOnTheWayLeavesNoTrace)
{
    const HDC apart = std::exchange(pws->measure_scrDC, HDC(0));
    clear();
    // To end at 300 the text is measured before it is painted, and the group {F} changes the
    // colour on the way. The red has to be back when "Press" is painted.
    print_text_xyz("{{r300}}Press {F}", red, white, &box);
    // Red must start further left than "ss {F}" would, so the first letters of "Press" have it
    // too.
    EXPECT_LT(find(is_red).left, 300 - width("ss {F}"));
    clear();
    box.font_flags = 0x10;  // ends at the right
    print_text_xyz("AB{{s=30}}C{{s=,c=}}AB", red, white, &box);
    const RECT all = ink(), coloured = find(is_red);
    // The right edge of the box: 10 + 580 = 590.
    EXPECT_NEAR(all.right, 590, 4);
    EXPECT_NEAR(all.right - all.left, width("AB{{s=30}}C{{s=}}AB"), 4);
    // Both ends of the text are red, also the AB behind the larger C, so neither the size nor the
    // empty c= loses the colour given to the call.
    EXPECT_NEAR(coloured.left, all.left, 2);
    EXPECT_NEAR(coloured.right, all.right, 2);
    box.font_flags = 0;
    pws->measure_scrDC = apart;
}

TEST_F(MarkedText, HotTextKeepsItsDataReady)
{
    // The size 16 set before the group equals the box's own, so these widths measured without
    // codes still tell where the word lies.
    const i32 begin = left_of(box) + 1 + width("MM "), end = begin + width("Total");
    // Five pixels into the word and half way down the box of 24, hot_colour() finds the pointer
    // over the text.
    pws->G_mouse_x = i16(begin + 5);
    pws->G_mouse_y = i16(box.y + 12);
    print("MM {{hot}}{{s=16}}{Total;to be told}MM");
    ASSERT_TRUE(pws->G_help_hotdata);
    // The record holds the whole group, the shown word included, up to its closing brace.
    EXPECT_STREQ(reinterpret_cast<char*>(pws->G_help_hotdata->MMD_buf), "Total;to be told");
    // None of these letters reaches below the base line, so a lower bottom can only come from the
    // underline.
    EXPECT_GT(ink({begin, 0, end, 200}).bottom, ink({0, 0, begin - 2, 200}).bottom);  // underlined, and only this
    EXPECT_EQ(ink({end + 2, 0, 600, 200}).bottom, ink({0, 0, begin - 2, 200}).bottom);
    EXPECT_NEAR(ink().right, end + width("MM"), 3);
    // The record belongs to pws once the text is painted; it is freed and the pointer emptied
    // together, or the next hot text would free it again.
    fremod(std::exchange(pws->G_help_hotdata, nullptr));
    pws->G_mouse_x = pws->G_mouse_y = 0;
}

// On paper numbers are units of the page, read with two decimals.
TEST_F(MarkedText, MeasuresPagesInTheirUnits)
{
    const HDC paper = CreateCompatibleDC(0);
    const Keep measuring(pws->measure_ptrDC, paper);
    pws->G_horz_pix_cvt = pws->G_vert_pix_cvt = 60000;  // 600 pixels a unit
    const auto on_paper = [&](const char* text) { return measure_text_xyz(2, text, &box); };
    const i32 ab = on_paper("AB");
    // One unit is 600 pixels: x1.25 gives 750, x1 with mi2.5 gives 600 + 1500 = 2100, x1 with
    // sq.02 gives 600 + 12 = 612, and x4 with a line of 7.5 gives 2400 + 4500 = 6900. A line down
    // moves the text on by its thickness, 30, and not by its length. A box without sizes counts as
    // one unit while measuring.
    const std::pair<const char*, i32> cases[] = {
        {"{{x1.25}}AB", 750 + ab},        {"{{1.25,.5}}AB", 750 + ab},     {"{{r3}}AB", 2400},
        {"{{hl2,.05}}AB", 1200 + ab},     {"{{vl2}}AB", 30 + ab},          {"{{bx}}AB", 600 + ab},
        {"{{x1,mi2.5}}AB CD{{z}}", 2100}, {"{{x1,sq.02}}AB CD{{z}}", 612}, {"AB{{x4,y.5,hl7.5,.05}}", 6900},
        {"{{sq2}}AB{{z}}", ab},  // what fits keeps its letters
    };
    for (const auto& [text, wanted] : cases) EXPECT_NEAR(on_paper(text), wanted, 2) << text;
    pws->G_horz_pix_cvt = pws->G_vert_pix_cvt = 0;
    DeleteDC(paper);
}

TEST_F(MarkedText, DrawsLinesAndBoxes)
{
    print("{{v6,hl300}}{{v-6}}A");
    const RECT line = ink({0, 0, 300, 200});
    EXPECT_EQ(line.top, line.bottom);
    // The line runs from 11 to 311, but the area ends before 300: 299 - 11 = 288. What is found
    // from 311 on is the letter, which follows the line's end.
    EXPECT_EQ(line.right - line.left, 288);
    EXPECT_GT(ink({311, 0, 600, 200}).right, 311);
    print("{{bx40,10,2,3}}");
    const RECT frame = ink();
    // The strokes at the right and the bottom lie outside the given size: 40 + 3 = 43 wide and 10
    // + 2 = 12 deep.
    EXPECT_EQ(frame.right - frame.left + 1, 43);
    EXPECT_EQ(frame.bottom - frame.top + 1, 12);
    EXPECT_EQ(GetPixel(pws->screenDC, frame.left + 10, frame.top + 5), white);
}

TEST_F(MarkedText, FitsTextIntoAWidth)
{
    // The last text has no reset, so its fit runs to the end of the text.
    for (const char* text : {"{{mi300}}Total of all open invoices{{z}}", "{{sq150,20}}Total of all open invoices{{z}}",
                             "{{fi300,20}}Total of all{{z}}", "{{sq150}}Total of all open invoices"}) {
        print(text);
        // The number begins behind two braces and two letters, and atoi stops at the comma or
        // brace: "150,20" gives 150.
        const i32 wanted = std::atoi(text + 4), seen = ink().right - ink().left + 1;
        EXPECT_NEAR(seen, wanted, 4) << text;
        print("Total of all open invoices");  // nothing of it stays behind
        // Spacing and squeezing are states of the context and of pws; if one outlived its text,
        // this plain one would be narrower or wider than its measure.
        EXPECT_NEAR(ink().right - ink().left, width("Total of all open invoices"), 4);
    }
    // fit_exactly() returns at once for a width of 0, while the colour in the same code still
    // counts.
    print("{{mi,c=red}}AB{{z}}");  // without a width there is nothing to do
    EXPECT_NEAR(ink().right - ink().left, width("AB"), 3);
}

TEST_F(MarkedText, HighLettersStayInTheirLine)
{
    box.d = 60;
    field.xyz = &box;
    field.options = PA_DISPLAY;
    // The 60 pixels from y = 50 are shared by three lines of 20, so the second runs from 70 to 90.
    // Letters of size 60 are far higher and have to be kept inside it.
    field.box_lines = 3;
    field.box_line = 2;
    // ink() would take a ground of another colour for letters.
    colours.rgb_bottom = white;
    clear();
    cpn("{{s=60}}III", field.value, 20);
    keyentry(&field);
    const RECT seen = ink();
    EXPECT_GT(seen.bottom, 80);
    EXPECT_TRUE(seen.top >= 70 && seen.bottom <= 90) << seen.top << " to " << seen.bottom;
}

TEST_F(MarkedText, LightsSelectedText)
{
    // The selected stretch is lit in this colour, and red lets find() tell it from the black
    // letters.
    gbl->G_colors[0] = red;
    INP f{};
    pcolor set{};
    set.rgb_text = black;
    f.rgb = &set;
    f.xyz = &box;
    f.dc = pws->screenDC;
    f.options = PA_DISPLAY;
    want_font(f.dc, black, 0, 0, 16, 0);
    // draw_text_run() shortens and changes the text in place, so run() works on a copy and returns
    // what is left up to the terminating zero.
    const auto run = [&](std::string text) {
        i32 budget = 0;
        draw_text_run(&f, pws, reinterpret_cast<uchar*>(text.data()), 20, 52, 0, black, 0, 16, &budget, &box);
        return std::string(text.c_str());
    };
    clear();
    // The mark 0xF6 opens and closes a selection and is taken out of the text. The literal is
    // split because e and f are hex digits and would be read as part of the escape.
    EXPECT_EQ(run("ab\xF6mn\xF6"
                  "ef"),
              "abmnef");
    const RECT lit = find(is_red);
    EXPECT_EQ(lit.left, 20 + width("ab"));
    // find() gives the last lit pixel, hence the + 1 to reach the end of "abmn".
    EXPECT_EQ(lit.right + 1, 20 + width("abmn"));
    EXPECT_EQ(f.sel_state, 0);
    EXPECT_EQ(run("abc\xF6"), "abc");
    EXPECT_EQ(f.sel_state, 1);  // goes on in the next run
    clear();
    run("xyz");
    // No mark is in this run: the selection left open by the one before lights it from its first
    // pixel.
    EXPECT_EQ(find(is_red).left, 20);
    f.overlay = 1;
    // With overlay set each 1 becomes a 5 and the A stays. It holds for one run only, as the 0
    // afterwards shows.
    EXPECT_EQ(run("1A1"), "5A5");
    EXPECT_EQ(f.overlay, 0);
    gbl->G_colors[0] = black;
}

TEST_F(MarkedText, KeepsThePixelsUnderABoxCurrent)
{
    pws->app_handle = 1;
    Record record(getmod(sizeof(help_box)));
    // The box is built in the record's own buffer, so the record must live as long as the box is
    // shown.
    auto* shown =
        new (record->MMD_buf) help_box{20, 40, 200, 60, CreateCompatibleDC(0), CreateCompatibleDC(0), 0, 0, 0, 0, {}};
    shown->box_bitmap = CreateCompatibleBitmap(shown->box_dc, 200, 60);
    shown->save_bitmap = CreateCompatibleBitmap(shown->save_dc, 200, 60);
    shown->box_old = SelectObject(shown->box_dc, shown->box_bitmap);
    shown->save_old = SelectObject(shown->save_dc, shown->save_bitmap);
    clear();
    // The white ground is saved before the black box is painted; this copy is what comes back when
    // the box goes.
    BitBlt(shown->save_dc, 0, 0, 200, 60, pws->screenDC, 20, 40, SRCCOPY);
    // pws owns the record from here on.
    pws->G_hlpmsgMMD = record.release();
    pws->G_hlp_x = 20, pws->G_hlp_y = 40, pws->G_hlp_w = 200, pws->G_hlp_d = 60;
    const RECT covered{20, 40, 220, 100};
    FillRect(pws->screenDC, &covered, GetStockObject(BLACK_BRUSH));
    // The text runs from left of the box to beneath it. The visible part goes to the screen, the
    // covered part into the saved pixels.
    print_text_xyz("Customer changed meanwhile", black, white, &box);
    pcoord narrow = box;
    // This box lies wholly under the covered area and ends at 30 + 60 = 90, which is too narrow
    // for its text.
    narrow.x = 30, narrow.y = 76, narrow.w = 60, narrow.d = 20;
    print_text_xyz("Customer changed meanwhile", black, white, &narrow);
    // GetPixel fails outside a clip region, and ink() would count that answer as painted.
    SelectClipRgn(pws->screenDC, 0);
    EXPECT_EQ(GetPixel(pws->screenDC, 100, 60), black);
    MMD* saved = savehelp();
    unhelp();
    EXPECT_FALSE(pws->G_hlpmsgMMD);
    // A second call with no box shown must do nothing.
    unhelp();
    EXPECT_LT(ink({0, 76, 600, 100}).right, 90);  // cut there as it would be on the window
    const RECT text = ink({0, 0, 600, 76});
    // Starting left of 20 and going on past 150 shows that both parts of the text meet once the
    // box is gone.
    EXPECT_TRUE(text.left < 20 && text.right > 150 && text.bottom < 80) << text.right;
    restorehelp(saved);
    EXPECT_EQ(GetPixel(pws->screenDC, 100, 60), black);
    pws->app_handle = 0;
}

// Any text can be typed into a prompt: whatever it holds stays inside its buffers and ends.
TEST_F(MarkedText, SurvivesEverythingThatCanBeTyped)
{
    std::mt19937 random(u32(::testing::UnitTest::GetInstance()->random_seed()));  // others with --gtest_shuffle
    const std::vector<std::string> parts = {"{{",
                                            "}}",
                                            "{",
                                            "}",
                                            "\\{",
                                            ";",
                                            ",",
                                            "   ",
                                            "\t",
                                            "\r\n",
                                            "[[",
                                            "]]",
                                            "x120",
                                            "h=-30",
                                            "y5",
                                            "v-3",
                                            "r270",
                                            "cn50",
                                            "d100",
                                            "l80",
                                            "f=arial",
                                            "f=",
                                            "s=300",
                                            "s+20",
                                            "a=0127AO",
                                            "c=red",
                                            "_blue",
                                            "color5",
                                            "o45",
                                            "z",
                                            "b=logo",
                                            "w.16",
                                            "wp20",
                                            "fw",
                                            "t50",
                                            "hl560",
                                            "ht9,.05,3",
                                            "vl",
                                            "bx",
                                            "bx0",
                                            "bx10,20",
                                            "bt",
                                            "mi",
                                            "mi0,0",
                                            "mi200",
                                            "sq1,1",
                                            "fi0,9",
                                            "fi99999",
                                            "bc=code39",
                                            "bc=codepdf417:x",
                                            "bc=upc-a",
                                            "bc=",
                                            "dd=ar,12",
                                            "dd=do linkid=5",
                                            "ddx=a,b,c,d,e,f",
                                            "hot",
                                            "Customer",
                                            "12.50",
                                            "\xF6",
                                            "\xF7",
                                            "\xFE",
                                            "99999999999999",
                                            "-"};
    keyentry_static* own = block_of(pws);
    // With a size set, make_barcode() doesn't go and read the company's settings.
    for (auto& kind : own->barcodes) kind = {"24", "BARS CODE 128"};
    // In the second text the bar code stands inside a group. Its bars and the reset behind them
    // differ in length from the data, so make_barcode() has to move the group's end along.
    for (const char* const text : {"{{bc=code39,sq1,1}}ABC{{dd=do linkid=5   mi200}}one fit in another",
                                   "{bars {{bc=upc-a}}12} and more text behind their group than they are long"})
        print_text_xyz(text, black, white, &box);
    for (int round = 0; round < 1500; ++round) {
        std::string text;
        for (u32 n = 1 + random() % 12; n; --n) {
            text += parts[random() % parts.size()];
            if (random() % 3 == 0) text += random() % 2 ? "{{" : "}}";
            // From 1 to 254: a zero would end the text for c_str().
            if (random() % 20 == 0) text += char(1 + random() % 254);
        }
        // Up to 3999 equal characters, well over the 1999 that a bar code takes as its data.
        if (random() % 50 == 0) text.append(random() % 4000, "{aZ,"[random() % 4]);
        own->raw_markup = random() % 20 == 0;
        if (random() % 2)
            print_text_xyz(text.c_str(), black, white, &box);
        else
            measure_text_xyz(u16(random() % 3), text.c_str(), &box);
        // The lowest bit must be clear after each call, whatever way it ended; the text is shown
        // so that a failure can be repeated.
        ASSERT_EQ(pws->DC_lock & 1, 0) << text;
    }
    own->raw_markup = 0;
    pws->G_help_hotdata = nullptr;
}

// Printers get a new context with each change of paper, copies or orientation.
TEST_F(MarkedText, EveryPageKeepsItsFontAndWhatIsPaintedAlready)
{
    // Counts the rows from the first dark pixel to the last. With none the result is negative,
    // -199 for 200 rows, so the check for more than 8 fails.
    const auto dark = [](HDC paper, RECT in) {
        i32 top = in.bottom, bottom = in.top;
        for (i32 y = in.top; y < in.bottom; ++y) {
            for (i32 x = in.left; x < in.right; ++x)
                if ((GetPixel(paper, x, y) & 0xFF) < 0x80) top = std::min(top, y), bottom = std::max(bottom, y);
        }
        return bottom - top + 1;
    };
    pws->G_drag_prompt = pws->G_prompt;  // what is selected on the screen stays there
    pws->G_drag_x1 = 1, pws->G_drag_x2 = 3, pws->G_drag_line1 = pws->G_drag_line2 = 1;
    i32 first = 0;
    for (int page = 0; page < 2; ++page) {
        const HDC paper = context();
        const RECT all{0, 0, 600, 200}, rule{400, 55, 402, 70};
        FillRect(paper, &all, GetStockObject(WHITE_BRUSH));
        // This rule stands inside the text's box, right of the letters: painting the text must not
        // clear the ground of its box on paper.
        FillRect(paper, &rule, GetStockObject(BLACK_BRUSH));
        const Keep printer(pws->G_printerDC, paper), current(pws->hDC, paper);
        zap_current_pen();
        print_text_xyz("HHHH", black, white, &box);
        // The area ends at 300, which keeps the rule at 400 out of the letters' height.
        const i32 height = dark(paper, {0, 0, 300, 200});
        EXPECT_GT(height, 8);
        // The first page is compared with itself; the second has a new context and must get the
        // same font again.
        EXPECT_EQ(height, page ? first : height);
        first = height;
        EXPECT_EQ(GetPixel(paper, 401, 60), black);
        EXPECT_EQ(GetPixel(paper, 12, 52), white);
        DeleteDC(paper);
    }
    zap_current_pen();
}
