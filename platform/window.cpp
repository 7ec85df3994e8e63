// Windows inside the frame: where they stand, what lies on top, what is painted anew.
#include "window.h"
#include "unseen_window.h"
#include "codepage.h"
#include "thread.h"

namespace pf
{

SpinLock tree;
Desk desk;

namespace
{

void draw_on(const WindowRef& w, i32 width, i32 depth)
{
    w->store = std::make_shared<Surface>(1, 1);
    w->store->resize(std::max(width, 1), std::max(depth, 1), 0xFFFFFF);
    w->store->watch(
        [](void* owner, const RECT& area) {
            RECT place;
            {
                Tree held(tree);
                const Window& painted = *static_cast<Window*>(owner);
                if (!visible(painted)) return;
                place = on_frame(painted);
            }
            changed(common(moved(area, place.left, place.top), place));
        },
        w.get());
}

RECT whole_client(const Window& w)
{
    const RECT c = w.client();
    return {0, 0, c.right - c.left, c.bottom - c.top};
}

// What a larger window shows until its program paints it: more of the ground that lies in its corner.
COLORREF ground(Surface& store)
{
    const Pixels at(store);
    const uchar* corner = at->row(at->depth - 1) + (at->width - 1) * at->bytes;
    return COLORREF(corner[2] | corner[1] << 8 | corner[0] << 16);
}

using Placed = std::vector<std::pair<WindowRef, RECT>>;

// A window that stood whole in the room stays whole: it moves back into it when the frame becomes smaller, shrinks as
// far as it must, and grows again with the frame. Others keep a piece of their caption in reach. Returns the new sizes.
Placed keep_in_reach(Window& parent, const RECT& before)
{
    Placed sized;
    const RECT room = is_empty(parent.room) ? whole_client(parent) : parent.room;
    for (const WindowRef& child : parent.children) {
        if (!child->has(WS_CAPTION)) continue;
        const RECT was = child->maximised ? child->normal : child->outer;  // where it will return to
        RECT place = was;
        if (place.left >= before.left && place.top >= before.top && place.right <= before.right &&
            place.bottom <= before.bottom) {
            const SIZE wanted = child->wanted.cx ? child->wanted : SIZE{was.right - was.left, was.bottom - was.top};
            const SIZE fits{std::min(wanted.cx, room.right - room.left), std::min(wanted.cy, room.bottom - room.top)};
            child->wanted = fits.cx < wanted.cx || fits.cy < wanted.cy ? wanted : SIZE{};
            place.right = place.left + fits.cx;
            place.bottom = place.top + fits.cy;
            place = moved(place, std::max(std::min(0, room.right - place.right), std::min(0, room.left - place.left)),
                          std::max(std::min(0, room.bottom - place.bottom), std::min(0, room.top - place.top)));
        }
        const i32 dx = std::min(0, room.right - 80 - place.left);
        const i32 dy = std::min(0, room.bottom - caption_depth - place.top);
        place = moved(place, dx, std::max(dy, room.top - place.top));
        const bool same_size =
            place.right - place.left == was.right - was.left && place.bottom - place.top == was.bottom - was.top;
        if (child->maximised)
            child->normal = place;
        else if (same_size)
            child->outer = place;
        else
            sized.emplace_back(child, place);
    }
    return sized;
}

void resize(const WindowRef& w, RECT outer, bool by_frame);

void room_changed(const WindowRef& w, const RECT& before)
{
    Placed sized;
    std::vector<WindowRef> full;
    {
        Tree held(tree);
        sized = keep_in_reach(*w, before);
        for (const WindowRef& child : w->children)
            if (child->maximised) full.push_back(child);
    }
    for (const auto& [child, outer] : sized) resize(child, outer, true);
    for (const WindowRef& child : full) maximise(child, true);
}

// The window's procedure learns whether only the frame wanted it so.
void resize(const WindowRef& w, RECT outer, bool by_frame)
{
    const i32 least = w->has(WS_CAPTION) ? 160 : 1;
    outer.right = std::max(outer.right, outer.left + least);
    outer.bottom = std::max(outer.bottom, outer.top + (w->has(WS_CAPTION) ? caption_depth + 40 : 1));
    RECT was, is;
    {
        Tree held(tree);
        changed(*w);
        was = whole_client(*w);
        w->outer = outer;
        is = whole_client(*w);
        if (was.right != is.right) w->caption_old = true;
        changed(*w);
    }
    if (was.right != is.right || was.bottom != is.bottom) {
        w->store->resize(is.right, is.bottom, ground(*w->store));
        room_changed(w, was);
        post(w->handle, PFM_SIZE, by_frame, pack(is.right, is.bottom));
    }
    Tree held(tree);
    changed(*w);
}

}  // namespace

WindowRef window(HWND handle) { return get<Window>(handle); }

RECT Window::client() const
{
    if (!has(WS_CAPTION)) return outer;
    return {outer.left + border, outer.top + caption_depth, outer.right - border, outer.bottom - border};
}

void Window::closed() { store->watch(nullptr, nullptr); }

RECT on_frame(const Window& w)
{
    RECT area = w.client();
    for (WindowRef up = w.parent.lock(); up; up = up->parent.lock()) {
        const RECT around = up->client();
        area = moved(area, around.left, around.top);
    }
    return area;
}

bool visible(const Window& w)
{
    if (!w.shown) return false;
    const WindowRef up = w.parent.lock();
    return up ? visible(*up) : &w == desk.root.get();
}

Window* at(Window& from, i32 x, i32 y)
{
    for (size_t n = from.children.size(); n-- > 0;) {
        Window& child = *from.children[n];
        const i32 near = child.has(WS_SIZING_FRAME) && !child.maximised ? grip : 0;
        const RECT& o = child.outer;
        if (!child.shown || x < o.left - near || y < o.top - near || x >= o.right + near || y >= o.bottom + near)
            continue;
        const RECT c = child.client();
        if (x < c.left || y < c.top || x >= c.right || y >= c.bottom) return &child;
        Window* inner = at(child, x - c.left, y - c.top);
        return inner ? inner : &child;
    }
    return nullptr;
}

void set_outer(const WindowRef& w, RECT outer) { resize(w, outer, false); }

void make_root(i32 width, i32 depth)
{
    WindowRef root;
    {
        Tree held(tree);
        desk.width = width;
        desk.depth = depth;
        root = desk.root;
    }
    if (root) set_outer(root, {0, 0, width, depth});
}

void activate(HWND handle)
{
    HWND before = 0, now = 0;
    {
        Tree held(tree);
        WindowRef w = std::static_pointer_cast<Window>(look(handle, Kind::window));
        while (w && w->dialog) {
            WindowRef asked = std::static_pointer_cast<Window>(look(w->dialog, Kind::window));
            if (!asked) break;
            w = std::move(asked);
        }
        if (!w) return;
        for (WindowRef up = w; up; up = up->parent.lock()) {
            const WindowRef over = up->parent.lock();
            if (!over || up->style == 0) continue;
            auto& list = over->children;
            const auto place = std::find(list.begin(), list.end(), up);
            if (place != list.end() && place + 1 != list.end()) {
                std::rotate(place, place + 1, list.end());
                changed(*up);
            }
        }
        if (w->style) {
            before = std::exchange(desk.active, w->handle);
            now = w->handle;
        }
        if (before != now) {
            for (const HWND each : {before, now})
                if (auto one = std::static_pointer_cast<Window>(look(each, Kind::window))) {
                    one->caption_old = true;
                    changed(*one);
                }
        }
    }
    if (before == now) return;
    if (before) post(before, PFM_ACTIVE, 0, 0);
    if (now) post(now, PFM_ACTIVE, 1, 0);
}

void activate_next(const WindowRef& parent)
{
    HWND next = 0;
    {
        Tree held(tree);
        for (WindowRef up = parent; up && !next; up = up->parent.lock())
            for (const WindowRef& child : up->children)
                if (child->shown && child->style) next = child->handle;
    }
    activate(next);
}

u32 cursor_under_pointer()
{
    HCURSOR wanted = 0;
    {
        Tree held(tree);
        if (!desk.root) return IDC_ARROW;
        const POINT p = desk.pointer;
        WindowRef caught = std::static_pointer_cast<Window>(look(desk.pressed, Kind::window));
        const Window* found = caught ? caught.get() : at(*desk.root, p.x, p.y);
        if (found) {
            const RECT client = on_frame(*found), own = found->client();
            const i32 dx = client.left - own.left, dy = client.top - own.top;
            const Part part = caught ? Part::client : part_at(*found, p.x - dx, p.y - dy);
            if (part == Part::border && found->has(WS_SIZING_FRAME))
                return border_cursor(moved(found->outer, dx, dy), p.x, p.y);
            if (part == Part::client) wanted = found->cursor;
        }
    }
    for (const u32 name : {IDC_IBEAM, IDC_WAIT})
        if (wanted == LoadCursorA(0, name)) return name;
    return IDC_ARROW;
}

}  // namespace pf

