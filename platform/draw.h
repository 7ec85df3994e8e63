// What stands behind the handles of drawing: device contexts and the tools selected into them.
#pragma once
#include "handles.h"
#include "surface.h"
#include <cairo.h>

namespace pf
{

class Shape;

// A lock word of the layer's own: given back after a fault, like all of them.
class Locked
{
public:
    explicit Locked(i32& word);
    ~Locked() { pf_lock_free(&word_); }
    Locked(const Locked&) = delete;
    Locked& operator=(const Locked&) = delete;

private:
    i32& word_;
};

// A tool stays alive while a context has it selected, even after it was deleted.
struct Tool : Object {
    HANDLE self = 0;
    std::atomic<i32> selected = 0;
    std::atomic<bool> deleted = false;
    bool stock = false;
};
struct Bitmap : Tool {
    static constexpr Kind kind = Kind::bitmap;
    std::shared_ptr<Surface> store;
};
struct Brush : Tool {
    static constexpr Kind kind = Kind::brush;
    enum { hollow, solid, pattern } form = solid;
    u32 colour = 0;      // as in a pixel
    u32 cells[64] = {};  // of a pattern, top row first; 0 = the background shows
};
struct Pen : Tool {
    static constexpr Kind kind = Kind::pen;
    i32 width = 1;
    u32 colour = 0;
};
struct Font : Tool {
    static constexpr Kind kind = Kind::font;
    std::shared_ptr<const Shape> shape;
    std::string face;  // what GetTextFaceA answers
    i32 turn = 0;      // tenths of a degree, anticlockwise
    bool underline = false;
};
struct Region : Object {
    static constexpr Kind kind = Kind::region;
    RECT area;
};
using Clip = std::vector<RECT>;  // rectangles that do not overlap

struct Device {
    i32 dots_x = 96, dots_y = 96;          // per inch
    i32 width_mm = 0, depth_mm = 0;        // printable
    i32 paper_width = 0, paper_depth = 0;  // pixels, as all that follows
    i32 border_x = 0, border_y = 0;
};

// The page of a printer. Units are the printer's pixels, point (0, 0) is the corner of the printable area.
struct Page {
    virtual ~Page() = default;
    cairo_t* cairo = nullptr;  // null while no page is open
    Device device;
    i32 lock = 0;

    // Texts wait for others of their font and colour: a page in one piece is written far faster than word by word.
    std::vector<cairo_glyph_t> glyphs;
    std::shared_ptr<const Shape> shape;
    u32 colour = 0;
};
void put_waiting_text(Page& page);  // before anything else is drawn, and before the page ends

struct TextSettings {
    i32 extra = 0;                        // pixels behind every character
    i32 justify = 0, justify_blanks = 0;  // spread over that many blanks
};

struct Dc : Object {
    static constexpr Kind kind = Kind::dc;
    ~Dc() override;
    SpinLock lock;  // for a look at what follows, never while painting
    std::shared_ptr<Surface> surface;
    std::shared_ptr<Page> page;  // in place of a surface
    std::shared_ptr<const Clip> clip;
    bool memory = false;             // paints on a bitmap
    std::shared_ptr<Bitmap> bitmap;  // of a memory context
    std::shared_ptr<Brush> brush;
    std::shared_ptr<Pen> pen;
    std::shared_ptr<Font> font;
    Device device;
    COLORREF text_colour = 0, back_colour = 0xFFFFFF;
    i32 back_mode = OPAQUE, stretch_mode = COLORONCOLOR;
    TextSettings text;
};

// Where an operation paints: a look at a context that later changes of it don't touch.
struct Target {
    std::shared_ptr<Surface> surface;
    std::shared_ptr<Page> page;
    std::shared_ptr<const Clip> clip;
};

HDC dc_on(std::shared_ptr<Page> page);
Target target_of(Dc& dc);
std::shared_ptr<Font> system_font();

constexpr u32 opaque = 0xFF000000;
u32 pixel_of(COLORREF colour);  // 0xFFRRGGBB
COLORREF colour_of(u32 pixel);

Clip without(const Clip& clip, const RECT& hole);
constexpr RECT everywhere = {-(1 << 28), -(1 << 28), 1 << 28, 1 << 28};

// Calls draw(surface, piece) for each visible piece of an area.
template <class Draw>
void paint(const Target& target, const RECT& area, Draw&& draw)
{
    if (!target.surface) return;
    Pixels pixels(*target.surface);
    const RECT inside = common(area, pixels->bounds());
    if (is_empty(inside)) return;
    if (!target.clip) {
        draw(*pixels, inside);
        pixels->touched(inside);
        return;
    }
    RECT all = {};
    for (const RECT& part : *target.clip) {
        const RECT piece = common(inside, part);
        if (is_empty(piece)) continue;
        draw(*pixels, piece);
        all = around(all, piece);
    }
    pixels->touched(all);
}

// Single pixels and rows, in either depth
void fill_area(Surface& surface, const RECT& area, u32 colour);
void hide_texts(Surface& surface, const RECT& area);  // painted over
void read_row(const Surface& surface, i32 x, i32 y, i32 count, u32* out);
void write_row(Surface& surface, i32 x, i32 y, i32 count, const u32* in);
void cover_row(Surface& surface, i32 x, i32 y, i32 count, const uchar* cover, u32 colour);  // 255 = all of the colour
u32 read_pixel(const Surface& surface, i32 x, i32 y);

// A picture on its way to a context: 0xAARRGGBB, colours not weighted by their alpha.
struct Picture {
    i32 width = 0, depth = 0;
    std::vector<u32> pixels;
};
enum class Mix { copy, alpha, key };
void put_picture(const Target& target, const Picture& picture, i32 x, i32 y, Mix mix, u32 key = 0);
void put_stretched(const Target& target, Picture& picture, const RECT& area, i32 mode, Mix mix, u32 key = 0);
void scale_to(Picture& picture, i32 width, i32 depth, i32 mode);
Picture picture_of(Surface& surface, const RECT& area);  // what lies outside is black
bool picture_of_dib(const void* header, u64 available, const void* pixels, Picture& picture);

// The page's side of the same operations
void page_fill(Page& page, const Clip* clip, const RECT& area, u32 colour);
void page_picture(Page& page, const Clip* clip, const Picture& picture, const RECT& area, Mix mix, u32 key);
void page_play(Page& page, const Clip* clip, i32 x, i32 y, const std::function<void(cairo_t*)>& draw);
void page_line(Page& page, const Clip* clip, i32 width, const POINT& from, const POINT& to, u32 alpha, u32 colour);

}  // namespace pf
