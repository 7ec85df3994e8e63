// What nobody can read on a screen, and what must be found again later.
#include "error.h"
#include "unseen.h"
#include <dlfcn.h>

namespace
{

i32 windows_lock;
std::map<u16, std::vector<std::string>> windows;  // lines of the compiler's message windows

void log_fault(u32 code, void* place)
{
    Dl_info where{};
    char line[400];
    if (place && dladdr(place, &where) && where.dli_fname) {
        const char* file = std::strrchr(where.dli_fname, '/');
        std::snprintf(line, sizeof line, "Fault %X in %s at %zx %s", code, file ? file + 1 : where.dli_fname,
                      size_t(static_cast<char*>(place) - static_cast<char*>(where.dli_fbase)),
                      where.dli_sname ? where.dli_sname : "");
    } else {
        std::snprintf(line, sizeof line, "Fault %X", code);
    }
    pf_log(line);
}

void log_trace()
{
    const auto* trace = static_cast<krt_trace*>(gbl->tls_trace_handle ? TlsGetValue(gbl->tls_trace_handle) : nullptr);
    if (!trace) return;
    std::string line = "Functions under way:";
    for (u16 i = 0; i < trace->depth && i < std::size(trace->function); ++i)
        line += " " + std::to_string(trace->function[i]) + "/" + std::to_string(trace->position[i]);
    pf_log(line.c_str());
}

i32 telling;  // one after the other: the next text would take the place of one that nobody has read

bool shows_box(PWS* pws)
{
    const DrawingLock drawing(pws);  // a question whose buttons are painted now looks as if it were none
    return pws->G_hlpmsgMMD;
}

// Its window comes or goes in this moment, and another screen may be in front in the next.
bool comes_or_goes(const PWS* pws) { return !pws->app_handle || pws->G_9control & GC9_TEARDOWN; }

// What comes ten times a second while nobody reads it is told once; what no longer holds is taken out.
i32 untold_lock;
std::vector<std::string>& untold = *new std::vector<std::string>;  // in their order; lives as long as the last thread

bool still_holds(const std::string& text)
{
    const LockWord guard(untold_lock);
    return std::ranges::find(untold, text) != untold.end();
}

bool has_others_before(const std::string& text)
{
    const LockWord guard(untold_lock);
    const auto place = std::ranges::find(untold, text);
    return place != untold.end() && place != untold.begin();
}

struct ToTell {
    u32 flags;
    std::string text;

    ~ToTell()
    {
        const LockWord guard(untold_lock);
        std::erase(untold, text);
    }
};

// A screen at work on a key may be about to leave, and takes its boxes along. Nobody has read them before it waits for
// the next key.
bool stays_there(PWS* front, const MMD* box)
{
    const auto is_pressed = [front] { return (front->G_12control & GC12_PRESSED) != 0; };
    while (!front->in_wait && !is_pressed() && gbl->cur_displayPWS == front && gbl->quit != 3) pause_ms(5);
    return front->G_hlpmsgMMD == box || is_pressed() || gbl->quit == 3;
}

// What its user is asked on the screen in front comes first: the key that puts this text away would answer it. False:
// there is none that shows it.
bool tell_in_front(const ToTell& told)
{
    constexpr u32 patience_ms = 2000;  // many are quiet for a moment, while they look something up
    while (has_others_before(told.text) && gbl->quit != 3) pause_ms(5);
    const LockWord turn(telling);
    for (u32 quiet_ms = 0; quiet_ms < patience_ms;) {
        PWS* const front = gbl->quit == 3 ? nullptr : gbl->cur_displayPWS.load();
        if (!front) return false;
        const InUse alive(front);
        if (comes_or_goes(front) || shows_box(front)) {
            pause_ms(20);
            continue;
        }
        if (!still_holds(told.text)) return true;
        PutPWS(front);
        front->G_12control &= ~GC12_PRESSED;
        const MMD* const box = errmsg(told.flags | MSGF_BOX_STAYS, told.text.c_str());
        if (box && stays_there(front, box)) return true;
        if (!box) quiet_ms += 20;
        pause_ms(20);
    }
    return false;
}

// A failed screen is torn down now; its user reads about it on the one that comes to the front, or in the frame.
void tell_user(void* given)
{
    const std::unique_ptr<ToTell> told(static_cast<ToTell*>(given));
    constexpr u32 teardown_ms = 500;
    if (told->flags & MSGF_SERIOUS) pause_ms(teardown_ms);
    if (!tell_in_front(*told) && gbl->quit != 3 && still_holds(told->text))
        MessageBoxA(gbl->frame_handle, told->text.c_str(), "Quenvale", MB_OK);
}

}  // namespace

