// Rectangles, patterns, gradients and lines.
#include "draw.h"
#include <cairo.h>

namespace pf
{
namespace
{

// The pattern is anchored to the surface's origin, not to the area, so neighbouring fills join
// without a seam. A cell of zero is a gap: it takes back if over is set, otherwise the pixel
// beneath stays.
void fill_pattern(Surface& surface, const RECT& area, const Brush& brush, bool over, u32 back)
{
    for (i32 y = area.top; y < area.bottom; ++y) {
        for (i32 x = area.left; x < area.right; ++x) {
            // The mask also wraps negative coordinates: -1 & 7 is 7. At x 10, y 3 this reads cell
            // 3 * 8 + 2 = 26.
            u32 cell = brush.cells[(y & 7) * 8 + (x & 7)];
            if (!cell && !over) continue;
            if (!cell) cell = back;
            write_row(surface, x, y, 1, &cell);
        }
    }
}

// Cells of a pattern would be specks of a tenth of a millimetre on paper: their mixture is printed.
u32 mixture(const Brush& brush, bool over, u32 back)
{
    u32 sums[3] = {};
    for (const u32 cell : brush.cells) {
        // A gap that would show the ground on screen counts as white here, the colour of bare
        // paper.
        const u32 colour = cell ? cell : over ? back : 0xFFFFFF;
        for (int c = 0; c < 3; ++c) sums[c] += colour >> (8 * c) & 255;
    }
    // The mean of each channel over the 64 cells: 32 black and 32 white cells give 32 * 255 / 64 =
    // 127, a middle grey.
    return opaque | sums[2] / 64 << 16 | sums[1] / 64 << 8 | sums[0] / 64;
}

void fill_with(const Target& target, const RECT& area, const Brush& brush, bool over, u32 back)
{
    if (brush.form == Brush::hollow || is_empty(area)) return;
    if (target.page) {
        page_fill(*target.page, target.clip.get(), area,
                  brush.form == Brush::solid ? brush.colour : mixture(brush, over, back));
        return;
    }
    // The lambda keeps to the piece it is handed and leaves clipping to paint.
    paint(target, area, [&](Surface& surface, const RECT& piece) {
        if (brush.form == Brush::solid) {
            fill_area(surface, piece, brush.colour);
        } else {
            fill_pattern(surface, piece, brush, over, back);
        }
        // Texts noted beneath the fill can no longer be seen, so they leave the surface's list.
        hide_texts(surface, piece);
    });
}

struct Look {  // the brush, pen and background of a context at one moment
    Target target;
    std::shared_ptr<Brush> brush;
    std::shared_ptr<Pen> pen;
    bool over;
    u32 back;
};

// Everything is copied under one lock, so the parts belong together. The shared pointers keep
// brush and pen alive while painting goes on after the lock is released.
Look look_at(Dc& dc)
{
    std::lock_guard guard(dc.lock);
    return {{dc.surface, dc.page, dc.clip}, dc.brush, dc.pen, dc.back_mode == OPAQUE, pixel_of(dc.back_colour)};
}

}  // namespace
}  // namespace pf

using namespace pf;

i32 FillRect(HDC handle, const RECT* area, HBRUSH brush)
{
    const auto dc = get<Dc>(handle);
    // The brush is looked up only for a living context; if either handle fails, the result is 0
    // and nothing is painted.
    const auto with = dc ? get<Brush>(brush) : nullptr;
    if (!with) return 0;
    const Look look = look_at(*dc);
    fill_with(look.target, *area, *with, look.over, look.back);
    return 1;
}

i32 PatBlt(HDC handle, i32 x, i32 y, i32 width, i32 depth, u32)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Look look = look_at(*dc);
    fill_with(look.target, {x, y, x + width, y + depth}, *look.brush, look.over, look.back);
    return 1;
}

i32 Rectangle(HDC handle, i32 left, i32 top, i32 right, i32 bottom)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    // An empty rectangle is a success without drawing. Past this line both sides are at least 1.
    if (left >= right || top >= bottom) return 1;
    const Look look = look_at(*dc);
    // A pen thicker than the rectangle is cut to its shorter side: width 5 on 20 by 3 becomes 3,
    // and the strips stay inside.
    const i32 w = std::min({look.pen->width, right - left, bottom - top});
    fill_with(look.target, {left + w, top + w, right - w, bottom - w}, *look.brush, look.over, look.back);
    Brush edge;
    edge.colour = look.pen->colour;
    // Top and bottom run the full width and the sides fit between them. For 10 by 10 and a width
    // of 1 that is 10 + 10 + 8 + 8 = 36 pixels.
    for (const RECT& side : {RECT{left, top, right, top + w}, RECT{left, bottom - w, right, bottom},
                             RECT{left, top + w, left + w, bottom - w}, RECT{right - w, top + w, right, bottom - w}}) {
        fill_with(look.target, side, edge, false, 0);
    }
    return 1;
}

