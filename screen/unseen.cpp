// A program at work on a screen that nobody sees. Its functions run there as on any other. And on one that is shown:
// there its user's thread does the work for it.
#include "internal.h"
#include "unseen.h"

bool krt_open_unseen(PWS* pws, ctext name)
{
    if (gbl->frame_handle)
        prepare_thread_screen(pws);
    else  // tests have no host
        pws->screenRCD = rctmp();
    pws->no_display = 1;
    pws->G_auto_mode = 10;  // programs ask less where nobody sits
    screen(SCREEN_BY_NAME | SCREEN_LOAD_ONLY, 1, 0, name);
    if (!pws->screenMMD) return false;
    pws->screenMMD->MMD_PWS = pws;
    cpn(krt_screen_name(name), pws->ScreenName, 79);
    load_screen_mods(pws->ScreenName);
    nullscreenarrays(pws->screenMMD);
    loadscrfuncs(pws->screenMMD);
    pws->G_sc_page = 1;
    pws->G_prompt = pws->G_fldlin = pws->exit_key = 1;
    if (!run_open_funcs(pws) || has(pws->G_control, GC_LEAVE)) return false;
    pws->G_action = EXIT_START;
    scr_exec(EXIT_START);
    return !has(pws->G_control, GC_LEAVE);
}

void krt_close_unseen(PWS* pws)
{
    clear(pws->G_control, GC_LEAVE | GC_PAGED);
    pws->exit_key = pws->G_action = EXIT_NONE;
    run_close_funcs(pws);
}

void krt_take_line_out(PWS* pws)
{
    constexpr u16 ctrl_del = KEY_CTRL_LEFT + 10;
    loadpmtfuncs(pws->screenMMD);
    cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
    pws->exit_key = EXIT_DELETE_LINE;
    pws->G_action = EXIT_DELETE_LINE;
    pws->G_lastkey = ctrl_del;
    if (has_prompt_lists(pws)) run_prompt_list(pws);
    if (pws->G_action == EXIT_DELETE_LINE) delete_line(pws);  // else its program has done it
}

// ---- Work for screens that are shown

namespace
{

struct Work {
    PWS* at;
    const std::function<void()>* work;
    enum { waiting, under_way, done } state = waiting;
};
std::mutex works_lock;
std::vector<Work*> works;
std::atomic<u32> works_waiting;  // keys are waited for everywhere, and rarely is there anything

Work* take_work(const PWS* pws, bool begins)
{
    if (!works_waiting) return nullptr;
    const std::lock_guard lock(works_lock);
    const auto mine = std::find_if(works.begin(), works.end(), [pws](const Work* w) { return w->at == pws; });
    if (mine == works.end()) return nullptr;
    Work* const work = *mine;
    if (begins) {
        work->state = Work::under_way;
        works.erase(mine);
        --works_waiting;
    }
    return work;
}

bool give_up(Work& work)  // false: it is under way, or done
{
    const std::lock_guard lock(works_lock);
    if (work.state != Work::waiting) return false;
    std::erase(works, &work);
    --works_waiting;
    return true;
}

struct Done {  // also when a function of the screen has ended in a fault
    explicit Done(Work& w) : work(w) { pf_hold(tell, &work); }
    ~Done()
    {
        pf_drop(&work);
        tell(&work);
    }
    Done(const Done&) = delete;
    Done& operator=(const Done&) = delete;
    static void tell(void* work)
    {
        const std::lock_guard lock(works_lock);
        static_cast<Work*>(work)->state = Work::done;
    }
    Work& work;
};

}  // namespace

bool krt_has_work(const PWS* pws) { return take_work(pws, false); }

bool krt_at_screen(PWS* shown, const std::function<void()>& work)
{
    Work given{shown, &work};
    const InUse alive(shown);
    {
        const std::lock_guard lock(works_lock);
        works.push_back(&given);
        ++works_waiting;
    }
    SetEvent(shown->event_handle[0]);
    const auto is_done = [&] {
        const std::lock_guard lock(works_lock);
        return given.state == Work::done;
    };
    while (!is_done()) {
        const bool is_left = gbl->quit == 3 || !shown->app_handle || has(shown->G_9control, GC9_TEARDOWN);
        if (is_left && give_up(given)) return false;
        pause_ms(1);
    }
    return true;
}

bool carry_out_work(PWS* pws)
{
    Work* const work = take_work(pws, true);
    if (!work) return false;
    const Done done(*work);
    const u16 prompt = pws->G_prompt, line = pws->G_fldlin;
    clear(pws->G_control, GC_STAY);
    (*work->work)();
    PutPWS(pws);
    if (!has(pws->G_control, GC_STAY)) {  // else a function has sent the cursor somewhere
        pws->G_prompt = prompt;
        pws->G_fldlin = line;
    }
    pws->G_action = EXIT_NONE;
    pws->l_flag &= u16(~ED_TOUCHED);  // its user has typed nothing
    pws->l_edit = 1;
    set(pws->G_control, GC_STAY | GC_REPAINT);
    return true;
}
