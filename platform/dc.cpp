// Device contexts, and the pens, brushes and bitmaps selected into them.
#include "draw.h"

namespace pf
{
namespace
{

std::shared_ptr<Bitmap> stock_bitmap;  // what a fresh memory context holds
std::shared_ptr<Brush> stock_white, stock_black, stock_hollow;
std::shared_ptr<Pen> stock_pen;
// Set last, once the pointers above are filled. Whoever sees it true may read them without the
// lock, as they do not change afterwards.
std::atomic<bool> stock_made = false;
i32 stock_lock = 0;

template <class T>
std::shared_ptr<T> stock(std::shared_ptr<T> tool)
{
    // The mark makes DeleteObject pass over the tool, so a program that deletes a stock handle
    // does no harm to other contexts.
    tool->stock = true;
    tool->self = add(tool);
    return tool;
}

std::shared_ptr<Brush> brush_of(u32 colour)
{
    auto brush = std::make_shared<Brush>();
    brush->colour = colour;
    return brush;
}

// Cheap after the first call: the acquire load pairs with the release store at the end, so a
// thread that sees the flag also sees the finished tools.
void make_stock()
{
    if (stock_made.load(std::memory_order_acquire)) return;
    Locked guard(stock_lock);
    // Another thread may have made everything while this one waited for the lock.
    if (stock_made) return;
    auto bitmap = std::make_shared<Bitmap>();
    bitmap->store = std::make_shared<Surface>(1, 1);
    stock_bitmap = stock(std::move(bitmap));
    stock_white = stock(brush_of(0xFFFFFFFF));
    stock_black = stock(brush_of(opaque));
    auto hollow = brush_of(0);
    hollow->form = Brush::hollow;
    stock_hollow = stock(std::move(hollow));
    auto pen = std::make_shared<Pen>();
    pen->colour = opaque;
    stock_pen = stock(std::move(pen));
    stock_made.store(true, std::memory_order_release);
}

// Counterpart of the count raised in exchange. DeleteObject only marks a tool that is still
// selected; the last context to drop it takes it out of the handle table here. An empty pointer is
// accepted, as a context may have no bitmap.
void let_go(const std::shared_ptr<Tool>& tool)
{
    if (tool && tool->selected.fetch_sub(1) == 1 && tool->deleted) take_out(tool->self, Kind::none);
}

template <class T>
HANDLE exchange(Dc& dc, std::shared_ptr<T> Dc::*place, std::shared_ptr<T> tool)
{
    // Counted before the old tool is let go. Selecting the tool that is already in place thus goes
    // from 1 to 2 and back to 1; the other order would touch 0 and remove a tool marked as
    // deleted.
    tool->selected.fetch_add(1);
    {
        std::lock_guard guard(dc.lock);
        // The surface changes under the same lock as the bitmap, so target_of cannot catch the
        // context between the two. It must be read before the swap, which leaves the old tool in
        // "tool".
        if constexpr (std::is_same_v<T, Bitmap>) dc.surface = tool->store;
        (dc.*place).swap(tool);
    }
    // Empty when the place was unused, as in a new context; the caller then gets 0.
    const HANDLE before = tool ? tool->self : 0;
    let_go(tool);
    return before;
}

// Gives the context a brush, a pen and a font, but no surface, page or bitmap; the caller adds
// those before the handle is published.
std::shared_ptr<Dc> new_dc()
{
    make_stock();
    auto dc = std::make_shared<Dc>();
    exchange(*dc, &Dc::brush, stock_white);
    exchange(*dc, &Dc::pen, stock_pen);
    exchange(*dc, &Dc::font, system_font());
    return dc;
}

}  // namespace

// A context that goes away counts as dropping its tools, so those deleted while selected here can
// now leave the table.
Dc::~Dc()
{
    let_go(bitmap);
    let_go(brush);
    let_go(pen);
    let_go(font);
}

// The copies share ownership. A drawing call works on with the surface it began with, even if
// another thread selects a different bitmap or closes the context meanwhile.
Target target_of(Dc& dc)
{
    std::lock_guard guard(dc.lock);
    return {dc.surface, dc.page, dc.clip};
}

HDC dc_on(std::shared_ptr<Surface> surface)
{
    auto dc = new_dc();
    dc->surface = std::move(surface);
    return add(std::move(dc));
}

HDC dc_on(std::shared_ptr<Page> page)
{
    auto dc = new_dc();
    // Must stand before the move below, which empties "page".
    dc->device = page->device;
    dc->page = std::move(page);
    return add(std::move(dc));
}

}  // namespace pf

