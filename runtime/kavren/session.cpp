// Signing in, the main menu, and what ends a session.
#include "kavren.h"

namespace host
{
namespace
{

std::atomic<bool> signed_in = false;

// What was typed into a prompt; the one under the cursor is still in the user's hands.
std::string typed(ctext label)
{
    PWS* pws = krt_pws();
    const u16 prompt = pmtlbl(label);
    if (!prompt) return {};
    return std::string(ctext(prompt == pws->G_prompt ? pws->G_kout : fdget(nullptr, prompt, 1)).line());
}

void forget_password()
{
    PWS* pws = krt_pws();
    const u16 shown = pmtlbl("PW");
    fdput(nullptr, shown, 1, "");
    if (shown == pws->G_prompt) nulls(pws->G_kout, sizeof pws->G_kout);
    nulls(pws->G_old_kout, sizeof pws->G_old_kout);
    if (shown) prompt(PF_VALUE, shown);
}

}  // namespace

// One sign-in and the work that follows it.
static void run_session(void*)
{
    PWS* pws = krt_pws();
    signed_in = false;
    screen(SCREEN_BY_NAME | SCREEN_WAIT, 0, 0, "LOGIN");
    PutPWS(pws);
    if (!signed_in) return;
    if (*gbl->G_station_id) entrypoint("dorvanelink", "ini_dorvanelink", "");  // it may have duties towards partners
    screen(SCREEN_BY_NAME, 0, 0, "VEROREZADIRUZA");
    PutPWS(pws);
}

void run_sessions(void*)
{
    krt_pws()->G_dbapl = gbl->G_dbapl;
    color_scheme(0);
    do {
        // A fault on this thread ends the session, not the system.
        if (pf_guard(run_session, nullptr, exception_trap)) gbl->restart = 1;
        if (gbl->restart) restart_session();
    } while (signed_in && !gbl->quit);
    close_database();
    close_frame();
}

}  // namespace host

using namespace host;

extern "C" void sign_in()
{
    PWS* pws = krt_pws();
    const std::string user = typed("ID");
    std::string password = typed("PW");
    const bool right = user_password_ok(user.c_str(), password.c_str());
    std::fill(password.begin(), password.end(), 0);
    forget_password();
    if (!right) {
        message(MSGF_TIMED, "User and password do not belong together.");
        pws->G_control |= GC_STAY;
        return;
    }
    fill_user(user.c_str());
    signed_in = true;
    pws->G_control |= GC_LEAVE;
}

extern "C" void sign_out()
{
    signed_in = false;
    krt_pws()->G_control |= GC_LEAVE;
}

// A screen has ended; its workspace is no longer looked at, and "GO" on its Task line starts a new session.
void idle_lock()
{
    PWS* pws = krt_pws();
    gbl->idle_lock = 1;
    pws->G_8control &= ~GC8_HOST_BUSY;
    if (pws->G_2control & GC2_RESTART) end_session();
}

static i32 pool_lock;
void lock_thread_pool(u16 on)
{
    if (!on) return pf_lock_free(&pool_lock);
    while (pf_lock_try(&pool_lock) & 1) Sleep(1);
}

ctext get_current_version() { return "9.0(A)"; }
