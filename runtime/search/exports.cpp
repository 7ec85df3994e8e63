#include "exports.h"

constexpr void (*set_keys)(SRH*, ctext, u32, u32) = stkeyEX;
constexpr u16 (*offer_key)(SRH*, u16, u16, uchar*, u32, u32) = srch_keyEX;

static const krt_export table[] = {
    SERVICE(101, search_setup),
    SERVICE_AS(102, "stkeyEX", set_keys),
    SERVICE_AS(103, "srch_keyEX", offer_key),
    SERVICE(104, mch),
    SERVICE(105, mch_gl),
    SERVICE(106, mch_inv),
    SERVICE(107, is_var_prompt),
    SERVICE(108, clrkey),
    SERVICE(109, vue),
};
EXPORTS("search", 160, 160, table)
