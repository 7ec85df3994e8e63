// Faces, and fonts of one size and width with the advance of each byte in whole pixels.
#pragma once
#include <span>
#include "draw.h"

namespace pf
{

struct Glyph {                                    // what a character covers, from the baseline's start
    i32 left = 0, top = 0, width = 0, depth = 0;  // top counts up
    std::vector<uchar> cover;
};

// One font file, opened once in the process. Everything that touches it holds the font lock.
struct Face;

class Shape
{
public:
    const Glyph& glyph(uchar byte) const;  // drawn when first asked for
    i32 advance[256] = {};
    i32 cell = 0, ascent = 0, leading = 0, average = 0;
    i32 underline_top = 0, underline_depth = 1;  // below the baseline

    // For pages and turned text
    u32 glyph_index(uchar byte) const;
    Face* face = nullptr;
    double em = 0, stretch = 1;          // pixels per em; sideways
    bool bold = false, slanted = false;  // drawn from the upright cut
    i32 module = 0;                      // of bars: width of the thinnest

    ~Shape();

private:
    mutable std::atomic<const Glyph*> glyphs_[256] = {};
    mutable cairo_font_face_t* paper_ = nullptr;  // under the font lock
    friend cairo_font_face_t* paper_face(const Shape& shape);
};

// Where the characters of a text stand: edges[i] is the left edge of character i, the last one the right end.
i32 lay_out(const Shape& shape, const TextSettings& settings, const uchar* text, i32 count, std::vector<i32>* edges);

// Bar codes as faces of the layer's own: each character is a row of bars as deep as its cell.
struct BarFace {
    const char* name;
    i32 average;                           // modules, for the width that callers ask for
    double modules;                        // of one em
    std::string_view (*bars)(uchar byte);  // "1" a bar, "0" a gap, a module each; empty = no such character
};
std::span<const BarFace> bar_faces();
Glyph turned_bars(std::string_view modules, i32 module, i32 depth, i32 turn);

Glyph draw_glyph(const Shape& shape, uchar byte, i32 turn);
std::string_view bars_of(const Shape& shape, uchar byte);  // empty for a font of letters
cairo_font_face_t* paper_face(const Shape& shape);         // made once, stays the shape's

// A text on a page, its cells' top left corner at (x, y)
void page_text(Page& page, const Clip* clip, const Font& font, const uchar* text, i32 count,
               const std::vector<i32>& edges, i32 x, i32 y, u32 colour);

}  // namespace pf
