// The button beside a value that opens its list.
#include "painting.h"

namespace
{
// Places, paints and tests two kinds of list opener. The first lies in a margin of the value box:
// button_span finds it, touching_lbx_button tests the mouse against it and paint_lbx_button shows
// it pressed or released. The second is an arrow at the end of the field with the cursor;
// show_list_arrow stores its width in G_keyentry_button_width, from which arrow_place works out
// the same rectangle for painting and for is_on_list_arrow.
struct Span {
    i32 x, w;
};
}  // namespace

// The button needs a margin of at least 10; the right one is taken unless the left is wider. A
// neighbour of the same group changes the span by its own margin less 1: a left margin of 16 gives
// offset 1 and width 15 alone, but offset 2 and width 14 beside a right margin of 3. Width 0 means
// no button.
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
    // One pixel more above and below than the space between the margins.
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
    // The flag is raised for this one call of DisplayPrompt and has to be taken back before
    // anything else is painted.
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
    // Both bits have to be set; one of them alone does not open the list.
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

static RECT arrow_place(const PWS* pws)
{
    const prompt_c* p = record_of(pws, pws->G_prompt);
    const i32 w = pws->G_keyentry_button_width;
    // Without a prompt or a width the rectangle is empty, and is_on_list_arrow then finds no point
    // in it.
    if (!p || !w) return {};
    pcoord row, box = p->value_box;
    get_display_xywd(64, &box, p->lines, u16(std::max(pws->G_fldlin - top_line_of(pws, pws->G_prompt) + 1, 1)), &row);
    return {row.x + row.w - w, row.y, row.x + row.w, row.y + row.d};
}

void show_list_arrow(PWS* pws, const INP& field, COLORREF ground)
{
    const prompt_c* p = record_of(pws, pws->G_prompt);
    // At 100 per cent the arrow is 14 wide. Values up to 56 wide get 10 instead, and at 42 or less
    // there is none.
    const i32 usual = std::max(14 * pws->x_adj / 100, 10);
    const bool is_narrow = p && p->value_box.w <= 4 * usual;  // a short number needs the rest
    const i32 width = is_narrow ? usual * 5 / 7 : usual;
    constexpr u64 other_kinds = PA_LISTBOX | PA_DISPLAY | PA_READ_ONLY | PA_NUMBER;
    const bool lists = p && field.exit_chars && srhc(field.exit_chars, KEY_STAR) && !(field.options & other_kinds) &&
                       p->value_box.w > 3 * usual;
    // Must be stored before arrow_place, which reads it. The 0 also switches off an arrow of the
    // field before.
    pws->G_keyentry_button_width = lists ? u16(width) : u16(0);
    if (!lists) return;
    const RECT area = arrow_place(pws);
    if (pws->G_hlpmsgMMD) clip_out_box(pws);
    draw_twice(pws, [&](HDC dc) {
        FillRect(dc, &area, want_brush(ground));
        paint_arrow(dc, POINTS_DOWN, (area.left + area.right) / 2, (area.top + area.bottom) / 2, std::max(width / 4, 3),
                    gbl->G_button_disp.rgb_text);
    });
    if (pws->G_hlpmsgMMD) clear_clip(pws);
}

bool is_on_list_arrow(const PWS* pws)
{
    const RECT area = arrow_place(pws);
    const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
    return x >= area.left && x < area.right && y >= area.top && y < area.bottom;
}
