// The display thread's messages: what the desktop and other threads tell the windows.
#include "window.h"
#include "headless.h"
#include "settings.h"
#include "thread.h"
#include <deque>

namespace pf
{
namespace
{

// Shared by the waiting thread and the message. The answer is written before the event is set and
// read after the wait, so it needs no lock of its own.
struct Sent {  // somebody waits for the answer
    HANDLE done;
    i64 answer = 0;
};
// Holds either a message for a window or, with window 0, a piece of work. Without "sent" nobody
// waits for it.
struct Message {
    HWND window;
    u32 message;
    u64 what;
    i64 value;
    std::shared_ptr<Sent> sent;
    std::function<void()> work;  // in place of a message
};

SpinLock queue_lock;
std::deque<Message> queue;
std::atomic<u32> stirred = 0;
HANDLE headless_wake = 0;

// Takes the oldest entry, or the oldest for one window, and moves it out, so that it is delivered
// with the queue unlocked. A filter by window passes over pieces of work, since their window is 0.
bool next_message(Message& message, HWND window = 0)
{
    std::lock_guard held(queue_lock);
    for (auto m = queue.begin(); m != queue.end(); ++m) {
        if (window && m->window != window) continue;
        message = std::move(*m);
        queue.erase(m);
        return true;
    }
    return false;
}

bool something_waits()
{
    std::lock_guard held(queue_lock);
    return !queue.empty();
}

void stir() { stirred = timeGetTime(); }

i64 deliver(const Message& m)
{
    stir();
    i64 answer = 0;
    if (m.work) m.work();
    // The window is looked up at delivery, since it may have gone while the message was queued;
    // then the answer stays 0. The reference keeps it alive even if its procedure destroys it.
    const WindowRef w = std::static_pointer_cast<Window>(look(m.window, Kind::window));
    if (w && w->procedure) answer = w->procedure(m.window, m.message, m.what, m.value);
    // Signalled also when the window is gone, or the sender would wait for ever.
    if (m.sent) {
        m.sent->answer = answer;
        SetEvent(m.sent->done);
    }
    return answer;
}

void enqueue(Message&& message)
{
    stir();
    {
        // Just the last entry is compared, so a move can't pass a click: move, press, move stay
        // three messages, while two moves in a row for one window become one.
        std::lock_guard held(queue_lock);
        // A row of mouse moves counts as its last one.
        if (message.message == PFM_MOUSE && message.what == 510 && !queue.empty() &&
            queue.back().message == PFM_MOUSE && queue.back().what == 510 && queue.back().window == message.window)
            queue.back() = std::move(message);
        else
            queue.push_back(std::move(message));
    }
    // Called after the queue is unlocked, so the display thread doesn't wake just to spin on the
    // lock.
    wake();
}

}  // namespace

std::atomic<u32>& last_stir() { return stirred; }

void post(HWND window, u32 message, u64 what, i64 value)
{
    if (window) enqueue({window, message, what, value, nullptr, {}});
}

void on_display(std::function<void()> work, bool wait)
{
    // Waiting for a queue that this very thread has to empty would never end, so the work is done
    // at once.
    if (GetCurrentThreadId() == display_thread) return work();
    const auto sent = wait ? std::make_shared<Sent>() : nullptr;
    if (wait) sent->done = CreateEventA(nullptr, 0, 0, nullptr);
    enqueue({0, 0, 0, 0, sent, std::move(work)});
    if (!wait) return;
    WaitForSingleObject(sent->done, INFINITE);
    CloseHandle(sent->done);
}

// Queues even on the display thread, where on_display would run the work immediately.
void later(std::function<void()> work) { enqueue({0, 0, 0, 0, nullptr, std::move(work)}); }

void wake()
{
    // The display thread looks at the queue again before it sleeps, so it needs no signal from
    // itself.
    if (GetCurrentThreadId() == display_thread) return;
    if (headless())
        SetEvent(headless_wake);
    else
        desktop_wake();
}

void key_event(u32 code, u32 bits)
{
    note_key(code);
    // An open menu takes every key, and no window hears of it.
    if (menu_key(code)) return;
    caret_steady();
    // end_of_code gets the code by reference and may change it, so it has to run before the lambda
    // copies the code.
    const u32 all = bits | end_of_code(code, timeGetTime());
    later([=] { key_to_active(code, all); });  // a window that opens or closes before it changes whom it is for
}

void key_to_active(u32 code, u32 bits)
{
    // The receiver is chosen when this runs, not when the key came: the active window, or else the
    // root. The tree is released before the window's procedure is called.
    HWND to;
    {
        Tree held(tree);
        to = desk.active ? desk.active : desk.root ? desk.root->handle : 0;
    }
    SendMessageA(to, PFM_KEY, code, bits);
}

void modifiers_event(u32 bits)
{
    HWND to;
    {
        Tree held(tree);
        to = desk.active;
    }
    post(to, PFM_MODIFIERS, bits, 0);
}

// Unsteady hands take longer for a double click than the desktop allows them.
static bool is_second_press(u32 code, i32 x, i32 y)
{
    constexpr i32 slip = 4;
    constexpr u32 slow_ms = 900;
    // This runs for moves too. Once the pointer has been more than 4 pixels away, the last press
    // is forgotten, and coming back doesn't make a second one. A time of 0 means no press.
    if (std::abs(x - desk.pressed_at.x) > slip || std::abs(y - desk.pressed_at.y) > slip) desk.pressed_when = 0;
    // The unsigned difference stays right when the timer wraps. A press 850 ms after the last
    // counts as second, one after 900 ms doesn't.
    return code >= 507 || (desk.pressed_when && timeGetTime() - desk.pressed_when < slow_ms);
}

void mouse_event(u32 code, i32 x, i32 y)
{
    note_mouse(code);
    // Must come before the press below is noted, or it would be compared with itself.
    const bool second = is_second_press(code, x, y);
    // Presses are 501 to 503, releases 504 to 506 and second presses 507 to 509, each with the
    // buttons in the same order; 510 is a move.
    const bool press = (code >= 501 && code <= 503) || (code >= 507 && code <= 509);
    const bool release = code >= 504 && code <= 506;
    WindowRef w;
    Part part = Part::client;
    {
        Tree held(tree);
        desk.pointer = {x, y};
        if (!desk.root) return;
        // While a button is held, its window gets the event wherever the pointer is, and the part
        // stays client.
        w = std::static_pointer_cast<Window>(look(desk.pressed, Kind::window));
        if (!w) {
            Window* found = at(*desk.root, x, y);
            // The plain pointer from at() is good only while the tree is held, so it is turned
            // into a reference here.
            w = std::static_pointer_cast<Window>(look(found ? found->handle : desk.root->handle, Kind::window));
            if (!w) return;
            const RECT client = on_frame(*w), own = w->client();
            // part_at wants the parent's coordinates. If the client area starts at 110 in the
            // frame and at 10 in the parent, an x of 150 becomes 50.
            part = part_at(*w, x - client.left + own.left, y - client.top + own.top);
        }
    }
    if (code == 510 || code == 525 || code == 526) {
        if (frame_drag(x, y)) return;
        frame_hover(w, part);
        if (part != Part::client) return;
    }
    if (press) {
        // The first click may have closed what it hit, or opened something over it: the second one means neither.
        if (!second)
            desk.clicked = w->handle;
        else if (desk.clicked != w->handle)
            return;
        desk.pressed_at = {x, y};
        desk.pressed_when = timeGetTime();
        if (menu_press(w)) return;
        if (w->dialog) MessageBeep(0);
        // Done before the dialog check returns, so that a press on a blocked window brings its
        // question forward.
        activate(w->handle);
        if (w->dialog) return;
        if (part != Part::client) {
            if (code == 501 || code == 507) frame_press(w, part, x, y, code == 507);
            return;
        }
        Tree held(tree);
        // Buttons held in another window don't count for this one.
        if (desk.pressed != w->handle) desk.buttons = 0;
        desk.pressed = w->handle;
        // The remainder maps both groups of presses to one bit: 502 and 508 both give bit 1.
        desk.buttons |= 1u << (code - 501) % 3;
    }
    if (release) {
        if (frame_drag(x, y)) return frame_release(x, y);
        Tree held(tree);
        const u32 button = 1u << (code - 504);
        // Who never saw the press has nothing to let go of; who saw it must hear of its end, also behind a question.
        if (desk.pressed != w->handle || !(desk.buttons & button)) return;
        desk.buttons &= ~button;
        // The window keeps the mouse until its last button is up: with two down, releasing the
        // first leaves the other's bit set.
        if (!desk.buttons) desk.pressed = 0;
    }
    if (part != Part::client || (w->dialog && !release)) return;
    RECT client;
    {
        Tree held(tree);
        // Asked anew, since the windows may have moved while the tree was free.
        client = on_frame(*w);
    }
    // Each coordinate takes 16 bits with its sign, so a place 5 pixels left of the client area
    // arrives as -5 through low_of.
    post(w->handle, PFM_MOUSE, code, pack(x - client.left, y - client.top));
}

}  // namespace pf

