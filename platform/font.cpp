// Faces and fonts. Everything here is measured in whole pixels, so that a measured text ends exactly where it is
// painted: advances are rounded once, when a font is made, and never changed by hinting.
#include "font.h"
#include "codepage.h"
#include "settings.h"
#include <cairo-ft.h>
#include <cmath>
#include <fontconfig/fontconfig.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_ADVANCES_H
#include FT_SYNTHESIS_H
#include FT_TRUETYPE_TABLES_H

namespace pf
{

// What one font file or bar face offers, independent of size: glyph numbers and advances in the
// font's own units. make_shape scales these to pixels. If bars is null the face has outlines, and
// if open is null too, it has only blanks with the default measures.
struct Face {
    std::string file;
    i32 index = 0;
    const BarFace* bars = nullptr;
    FT_Face open = nullptr;
    u32 glyphs[256] = {};
    i32 units[256] = {};  // advances
    i32 per_em = 1000, upper = 900, lower = 200, average = 500;
};

namespace
{

struct Cut {  // one font file of a family
    std::string family, style, file;
    i32 index, weight, slant, width;
    bool fixed;
};

// The helpers below don't take it themselves; make_font, draw_glyph, paper_face and
// EnumFontFamiliesA hold it around their calls.
i32 font_lock = 0;  // around FreeType, fontconfig and the tables below
FT_Library library;
// Sorted by family and left alone once prepare is done, so pointers from best_cut stay valid.
std::vector<Cut> cuts;
bool prepared = false;
// Held by pointer because shapes and their keys keep the address of a Face, which must not move
// when the vector grows.
std::vector<std::unique_ptr<Face>> faces;

// Requests that come to the same face, size and imitated style share one Shape. "bold" and
// "slanted" mean that the style has to be imitated, not that it was asked for.
struct ShapeKey {
    const Face* face;
    i32 height, width;
    bool bold, slanted;
    auto operator<=>(const ShapeKey&) const = default;
};
std::map<ShapeKey, std::shared_ptr<const Shape>> shapes;

std::string capitals(std::string text)
{
    for (char& c : text) c = char(upper(uchar(c)));
    return text;
}

void list_cuts()
{
    FcInit();
    // The program's own fonts must be added before the listing below, or they would not be in it.
    FcConfigAppFontAddDir(nullptr, reinterpret_cast<const FcChar8*>((settings().folder + "/fonts").c_str()));
    FcPattern* any = FcPatternCreate();
    FcPatternAddBool(any, FC_OUTLINE, FcTrue);
    FcObjectSet* wanted = FcObjectSetBuild(FC_FAMILY, FC_STYLE, FC_FILE, FC_INDEX, FC_WEIGHT, FC_SLANT, FC_WIDTH,
                                           FC_SPACING, FC_VARIABLE, nullptr);
    FcFontSet* found = FcFontList(nullptr, any, wanted);
    for (int i = 0; found && i < found->nfont; ++i) {
        FcPattern* font = found->fonts[i];
        FcBool variable = FcFalse;
        FcChar8 *file = nullptr, *style = nullptr, *family = nullptr;
        int index = 0, slant = 0, spacing = 0;
        double weight = FC_WEIGHT_REGULAR, width = FC_WIDTH_NORMAL;
        FcPatternGetBool(font, FC_VARIABLE, 0, &variable);
        // Variable fonts are passed over, as are patterns without a file to open.
        if (variable || FcPatternGetString(font, FC_FILE, 0, &file) != FcResultMatch) continue;
        FcPatternGetString(font, FC_STYLE, 0, &style);
        FcPatternGetInteger(font, FC_INDEX, 0, &index);
        FcPatternGetInteger(font, FC_SLANT, 0, &slant);
        FcPatternGetInteger(font, FC_SPACING, 0, &spacing);
        FcPatternGetDouble(font, FC_WEIGHT, 0, &weight);
        FcPatternGetDouble(font, FC_WIDTH, 0, &width);
        // A font may carry several family names, and each gets its own entry so that the font is
        // found under all that are accepted. A name over 31 characters would not fit lfFaceName
        // with its closing zero.
        for (int n = 0; FcPatternGetString(font, FC_FAMILY, n, &family) == FcResultMatch; ++n) {
            std::string name;
            if (!name_from_utf8(reinterpret_cast<char*>(family), name) || name.size() > 31) continue;
            // Fontconfig's weights have a scale of their own; converted, regular 80 becomes 400
            // and can be compared with lfWeight.
            cuts.push_back({capitals(name), style ? from_utf8(reinterpret_cast<char*>(style)) : "",
                            reinterpret_cast<char*>(file), index, FcWeightToOpenType(int(weight)), slant, int(width),
                            spacing >= FC_MONO});
        }
    }
    if (found) FcFontSetDestroy(found);
    FcObjectSetDestroy(wanted);
    FcPatternDestroy(any);
    // best_cut searches by halves and relies on this order by family.
    std::stable_sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) {
        return a.family != b.family ? a.family < b.family : a.file < b.file;  // the same choice on every machine
    });
}

