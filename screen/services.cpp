// What programs ask of the display: repaint, hide, show or change a prompt, and keep a list's place.
#include "painting/painting.h"
#include "rec/screen.h"
#include <set>

namespace
{
// Calls from programs enter through prompt(), which sorts flag bits into a repaint of the screen,
// of values or of one prompt, a change of its attributes, or hiding and showing it. Hiding goes
// through VanishPrompt() to uncover(), which calls prompt() again for the whole screen to draw
// what lay beneath. Prompts that can wait are marked in redisplay_bits, and redisplay() works
// those marks off in one pass. The painters share bar_coupled: it names the group with the lit row
// and is negative while that row waits to be lit again.
constexpr u32 known_flags = 0x1016ECF;
constexpr u16 bits_for_set = 8 * sizeof(PWS::redisplay_bits);
}  // namespace

// Value gives 2 and label 1; with neither bit both are painted, so PF_CURRENT alone yields 3.
static u16 parts_of(u32 flag)
{
    const u16 parts = u16((flag & PF_VALUE ? 2 : 0) | (flag & PF_LABEL ? 1 : 0));
    return parts ? parts : 3;
}

static void repaint_screen(PWS* pws, u32 flag)
{
    u16 parts = parts_of(flag);
    if (flag & PF_REPAINT) parts |= 0x4000;
    if (flag & PF_HIDE) parts |= 0x4;
    // fetch_and clears the bit and returns its old state in one step, so a paint that yields
    // between a test and a clear cannot be lost.
    if (pws->G_9control.fetch_and(~GC9_PAINT_YIELDED) & GC9_PAINT_YIELDED) parts |= 0x4;
    scrndspl(parts);
}

static void repaint_values(PWS* pws)
{
    scrndspl(2);
    const prompt_c* current = record_of(pws, pws->G_prompt);
    if (!current || !current->group || (pws->G_9control & GC9_GROUP_WHOLE)) return;
    pws->G_coupled_group = 0;
    display_prompt(CF_VALUE | CF_CURRENT | CF_LINE_GIVEN | CF_GROUP_PASS);
}

// The caller has painted pmt itself and checked its record, which is read here without a test. The
// bar comes last, as the cells just painted would cover it.
static void repaint_group(PWS* pws, u16 pmt, u16 flags)
{
    each_column(pws, pws->pmtrec[pmt]->group, [&](u16 p, const prompt_c& m) {
        if (p == pmt || is_bar(m.action)) return;
        AtPrompt member(pws, p, 0);
        display_prompt(flags);
    });
    WithBits cells(pws->G_7control, GC7_BAR_PAINT);
    hi_lo_bar(1, 0x1A00);
}

// display_prompt() may move the bar's fields, so they are saved first and put back at the end,
// unless the bar was redrawn here or the whole group was asked for.
static void repaint_prompt(PWS* pws, u32 flag, u16 pmt)
{
    const prompt_c* p = record_of(pws, pmt);
    if (!p || !pws->hDC) return;
    const i16 coupled = pws->bar_coupled;
    const u16 bar_line = pws->bar_line;
    u16 flags = parts_of(flag);
    if (flag & PF_CURRENT) flags |= 0x8;
    if ((flag & PF_VALUES) && (flag & (PF_VALUE | PF_LABEL))) flags |= 0x8000;
    if (flag & PF_MAKE_CURRENT) flags |= 0x4040;
    const prompt_c* current = record_of(pws, pws->G_prompt);
    // The bar, the prompt and the current prompt must share one group. The absolute value is
    // needed because paint_marked() turns bar_coupled negative: -7 still matches group 7.
    const bool under_bar =
        (flag & PF_WITH_BAR) && p->group && std::abs(coupled) == p->group && current && current->group == p->group;
    if (under_bar) flags |= 0x8;
    {
        const u16 line = pmt == pws->G_prompt || !pws->G_fldlin ? pws->G_fldlin : u16(1);
        AtPrompt place(pws, pmt, line);
        display_prompt(flags);
        if ((flag & PF_GROUP) && p->group) repaint_group(pws, pmt, parts_of(flag));
    }
    if (under_bar) hi_lo_bar(0, 0);
    if (!(flag & PF_GROUP) && !under_bar) {
        pws->bar_coupled = coupled;
        pws->bar_line = bar_line;
    }
    GdiFlush();
}

