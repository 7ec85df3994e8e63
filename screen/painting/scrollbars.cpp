// Scroll bars: prompts whose caption box is the bar and whose value box is the thumb. Range and position live in
// the same two boxes.
#include "painting.h"

namespace
{
// Keeps scroll bars in step with lists, programs and the mouse. do_scrollbar turns a click on a
// part into an exit code and starts a drag where needed; vert_scrollbar_block then turns that code
// into a line of the list, and set_thumb_position stores the place and paints. connect_scrollbar
// goes the other way, from the current line to the bars of its group. The repeat, stop and drag
// state lies in pws and is shared by all bars, so it must be saved where one bar moves during
// another's drag. A Bar is a short-lived view of a prompt and must be tested before use, because p
// may be null.
struct Bar {
    PWS* pws;
    prompt_c* p;
    bool sideways, reversed;

    Bar(PWS* pws, u16 prompt) : pws(pws), p(record_of(pws, prompt))
    {
        sideways = p && is_horizontal(p->action);
        reversed = p && (p->action & PA_SKIP);
    }
    explicit operator bool() const { return p; }

    // The low half lies in text_dx, the high half in text_dy. Both are signed, so they pass
    // through u16 first: 40000 is kept as -25536 and must not spread its sign into the high half.
    static i32 word(const pcoord& box) { return i32(u32(u16(box.text_dx)) | u32(u16(box.text_dy)) << 16); }
    static void set_word(pcoord& box, i32 value)
    {
        box.text_dx = i16(u32(value) & 0xffff);
        box.text_dy = i16(u32(value) >> 16);
    }
    i32 range() const { return word(p->label_box); }
    i32 position() const { return word(p->value_box); }
    // Its own inverse as long as the range stays the same: with range 100, 30 becomes 70 and 70
    // becomes 30.
    i32 turned(i32 at) const { return reversed ? range() - at : at; }  // as drawn, and back

    i32 start() const { return sideways ? p->label_box.x : p->label_box.y; }
    i32 length() const { return sideways ? p->label_box.w : p->label_box.d; }
    i32 first_margin() const { return sideways ? p->label_box.left_margin : p->label_box.top_margin; }
    i32 last_margin() const { return sideways ? p->label_box.right_margin : p->label_box.bottom_margin; }
    i32 thumb_length() const { return sideways ? p->value_box.w : p->value_box.d; }
    // A reference into the record, so assigning to it moves the thumb.
    u16& thumb() const { return sideways ? p->value_box.x : p->value_box.y; }
    // The way the thumb's start can travel. A length of 200 with a thumb of 20 and margins of 16
    // leaves 148; a bar too short for its thumb gives 0.
    i32 track() const { return std::max(length() - thumb_length() - first_margin() - last_margin(), 0); }
    i32 pointer() const { return sideways ? pws->G_mouse_x : pws->G_mouse_y; }
};
}  // namespace

static void release_thumb_image(PWS* pws)
{
    if (pws->current_thumb_MMD) pshpop(17, std::exchange(pws->current_thumb_MMD, nullptr), 0, 0, 0, 0);
}

// The track shows again where the thumb was; an open message box keeps its own pixels.
static void erase_thumb(PWS* pws, const pcoord& thumb)
{
    if (!thumb.w || !thumb.d || !pws->hDC) return;
    // The brush is asked for by the negated colour, and 0 negated is still 0, so black is replaced
    // by nearly black.
    if (!gbl->G_scrollbar_disp.rgb_fill) gbl->G_scrollbar_disp.rgb_fill = 0x010101;
    const HBRUSH brush = want_brush(u32(-i32(gbl->G_scrollbar_disp.rgb_fill)));
    const RECT area{thumb.x, thumb.y, thumb.x + thumb.w, thumb.y + thumb.d};
    if (pws->G_hlpmsgMMD) clip_out_box(pws);
    draw_twice(pws, [&](HDC dc) {
        if (pws->G_hlp_w && dc == pws->memDC)
            ExcludeClipRect(dc, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w, pws->G_hlp_y + pws->G_hlp_d);
        // A fill that fails is tried once more after a millisecond.
        if (FillRect(dc, &area, brush)) return;
        Sleep(1);
        FillRect(dc, &area, brush);
    });
    if (pws->G_hlpmsgMMD) clear_clip(pws);
}

