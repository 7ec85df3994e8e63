// The threads that screens run on. Each serves one screen after the other and lives until the system ends.
#include "host.h"
#include "start.h"
#include "print.h"
#include "waiting_events.h"

constexpr u16 pool_size = 100;  // slots in GBL

namespace
{
struct Slot {
    Handoff screen;
    std::atomic<bool> pending;  // until the thread has copied it
};

// Changes of the pool members of GBL.
class PoolLock
{
public:
    PoolLock() { lock_thread_pool(1); }
    ~PoolLock() { lock_thread_pool(0); }
};

class ScreenThread
{
public:
    explicit ScreenThread(u16 slot) : slot(slot) {}
    void serve();
    void leave_pool();

private:
    u16 slot;
    PWS* pws = nullptr;
    bool run_is_lent = false;  // the report belongs to the caller, who waits for us

    bool wait_for_screen();
    void take_over();
    void run();
    void tear_down();
    void wait_for_run() const;
    void be_free();
};
}  // namespace
static Slot slots[pool_size];

void fresh_value_record(PWS* pws)
{
    if (pws->screenRCD && pws->screenRCD->MMD_PWS == pws)
        rcclr(pws->screenRCD);
    else
        pws->screenRCD = rctmp();
}

static void run_body(void* body) { reinterpret_cast<void (*)()>(body)(); }
bool run_guarded(void (*body)()) { return !pf_guard(run_body, reinterpret_cast<void*>(body), exception_trap); }

void close_window(PWS* pws, HWND next)
{
    const HWND window = pws->app_handle;
    if (!window) return;
    post_message(window, pws, WM_COMMAND, HOST_CLOSE, next);
    while (pws->app_handle == window && gbl->quit != 3) pause_ms(1);
}

// A caller waits for the screen it opened last, never for a list that closes while that one is still being made.
void release_waiting_parent(PWS* pws)
{
    ChainLock chain;  // the parent may be on its way out
    PWS* parent = pws->parentPWS;
    if (!parent || parent->childPWS != pws || !pws->ParentWaitingForScreenExit.exchange(0)) return;
    parent->waited_results = thread_results();
    parent->waiting_for_screen_exit = 0;
    if (parent->event_handle[0]) SetEvent(parent->event_handle[0]);
}

// The host's window is there within moments, or never: programs that only file have none.
static void wait_for_host(const std::function<bool()>& is_there)
{
    for (u32 ms = 1; !is_there() && gbl->quit != 3; ms = std::min(2 * ms, 250u)) Sleep(ms);
}

// What every workspace needs before a screen can run in it.
void prepare_thread_screen(PWS* pws)
{
    if (!has(gbl->G_control, GBL_MENU_UP)) {
        wait_for_host([] { return gbl->template_handle != 0; });
        pws->app_handle = gbl->template_handle.load();
    }
    if (!pws->hDC) {
        wait_for_host([] { return gbl->screenDC != 0; });
        pws->screenDC = pws->hDC = gbl->screenDC;
    }
    {
        LockWord keys(pws->key_lock);
        pws->kput_ptr = pws->kctrl_buf[0] = pws->kchar_buf[0] = 0;
    }
    pws->kctrl = pws->kchar = 0;
    pws->autofill_lock = 0;
    pws->G_auto_buf = nullptr;
    pws->screenPC = gbl->G_default_PC.load();
    pws->G_mouse_menu = pws->G_drag_prompt = pws->G_mouse_touching = pws->G_mouse_pressing = pws->G_mouse_prompt = 0;
    pws->screenRCD = rctmp();
    pws->window_handle = pws->app_handle;

    clear(pws->G_control, GC_PAGED | GC_STAY | GC_LINE_BACK);
    clear(pws->G_1control, GC1_PAINTED);
    clear(pws->G_2control, GC2_NO_SCREEN_MESSAGE | GC2_REPORT_VIEW | GC2_HOME_END_LEAVE | GC2_STOP | GC2_SINGLE_CLICKS);
    clear(pws->G_3control, GC3_PRINTER_METRICS);
    clear(pws->G_7control, GC7_IN_PLACE | GC7_HOLD_SCREEN);
    clear(pws->G_8control, GC8_HOLD_LISTS | GC8_STARTING);
    clear(pws->G_9control, GC9_TEARDOWN);

    if (!pws->font_names[0][0]) ucl(cpn(gbl->G_system_font, pws->font_names[0], 31));
    set(pws->G_3control, GC3_REBUILD_FONTS);
    add_font(nullptr);
    zap_current_pen();
    want_font(pws->hDC, gbl->G_colors[0], 0, 0, gbl->G_font_size, 0);
    zap_current_pen();

    if (!pws->event_handle[0]) pws->event_handle[0] = CreateEventA(nullptr, 0, 0, nullptr);
    if (gbl->main_menu_handle) pws->app_handle = 0;
    if (!pws->G_dbapl) pws->G_dbapl = gbl->G_dbapl ? gbl->G_dbapl : gbl->db_number[1];
    set_thread_dbcur(pws->G_dbapl);
    pf_timeb now;
    _ftime64_s(&now);
    pws->new_screen_pause = u32(now.time * 1000 + now.millitm + 250);
}