static thread_local Hearing* hearing;
void krt_hear(Hearing* given) { hearing = given; }
Hearing* krt_hearing() { return hearing; }

std::string words_of(ctext text)
{
    std::string words(text.whole());
    if (words.starts_with('?') || words.starts_with('!')) words.erase(0, 1);
    return words;
}

bool is_heard(ctext text)
{
    if (hearing && text.given()) hearing->said += words_of(text) + "\n";
    return hearing;
}

static void tell_later(u32 flags, const std::string& text)
{
    {
        const LockWord guard(untold_lock);
        if (std::ranges::find(untold, text) != untold.end()) return;
        untold.push_back(text);
    }
    std::unique_ptr<ToTell> given(new ToTell{flags, text});
    if (krt_thread(TRACE_LOOP, nullptr, tell_user, given.get())) given.release();
}

static thread_local std::vector<std::string>* overheard;
void krt_overhear(std::vector<std::string>* told) { overheard = told; }

void tell_later(const std::string& text)
{
    if (overheard) overheard->push_back(text);
    tell_later(MSGF_SERIOUS | MSGF_ATTENTION, text);
}

void krt_tell_user(ctext text)
{
    pf_log(std::string(text.whole()).c_str());
    tell_later(MSGF_NOTE, std::string(text.whole()));
}

void krt_tell_no_more(ctext text)
{
    const LockWord guard(untold_lock);
    std::erase(untold, std::string(text.whole()));
}

void write_log(u32 flags, ctext text)
{
    if (!(flags & (MSGF_LOG | MSGF_SERIOUS)) && screen_of_thread()) return;
    pf_log(std::string(text.whole()).c_str());
}

i32 exception_trap(u32 code, void* pointers)
{
    forget_painting();
    log_fault(code, pointers);
    log_trace();
    krt_rollback();
    const PWS* pws = screen_of_thread();
    std::string name = pws ? std::string(ctext(pws->ScreenName).line()) : std::string();
    const std::string text = "The program " + name + " was stopped by an error. Nothing of the last step was saved.";
    pf_log(text.c_str());
    if (pws) tell_later(text);
    return 1;
}

// Two versions of one library in one process come from a half-finished update.
void version_error(ctext version, ctext module)
{
    static i32 lock;
    static std::map<std::string, std::string>& known = *new std::map<std::string, std::string>;
    const std::string name(module.line()), number(version.line());
    LockWord guard(lock);
    const auto [place, is_new] = known.emplace(name, number);
    if (!is_new && place->second != number)
        pf_log(("Two versions of " + name + ": " + place->second + " and " + number).c_str());
}

// Each workspace has one window, from its first compilation on.
u16 message_window_ini()
{
    static std::atomic<u16> given;
    ini_G_error();
    error_static& own = *krt_pws()->ers;
    if (!own.window || own.owner != krt_pws()) own = {krt_pws(), ++given};
    return own.window;
}

void message_window(u16 window, ctext text)
{
    constexpr size_t lines_shown = 12;
    if (!window) return pf_log(std::string(text.whole()).c_str());
    std::string all;
    {
        LockWord lock(windows_lock);
        std::vector<std::string>& lines = windows[window];
        lines.emplace_back(text.line());
        for (size_t i = lines.size() > lines_shown ? lines.size() - lines_shown : 0; i < lines.size(); ++i)
            all += (all.empty() ? "" : "\xFE") + lines[i];
    }
    errmsg(MSGF_BOX_STAYS | MSGF_WARNING, all.c_str());
}

void message_window_reset(u16 window)
{
    {
        LockWord lock(windows_lock);
        if (!windows.erase(window)) return;
    }
    unhelp();
}
