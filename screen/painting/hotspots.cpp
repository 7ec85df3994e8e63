// What lies under the pointer: a prompt and its line, a push button, or a place in the message box.
#include "painting.h"

namespace
{
// Tells what the mouse position touches, as a number, a line and a zone. is_hot_spot tries the
// message box first, then the prompts through find_prompt and look_at, then the push buttons
// through find_button. They all answer with Found, in which a spot of 0 means that nothing was
// hit. On the way nip_prompt notes a prompt that is under the pointer but does not take the hit,
// and the cursor is changed to suit the result.
enum zone : u16 { NOWHERE = 0, ON_LABEL = 1, ON_VALUE = 2, IN_LABEL = 3, IN_VALUE = 4 };

struct Found {
    u32 spot = 0;
    i32 line = 0;
    u16 where = NOWHERE;
};
}  // namespace

// Both edges count: a box at x 10 with width 50 is hit from 10 to 60. A width of 0 means that
// there is no box.
static bool inside(const pcoord& b, i32 x, i32 y)
{
    return b.w && x >= b.x && x <= b.x + b.w && y >= b.y && y <= b.y + b.d;
}
static bool within_margins(const pcoord& b, i32 x, i32 y)
{
    return x > b.x + b.left_margin && x < b.x + b.w - b.right_margin && y > b.y + b.top_margin &&
           y < b.y + b.d - b.bottom_margin;
}

// Estimates the row from an even division of the height, then corrects it by at most one against
// the row's real place. With 3 lines in 60 pixels a row is 20 high; 19 pixels down gives 20 / 20 +
// 1 = 2, and the start of row 2 brings it back to 1.
static i32 line_under(prompt_c& p, i32 y)
{
    const pcoord& v = p.value_box;
    const i32 lines = std::max<i32>(p.lines, 1);
    const i32 from_top = std::max(y - v.y - v.top_margin + 1, 0);
    const i32 height = std::max(std::max((v.d - v.bottom_margin - v.top_margin) * 100 / lines, 1) / 100, 1);
    i32 line = std::min(from_top / height + 1, lines);
    pcoord row;
    get_display_xywd(0, &p.value_box, u16(lines), u16(line), &row);
    if (y < row.y && line > 1)
        --line;
    else if (y > row.y + row.d)
        ++line;
    return std::min(line, lines);
}

static Found look_at(const PWS* pws, u16 prompt, i32 x, i32 y)
{
    prompt_c& p = *pws->pmtrec[prompt];
    Found f;
    if (inside(p.value_box, x, y)) {
        f.where = within_margins(p.value_box, x, y) ? IN_VALUE : ON_VALUE;
        f.line = line_under(p, y);
    } else if (inside(p.label_box, x, y)) {
        f.where = within_margins(p.label_box, x, y) ? IN_LABEL : ON_LABEL;
        f.line = 1;
    } else {
        return f;
    }
    f.spot = prompt;
    if (is_bar(p.action))
        f.line = get_thumb_position(prompt) + 1;
    else
        f.line += top_line_of(pws, prompt) - 1;
    return f;
}

static bool overlap(const pcoord& a, const pcoord& b)
{
    return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.d && b.y < a.y + a.d;
}

// The highest number wins where boxes overlap; what is only shown lets the pointer through.
static Found find_prompt(PWS* pws, i32 x, i32 y)
{
    Found best;
    const prompt_c* big = record_of(pws, pws->big_prompt);
    const bool enlarged = big && big->level == pws->level;
    for (u16 i = pws->maxprompt; i; --i) {
        const prompt_c* p = record_of(pws, i);
        if (!p || is_hidden(p) || (!p->label_box.w && !p->value_box.w)) continue;
        const Found f = look_at(pws, i, x, y);
        if (f.spot) {
            const bool covered = p->action & PA_DISPLAY, other_level = p->level != pws->level;
            if (pws->G_listbox_prompt) {
                if (covered || other_level) pws->nip_prompt = i;
                best = f;
            } else if (covered || other_level) {
                // The walk goes downwards, so the first one noted has the highest number and is
                // kept.
                if (!pws->nip_prompt) pws->nip_prompt = i;
            } else {
                best = f;
            }
        }
        // Without an enlarged prompt the first hit ends the walk. With one, the walk goes on down
        // to its number, so that its own hit can replace those found above it.
        if (best.spot && (!enlarged || i <= pws->big_prompt)) break;
    }
    if (!best.spot || !enlarged || best.spot == pws->big_prompt) return best;
    const prompt_c& p = *pws->pmtrec[best.spot];
    const bool value = best.where == ON_VALUE || best.where == IN_VALUE;
    const bool under = value ? overlap(p.value_box, big->value_box) : overlap(p.label_box, big->label_box);
    // A prompt that the enlarged one overlaps is not hit where the pointer is on the enlarged one;
    // it is left in nip_prompt.
    if (!under || !(inside(big->label_box, x, y) || inside(big->value_box, x, y))) return best;
    pws->nip_prompt = u16(best.spot);
    return {};
}

