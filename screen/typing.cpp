// What was being typed goes on where it was: 15, a look at another screen and 0 are 150.
#include "typing.h"
#include "rec/screen.h"

static bool waits_for(const uchar* whens, u16 key)
{
    for (; *whens; whens = fdsub(whens)) {
        const u32 when = u32(s8btd(whens));
        if ((when & WHEN_KEY) && (when >> 25) + KEY_F1 == key) return true;
    }
    return false;
}

// What is looked up when any key has ended its input: an item, a name.
static bool is_looked_up(const PWS* pws) { return srhs(fdget(pws->screenMMD, rec::screen::exits, pws->G_prompt), "*"); }

static bool turns_page(const PWS* pws) { return pws->G_action == EXIT_NEXT_PAGE || pws->G_action == EXIT_PREV_PAGE; }

bool only_closed_box(const PWS* pws) { return pws->G_action == EXIT_NONE && pws->l_flag & ED_BOX_CLOSED; }

// Keys that browse or clear ask before they drop what was typed: the user may say no.
static bool asks_first(const PWS* pws)
{
    const u16 key = u16(pws->G_lastkey);
    return pws->G_action == EXIT_KEY && (key == KEY_CLEAR || (key >= KEY_F3 + KEY_SHIFT && key <= KEY_F5 + KEY_SHIFT));
}

// A key that only leads away for a moment, or that nothing waits for: pressed by mistake, it may not cost the digits
// before it. All others take the text as complete: the next key begins anew.
static bool interrupts(const PWS* pws)
{
    const u16 exit = pws->G_action, key = u16(pws->G_lastkey);
    if (only_closed_box(pws)) return true;
    if (turns_page(pws) || exit == EXIT_FIND) return !is_looked_up(pws);
    // The button is still down, the hand shook; or he clicked into what he was typing, to place the caret.
    if (exit == EXIT_RELEASE && (pws->l_keyhit == MOUSE_DRAG || pws->G_control & GC_CHANGED)) return true;
    if (exit == EXIT_RIGHT || exit == EXIT_RIGHT_UP || exit == EXIT_RIGHT_DOUBLE) return true;  // the wrong button
    if (exit != EXIT_KEY) return exit == EXIT_ESC || (exit == EXIT_SEARCH && key == KEY_F1);
    if (asks_first(pws) || key == KEY_TASK_LINE || key == KEY_F4 || key == KEY_QUIT) return true;
    if (key == KEY_RUN || key == KEY_PRINT) return true;  // lookups pass them by: the text is still to be taken
    if (is_looked_up(pws)) return false;
    return key == KEY_DELETE ||
           (!waits_for(pws->pmt_whens, key) && !waits_for(pws->scr_whens, key) && !waits_for(gbl->G_whenS, key));
}

// No function of the prompt has heard of the text yet.
static bool is_unheard(const PWS* pws)
{
    const u16 exit = pws->G_action;
    return exit == EXIT_NONE || exit == EXIT_RIGHT || exit == EXIT_RIGHT_UP || exit == EXIT_RIGHT_DOUBLE ||
           (exit == EXIT_RELEASE && pws->l_keyhit != MOUSE_RELEASE) ||  // also beyond the field's end
           (exit == EXIT_KEY && pws->G_lastkey == KEY_TASK_LINE);
}

void Typing::ended(PWS* pws, u16 at_prompt, u16 at_line)
{
    if (std::exchange(is_resumed, false)) cpn(before.c_str(), pws->G_old_kout, 2049);
    is_untaken = is_unheard(pws);
    const bool only_looked = turns_page(pws) && at_prompt != prompt && !(pws->l_flag & ED_TOUCHED);
    if (only_looked && is_interrupted) return;  // he comes back to what he was typing
    is_interrupted = interrupts(pws);
    is_asked = asks_first(pws);
    is_changed = pws->G_control & GC_CHANGED;
    prompt = at_prompt;
    line = at_line;
    state = pws->l_flag & (ED_TOUCHED | ED_DECIMALS);
    column = pws->l_edit;
    locked = pws->G_locked_in_field;
    drag_prompt = pws->G_drag_prompt;
    from = pws->G_drag_x1;
    to = pws->G_drag_x2;
    first_line = pws->G_drag_line1;
    last_line = pws->G_drag_line2;
    text = ctext(fdget(nullptr, prompt, line)).line();
}

void Typing::functions_ran(const PWS* pws)
{
    const bool are_elsewhere = pws->G_control & GC_STAY || pws->G_5control & GC5_JUST_FILED;
    if (is_asked && are_elsewhere) is_interrupted = false;
}

void Typing::go_on(PWS* pws, u16 at_prompt, u16 at_line)
{
    const bool goes_on =
        is_interrupted && at_prompt == prompt && at_line == line && ctext(fdget(nullptr, prompt, line)).line() == text;
    is_resumed = goes_on && is_changed && is_untaken;
    if (!is_resumed) before = ctext(fdget(nullptr, at_prompt, at_line)).line();
    if (!goes_on) return;
    if (is_changed) pws->G_control |= GC_CHANGED;  // also when nothing more is typed
    const prompt_c* p = record_of(pws, prompt);
    if (!p || !(state & ED_TOUCHED)) return;
    if (p->action & (PA_DATE | PAH_TIME)) return;  // completed when its input ended: the next key begins anew
    pws->l_flag = u16((pws->l_flag & ~ED_DECIMALS) | state);
    pws->l_edit = column;
    pws->aux_inp.start_cursor = i16(column);  // lighting the line of a list takes it from there
    pws->last_prompt = prompt;                // the cursor of another one starts in front
    pws->caret_fixed_x = 0;
    pws->G_control |= GC_KEEP_COLUMN;
    pws->G_locked_in_field = locked;
    pws->G_drag_prompt = drag_prompt;
    pws->G_drag_x1 = from;
    pws->G_drag_x2 = to;
    pws->G_drag_line1 = first_line;
    pws->G_drag_line2 = last_line;
    cpn(fdget(nullptr, prompt, line), pws->G_old_kout, 2049);  // the selection belongs to this text
}
