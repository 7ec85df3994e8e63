// What prefstore offers to screens and other libraries.
#include "exports.h"
#include "paper_rights.h"

// A program that is refused takes boxes away and ends: its user reads the notice first.
static int priv_ok_for_program(u32 areas, int function, int bits)
{
    auto& control = krt_pws()->G_control;
    const bool tells = !(control & GC_QUIET);
    {
        const WithBits quiet(control, GC_QUIET);
        if (bits == RIGHT_REPORT ? may_print(areas, function) : priv_ok(areas, function, bits) != 0) return 1;
    }
    if (tells) message(MSGF_NOTE | MSGF_LOG, why_refused());
    return 0;
}

static const krt_export table[] = {
    SERVICE(101, get_pref),
    {102, "priv_ok", reinterpret_cast<void (*)()>(priv_ok), false,
     script::caller<priv_ok_for_program>(priv_ok_for_program)},
    {103, "user_password_ok", reinterpret_cast<void (*)()>(user_password_ok), false,
     nullptr},  // no guessing by scripts
};
EXPORTS("prefstore", 159, 159, table)
