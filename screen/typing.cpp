// What was being typed goes on where it was: 15, a look at another screen and 0 are 150.
#include "typing.h"

static thread_local u32 opened_screens;

void count_opened_screen() { ++opened_screens; }

// Filing takes the text as complete; after any other key, and after a question whether to leave, typing goes on.
static bool interrupts(const PWS* pws)
{
    const u16 key = u16(pws->G_lastkey);
    const bool files = key == KEY_FILE || key == KEY_FILE_STAY || key == KEY_FILE_CTRL || key == KEY_FILE_COPY;
    return pws->G_action == EXIT_ESC || (pws->G_action == EXIT_KEY && !files);
}

void Typing::ended(const PWS* pws, u16 at_prompt, u16 at_line)
{
    is_interrupted = interrupts(pws);
    screens = opened_screens;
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

void Typing::go_on(PWS* pws, u16 at_prompt, u16 at_line) const
{
    if (!is_interrupted && screens == opened_screens) return;
    if (at_prompt != prompt || at_line != line || !(state & ED_TOUCHED)) return;
    const prompt_c* p = record_of(pws, prompt);
    if (!p || (p->action & (PA_DATE | PAH_TIME))) return;  // completed when its input ended: the next key begins anew
    if (ctext(fdget(nullptr, prompt, line)).line() != text) return;
    pws->l_flag = u16((pws->l_flag & ~ED_DECIMALS) | state);
    pws->l_edit = column;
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