// drawn is the place as seen on the screen, already turned for reversed bars. The codes for right
// and down must follow directly on those for left and up, since they are reached by adding 1.
static bool is_at_end(const PWS* pws, const Bar& bar, i32 drawn, i32 range)
{
    const u16 exit = pws->aux_inp.exit_code;
    const u16 back = bar.sideways ? EXIT_BAR_LEFT : EXIT_BAR_UP,
              page_back = bar.sideways ? EXIT_BAR_PGLEFT : EXIT_BAR_PGUP;
    return (drawn == 0 && (exit == back || exit == page_back)) ||
           (drawn == range && (exit == back + 1 || exit == page_back + 1));
}

// A held bar stops at its end, and where the pointer has been reached.
static void test_repeat(PWS* pws, const Bar& bar, u16 pmtno, i32 drawn, i32 range)
{
    if (pws->repeat_bar != pmtno) {
        pws->repeat_bar = pmtno;
    } else {
        const i32 before = bar.sideways ? pws->thumb_last_x : pws->thumb_last_y, now = bar.thumb(), at = bar.pointer();
        const bool passed = at >= std::min(before, now) && at <= std::max(before, now);
        if (is_at_end(pws, bar, drawn, range) || passed) pws->scroll_stop = bar.sideways ? 2 : 1;
    }
    pws->thumb_last_x = bar.p->value_box.x;
    pws->thumb_last_y = bar.p->value_box.y;
}

static void paint_bar(PWS* pws, u16 pmtno, u32 flags, u32 modes)
{
    WithBits painting(pws->G_3control, modes);
    // Without its group for the moment, the bar is painted alone and not with its list.
    Keep<u16> alone(pws->pmtrec[pmtno]->group, 0);
    prompt(flags, pmtno);
}

// The lines of the list that a bar scrolls by itself; -1 = its program does, and tells the range.
static i32 lines_of_list(const PWS* pws, const prompt_c* bar)
{
    if (!bar || !is_coupled(bar->action) || (bar->action & PA_TAB_INSERTS) || !record_of(pws, bar->group)) return -1;
    i32 lines = 0;
    each_column(pws, bar->group, [&](u16 i, const prompt_c& m) {
        if (!is_bar(m.action) && !is_hidden(&m)) lines = std::max<i32>(lines, fdlin(nullptr, i));
    });
    return lines;
}

bool shows_all_lines(const PWS* pws, u16 bar)
{
    const prompt_c* p = record_of(pws, bar);
    const i32 lines = lines_of_list(pws, p);
    // The first test also guards the others: a missing prompt gives -1 and is never followed. A
    // bar that its program drives answers false, so it is always shown.
    return lines >= 0 && lines <= pws->pmtrec[p->group]->lines && pws->pmtrec[p->group]->topline <= 1;
}

// A program may have filled the list, or emptied it, since the bar was last moved.
static void count_lines(const PWS* pws, const Bar& bar)
{
    // At least 1 is stored, because a range of 0 makes drag_thumb hold the thumb at the start.
    if (const i32 lines = lines_of_list(pws, bar.p); lines >= 0) Bar::set_word(bar.p->label_box, std::max(lines, 1));
}