void prepare()
{
    if (prepared) return;
    FT_Init_FreeType(&library);
    list_cuts();
    prepared = true;
}

const Cut* best_cut(const std::string& family, i32 weight, bool italic)
{
    const Cut* best = nullptr;
    i32 least = 0;
    for (auto cut = std::lower_bound(cuts.begin(), cuts.end(), family,
                                     [](const Cut&a, const std::string&name) { return a.family < name; });
         cut != cuts.end() && cut->family == family; ++cut) {
        // The smallest miss wins, and a wrong slant outweighs usual differences in weight. Asked
        // for 700 upright, a 400 upright cut misses by 300 and a 700 italic one by 2000, so the
        // upright one is taken and emboldened later. A width of 75 instead of 100 adds 500.
        const i32 miss = std::abs(cut->weight - weight) + ((cut->slant != 0) != italic ? 2000 : 0) +
                         std::abs(cut->width - FC_WIDTH_NORMAL) * 20;
        // On a tie the earlier cut stays, which is the one whose file name sorts first.
        if (!best || miss < least) {
            best = &*cut;
            least = miss;
        }
    }
    return best;
}

// Faces that the system's screens name, and what stands for them: of the same widths where there is one.
std::string stand_in(const std::string& face)
{
    static constexpr const char* known[][2] = {
        {"ARIAL", "LIBERATION SANS"}, {"COURIER NEW", "LIBERATION MONO"}, {"TIMES NEW ROMAN", "LIBERATION SERIF"}};
    if (const std::string* listed = settings().find("fonts", face)) return capitals(from_utf8(*listed));
    for (const auto& pair : known) {
        if (face == pair[0]) return pair[1];
    }
    return "";
}

std::string substitute(const std::string& face)  // fontconfig's choice
{
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(to_utf8(face).c_str()));
    FcPatternAddBool(pattern, FC_OUTLINE, FcTrue);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    FcResult result;
    FcPattern* match = FcFontMatch(nullptr, pattern, &result);
    FcChar8* family = nullptr;
    std::string name;
    if (match && FcPatternGetString(match, FC_FAMILY, 0, &family) == FcResultMatch) {
        // The family text belongs to match, so it is copied before the pattern is destroyed.
        // Capitals are needed because cuts are listed that way.
        name = capitals(from_utf8(reinterpret_cast<char*>(family)));
    }
    if (match) FcPatternDestroy(match);
    FcPatternDestroy(pattern);
    return name;
}

// Besides answering, this leaves a charmap selected on the face, and the glyph lookups in
// open_face depend on it: the symbol map if there is one, otherwise Unicode if there is one.
bool is_sign_face(FT_Face open, const std::string& family)
{
    if (FT_Select_Charmap(open, FT_ENCODING_MS_SYMBOL) == 0) return true;
    FT_Select_Charmap(open, FT_ENCODING_UNICODE);
    // A font without a letter as common as this one is taken for a font of signs, whose codes are
    // not those of text.
    if (!open->charmap || !FT_Get_Char_Index(open, U'é')) return true;
    const std::string* listed = settings().find("fonts", "sign");
    std::string_view rest = listed ? std::string_view(*listed) : "";
    while (!rest.empty()) {
        // For the last name find gives npos, so both bounds are cut to the length: "A,B" yields
        // "A", then "B", and rest ends empty rather than being cut past its end.
        const size_t comma = std::min(rest.find(','), rest.size());
        if (same_name(trimmed(rest.substr(0, comma)), family)) return true;
        rest.remove_prefix(std::min(comma + 1, rest.size()));
    }
    return false;
}

i32 average_of(const Face& face)  // as a line of plain text is made up
{
    // Shares in a thousand for a to z; with the 166 for the blank they add up to 1000. If all
    // advances are 500, the sum is 500000 and the average 500.
    constexpr i32 shares[26] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3,  6, 35, 20,
                                56, 56, 17, 4,  49,  56, 71, 31, 10, 18, 3, 18, 2};
    i64 sum = i64(166) * face.units[' '];
    for (int i = 0; i < 26; ++i) sum += i64(shares[i]) * face.units['a' + i];
    return std::max(i32((sum + 500) / 1000), 1);
}