// Buttons are numbered 1000 plus their slot and answer with their key as the line. A list button
// answers with the negative row instead, or 0 outside its rows.
static Found find_button(const PWS* pws, i32 x, i32 y)
{
    for (u32 slot = std::size(pws->buttons); slot--;) {
        button_c* b = pws->buttons[slot];
        if (!b || !inside(b->box, x, y)) continue;
        Found f{1000 + slot, b->btn_key, NOWHERE};
        if (!(b->btn_flags & BTN_LIST)) return f;
        if (!b->btn_rows) b->btn_rows = 1;
        const i32 height = std::max((b->box.d - b->box.bottom_margin - b->box.top_margin) / b->btn_rows, 1);
        const i32 from_top = y - b->box.top_margin - b->box.y, row = from_top / height + 1;
        f.line = from_top < 0 || row > b->btn_rows ? 0 : -row;
        return f;
    }
    return {};
}

static void show_cursor(PWS* pws, const Found& f)
{
    if ((pws->G_5control & GC5_CURSOR_ALONE) || (pws->G_9control & GC9_CURSOR_ALONE)) return;
    const prompt_c* p = record_of(pws, f.spot);
    const bool text = f.where == IN_VALUE && p && !(p->action & PA_LIST_ROW) && !pws->buttons[0] &&
                      !(pws->G_9control & GC9_GROUP_WHOLE);
    const HCURSOR wanted = LoadCursorA(0, text ? IDC_IBEAM : IDC_ARROW);
    (text ? gbl->ibeam_cursor : gbl->arrow_cursor) = wanted;
    // The message is posted when the cursor changes, not at each movement of the mouse.
    if (pws->current_cursor == wanted) return;
    gbl->current_cursor = pws->current_cursor = wanted;
    post_message(pws->app_handle, pws, WM_COMMAND, 207, wanted);
}

u32 is_hot_spot(u16* zone)
{
    PWS* pws = krt_pws();
    if (zone) *zone = 0;
    if (!pws->screen_painted) return 0;
    gbl->in_live_window = 3;
    // Has to be cleared before find_prompt, which keeps a number that is already there.
    pws->nip_prompt = 0;
    const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
    const i32 from_x = x - pws->G_hlp_x, from_y = y - pws->G_hlp_y;
    Found f;
    if (pws->G_hlp_w && from_x >= 0 && from_x <= pws->G_hlp_w && from_y >= 0 && from_y <= pws->G_hlp_d)
        f = {10000u + u32(from_x), from_y, NOWHERE};
    else
        f = find_prompt(pws, x, y);
    // With a button in slot 0, a hit on a prompt other than the last one still gives way to a
    // button under the pointer.
    if (!f.spot || (pws->buttons[0] && f.spot != pws->maxprompt))
        if (const Found b = find_button(pws, x, y); b.spot) f = b;
    show_cursor(pws, f);
    if (zone) *zone = u16(f.spot || !(pws->G_5control & GC5_ZONE_WHERE_NOTHING) ? f.where : f.where | 0x10);
    // The line takes the upper 16 bits, so a caller has to read it back as signed: row -3 of
    // button 1000 is 0xFFFD03E8.
    return f.spot | u32(u16(i16(f.line))) << 16;
}