bool ScreenThread::wait_for_screen()
{
    while (gbl->quit != 3) {
        const u32 woken = WaitForSingleObject(gbl->thread_event[slot], 1000);
        if (woken == WAIT_SIGNALLED && slots[slot].pending && gbl->quit != 3) return true;
    }
    return false;
}

void ScreenThread::take_over()
{
    Handoff& screen = slots[slot].screen;
    PWS* parent = screen.parent;
    pws = CreatePWS(parent);
    raise_use(pws);
    thread_results() = screen.words;
    pws->screenMMD = screen.record;
    pws->screenMMD->MMD_PWS = pws;
    cpn(screen.name, pws->ScreenName, 79);
    pws->ScreenType = screen.flags;
    pws->G_window_w = gbl->G_window_w;
    pws->G_window_d = gbl->G_window_d;
    if (screen.flags & SCREEN_POPUP) {
        cpbuf(parent->popup_rect, pws->popup_rect, sizeof pws->popup_rect);
        pws->window_style = parent->window_style;
        pws->launch_run = 1;
        cpbuf(parent->s_hot_print, pws->s_hot_print, sizeof pws->s_hot_print);  // it offers papers of what stands there
        cpbuf(parent->e_hot_print, pws->e_hot_print, sizeof pws->e_hot_print);
        pws->hot_print_type = parent->hot_print_type;
        pws->x_adj = parent->x_adj.load();  // its place was measured in the opener's size
        pws->y_adj = parent->y_adj.load();
    } else {
        u16 across, down, lines;
        krt_opening_scale(&across, &down, &lines);
        pws->can_stretch = len(fdget(screen.record, rec::screen::stretch, 1)) != 0;
        pws->more_lines = pws->can_stretch ? lines : 0;
        pws->x_adj = across;
        pws->y_adj = down;
    }
    run_is_lent = take(parent->G_8control, GC8_HAND_RUN_STATE) && screen.keeps_run;
    if (run_is_lent) pws->stt = parent->stt;
    if (parent->inherited_mark) pws->inherited_mark = 1;
    pws->ParentWaitingForScreenExit = parent->waiting_for_screen_exit != 0;
    if (take(parent->G_8control, GC8_PLACE_POPUP)) set(pws->G_8control, GC8_POPUP_PLACED);
    if (screen.keeps_sysop) set(pws->G_4control, GC4_SYSOP_KEPT);
    slots[slot].pending = false;  // from here on the caller goes its own way
}

void ScreenThread::run()
{
    prepare_thread_screen(pws);
    gbl->caret_on = 0;
    if (*pws->ScreenName) {
        uchar name[100]{};
        load_screen_mods(cpn(pws->ScreenName, name, 99));
    }
    if (gbl->quit) return;
    raise_use(pws);
    if (!run_guarded(scrnexec)) set(pws->G_2control, GC2_CLOSE_ASKED);  // what is typed by now is for no other screen
    lower_use(pws);
}

// A report that still runs for this screen works in its memory.
void ScreenThread::wait_for_run() const
{
    run_static* run = pws->stt;
    if (!run || run_is_lent) return;
    auto use = [run](i16 by) {
        LockWord lock(gbl->in_use_lock);
        run->use_count = i16(run->use_count + by);
    };
    use(1);
    while (run->busy && gbl->quit != 3) pause_ms(1);
    use(-1);
}

