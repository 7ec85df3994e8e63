// Bar codes as faces of the layer's own, so that a labelled shelf needs no font from elsewhere. A character is a
// row of bars as deep as its cell; the field editor's encoders write the texts. Bars are whole pixels wide on every
// device, which keeps them readable on a screen, too.
#include "font.h"
#include <cairo.h>
#include <numbers>

namespace pf
{
namespace
{

// The bars of a byte, made when the face is first asked for.
using Bars = std::array<std::string, 256>;

void set(Bars& bars, int byte, std::string modules) { bars[size_t(byte)] = std::move(modules); }

std::string widths(std::string_view digits)  // "212": two bar modules, one gap module, two bar modules
{
    std::string modules;
    for (size_t i = 0; i < digits.size(); ++i) modules.append(size_t(digits[i] - '0'), i & 1 ? '0' : '1');
    return modules;
}

std::string inverted(std::string modules)
{
    for (char& module : modules) module = module == '1' ? '0' : '1';
    return modules;
}

const Bars retail = [] {
    constexpr const char* odd[10] = {"0001101", "0011001", "0010011", "0111101", "0100011",
                                     "0110001", "0101111", "0111011", "0110111", "0001011"};
    const std::string guard = "101", centre = "01010";
    Bars bars;
    for (int d = 0; d < 10; ++d) {
        const std::string left = odd[d], right = inverted(left), even(right.rbegin(), right.rend());
        set(bars, '4' + d, left);
        set(bars, 'H' + d, even);
        set(bars, '>' + d, right);
        set(bars, '*' + d, guard);  // the first of thirteen digits shows only in the parity of the next six
        set(bars, d ? '!' + d - 1 : 't', guard + left);
        set(bars, 'R' + d, right + guard);
        set(bars, d < 7 ? 'x' + d : 161 + d - 7, "010101");
    }
    set(bars, 'r', centre);
    set(bars, 'u', guard);
    set(bars, 'v', guard);
    set(bars, 'w', guard);
    return bars;
}();

const Bars code39 = [] {
    constexpr std::string_view characters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. *$/+%";
    constexpr const char* wide[] = {
        "000110100", "100100001", "001100001", "101100000", "000110001", "100110000", "001110000", "000100101",
        "100100100", "001100100", "100001001", "001001001", "101001000", "000011001", "100011000", "001011000",
        "000001101", "100001100", "001001100", "000011100", "100000011", "001000011", "101000010", "000010011",
        "100010010", "001010010", "000000111", "100000110", "001000110", "000010110", "110000001", "011000001",
        "111000000", "010010001", "110010000", "011010000", "010000101", "110000100", "011000100", "010010100",
        "010101000", "010100010", "010001010", "000101010"};
    Bars bars;
    for (size_t i = 0; i < characters.size(); ++i) {
        std::string digits(wide[i]);
        for (char& digit : digits) digit = digit == '1' ? '3' : '1';
        set(bars, uchar(characters[i]), widths(digits) + "0");
    }
    return bars;
}();

const Bars code128 = [] {
    constexpr std::string_view symbols[107] = {
        "212222", "222122", "222221", "121223", "121322", "131222", "122213", "122312", "132212", "221213", "221312",
        "231212", "112232", "122132", "122231", "113222", "123122", "123221", "223211", "221132", "221231", "213212",
        "223112", "312131", "311222", "321122", "321221", "312212", "322112", "322211", "212123", "212321", "232121",
        "111323", "131123", "131321", "112313", "132113", "132311", "211313", "231113", "231311", "112133", "112331",
        "132131", "113123", "113321", "133121", "313121", "211331", "231131", "213113", "213311", "213131", "311123",
        "311321", "331121", "312113", "312311", "332111", "314111", "221411", "431111", "111224", "111422", "121124",
        "121421", "141122", "141221", "112214", "112412", "122114", "122411", "142112", "142211", "241211", "221114",
        "413111", "241112", "134111", "111242", "121142", "121241", "114212", "124112", "124211", "411212", "421112",
        "421211", "212141", "214121", "412121", "111143", "111341", "131141", "114113", "114311", "411113", "411311",
        "113141", "114131", "311141", "411131", "211412", "211214", "211232", "2331112"};
    Bars bars;
    for (int value = 0; value < 107; ++value) {
        set(bars, !value ? 207 : value < 95 ? value + 32 : value + 100, widths(symbols[value]));
    }
    return bars;
}();

// The fifteen inner modules of a codeword are three characters of five; "*" joins codewords, "+" and "-" open and
// close a row.
const Bars stacked = [] {
    Bars bars;
    for (int group = 0; group < 32; ++group) {
        std::string modules;
        for (int bit = 16; bit; bit >>= 1) modules += group & bit ? '1' : '0';
        set(bars, group < 26 ? 'A' + group : 'a' + group - 26, modules);
    }
    set(bars, '*', "01");
    set(bars, '+', "1111111101010100");
    set(bars, '-', "11111101000101001");
    return bars;
}();

template <const Bars& bars>
std::string_view bars_of(uchar byte)
{
    return bars[byte];
}

}  // namespace

std::span<const BarFace> bar_faces()
{
    static constexpr BarFace faces[] = {
        {"BARS UPC EAN", 8, 25, bars_of<retail>},   {"BARS CODE 39", 12, 25, bars_of<code39>},
        {"BARS CODE 128", 8, 25, bars_of<code128>}, {"BARS PDF417", 5, 3, bars_of<stacked>},
        {"BARS PDF417 X2", 5, 2, bars_of<stacked>},
    };
    return faces;
}

// Bars under any angle: cairo works out what they cover.
Glyph turned_bars(std::string_view modules, i32 module, i32 depth, i32 turn)
{
    Glyph glyph;
    const double angle = -turn * std::numbers::pi / 1800;  // cairo turns clockwise
    const i32 width = i32(modules.size()) * module, reach = width + depth + 2;
    cairo_surface_t* mask = cairo_image_surface_create(CAIRO_FORMAT_A8, 2 * reach, 2 * reach);
    cairo_t* cairo = cairo_create(mask);
    cairo_translate(cairo, reach, reach);
    cairo_rotate(cairo, angle);
    for (size_t i = 0; i < modules.size(); ++i) {
        if (modules[i] == '1') cairo_rectangle(cairo, i32(i) * module, -depth, module, depth);
    }
    cairo_fill(cairo);
    cairo_surface_flush(mask);
    if (const uchar* cover = cairo_image_surface_get_data(mask)) {
        glyph.left = -reach;
        glyph.top = reach;
        glyph.width = glyph.depth = 2 * reach;
        const i32 stride = cairo_image_surface_get_stride(mask);
        for (i32 y = 0; y < glyph.depth; ++y) {
            glyph.cover.insert(glyph.cover.end(), cover + i64(y) * stride, cover + i64(y) * stride + glyph.width);
        }
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(mask);
    return glyph;
}

}  // namespace pf
