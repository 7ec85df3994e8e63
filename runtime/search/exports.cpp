// What search offers to screens and other libraries.
#include "exports.h"

// The casts choose among overloads, which a bare name could not do: the forms listed here end with
// two u32 arguments.
static const krt_export table[] = {
    SERVICE(101, search_setup),
    SERVICE_AS(102, "stkeyEX", static_cast<void (*)(SRH*, ctext, u32, u32)>(stkeyEX)),
    SERVICE_AS(103, "srch_keyEX", static_cast<u16 (*)(SRH*, u16, u16, uchar*, u32, u32)>(srch_keyEX)),
    SERVICE(104, mch),
    SERVICE(105, mch_gl),
    SERVICE(106, mch_inv),
    SERVICE(107, is_var_prompt),
    SERVICE(108, clrkey),
    SERVICE(109, vue),
};
EXPORTS("search", 160, 160, table)