// Moves a bar's thumb and stores position and range. A position of -1 keeps the present one; a
// range of -1 or -2 keeps the range, and -2 also leaves out the painting of the bar. Positions
// outside the range are brought to its nearer end.
void set_thumb_position(u16 pmtno, i32 position, i32 range)
{
    PWS* pws = krt_pws();
    // Works for one call: the bit is cleared in the same step that tests it.
    if (pws->G_8control.fetch_and(~GC8_SKIP_THUMB) & GC8_SKIP_THUMB) return;
    const Bar bar(pws, pmtno);
    const bool thumb_only = pws->G_9control & GC9_THUMB_ONLY, held = pws->G_lbuttondown;
    const bool dragging = pws->dragging_thumb && held;
    // While the user drags this bar, drag_thumb owns the thumb, and other calls must not pull it
    // away. Only snap_back gets through, by way of GC9_THUMB_ONLY.
    if (!bar || (dragging && pws->dragging_thumb == pmtno && !thumb_only)) return;
    const i16 lock = lock_DC(pws);  // a print thread that moves the bar never waits for the painter
    if (lock == 1) return;
    // Remembers whether this call took the lock, so that the end doesn't free one it has no right
    // to.
    const bool took = lock == 0 && pws->DC_lock_id == GetCurrentThreadId();
    const i32 known = bar.range();
    const bool same = (range == -1 || range == -2 || range == known) && (position == -1 || position == bar.position());
    if (!held) release_thumb_image(pws);
    if (!(held && !thumb_only && same)) {
        // Another bar may be moved during a drag. Its test_repeat would overwrite the state of the
        // dragged one, so that is put back after painting.
        const u16 repeat = pws->repeat_bar, stop = pws->scroll_stop;
        const i32 last_x = pws->thumb_last_x, last_y = pws->thumb_last_y;
        if (!dragging) {
            pws->dragging_thumb = 0;
            pws->grab_offset = 0;
            if (pws->current_thumb_MMD) pshpop(1, std::exchange(pws->current_thumb_MMD, nullptr), 0, 0, 0, 0);
        }
        const bool visible = !is_hidden(bar.p);
        // The old place is wiped before thumb() changes below.
        if (visible) erase_thumb(pws, bar.p->value_box);
        const bool scrolls = visible && !shows_all_lines(pws, pmtno);
        // With the button up the repeat state starts afresh, so test_repeat only notes the bar and
        // can't stop it.
        if (!held) pws->scroll_stop = pws->repeat_bar = 0;

        const i32 full = range == -1 || range == -2 ? known : std::max(range, 0);
        if (position == -1) position = bar.position();
        // Clamped in drawn terms and turned back for storing. A reversed bar of range 100 at 30 is
        // drawn at 70 and stored as 30; asked for 120, it is drawn at 0 and stored as 100.
        const i32 drawn = std::clamp(bar.reversed ? full - position : position, 0, full);
        if (!thumb_only) {
            const i32 stored = bar.reversed ? full - drawn : drawn;
            Bar::set_word(bar.p->value_box, stored);
            // The box never gets less than 1, while scroll_range keeps a true 0.
            Bar::set_word(bar.p->label_box, std::max(full, 1));
            pws->scroll_position = stored;
            pws->scroll_range = full;
        }
        // Position 25 of 100 on a track of 148 lies 37 pixels from its start.
        const i32 offset =
            full ? i32(double(drawn) / full * bar.track()) : 0;  // an empty list keeps its thumb at the start
        bar.thumb() = u16(bar.start() + bar.first_margin() + offset);
        test_repeat(pws, bar, pmtno, drawn, full);
        if (range != -2 && scrolls) {
            pws->repaint_scrollbar = 0;
            paint_bar(pws, pmtno, 0x2000, GC3_IDLE_OR_BAR | GC3_BAR_PARTS);
        }
        if (dragging) {
            pws->repeat_bar = repeat;
            pws->scroll_stop = stop;
            pws->thumb_last_x = last_x;
            pws->thumb_last_y = last_y;
        }
        if (pws->scroll_stop) pws->G_scroll_repeat = 0;
    } else if (is_at_end(pws, bar, bar.turned(bar.position()), known)) {
        pws->scroll_stop = bar.sideways ? 2 : 1;
        pws->G_scroll_repeat = 0;
    }
    // All paths that got past the lock end here; a return added in between would leave it taken.
    if (!took) return;
    pws->DC_lock_id = 0;
    pf_lock_free(&pws->DC_lock);
}