i32 GradientFill(HDC handle, const TRIVERTEX* corners, u32, const GRADIENT_RECT* areas, u32, u32)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const TRIVERTEX &from = corners[areas->UpperLeft], &to = corners[areas->LowerRight];
    const i32 depth = to.y - from.y;
    // This also keeps the division by depth in colour_at away from zero.
    if (depth <= 0 || to.x <= from.x) return 1;
    const auto colour_at = [&](i32 y) {
        // The product can exceed 32 bits, hence i64. Channels have 16 bits and the shift keeps the
        // upper 8: from 0 to 0xFF00 over 4 rows, row 2 gives 32640 >> 8 = 127.
        const auto channel = [&](u16 a, u16 b) { return u32((a + (i64(b) - a) * (y - from.y) / depth) >> 8); };
        return opaque | channel(from.Red, to.Red) << 16 | channel(from.Green, to.Green) << 8 |
               channel(from.Blue, to.Blue);
    };
    const Target target = target_of(*dc);
    if (target.page) {
        for (i32 y = from.y; y < to.y; ++y) {
            page_fill(*target.page, target.clip.get(), {from.x, y, to.x, y + 1}, colour_at(y));
        }
        return 1;
    }
    paint(target, {from.x, from.y, to.x, to.y}, [&](Surface& surface, const RECT& piece) {
        for (i32 y = piece.top; y < piece.bottom; ++y) {
            // The colour follows y in the whole area, so the gradient does not start afresh in
            // each piece.
            fill_area(surface, {piece.left, y, piece.right, y + 1}, colour_at(y));
        }
        hide_texts(surface, piece);
    });
    return 1;
}

u32 GetPixel(HDC handle, i32 x, i32 y)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0xFFFFFFFF;
    u32 colour = 0xFFFFFFFF;
    const Target target = target_of(*dc);
    if (!target.surface) return colour;
    const RECT point = {x, y, x + 1, y + 1};
    // No clip at all leaves every point open, while a clip with no parts leaves none.
    const bool open = !target.clip || std::any_of(target.clip->begin(), target.clip->end(),
                                                  [&](const RECT& part) { return !is_empty(common(part, point)); });
    const Pixels pixels(*target.surface);
    // The bounds are tested before the pixel is read; a point outside them gives 0xFFFFFFFF.
    if (open && !is_empty(common(point, pixels->bounds()))) colour = colour_of(read_pixel(*pixels, x, y));
    return colour;
}

i32 pf_line_alpha(HDC handle, i32 width, i32 x1, i32 y1, i32 x2, i32 y2, u32 alpha, COLORREF colour)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Target target = target_of(*dc);
    alpha = std::min(alpha, 255u);
    width = std::max(width, 1);
    if (target.page) {
        page_line(*target.page, target.clip.get(), width, {x1, y1}, {x2, y2}, alpha, pixel_of(colour));
        return 1;
    }
    // Half the width would hold the stroke itself; the rest is room for soft edges. Width 3 gives
    // a reach of 4.
    const i32 reach = width + 1;
    const RECT wanted = {std::min(x1, x2) - reach, std::min(y1, y2) - reach, std::max(x1, x2) + reach,
                         std::max(y1, y2) + reach};
    RECT area = {};
    {
        const Pixels pixels(*target.surface);
        area = common(wanted, pixels->bounds());
    }
    // Cropping to the surface first keeps the mask small however long the line is.
    if (is_empty(area)) return 1;

    // Cairo works out how much of each pixel the line covers; that goes on the surface like the edges of text.
    cairo_surface_t* mask = cairo_image_surface_create(CAIRO_FORMAT_A8, area.right - area.left, area.bottom - area.top);
    cairo_t* cairo = cairo_create(mask);
    cairo_translate(cairo, -area.left, -area.top);
    cairo_set_line_width(cairo, width);
    // An A8 mask stores alpha alone; the line's colour comes in at cover_row.
    cairo_set_source_rgba(cairo, 0, 0, 0, alpha / 255.0);
    cairo_move_to(cairo, x1, y1);
    cairo_line_to(cairo, x2, y2);
    cairo_stroke(cairo);
    // Cairo requires a flush before its pixels are read directly.
    cairo_surface_flush(mask);
    const uchar* cover = cairo_image_surface_get_data(mask);
    const i32 stride = cairo_image_surface_get_stride(mask);
    // Cairo returns null here for a surface it could not create; both objects are still destroyed
    // below.
    if (cover) {
        paint(target, area, [&](Surface& surface, const RECT& piece) {
            for (i32 y = piece.top; y < piece.bottom; ++y) {
                // The mask starts at the corner of area, not of the surface: with area.left 6, a
                // piece from 10 begins 4 bytes into its row.
                cover_row(surface, piece.left, y, piece.right - piece.left,
                          cover + i64(y - area.top) * stride + (piece.left - area.left), pixel_of(colour));
            }
        });
    }
    cairo_destroy(cairo);
    cairo_surface_destroy(mask);
    return 1;
}

i32 GdiFlush() { return 1; }  // the display thread shows what changed within one frame
