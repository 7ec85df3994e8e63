// Checks that are printed as soon as they are filed, on the form that the print key uses too.
#include "cashout.h"

using namespace document;

namespace
{

constexpr char form[] = "iat116", form_screen[] = "IAT116";
constexpr u32 asks_first = 0x400000;  // GC8_: the form wants to know whether the paper is in
constexpr int patience = 30000;       // ms

// The form's screen once it has a window; null when the run ended or the user broke off.
PWS* wait_for_form(PWS* pws)
{
    for (int waited = 0; waited < patience && !ctrlc() && gbl->quit != 3; waited += 10) {
        PWS* const child = pws->childPWS;
        if (child && cmpbn(child->ScreenName, form_screen) == 0 && child->app_handle) return child;
        pause_ms(10);
    }
    return nullptr;
}

void press_keys(PWS* pws, PWS* child)
{
    const InUse alive(child);
    PutPWS(child);
    put_auto_spec_key(child, KEY_PRINT);
    pause_ms(100);
    if (child->G_8control & asks_first) put_auto_data(child, "Y");
    put_auto_spec_key(child, KEY_QUIT);
    while (child->app_handle && gbl->quit != 3) pause_ms(10);
    pause_ms(250);
    PutPWS(pws);
}

}  // namespace

void print_at_once(Posting& m)
{
    PWS* pws = m.pws;
    uchar wanted[100];
    if (block()->savscreen || !srhc(get_pref(nullptr, -1, "PIM", wanted), '1')) return;
    cpn(form, pws->G_arg, 99);
    pws->launch_run = 1;
    reset_ctrlc();
    gbl->G_rcusr1 = 0;
    run();
    if (gbl->G_rcusr1) return;  // there is no such form, and the user knows
    if (PWS* child = wait_for_form(pws))
        press_keys(pws, child);
    else
        message(MSGF_NOTE | MSGF_LOG, "The check is filed, but was not printed.");
}