Face* open_face(const std::string& family, const std::string& file, i32 index)
{
    for (const auto& face : faces) {
        // Bar faces have an empty file and index 0, just like the face of a machine without fonts,
        // so they must be excluded here.
        if (!face->bars && face->file == file && face->index == index) return face.get();
    }
    auto face = std::make_unique<Face>();
    face->file = file;
    face->index = index;
    if (!file.empty() && FT_New_Face(library, file.c_str(), index, &face->open) == 0) {
        FT_Face open = face->open;
        const bool sign = is_sign_face(open, family);
        // Bytes below cut_mark keep glyph 0 and advance 0; draw_glyph refuses them as well.
        for (i32 byte = cut_mark; byte < 256; ++byte) {
            u32 glyph = 0;
            if (sign) {
                // Symbol fonts usually place their signs from 0xF000 on, so byte 0x41 is sought at
                // 0xF041 first and at 0x41 after that.
                glyph = FT_Get_Char_Index(open, 0xF000 + FT_ULong(byte));
                if (!glyph) glyph = FT_Get_Char_Index(open, FT_ULong(byte));
            } else {
                glyph = FT_Get_Char_Index(open, unicode(uchar(byte)));
            }
            FT_Fixed advance = 0;
            FT_Get_Advance(open, glyph, FT_LOAD_NO_SCALE, &advance);
            face->glyphs[byte] = glyph;
            face->units[byte] = i32(advance);
        }
        // make_shape divides by this, so a face that gives no value gets 1000.
        face->per_em = open->units_per_EM ? open->units_per_EM : 1000;
        face->upper = open->ascender;
        // FreeType counts the descender as negative below the baseline, whereas lower is a
        // positive depth, as is usWinDescent.
        face->lower = -open->descender;
        if (const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(open, FT_SFNT_OS2));
            os2 && os2->usWinAscent) {
            face->upper = os2->usWinAscent;
            face->lower = os2->usWinDescent;
        }
        face->average = average_of(*face);
    } else {  // a machine without fonts: the system still runs, with blanks of a fitting width
        for (i32 byte = cut_mark; byte < 256; ++byte) face->units[byte] = 500;
    }
    // make_shape divides by this sum when a cell height is asked for, so it must not be zero.
    if (face->upper + face->lower <= 0) face->upper = face->per_em;
    faces.push_back(std::move(face));
    return faces.back().get();
}

// A bar face is recognised by the address of its entry, so the entry has to stay where it is for
// as long as the face is used.
Face* bar_face_of(const BarFace& bars)
{
    for (const auto& face : faces) {
        if (face->bars == &bars) return face.get();
    }
    faces.push_back(std::make_unique<Face>());
    faces.back()->bars = &bars;
    return faces.back().get();
}

