// A window of another size gets its screen rebuilt in proportion; an enlarged prompt shrinks back before that.
#include "painting/painting.h"
#include "print.h"
#include "rec/screen.h"
#include "waiting_events.h"

// Rebuilds and repaints a window's screen after a change of size. resize_repaint is the entry: it
// waits for the first painting, takes the drawing lock, lets rebuild renew prompts and back buffer
// where change_size asks for it, paints the whole screen and queues a key to tell that it is done.
// rebuild shrinks an enlarged prompt first, because shrink_big_prompt measures the boxes that the
// new arrays overwrite. The steps communicate through flags on the window, so their order matters.
static void new_back_buffer(PWS* pws)
{
    if (!pws->memDC || !pws->app_handle.load()) return;
    RECT client{};
    GetClientRect(pws->app_handle, &client);
    const HBITMAP fresh = CreateCompatibleBitmap(pws->screenDC, client.right, client.bottom);
    if (!fresh) return;
    // SelectObject returns the old bitmap, which must be out of the device context before it can
    // be deleted. When the new one could not be created, the old one stays in use.
    DeleteObject(SelectObject(pws->memDC, fresh));
    pws->back_bitmap = fresh;
}

// Programs change how their prompts are entered while they run: that holds in every size. The line that is lit stays in
// sight also where a list has fewer lines now.
static void rebuild_prompts(PWS* pws)
{
    const u16 lit = u16(std::abs(pws->bar_coupled));
    const prompt_c* before = record_of(pws, lit);
    // Copied now, because the rebuild reuses the same slot and overwrites topline.
    const u16 top = before ? before->topline : u16(0);
    constexpr u64 entered = PA_DISPLAY | PA_READ_ONLY | PA_SKIP;
    std::vector<u64> now;
    for (u16 i = 1; i <= pws->maxprompt; ++i) now.push_back(action(i) & entered);
    nullscreenarrays(pws->screenMMD);
    // The new screen may have fewer or more prompts than were noted, so the shorter count limits
    // the loop.
    for (u16 i = 1; i <= std::min<size_t>(pws->maxprompt, now.size()); ++i)
        if (prompt_c* p = record_of(pws, i)) p->action = (p->action & ~entered) | now[i - 1];
    if (prompt_c* list = record_of(pws, lit); list && pws->bar_line >= top)
        list->topline = u16(std::max(i32(top), pws->bar_line - list->lines + 1));
}

static void rebuild(PWS* pws)
{
    // Cleared at the start, so that a request set during the rebuild is still there afterwards.
    pws->change_size = 0;
    gbl->changing_size = 1;
    unhelp();
    pws->G_1control &= ~GC1_PAINTED;
    if (!pws->needs_repaint) ShowCaretKeyentry(0);
    shrink_big_prompt();
    for (u16 i = 1; i <= pws->maxprompt; ++i)
        if (prompt_c* p = record_of(pws, i); p && p->saved_images[0])
            pshpop(17, std::exchange(p->saved_images[0], nullptr), 0, 0, 0, 0);
    if (!pws->hDC) pws->hDC = pws->screenDC;
    if (!pws->measure_scrDC) pws->measure_scrDC = CreateCompatibleDC(pws->screenDC);
    pws->G_2control |= GC2_REBUILD_PROMPTS;
    // Must precede rebuild_prompts, which scales by these factors.
    if (pws->G_6control & GC6_FULL_SIZE) pws->x_adj = pws->y_adj = 100;
    rebuild_prompts(pws);
    new_back_buffer(pws);
    pws->G_9control &= ~GC9_PAINTED_ONCE;
    gbl->changing_size = 0;
}

// A report that is shown is painted by its viewer. It takes no macro's keys, and would wait for their end for ever.
static bool repaint_report(PWS* pws)
{
    if (!pws->stt) return false;
    // The count is held up while the report is looked at. The lock covers just the change of the
    // count, not the calls in between.
    const auto use = [&](i16 by) {
        LockWord lock(gbl->in_use_lock);
        pws->stt->use_count = i16(pws->stt->use_count + by);
    };
    use(1);
    const bool is_shown = pws->stt->view_open && page(0) == 2;
    if (is_shown) show_locked_title(1);
    if (is_shown) queue_event(pws, KEY_481);
    use(-1);
    return is_shown;
}

