// Where the caret stands, and the requests for it. Only the thread that owns the windows can show it.
#include "editing.h"

static void make_caret(PWS* pws)
{
    CreateCaret(pws->app_handle, 0, 2, pws->caret_height);
    block_of(pws)->caret_window = pws->app_handle;
    block_of(pws)->caret_made = pws->caret_height;
    gbl->caret_on = 0;
}

// A caret of the right height only moves: it never was painted into the window, so nothing is to be repaired.
void SetCaretPosKeyentry()
{
    PWS* pws = krt_pws();
    if (pws->caret_height & 0x8000) return;
    const keyentry_static* own = block_of(pws);
    if (own->caret_window != pws->app_handle || own->caret_made != pws->caret_height) make_caret(pws);
    SetCaretPos(pws->G_caret_x, pws->G_caret_y);
}

void CreateCaretKeyentry(ushort flag)
{
    if (!(flag & 0x8000)) make_caret(krt_pws());
}

void ShowCaretKeyentry(ushort on)
{
    PWS* pws = krt_pws();
    if (pws->G_auto_mode || !gbl->base_threadID) return;
    if (gbl->caretPWS == pws && gbl->caret_on == on && !gbl->change_caret) return;
    InUse alive(pws);
    gbl->caretPWS = pws;
    gbl->caret_on_off = on;
    gbl->change_caret = 1;
    change_caret();
    // The host may be painting this very window: it needs the lock that this thread holds.
    const u32 start = timeGetTime();
    bool lent = false;
    while (gbl->change_caret && gbl->quit != 3) {
        const bool mine = (pws->DC_lock & 1) && pws->DC_lock_id == GetCurrentThreadId();
        if (!lent && mine && timeGetTime() - start > 10 && !(pws->G_10control & GC10_CARET_KEEPS_LOCK)) {
            lent = true;
            pws->DC_lock_id = 0;
            pf_lock_free(&pws->DC_lock);
        }
        pause_ms(0);
    }
    pws->G_10control &= ~GC10_CARET_KEEPS_LOCK;
    while (lent && lock_DC(pws) == 1) pause_ms(1);
}

void SetCursorKeyentry(HCURSOR cursor)
{
    PWS* pws = krt_pws();
    post_message(pws->app_handle, pws, WM_COMMAND, HOST_CURSOR, cursor);
}

// ---- the place that belongs to a point of the window

static i32 width_of(const Edit& e, std::string_view text)
{
    if (!e.own->raw_markup && text.find('{') != text.npos)
        return measure_text_xyz(0, std::string(text).c_str(), e.f->xyz);
    SIZE size{};
    GetTextExtentPoint32A(e.f->dc, text.data(), i32(text.length()), &size);
    return size.cx;
}

// Display position whose left edge is nearest to x.
static int position_at(Edit& e, i32 x)
{
    pcoord line{};
    get_display_xywd(64, e.f->xyz, e.f->box_lines, e.f->box_line, &line);
    const std::string_view shown = ctext(e.f->display).line();
    const int n = int(shown.length());
    auto edge = [&](int i) {  // of the characters in front of position i + 1
        return e.at_right() ? line.x + line.w - 1 - std::abs(e.f->xyz->x_center) - width_of(e, shown.substr(size_t(i)))
                            : line.x + 1 + e.f->xyz->x_center + width_of(e, shown.substr(0, size_t(i)));
    };
    int low = 0, high = n;
    while (low < high) {
        const int middle = (low + high) / 2;
        if (edge(middle) < x)
            low = middle + 1;
        else
            high = middle;
    }
    if (low > 0 && x - edge(low - 1) <= edge(low) - x) --low;
    return low + 1;
}

static void cursor_to_x(Edit& e, i32 x)
{
    prepare_field(e.f, e.pws);
    settle(e);
    const int position = position_at(e, x);
    const int column = e.is_free_text() ? position + e.f->first_shown - 1 : value_column(e, position, e.length());
    e.f->state &= u16(~ED_DECIMALS);
    put_cursor(e, behind_codes(e, column));
    if (position >= display_position(e, e.f->cursor)) cross_point(e, true);
}

// ---- selecting with the mouse

static void select(Edit& e, i16 first_line, int from, i16 last_line, int to)
{
    PWS* pws = e.pws;
    pws->G_drag_line1 = first_line;
    pws->G_drag_line2 = last_line;
    pws->G_drag_x1 = i16(from);
    pws->G_drag_x2 = i16(to);
    pws->G_drag_prompt = first_line != last_line || from != to ? pws->G_prompt : 0;
}

