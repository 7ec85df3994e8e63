// Captions, borders and menus of windows: what they look like and what the pointer does to them.
#include "window.h"

namespace pf
{
namespace
{

// Drawing and hit testing share these two, so a button or menu row is found exactly where it was
// painted.
constexpr i32 button_width = 42, menu_row = 26;

// COLORREF keeps red in the lowest byte: the close colour 0x4D48E5 is red E5, green 48, blue 4D.
constexpr struct {
    COLORREF back, text, hover, close, line;
} colours = {0xFFFFFF, 0x33291F, 0xEBE7E4, 0x4D48E5, 0xE4DEDA};
constexpr COLORREF quiet_back = 0xF7F5F3, quiet_text = 0x94877B;

// All of this belongs to the display thread.
WindowRef hovered;
// Goes with hovered, which is null while the pointer is over a client area; frame_hover changes
// both together.
Part hovered_part = Part::client;

// A null window means that nothing is being dragged. The pointer's start and the window's outer
// rectangle stay as they were at the press, and each move is worked out from them, so errors don't
// add up and a clamped window follows again once the pointer returns.
struct Drag {
    WindowRef window;
    Part part;
    bool left, right, top, bottom;
    POINT from;
    RECT outer;
} drag;

struct Menu {
    WindowRef window, owner;
    std::vector<std::string> items;
    i32 lit = -1;
} menu;

// Splits at the byte FF. Two separators in a row give an empty piece, but one at the very end
// gives none, and an empty text gives an empty list.
std::vector<std::string> pieces(const std::string& text)
{
    std::vector<std::string> list;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\xFF', start), text.size());
        list.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return list;
}

// A surface that is painted with the same calls as a screen.
class Painter
{
public:
    // The transparent mode lets text keep the colour that was filled in beneath it. The device
    // context lives just as long as the Painter.
    explicit Painter(const std::shared_ptr<Surface>& store) : dc_(dc_on(store)) { SetBkMode(dc_, TRANSPARENT); }
    ~Painter() { DeleteDC(dc_); }
    void fill(const RECT& area, COLORREF colour)
    {
        const HBRUSH brush = CreateSolidBrush(colour);
        FillRect(dc_, &area, brush);
        DeleteObject(brush);
    }
    void line(i32 x1, i32 y1, i32 x2, i32 y2, COLORREF colour) { pf_line_alpha(dc_, 1, x1, y1, x2, y2, 255, colour); }
    void text(i32 x, i32 y, const std::string& text, COLORREF colour, bool bold)
    {
        // The fonts are shared by all painters and stay in use, so the old one is put back instead
        // of deleting anything.
        const HANDLE old = SelectObject(dc_, frame_font(bold));
        SetTextColor(dc_, colour);
        TextOutA(dc_, x, y, text.data(), i32(text.size()));
        SelectObject(dc_, old);
    }
    i32 width(const std::string& text, bool bold)
    {
        const HANDLE old = SelectObject(dc_, frame_font(bold));
        SIZE size{};
        GetTextExtentPoint32A(dc_, text.data(), i32(text.size()), &size);
        SelectObject(dc_, old);
        return size.cx;
    }

private:
    HDC dc_;
};

// Places of the buttons in the caption, from the right edge
i32 place_of(const Window& w, Part part, i32 width)
{
    // Buttons that the style lacks take no room. At width 300 with all three, close starts at 258,
    // maximise at 216 and minimise at 174; without a maximise box, minimise moves to 216. A
    // negative result, also from a caption that is too narrow, counts as "not there" for the
    // callers.
    i32 x = width;
    for (const auto& [each, bit] :
         {std::pair{Part::close, WS_CLOSE_BOX}, {Part::maximise, WS_MAXIMISE_BOX}, {Part::minimise, WS_MINIMISE_BOX}}) {
        if (!w.has(bit)) continue;
        x -= button_width;
        if (each == part) return x;
    }
    return -1;
}

void draw_sign(Painter& on, Part part, bool full, i32 x, COLORREF colour)
{
    const i32 cx = x + button_width / 2, cy = (caption_depth - border) / 2;
    switch (part) {
        case Part::close:
            on.line(cx - 5, cy - 5, cx + 5, cy + 5, colour);
            on.line(cx + 5, cy - 5, cx - 5, cy + 5, colour);
            break;
        case Part::minimise:
            on.fill({cx - 5, cy, cx + 5, cy + 1}, colour);
            break;
        case Part::maximise: {
            // For a maximised window the front box shrinks by 2 pixels towards the lower left, and
            // two more lines show the top and right edge of a second box behind it.
            const i32 in = full ? 2 : 0;
            const auto box = [&](i32 l, i32 t, i32 r, i32 b) {
                on.fill({l, t, r, t + 1}, colour);
                on.fill({l, b - 1, r, b}, colour);
                on.fill({l, t, l + 1, b}, colour);
                on.fill({r - 1, t, r, b}, colour);
            };
            box(cx - 5, cy - 5 + in, cx + 5 - in, cy + 5);
            if (full) {
                on.fill({cx - 3, cy - 5, cx + 5, cy - 4}, colour);
                on.fill({cx + 4, cy - 5, cx + 5, cy + 3}, colour);
            }
            break;
        }
        default:
            for (i32 y = cy - 4; y <= cy + 4; y += 4) on.fill({cx - 6, y, cx + 6, y + 1}, colour);
    }
}

// Edges that a drag from there moves: 1 left, 2 right, 4 top, 8 bottom
u32 edges_at(const RECT& outer, i32 x, i32 y)
{
    // Corners reach 14 pixels along each edge, far more than the border is wide, so they are easy
    // to hit. In a window from 0 to 200 and 0 to 100, the point 195, 95 gives 2 + 8 = 10: right
    // and bottom move together.
    constexpr i32 corner = 14;
    return (x < outer.left + corner ? 1u : 0u) | (x >= outer.right - corner ? 2u : 0u) |
           (y < outer.top + corner ? 4u : 0u) | (y >= outer.bottom - corner ? 8u : 0u);
}

// Only marks the caption as out of date; it is painted by renew_captions at the next showing.
void renew_caption(const WindowRef& w)
{
    Tree held(tree);
    w->caption_old = true;
    changed(*w);
}

void drag_to(i32 x, i32 y)
{
    const i32 dx = x - drag.from.x, dy = y - drag.from.y;
    RECT outer = drag.outer;
    if (drag.part == Part::caption) {
        RECT around{};
        {
            Tree held(tree);
            if (const WindowRef up = drag.window->parent.lock()) {
                const RECT c = up->client();
                around = is_empty(up->room) ? RECT{0, 0, c.right - c.left, c.bottom - c.top} : up->room;
            }
        }
        outer = moved(outer, dx, dy);
        // At least 60 pixels of the width stay within reach, and the caption stays wholly inside
        // from top to bottom. With the right limit at 800, a left edge dragged to 770 is pushed
        // back by 800 - 60 - 770 = -30, to 740.
        const i32 back_x = std::max(0, around.left + 60 - outer.right) + std::min(0, around.right - 60 - outer.left);
        const i32 back_y = std::max(0, around.top - outer.top) + std::min(0, around.bottom - caption_depth - outer.top);
        outer = moved(outer, back_x, back_y);
    } else {
        // The moving edge is held back, not the opposite one, so the window stops at a width of
        // 160 instead of being pushed along. The top edge stops likewise at a depth of 70.
        if (drag.left) outer.left = std::min(outer.left + dx, outer.right - 160);
        if (drag.right) outer.right += dx;
        if (drag.top) outer.top = std::min(outer.top + dy, outer.bottom - caption_depth - 40);
        if (drag.bottom) outer.bottom += dy;
        Tree held(tree);
        // A size chosen by hand replaces the one that was remembered for a larger frame.
        drag.window->wanted = {};
    }
    // set_outer must be called with the tree free, hence the inner scopes above.
    set_outer(drag.window, outer);
}

// Closing is only posted, so the window's own procedure decides what happens to it. Parts without
// a button do nothing here.
void press_button(const WindowRef& w, Part part)
{
    if (part == Part::close) post(w->handle, PFM_CLOSE, 0, 0);
    if (part == Part::maximise) maximise(w, !w->maximised);
    if (part == Part::minimise) ShowWindow(w->handle, 0);
    if (part == Part::menu) show_menu(w);
}

void paint_menu()
{
    Painter on(menu.window->store);
    // The whole area gets the line colour, and the fill one pixel further in leaves it as a frame.
    const RECT area{0, 0, menu.window->store->width, menu.window->store->depth};
    on.fill(area, colours.line);
    on.fill({1, 1, area.right - 1, area.bottom - 1}, colours.back);
    for (size_t n = 0; n < menu.items.size(); ++n) {
        // Rows start 5 pixels down, the third one at 5 + 2 * 26 = 57; frame_hover takes off the
        // same 5 to find the row again.
        const i32 y = 5 + i32(n) * menu_row;
        if (i32(n) == menu.lit) on.fill({5, y, area.right - 5, y + menu_row}, 0xF8EEE3);
        on.text(16, y + 5, menu.items[n], colours.text, false);
    }
}

}  // namespace

// Each of the two fonts is made when first asked for and then kept, so callers must not delete it.
HFONT frame_font(bool bold)
{
    static HFONT fonts[2];
    if (!fonts[bold]) {
        LOGFONTA wanted{};
        // A negative height asks for the size of the characters themselves, without the space
        // above them.
        wanted.lfHeight = -13;
        wanted.lfWeight = bold ? 700 : 400;
        std::strcpy(wanted.lfFaceName, "ARIAL");
        fonts[bold] = CreateFontIndirectA(&wanted);
    }
    return fonts[bold];
}

// The order of the tests decides where areas overlap. The client area comes first; then, if the
// window can be sized, its outermost strip, which therefore wins over the top 3 pixels of the
// buttons. A maximised window has no such strip, so its buttons reach up to the edge.
Part part_at(const Window& w, i32 x, i32 y)
{
    if (!w.has(WS_CAPTION)) return Part::client;
    const RECT c = w.client(), &o = w.outer;
    if (x >= c.left && y >= c.top && x < c.right && y < c.bottom) return Part::client;
    if (w.has(WS_SIZING_FRAME) && !w.maximised) {
        if (x < o.left + 2 || x >= o.right - 2 || y >= c.bottom || y < o.top + 3) return Part::border;
    }
    // What is left beside or below the client area is border even without a sizing frame;
    // frame_press then ignores it.
    if (y >= c.top) return Part::border;
    for (const Part part : {Part::close, Part::maximise, Part::minimise}) {
        const i32 place = place_of(w, part, c.right - c.left);
        if (place >= 0 && x >= c.left + place && x < c.left + place + button_width) return part;
    }
    return !w.menu.empty() && x < c.left + button_width ? Part::menu : Part::caption;
}

void paint_caption(const WindowRef& w)
{
    // What the tree guards is copied first, and the painting is done after it is released.
    std::string title;
    i32 width;
    bool active, with_menu, full;
    {
        Tree held(tree);
        // Cleared before anything is read: a change that comes during the painting marks the
        // caption again and isn't lost.
        w->caption_old = false;
        const RECT c = w->client();
        width = c.right - c.left;
        title = w->title;
        active = desk.active == w->handle;
        with_menu = !w->menu.empty();
        full = w->maximised;
        // Made while the tree is held, as collect reads this pointer under the same lock.
        if (!w->caption) w->caption = std::make_shared<Surface>(width, caption_depth - border);
    }
    if (w->caption->width != width) w->caption->resize(width, caption_depth - border, 0xFFFFFF);
    Painter on(w->caption);
    const COLORREF ink = active ? colours.text : quiet_text;
    on.fill({0, 0, width, caption_depth}, active ? colours.back : quiet_back);
    on.fill({0, caption_depth - border - 1, width, caption_depth - border}, colours.line);
    i32 end = width;
    for (const Part part : {Part::close, Part::maximise, Part::minimise, Part::menu}) {
        // The menu's sign sits at the left edge, at 0, and not in the row that place_of counts
        // from the right.
        const i32 x = part == Part::menu ? (with_menu ? 0 : -1) : place_of(*w, part, width);
        if (x < 0) continue;
        const bool lit = hovered == w && hovered_part == part;
        if (lit)
            on.fill({x, 0, x + button_width, caption_depth - border - 1},
                    part == Part::close ? colours.close : colours.hover);
        draw_sign(on, part, full, x, lit && part == Part::close ? 0xFFFFFF : ink);
        // The menu button at 0 is left out, or the title would have no room at all. What remains
        // is the leftmost of the right-hand buttons.
        if (x) end = std::min(end, x);
    }
    // The title loses bytes from its end until 8 pixels stay free before the buttons. At width 300
    // with three buttons and no menu it may take 174 - 12 - 8 = 154 pixels.
    const i32 start = with_menu ? button_width + 4 : 12;
    while (!title.empty() && on.width(title, true) > end - start - 8) title.pop_back();
    on.text(start, 6, title, ink, true);
}

void frame_press(const WindowRef& w, Part part, i32 x, i32 y, bool twice)
{
    // Without a maximise box a second click goes on below and begins a drag like a first one.
    if (part == Part::caption && twice && w->has(WS_MAXIMISE_BOX)) return maximise(w, !w->maximised);
    if (part != Part::caption && part != Part::border) return press_button(w, part);
    if (w->maximised || (part == Part::border && !w->has(WS_SIZING_FRAME))) return;
    RECT outer;
    {
        Tree held(tree);
        const RECT client = on_frame(*w), own = w->client();
        // The pointer comes in frame pixels, so the edges are looked up in a rectangle moved
        // there. The drag itself keeps w->outer in the parent's coordinates, which set_outer
        // expects; of the pointer it uses just the distance.
        outer = moved(w->outer, client.left - own.left, client.top - own.top);
        drag = {w, part, false, false, false, false, {x, y}, w->outer};
    }
    // Dragging the caption moves no single edge, so all four flags stay false.
    const u32 edges = part == Part::border ? edges_at(outer, x, y) : 0;
    drag.left = edges & 1;
    drag.right = edges & 2;
    drag.top = edges & 4;
    drag.bottom = edges & 8;
}

bool frame_drag(i32 x, i32 y)
{
    if (!drag.window) return false;
    drag_to(x, y);
    return true;
}

// Needs a drag under way, as drag_to uses its window; mouse_event asks frame_drag first.
void frame_release(i32 x, i32 y)
{
    drag_to(x, y);
    drag.window = nullptr;
}

void frame_hover(const WindowRef& w, Part part)
{
    if (menu.window && w == menu.window) {
        i32 y;
        {
            Tree held(tree);
            y = desk.pointer.y - on_frame(*w).top - 5;
        }
        // The sign is tested before dividing, as -5 / 26 is 0 and would light the first row. A y
        // of 60 gives row 2, and below the last row nothing is lit.
        const i32 row = y < 0 || y / menu_row >= i32(menu.items.size()) ? -1 : y / menu_row;
        if (std::exchange(menu.lit, row) != row) paint_menu();
        return;
    }
    if (hovered == w && hovered_part == part) return;
    // Over a client area no window is kept, so this reference doesn't hold one alive longer than
    // needed.
    const WindowRef before = std::exchange(hovered, part == Part::client ? nullptr : w);
    const Part part_before = std::exchange(hovered_part, part);
    // Caption and border look the same under the pointer, so leaving or entering them needs no
    // painting.
    if (before && part_before != Part::caption && part_before != Part::border) renew_caption(before);
    if (hovered && part != Part::caption && part != Part::border) renew_caption(hovered);
}

u32 border_cursor(const RECT& outer, i32 x, i32 y)
{
    const u32 edges = edges_at(outer, x, y);
    // Sums from edges_at: 5 is left and top, 10 right and bottom, 6 right and top, 9 left and
    // bottom.
    if (edges == 5 || edges == 10) return CURSOR_NWSE;
    if (edges == 6 || edges == 9) return CURSOR_NESW;
    return edges & 3 ? CURSOR_WE : CURSOR_NS;
}

void maximise(const WindowRef& w, bool on)
{
    RECT outer;
    {
        Tree held(tree);
        const WindowRef parent = w->parent.lock();
        // The root has no parent to fill.
        if (!parent) return;
        if (on) {
            // Kept from a second call while maximised, which would otherwise overwrite the place
            // to return to with the full one.
            if (!w->maximised) w->normal = w->outer;
            const RECT c = parent->client();
            outer = is_empty(parent->room) ? RECT{0, 0, c.right - c.left, c.bottom - c.top} : parent->room;
        } else
            outer = w->normal;
        w->maximised = on;
        w->caption_old = true;
    }
    set_outer(w, outer);
}

// ---- the window menu

void show_menu(const WindowRef& w)
{
    // There is one menu at a time, so an open one goes before its state is filled anew.
    close_menu();
    menu.items = pieces(w->menu);
    if (menu.items.empty()) return;
    menu.owner = w;
    menu.lit = -1;
    i32 width = 0;
    {
        // One pixel is enough, as this surface serves for measuring text and isn't drawn on.
        Painter measure(std::make_shared<Surface>(1, 1));
        for (const std::string& item : menu.items) width = std::max(width, measure.width(item, false));
    }
    RECT client;
    {
        Tree held(tree);
        client = on_frame(*w);
    }
    // The menu opens at the top left of the owner's client area, right under the caption. It has 5
    // pixels above and below its rows: three items make a depth of 10 + 3 * 26 = 88.
    const pf_window wanted{
        0,
        {client.left, client.top, client.left + width + 40, client.top + 10 + i32(menu.items.size()) * menu_row},
        0,
        nullptr,
        nullptr};
    const HWND handle = pf_window_create(&wanted);
    menu.window = window(handle);
    if (!menu.window) return;
    {
        Tree held(tree);
        menu.window->tool = true;
    }
    paint_menu();
}

void close_menu()
{
    if (!menu.window) return;
    const HWND handle = menu.window->handle;
    // The state is cleared before the window is destroyed, so whatever that sets off finds no open
    // menu. The handle is copied first for this reason.
    menu.window = menu.owner = nullptr;
    pf_window_destroy(handle);
}

bool menu_press(const WindowRef& w)
{
    if (!menu.window) return false;
    const WindowRef owner = menu.owner;
    // Owner and row are read before close_menu forgets the owner. A press outside the menu chooses
    // nothing but is still used up by closing it.
    const i32 chosen = w == menu.window ? menu.lit : -1;
    close_menu();
    // Items are counted from 1 in the message: the third row sends 3.
    if (chosen >= 0) post(owner->handle, PFM_MENU, u64(chosen) + 1, 0);
    return true;
}

bool menu_key(u32 code)
{
    if (!menu.window) return false;
    const i32 count = i32(menu.items.size());
    // Both directions wrap around. With nothing lit, 302 goes to the last row and 303 to the
    // first; count can't be 0, because show_menu opens no window for an empty list.
    if (code == 302) menu.lit = menu.lit <= 0 ? count - 1 : menu.lit - 1;
    if (code == 303) menu.lit = (menu.lit + 1) % count;
    // With no row lit this just closes the menu.
    if (code == 13) return menu_press(menu.window);
    if (code == 27)
        close_menu();
    else
        paint_menu();
    return true;
}

}  // namespace pf
