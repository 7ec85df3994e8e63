// Printed barcodes, read again from paper.
#define ZX_USE_UTF8 1
#include <ReadBarcode.h>
#include "canvas.h"
#include "markup.h"
#include "pdf417.h"
#include "typing_fixture.h"

namespace
{

using Text = std::basic_string<uchar>;

// Gives the encoder's bytes as a std::string, so that characters above 127 can be compared with
// escaped literals.
std::string encoded(const char* data, u16 flags, u16 type)
{
    Text out;
    barcode_encode(reinterpret_cast<const uchar*>(data), out, flags, type);
    return {out.begin(), out.end()};
}

class Barcodes : public typing_test::Typing
{
protected:
    // Prints a marked-up text as a label would carry it, and reads the paper with a scanner.
    std::string scan(const std::string& text, i32 width = 1600, i32 depth = 500)
    {
        const HDC paper = CreateCompatibleDC(0);
        // A new memory context holds a monochrome bitmap, so this one is monochrome too and dots
        // come out fully black or white.
        const HBITMAP bitmap = CreateCompatibleBitmap(paper, width, depth);
        SelectObject(paper, bitmap);
        SetBkMode(paper, TRANSPARENT);
        const RECT all{0, 0, width, depth};
        FillRect(paper, &all, GetStockObject(WHITE_BRUSH));
        // Printer and screen both point at the bitmap, so whichever the painting code takes, it
        // draws on the paper.
        const Keep printer(pws->G_printerDC, paper), current(pws->hDC, paper);
        pcoord box{};
        // 40 dots stay white on either side, as a scanner needs a quiet zone around the bars.
        box.x = 40, box.y = 20, box.w = u16(width - 80), box.d = 60, box.font_size = 16;
        zap_current_pen();
        print_text_xyz(text.c_str(), 0, 0xFFFFFF, &box);
        std::vector<u8> grey(size_t(width * depth));
        for (i32 y = 0; y < depth; ++y) {
            // The low byte of the colour is enough as grey, since black is 0 and white 255 in each
            // channel.
            for (i32 x = 0; x < width; ++x) grey[size_t(y * width + x)] = u8(GetPixel(paper, x, y));
        }
        zap_current_pen();
        // The context goes first: GDI does not delete a bitmap that is still selected into one.
        DeleteDC(paper);
        DeleteObject(bitmap);
        ZXing::DecodeHints hints;
        hints.setTryHarder(true);
        const ZXing::Result result = ZXing::ReadBarcode({grey.data(), width, depth, ZXing::ImageFormat::Lum}, hints);
        return std::string(ZXing::ToString(result.format())) + " " + result.text();
    }
};

}  // namespace

TEST(BarcodeText, FollowsTheFontsCharacters)
{
    // Upper flag bits choose among the UPC and EAN kinds; types 1 and 7 ignore them. One literal
    // below is split because \xE9 followed directly by 34 would be read as a single longer escape.
    // The last case shows that empty data still gives the middle bars and a check digit of 0.
    const std::tuple<const char*, u16, u16, std::string> cases[] = {
        {"03600029145", 0x82, 4, "t7:444r@G?BCT"},
        {"400638133393", 0x12, 4, ".4H:7PIrAAAGA?u"},
        {"01234500007", 0x42, 4, "vIJ78M;z"},
        {"9638507", 0x22, 4, "u=:7<rC>EBu"},
        {"Ab-1", 0x88, 1, "*A+B-1*"},
        {"1234", 0x88, 7, "\xCD,Br\xCE"},
        {"12\x01\xE9"
         "34",
         0x88, 7, "\xCD,Br\xCE"},  // characters without a place in the code are left out
        {"12", 0x08, 2, ""},
        {"", 0x82, 4, "rR"},
    };
    for (const auto& [data, flags, type, wanted] : cases) EXPECT_EQ(encoded(data, flags, type), wanted) << data;
}