// Turns a face and a requested size into pixel measures. Height 0 counts as 16, a positive height
// is that of the whole cell, a negative one that of the em; width 0 keeps the natural proportions.
std::shared_ptr<const Shape> make_shape(Face* face, i32 height, i32 width, bool bold, bool slanted)
{
    auto shape = std::make_shared<Shape>();
    shape->face = face;
    if (const BarFace* bars = face->bars) {
        const i32 cell = std::max(height ? std::abs(height) : 16, 1);
        shape->cell = shape->ascent = cell;
        shape->em = cell;
        const double asked = width > 0 ? double(width) / bars->average : cell / bars->modules;
        shape->module = std::max(i32(std::lround(asked)), 1);
        // If 0.3 pixels are asked for, module is still 1, but advances use 0.3: a byte of 10
        // modules becomes 3 pixels wide, and bar_glyph mixes its bars to grey.
        const double module = asked < .5 ? asked : shape->module;  // grey on a screen that has no room for them
        for (i32 byte = 0; byte < 256; ++byte) {
            shape->advance[byte] = i32(std::lround(double(bars->bars(uchar(byte)).size()) * module));
        }
        shape->average = width > 0 ? width : bars->average * shape->module;
        return shape;
    }
    const double units = face->per_em;
    const i32 reach = face->upper + face->lower;
    // With upper 900, lower 200 and 1000 units per em, height 20 gives an em of 18.18 and a cell
    // of 20, while height -20 gives an em of 20 and a cell of 22.
    shape->em = height < 0 ? -double(height) : (height ? height : 16) * units / reach;
    shape->cell = height < 0 ? std::max(i32(std::lround(shape->em * reach / units)), 1) : (height ? height : 16);
    shape->ascent = std::clamp(i32(std::lround(shape->em * face->upper / units)), 0, shape->cell);
    shape->leading = shape->cell - i32(std::lround(shape->em));
    const double average = face->average * shape->em / units;
    // The ratio of the requested to the natural average: 15 pixels where the average would be 10
    // gives 1.5. Advances here and the horizontal size in draw_glyph both use it, so spacing and
    // letters widen alike.
    shape->stretch = width > 0 ? width / average : 1;
    shape->average = width > 0 ? width : std::max(i32(std::lround(average)), 1);
    shape->bold = bold;
    shape->slanted = slanted;
    for (i32 byte = cut_mark; byte < 256; ++byte) {
        // At least one pixel, so that a tiny font still moves forward with each character.
        shape->advance[byte] = std::max(i32(std::lround(face->units[byte] * shape->em * shape->stretch / units)), 1);
    }
    if (face->open) {
        shape->underline_depth = std::max(i32(std::lround(face->open->underline_thickness * shape->em / units)), 1);
        // The font gives the middle of the line, negative below the baseline. Half the thickness
        // is taken off to reach its top edge, which stays at least one pixel below the baseline.
        shape->underline_top = std::max(
            i32(std::lround(-face->open->underline_position * shape->em / units)) - shape->underline_depth / 2, 1);
    }
    return shape;
}

Glyph bar_glyph(const Shape& shape, std::string_view modules, i32 width)
{
    Glyph glyph;
    glyph.width = width;
    glyph.depth = glyph.top = shape.cell;
    glyph.cover.resize(size_t(glyph.width) * size_t(glyph.depth));
    const i32 count = i32(modules.size());
    for (i32 x = 0; x < width; ++x) {
        // Each pixel covers at least one module, even when there are more pixels than modules.
        // With 4 modules on 2 pixels, the first pixel covers modules 0 and 1; "10" there has one
        // bar of two and gives 127.
        const i32 from = x * count / width, to = std::max((x + 1) * count / width, from + 1);
        const i64 bars = std::count(modules.begin() + from, modules.begin() + to, '1');
        glyph.cover[size_t(x)] = uchar(bars * 255 / (to - from));
    }
    // Bars are the same all the way down, so the first row is simply repeated.
    for (i32 y = 1; y < glyph.depth; ++y) {
        std::copy_n(glyph.cover.begin(), glyph.width, glyph.cover.begin() + i64(y) * glyph.width);
    }
    return glyph;
}

}  // namespace

// With "turn" (tenths of a degree, anticlockwise) the picture of a turned letter.
Glyph draw_glyph(const Shape& shape, uchar byte, i32 turn)
{
    const Face& face = *shape.face;
    if (face.bars) {
        const std::string_view modules = face.bars->bars(byte);
        return turn ? turned_bars(modules, shape.module, shape.cell, turn)
                    : bar_glyph(shape, modules, shape.advance[byte]);
    }
    Glyph glyph;
    // An empty glyph paints nothing, but the advance in the shape still leaves its room.
    if (!face.open || byte < cut_mark) return glyph;
    // The size and the glyph slot belong to the FT_Face, which all shapes of this face share. The
    // lock must last until the bitmap has been copied out of the slot.
    Locked guard(font_lock);
    FT_Face open = face.open;
    // Sizes are in 64ths of a point, and at 72 dots per inch a point is a pixel. Only the
    // horizontal size is stretched.
    if (FT_Set_Char_Size(open, FT_F26Dot6(std::clamp(shape.em * shape.stretch, 0.5, 4000.0) * 64),
                         FT_F26Dot6(std::clamp(shape.em, 0.5, 4000.0) * 64), 72, 72)) {
        return glyph;
    }
    const FT_Int32 hints = turn ? FT_LOAD_NO_HINTING : FT_LOAD_TARGET_LIGHT;  // light hinting works upright only
    if (FT_Load_Glyph(open, face.glyphs[byte], hints | FT_LOAD_NO_BITMAP)) return glyph;
    FT_GlyphSlot slot = open->glyph;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return glyph;
    // Strokes grow sideways only, so the letter keeps its height: at an em of 22 by 64 units,
    // which is one pixel.
    if (shape.bold) FT_Outline_EmboldenXY(&slot->outline, FT_Pos(shape.em * 64 / 22), 0);
    if (shape.slanted) {
        // Shifts each point right by about 0.21 of its height. This comes before the turn, so that
        // the letter leans along its own baseline.
        FT_Matrix lean = {0x10000, 0x3600, 0, 0x10000};
        FT_Outline_Transform(&slot->outline, &lean);
    }
    if (turn) {
        // Tenths of a degree to radians: 900 becomes a quarter turn.
        const double angle = turn * 3.14159265358979 / 1800, c = std::cos(angle), s = std::sin(angle);
        FT_Matrix about = {FT_Fixed(c * 65536), FT_Fixed(-s * 65536), FT_Fixed(s * 65536), FT_Fixed(c * 65536)};
        FT_Outline_Transform(&slot->outline, &about);
    }
    // Rendering replaces the outline by a bitmap, so all changes to the outline have to come
    // before it.
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    glyph.left = slot->bitmap_left;
    glyph.top = slot->bitmap_top;
    glyph.width = i32(bitmap.width);
    glyph.depth = i32(bitmap.rows);
    glyph.cover.resize(size_t(bitmap.width) * bitmap.rows);
    // Rows in the bitmap are pitch bytes apart, which can be more than its width; in cover they
    // lie without gaps.
    for (u32 y = 0; y < bitmap.rows; ++y) {
        std::copy_n(bitmap.buffer + i64(y) * bitmap.pitch, bitmap.width, glyph.cover.begin() + i64(y) * bitmap.width);
    }
    return glyph;
}