// Stores the range without painting or moving the thumb, and ignores prompts that aren't bars.
void set_scrollbar_range(u16 pmtno, i32 range)
{
    const Bar bar(krt_pws(), pmtno);
    if (bar && is_bar(bar.p->action)) Bar::set_word(bar.p->label_box, range);
}

i32 get_thumb_range(u16 pmtno)
{
    const Bar bar(krt_pws(), pmtno);
    return bar ? bar.range() : 0;
}

i32 get_thumb_position(u16 pmtno)
{
    const Bar bar(krt_pws(), pmtno);
    return bar ? bar.position() : 0;
}

// ---- what a click on a part means

static void snap_back(PWS* pws, const Bar& bar, u16 pmtno)
{
    // The start of the drag was noted as drawn, so it is turned back. The grab offset is saved
    // because the call below clears it once dragging_thumb is 0.
    const i32 position = bar.turned(pws->snapback_position), grab = pws->grab_offset;
    // Stored here, since a thumb-only call paints without storing.
    Bar::set_word(bar.p->value_box, position);
    pws->dragging_thumb = 0;
    {
        WithBits thumb(pws->G_9control, GC9_THUMB_ONLY);  // it is painted also when the position is known already
        set_thumb_position(pmtno, position, bar.range());
    }
    // The exact pixel of the start, which the computed place may miss by rounding. With grab
    // offset and dragging_thumb back as well, the drag can go on if the pointer returns.
    bar.thumb() = u16(pws->drag_start);
    pws->grab_offset = grab;
    pws->dragging_thumb = pmtno;
}

void do_scrollbar(u16 pmtno, u16 part)
{
    PWS* pws = krt_pws();
    const Bar bar(pws, pmtno);
    if (!bar) return;
    // The index is the part: 1 to 4 belong to sideways bars, 5 to 8 to upright ones, and 0 is the
    // thumb. Part 9 sends the thumb back and higher numbers only keep the repeat going.
    static constexpr u16 exits[] = {EXIT_THUMB,    EXIT_BAR_PGLEFT, EXIT_BAR_PGRIGHT, EXIT_BAR_LEFT, EXIT_BAR_RIGHT,
                                    EXIT_BAR_PGUP, EXIT_BAR_PGDN,   EXIT_BAR_UP,      EXIT_BAR_DOWN};
    u16& exit = pws->aux_inp.exit_code;
    if (part == 0) {
        exit = EXIT_THUMB;
        drag_thumb(pmtno);
    } else if (part <= 8) {
        if (part == 3 || part == 4 || part >= 7) pws->repaint_scrollbar = 1;
        // The same 2 and 1 that test_repeat sets: a bar that was stopped gives no further exit for
        // this direction.
        if (pws->scroll_stop != (part <= 4 ? 2 : 1)) {
            exit = exits[part];
            pws->G_scroll_repeat = pws->kchar;
            pws->scroll_stop = 0;
        }
    } else if (part == 9) {
        snap_back(pws, bar, pmtno);
        exit = EXIT_SNAP_BACK;
        pws->scroll_stop = 0;
    } else {
        pws->G_scroll_repeat = pws->kchar;
        pws->scroll_stop = 0;
    }
    pws->scroll_position = bar.position();
    pws->scroll_range = bar.range();
    pws->G_5control |= GC5_BAR_USED;
    // vert_scrollbar_block finds the bar by this number.
    pws->scrollbarprompt = pmtno;
}

