#include "enlarged.h"

namespace document
{

void enlarge(Kept& m, const EnlargedText& what, u16& from)
{
    if (from) return put_enlarged(m, what, from);
    PWS* const pws = m.pws;
    const bool in_text = pws->G_prompt == what.text;
    const u16 line = in_text ? pws->G_fldlin : u16(1), top = in_text ? get_topline(what.text) : u16(0);
    from = page(0);
    fdput(nullptr, what.large, 0, fdget(nullptr, what.text, 0));
    page(what.page);
    go_to(pws, what.large, line);
    if (top) put_topline(what.large, top);
}

void put_enlarged(Kept& m, const EnlargedText& what, u16& from)
{
    if (!from) return;
    const std::string text(ctext(fdget(nullptr, what.large, 0)).whole());
    const bool is_changed = text != ctext(fdget(nullptr, what.text, 0)).whole();
    if (is_changed && (m.pws->G_control |= GC_CHANGED, !change_refused(m))) fdput(nullptr, what.text, 0, text.c_str());
    page(std::exchange(from, u16(0)));
    put_topline(what.large, 0);
    go_to(m.pws, what.text);
    m.pws->G_action = EXIT_NONE;
}

}  // namespace document
