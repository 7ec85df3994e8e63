// The one window that the desktop knows, through SDL; display thread only, save desktop_wake.
#include "window.h"
#include "codepage.h"
#include "workspace.h"
#include <SDL.h>
#include <unistd.h>

namespace pf
{
namespace
{

SDL_Window* frame = nullptr;
u32 wake_event = 0;
std::atomic<bool> wake_sent = false;
const void* own_pixels = nullptr;  // of the desktop, when the picture is put together right there
u32 cursor_shown = 0;
std::string size_opened;
bool typing_swallowed = false;  // the key that came as a code also comes as a text
u32 typing_bits = 0;            // held with the last key

// Each event tells what was held with it; by now the keys may be up again.
u32 bits_of(u32 held)
{
    return (held & KMOD_CTRL ? 1u : 0u) | (held & KMOD_SHIFT ? 2u : 0u) | (held & KMOD_LALT ? 4u : 0u);
}

void key_changed(const SDL_KeyboardEvent& event)
{
    const u32 bits = typing_bits = bits_of(event.keysym.mod);
    const SDL_Keycode key = event.keysym.sym;
    const bool down = event.type == SDL_KEYDOWN;
    note_held(VK_SHIFT, bits & 2);
    if (key == SDLK_ESCAPE) note_held(VK_ESCAPE, down);
    if (key == SDLK_F9) note_held(VK_F9, down);
    if (key >= SDLK_LCTRL && key <= SDLK_RALT) return modifiers_event(bits);
    typing_swallowed = false;  // a composed letter comes without a key of its own
    if (!down) return;
    const u32 code = key_code(key, event.keysym.mod, bits);
    const bool keypad = key >= SDLK_KP_DIVIDE && key <= SDLK_KP_PERIOD && key != SDLK_KP_ENTER;
    typing_swallowed = code && ((key >= ' ' && key < 127) || keypad);
    if (code) key_event(code, bits);
}

void typed(const char* text)
{
    if (std::exchange(typing_swallowed, false)) return;
    std::string_view rest(text);
    while (!rest.empty())
        if (const uchar byte = byte_of(next_character(rest), true); byte >= ' ')
            key_event(byte, typing_bits & 2);
        else
            desktop_beep();  // no screen can hold it
}

void button(const SDL_MouseButtonEvent& event)
{
    const u32 which = event.button == SDL_BUTTON_LEFT ? 0 : event.button == SDL_BUTTON_MIDDLE ? 1 : 2;
    if (event.button > SDL_BUTTON_RIGHT) return;
    const bool twice = event.clicks && event.clicks % 2 == 0;
    const u32 code = event.type == SDL_MOUSEBUTTONUP ? MOUSE_RELEASE : twice ? MOUSE_DOUBLE : MOUSE_PRESS;
    SDL_CaptureMouse(SDL_GetMouseState(nullptr, nullptr) ? SDL_TRUE : SDL_FALSE);
    mouse_event(code + which, event.x / desk.scale, event.y / desk.scale);
}

void sized()
{
    int width = 0, depth = 0;
    SDL_GetWindowSize(frame, &width, &depth);
    width = std::max(width / desk.scale, 1);
    depth = std::max(depth / desk.scale, 1);
    SDL_Surface* pixels = SDL_GetWindowSurface(frame);
    const bool plain = pixels && pixels->format->BytesPerPixel == 4 && pixels->format->Rmask == 0xFF0000 &&
                       pixels->format->Bmask == 0xFF;
    const bool direct = desk.scale == 1 && plain && !SDL_MUSTLOCK(pixels);
    own_pixels = direct ? pixels->pixels : nullptr;
    if (direct)
        frame_resized(std::make_shared<Surface>(static_cast<uchar*>(pixels->pixels), std::min(width, pixels->w),
                                                std::min(depth, pixels->h), 32, pixels->pitch));
    else
        frame_resized(std::make_shared<Surface>(width, depth));
    make_root(width, depth);
}

void handle(const SDL_Event& event)
{
    if (event.type == wake_event) {
        wake_sent = false;
        return;
    }
    switch (event.type) {
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            return key_changed(event.key);
        case SDL_TEXTINPUT:
            return typed(event.text.text);
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            return button(event.button);
        case SDL_MOUSEMOTION: {
            const u32 held = event.motion.state;
            mouse_event(held & SDL_BUTTON_LMASK   ? MOUSE_DRAG
                        : held & SDL_BUTTON_RMASK ? MOUSE_DRAG + 1
                                                  : MOUSE_MOVE,
                        event.motion.x / desk.scale, event.motion.y / desk.scale);
            desk.title_old = true;
            return;
        }
        case SDL_MOUSEWHEEL: {
            const POINT p = desk.pointer;
            for (int n = std::abs(event.wheel.y); n > 0; --n)
                mouse_event(event.wheel.y > 0 ? MOUSE_WHEEL_UP : MOUSE_WHEEL_DOWN, p.x, p.y);
            return;
        }
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) sized();
            if (event.window.event == SDL_WINDOWEVENT_EXPOSED && screen()) changed(screen()->bounds());
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) modifiers_event(0);
            if (event.window.event == SDL_WINDOWEVENT_LEAVE && !SDL_GetMouseState(nullptr, nullptr))
                mouse_event(MOUSE_MOVE, -1, -1);  // nothing stays lit
            return;
        case SDL_CLIPBOARDUPDATE:
            return clipboard_changed(desktop_has_clipboard());
        case SDL_QUIT:
            if (desk.root) post(desk.root->handle, PFM_CLOSE, 0, 0);
    }
}