void ScreenThread::tear_down()
{
    set(pws->G_9control, GC9_TEARDOWN);
    free_drawing_lock(pws);
    idle_lock();
    while (has(pws->G_8control, GC8_HOST_BUSY) && gbl->quit != 3) pause_ms(1);
    if (pws->hDC) SelectClipRgn(pws->hDC, 0);
    if (pws->G_hlpmsgMMD) unhelp();
    while (has(pws->G_8control, GC8_HOLD_LISTS) && gbl->quit != 3) pause_ms(1);
    if (pws->clip_region) DeleteObject(std::exchange(pws->clip_region, 0));
    close_database();
    if (!has(pws->G_2control, GC2_WINDOW_READY)) krt_no_screen_comes(pws);
    close_window(pws, next_screen(pws));
    release_window_images(pws);  // two megabytes, and the workspace still lives for a while
    gbl->idle_lock = 0;
    wait_for_run();
    clear(pws->G_7control, GC7_POPUP);
    pws->needs_repaint = 0;
}

void ScreenThread::be_free()
{
    PoolLock pool;
    gbl->thread_available[slot] = 1;
    ++gbl->threads_are_available;
}

void ScreenThread::serve()
{
    while (wait_for_screen()) {
        take_over();
        run();
        tear_down();
        be_free();
        reg_screen_tracker(1, pws->ScreenName);
        release_waiting_parent(pws);
        lower_use(std::exchange(pws, nullptr));
        CleanupPWS();
    }
}

// At the end of the system, or after an error outside every screen: nobody may wait for this thread any more.
void ScreenThread::leave_pool()
{
    slots[slot].pending = false;
    if (PWS* left = std::exchange(pws, nullptr)) {
        set(left->G_9control, GC9_TEARDOWN);
        close_window(left);
        release_waiting_parent(left);
        lower_use(left);
    }
    PoolLock pool;
    if (gbl->thread_available[slot].exchange(0)) --gbl->threads_are_available;
    CloseHandle(std::exchange(gbl->thread_event[slot], 0));
    --gbl->thread_pool_count;
}

// The log after an error tells where each thread was.
static void list_trace(krt_trace* instead_of, krt_trace* trace)
{
    krt_lock_threads(1);
    const auto place = std::find(std::begin(gbl->trace_table), std::end(gbl->trace_table), instead_of);
    if (place != std::end(gbl->trace_table)) *place = trace;
    krt_lock_threads(0);
    if (gbl->tls_trace_handle) TlsSetValue(gbl->tls_trace_handle, trace);
}

static u32 serve_screens(void* number)
{
    krt_trace trace{};
    trace.function[0] = TRACE_SCREEN;
    trace.depth = 1;
    list_trace(nullptr, &trace);
    ScreenThread thread{u16(reinterpret_cast<std::uintptr_t>(number))};
    pf_guard([](void* t) { static_cast<ScreenThread*>(t)->serve(); }, &thread, exception_trap);
    thread.leave_pool();
    list_trace(&trace, nullptr);
    return 0;
}

static bool start_thread(u16 slot)
{
    gbl->thread_event[slot] = CreateEventA(nullptr, 0, 1, nullptr);
    ++gbl->thread_pool_count;
    const HANDLE thread =
        CreateThread(nullptr, 0, serve_screens, reinterpret_cast<void*>(std::uintptr_t(slot)), 0, nullptr);
    if (CloseHandle(thread)) return true;
    CloseHandle(std::exchange(gbl->thread_event[slot], 0));
    --gbl->thread_pool_count;
    return false;
}

static i32 choose_slot(const Handoff& screen)
{
    PoolLock pool;
    i32 free = -1, unused = -1;
    for (i32 i = pool_size - 1; i >= 0; --i) {
        if (gbl->thread_available[i]) free = i;
        if (!gbl->thread_event[i]) unused = i;
    }
    const i32 slot = free >= 0 ? free : unused;
    if (slot < 0) return -1;
    slots[slot].screen = screen;
    slots[slot].pending = true;
    if (free >= 0) {
        gbl->thread_available[slot] = 0;
        --gbl->threads_are_available;
        SetEvent(gbl->thread_event[slot]);
    } else if (!start_thread(u16(slot))) {
        slots[slot].pending = false;
        return -1;
    }
    return slot;
}

bool hand_to_pool(const Handoff& screen)
{
    const i32 slot = choose_slot(screen);
    if (slot < 0) return false;
    while (slots[slot].pending && gbl->quit != 3) Sleep(1);
    return true;
}