using namespace pf;

HWND pf_window_create(const pf_window* wanted)
{
    auto made = std::make_shared<Window>();
    WindowRef parent;
    {
        Tree held(tree);
        parent = wanted->parent ? std::static_pointer_cast<Window>(look(wanted->parent, Kind::window)) : desk.root;
    }
    if (wanted->parent && !parent) return fail(ERROR_INVALID_HANDLE);
    made->style = wanted->style & ~WS_UNSEEN;
    made->shown = !(wanted->style & WS_UNSEEN);
    if (wanted->title) made->title = static_cast<const char*>(wanted->title);
    made->procedure = wanted->procedure;
    made->outer = parent ? wanted->outer : RECT{0, 0, desk.width, desk.depth};
    made->cursor = LoadCursorA(0, IDC_ARROW);
    made->parent = parent;
    const RECT client = whole_client(*made);
    draw_on(made, client.right, client.bottom);
    const HWND handle = add(made);
    if (!handle) return 0;
    {
        Tree held(tree);
        made->handle = handle;
        if (parent)
            parent->children.push_back(made);
        else {
            desk.root = made;
            desk.title_old = true;
        }
        changed(*made);
    }
    if (parent && made->style && !(wanted->style & WS_UNSEEN)) activate(handle);
    wake();
    return handle;
}