// Draws a glyph on first use and keeps it until the shape is destroyed, so the reference must not
// outlive the shape. Threads may draw the same glyph at once, but only one result is stored: a
// failed exchange puts the winner into ready, and the other copy is deleted.
const Glyph& Shape::glyph(uchar byte) const
{
    const Glyph* ready = glyphs_[byte].load(std::memory_order_acquire);
    if (ready) return *ready;
    const Glyph* made = new Glyph(draw_glyph(*this, byte, 0));
    if (glyphs_[byte].compare_exchange_strong(ready, made)) return *made;
    delete made;  // another thread was quicker
    return *ready;
}

Shape::~Shape()
{
    for (auto& glyph : glyphs_) delete glyph.load();
    if (paper_) cairo_font_face_destroy(paper_);
}

u32 Shape::glyph_index(uchar byte) const { return face->glyphs[byte]; }

std::shared_ptr<Font> make_font(const LOGFONTA& wanted)
{
    auto font = std::make_shared<Font>();
    // The sign is kept, so -900 stays -900, while a full 3600 becomes 0 and is drawn upright with
    // hinting.
    font->turn = wanted.lfEscapement % 3600;
    font->underline = wanted.lfUnderline != 0;
    // The length is bounded because the caller's name may fill the field without a closing zero.
    std::string asked = capitals(std::string(wanted.lfFaceName, strnlen(wanted.lfFaceName, 31)));
    if (asked.empty()) asked = wanted.lfPitchAndFamily == 1 ? "COURIER NEW" : "ARIAL";
    font->face = asked;
    const i32 height = std::clamp(wanted.lfHeight, -3000, 3000), width = std::clamp(wanted.lfWidth, 0, 3000);

    Locked guard(font_lock);
    prepare();
    Face* face = nullptr;
    bool bold = false, slanted = false;
    for (const BarFace& bars : bar_faces()) {
        if (asked == bars.name) face = bar_face_of(bars);
    }
    if (!face) {
        const i32 weight = wanted.lfWeight > 0 ? wanted.lfWeight : 400;
        const bool italic = wanted.lfItalic != 0;
        const Cut* cut = best_cut(asked, weight, italic);
        if (!cut) {
            const std::string other = stand_in(asked);
            if (!other.empty()) cut = best_cut(other, weight, italic);
        }
        if (!cut) {
            const std::string other = substitute(asked);
            if (*wanted.lfFaceName) font->face = other;  // who named no face doesn't ask whether it was found
            cut = best_cut(other, weight, italic);
            if (!cut && !cuts.empty()) cut = &cuts.front();
        }
        if (cut) {
            // Bold is imitated only when the cut found is itself too light; a cut of 700 would
            // otherwise be thickened twice. The slant follows the same rule.
            bold = weight >= 600 && cut->weight < 600;
            slanted = italic && !cut->slant;
        }
        face = cut ? open_face(cut->family, cut->file, cut->index) : open_face("", "", 0);
    }
    // This refers to the place in the map: a new key starts out null and is filled on the next
    // line. The map keeps its own share, so a shape outlasts the fonts that use it.
    std::shared_ptr<const Shape>& shape = shapes[{face, height, width, bold, slanted}];
    if (!shape) shape = make_shape(face, height, width, bold, slanted);
    font->shape = shape;
    return font;
}

