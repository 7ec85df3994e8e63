// A program at work on a screen that nobody sees. Its functions run there as on any other.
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
