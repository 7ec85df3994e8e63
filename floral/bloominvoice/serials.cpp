// The screen that collects scanned serial numbers: a price, and codes.
#include "bloominvoice.h"
#include "print.h"

using namespace trade;

namespace bloominvoice
{

constexpr u16 shown_price = 3, scanned_codes = 4;

void serial_ini()
{
    PWS* const pws = krt_pws();
    if (!Invoice::started() || !pws->parentPWS) return;
    PutPWS(pws->parentPWS);
    const std::string price = text_in(nullptr, Invoice::started()->pmt.p_UP);
    PutPWS(pws);
    set(shown_price, price.c_str());
}

void serial_bar_code()
{
    const PWS* const pws = krt_pws();
    const char lead = scan_lead_of(pws->ptrs);
    if (lead && pws->G_kout[0] == u8(lead)) set_line(pws->G_prompt, pws->G_fldlin, pws->G_kout + 1);
}

void serial_file()
{
    unhelp();
    krt_pws()->G_control |= GC_LEAVE;
}

void serial_quit()
{
    fddel(nullptr, scanned_codes, 0);
    serial_file();
}

}  // namespace bloominvoice
