// Marks text in a field and over several lines, by keys and by mouse.
#include "editing.h"

Selection selection_of(const PWS* pws)
{
    if (!has_selection(pws)) return {};
    Selection s{pws->G_drag_prompt, pws->G_drag_line1, pws->G_drag_line2, pws->G_drag_x1, pws->G_drag_x2};
    if (s.first_line > s.last_line || (s.first_line == s.last_line && s.from > s.to)) {
        std::swap(s.first_line, s.last_line);
        std::swap(s.from, s.to);
    }
    return s;
}

void drop_selection(PWS* pws)
{
    pws->G_drag_x1 = 0;
    pws->G_locked_in_field = 0;
    if (!pws->G_lbuttondown) pws->G_drag_prompt = 0;  // else the mouse begins another one
}

void anchor_selection(Edit& e)
{
    PWS* pws = e.pws;
    const bool goes_on = selection_of(pws) && pws->G_drag_prompt == pws->G_prompt;
    pws->G_locked_in_field = 1;
    pws->G_drag_prompt = pws->G_prompt;
    if (goes_on) return;
    settle(e);
    pws->G_drag_x1 = pws->G_drag_x2 = i16(e.f->slot_cursor);
    pws->G_drag_line1 = pws->G_drag_line2 = i16(std::max<u16>(pws->G_fldlin, 1));
}

void extend_selection(Edit& e)
{
    e.pws->G_drag_x2 = i16(e.f->slot_cursor);
    e.pws->G_drag_line2 = i16(std::max<u16>(e.pws->G_fldlin, 1));
}

// Where the screen takes the cursor: to the edge of a list first, then on by as many lines as are shown.
static int page_from(const PWS* pws, int line, bool up)
{
    const prompt_c* p = pws->G_prompt <= 512 ? pws->pmtrec[pws->G_prompt] : nullptr;
    const int shown = p ? std::max<int>(p->lines, 1) : 1, top = std::max<int>(pws->G_topline, 1);
    const int edge = up ? top : top + shown - 1;
    if (p && p->group && (up ? edge < line : edge > line)) return edge;
    return up ? line - shown : line + shown;
}

// The cursor itself is moved by the screen, which gets the exit code of the plain key.
Action extend_by_key(Edit& e, u16 key)
{
    PWS* pws = e.pws;
    const bool up = key == KEY_SHIFT_UP || key == KEY_SHIFT_PGUP;
    const bool by_page = key == KEY_SHIFT_PGUP || key == KEY_SHIFT_PGDN;
    if (by_page && (pws->G_8control & GC8_SHIFT_PAGES)) {
        pws->G_control |= GC_PAGED;
        return up ? EXIT_PREV_PAGE : EXIT_NEXT_PAGE;
    }
    const int lines = std::max<int>(fdlin(nullptr, pws->G_prompt), 1), line = std::max<int>(pws->G_fldlin, 1);
    const int to = std::clamp(by_page ? page_from(pws, line, up) : up ? line - 1 : line + 1, 1, lines);
    if (to == line) {
        pws->G_control |= GC_STAY;
    } else {
        anchor_selection(e);
        pws->G_drag_x2 = i16(e.f->slot_cursor);
        pws->G_drag_line2 = i16(to);
    }
    return by_page ? (up ? EXIT_PGUP : EXIT_PGDN) : (up ? EXIT_UP : EXIT_DOWN);
}

bool remove_selected_text(Edit& e)
{
    const Selection s = selection_of(e.pws);
    if (!s || s.prompt != e.pws->G_prompt || s.first_line != s.last_line) return false;
    const int length = e.length(), from = value_column(e, s.from, length), to = value_column(e, s.to, length);
    drop_selection(e.pws);
    if (to <= from) return false;
    remove_columns(e, from, to);
    put_cursor(e, from);
    return true;
}