std::string size_of_frame()
{
    if (SDL_GetWindowFlags(frame) & SDL_WINDOW_MAXIMIZED) return "full";
    int width = 0, depth = 0;
    SDL_GetWindowSize(frame, &width, &depth);
    return std::to_string(width / desk.scale) + "x" + std::to_string(depth / desk.scale);
}

SDL_SystemCursor shape_of(u32 name)
{
    switch (name) {
        case IDC_IBEAM:
            return SDL_SYSTEM_CURSOR_IBEAM;
        case IDC_WAIT:
            return SDL_SYSTEM_CURSOR_WAIT;
        case CURSOR_NWSE:
            return SDL_SYSTEM_CURSOR_SIZENWSE;
        case CURSOR_NESW:
            return SDL_SYSTEM_CURSOR_SIZENESW;
        case CURSOR_WE:
            return SDL_SYSTEM_CURSOR_SIZEWE;
        case CURSOR_NS:
            return SDL_SYSTEM_CURSOR_SIZENS;
    }
    return SDL_SYSTEM_CURSOR_ARROW;
}

}  // namespace

// Without its display Xlib ends the process by exit(), which takes the ground from under screens that still file.
static void end_at_once() { _exit(1); }

i32 desktop_start()
{
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    // Else a click on the next row, within half a second, is a double click there and opens a record.
    SDL_SetHint(SDL_HINT_MOUSE_DOUBLE_CLICK_RADIUS, std::to_string(4 * desk.scale).c_str());
    if (SDL_Init(SDL_INIT_VIDEO)) return 0;
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if (driver == "offscreen" || driver == "dummy") return 0;  // SDL starts with these when there is no display
    SDL_EnableScreenSaver();
    u32 style = SDL_WINDOW_RESIZABLE | SDL_WINDOW_HIDDEN;
    SDL_Rect usable;
    if (!SDL_GetDisplayUsableBounds(0, &usable)) {
        constexpr i32 large_width = 1900, large_depth = 960;  // 1920x1080 without the desktop's own bars
        if (!desk.is_told) desk.is_full = usable.w / desk.scale >= large_width && usable.h / desk.scale >= large_depth;
        if (desk.is_full || desk.width * desk.scale >= usable.w || desk.depth * desk.scale >= usable.h)
            style |= SDL_WINDOW_MAXIMIZED;  // else its title bar takes the lowest lines out of the display
        desk.width = std::min(desk.width, usable.w / desk.scale);
        desk.depth = std::min(desk.depth, usable.h / desk.scale);
    }
    wake_event = SDL_RegisterEvents(1);
    frame = SDL_CreateWindow("Quenvale", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, desk.width * desk.scale,
                             desk.depth * desk.scale, style);
    if (!frame) return 0;
    size_opened = style & SDL_WINDOW_MAXIMIZED ? "full" : size_of_frame();
    std::atexit(end_at_once);
    SDL_SetWindowMinimumSize(frame, 640 * desk.scale, 400 * desk.scale);
    sized();
    clipboard_changed(desktop_has_clipboard());
    SDL_StartTextInput();
    return 1;
}