void resize_repaint(u32 flag)
{
    PWS* pws = krt_pws();
    if (pws->G_stop_repaint || (pws->G_2control & GC2_STOP) || (pws->G_7control & GC7_PAINTING)) return;
    WithBits resizing(pws->G_8control, GC8_RESIZING);
    // Waits for the first painting in up to 100 sleeps of a millisecond, then gives up without
    // repainting.
    for (u16 i = 0; !pws->screen_painted && i < 100; ++i) Sleep(1);
    if (pws->screen_painted == 0 || pws->screen_painted == -1) return;
    const u16 touched = pws->aux_inp.state & ED_TOUCHED;  // painting places the caret, as typing does
    {
        DrawingLock drawing(pws);
        // Turns away a nested call at the top of this function. No return lies between here and
        // the line that clears it.
        pws->G_stop_repaint = 1;
        if (pws->change_size || pws->hDC == pws->screenDC) {
            WithBits working(pws->G_2control, GC2_SIZE_CHANGING | GC2_REBUILD_PROMPTS);
            if (pws->change_size) rebuild(pws);
            font_adjust();
        }
        const bool report = pws->G_2control & GC2_REPORT_VIEW;
        if (report) {
            pws->G_prompt = pws->G_p_RSP;
            pws->G_mskd.rgb_bottom = pws->G_mskd.rgb_top = gbl->G_colors[3];
        }
        pws->G_7control &= ~GC7_PROMPT_LOOP;
        WithBits held(pws->G_2control, GC2_PAINT_OFF);
        // Noted before the whole screen is painted, so that the same prompt can be made current
        // again afterwards.
        const u16 current = pws->G_prompt;
        prompt(flag | whole_screen, 0);
        if (report) {
            pws->G_mskd.rgb_bottom = pws->G_mskd.rgb_top = gbl->G_colors[4];
            pws->G_mskp.rgb_text = gbl->G_colors[0];
        }
        pws->caret_height = 0;
        if (current) prompt(PF_CURRENT, current);
    }
    pws->last_width = std::max<u16>(pws->last_width, 1);
    pws->last_depth = std::max<u16>(pws->last_depth, 1);
    pws->G_1control &= ~GC1_CARET_OFF;
    ShowCaretKeyentry(0);
    pws->G_stop_repaint = 0;
    pws->aux_inp.state = u16((pws->aux_inp.state & ~ED_TOUCHED) | touched);
    if (touched && pws->inps && pws->inps->editing) pws->G_control |= GC_KEEP_COLUMN;  // typing goes on where it was
    // One key is queued either way: KEY_481 by repaint_report for a shown report, KEY_480
    // otherwise.
    if (!repaint_report(pws)) put_auto_spec_key(pws, KEY_480);
    pws->G_5control &= ~GC5_RESERVED_RESIZE;
    pws->G_10control &= ~GC10_RESERVED_1000;
}

// ---- the enlarged prompt

static void restore_place(const PWS* pws, pcoord& box, u16 prompt, i32 x_field, i32 y_field, i32 w_field, i32 d_field)
{
    const auto number = [&](i32 field) { return i32(sbtos(fdget(pws->screenMMD, field, prompt))); };
    const i32 column = number(x_field), row = number(y_field), across = pws->x_adj, down = pws->y_adj;
    i32 width = number(w_field), depth = number(d_field);
    if (!width) width = sbtos(fdget(pws->screenMMD, w_field, 1));
    if (!depth) depth = sbtos(fdget(pws->screenMMD, d_field, 1));
    box.x = u16(column * across / 100);
    box.y = u16(row * down / 100);
    // Scales edges as scale_box does, so the prompt returns to the place it had: x 100 and width
    // 50 at 150 percent give 225 - 150 = 75. box.x must be set before this.
    box.w = u16(width ? (width + column) * across / 100 - box.x : 0);
    box.d = u16(depth ? (depth - 1 + row) * down / 100 - box.y + 1 : 0);
}

