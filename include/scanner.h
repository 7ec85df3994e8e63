// A scanner is a keyboard that types fast and ends with Enter; some begin each code with a character of their own. What
// it reads is an item's code or it isn't, and that is asked here, by fields and lists alike.
#pragma once
#include "print.h"
#include "rec/screen.h"
#include "walk.h"

// With which a scanner begins its codes, when they end a field with these keys: what it reads is for sale there. 0 = it
// is no more than typed.
inline char scan_lead_among(const PWS* pws, ctext exits)
{
    const char lead = scan_lead_of(pws->ptrs);
    return lead && srhc(exits, uchar(lead)) ? lead : char(0);
}
inline char scan_lead_at(const PWS* pws, u16 prompt)
{
    return scan_lead_among(pws, fdget(pws->screenMMD, rec::screen::exits, prompt));
}

// By its number before any other code that it has. 0 = no item bears this one.
inline DMA item_with_code(u16 dbcur, const std::string& code)
{
    const GBL* const global = KRT_get_global();
    const DMA item = find_text(dbcur, global->invix1[dbcur], code.c_str());
    return item ? item : find_text(dbcur, global->invix3[dbcur], code.c_str());
}

inline bool is_code_of_item(u16 dbcur, const std::string& code)  // DRILL.S1 is a drill
{
    return item_with_code(dbcur, code) || item_with_code(dbcur, code.substr(0, code.find('.')));
}
