// Printed pages: the same operations as on a surface, handed to cairo in the printer's pixels.
#include "font.h"
#include <cairo.h>

namespace pf
{
namespace
{

// The page with its clip region set, or nothing while no page is open.
class Sheet
{
public:
    Sheet(Page& page, const Clip* clip) : lock_(page.lock), cairo(page.cairo)
    {
        if (!cairo) return;
        cairo_save(cairo);
        if (!clip) return;
        for (const RECT& part : *clip) {
            cairo_rectangle(cairo, part.left, part.top, part.right - part.left, part.bottom - part.top);
        }
        cairo_clip(cairo);
    }
    ~Sheet()
    {
        if (cairo) cairo_restore(cairo);
    }
    Sheet(const Sheet&) = delete;
    Sheet& operator=(const Sheet&) = delete;
    explicit operator bool() const { return cairo != nullptr; }

    void colour(u32 pixel, u32 alpha = 255) const
    {
        cairo_set_source_rgba(cairo, (pixel >> 16 & 255) / 255.0, (pixel >> 8 & 255) / 255.0, (pixel & 255) / 255.0,
                              alpha / 255.0);
    }

private:
    Locked lock_;

public:
    cairo_t* const cairo;
};

}  // namespace

void page_fill(Page& page, const Clip* clip, const RECT& area, u32 colour)
{
    const Sheet sheet(page, clip);
    if (!sheet || is_empty(area)) return;
    sheet.colour(colour);
    cairo_rectangle(sheet.cairo, area.left, area.top, area.right - area.left, area.bottom - area.top);
    cairo_fill(sheet.cairo);
}

void page_line(Page& page, const Clip* clip, i32 width, const POINT& from, const POINT& to, u32 alpha, u32 colour)
{
    const Sheet sheet(page, clip);
    if (!sheet) return;
    sheet.colour(colour, alpha);
    if (alpha < 255) cairo_set_operator(sheet.cairo, CAIRO_OPERATOR_MULTIPLY);  // a marker over text leaves it black
    cairo_set_line_width(sheet.cairo, width);
    cairo_move_to(sheet.cairo, from.x, from.y);
    cairo_line_to(sheet.cairo, to.x, to.y);
    cairo_stroke(sheet.cairo);
}

void page_play(Page& page, const Clip* clip, i32 x, i32 y, const std::function<void(cairo_t*)>& draw)
{
    const Sheet sheet(page, clip);
    if (!sheet) return;
    cairo_translate(sheet.cairo, x, y);
    draw(sheet.cairo);
}

void page_picture(Page& page, const Clip* clip, const Picture& picture, const RECT& area, Mix mix, u32 key)
{
    const Sheet sheet(page, clip);
    if (!sheet || is_empty(area)) return;
    cairo_surface_t* image = cairo_image_surface_create(mix == Mix::copy ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32,
                                                        picture.width, picture.depth);
    uchar* rows = cairo_image_surface_get_data(image);
    if (rows) {
        const i32 stride = cairo_image_surface_get_stride(image);
        for (i32 y = 0; y < picture.depth; ++y) {
            auto* to = reinterpret_cast<u32*>(rows + i64(y) * stride);
            const u32* from = picture.pixels.data() + i64(y) * picture.width;
            for (i32 x = 0; x < picture.width; ++x) {
                u32 pixel = from[x];
                if (mix == Mix::key) pixel = (pixel ^ key) & 0xFFFFFF ? pixel | opaque : 0;
                if (const u32 a = pixel >> 24; mix == Mix::alpha && a < 255) {
                    const auto part = [&](int shift) { return ((pixel >> shift & 255) * a + 127) / 255 << shift; };
                    pixel = a << 24 | part(16) | part(8) | part(0);
                }
                to[x] = pixel;
            }
        }
        cairo_surface_mark_dirty(image);
        cairo_translate(sheet.cairo, area.left, area.top);
        cairo_scale(sheet.cairo, double(area.right - area.left) / picture.width,
                    double(area.bottom - area.top) / picture.depth);
        cairo_set_source_surface(sheet.cairo, image, 0, 0);
        cairo_paint(sheet.cairo);
    }
    cairo_surface_destroy(image);
}

void page_text(Page& page, const Clip* clip, const Font& font, const uchar* text, i32 count,
               const std::vector<i32>& edges, i32 x, i32 y, u32 colour)
{
    const Sheet sheet(page, clip);
    if (!sheet) return;
    cairo_t* cairo = sheet.cairo;
    const Shape& shape = *font.shape;
    sheet.colour(colour);
    cairo_translate(cairo, x, y);
    cairo_rotate(cairo, -font.turn * 3.14159265358979 / 1800);
    if (shape.module) {
        for (i32 i = 0; i < count; ++i) {
            const std::string_view modules = bars_of(shape, text[i]);
            for (size_t from = modules.find('1'); from < modules.size();) {
                const size_t to = std::min(modules.find('0', from), modules.size());
                cairo_rectangle(cairo, edges[size_t(i)] + i32(from) * shape.module, 0, i32(to - from) * shape.module,
                                shape.cell);
                from = modules.find('1', to);
            }
        }
        cairo_fill(cairo);
        return;
    }
    if (font.underline) {
        cairo_rectangle(cairo, 0, shape.ascent + shape.underline_top, edges.back(), shape.underline_depth);
        cairo_fill(cairo);
    }
    cairo_matrix_t size;
    cairo_matrix_init_scale(&size, shape.em * shape.stretch, shape.em);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_set_font_face(cairo, paper_face(shape));
    cairo_set_font_matrix(cairo, &size);
    cairo_set_font_options(cairo, options);
    std::vector<cairo_glyph_t> glyphs;
    for (i32 i = 0; i < count; ++i) {
        if (text[i] > 32 && text[i] != 255) {
            glyphs.push_back({shape.glyph_index(text[i]), double(edges[size_t(i)]), double(shape.ascent)});
        }
    }
    cairo_show_glyphs(cairo, glyphs.data(), int(glyphs.size()));
    cairo_font_options_destroy(options);
}

}  // namespace pf