void drag_thumb(u16 pmtno)
{
    PWS* pws = krt_pws();
    const Bar bar(pws, pmtno);
    // The result is negative while the button is down, so a drag can't begin or continue after it
    // was released.
    if (!bar || GetAsyncKeyState(VK_LBUTTON) >= 0) return;
    pws->dragging_thumb = pmtno;
    count_lines(pws, bar);
    // Only the first call of a drag notes where the thumb was grabbed and where it stood. Later
    // calls reuse these, as snap_back needs the original place.
    if (pws->drag_bar != pmtno || !pws->drag_start || pws->grab_offset < 1) {
        pws->drag_bar = pmtno;
        pws->grab_offset = std::max(bar.pointer() - bar.thumb(), 0);
        pws->drag_start = bar.thumb();
        pws->snapback_position = bar.turned(bar.position());
    }
    const i32 first = bar.start() + bar.first_margin(), track = bar.track(), range = bar.range();
    i32 offset = bar.pointer() - first - pws->grab_offset, position = 0;
    if (!range || offset < 0) {
        // When an upright thumb is pulled past the start, the grab point shrinks by the excess: 10
        // with an offset of -4 becomes 6. So the thumb follows at once when the pointer turns
        // back. At the far end it grows instead, up to the thumb's length.
        if (!bar.sideways && offset < 0) pws->grab_offset = std::max(pws->grab_offset + offset, 0);
        offset = 0;
    } else if (offset > track) {
        if (!bar.sideways) pws->grab_offset = std::min(pws->grab_offset + offset - track, bar.thumb_length());
        offset = track;
        position = range;
    } else if (track) {
        // Offset 37 on a track of 148 with range 100 gives 2500 hundredths, hence position 25.
        doubleint hundredths = doubleint(double(offset) / track * range * 100);
        position = i32(s8dvr(&hundredths, 100));
    }
    Bar::set_word(bar.p->value_box, bar.turned(position));

    // A copy with the old place, for erase_thumb; the thumb itself moves further down.
    pcoord before = bar.p->value_box;
    const i32 now = first + offset, last = bar.sideways ? pws->thumb_last_x : pws->thumb_last_y;
    // The stored position may have changed although the thumb stays on its pixel; nothing is
    // painted then.
    if (now == last) {
        pws->scroll_stop = 3;
        return;
    }
    pws->scroll_stop = 0;
    DrawingLock drawing(pws);
    bar.thumb() = u16(now);
    pws->thumb_last_x = bar.p->value_box.x;
    pws->thumb_last_y = bar.p->value_box.y;
    {
        WithBits shown(pws->G_2control, GC2_PAINT_OFF, false);
        erase_thumb(pws, before);
        if (!shows_all_lines(pws, pmtno)) paint_bar(pws, pmtno, 0x2000, GC3_IDLE_OR_BAR | GC3_BAR_PARTS);
    }
    pws->scroll_position = bar.position();
}

// ---- bars coupled to the lines of a list

void connect_scrollbar()
{
    PWS* pws = krt_pws();
    const prompt_c* current = record_of(pws, pws->G_prompt);
    if (!current || !pws->G_fldlin || !record_of(pws, current->group)) return;
    each_column(pws, current->group, [&](u16 i, const prompt_c& m) {
        const i32 lines = lines_of_list(pws, &m);
        if (lines < 0) return;
        set_scrollbar_range(i, lines);
        set_thumb_position(i, pws->G_fldlin - 1, lines);
    });
}