using namespace pf;

// Gives 0 for success, 1 without a display and 2 for damaged settings.
i32 pf_start(i32, char**)
{
    const Settings& known = settings();
    if (!known.damage.empty()) {
        std::fprintf(stderr, "%s\n", known.damage.c_str());
        return 2;
    }
    display_thread = GetCurrentThreadId();
    message_waits = something_waits;
    if (const std::string* size = known.find("display", "size")) {
        i32 width = 0, depth = 0;
        desk.is_full = *size == "full";
        desk.is_told = desk.is_full;
        // Anything that isn't two numbers of at least 320 and 200 leaves the default size; larger
        // numbers are cut, so 1024x90000 opens as 1024 by 16000.
        if (std::sscanf(size->c_str(), "%dx%d", &width, &depth) == 2 && width >= 320 && depth >= 200) {
            desk.width = std::min(width, 16000);
            desk.depth = std::min(depth, 16000);
            desk.is_told = true;
        }
    }
    if (const std::string* scale = known.find("display", "scale"))
        desk.scale = std::clamp(std::atoi(scale->c_str()), 1, 8);
    if (headless()) {
        // This event resets itself and remembers a signal that comes before the wait, so no wake
        // is lost in between.
        headless_wake = CreateEventA(nullptr, 0, 0, nullptr);
        note_texts = true;
        frame_resized(std::make_shared<Surface>(desk.width, desk.depth));
    } else if (!desktop_start())
        return 1;
    return 0;
}

