// Pixel stores: what windows, bitmaps and pictures are painted on.
//
// A window keeps one and hands out device contexts on it:
//     auto store = std::make_shared<pf::Surface>(width, depth);
//     store->watch(changed, window);      // told of every painted rectangle
//     HDC dc = pf::dc_on(store);
// To read or change pixels: pf::Pixels locked(*store); then locked->row(y), ->width, ->depth.
#pragma once
#include "platform.h"

namespace pf
{

constexpr bool is_empty(const RECT& r) { return r.left >= r.right || r.top >= r.bottom; }
constexpr RECT common(const RECT& a, const RECT& b)  // may be empty
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}
constexpr RECT around(const RECT& a, const RECT& b)
{
    if (is_empty(a)) return b;
    if (is_empty(b)) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}
constexpr RECT moved(const RECT& r, i32 dx, i32 dy) { return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy}; }

// A text as a person finds it on the surface, kept only while texts are noted (headless runs).
struct PaintedText {
    i32 x, y, depth;  // top left corner of its cells
    COLORREF colour;
    std::string face, bytes;
    std::vector<i32> edges;     // left edge of each character, then the right edge of the last
    std::vector<bool> visible;  // not painted over since
};
extern std::atomic<bool> note_texts;

// Pixels of closed windows serve the next ones: to get new ones from the system takes longer than to paint them.
class PixelBlock
{
public:
    PixelBlock() = default;
    explicit PixelBlock(size_t size);  // holds anything
    PixelBlock(PixelBlock&& other) noexcept
        : bytes_(std::exchange(other.bytes_, nullptr)), size_(std::exchange(other.size_, 0))
    {
    }
    PixelBlock& operator=(PixelBlock&& other) noexcept
    {
        std::swap(bytes_, other.bytes_);
        std::swap(size_, other.size_);
        return *this;
    }
    ~PixelBlock();
    uchar* data() const { return bytes_; }

private:
    uchar* bytes_ = nullptr;
    size_t size_ = 0;
};

class Surface
{
public:
    // 32 bits: B G R and an alpha byte, which is 255 on everything painted. 24 bits: B G R, bottom row first.
    Surface(i32 width, i32 depth, i32 bits = 32);
    Surface(uchar* top, i32 width, i32 depth, i32 bits, i64 pitch);  // on pixels that belong to somebody else

    // "changed" is called with the store locked: it notes the rectangle, wakes the display thread, and paints
    // nothing. Null ends it; no call is under way then.
    void watch(void (*changed)(void* owner, const RECT& area), void* owner);
    void resize(i32 width, i32 depth, COLORREF fill);  // what fits stays
    std::vector<PaintedText> texts();                  // those now visible, in reading order

    // All that follows only while locked
    uchar* row(i32 y) const { return top + y * pitch; }
    RECT bounds() const { return {0, 0, width, depth}; }
    void touched(const RECT& area) const
    {
        if (changed_ && !is_empty(area)) changed_(owner_, area);
    }

    i32 width, depth, bytes;  // bytes a pixel
    bool alpha = false;       // a picture whose pixels may be translucent
    i64 pitch;                // to the row below
    uchar* top;
    std::vector<PaintedText> noted;

private:
    friend class Pixels;
    void (*changed_)(void*, const RECT&) = nullptr;
    void* owner_ = nullptr;
    PixelBlock own_;
    i32 lock_ = 0;
};

// Holds a surface for as long as it lives, also when a fault strikes meanwhile: then it is given back.
class Pixels
{
public:
    explicit Pixels(Surface& surface);
    ~Pixels() { pf_lock_free(&surface_.lock_); }
    Pixels(const Pixels&) = delete;
    Pixels& operator=(const Pixels&) = delete;
    Surface* operator->() const { return &surface_; }
    Surface& operator*() const { return surface_; }

private:
    Surface& surface_;
};

HDC dc_on(std::shared_ptr<Surface> surface);
std::vector<uchar> png_of(Surface& surface);  // what a screenshot holds

}  // namespace pf