static void select_around_cursor(Edit& e)
{
    const i16 line = i16(std::max<u16>(e.pws->G_fldlin, 1));
    const uchar* value = e.f->value;
    const int length = e.length();
    if (e.f->state & ED_SELECT_WORD) {
        int from = std::min<int>(e.f->cursor, length + 1), to = from;
        while (from > 1 && value[from - 2] != ' ') --from;
        while (to <= length && value[to - 1] != ' ') ++to;
        select(e, line, display_position(e, from), line, display_position(e, to));
    } else if (e.f->state & ED_SELECT_LINE) {
        select(e, line, display_position(e, 1), line, display_position(e, length) + 1);
    } else if (e.f->state & ED_SELECT_ALL) {
        const u16 last = std::max<u16>(fdlin(nullptr, e.pws->G_prompt), 1);
        select(e, 1, 1, i16(last), len(fdget(nullptr, e.pws->G_prompt, last)) + 1);
        prompt(PF_VALUE, e.pws->G_prompt);
        e.pws->G_lbuttondown = 0;
        e.f->state &= u16(~(ED_SELECT_WORD | ED_SELECT_LINE | ED_SELECT_ALL));
    }
}

static bool select_by_mouse(Edit& e)
{
    PWS* pws = e.pws;
    constexpr u16 modes = ED_SELECT_WORD | ED_SELECT_LINE | ED_SELECT_ALL;
    if (!e.length() || (!(pws->G_3control & GC3_DRAGGING) && !(e.f->state & modes))) return false;
    const bool not_as_whole = (e.is(PA_DISPLAY | PA_SECRET) && !(pws->G_4control & GC4_MOUSE_HELP)) ||
                              (pws->G_2control & GC2_REPORT_VIEW) || (pws->G_4control & GC4_NO_SELECT) ||
                              (gbl->G_environment & ENV_NO_SELECT_ON_ENTRY);
    if ((e.f->state & ED_TOUCHED) || not_as_whole) {
        select_around_cursor(e);
    } else {
        const i16 line = i16(std::max(pws->G_topline + e.f->box_line - 1, 1));
        select(e, line, display_position(e, 1), line, display_position(e, e.length()) + 1);
    }
    return true;
}

// ---- before every key

// After a painting the cursor goes to where the mouse pressed, or to the column it had in the line before.
static void place_cursor(Edit& e)
{
    PWS* pws = e.pws;
    if (pws->G_lbuttondown) pws->caret_fixed_x = pws->G_caret_x = pws->G_mouse_x;
    const bool pointed = pws->G_lbuttondown || pws->caret_fixed_x;
    if (!(e.f->state & ED_TOUCHED)) {
        if (e.at_right()) cursor_to_end(e);
    } else if (pointed) {
        cursor_to_x(e, pws->caret_fixed_x);
    } else if (pws->G_10control & GC10_OTHER_PROMPT) {
        if (e.at_right())
            cursor_to_end(e);
        else
            put_cursor(e, behind_codes(e, 1));
    }
    const bool follows = pws->G_locked_in_field && pws->G_drag_prompt == pws->G_prompt;
    if (follows) extend_selection(e);
    if (select_by_mouse(e) || follows || pointed) {
        const u16 touched = e.f->state & ED_TOUCHED;  // an amount that was only clicked is still selected as a whole
        prepare_field(e.f, pws);
        text_box(pws, e.f);
        e.f->state = u16((e.f->state & ~ED_TOUCHED) | touched);
    }
}

void place_caret(Edit& e)
{
    PWS* pws = e.pws;
    if (pws->G_3control & GC3_PRINTER_METRICS) return;
    pws->G_1control &= ~GC1_CARET_OFF;
    if (e.f->state & ED_PLACE_CARET) {
        place_cursor(e);
        e.f->state &= u16(~ED_PLACE_CARET);
    }
    show_caret(e);
}

void show_caret(Edit& e)
{
    if (e.pws->G_auto_mode) return;
    if (e.is(PA_NO_CARET) || (e.pws->G_1control & GC1_CARET_OFF)) {
        ShowCaretKeyentry(0);
        return;
    }
    SetCaretPosKeyentry();
    ShowCaretKeyentry(1);
}