void pf_keep_size()
{
    if (!headless()) desktop_keep_size();
}

// Delivers what is queued, shows what is due, and sleeps only if neither left anything to do. It
// returns after the first round that delivered a message, or when the time is up.
void pf_pump(u32 ms)
{
    const u32 begin = timeGetTime();
    if (static bool listens = false; !std::exchange(listens, true))
        start_script();  // who is to obey has its windows now
    for (;;) {
        if (!headless()) desktop_wait(0);
        Message message;
        bool worked = false;
        // What a handler posts meanwhile is delivered in this same loop.
        while (next_message(message)) {
            deliver(message);
            worked = true;
        }
        // The minimum keeps the unsigned subtraction from wrapping: with 50 ms allowed and 70
        // gone, 0 is left. Without a limit it sleeps a minute at most per round.
        u32 left = ms == INFINITE ? 60000 : ms - std::min(ms, timeGetTime() - begin);
        if (!headless()) {
            // blink and show_due shorten the sleep to their own next moment, so waking early
            // doesn't mean that the caller's time is over.
            blink(left);
            desktop_refresh();
        }
        if (show_due(left)) {
            const std::vector<RECT> areas = renewed();
            if (!headless()) desktop_show(areas);
            stir();
        }
        if (worked || something_waits() || !left) return;
        if (headless())
            WaitForSingleObject(headless_wake, left);
        else
            desktop_wait(left);
        if (ms != INFINITE && timeGetTime() - begin >= ms && !something_waits()) return;
    }
}

i32 PostMessageA(HWND handle, u32 message, u64 what, i64 value)
{
    if (!window(handle)) return 0;
    post(handle, message, what, value);
    return 1;
}

i64 SendMessageA(HWND handle, u32 message, u64 what, i64 value)
{
    if (!window(handle)) return 0;
    // On the display thread this goes ahead of everything that is queued. Other threads queue the
    // message and wait for its turn.
    if (GetCurrentThreadId() == display_thread) return deliver({handle, message, what, value, nullptr, {}});
    const auto sent = std::make_shared<Sent>();
    sent->done = CreateEventA(nullptr, 0, 0, nullptr);
    enqueue({handle, message, what, value, sent, {}});
    WaitForSingleObject(sent->done, INFINITE);
    CloseHandle(sent->done);
    return sent->answer;
}

// Windows belong to the display thread alone; nothing waits for the others.
i32 PeekMessageA(MSG* message, HWND window, u32, u32, u32)
{
    if (GetCurrentThreadId() != display_thread) return 0;
    if (!headless()) desktop_wait(0);
    Message next;
    if (!next_message(next, window)) return 0;
    if (next.sent || next.work) {  // its sender waits, so it cannot stay in the caller's hands
        deliver(next);
        // Looks again with the same filter, as delivering may have changed the queue.
        return PeekMessageA(message, window, 0, 0, 0);
    }
    *message = {next.window, next.message, next.what, next.value};
    return 1;
}

i64 DispatchMessageA(const MSG* m) { return deliver({m->hwnd, m->message, m->wParam, m->lParam, nullptr, {}}); }

i32 MessageBeep(u32)
{
    if (headless())
        log_line("beeps", "beep");
    else
        on_display(desktop_beep, false);
    return 1;
}