// A prompt of another page is out of sight whatever a program wishes, and the wish holds when its page is turned to.
static bool lies_elsewhere(const PWS* pws, u16 pmt)
{
    const u16 on = ck_whichpage(pmt);
    return on && on != pws->G_sc_page;
}

static void hide(PWS* pws, u16 pmt)
{
    prompt_c* p = record_of(pws, pmt);
    if (!p) return;
    // PA_VANISHED holds the wish, vanished the present state. On another page vanished may be 1
    // although show() has cleared the wish, so the bit must be set before the early return.
    if (lies_elsewhere(pws, pmt)) p->action |= PA_VANISHED;
    if (p->vanished == 1) return;
    p->vanished = 1;
    p->action |= PA_VANISHED;
    VanishPrompt(pmt);
}

static void show(PWS* pws, u16 pmt)
{
    prompt_c* p = record_of(pws, pmt);
    if (!p) return;
    if (lies_elsewhere(pws, pmt)) {
        p->action &= ~u64(PA_VANISHED);
        p->vanished = 1;
        return;
    }
    if (pws->bar_coupled) {
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);  // else the row would stay lit when the cursor leaves it
        hi_lo_bar(0, 0);
    }
    p->action &= ~u64(PA_VANISHED);
    {
        AtPrompt place(pws, pmt, 1);
        display_prompt(CF_LABEL | CF_VALUE | CF_SHOW);
    }
    // 255 marks a prompt that was hidden and has come back; a prompt at 0 stays at 0. The painting
    // above still sees the old state.
    if (p->vanished) p->vanished = 255;
}

// Changes action bits in the screen record, and so in the prompt built from it.
static void change_action(PWS* pws, u16 pmt, u64 bits, bool on)
{
    // The record keeps the action as text, so it is read into 64 bits, changed and written back as
    // text.
    const u64 action = u64(s8btd(fdget(pws->screenMMD, rec::screen::action, pmt)));
    uchar text[21];
    s8dtb(doubleint(on ? action | bits : action & ~bits), text, 20);
    fdput(pws->screenMMD, rec::screen::action, pmt, text);
    AtPrompt place(pws, pmt, pws->G_fldlin);
    pokescreenarrays(pws->screenMMD);
}

// Requests for the whole screen or all values return early and so work with pmt 0; the rest needs
// a number from 1 to maxprompt. Attributes change before the prompt is shown, and painting comes
// after both, so one call can do all three. Where both bits of a pair are given the later line
// wins: PF_READ_ONLY with PF_EDITABLE ends editable.
void prompt(u32 flag, u16 pmt)
{
    PWS* pws = krt_pws();
    if (!pws->maxprompt) return;
    const bool one = pmt && pmt <= pws->maxprompt;
    DrawingLock drawing(pws);
    WithBits at_work(pws->G_3control, GC3_IN_PROMPT);
    if (flag & PF_SCREEN) return repaint_screen(pws, flag);
    if ((flag & PF_VALUES) && !(flag & (PF_VALUE | PF_LABEL))) return repaint_values(pws);
    if (!one) return;
    if (flag & PF_READ_ONLY) change_action(pws, pmt, PA_DISPLAY, true);
    if (flag & PF_EDITABLE) change_action(pws, pmt, PA_DISPLAY, false);
    if (flag & PF_PASS) change_action(pws, pmt, PA_SKIP, true);
    if (flag & PF_ENTER) change_action(pws, pmt, PA_SKIP, false);
    if (flag & PF_CONTRAST) change_action(pws, pmt, PA_CONTRAST, true);
    if (flag & PF_NO_CONTRAST) change_action(pws, pmt, PA_CONTRAST, false);
    if (flag & PF_HIDE) hide(pws, pmt);
    if (flag & PF_SHOW) show(pws, pmt);
    if (flag & (PF_CURRENT | PF_REPAINT | PF_WITH_BAR | PF_VALUE | PF_LABEL)) repaint_prompt(pws, flag, pmt);
    // A call with none of the known bits, such as flag 0, asks for the marked prompts instead.
    if (!(flag & known_flags)) redisplay();
}

