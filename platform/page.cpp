// Printed pages: the same operations as on a surface, handed to cairo in the printer's pixels.
#include "font.h"

namespace pf
{
namespace
{

void set_colour(cairo_t* cairo, u32 pixel, u32 alpha = 255)
{
    cairo_set_source_rgba(cairo, (pixel >> 16 & 255) / 255.0, (pixel >> 8 & 255) / 255.0, (pixel & 255) / 255.0,
                          alpha / 255.0);
}

// The page with its clip region set, or nothing while no page is open.
class Sheet
{
public:
    // Waiting text was queued earlier and without a clip, so it goes out first, ahead of this clip
    // and beneath whatever is drawn next. A null clip leaves the whole page open, while an empty
    // one lets nothing through.
    Sheet(Page& page, const Clip* clip) : lock_(page.lock), cairo(page.cairo)
    {
        if (!cairo) return;
        put_waiting_text(page);
        cairo_save(cairo);
        if (!clip) return;
        // The rectangles gather in one path, so the clip is their union; clipping by one after
        // another would leave only what they share.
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

    void colour(u32 pixel, u32 alpha = 255) const { set_colour(cairo, pixel, alpha); }

private:
    // Declared ahead of cairo, so the lock is held before page.cairo is read. It is released only
    // after the destructor has restored the state.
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
    // Cairo ignores the top byte of RGB24, so copied pixels need no alpha; ARGB32 expects colours
    // already multiplied by theirs.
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
                // A pixel whose low 24 bits equal key becomes 0, fully clear.
                if (mix == Mix::key) pixel = (pixel ^ key) & 0xFFFFFF ? pixel | opaque : 0;
                if (const u32 a = pixel >> 24; mix == Mix::alpha && a < 255) {
                    // Multiplies one channel by alpha, rounded: 200 at alpha 128 gives (25600 +
                    // 127) / 255 = 100.
                    const auto part = [&](int shift) { return ((pixel >> shift & 255) * a + 127) / 255 << shift; };
                    pixel = a << 24 | part(16) | part(8) | part(0);
                }
                to[x] = pixel;
            }
        }
        cairo_surface_mark_dirty(image);
        // Moved before scaling, so that area.left and area.top stay in page pixels. A picture 100
        // wide in an area 300 wide is scaled by 3.
        cairo_translate(sheet.cairo, area.left, area.top);
        cairo_scale(sheet.cairo, double(area.right - area.left) / picture.width,
                    double(area.bottom - area.top) / picture.depth);
        cairo_set_source_surface(sheet.cairo, image, 0, 0);
        cairo_paint(sheet.cairo);
    }
    cairo_surface_destroy(image);
}

// The caller holds the page lock. The glyphs are drawn under the matrix and clip in force at this
// moment, not those of the time they were queued.
void put_waiting_text(Page& page)
{
    if (page.glyphs.empty() || !page.cairo) return;
    const Shape& shape = *page.shape;
    cairo_matrix_t size;
    cairo_matrix_init_scale(&size, shape.em * shape.stretch, shape.em);
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
    cairo_set_font_face(page.cairo, paper_face(shape));
    cairo_set_font_matrix(page.cairo, &size);
    cairo_set_font_options(page.cairo, options);
    cairo_font_options_destroy(options);
    set_colour(page.cairo, page.colour);
    cairo_show_glyphs(page.cairo, page.glyphs.data(), int(page.glyphs.size()));
    page.glyphs.clear();
}

static void add_text(Page& page, const Font& font, const uchar* text, i32 count, const std::vector<i32>& edges, i32 x,
                     i32 y, u32 colour)
{
    // A batch has one face and one colour, so a change of either draws what waits before the new
    // values are stored.
    if (page.shape != font.shape || page.colour != colour) {
        put_waiting_text(page);
        page.shape = font.shape;
        page.colour = colour;
    }
    for (i32 i = 0; i < count; ++i) {
        // These codes get no glyph, yet their gap remains, as positions come from edges and not
        // from the glyph before.
        if (text[i] <= 32 || text[i] == 255) continue;
        page.glyphs.push_back(
            {font.shape->glyph_index(text[i]), double(x + edges[size_t(i)]), double(y + font.shape->ascent)});
    }
}

static void add_bars(cairo_t* cairo, const Shape& shape, const uchar* text, i32 count, const std::vector<i32>& edges)
{
    for (i32 i = 0; i < count; ++i) {
        const std::string_view modules = bars_of(shape, text[i]);
        const double module = shape.advance[text[i]] / double(modules.size());
        // Draws one rectangle for a run of '1'. "1101" with an advance of 40 has modules of 10, so
        // bars from 0 to 20 and from 30 to 40.
        for (size_t from = modules.find('1'); from < modules.size();) {
            const size_t to = std::min(modules.find('0', from), modules.size());
            cairo_rectangle(cairo, edges[size_t(i)] + double(from) * module, 0, double(to - from) * module, shape.cell);
            from = modules.find('1', to);
        }
    }
    cairo_fill(cairo);
}

void page_text(Page& page, const Clip* clip, const Font& font, const uchar* text, i32 count,
               const std::vector<i32>& edges, i32 x, i32 y, u32 colour)
{
    const Shape& shape = *font.shape;
    // Plain text only joins the queue. It takes the bare lock, since a Sheet would draw the queue
    // at once and no batch could form.
    if (!clip && !font.turn && !font.underline && !shape.module) {
        const Locked lock(page.lock);
        if (page.cairo) add_text(page, font, text, count, edges, x, y, colour);
        return;
    }
    const Sheet sheet(page, clip);
    if (!sheet) return;
    cairo_t* cairo = sheet.cairo;
    sheet.colour(colour);
    cairo_translate(cairo, x, y);
    // The turn is in tenths of a degree, counterclockwise: 900 makes a quarter turn. The move
    // comes first, so the text turns about x, y.
    cairo_rotate(cairo, -font.turn * 3.14159265358979 / 1800);
    if (shape.module) return add_bars(cairo, shape, text, count, edges);
    if (font.underline) {
        cairo_rectangle(cairo, 0, shape.ascent + shape.underline_top, edges.back(), shape.underline_depth);
        cairo_fill(cairo);
    }
    add_text(page, font, text, count, edges, 0, 0, colour);
    // These glyphs are placed relative to the moved origin, so they must be drawn before the Sheet
    // restores the matrix and clip.
    put_waiting_text(page);
}

}  // namespace pf
