// Puts the stores of all windows together into the picture that a person sees.
#include "window.h"

namespace pf
{
namespace
{

// Both in milliseconds.
constexpr u32 frame_time = 16, blink_time = 530;

constexpr COLORREF colour_border = 0xC4BDB4, colour_border_active = 0xA08C78;

// What changed since the last showing: few rectangles, joined when they lie close or become too many.
struct Damage {
    // add expects this lock to be held; it calls itself and would hang if it took it.
    SpinLock lock;
    RECT area[16];
    u32 count = 0;

    void add(const RECT& more)
    {
        for (u32 n = 0; n < count; ++n) {
            const RECT both = around(area[n], more);
            const auto size = [](const RECT& r) { return i64(r.right - r.left) * (r.bottom - r.top); };
            // Joined if the common rectangle costs at most 4096 extra pixels. Two squares of 10 by
            // 10 with a gap of 100 between them in a row need 1200 instead of 200, so they are
            // joined. With 16 held, the first takes the new one whatever it costs.
            if (size(both) <= size(area[n]) + size(more) + 4096 || count == 16) {
                // The last entry fills the gap, and the larger rectangle is added afresh, since it
                // may now lie close to others. Each round has one entry less, so this ends.
                area[n] = area[--count];
                return add(both);
            }
        }
        area[count++] = more;
    }
};
Damage damage;
// True from the first change until renewed takes the list.
std::atomic<bool> waiting = false;
u32 shown_at = 0, blinked_at = 0;
bool caret_lit = true;
std::shared_ptr<Surface> picture;

// One thing to paint, in frame pixels.
struct Layer {
    // "area" is where the whole thing lies, "clip" the part of it that may be painted. The shared
    // store keeps the pixels alive after the tree is released.
    enum { pixels, fill, shade, caret } kind;
    RECT area, clip;
    std::shared_ptr<Surface> store;
    COLORREF colour;
};

// Lists a window and then its children, so later layers cover earlier ones and the front child
// comes last. dx and dy lead from the parent's client area to the frame.
void collect(const Window& w, const RECT& clip, i32 dx, i32 dy, std::vector<Layer>& layers)
{
    if (!w.shown) return;
    const RECT outer = moved(w.outer, dx, dy), client = moved(w.client(), dx, dy);
    const bool framed = w.has(WS_CAPTION);
    // The shade lies outside the window, so it gets the parent's clip and not one cut to its own
    // rectangle.
    if (w.style && !w.maximised) layers.push_back({Layer::shade, outer, clip, nullptr, 0});
    if (framed) {
        const COLORREF line = desk.active == w.handle ? colour_border_active : colour_border;
        layers.push_back({Layer::fill, outer, common(clip, outer), nullptr, line});
        if (w.caption) {
            const RECT top{client.left, outer.top + border, client.right, client.top};
            layers.push_back({Layer::pixels, top, common(clip, top), w.caption, 0});
        }
    }
    const RECT inside = common(clip, client);
    layers.push_back({Layer::pixels, client, inside, w.store, 0});
    const Caret& c = w.caret;
    if (c.shown && caret_lit && (desk.active == w.handle || !w.style)) {
        const RECT line{client.left + c.x, client.top + c.y, client.left + c.x + c.width, client.top + c.y + c.depth};
        layers.push_back({Layer::caret, line, common(inside, line), nullptr, 0});
    }
    // Children are placed in this client area and cut to it, so its corner is their new origin.
    for (const WindowRef& child : w.children) collect(*child, inside, client.left, client.top, layers);
}

// Soft edge of a window that stands above others; its own area is painted afterwards.
void paint_shade(Surface& to, const RECT& window, const RECT& area)
{
    for (i32 y = area.top; y < area.bottom; ++y) {
        uchar* row = to.row(y);
        // The shade starts 3 pixels below the top edge, as if light fell from above.
        const i32 down = std::max({window.top + 3 - y, y - window.bottom - 1, 0});
        for (i32 x = area.left; x < area.right; ++x) {
            if (x >= window.left && x < window.right && y >= window.top && y < window.bottom) {
                // Jumps over the window's own part of the row; the loop then goes on at its right
                // edge.
                x = window.right - 1;
                continue;
            }
            const i32 across = std::max({window.left - x, x - window.right + 1, 0});
            const i32 far = down * down + across * across;
            if (far >= shadow * shadow) continue;
            // Fades with the square of the remaining distance: 30 at the edge, and 5 pixels away
            // 30 * 75 * 75 / 10000 = 16, which takes about 6 percent off each colour.
            const i32 dark =
                30 * (shadow * shadow - far) * (shadow * shadow - far) / (shadow * shadow * shadow * shadow);
            for (i32 c = 0; c < 3; ++c) row[x * 4 + c] = uchar(row[x * 4 + c] * (255 - dark) / 255);
        }
    }
}

void paint_layer(Surface& to, const Layer& layer, const RECT& area)
{
    const size_t bytes = size_t(area.right - area.left) * 4;
    if (layer.kind == Layer::pixels) {
        Pixels from(*layer.store);
        // The store may be smaller than the window's area, so copying ends where its pixels end.
        const i32 width = std::min(area.right, layer.area.left + from->width);
        const i32 depth = std::min(area.bottom, layer.area.top + from->depth);
        // Without this the difference below would be negative and turn into a huge size.
        if (width <= area.left) return;
        for (i32 y = area.top; y < depth; ++y)
            std::memcpy(to.row(y) + area.left * 4, from->row(y - layer.area.top) + (area.left - layer.area.left) * 4,
                        std::min(bytes, size_t(width - area.left) * 4));
    } else if (layer.kind == Layer::shade)
        paint_shade(to, layer.area, area);
    else
        for (i32 y = area.top; y < area.bottom; ++y) {
            u32* row = reinterpret_cast<u32*>(to.row(y));
            for (i32 x = area.left; x < area.right; ++x) {
                // Swaps red and blue, as COLORREF and the pixels order them differently: 0xC4BDB4
                // becomes 0xB4BDC4.
                const u32 rgb = layer.colour >> 16 | (layer.colour & 0xFF00) | (layer.colour & 0xFF) << 16;
                if (layer.kind == Layer::fill)
                    row[x] = 0xFF000000 | rgb;
                else  // the caret: dark on light, light on dark
                    row[x] = (row[x] >> 8 & 0xFF) > 110 ? 0xFF202020 : 0xFFF4F4F4;
            }
        }
}

}  // namespace

void compose(Surface& to, const RECT& area)
{
    std::vector<Layer> layers;
    {
        // The layers are gathered under the tree and painted after its release, so that no store
        // is touched while it is held.
        Tree held(tree);
        if (desk.root) collect(*desk.root, to.bounds(), 0, 0, layers);
    }
    // Searches from the front for a store that fills the area and starts painting there; if there
    // is none, it starts with the rearmost layer.
    size_t first = layers.size();
    while (first > 0) {  // nothing below a store that covers the whole area is seen
        const Layer& layer = layers[--first];
        const RECT part = common(layer.clip, area);
        if (layer.kind == Layer::pixels && !std::memcmp(&part, &area, sizeof part)) break;
    }
    for (; first < layers.size(); ++first) {
        const Layer& layer = layers[first];
        RECT part = common(layer.clip, area);
        // The clip may be the whole parent, but beyond the shadow's width there is nothing to
        // darken.
        if (layer.kind == Layer::shade)
            part = common(part, {layer.area.left - shadow, layer.area.top - shadow, layer.area.right + shadow,
                                 layer.area.bottom + shadow});
        if (!is_empty(part)) paint_layer(to, layer, part);
    }
}

void changed(const RECT& area)
{
    if (is_empty(area)) return;
    damage.lock.lock();
    damage.add(area);
    damage.lock.unlock();
    // Set after the rectangle is in the list, so whoever sees the flag finds it. Of several
    // changes before a showing, only the first wakes the display thread.
    if (!waiting.exchange(true)) wake();
}

void changed(const Window& w)
{
    if (!visible(w)) return;
    const RECT client = on_frame(w), own = w.client();
    // The outer rectangle is moved by the distance between the client area's place in the frame
    // and in the parent, then widened by the shadow.
    changed({client.left + w.outer.left - own.left - shadow, client.top + w.outer.top - own.top - shadow,
             client.right + w.outer.right - own.right + shadow, client.bottom + w.outer.bottom - own.bottom + shadow});
}

bool show_due(u32& wait)
{
    if (!waiting) return false;
    const u32 since = timeGetTime() - shown_at;
    if (since >= frame_time) return true;
    // After 5 ms the pump may sleep 11 more at most.
    wait = std::min(wait, frame_time - since);
    return false;
}

void frame_resized(std::shared_ptr<Surface> made)
{
    picture = std::move(made);
    changed(picture->bounds());
}

std::shared_ptr<Surface> screen() { return picture; }

void renew_captions()
{
    std::vector<WindowRef> captions;
    {
        Tree held(tree);
        const auto walk = [&captions](const auto& self, const WindowRef& w) -> void {
            // A hidden window stays marked, and its caption is painted once it is shown.
            if (w->shown && w->caption_old && w->has(WS_CAPTION)) captions.push_back(w);
            for (const WindowRef& child : w->children) self(self, child);
        };
        if (desk.root) walk(walk, desk.root);
    }
    // paint_caption takes the tree itself, so it can't be called during the walk.
    for (const WindowRef& w : captions) paint_caption(w);
}

// The changed rectangles, put together anew; the caller hands them to the desktop.
std::vector<RECT> renewed()
{
    // Cleared before the list is taken: a change in between asks for one more showing at worst,
    // while the other order could lose it.
    waiting = false;
    shown_at = timeGetTime();
    std::vector<RECT> list;
    damage.lock.lock();
    list.assign(damage.area, damage.area + damage.count);
    damage.count = 0;
    damage.lock.unlock();

    // Comes before compose, which copies the captions as they are.
    renew_captions();
    if (!picture) return {};
    std::erase_if(list, [](RECT& area) { return is_empty(area = common(area, picture->bounds())); });
    for (const RECT& area : list) compose(*picture, area);
    return list;
}

void blink(u32& wait)
{
    const u32 since = timeGetTime() - blinked_at;
    if (since < blink_time) {
        wait = std::min(wait, blink_time - since);
        return;
    }
    blinked_at = timeGetTime();
    RECT place{};
    {
        Tree held(tree);
        const WindowRef w = std::static_pointer_cast<Window>(look(desk.active, Kind::window));
        if (!w || !w->caret.shown || !visible(*w)) {
            // Stays lit while there is no caret to blink, so the next one is seen at once.
            caret_lit = true;
            return;
        }
        caret_lit = !caret_lit;
        const RECT client = on_frame(*w);
        const Caret& c = w->caret;
        // Cut to the client area, so a caret outside it leaves an empty rectangle, which changed
        // ignores.
        place = common(client,
                       {client.left + c.x, client.top + c.y, client.left + c.x + c.width, client.top + c.y + c.depth});
    }
    changed(place);
}

void caret_steady()
{
    caret_lit = true;
    // Starts the period anew, so the caret stays lit for a full 530 ms after each key.
    blinked_at = timeGetTime();
}

}  // namespace pf
