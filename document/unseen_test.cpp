// A screen that nobody sees, for the tests of this folder: nothing is painted, everything is allowed.
#include <dlfcn.h>
#include "data.h"
#include "print.h"
#include "screen.h"

char ending = 'D';  // what the clerk answers
int questions = 0;  // that he was asked, and answered No

extern "C" {
[[gnu::visibility("default")]] PWS* krt_pws()  // the screen engine's own: these programs have a screen, and threads
{
    static const auto real = reinterpret_cast<PWS* (*)()>(dlsym(RTLD_NEXT, "krt_pws"));
    return real();
}
[[gnu::visibility("default")]] int priv_ok(u32, int, int) { return 1; }
[[gnu::visibility("default")]] u16 noyes(u32, ctext, u16, u16)
{
    ++questions;
    return 0;
}
[[gnu::visibility("default")]] uchar qd(uchar*) { return uchar(ending); }
[[gnu::visibility("default")]] uchar qvd(uchar*) { return uchar(ending); }
[[gnu::visibility("default")]] uchar qud(uchar*) { return uchar(ending); }
[[gnu::visibility("default")]] uchar* get_current_printer_name()
{
    static uchar name[] = "Office";
    return name;
}
[[gnu::visibility("default")]] void load_defaults(ushort) {}
[[gnu::visibility("default")]] void prompt(u32, ushort) {}
[[gnu::visibility("default")]] void unhelp() {}
[[gnu::visibility("default")]] void redisplay() {}
[[gnu::visibility("default")]] void vanish(i16, i16) {}
[[gnu::visibility("default")]] void swap_page(ushort) {}
[[gnu::visibility("default")]] void set_menu_text(ctext) {}
}