std::shared_ptr<Font> system_font()
{
    static constinit std::atomic<Font*> ready = nullptr;
    static constinit std::shared_ptr<Font> kept;
    static constinit i32 lock = 0;
    // After the first call no lock is taken. The pointer is stored last, so whoever sees it also
    // sees kept with its handle and stock mark set; the second test covers threads that waited for
    // the lock.
    if (!ready.load(std::memory_order_acquire)) {
        Locked guard(lock);
        if (!ready) {
            LOGFONTA arial = {};
            arial.lfHeight = 16;
            kept = make_font(arial);
            kept->stock = true;
            kept->self = add(kept);
            ready.store(kept.get(), std::memory_order_release);
        }
    }
    return kept;
}

// Made once for each shape and destroyed with it, so the caller gets a borrowed face.
cairo_font_face_t* paper_face(const Shape& shape)
{
    Locked guard(font_lock);
    if (shape.paper_) return shape.paper_;
    // Naming the file and index lets cairo open the font itself, apart from the FT_Face whose size
    // draw_glyph keeps changing.
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FILE, reinterpret_cast<const FcChar8*>(shape.face->file.c_str()));
    FcPatternAddInteger(pattern, FC_INDEX, shape.face->index);
    cairo_font_face_t* made = cairo_ft_font_face_create_for_pattern(pattern);
    FcPatternDestroy(pattern);
    if (shape.bold) cairo_ft_font_face_set_synthesize(made, CAIRO_FT_SYNTHESIZE_BOLD);
    if (shape.slanted) cairo_ft_font_face_set_synthesize(made, CAIRO_FT_SYNTHESIZE_OBLIQUE);
    return shape.paper_ = made;
}

std::string_view bars_of(const Shape& shape, uchar byte)
{
    return shape.face->bars ? shape.face->bars->bars(byte) : std::string_view();
}

}  // namespace pf

using namespace pf;

HFONT CreateFontIndirectA(const LOGFONTA* wanted)
{
    // The font must know its own handle, which exists only once add has returned.
    auto font = make_font(*wanted);
    return font->self = add(font);
}

i32 EnumFontFamiliesA(HDC, TEXT, i32 (*each)(const ENUMLOGFONTA*, const TEXTMETRICA*, u32, i64), i64 own)
{
    struct Family {
        std::string style;
        bool fixed;
    };
    // The map sorts the names and lets each occur once. It is filled completely before the calls
    // begin, and the lock is released by then, so a callback may itself create fonts.
    std::map<std::string, Family> families;
    {
        Locked guard(font_lock);
        prepare();
        // The first cut of a family supplies its style and pitch; later ones are ignored.
        for (const Cut& cut : cuts) families.try_emplace(cut.family, Family{cut.style, cut.fixed});
        for (const char* name : {"ARIAL", "COURIER NEW", "TIMES NEW ROMAN"}) {
            const auto real = families.find(stand_in(name));
            if (real != families.end()) families.try_emplace(name, Family{real->second});
        }
    }
    for (const IniLine& line : settings().lines) {
        // The key "sign" holds a list of families for is_sign_face, not a name for a face.
        if (!same_name(line.section, "fonts") || same_name(line.key, "sign")) continue;
        const auto real = families.find(capitals(from_utf8(line.value)));
        if (real != families.end()) families.try_emplace(capitals(from_utf8(line.key)), Family{real->second});
    }
    for (const BarFace& bars : bar_faces()) families.try_emplace(bars.name, Family{"Regular", false});

    for (const auto& [name, family] : families) {
        ENUMLOGFONTA font = {};
        TEXTMETRICA metrics = {};
        // A fixed family gets 1, the value that makes make_font choose a fixed face when no name
        // is given.
        font.elfLogFont.lfPitchAndFamily = family.fixed;
        std::snprintf(font.elfLogFont.lfFaceName, sizeof font.elfLogFont.lfFaceName, "%s", name.c_str());
        std::snprintf(font.elfStyle, sizeof font.elfStyle, "%s", family.style.c_str());
        // A callback that returns 0 ends the listing, and the caller gets 0 as well.
        if (!each(&font, &metrics, 4, own)) return 0;
    }
    return 1;
}
