// Painting and measuring text: one routine lays out both.
#include "font.h"
#include <cmath>

namespace pf
{

// Adds up the byte advances from left to right and returns the total. With edges given, it stores
// count + 1 running positions, so character i lies between edges[i] and edges[i + 1]. TextOutA and
// GetTextExtentPoint32A both come here, so a measured width is the width painted. The count must
// not be negative.
i32 lay_out(const Shape& shape, const TextSettings& settings, const uchar* text, i32 count, std::vector<i32>* edges)
{
    i32 x = 0, blank = 0;
    if (edges) {
        edges->resize(size_t(count) + 1);
        (*edges)[0] = 0;
    }
    for (i32 i = 0; i < count; ++i) {
        const uchar byte = text[i];
        x += shape.advance[byte];
        // A byte without an advance takes no room, so it gets no extra spacing either.
        if (shape.advance[byte]) x += settings.extra;
        if (byte == ' ' && blank < settings.justify_blanks) {
            const i64 extra = settings.justify;
            // Shares justify out among the blanks without losing the remainder: 10 over 3 blanks
            // gives 3, 3 and 4. Blanks past justify_blanks get nothing, and a justify_blanks of 0
            // never reaches the division. The product is 64 bits wide so that it cannot overflow.
            x += i32(extra * (blank + 1) / settings.justify_blanks - extra * blank / settings.justify_blanks);
            ++blank;
        }
        if (edges) (*edges)[size_t(i) + 1] = x;
    }
    return x;
}

namespace
{

// A copy of what a context says about text. Painting works from it after the lock on the context
// is released, and the shared pointer keeps the font alive even if another one is selected
// meanwhile.
struct TextLook {
    Target target;
    std::shared_ptr<Font> font;
    TextSettings settings;
    COLORREF colour, back;
    bool over;
};

TextLook look_at(Dc& dc)
{
    std::lock_guard guard(dc.lock);
    return {{dc.surface, dc.page, dc.clip}, dc.font, dc.text, dc.text_colour, dc.back_colour, dc.back_mode == OPAQUE};
}

// Here x is the pen position and base the line the letters stand on; glyph.left and glyph.top lead
// from there to the corner of the bitmap. Only the part inside piece is painted.
void put_glyph(Surface& surface, const RECT& piece, const Glyph& glyph, i32 x, i32 base, u32 colour)
{
    const i32 left = x + glyph.left, top = base - glyph.top;
    const RECT seen = common(piece, {left, top, left + glyph.width, top + glyph.depth});
    if (is_empty(seen)) return;
    for (i32 y = seen.top; y < seen.bottom; ++y) {
        // The cover pointer skips what was clipped. For a glyph 8 wide whose left edge is at 10,
        // with seen starting at 12, the second row starts at byte 1 * 8 + 2 = 10.
        cover_row(surface, seen.left, y, seen.right - seen.left,
                  glyph.cover.data() + i64(y - top) * glyph.width + (seen.left - left), colour);
    }
}

// Expects edges as lay_out leaves them, counted from the start of the text, one more than there
// are bytes; the note keeps them as surface positions.
void note_text(Surface& surface, const TextLook& look, i32 x, i32 y, const uchar* text, const std::vector<i32>& edges)
{
    PaintedText noted{x, y, look.font->shape->cell, look.colour, look.font->face, {}, edges, {}};
    noted.bytes.assign(reinterpret_cast<const char*>(text), edges.size() - 1);
    noted.visible.assign(noted.bytes.size(), true);
    for (i32& edge : noted.edges) edge += x;
    // Must come before push_back, or the new note would match itself and vanish. It also keeps a
    // text that is painted in several pieces from being noted more than once.
    std::erase_if(surface.noted, [&](const PaintedText& old) {  // painted anew, or the shadow behind it
        return old.bytes == noted.bytes && std::abs(old.x - x) < 3 && std::abs(old.y - y) < 3;
    });
    surface.noted.push_back(std::move(noted));
}

// Turns the starting point of each character about (x, y) and paints glyphs that are themselves
// drawn turned. They are drawn once, before paint, and serve whatever pieces it asks for.
void turned_text(const TextLook& look, i32 x, i32 y, const uchar* text, i32 count, const std::vector<i32>& edges)
{
    const Shape& shape = *look.font->shape;
    const i32 turn = look.font->turn;
    // The turn counts tenths of a degree, against the clock. With 900, c is 0 and s is 1: a
    // character 20 along with an ascent of 10 lands at x + 10, y - 20, so the text climbs.
    const double angle = turn * 3.14159265358979 / 1800, c = std::cos(angle), s = std::sin(angle);
    // A square around (x, y) that holds the text whichever way it points.
    const i32 reach = edges.back() + 2 * shape.cell;
    std::vector<Glyph> glyphs;
    for (i32 i = 0; i < count; ++i) glyphs.push_back(draw_glyph(shape, text[i], turn));
    paint(look.target, {x - reach, y - reach, x + reach, y + reach}, [&](Surface& surface, const RECT& piece) {
        for (i32 i = 0; i < count; ++i) {
            const double along = edges[size_t(i)], down = shape.ascent;
            put_glyph(surface, piece, glyphs[size_t(i)], x + i32(std::lround(along * c + down * s)),
                      y + i32(std::lround(-along * s + down * c)), pixel_of(look.colour));
        }
    });
}

}  // namespace
}  // namespace pf

