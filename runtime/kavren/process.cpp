// The life of the process: start, message loop, end.
#include "kavren.h"
#include <unistd.h>

namespace host
{
namespace
{

constexpr u32 clock_step = 250, longest_end = 10000;

std::atomic<HWND> asked = 0;                // the screen that may still call the end off
std::atomic<bool> another_session = false;  // what follows when no screen is left
std::atomic<bool> asked_again = false;      // the close box was clicked once more

bool pool_is_idle()
{
    lock_thread_pool(1);
    const bool idle = gbl->threads_are_available >= gbl->thread_pool_count;
    lock_thread_pool(0);
    return idle;
}

// Who waits for another screen's answer can't be asked: that one comes first, wherever its window lies.
HWND first_to_ask()
{
    const HWND newest = newest_screen();
    const PWS* pws = newest ? who_answers(workspace_of(newest)) : nullptr;
    return pws && pws->app_handle ? HWND(pws->app_handle) : newest;
}

// One screen after the other, the newest first. The user may stay in one that has unsaved work.
void ask_screens()
{
    const HWND next = first_to_ask();
    if (!next && another_session) {
        gbl->restart = 1;
        gbl->G_control |= GBL_END_MENU;
        gbl->quit = 0;
        return;
    }
    if (!next) {
        gbl->quit = ending;
        gbl->G_control |= GBL_END_MENU;
        return;
    }
    PWS* pws = workspace_of(next);
    const bool insists = asked_again.exchange(false);
    if (gbl->cur_displayPWS != pws) ShowWindow(next, 1);  // its question must not stand behind another screen
    if (next != asked) {
        asked = next;
        ask_to_leave(next);
    } else if (pws && !(pws->G_2control & GC2_CLOSE_ASKED)) {
        if (pws->in_wait) gbl->quit = 0;
    } else if (insists && pws && pws->G_8control & GC8_QUESTION_WAITS)
        ask_to_leave(next);  // the question came up behind the first click, and took it for typing
}

void wake_pool()
{
    lock_thread_pool(1);
    for (u16 n = 0; n < gbl->thread_pool_count; ++n)
        if (gbl->thread_event[n]) SetEvent(gbl->thread_event[n]);
    lock_thread_pool(0);
}

void run_loop()
{
    bool ends = false;
    u32 since = 0;
    // Companies are closed behind this loop, under whoever still reads them.
    const auto somebody_works = [] { return gbl->thread_pool_count || krt_works_apart(); };
    while (!ends || (somebody_works() && timeGetTime() - since < longest_end)) {
        pf_pump(gbl->quit || gbl->restart ? 20 : clock_step);
        keep_time();
        give_up_late_screens();
        change_caret();
        if (gbl->restart) stop_screens();
        if (gbl->quit == 1)
            ask_screens();
        else
            asked = 0;
        if (gbl->quit != ending) continue;
        if (!std::exchange(ends, true)) since = timeGetTime();
        wake_pool();
        stop_screens();
    }
}

}  // namespace

PWS* who_answers(PWS* pws)
{
    while (pws && pws->waiting_for_screen_exit && pws->childPWS && pws->childPWS->app_handle) pws = pws->childPWS;
    return pws;
}

// Whoever has stayed is asked again, also when the loop hasn't come round since: his next click would do nothing.
static void begin_to_end(bool with_another_session)
{
    if (gbl->quit) {
        asked_again = true;
        return;
    }
    another_session = with_another_session;
    asked = 0;
    gbl->quit = 1;
}

void close_frame() { begin_to_end(false); }
void end_session() { begin_to_end(true); }

// The main menu is gone and every screen is leaving: what is left of the old session ends before the new one.
void restart_session()
{
    for (u32 round = 0; round < longest_end && !pool_is_idle(); ++round) Sleep(1);
    gbl->G_control &= ~(GBL_MENU_UP | GBL_MENU_BUILT | GBL_END_MENU);
    gbl->G_userID[0] = 0;
    gbl->restart = 0;
}

}  // namespace host

using namespace host;

i32 krt_host_start(i32 argc, char** argv)
{
    const i32 started = pf_start(argc, argv);
    if (started == 1) std::fprintf(stderr, "kavren: there is no display here\n");
    if (started) return 1;
    fill_globals();
    if (!open_databases() || !make_windows()) return 1;
    pf_test_extend(probe);
    krt_thread(TRACE_PRINTER_LIST, nullptr, list_printers, nullptr);
    krt_thread(TRACE_START, nullptr, run_sessions, nullptr);
    run_loop();
    pf_keep_size();
    krt_close_databases();
    std::fflush(nullptr);
    _exit(0);  // threads that still wait for something have nothing left to write
}
