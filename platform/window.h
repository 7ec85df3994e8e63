// The system's windows: rectangles in the one frame that the desktop knows, each with its own store of pixels.
// They are drawn over one another here, so that places and pictures are the same on every desktop and headless.
//
// The tree and everything in Window but its store is guarded by "tree": for a few instructions, never while a store
// is locked, a procedure runs or SDL is called.
#pragma once
#include "handles.h"
#include "surface.h"
#include <mutex>

namespace pf
{

constexpr i32 caption_depth = 30, border = 1, grip = 5, shadow = 10;

enum : u32 { CURSOR_NWSE = 32642, CURSOR_NESW, CURSOR_WE, CURSOR_NS };

struct Caret {
    bool made = false, shown = false;
    i32 x = 0, y = 0, width = 2, depth = 16;
};

struct Window : Object {
    static constexpr Kind kind = Kind::window;

    HWND handle = 0;
    std::weak_ptr<Window> parent;                   // none for the frame's own
    std::vector<std::shared_ptr<Window>> children;  // the front one last
    RECT outer{}, normal{}, room{};  // in the parent's client area; before maximising; for maximised children
    SIZE wanted{};                   // while the frame is too small for it
    u32 style = 0;
    std::string title, menu;
    pf_window_proc procedure = nullptr;
    i64 user_data = 0;
    std::shared_ptr<Surface> store;    // client area
    std::shared_ptr<Surface> caption;  // null = none
    bool shown = true, maximised = false, caption_old = true, tool = false;
    HWND dialog = 0;  // the question that must be answered first
    HCURSOR cursor = 0;
    Caret caret;

    RECT client() const;  // in the parent's client area
    bool has(u32 bit) const { return (style & bit) == bit; }
    void closed() override;
};
using WindowRef = std::shared_ptr<Window>;

extern SpinLock tree;
using Tree = std::lock_guard<SpinLock>;

struct Desk {
    WindowRef root;  // the first window without a parent: it fills the frame
    HWND active = 0;
    HWND pressed = 0;  // gets all mouse events while a button is down
    HWND clicked = 0;  // got the last press that was no second one
    u32 buttons = 0;   // those that went down in it
    i32 width = 1280, depth = 800, scale = 1;
    bool is_full = false, is_told = false;  // how large it opens: all of the display; as the settings say
    POINT pointer{-1, -1};
    POINT pressed_at{};  // by the last press, unless the pointer has left it since
    u32 pressed_when = 0;
    bool title_old = false;  // the desktop shows another title or cursor than it should
    HCURSOR cursor = 0;
};
extern Desk desk;

WindowRef window(HWND handle);  // with the error set when it is gone

// ---- window.cpp, tree held
RECT on_frame(const Window& w);  // client area in frame pixels
bool visible(const Window& w);
Window* at(Window& from, i32 x, i32 y);  // front window there, captions and borders included; null = none

// ---- window.cpp, tree free
void make_root(i32 width, i32 depth);  // the frame has that size now
void set_outer(const WindowRef& w, RECT outer);
void activate(HWND handle);  // brings it forward, and its dialog before it
void activate_next(const WindowRef& parent);
u32 cursor_under_pointer();  // IDC_ or CURSOR_

// ---- window_show.cpp: what changed is shown at once, or 16 ms after the last showing
void changed(const RECT& area);  // in frame pixels
void changed(const Window& w);   // whole, with frame and shadow; tree held
bool show_due(u32& wait);        // false: lowers wait to the time left
std::vector<RECT> renewed();     // puts what changed together anew; the caller hands it to the desktop
void frame_resized(std::shared_ptr<Surface> screen);
std::shared_ptr<Surface> screen();  // what a person sees; display thread only
void renew_captions();              // those that are out of date; display thread
void compose(Surface& to, const RECT& area);
void blink(u32& wait);
void caret_steady();  // lit while somebody types

// ---- window_frame.cpp: captions, borders and what the pointer does to them
enum class Part : u8 { client, caption, menu, minimise, maximise, close, border };
Part part_at(const Window& w, i32 x, i32 y);  // in the parent's client area; tree held
void paint_caption(const WindowRef& w);
void frame_press(const WindowRef& w, Part part, i32 x, i32 y, bool twice);  // x, y in frame pixels, as below
bool frame_drag(i32 x, i32 y);                                              // false = nothing is being dragged
void frame_release(i32 x, i32 y);
void frame_hover(const WindowRef& w, Part part);
u32 border_cursor(const RECT& outer, i32 x, i32 y);
void show_menu(const WindowRef& w);
void close_menu();
bool menu_press(const WindowRef& w);  // true = a menu was open and took it
bool menu_key(u32 code);
void maximise(const WindowRef& w, bool on);

// ---- window_loop.cpp
void post(HWND window, u32 message, u64 what, i64 value);
void wake();
void later(std::function<void()> work);                  // on the display thread, behind the message at work
void on_display(std::function<void()> work, bool wait);  // there at once on the display thread itself
void mouse_event(u32 code, i32 x, i32 y);                // as the desktop tells it, in frame pixels
void key_event(u32 code, u32 bits);                      // to the active window
void key_to_active(u32 code, u32 bits);                  // on the display thread: at once
void modifiers_event(u32 bits);
std::atomic<u32>& last_stir();  // when something was painted, sent or delivered last

// ---- desktop.cpp: the one window that the desktop knows, through SDL
i32 desktop_start();  // 0 = there is no display
void desktop_keep_size();
void desktop_wait(u32 ms);  // until an event comes, time is up or desktop_wake; delivers all events
void desktop_wake();
void desktop_show(const std::vector<RECT>& areas);
void desktop_refresh();  // title and cursor
void desktop_beep();
std::string desktop_clipboard();  // UTF-8
void desktop_clipboard(const std::string& text);
bool desktop_has_clipboard();

// ---- desktop_keys.cpp
u32 key_code(i32 key, u32 held_keys, u32 bits);  // of SDL's key, with its KMOD_ bits; 0 = it types characters

// ---- clipboard.cpp
void clipboard_changed(bool has_text);

// ---- keys.cpp
void note_key(u32 code);  // for GetAsyncKeyState
u32 end_of_code(u32& code, u32 ms);  // KEY_ENDS_CODE with a length, or 0, for a key that came then
void note_mouse(u32 code);
void note_held(i32 key, bool down);  // VK_

// ---- fonts of frames and dialogs
HFONT frame_font(bool bold);

constexpr i64 pack(i32 low, i32 high) { return i64(u32(u16(low)) | u32(u16(high)) << 16); }
constexpr i32 low_of(i64 value) { return i16(u64(value)); }
constexpr i32 high_of(i64 value) { return i16(u64(value) >> 16); }

}  // namespace pf
