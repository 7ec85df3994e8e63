// The text box that a right click on a list line asks for, and what message boxes leave behind on a screen.
#include "painting.h"
#include "host.h"

// Shows the text for a right-clicked list line in a message box, and repaints the prompts that
// such a box has covered. tooltip moves the bar to the line, takes the text from the directory's
// owner or from the screen record, opens the box and waits for a closing key. That key decides
// whether another tooltip is due or the screen's functions stop. paint_under_msg works on its own
// from a rectangle. Both move G_prompt and G_fldlin for the calls they make, under a guard for the
// current place.
static void bar_to(PWS* pws, u16 line)
{
    WithBits cells(pws->G_7control, GC7_BAR_PAINT);
    hi_lo_bar(0, 0x1A00);
    pws->G_fldlin = line;
    hi_lo_bar(1, 0x1A00);
}

// The owner of a directory knows more about its lines than their text; its entry leaves it in the library's block.
static void ask_owner(PWS* pws)
{
    const PWS* parent = pws->parentPWS;
    if (cmpb(pws->ScreenName, "DIRECTORY") || !parent || !*parent->tooltip_owner) return;
    uchar entry[60] = {};
    // With CUSTOMER as the owner the entry is get_CUSTOMER_tooltip; 59 characters leave room for
    // the closing zero.
    cpcat(59, entry, "get_", parent->tooltip_owner, "_tooltip", nullptr);
    pws->tols->record = rlget(nullptr, 1, pws->rmouse_line) >> 1;
    entrypoint("tooltip", entry, "");
}

// The text is used up, so that the next request asks afresh. A screen record has room for those of prompt 1 only:
// the fields behind hold the prompts' order, places and marks.
static std::string take_text(const PWS* pws, u16 prompt, u16 line)
{
    std::string words;
    if (pws->tols) {
        // Text from the block comes first and is cut at 10000 characters; the screen record is
        // read only if the block gave none.
        words = ctext(pws->tols->text).whole().substr(0, 10000);
        *pws->tols->text = 0;
    }
    constexpr i32 stored = 99;
    if (words.empty() && prompt == 1) {
        words = ctext(fdget(pws->screenMMD, stored, line)).line();
        fdput(pws->screenMMD, stored, line, nullptr);
    }
    return words;
}

static u16 wait_until_closed(PWS* pws)
{
    // Key 0 is in the list too, so it also ends the wait; a key that is not listed is swallowed
    // and the box stays.
    static constexpr u16 closing[] = {0,        KEY_ENTER, KEY_ESC,  KEY_UP,      KEY_DOWN,
                                      KEY_PGUP, KEY_PGDN,  KEY_QUIT, MOUSE_PRESS, MOUSE_RIGHT};
    pws->G_want_mouse_msg = 1;
    u16 key;
    do key = wait_for_key();
    while (std::find(closing, std::end(closing), key) == std::end(closing));
    pws->G_want_mouse_msg = 0;
    return key;
}

void tooltip()
{
    PWS* pws = krt_pws();
    pws->G_7control &= ~GC7_TOOLTIP_PENDING;
    const u16 prompt = pws->rmouse_prompt, line = pws->rmouse_line;
    // The block may still be missing after this, and then only text from the screen record can be
    // shown.
    if (!pws->tols) ini_G_tooltip();
    if (pws->tols) ask_owner(pws);
    std::string words = take_text(pws, prompt, line);
    const prompt_c* p = record_of(pws, prompt);
    AtPrompt place(pws, pws->G_prompt, pws->G_fldlin);
    // The bar moves before the text is tested, so a line without a tooltip is marked as well.
    bar_to(pws, line);
    if (words.empty() || !p) {
        pws->rmouse_prompt = pws->rmouse_line = 0;
        return;
    }
    pws->G_prompt = prompt;
    {
        WithBits bar_stays(pws->G_9control, GC9_BAR_ALONE);
        // The box starts four rows past the line. Pixels become columns by division: x 120 with
        // columns of 8 gives 15, and a column width of 0 counts as 1.
        msg_window(words.c_str(), u16(line + 4), u16(p->value_box.x / std::max<u16>(gbl->G_standard_col, 1)), 0);
    }
    pws->l_keyhit = i16(wait_until_closed(pws));
    {
        WithBits closing(pws->G_1control, GC1_START_REFUSED);
        unhelp();
    }
    pws->G_fldlin = line;
    {
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);
        hi_lo_bar(1, 0x1A00);
    }
    const u32 under = is_hot_spot(nullptr);
    const bool elsewhere = u16(under) != prompt || u16(under >> 16) != line;
    if (pws->l_keyhit == MOUSE_RIGHT && elsewhere) {
        pws->G_7control |= GC7_TOOLTIP_PENDING;
    } else {
        pws->aux_inp.exit_code = 0;
        stop_funcs();
    }
    pws->rmouse_prompt = pws->rmouse_line = 0;
}

void paint_under_msg(u32 top, u32 bottom, u32 left, u32 right)
{
    PWS* pws = krt_pws();
    Keep<INP> descriptor(pws->screen_inp);
    const u16 current = pws->G_prompt, line = pws->G_fldlin;
    AtPrompt place(pws, current, line);
    const prompt_c* at = record_of(pws, current);
    for (u16 f = 1; f <= pws->maxprompt; ++f) {
        prompt_c* p = record_of(pws, f);
        if (!p || is_hidden(p) || (p->action & PA_NO_REDISPLAY) || is_bar(p->action)) continue;
        const pcoord &v = p->value_box, &c = p->label_box;
        // A prompt is left out only if both its boxes lie on the same side of the rectangle or
        // neither has a y. With top at 100, boxes ending at 70 and 90 are left out, but one above
        // and one below still count as covered. Touching edges count too.
        const bool apart = (!v.y && !c.y) || (v.y > bottom && c.y > bottom) ||
                           (u32(v.y + v.d) < top && u32(c.y + c.d) < top) || (v.x > right && c.x > right) ||
                           (u32(v.x + v.w) < left && u32(c.x + c.w) < left);
        if (apart) continue;
        const bool grouped = at && at->group && at->group == p->group;
        const bool lit = current && (f == current || f == pws->to_prompt || grouped);
        pws->G_prompt = f;
        pws->G_fldlin = !lit ? u16(1) : f == current && pws->aux_inp.exit_code == EXIT_ESC ? line : u16(0);
        display_prompt(lit ? 11 : 3);
        if (!grouped) continue;
        pws->G_fldlin = line;
        hot_spot_onoff(72, &p->value_box, &pws->G_mskp, f, u16(line - top_line_of(pws, f) + 1), 0);
    }
}
