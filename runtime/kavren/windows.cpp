// The frame, the screens' windows in it, and the commands by which their threads ask for them. All of this works on the
// message-loop thread; commands travel through the frame, so that one for a window that is gone is still answered.
#include "kavren.h"
#include "accounting.h"
#include "host.h"
#include "../menu/menu.h"
#include "printing.h"
#include "rec/screen.h"
#include "unseen_window.h"

namespace host
{
namespace
{

struct Command {
    HWND window;
    PWS* pws;
    u32 code;
    u64 value;
};

constexpr u32 no_place = ~0u;
struct Screen {
    HWND window;
    PWS* pws;                  // null once the workspace was freed
    i32 width = 0, depth = 0;  // as it opened
    u32 place = no_place;      // counted from the top
    bool resized = false;      // by hand: the next ones open in that size
    bool is_behind() const { return pws && pws->G_12control & GC12_BEHIND; }
};
std::vector<Screen> screens;  // message-loop thread

Screen* screen_of(HWND window)
{
    const auto found =
        std::find_if(screens.begin(), screens.end(), [&](const Screen& s) { return s.window == window; });
    return found == screens.end() ? nullptr : &*found;
}

// On a small display screens lie over the menu, else nobody could read them: who minimises or leaves them sees it.
RECT room()
{
    constexpr i32 small = 1000;
    RECT area{};
    GetClientRect(gbl->mdiclient_handle, &area);
    area.left = area.right < small ? 0 : menu_width();
    return area;
}

struct Size {
    i32 across, down;
};
Size room_for_screen()  // without its frame, and a little off the edges
{
    constexpr i32 frame = 2, caption = 29, gap = 16;
    const RECT area = room();
    return {area.right - area.left - frame - 2 * gap, area.bottom - area.top - frame - caption - 2 * gap};
}

// Letters grow with the window up to what is easily read, and slowly from there on: the rest becomes lines.
struct Scale {
    u16 across, down, lines;
};
Scale scale_of(i32 width, i32 depth, i32 full_width, i32 full_depth, bool can_stretch)
{
    constexpr i32 easily_read = 110;
    const i32 across = std::max(1, width * 100 / full_width), down = std::max(1, depth * 100 / full_depth);
    const i32 fits = std::min(across, down);
    const i32 letters = fits <= easily_read ? fits : easily_read + (fits - easily_read) / 3;
    const i32 lines = can_stretch ? (depth * 100 / letters - full_depth) / rec::screen::stretch_step : 0;
    if (lines <= 0) return {u16(across), u16(down), 0};
    return {u16(across), u16(depth * 100 / (full_depth + lines * rec::screen::stretch_step)), u16(lines)};
}

i32 depth_of(const PWS* pws)  // as it is laid out
{
    return gbl->regular_depth + pws->more_lines * rec::screen::stretch_step;
}

constexpr const char* size_setting = "SCREEN SIZE";

void keep_size(const Screen& screen)
{
    if (!screen.resized || !screen.pws || screen.pws->ScreenType & SCREEN_POPUP) return;
    const std::string size = std::to_string(screen.pws->x_adj) + "," +
                             std::to_string(screen.pws->y_adj * depth_of(screen.pws) / gbl->regular_depth);
    put_station_setting(size_setting, size.c_str());
}

// Each new window a step below the lowest, so that the titles of all of them are seen: whoever opens invoices twice must
// not believe that the first ones are gone. Without room below, it takes a place that nobody has.
u32 free_place(u32 count)
{
    std::vector<u32> taken(count);
    u32 next = 0;
    for (const Screen& screen : screens) {
        if (screen.place == no_place || screen.is_behind()) continue;
        next = std::max(next, screen.place + 1);
        if (screen.place < count) ++taken[screen.place];
    }
    return next < count ? next : u32(std::ranges::min_element(taken) - taken.begin());
}

RECT next_outer(u32& place, i32 width, i32 depth)
{
    constexpr i32 step = 28, gap = 16;
    const RECT area = room();
    const i32 across = std::max(0, area.right - area.left - width), down = std::max(0, area.bottom - area.top - depth);
    const i32 first = std::clamp(down - step, 0, gap);
    place = free_place(u32((down - first) / step + 1));
    const i32 x = area.left + std::min(gap + i32(place) * step, across), y = area.top + first + i32(place) * step;
    return {x, y, x + width, y + depth};
}

void refresh_open_list()
{
    std::vector<HWND> windows;
    for (const Screen& screen : screens)
        if (!screen.is_behind()) windows.push_back(screen.window);
    menu_open_windows(windows);
}

// Entries of the window menu that open nothing yet. They are the first ones.
u16 missing_entries()
{
    const krt_library* program = krt_library_named("printers");
    const auto sets_up = [](const krt_export& e) { return e.name && !std::strcmp(e.name, "button_release"); };
    return program && std::any_of(program->exports, program->exports + program->count, sets_up) ? 0 : 2;
}

void create_screen(PWS* pws)
{
    const u32 style = pws->window_style ? pws->window_style : gbl->window_style;
    pf_window wanted{gbl->mdiclient_handle, {}, style, gbl->menu_text, screen_window};
    const bool is_behind = pws->G_12control & GC12_BEHIND;
    u32 place = no_place;
    bool too_large = false;
    if (pws->ScreenType & SCREEN_POPUP) {
        wanted.style = style & ~WS_ANY_FRAME;
        cpbuf(pws->popup_rect, &wanted.outer, sizeof wanted.outer);
    } else {
        const Size inside = room_for_screen();
        const i32 across = inside.across, down = inside.down;
        i32 x_adj = pws->x_adj ? pws->x_adj.load() : 100, y_adj = pws->y_adj ? pws->y_adj.load() : 100;
        if (gbl->regular_width * x_adj / 100 > across || depth_of(pws) * y_adj / 100 > down) {
            pws->more_lines = 0;
            x_adj = y_adj = std::max(40, std::min(across * 100 / gbl->regular_width, down * 100 / gbl->regular_depth));
            pws->x_adj = pws->y_adj = u16(x_adj);
            pws->change_size = 1;
            too_large = true;
        }
        wanted.outer = next_outer(place, gbl->regular_width * x_adj / 100 + 2, depth_of(pws) * y_adj / 100 + 31);
        pws->window_original_w = gbl->regular_width;
        pws->window_original_d = gbl->regular_depth;
    }
    if (is_behind) wanted.style |= WS_UNSEEN;
    const HWND window = pf_window_create(&wanted);
    gbl->menu_text[0] = 0;
    if (window) {
        if (!(pws->ScreenType & SCREEN_POPUP))
            pf_window_menu(window, missing_entries() ? "Home\xFF"
                                                       "Defaults\xFFPreferences\xFF"
                                                       "Colors"
                                                     : "Printers\xFF"
                                                       "Fonts\xFFHome\xFF"
                                                       "Defaults\xFFPreferences\xFF"
                                                       "Colors");
        RECT opened{};
        GetClientRect(window, &opened);
        screens.push_back({window, pws, opened.right, opened.bottom, place});
        pws->screenDC = pws->hDC = pf_window_dc(window);
        SetWindowLongA(window, GWL_USERDATA, i64(reinterpret_cast<std::intptr_t>(pws)));
        if (!is_behind) {
            gbl->prev_displayPWS = gbl->cur_displayPWS.exchange(pws);
            refresh_open_list();
            screen_opened(pws);
        }
    }
    pws->app_handle = window;
    pws->G_2control |= GC2_WINDOW_READY;
    if (too_large)
        queue_key(pws, KEY_RESIZE, 0);  // its prompts were laid out before it was known how much room there is
}

void bring_forward(HWND window, PWS* pws)
{
    if (!screen_of(window)) return;
    pws->G_12control &= ~GC12_BEHIND;
    ShowWindow(window, 1);
    if (gbl->cur_displayPWS != pws) gbl->prev_displayPWS = gbl->cur_displayPWS.exchange(pws);
}

// "next" comes forward in the same moment: nobody types into a third screen meanwhile.
void close_window(HWND window, PWS* pws, HWND next)
{
    if (window == gbl->main_menu_handle)
        menu_empty();
    else if (const Screen* closing = screen_of(window)) {
        keep_size(*closing);
        const bool is_behind = closing->is_behind(), was_in_front = closing->pws && gbl->cur_displayPWS == closing->pws;
        PWS* const heir = was_in_front && !is_behind ? workspace_of(next) : nullptr;
        if (heir) bring_forward(next, heir);
        std::erase_if(screens, [&](const Screen& screen) { return screen.window == window; });
        pf_window_destroy(window);
        if (!is_behind) refresh_open_list();
        if (was_in_front) screen_closed(pws);
    }
    if (pws && pws->app_handle == window) pws->app_handle = 0;
}

Front front()
{
    PWS* newest = nullptr;
    for (const Screen& screen : screens) {
        if (screen.pws == gbl->cur_displayPWS && screen.pws) return {screen.pws, screen.window};
        if (screen.pws && !screen.is_behind()) newest = screen.pws;
    }
    return {newest, newest ? newest->app_handle.load() : 0};
}

void set_caret()
{
    if (!gbl->change_caret) return;
    if (const PWS* pws = gbl->caretPWS) {
        pf_caret_show(pws->app_handle, gbl->caret_on_off);
        gbl->caret_on = gbl->caret_on_off.load();
    }
    gbl->change_caret = 0;
}

void carry_out(const Command& c)
{
    switch (c.code) {
        case HOST_CREATE:
            return create_screen(c.pws);
        case HOST_CLOSE:
            return close_window(c.window == gbl->background_handle ? c.pws->app_handle.load() : c.window, c.pws,
                                HWND(c.value));
        case HOST_FORWARD:
            return bring_forward(c.window, c.pws);
        case HOST_CURSOR:
            return pf_window_cursor(c.window, HCURSOR(c.value));
        case HOST_PRESENT:
            return pf_window_touch(c.window, nullptr);
        case HOST_CARET:
            return set_caret();
        case HOST_FRONT:
            *reinterpret_cast<Front*>(std::uintptr_t(c.value)) = front();
            break;
        case HOST_SCREENS:
            for (const Screen& screen : screens)
                if (screen.pws) reinterpret_cast<std::vector<PWS*>*>(std::uintptr_t(c.value))->push_back(screen.pws);
            break;
        case HOST_NOT_OPENED:
            return no_screen_opened(c.pws);
        case HOST_NEXT_IN_FRONT:
            return next_in_front(c.pws);
        case HOST_FORGET:
            forget_openings(c.pws);
            for (Screen& screen : screens)
                if (screen.pws == c.pws) screen.pws = nullptr;
            if (gbl->caretPWS == c.pws) gbl->caretPWS = nullptr;
    }
}

i64 background_window(HWND, u32 message, u64, i64)
{
    if (message == PFM_MOUSE) menu_pointer_left();
    return 0;
}

i64 menu_bar(HWND window, u32 message, u64 what, i64 value)
{
    const i64 answer = menu_window(window, message, what, value);
    if (message == WM_COMMAND && menu_takes_keys()) menu_filled();
    return answer;
}

i64 frame_window(HWND, u32 message, u64 what, i64 value)
{
    if (message == WM_COMMAND) {
        const auto command = reinterpret_cast<Command*>(std::intptr_t(what));
        carry_out(*command);
        if (value) delete command;  // a posted one belongs to nobody else
    }
    if (message == PFM_MOUSE) menu_pointer_left();
    if (message == PFM_CLOSE) close_frame();
    if (message == PFM_SIZE) lay_out();
    if (message == PFM_KEY) key_typed(nullptr, u16(what), u16(value));
    return 0;
}

// Whoever enlarges a screen for a moment has chosen no size, nor has the frame that became too small for it.
void size_changed(PWS* pws, i32 width, i32 depth, bool by_frame)
{
    if (Screen* screen = screen_of(pws->app_handle); screen && !by_frame)
        screen->resized = width != screen->width || depth != screen->depth;
    const i32 full_width = pws->window_original_w ? pws->window_original_w : gbl->regular_width;
    const i32 full_depth = pws->window_original_d ? pws->window_original_d : gbl->regular_depth;
    const Scale now = scale_of(width, depth, full_width, full_depth, pws->can_stretch);
    if (pws->x_adj == now.across && pws->y_adj == now.down && pws->more_lines == now.lines) return;
    pws->x_adj = now.across;
    pws->y_adj = now.down;
    pws->more_lines = now.lines;
    pws->change_size = 1;
    pws->G_12control |= GC12_START_BLANK;  // pixels of the old size may stand where nothing is painted now
    queue_key(pws, KEY_RESIZE, 0);
}

// A click beside a list, or on a screen that waits for another one, is none for it later: "File" had filed what nobody
// had seen as soon as the list was left.
bool is_beside_answer(PWS* pws, u16 code)
{
    constexpr u16 begin[] = {MOUSE_PRESS,        MOUSE_DOUBLE,   MOUSE_RIGHT,
                             MOUSE_RIGHT_DOUBLE, MOUSE_WHEEL_UP, MOUSE_WHEEL_DOWN};
    static bool beside = false;  // until the next click; there is one pointer
    if (std::ranges::find(begin, code) != std::end(begin)) beside = who_answers(pws) != pws;
    return beside && code != MOUSE_MOVE;
}

}  // namespace

bool make_windows()
{
    const pf_window frame{0, {}, 0, "Quenvale", frame_window};
    gbl->frame_handle = pf_window_create(&frame);
    RECT area{};
    GetClientRect(gbl->frame_handle, &area);
    const pf_window all_screens{gbl->frame_handle, area, 0, "", background_window};
    gbl->mdiclient_handle = gbl->background_handle = pf_window_create(&all_screens);
    const pf_window menu{gbl->mdiclient_handle, {0, 0, menu_width(), area.bottom}, 0, "Menu", menu_bar};
    gbl->main_menu_handle = pf_window_create(&menu);
    const pf_window hidden{gbl->frame_handle, {0, 0, gbl->regular_width, gbl->regular_depth}, 0, "", nullptr};
    const HWND pattern = pf_window_create(&hidden);
    ShowWindow(pattern, 0);

    gbl->frameDC = pf_window_dc(gbl->frame_handle);
    for (HDC* dc : {&gbl->auxDC, &gbl->G_pp_memDC, &gbl->G_aux_frameDC, &gbl->G_pp_frameDC, &gbl->G_aux_memDC})
        *dc = CreateCompatibleDC(gbl->frameDC);
    gbl->screenDC = pf_window_dc(pattern);
    gbl->template_handle = pattern;
    lay_out();
    return gbl->main_menu_handle && gbl->screenDC;
}

void lay_out()
{
    RECT area{};
    GetClientRect(gbl->frame_handle, &area);
    if (!gbl->main_menu_handle) return;
    pf_window_place(gbl->mdiclient_handle, &area);
    const RECT menu{0, 0, menu_width(), area.bottom};
    pf_window_place(gbl->main_menu_handle, &menu);
    const RECT inside = room();
    pf_window_room(gbl->mdiclient_handle, &inside);

    const HDC dc = pf_window_dc(gbl->mdiclient_handle);
    const HBRUSH brush = CreateSolidBrush(0xEFEBE6);
    FillRect(dc, &area, brush);
    DeleteObject(brush);
    DeleteDC(dc);
}

i64 screen_window(HWND window, u32 message, u64 what, i64 value)
{
    PWS* pws = workspace_of(window);
    if (!pws) return 0;
    const i16 x = i16(u64(value)), y = i16(u64(value) >> 16);
    switch (message) {
        case PFM_KEY:
            key_typed(pws, u16(what), u16(value));
            break;
        case PFM_MOUSE:
            menu_pointer_left();
            if (!is_beside_answer(pws, u16(what))) mouse_moved(pws, u16(what), x, y);
            break;
        case PFM_MODIFIERS:
            modifiers_changed(pws, u16(what));
            break;
        case PFM_SIZE:
            size_changed(pws, u16(x), u16(y), what);
            break;
        case PFM_MENU:
            gbl->win_commandPWS = pws;
            gbl->win_menu = u16(what + missing_entries());
            SetEvent(pws->event_handle[0]);
            break;
        case PFM_CLOSE:
            ask_to_leave(window);
            break;
        case PFM_ACTIVE:
            if (!what) break;
            if (gbl->cur_displayPWS != pws) gbl->prev_displayPWS = gbl->cur_displayPWS.exchange(pws);
            // Who waits for another screen's answer shows that screen.
            if (PWS* child = pws->childPWS; child && pws->waiting_for_screen_exit && child->app_handle)
                ShowWindow(child->app_handle, 1);  // also when it was minimised: it gets the keys now
            refresh_open_list();
    }
    return 0;
}

PWS* workspace_of(HWND window)
{
    const Screen* screen = screen_of(window);
    return screen ? screen->pws : nullptr;
}

HWND newest_screen()
{
    const auto newest =
        std::find_if(screens.rbegin(), screens.rend(), [](const Screen& screen) { return !screen.is_behind(); });
    return newest == screens.rend() ? 0 : newest->window;
}

// Programs ask about unsaved work on this key; a screen that does nothing with it leaves because of the mark.
void ask_to_leave(HWND window)
{
    PWS* pws = workspace_of(window);
    if (!pws) return;
    pws->G_2control |= GC2_CLOSE_ASKED;
    queue_key(pws, KEY_QUIT, 0);
}

// A new session begins, or the process ends: what still waits for a key does not wait any longer.
void stop_screens()
{
    for (const Screen& screen : screens)
        if (screen.pws) {
            screen.pws->G_2control |= GC2_STOP;
            SetEvent(screen.pws->event_handle[0]);
        }
}

}  // namespace host