using namespace pf;

HDC CreateCompatibleDC(HDC like)
{
    // Without a model the context keeps the default measures; a model handle that is no longer
    // valid fails the call.
    Device device;
    if (like) {
        const auto model = get<Dc>(like);
        if (!model) return 0;
        device = model->device;
    }
    auto dc = new_dc();
    dc->device = device;
    dc->memory = true;
    // A memory context starts on the shared bitmap of one pixel, so SelectObject has a handle to
    // return for the first real bitmap.
    exchange(*dc, &Dc::bitmap, stock_bitmap);
    return add(std::move(dc));
}

i32 DeleteDC(HDC dc) { return close_handle<Dc>(dc); }

HBITMAP CreateCompatibleBitmap(HDC dc, i32 width, i32 depth)
{
    if (!get<Dc>(dc)) return 0;
    // Multiplied in 64 bits, since two large sides would overflow 32. A bitmap of 20,000 by 5,001
    // makes 100,020,000 pixels and is refused.
    if (i64(std::max(width, 1)) * std::max(depth, 1) > 100'000'000) return HBITMAP(fail(ERROR_NO_MEMORY));
    auto bitmap = std::make_shared<Bitmap>();
    bitmap->store = std::make_shared<Surface>(width, depth);
    return bitmap->self = add(bitmap);
}

HBITMAP CreateDIBSection(HDC, const BITMAPINFO* format, u32, void** pixels, HANDLE, u32)
{
    // Cleared first, so the caller finds a null pointer after a failure.
    if (pixels) *pixels = nullptr;
    const BITMAPINFOHEADER& header = format->bmiHeader;
    // Widened before abs, because the most negative 32-bit height has no positive counterpart in
    // 32 bits.
    const i64 depth = std::abs(i64(header.biHeight));
    if (header.biWidth <= 0 || !depth || header.biWidth * depth > 100'000'000) return HBITMAP(fail(ERROR_BAD_ARGUMENT));
    auto bitmap = std::make_shared<Bitmap>();
    bitmap->store = std::make_shared<Surface>(header.biWidth, i32(depth), 24);
    // Bottom-up bitmaps begin with their lowest line, so the caller gets the address of the last
    // row. The memory belongs to the bitmap's store.
    if (pixels) *pixels = bitmap->store->row(i32(depth) - 1);
    return bitmap->self = add(bitmap);
}

// The kind picks the place in the context, and get then looks the handle up again, as another
// thread may have closed it in between. Whatever breaks out of the switch ends in the
// invalid-handle error.
HANDLE SelectObject(HDC handle, HANDLE object)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    switch (kind_of(object)) {
        case Kind::brush:
            if (auto brush = get<Brush>(object)) return exchange(*dc, &Dc::brush, std::move(brush));
            break;
        case Kind::pen:
            if (auto pen = get<Pen>(object)) return exchange(*dc, &Dc::pen, std::move(pen));
            break;
        case Kind::font:
            if (auto font = get<Font>(object)) return exchange(*dc, &Dc::font, std::move(font));
            break;
        case Kind::bitmap:
            if (!dc->memory) break;  // a window's or printer's own pixels cannot be exchanged
            if (auto bitmap = get<Bitmap>(object)) return exchange(*dc, &Dc::bitmap, std::move(bitmap));
            break;
        default:
            break;
    }
    return HANDLE(fail(ERROR_INVALID_HANDLE));
}

i32 DeleteObject(HANDLE object)
{
    switch (const Kind kind = kind_of(object)) {
        case Kind::region:
            take_out(object, kind);
            break;
        case Kind::brush:
        case Kind::pen:
        case Kind::font:
        case Kind::bitmap: {
            const auto tool = std::static_pointer_cast<Tool>(look(object, kind));
            if (!tool || tool->stock) break;
            // The mark is set before the count is read, while let_go lowers the count before it
            // reads the mark. If both run at once, at least one of them sees that the tool can go.
            tool->deleted = true;
            if (tool->selected <= 0) take_out(object, kind);
            break;
        }
        default:
            break;
    }
    // Unknown handles, stock tools and tools still in use all report success.
    return 1;
}

