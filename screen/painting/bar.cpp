// Required prompts, the bar that runs across all columns of a list, and what keeps the cursor in a line list.
#include "painting.h"
#include "ranges.h"

bool is_range_at(u16 prompt, u16 line)
{
    return action(prompt) & (PA_NUMBER | PA_DATE) && is_range(fdget(nullptr, prompt, line));
}

// What was typed to be looked for is no amount and no date.
static u16 ck_ranges(PWS* pws)
{
    for (u16 i = 2; i <= pws->maxprompt; ++i)
        for (u16 line = 1; action(i) & (PA_NUMBER | PA_DATE) && line <= fdlin(nullptr, i); ++line) {
            if (!is_range_at(i, line)) continue;
            page(ck_whichpage(i));
            pws->G_prompt = i;
            pws->G_fldlin = line;
            pws->G_control |= GC_STAY;
            errmsg(MSGF_BOX, "?This can be looked for, but not filed");
            return i;
        }
    return 0;
}

u16 ck_required()
{
    PWS* pws = krt_pws();
    if (const u16 range = ck_ranges(pws)) return range;
    if (!pws->pmt_required) return 0;
    u16 first = 0;
    {
        AtPrompt place(pws, pws->G_prompt, pws->G_fldlin);
        for (u16 i = 2; i <= pws->maxprompt; ++i) {
            const prompt_c* p = record_of(pws, i);
            if (!p || !(p->action & PA_REQUIRED) || *fdget(nullptr, i, 0)) continue;
            page(ck_whichpage(i));
            pws->G_prompt = i;
            display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT);
            if (!first) first = i;
        }
    }
    if (!first) return 0;
    page(ck_whichpage(first));
    pws->G_control |= GC_STAY;
    pws->G_5control &= ~GC5_HELP_FOLLOWS;
    pws->G_prompt = first;
    pws->G_fldlin = 1;
    display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT);
    errmsg(MSGF_BOX, "Highlighted field(s) require data", 0, 0, "", "");
    return first;
}

static void one_line(u16 pmt, u16 lin, u16 flag)
{
    PWS* pws = krt_pws();
    DrawingLock drawing(pws);  // left to its holder when the thread had it before
    AtPrompt place(pws, pmt, lin);
    display_prompt(flag);
    GdiFlush();
}

void hilite(u16 pmt, u16 lin)
{
    krt_pws()->G_still_lit = 0;
    one_line(pmt, lin, 0x404A);
}

void lolite(u16 pmt, u16 lin) { one_line(pmt, lin, 0x484A); }

// The screen's last prompt, usually a scroll bar, lies over the list: its cells are lit only beside it.
static bool clip_beside_last(PWS* pws, const pcoord& cell, u16 member)
{
    const prompt_c* last = record_of(pws, pws->maxprompt);
    if (!last || member == pws->maxprompt || is_hidden(last) || !last->value_box.w) return true;
    const i32 from = last->value_box.x, to = from + last->value_box.w;
    i32 left = cell.x, right = cell.x + cell.w;
    const bool apart = right <= from || left >= to || cell.y >= last->value_box.y + last->value_box.d ||
                       cell.y + cell.d <= last->value_box.y;
    if (apart) return true;
    if (left < from)
        right = from;
    else
        left = to;
    if (left >= right) return false;
    pws->clip_region = CreateRectRgn(left, cell.y, right, cell.y + cell.d);
    for (HDC dc : {pws->hDC, pws->memDC})
        if (dc) SelectClipRgn(dc, pws->clip_region);
    return true;
}

static void drop_clip(PWS* pws)
{
    if (!pws->clip_region) return;
    DeleteObject(std::exchange(pws->clip_region, 0));
    clear_clip(pws);
}

static void paint_cell(PWS* pws, u16 member, prompt_c& m, i32 line, bool on)
{
    if (pws->G_7control & GC7_BAR_PAINT) {
        AtPrompt place(pws, member, pws->bar_line);
        display_prompt(u16((on ? CF_CURRENT : 0) | CF_GROUP_PASS | CF_LINE_GIVEN | CF_VALUE));
        if (!on) return;
    }
    hot_spot_onoff(72, &m.value_box, on ? &pws->G_mskp : &pws->G_mskd, member, u16(on ? line : -line), 0);
}

void hi_lo_bar(u16 hi_lo, u16 flag)
{
    PWS* pws = krt_pws();
    if (pws->in_hi_lo_bar || (pws->G_9control & GC9_BAR_ALONE) || (pws->G_7control & GC7_PROMPT_LOOP) ||
        hi_lo == pws->bar_on)
        return;
    pws->bar_on = hi_lo;
    DrawingLock drawing(pws);
    Keep<u16> at_work(pws->in_hi_lo_bar, 1);
    if ((flag & 0x1A00) == 0x1A00) {
        const prompt_c* current = record_of(pws, pws->G_prompt);
        pws->bar_line = pws->G_fldlin;
        pws->bar_coupled = current ? i16(current->group) : i16(0);
    }
    pws->bar_coupled = i16(std::abs(pws->bar_coupled));
    const u16 group = u16(pws->bar_coupled);
    if (const prompt_c* leader = record_of(pws, group)) {
        const i32 top = leader->topline ? leader->topline : 1, line = pws->bar_line;
        const bool is_shown = line >= top && line < top + leader->lines;
        each_column(pws, is_shown ? group : u16(0), [&](u16 i, prompt_c& m) {
            drop_clip(pws);
            if (!(flag & 0x80) && (is_hidden(&m) || (m.action & PAH_SCROLL_BAR))) return;
            if (clip_beside_last(pws, m.value_box, i)) paint_cell(pws, i, m, line - top + 1, hi_lo);
        });
        drop_clip(pws);
    }
    if (!hi_lo)
        pws->bar_coupled = pws->bar_line = 0;
    else if (!pws->dragging_thumb)
        connect_scrollbar();
}

void stayfield()
{
    PWS* pws = krt_pws();
    const u16 exit = pws->aux_inp.exit_code;
    if (pws->G_fldlin <= 1 && exit == EXIT_UP) {
        pws->G_fldlin = 1;
        pws->G_control |= GC_STAY;
        return;
    }
    if (exit != EXIT_DOWN && exit != EXIT_NEXT) return;
    u16 filled = 1;  // also when nothing is
    for (u16 column = 5; column <= 24; ++column) filled = std::max(filled, fdlin(nullptr, column));
    if (filled > pws->G_fldlin) return;
    pws->G_fldlin = filled;
    pws->G_control |= GC_STAY;
}