using namespace host;

void send_message(HWND window, PWS* pws, u32 message, u32 code, u64 value)
{
    Command command{window, pws, code, value};
    if (message == WM_COMMAND)
        SendMessageA(gbl->frame_handle, WM_COMMAND, u64(reinterpret_cast<std::intptr_t>(&command)), 0);
}

void post_message(HWND window, PWS* pws, u32 message, u32 code, u64 value)
{
    if (message != WM_COMMAND) return;
    auto* command = new Command{window, pws, code, value};
    PostMessageA(gbl->frame_handle, WM_COMMAND, u64(reinterpret_cast<std::intptr_t>(command)), 1);
}

void get_new_dc(PWS* pws)
{
    if (!pws) pws = krt_pws();
    const HDC old = pws->hDC, fresh = pf_window_dc(pws->app_handle);
    if (!fresh) return;
    if (pws->screenDC == old) pws->screenDC = fresh;
    pws->hDC = fresh;
    if (old && old != gbl->screenDC) DeleteDC(old);
}

// Every window has pixels of its own: nothing painted on one can touch another.
void protect_screens(HDC, HDC) {}

void change_caret()
{
    if (GetCurrentThreadId() == gbl->base_threadID)
        set_caret();
    else
        post_message(gbl->frame_handle, nullptr, WM_COMMAND, HOST_CARET, 0);
}

