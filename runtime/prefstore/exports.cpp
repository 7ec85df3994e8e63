// What prefstore offers to screens and other libraries.
#include "exports.h"

static const krt_export table[] = {
    SERVICE(101, get_pref),
    SERVICE(102, priv_ok),
    {103, "user_password_ok", reinterpret_cast<void (*)()>(user_password_ok), false,
     nullptr},  // no guessing by scripts
};
EXPORTS("prefstore", 159, 159, table)