TEST(BarcodeText, RefusesWhatDoesNotFitIntoOneSymbol)
{
    Text out;
    // Bytes above 127 keep the text out of the denser ways to pack letters and digits, so the
    // limits are met with fewer characters.
    const std::string bytes(1200, '\xE9'), most(1100, '\xE9');
    EXPECT_EQ(pdf417_encode(reinterpret_cast<const uchar*>(bytes.c_str()), out, -1, -1, 3), PDF417_TOO_LONG);
    EXPECT_TRUE(out.empty());
    EXPECT_EQ(pdf417_encode(reinterpret_cast<const uchar*>(most.substr(0, 1060).c_str()), out, -1, -1, 3),
              PDF417_LESS_SAFE);
}

TEST_F(Barcodes, AreReadFromPaper)
{
    keyentry_static* own = block_of(pws);
    // Writes the settings straight into the block, so the test does not depend on stored
    // preferences.
    const auto use = [&](barcode_kind kind, const char* face, const char* size) {
        cpn(size, own->barcodes[kind].barcode_size, 3);
        cpn(face, own->barcodes[kind].barcode_font, 29);
    };
    for (const barcode_kind kind : {UPC_A, UPC_E, EAN_8, EAN_13}) use(kind, "BARS UPC EAN", "60");
    use(CODE39, "BARS CODE 39", "60");
    use(CODE128, "BARS CODE 128", "60");
    use(CODEPDF417, "BARS PDF417", "48");
    // The wanted texts include the check digit that the encoder adds: 9638507 is read as 96385074.
    // For UPC-E the scanner gives number system, six digits and check digit. A null marks the case
    // that is compared only by its beginning, up to the byte behind "caf".
    const std::pair<const char*, const char*> cases[] = {
        {"{{bc=upc-a}}03600029145", "UPC-A 036000291452"},
        {"{{bc=ean-13}}400638133393", "EAN-13 4006381333931"},
        {"{{bc=ean-8}}9638507", "EAN-8 96385074"},
        {"{{bc=upc-e}}01234500007", "UPC-E 01234572"},
        {"{{bc=upc-e}}04210000526", "UPC-E 04252614"},  // its text holds a brace
        {"{{bc=code39}}SEED-42", "Code39 SEED-42"},
        {"{{bc=code128}}Lot 4711/9 {{x0}}", "Code128 Lot 4711/9 "},
        {"{{bc=code128}}919193930000", "Code128 919193930000"},  // as does this one, in pairs
        {"{{bc=codepdf417}}Lot 4711, 25.5 kg\\Rseed 2024 1234567890123 caf\x82", nullptr},
    };
    for (const auto& [text, wanted] : cases) {
        const std::string seen = scan(text);
        if (wanted)
            EXPECT_EQ(seen, wanted) << text;
        else
            EXPECT_TRUE(seen.starts_with("PDF417 Lot 4711, 25.5 kg\r\nseed 2024 1234567890123 caf")) << seen;
    }
    // The paper stands upright here, as the code is turned by 90 degrees.
    std::string turned = scan("{{bc=code128,o90}}", 500, 900);  // without data nothing is printed
    EXPECT_EQ(turned.find("4711"), std::string::npos);
}

// Dots are whole ones: what a label has no room for must lose one in each bar, not end behind its edge.
TEST_F(Barcodes, EndWhereTheirPlaceEnds)
{
    keyentry_static* own = block_of(pws);
    cpn("60", own->barcodes[CODE128].barcode_size, 3);
    cpn("BARS CODE 128", own->barcodes[CODE128].barcode_font, 29);
    // The same text must fit three widths. The paper is 40 dots wider than the room, and scan
    // leaves 80 free, so a room of 480 means paper of 520 and a box of 440.
    for (const i32 room : {1100, 740, 480}) {
        const std::string text = "{{bc=code128,sq=" + std::to_string(room) + "}}BZ-ROSE-FREEDOM-70CM";
        // Bars cut off at the edge would lose the stop or check character, and the scanner would
        // not give the text back.
        EXPECT_EQ(scan(text, room + 40), "Code128 BZ-ROSE-FREEDOM-70CM") << room;
    }
}