HANDLE GetStockObject(i32 which)
{
    make_stock();
    switch (which) {
        case WHITE_BRUSH:
            return stock_white->self;
        case BLACK_BRUSH:
            return stock_black->self;
        case HOLLOW_BRUSH:
            return stock_hollow->self;
        case BLACK_PEN:
            return stock_pen->self;
        case SYSTEM_FONT:
            return system_font()->self;
        default:
            return HANDLE(fail(ERROR_BAD_ARGUMENT));
    }
}

i32 GetDeviceCaps(HDC handle, i32 which)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    const Device& device = dc->device;
    switch (which) {
        case LOGPIXELSX:
            return device.dots_x;
        case LOGPIXELSY:
            return device.dots_y;
        case HORZSIZE:
            return device.width_mm;
        case VERTSIZE:
            return device.depth_mm;
        case PHYSICALWIDTH:
            return device.paper_width;
        case PHYSICALHEIGHT:
            return device.paper_depth;
        case PHYSICALOFFSETX:
            return device.border_x;
        case PHYSICALOFFSETY:
            return device.border_y;
        default:
            return 0;
    }
}

HBRUSH CreateSolidBrush(COLORREF colour)
{
    auto brush = brush_of(pixel_of(colour));
    return brush->self = add(brush);
}

HBRUSH CreateHatchBrush(i32, COLORREF colour)
{
    auto brush = brush_of(pixel_of(colour));
    brush->form = Brush::pattern;
    // One cell in each row of eight is set, which draws an upright line at every eighth pixel. The
    // style argument is not used.
    for (i32 y = 0; y < 8; ++y) brush->cells[y * 8] = brush->colour;
    return brush->self = add(brush);
}

HBRUSH CreateDIBPatternBrushPt(const void* bitmap, u32)
{
    const auto* info = static_cast<const BITMAPINFO*>(bitmap);
    const BITMAPINFOHEADER& header = info->bmiHeader;
    if (header.biWidth != 8 || std::abs(header.biHeight) != 8 || header.biBitCount != 32) {
        return HBRUSH(fail(ERROR_BAD_ARGUMENT));
    }
    auto brush = brush_of(0);
    brush->form = Brush::pattern;
    const u32* cells = info->bmiColors;
    for (i32 y = 0; y < 8; ++y) {
        // With a positive height the rows are stored from the bottom up, so brush row 0 comes from
        // stored row 7. A negative height means top-down, and the rows are taken as they are.
        const i32 row = header.biHeight > 0 ? 7 - y : y;
        // The top byte of these source pixels is not relied on; the brush is made solid.
        for (i32 x = 0; x < 8; ++x) brush->cells[y * 8 + x] = opaque | cells[row * 8 + x];
    }
    return brush->self = add(brush);
}

HPEN CreatePen(i32, i32 width, COLORREF colour)
{
    auto pen = std::make_shared<Pen>();
    pen->width = std::max(width, 1);
    pen->colour = pixel_of(colour);
    return pen->self = add(pen);
}

// Returns the previous value, as the setters below must. 0 stands for an invalid handle, but also
// for black where black was the earlier colour.
template <class T>
static T changed(HDC handle, T Dc::*member, T value)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    std::lock_guard guard(dc->lock);
    return std::exchange((*dc).*member, value);
}

i32 SetStretchBltMode(HDC dc, i32 mode) { return changed(dc, &Dc::stretch_mode, mode); }
i32 SetBkMode(HDC dc, i32 mode) { return changed(dc, &Dc::back_mode, mode); }
COLORREF SetBkColor(HDC dc, COLORREF colour) { return changed(dc, &Dc::back_colour, colour); }
COLORREF SetTextColor(HDC dc, COLORREF colour) { return changed(dc, &Dc::text_colour, colour); }

constexpr i32 widest_gap = 30'000;  // sums of them still fit into a number

i32 SetTextCharacterExtra(HDC handle, i32 pixels)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    std::lock_guard guard(dc->lock);
    return std::exchange(dc->text.extra, std::clamp(pixels, -widest_gap, widest_gap));
}

i32 SetTextJustification(HDC handle, i32 extra, i32 blanks)
{
    const auto dc = get<Dc>(handle);
    if (!dc) return 0;
    std::lock_guard guard(dc->lock);
    // At most 900,000 either way. Without blanks to widen there is nothing to share out, so the
    // extra width is dropped as well.
    dc->text.justify = blanks > 0 ? std::clamp(extra, -widest_gap * 30, widest_gap * 30) : 0;
    dc->text.justify_blanks = std::max(blanks, 0);
    return 1;
}