// Sent, not posted: the loop may be looking at the workspace this very moment.
void delete_PWS_from_window(PWS* pws, u16) { send_message(gbl->frame_handle, pws, WM_COMMAND, HOST_FORGET, 0); }

// In the size that was chosen on this station, else as large as there is room: known before the prompts are laid out.
void krt_opening_scale(u16* across, u16* down, u16* lines)
{
    *across = *down = 100;
    *lines = 0;
    if (!gbl->mdiclient_handle || !gbl->regular_width || !gbl->regular_depth) return;
    constexpr i32 large = 110;
    const host::Size room = host::room_for_screen();
    const i32 widest = std::clamp(room.across * 100 / gbl->regular_width, 40, 1000),
              deepest = std::clamp(room.down * 100 / gbl->regular_depth, 40, 1000);
    i32 x = widest, y = deepest;
    if (std::min(x, y) <= large) x = y = std::min(x, y);  // on a small display it keeps its shape
    uchar text[20] = {};
    get_station_setting(host::size_setting, text, sizeof text - 1);
    if (i32 w = 0, d = 0; sscanf(reinterpret_cast<const char*>(text), "%d,%d", &w, &d) == 2 && w >= 40 && d >= 40) {
        x = std::min(w, widest);
        y = std::min(d, deepest);
    }
    const host::Scale scale = host::scale_of(gbl->regular_width * x / 100, gbl->regular_depth * y / 100,
                                             gbl->regular_width, gbl->regular_depth, true);
    *across = scale.across;
    *down = scale.down;
    *lines = scale.lines;
}