// The next start opens it as large as it was left.
void desktop_keep_size()
{
    char file[1024];
    const std::string size = size_of_frame();
    if (size != size_opened && pf_settings_file(file, sizeof file))
        WritePrivateProfileStringA("display", "size", size.c_str(), file);
}

void desktop_wait(u32 ms)
{
    SDL_Event event;
    if (ms && SDL_WaitEventTimeout(&event, int(std::min(ms, 60000u)))) handle(event);
    while (SDL_PollEvent(&event)) handle(event);
}

void desktop_wake()
{
    if (!wake_event || wake_sent.exchange(true)) return;
    SDL_Event event{};
    event.type = wake_event;
    SDL_PushEvent(&event);
}

void desktop_show(const std::vector<RECT>& areas)
{
    SDL_Surface* to = SDL_GetWindowSurface(frame);
    if (!to || areas.empty()) return;
    // A new size takes the old pixels away, sometimes before its event has come through.
    if (own_pixels && own_pixels != to->pixels) return sized();
    const std::shared_ptr<Surface> from = screen();
    const i32 scale = desk.scale;
    const bool on_desktop = own_pixels != nullptr;
    std::vector<SDL_Rect> shown;
    for (const RECT& area : areas) {
        const SDL_Rect place{area.left * scale, area.top * scale,
                             std::min((area.right) * scale, to->w) - area.left * scale,
                             std::min(area.bottom * scale, to->h) - area.top * scale};
        if (place.w <= 0 || place.h <= 0) continue;
        shown.push_back(place);
        if (on_desktop) continue;
        SDL_Surface* source =
            SDL_CreateRGBSurfaceWithFormatFrom(from->row(area.top) + area.left * 4, area.right - area.left,
                                               area.bottom - area.top, 32, int(from->pitch), SDL_PIXELFORMAT_RGB888);
        SDL_Rect target{place.x, place.y, (area.right - area.left) * scale, (area.bottom - area.top) * scale};
        SDL_BlitScaled(source, nullptr, to, &target);
        SDL_FreeSurface(source);
    }
    if (!shown.empty()) SDL_UpdateWindowSurfaceRects(frame, shown.data(), int(shown.size()));
}

void desktop_refresh()
{
    if (!desk.title_old || !desk.root) return;
    std::string title;
    {
        Tree held(tree);
        desk.title_old = false;
        title = desk.root->title;
    }
    static std::string title_shown;
    if (title != title_shown || !(SDL_GetWindowFlags(frame) & SDL_WINDOW_SHOWN)) {
        SDL_SetWindowTitle(frame, to_utf8(title).c_str());
        SDL_ShowWindow(frame);
        title_shown = title;
    }
    const u32 cursor = cursor_under_pointer();
    if (std::exchange(cursor_shown, cursor) == cursor) return;
    static std::map<u32, SDL_Cursor*> made;
    SDL_Cursor*& known = made[cursor];
    if (!known) known = SDL_CreateSystemCursor(shape_of(cursor));
    SDL_SetCursor(known);
}

void desktop_beep()
{
    static SDL_AudioDeviceID device = 0;
    static bool tried = false;
    if (!std::exchange(tried, true) && !SDL_InitSubSystem(SDL_INIT_AUDIO)) {
        SDL_AudioSpec wanted{};
        wanted.freq = 22050;
        wanted.format = AUDIO_S16SYS;
        wanted.channels = 1;
        wanted.samples = 512;
        device = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
        if (device) SDL_PauseAudioDevice(device, 0);
    }
    if (!device || SDL_GetQueuedAudioSize(device)) return;
    i16 tone[22050 / 12];
    const i32 count = i32(std::size(tone));
    for (i32 n = 0; n < count; ++n) {
        const i32 loud = 3000 * std::min({n, count - n, 200}) / 200;
        tone[n] = i16(loud * std::sin(n * 2 * 3.14159265 * 660 / 22050));
    }
    SDL_QueueAudio(device, tone, sizeof tone);
}

std::string desktop_clipboard()
{
    char* text = SDL_GetClipboardText();
    const std::string copy = text ? text : "";
    SDL_free(text);
    return copy;
}

bool desktop_has_clipboard() { return SDL_HasClipboardText(); }
void desktop_clipboard(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

}  // namespace pf