void hide_prompt(u16 pmt) { prompt(PF_HIDE, pmt); }
void show_prompt(u16 pmt) { prompt(PF_SHOW, pmt); }

// Only 1 and -1 hide and show; other values are merely stored in vanished. The record is written
// before prompt() runs, so a prompt rebuilt from it agrees with the screen.
void vanish(i16 pmt, i16 which)
{
    PWS* pws = krt_pws();
    prompt_c* p = pmt > 0 ? record_of(pws, u32(pmt)) : nullptr;
    if (!p) return;
    const bool elsewhere = lies_elsewhere(pws, u16(pmt));
    // On another page vanished stays 1 under either wish, so comparing it would tell nothing and
    // the request is carried out each time.
    if ((elsewhere || i16(p->vanished) != which) && (which == 1 || which == -1)) {
        const bool gone = which == 1;
        fdput(pws->screenMMD, rec::screen::vanished, u16(pmt), gone ? "1" : "0");
        u64 action = u64(s8btd(fdget(pws->screenMMD, rec::screen::action, u16(pmt))));
        action = gone ? action | PA_VANISHED : action & ~u64(PA_VANISHED);
        uchar text[21];
        s8dtb(doubleint(action), text, 20);
        fdput(pws->screenMMD, rec::screen::action, u16(pmt), text);
        prompt(gone ? PF_HIDE : PF_SHOW, u16(pmt));
    }
    p->vanished = elsewhere ? uchar(1) : uchar(which);
}

// A label at 10,20 of 30 by 10 and a value at 50,18 of 40 by 12 give 10,18 to 90,30. If neither
// box has a size the start values remain, with left beyond right, and uncover() drops such an
// area.
static RECT both_boxes(const prompt_c& p)
{
    RECT area{1 << 16, 1 << 16, 0, 0};
    for (const pcoord* box : {&p.label_box, &p.value_box}) {
        if (!box->w || !box->d) continue;
        area.left = std::min<i32>(area.left, box->x);
        area.top = std::min<i32>(area.top, box->y);
        area.right = std::max<i32>(area.right, box->x + box->w);
        area.bottom = std::max<i32>(area.bottom, box->y + box->d);
    }
    return area;
}

// Paints what lies under the prompt out of sight, then shows just its area.
static void uncover(PWS* pws, const RECT& area)
{
    if (area.right <= area.left || (pws->G_9control & GC9_PAINT_OFF) || !pws->memDC) return;
    const i32 rectangle[4] = {area.left, area.top, area.right, area.bottom};
    i32 before[4];
    std::copy_n(pws->paint_rect, 4, before);
    std::copy_n(rectangle, 4, pws->paint_rect);
    // Marks waiting for a later redisplay() must outlive this paint, so they are put back whatever
    // it does to them.
    uchar marks[sizeof pws->redisplay_bits];
    cpbuf(pws->redisplay_bits, marks, sizeof marks);
    {
        Keep<HDC> target(pws->hDC, pws->memDC);
        WithBits out_of_sight(pws->G_9control, GC9_VANISH_PAINT | GC9_KEEP_ARRAYS);
        const RECT all{area.left, area.top, area.right, area.bottom};
        SelectClipRgn(pws->memDC, 0);
        FillRect(pws->memDC, &all, want_brush(gbl->G_base_mskd.rgb_bottom));
        // This enters prompt() a second time when the hiding began there; PF_SCREEN returns before
        // the hiding step, so this path cannot loop.
        prompt(PF_SCREEN, 0);
        SelectClipRgn(pws->memDC, 0);
    }
    cpbuf(marks, pws->redisplay_bits, sizeof marks);
    std::copy_n(before, 4, pws->paint_rect);
    BitBlt(pws->screenDC, area.left, area.top, area.right - area.left, area.bottom - area.top, pws->memDC, area.left,
           area.top, SRCCOPY);
}

