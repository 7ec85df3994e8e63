// Pixels that contexts paint on, and the texts painted there.
#include "draw.h"
#include <cstdlib>
#include <sched.h>
#include <sys/mman.h>

namespace pf
{

std::atomic<bool> note_texts = false;

Locked::Locked(i32& word) : word_(word)
{
    while (pf_lock_try(&word_) & 1) sched_yield();
}

Pixels::Pixels(Surface& surface) : surface_(surface)
{
    while (pf_lock_try(&surface_.lock_) & 1) sched_yield();
}

namespace
{

constexpr size_t kept_at_most = 8;       // blocks, so that a hundred closed lists give theirs back to the system
constexpr size_t kept_from = 256 << 10;  // smaller ones are quick to get

struct Kept {
    uchar* bytes;
    size_t size;
} kept[kept_at_most];
size_t kept_blocks, next_to_go;
i32 kept_lock;

// The pixels of a whole window are touched at once: two pages of 2 MB in place of a thousand small ones.
uchar* new_pixels(size_t size)
{
    constexpr size_t huge = 2 << 20;
    void* bytes = size < huge ? std::malloc(size) : std::aligned_alloc(huge, (size + huge - 1) / huge * huge);
    if (!bytes) throw std::bad_alloc();
    if (size >= huge) madvise(bytes, size, MADV_HUGEPAGE);
    return static_cast<uchar*>(bytes);
}

}  // namespace

PixelBlock::PixelBlock(size_t size) : size_((size + kept_from - 1) / kept_from * kept_from)
{
    if (size < kept_from) size_ = size;
    {
        Locked held(kept_lock);
        for (size_t i = 0; i < kept_blocks; ++i) {
            if (kept[i].size != size_) continue;
            bytes_ = kept[i].bytes;
            kept[i] = kept[--kept_blocks];
            return;
        }
    }
    bytes_ = new_pixels(size_);
}

PixelBlock::~PixelBlock()
{
    constexpr size_t largest_kept = 8 << 20;
    if (size_ >= kept_from && size_ <= largest_kept) {
        Locked held(kept_lock);
        if (kept_blocks < kept_at_most) {
            kept[kept_blocks++] = {bytes_, size_};
            return;
        }
        next_to_go = (next_to_go + 1) % kept_at_most;
        std::swap(kept[next_to_go].bytes, bytes_);
        std::swap(kept[next_to_go].size, size_);
    }
    std::free(bytes_);
}

Surface::Surface(i32 w, i32 d, i32 bits)
    : width(std::max(w, 1)), depth(std::max(d, 1)), bytes(bits / 8), pitch((i64(width) * bytes + 3) & ~i64(3))
{
    own_ = PixelBlock(size_t(pitch * depth));
    top = own_.data();
    if (bytes == 3) {
        std::memset(top, 0, size_t(pitch * depth));
        top += pitch * (depth - 1);
        pitch = -pitch;
    } else {
        fill_area(*this, bounds(), opaque);
    }
}

Surface::Surface(uchar* first, i32 w, i32 d, i32 bits, i64 to_next)
    : width(w), depth(d), bytes(bits / 8), pitch(to_next), top(first)
{
}

void Surface::watch(void (*changed)(void*, const RECT&), void* owner)
{
    Pixels locked(*this);
    changed_ = changed;
    owner_ = owner;
}

void Surface::resize(i32 w, i32 d, COLORREF fill)
{
    w = std::max(w, 1);
    d = std::max(d, 1);
    const i64 row_bytes = i64(w) * bytes;
    PixelBlock pixels(size_t(row_bytes * d));
    Pixels locked(*this);
    for (i32 y = 0; y < std::min(d, depth); ++y) {
        std::memcpy(pixels.data() + y * row_bytes, row(y), size_t(std::min(w, width)) * size_t(bytes));
    }
    const i32 old_width = width, old_depth = depth;
    own_ = std::move(pixels);
    top = own_.data();
    pitch = row_bytes;
    width = w;
    depth = d;
    fill_area(*this, {old_width, 0, w, std::min(old_depth, d)}, pixel_of(fill));
    fill_area(*this, {0, old_depth, w, d}, pixel_of(fill));
    touched(bounds());
}

std::vector<PaintedText> Surface::texts()
{
    Pixels locked(*this);
    std::vector<PaintedText> found;
    for (const PaintedText& text : noted)
        for (size_t i = 0, end; i < text.bytes.size(); i = end + 1) {  // where it was covered another may stand
            for (end = i; end < text.bytes.size() && text.visible[end];) ++end;
            if (text.bytes.find_first_not_of(' ', i) >= end) continue;
            PaintedText part = text;
            part.x = text.edges[i];
            part.bytes = text.bytes.substr(i, end - i);
            part.edges.assign(text.edges.begin() + i32(i), text.edges.begin() + i32(end) + 1);
            part.visible.assign(end - i, true);
            found.push_back(std::move(part));
        }
    std::stable_sort(found.begin(), found.end(), [](const PaintedText& a, const PaintedText& b) { return a.y < b.y; });
    for (auto line = found.begin(); line != found.end();) {  // captions and values of one line differ by a few pixels
        const i32 middle = line->y + line->depth / 2;
        const auto next = std::find_if(line, found.end(), [&](const PaintedText& text) { return text.y >= middle; });
        std::stable_sort(line, next, [](const PaintedText& a, const PaintedText& b) { return a.x < b.x; });
        line = next;
    }
    return found;
}

// A character is gone when something solid covers its middle; lines and frames only decorate it.
void hide_texts(Surface& surface, const RECT& area)
{
    if (surface.noted.empty() || area.right - area.left < 3 || area.bottom - area.top < 3) return;
    std::erase_if(surface.noted, [&](PaintedText& text) {
        const i32 middle = text.y + text.depth / 2;
        if (middle < area.top || middle >= area.bottom) return false;
        bool left = false;
        for (size_t i = 0; i < text.visible.size(); ++i) {
            const i32 x = (text.edges[i] + text.edges[i + 1]) / 2;
            if (x >= area.left && x < area.right) text.visible[i] = false;
            left |= text.visible[i];
        }
        return !left;
    });
}

void fill_area(Surface& surface, const RECT& area, u32 colour)
{
    if (is_empty(area)) return;
    const size_t count = size_t(area.right - area.left);
    uchar* const first = surface.row(area.top) + i64(area.left) * surface.bytes;
    if (surface.bytes == 4) {
        for (i32 y = area.top; y < area.bottom; ++y) {
            std::fill_n(reinterpret_cast<u32*>(surface.row(y)) + area.left, count, colour);
        }
        return;
    }
    for (size_t i = 0; i < count; ++i) std::memcpy(first + i * 3, &colour, 3);
    for (i32 y = area.top + 1; y < area.bottom; ++y) {
        std::memcpy(surface.row(y) + i64(area.left) * 3, first, count * 3);
    }
}

void read_row(const Surface& surface, i32 x, i32 y, i32 count, u32* out)
{
    const uchar* from = surface.row(y) + i64(x) * surface.bytes;
    if (surface.bytes == 4) {
        std::memcpy(out, from, size_t(count) * 4);
        return;
    }
    for (i32 i = 0; i < count; ++i, from += 3) out[i] = opaque | u32(from[2]) << 16 | u32(from[1]) << 8 | from[0];
}

void write_row(Surface& surface, i32 x, i32 y, i32 count, const u32* in)
{
    uchar* to = surface.row(y) + i64(x) * surface.bytes;
    if (surface.bytes == 4) {
        std::memcpy(to, in, size_t(count) * 4);
        return;
    }
    for (i32 i = 0; i < count; ++i, to += 3) std::memcpy(to, in + i, 3);
}

u32 read_pixel(const Surface& surface, i32 x, i32 y)
{
    u32 pixel;
    read_row(surface, x, y, 1, &pixel);
    return pixel;
}

void cover_row(Surface& surface, i32 x, i32 y, i32 count, const uchar* cover, u32 colour)
{
    uchar* to = surface.row(y) + i64(x) * surface.bytes;
    const i32 step = surface.bytes;
    const i32 blue = colour & 255, green = colour >> 8 & 255, red = colour >> 16 & 255;
    for (i32 i = 0; i < count; ++i, to += step) {
        const i32 part = cover[i];
        if (!part) continue;
        if (part == 255) {
            std::memcpy(to, &colour, size_t(step));
            continue;
        }
        const i32 weight = part + (part >> 7);  // 0 to 256
        to[0] = uchar(to[0] + ((blue - to[0]) * weight >> 8));
        to[1] = uchar(to[1] + ((green - to[1]) * weight >> 8));
        to[2] = uchar(to[2] + ((red - to[2]) * weight >> 8));
        if (step == 4) to[3] = uchar(to[3] + ((255 - to[3]) * weight >> 8));
    }
}

u32 pixel_of(COLORREF colour)
{
    if (colour >> 24 == 1) {  // an entry of the basic palette
        constexpr u32 basic[16] = {0x000000, 0x800000, 0x008000, 0x808000, 0x000080, 0x800080, 0x008080, 0xC0C0C0,
                                   0x808080, 0xFF0000, 0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
        return opaque | ((colour & 0xFFFFFF) < 16 ? basic[colour & 15] : 0);
    }
    return opaque | (colour & 0xFF) << 16 | (colour & 0xFF00) | (colour >> 16 & 0xFF);
}

COLORREF colour_of(u32 pixel) { return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF); }

}  // namespace pf