static bool on_this_page(const PWS* pws, u16 i, const prompt_c& p)
{
    const u16 shown = page(0);
    // Page 0 stands on every page. For 255 the list itself is read from the record, since the slot
    // keeps just the mark.
    return !p.page || p.page == shown ||
           (p.page == 255 && CheckFlagString(fdget(pws->screenMMD, rec::screen::page, i), sstob(i16(shown))));
}

void shrink_big_prompt()
{
    PWS* pws = krt_pws();
    const u16 enlarged = pws->big_prompt;
    prompt_c* big = record_of(pws, enlarged);
    if (!big || (pws->G_9control & GC9_ENLARGING)) return;
    DrawingLock drawing(pws);
    const u16 current = pws->G_prompt;
    if (enlarged != current) unhelp();
    clear_clip(pws);
    // Each pointer is emptied as it is handed over, so a later call does not use the saved pixels
    // again.
    for (MMD** saved : {&pws->bigpatMMD, &pws->bigpmtMMD})
        if (*saved) pshpop(1, std::exchange(*saved, nullptr), 0, 0, 0, 0);
    WithBits shrinking(pws->G_9control, GC9_SHRINKING);
    // A box without width or depth is left out of the minimum; its position would otherwise pull
    // the area towards it.
    const auto cover = [](const pcoord& a, const pcoord& b) {
        const i32 x = a.w && b.w ? std::min(a.x, b.x)
                      : a.w      ? a.x
                                 : b.x,
                  y = a.d && b.d ? std::min(a.y, b.y)
                      : a.d      ? a.y
                                 : b.y;
        return RECT{x, y, std::max(a.x + a.w, b.x + b.w), std::max(a.y + a.d, b.y + b.d)};
    };
    // Measured before restore_place, while the boxes still have their enlarged size.
    const RECT covered = cover(big->value_box, big->label_box);
    restore_place(pws, big->value_box, enlarged, rec::screen::value_x, rec::screen::value_y, rec::screen::value_w,
                  rec::screen::value_d);
    restore_place(pws, big->label_box, enlarged, rec::screen::caption_x, rec::screen::caption_y, rec::screen::caption_w,
                  rec::screen::caption_d);
    pws->big_prompt = 0;
    // Edges that merely meet do not count: a box with x 50 and w 50 does not touch an area that
    // starts at 100.
    const auto touches = [&](const pcoord& b) {
        return b.w && b.d && b.x < covered.right && b.x + b.w > covered.left && b.y < covered.bottom &&
               b.y + b.d > covered.top;
    };
    // The sheet that prompts stand on came back with the saved pixels; painted again it would cover all others.
    const auto is_sheet = [&](const prompt_c& p) {
        const pcoord& b = p.label_box;
        return (p.action & PA_DISPLAY) && b.x <= covered.left && b.y <= covered.top && b.x + b.w >= covered.right &&
               b.y + b.d >= covered.bottom;
    };
    const prompt_c* at = record_of(pws, current);
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        prompt_c* p = record_of(pws, i);
        if (!p || (p->action & PA_NO_REDISPLAY) || is_hidden(p) || !on_this_page(pws, i, *p)) continue;
        if ((!touches(p->label_box) && !touches(p->value_box)) || is_sheet(*p)) continue;
        p->vanished = 0;
        pws->G_prompt = i;
        // Group 0 means no group; a current prompt without one is lit alone.
        const bool lit = i == current || (at && at->group && at->group == p->group);
        prompt(lit && (!pws->mouse_line || pws->mouse_line == pws->G_fldlin) ? 4 : 8, i);
    }
    pws->G_still_lit = 0;
    // The loop moved G_prompt to each prompt it painted.
    pws->G_prompt = current;
}
