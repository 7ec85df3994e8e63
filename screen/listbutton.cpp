// The button beside a value that opens its list.
#include "painting.h"

namespace
{
struct Span {
    i32 x, w;
};
}  // namespace

// The button lies in the margin of the value box: the right one if it is at least 10 wide and no
// narrower than the left, else the left one if that is at least 10. A width of 0 means no button.
// A neighbour in the same group shortens it: a right margin of 16 beside a left margin of 5 leaves
// 16 - 4 = 12.
static Span button_span(const PWS* pws, u16 pmtno)
{
    const prompt_c& p = *pws->pmtrec[pmtno];
    const pcoord& v = p.value_box;
    const auto neighbour = [&](u32 n) {
        const prompt_c* q = record_of(pws, n);
        return q && p.group && q->group == p.group ? q : nullptr;
    };
    if (v.right_margin >= 10 && v.right_margin >= v.left_margin) {
        const prompt_c* next = neighbour(pmtno + 1u);
        return {v.x + v.w - v.right_margin, v.right_margin - (next ? next->value_box.left_margin - 1 : 0)};
    }
    if (v.left_margin < 10) return {0, 0};
    const prompt_c* before = neighbour(pmtno - 1u);
    const i32 offset = before ? before->value_box.right_margin - 1 : 1;
    return {v.x + offset, v.left_margin - offset};
}

u16 touching_lbx_button(u16 pmtno, u16 line)
{
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pmtno);
    if (!p) return 0;
    const Span across = button_span(pws, pmtno);
    if (across.w <= 0) return 0;
    const pcoord& v = p->value_box;
    // Reaches one pixel past the margins at top and bottom: y 100, height 20 and margins of 2 give
    // 101 to 119, both included.
    i32 y = v.y + v.top_margin - 1, d = v.d - v.bottom_margin - v.top_margin + 2;
    if (p->lines > 1) {
        pcoord row;
        AtPrompt place(pws, pmtno, pws->G_fldlin);
        get_display_xywd(0, &p->value_box, 0xFFFF, line, &row);
        y = row.y;
        d = row.d;
    }
    const i32 mx = pws->G_mouse_x, my = pws->G_mouse_y;
    return mx >= across.x && mx <= across.x + across.w && my >= y && my <= y + d;
}

void paint_lbx_button(u16 pressed, u16 pmtno, u16 lineno)
{
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pmtno);
    if (!p) return;
    // The bit is set for this one call only; left on, it would also govern later painting.
    pws->G_3control |= GC3_LBX_ONLY;
    DisplayPrompt(pressed ? 0x8 : 0x800, &p->value_box, &pws->G_mskp, "", pmtno, lineno);
    pws->G_3control &= ~GC3_LBX_ONLY;
    if (pressed)
        pws->G_3control |= GC3_LBX_PRESSED;
    else
        pws->G_3control &= ~GC3_LBX_PRESSED;
}

void auto_list_box()
{
    PWS* pws = krt_pws();
    const prompt_c* p = record_of(pws, pws->G_prompt);
    constexpr u64 opens = PA_LISTBOX | PA_OPENS_LIST;
    // Both action bits are required. A held mouse button delays the opening, except in a list row.
    // A call that opens nothing withdraws the request and forgets the list's prompt.
    if (p && (p->action & opens) == opens && !pws->G_listbox_prompt &&
        ((p->action & PA_LIST_ROW) || !pws->G_lbuttondown)) {
        pws->G_listbox_prompt = pws->G_prompt;
        pws->G_listbox_multiline = pws->G_fldlin;
        list_box();
        return;
    }
    pws->G_3control &= ~GC3_OPEN_LISTBOX;
    pws->G_listbox_prompt = 0;
}