void pf_window_destroy(HWND handle)
{
    const WindowRef gone = window(handle);
    if (!gone) return;
    std::vector<WindowRef> inside;
    const WindowRef parent = gone->parent.lock();
    bool was_active;
    {
        Tree held(tree);
        changed(*gone);
        inside = gone->children;
        if (parent) std::erase(parent->children, gone);
        if (desk.root == gone) desk.root = nullptr;
        was_active = desk.active == handle;
        if (was_active) desk.active = 0;
        if (desk.pressed == handle) desk.pressed = 0;
    }
    for (const WindowRef& each : inside) pf_window_destroy(each->handle);
    take_out(handle, Kind::window);
    if (was_active && parent) activate_next(parent);
}

void pf_window_place(HWND handle, const RECT* outer)
{
    if (const WindowRef w = window(handle)) set_outer(w, *outer);
}

void pf_window_raise(HWND handle)
{
    if (const WindowRef w = window(handle)) activate(handle);
}

void pf_window_title(HWND handle, TEXT title)
{
    const WindowRef w = window(handle);
    if (!w) return;
    Tree held(tree);
    w->title = title ? static_cast<const char*>(title) : "";
    w->caption_old = true;
    if (w == desk.root) desk.title_old = true;
    changed(*w);
}

HDC pf_window_dc(HWND handle)
{
    const WindowRef w = window(handle);
    return w ? dc_on(w->store) : 0;
}

void pf_window_cursor(HWND handle, HCURSOR cursor)
{
    const WindowRef w = window(handle);
    if (!w || w->cursor == cursor) return;
    {
        Tree held(tree);
        w->cursor = cursor;
        desk.title_old = true;
    }
    wake();
}

void pf_window_menu(HWND handle, TEXT items)
{
    const WindowRef w = window(handle);
    if (!w) return;
    Tree held(tree);
    w->menu = items ? static_cast<const char*>(items) : "";
    w->caption_old = true;
}

void pf_window_room(HWND handle, const RECT* room)
{
    const WindowRef w = window(handle);
    if (!w) return;
    RECT before;
    {
        Tree held(tree);
        before = is_empty(w->room) ? whole_client(*w) : w->room;
        w->room = *room;
    }
    room_changed(w, before);
}

