// Who prints what a form makes of documents.
#pragma once
#include "rights.h"

// Who makes documents of a kind hands them out. The lists of their area, with what all have sold, are another right, and
// so are the documents of others for who is limited to his own: a form prints whatever numbers are typed.
inline bool may_print(u32 area, int function)
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    const Right own{area, function};
    return priv_ok(area, 0, RIGHT_REPORT) ||
           (function && !priv_ok(area, function, RIGHT_LIMITED) &&
            has_right(own == rights::sales_invoices ? rights::sales : own, RIGHT_ADD | RIGHT_REPORT));
}