void VanishPrompt(u16 pmt)
{
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pmt);
    if (!pws->app_handle.load() || !p) return;
    DrawingLock drawing(pws);
    SelectClipRgn(pws->screenDC, 0);
    if ((pws->G_2control & GC2_CLIP_BOX) && !pws->G_is_exclusion) {
        ExcludeClipRect(pws->screenDC, pws->G_hlp_x, pws->G_hlp_y, pws->G_hlp_x + pws->G_hlp_w,
                        pws->G_hlp_y + pws->G_hlp_d);
        pws->G_is_exclusion = 1;
    }
    if (gbl->wallpaper_on) return display_wallpaper(pmt, 8);
    // Both are set before uncover(), or its paint of the whole screen would draw the prompt again.
    p->action |= PA_VANISHED;
    p->vanished = 1;
    uncover(pws, both_boxes(*p));
}

// The caption goes through keyentry() as a picture with an empty value, for display only. It is
// cut at 2048 characters, and an empty one draws nothing.
void display_patch_text(u16 pmtno)
{
    PWS* pws = krt_pws();
    prompt_c* p = record_of(pws, pmtno);
    uchar words[2049];
    cpn(fdget(pws->screenMMD, rec::screen::caption, pmtno), words, 2048);
    if (!p || !*words) return;
    uchar none[1] = {};
    INP inp{};
    inp.picture = words;
    inp.value = none;
    inp.options = (low(p->action) & PA_CONTRAST) | PA_DISPLAY;
    inp.box_lines = inp.box_line = 1;
    inp.xyz = &p->label_box;
    inp.rgb = &pws->G_patd;
    pws->patch_text_width = u16(std::max(p->label_box.w - 4, 0));
    pws->patch_text = words;
    keyentry(&inp);
    // patch_text points into a buffer on this stack, so it must be cleared before returning.
    pws->patch_text_width = 0;
    pws->patch_text = nullptr;
}

// The enlarged prompt makes room before the marked prompts are painted, unless the mouse still works in it.
static bool enlarged_stays(PWS* pws)
{
    const auto marked = [&](u16 n) { return n < bits_for_set && (pws->redisplay_bits[n / 8] >> n % 8 & 1); };
    const u16 last = pws->aux_inp.exit_code ? u16(pws->l_keyhit) : u16(0);
    const bool mouse = last == MOUSE_RELEASE || last == MOUSE_DOUBLE || last == MOUSE_DRAG;
    if (marked(pws->big_prompt) || mouse) return true;
    // Read before unhelp() and shrink_big_prompt(), which may alter the bar.
    const i16 coupled = pws->bar_coupled;
    const prompt_c* p = record_of(pws, pws->big_prompt);
    unhelp();
    shrink_big_prompt();
    if (p && p->group && std::abs(coupled) == p->group) {
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);
        pws->bar_on = 0;
        hi_lo_bar(1, 0);
    }
    return false;
}

// Cells of the lit row are painted like all others; the row is lit again afterwards.
static void light_row_again(PWS* pws)
{
    // Zero or above means that no cell of the lit row was repainted. From -4 the group becomes 4
    // again, and bar_on is cleared because the cells now stand unlit.
    if (pws->bar_coupled >= 0) return;
    pws->bar_coupled = i16(-pws->bar_coupled);
    if (!pws->bar_on) return;
    WithBits cells(pws->G_7control, GC7_BAR_PAINT);
    pws->bar_on = 0;
    hi_lo_bar(1, 0);
}

static bool is_pressed(const PWS* pws, u16 prompt, u16 line)
{
    return pws->G_mouse_prompt == prompt && pws->G_mouse_line == line;
}