using namespace pf;

// An empty text counts as painted and returns 1; only a handle without a context returns 0.
i32 TextOutA(HDC handle, i32 x, i32 y, TEXT bytes, i32 count)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    if (count <= 0) return 1;
    const TextLook look = look_at(*dc);
    const Shape& shape = *look.font->shape;
    const auto* text = static_cast<const uchar*>(bytes);
    std::vector<i32> edges;
    const i32 width = lay_out(shape, look.settings, text, count, &edges);
    const RECT cells = {x, y, x + width, y + shape.cell};
    const u32 colour = pixel_of(look.colour);
    if (look.target.page) {
        // The cells are an upright box, which would not fit behind a turned text.
        if (look.over && !look.font->turn) {
            page_fill(*look.target.page, look.target.clip.get(), cells, pixel_of(look.back));
        }
        page_text(*look.target.page, look.target.clip.get(), *look.font, text, count, edges, x, y, colour);
        return 1;
    }
    if (look.font->turn) {
        turned_text(look, x, y, text, count, edges);
        return 1;
    }
    std::vector<const Glyph*> glyphs(static_cast<size_t>(count));
    RECT area = cells;
    for (i32 i = 0; i < count; ++i) {
        const Glyph& glyph = *(glyphs[size_t(i)] = &shape.glyph(text[i]));
        const i32 left = x + edges[size_t(i)] + glyph.left, top = y + shape.ascent - glyph.top;
        // A glyph may stick out of its cells: with x = 10 and glyph.left = -2, the first one
        // starts at 8. Without this the overhang would be cut off.
        area = around(area, {left, top, left + glyph.width, top + glyph.depth});
    }
    paint(look.target, area, [&](Surface& surface, const RECT& piece) {
        if (look.over) {
            const RECT behind = common(piece, cells);
            fill_area(surface, behind, pixel_of(look.back));
            // Texts under the filled background are hidden before note_text adds this one, so that
            // it does not hide itself.
            hide_texts(surface, behind);
        }
        for (i32 i = 0; i < count; ++i) {
            put_glyph(surface, piece, *glyphs[size_t(i)], x + edges[size_t(i)], y + shape.ascent, colour);
        }
        if (look.font->underline) {
            const i32 top = y + shape.ascent + shape.underline_top;
            fill_area(surface, common(piece, {x, top, x + width, top + shape.underline_depth}), colour);
        }
        if (note_texts && !is_empty(common(piece, cells))) note_text(surface, look, x, y, text, edges);
    });
    return 1;
}

// Lays the text out without edges; a negative count measures as 0. A width of 0 or less becomes 1
// if some byte is above 32: two letters of 8 with an extra of -20 sum to -24 and are answered as
// 1. Blanks alone stay 0.
i32 GetTextExtentPoint32A(HDC handle, TEXT bytes, i32 count, SIZE* size)
{
    *size = {};
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const TextLook look = look_at(*dc);
    const auto* text = static_cast<const uchar*>(bytes);
    size->cx = lay_out(*look.font->shape, look.settings, text, std::max(count, 0), nullptr);
    size->cy = look.font->shape->cell;
    // Callers take 0 for a lost context and would try without end.
    if (size->cx <= 0) size->cx = std::any_of(text, text + std::max(count, 0), [](uchar c) { return c > 32; });
    return 1;
}

// What lies below the base line is derived: a cell of 15 with an ascent of 12 leaves 3. Without a
// context the result is all zero.
i32 GetTextMetricsA(HDC handle, TEXTMETRICA* metrics)
{
    *metrics = {};
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const TextLook look = look_at(*dc);
    const Shape& shape = *look.font->shape;
    *metrics = {shape.cell, shape.ascent, shape.cell - shape.ascent, shape.leading, 0, shape.average};
    return 1;
}

// The name is cut to fit and still ends in a zero: a size of 4 keeps three letters.
i32 GetTextFaceA(HDC handle, i32 size, BUF face)
{
    const auto dc = get<Dc>(handle);
    if (!dc || size <= 0) return 0;
    const TextLook look = look_at(*dc);
    return std::snprintf(static_cast<char*>(face), size_t(size), "%s", look.font->face.c_str());
}