void pf_window_touch(HWND handle, const RECT* area)
{
    const WindowRef w = window(handle);
    if (!w) return;
    RECT place;
    {
        Tree held(tree);
        if (!visible(*w)) return;
        place = on_frame(*w);
    }
    changed(area ? common(moved(*area, place.left, place.top), place) : place);
}

i32 GetClientRect(HWND handle, RECT* area)
{
    const WindowRef w = window(handle);
    *area = {};
    if (!w) return 0;
    Tree held(tree);
    *area = whole_client(*w);
    return 1;
}

i64 SetWindowLongA(HWND handle, i32 index, i64 value)
{
    const WindowRef w = window(handle);
    if (!w || index != GWL_USERDATA) return 0;
    Tree held(tree);
    return std::exchange(w->user_data, value);
}

i64 GetWindowLongA(HWND handle, i32 index)
{
    const WindowRef w = window(handle);
    if (!w || index != GWL_USERDATA) return 0;
    Tree held(tree);
    return w->user_data;
}

i32 GetWindowTextA(HWND handle, BUF title, i32 size)
{
    const WindowRef w = window(handle);
    if (size < 1) return 0;
    char* text = static_cast<char*>(title);
    *text = 0;
    if (!w) return 0;
    Tree held(tree);
    const size_t length = w->title.copy(text, size_t(size - 1));
    text[length] = 0;
    return i32(length);
}

i32 ShowWindow(HWND handle, i32 show)
{
    const WindowRef w = window(handle);
    if (!w) return 0;
    const WindowRef parent = w->parent.lock();
    bool was, active;
    {
        Tree held(tree);
        changed(*w);
        was = std::exchange(w->shown, show != 0);
        changed(*w);
        active = desk.active == handle;
        if (active && !show) desk.active = 0;
    }
    if (show)
        activate(handle);
    else if (active && parent)
        activate_next(parent);
    return was;
}

namespace
{
struct Cursor : Object {
    static constexpr Kind kind = Kind::cursor;
};
}  // namespace

HCURSOR LoadCursorA(HANDLE, u32 name)
{
    static const HCURSOR known[3] = {add(std::make_shared<Cursor>()), add(std::make_shared<Cursor>()),
                                     add(std::make_shared<Cursor>())};
    return name >= IDC_ARROW && name <= IDC_WAIT ? known[name - IDC_ARROW] : HCURSOR(fail(ERROR_BAD_ARGUMENT));
}

// ---- the caret: laid over the picture when it is shown, so that copies of the window never contain it

namespace
{
thread_local HWND caret_window = 0;

void change_caret_of(HWND handle, void (*change)(Caret&, i32, i32), i32 a, i32 b)
{
    const WindowRef w = window(handle);
    if (!w) return;
    RECT place{}, old{}, now{};
    {
        Tree held(tree);
        const auto area = [&] {
            const Caret& c = w->caret;
            return c.shown ? RECT{c.x, c.y, c.x + c.width, c.y + c.depth} : RECT{};
        };
        old = area();
        change(w->caret, a, b);
        now = area();
        place = on_frame(*w);
        if (!visible(*w)) return;
    }
    if (!std::memcmp(&old, &now, sizeof old)) return;
    for (const RECT& each : {old, now})
        if (!is_empty(each)) changed(common(moved(each, place.left, place.top), place));
}
}  // namespace

i32 CreateCaret(HWND handle, HBITMAP, i32 width, i32 depth)
{
    if (!window(handle)) return 0;
    caret_window = handle;
    change_caret_of(
        handle,
        [](Caret& c, i32 w, i32 d) {
            c.made = true;
            c.width = w;
            c.depth = d;
        },
        width, depth);
    return 1;
}

i32 SetCaretPos(i32 x, i32 y)
{
    change_caret_of(
        caret_window,
        [](Caret& c, i32 to_x, i32 to_y) {
            c.x = to_x;
            c.y = to_y;
        },
        x, y);
    return caret_window != 0;
}

void pf_caret_show(HWND handle, i32 on)
{
    change_caret_of(
        handle, [](Caret& c, i32 show, i32) { c.shown = show && c.made; }, on, 0);
}