static void paint_marked(PWS* pws)
{
    const bool stays = pws->big_prompt && enlarged_stays(pws);
    WithBits enlarged(pws->G_3control, stays ? GC3_IDLE_OR_BAR : 0);
    // While this bit is up redisplay() returns at once, so painters called from the loop cannot
    // start a second pass.
    WithBits loop(pws->G_7control, GC7_PROMPT_LOOP);
    Keep<u16> exit(pws->aux_inp.exit_code), column(pws->l_edit);
    AtPrompt place(pws, pws->G_prompt, pws->G_fldlin);
    const u16 current = pws->G_prompt, line = pws->G_fldlin;
    const prompt_c* at = record_of(pws, current);
    std::set<u16> lists;

    pws->G_2control |= GC2_PAINT_OFF;
    pws->G_8control &= ~GC8_HELP_UNPROTECTED;
    uchar marks[sizeof pws->redisplay_bits];
    // Copying the marks and clearing the originals before the loop keeps marks made during it for
    // the next pass.
    cpbuf(pws->redisplay_bits, marks, sizeof marks);
    nulls(pws->redisplay_bits, sizeof marks);
    for (u16 n = 1; n < bits_for_set; ++n) {
        const prompt_c* p = marks[n / 8] >> n % 8 & 1 ? record_of(pws, n) : nullptr;
        if (!p || ((p->action & PA_NO_REDISPLAY) && !(p->action & PA_LISTBOX))) continue;
        // Negating the absolute value can be repeated: the first column of group 4 turns 4 into
        // -4, and further columns leave it there.
        if (p->group && p->group == std::abs(pws->bar_coupled)) pws->bar_coupled = i16(-std::abs(pws->bar_coupled));
        pws->G_prompt = n;
        pws->G_fldlin = n == current || (at && at->group && at->group == p->group) ? line : u16(1);
        clear_clip(pws);
        if (is_bar(p->action)) {
            if (n != pws->scrollbarprompt) display_prompt(CF_LABEL | CF_VALUE);
            continue;
        }
        // A column of the enlarged prompt's own group would paint over it, so its value box is cut
        // out of the clip region. Clearing the clip before and after keeps the cut from reaching
        // the next prompt.
        const prompt_c* big = stays && n != pws->big_prompt ? record_of(pws, pws->big_prompt) : nullptr;
        if (big && big->group && big->group == p->group)
            draw_twice(pws, [&](HDC dc) {
                const pcoord& b = big->value_box;
                ExcludeClipRect(dc, b.x, b.y, b.x + b.w, b.y + b.d);
            });
        if (p->group && (!at || p->group != at->group)) lists.insert(p->group);
        // Where the pointer selects, the line alone is painted. One that has left it has changed other lines, too.
        const bool selects = pws->G_lbuttondown && n == current && (!pws->G_mouse_prompt || is_pressed(pws, n, line));
        const u16 held = selects ? 0x4048 : 0;
        display_prompt(u16(0x8002 | held));
        clear_clip(pws);
    }
    if (!stays) pws->big_prompt = 0;
    pws->G_2control &= ~GC2_PAINT_OFF;
    for (const u16 list : lists) {  // its bar tells that there is more of it, also before the cursor gets there
        const AtPrompt first(pws, list, top_line_of(pws, list));
        connect_scrollbar();
    }
}

// Bit 0 belongs to no prompt, as numbers begin at 1; it says that there are marks at all, and
// without it a prompt's own bit has no effect here. The row is lit last because paint_marked()
// paints over it.
void redisplay()
{
    PWS* pws = krt_pws();
    if (pws->G_7control & GC7_PROMPT_LOOP) return;
    if (!(pws->redisplay_bits[0] & 1)) return;
    DrawingLock drawing(pws);
    paint_marked(pws);
    light_row_again(pws);
}

void blankscreen() { krt_pws()->G_12control |= GC12_START_BLANK; }

void force_paint_invalid()
{
    PWS* pws = krt_pws();
    if ((pws->G_control & GC_LEAVE) || (pws->G_2control & GC2_CLOSE_ASKED) || gbl->quit == 3) return;
    // The arrays are emptied before the paint, and the bit is dropped so that this happens once
    // per request.
    if (pws->G_2control & GC2_REBUILD_PROMPTS) {
        nullscreenarrays(pws->screenMMD);
        pws->G_2control &= ~GC2_REBUILD_PROMPTS;
    }
    prompt(PF_SCREEN, 0);
    pws->directory_visible = 0;
}

void put_topline(u16 pmt, u16 line)
{
    // The top line lives in the group's leader, so a call for one column moves the whole list.
    const PWS* pws = krt_pws();
    if (prompt_c* leader = record_of(pws, leader_of(pws, pmt))) leader->topline = line;
}

u16 get_topline(u16 pmt) { return pmt ? top_line_of(krt_pws(), pmt) : u16(1); }