void vert_scrollbar_block()
{
    PWS* pws = krt_pws();
    const Bar bar(pws, pws->scrollbarprompt);
    const prompt_c* current = record_of(pws, pws->G_prompt);
    // Only a bar in the group of the current prompt can move its line.
    if (!bar || !current || bar.p->group != current->group || (bar.p->action & PA_TAB_INSERTS)) return;
    const prompt_c* leader = record_of(pws, leader_of(pws, pws->G_prompt));
    const i32 lines = leader ? leader->lines : 1;
    if (!bar.range()) {
        // A drag in progress would make set_thumb_position refuse the bar, so it is hidden during
        // this call.
        Keep<u16> dragged(pws->dragging_thumb, 0);
        connect_scrollbar();
    }
    const i32 range = bar.range();
    i32 position = bar.position();
    bool moves = true;
    switch (pws->aux_inp.exit_code) {
        // The drag or the snap back has stored the position already; only the line has to follow.
        case EXIT_THUMB:
        case EXIT_SNAP_BACK:  // the list goes back with its thumb
            break;
        case EXIT_BAR_UP:
            position -= 1;
            break;
        case EXIT_BAR_DOWN:
            position += 1;
            break;
        case EXIT_BAR_PGUP:
            position -= lines;
            break;
        case EXIT_BAR_PGDN:
            position += lines;
            break;
        default:
            moves = false;
    }
    if (moves) {
        position = std::clamp(position, 0, range);
        // Already on that line with the button up: the thumb and GC_STAY are left as they are.
        if (position + 1 == pws->G_fldlin && !pws->G_lbuttondown) return;
        pws->G_fldlin = u16(position + 1);
    }
    set_thumb_position(pws->scrollbarprompt, position, -1);
    if (pws->G_mouse_prompt == pws->scrollbarprompt) {
        pws->G_mouse_prompt = 0;
        pws->G_mouse_line = pws->G_fldlin;
    }
    pws->G_control |= GC_STAY;
}

// Shows or removes one of the two bars that take the last prompts of the screen, the upright one
// at maxprompt and the sideways one just before it. Returns the prompt's number, or 0 after
// removal or when there is no such prompt.
u16 make_scrollbar(u16 on_off, u16 hz_vt, u16 x, u16 y, u16 length, u16 thickness)
{
    PWS* pws = krt_pws();
    const u16 number = u16(pws->maxprompt - (hz_vt ? 1 : 0));
    prompt_c* p = record_of(pws, number);
    if (!p) return 0;
    if (!on_off) {
        p->action = PA_VANISHED | PA_DISPLAY;
        p->vanished = 1;
        if (p->saved_images[0]) pshpop(17, std::exchange(p->saved_images[0], nullptr), 0, 0, 0, 0);
        return 0;
    }
    p->vanished = 0;
    p->action = PA_CONTROL | PAH_SCROLL_BAR | (hz_vt ? PA_INSERT : PA_LIST_ROW);
    p->page = pws->G_sc_page;
    // Fresh boxes also set range and position to 0, because both live in text_dx and text_dy.
    pcoord bar{}, thumb{};
    bar.x = x;
    bar.y = y;
    bar.w = hz_vt ? length : thickness;
    bar.d = hz_vt ? thickness : length;
    // The margins along the bar keep a square free at each end. A sideways bar of length 300 and
    // thickness 16 has a thumb of 20, which leaves a track of 300 - 20 - 32 = 248.
    bar.top_margin = bar.bottom_margin = hz_vt ? u16(2) : thickness;
    bar.left_margin = bar.right_margin = hz_vt ? thickness : u16(2);
    bar.attr = bar.attr_hi = hz_vt ? 0x8000028 : 0x8108108;
    thumb.x = u16(hz_vt ? x + thickness : x);
    thumb.y = u16(hz_vt ? y : y + thickness);
    thumb.w = u16(hz_vt ? thickness + 4 : thickness);
    thumb.d = u16(hz_vt ? thickness : thickness + 4);
    thumb.top_margin = thumb.bottom_margin = thumb.left_margin = thumb.right_margin = u16(thickness / 2 + 1);
    thumb.attr = thumb.attr_hi = BOXH_GRADIENT | BOX_BUTTON | BOX_DEEP | BOX_NO_HOVER;
    p->label_box = bar;
    p->value_box = thumb;
    WithBits painting(pws->G_3control, GC3_IDLE_OR_BAR);
    prompt(PF_VALUE | PF_LABEL, number);
    return number;
}
