// Runs the functions that a screen or a prompt names for an event. Whether an entry is meant is said by its when
// word; the functions answer through the control words of the workspace.
#include "internal.h"
#include "accounting.h"

namespace
{
// Events that only entries bound to a key code are meant for, and whether others may still run for the state of
// the data.
struct KeyEvent {
    u16 first, last;
    u16 code;
    bool or_state;
};
constexpr KeyEvent key_events[] = {
    {EXIT_NEXT_PAGE, EXIT_PREV_PAGE, 44, true},
    {EXIT_IDLE, EXIT_IDLE, 46, false},
    {EXIT_TASK, EXIT_TASK, 45, false},
    {EXIT_RELEASE, EXIT_RELEASE, 60, false},
    {EXIT_RIGHT, EXIT_RIGHT, 63, false},
    {EXIT_RIGHT_UP, EXIT_RIGHT_UP, 28, false},
    {EXIT_HOT_LEFT, EXIT_HOT_LEFT, 29, false},
    {EXIT_524, EXIT_524, 30, false},
    {EXIT_RIGHT_DOUBLE, EXIT_RIGHT_DOUBLE, 15, false},
    {EXIT_DRAG, EXIT_DRAG, 65, false},
    {EXIT_RIGHT_DRAG, EXIT_RIGHT_DRAG, 66, false},
    {EXIT_527, EXIT_527, 67, false},
    {EXIT_528, EXIT_528, 68, false},
    {EXIT_THUMB, EXIT_SNAP_BACK, 71, false},
    {EXIT_KEYPRESS, EXIT_KEYPRESS, 69, false},
    {EXIT_ARROW, EXIT_ARROW, 70, false},
    {EXIT_LIST_CHOSEN, EXIT_LIST_CHOSEN, 73, true},
    {EXIT_MOVED, EXIT_MOVED, 74, false},
    {EXIT_START, EXIT_START, 75, false},
    {60, 60, 76, false},
};
constexpr u16 code_press = 47, code_search = 31, code_listbox = 72, code_any_key = 69, code_wheel_up = 77,
              code_wheel_down = 78;

class ListRun
{
public:
    ListRun(PWS* pws, const FunctionLists& lists, u16 type, ushort* result)
        : pws(pws),
          type(type),
          result(result),
          source(lists.sources),
          tile_no(lists.tiles),
          entry(lists.entries),
          arg(lists.args),
          when(lists.whens)
    {
    }
    ushort run();

private:
    enum outcome { GO_ON, END_LIST, STOPPED };

    PWS* pws;
    u16 type;
    ushort* result;
    const uchar *source, *tile_no, *entry, *arg, *when;  // the entry being looked at
    u16 exit_at_start = 0;
    bool called = false;

    bool changed() const { return has(pws->G_control, GC_CHANGED); }
    bool paged() const { return has(pws->G_control, GC_PAGED); }
    void hold();
    bool password_refused();
    void take_exit_key();
    bool holds(u32 w, u32 shift) const;
    bool second(u32 w) const;
    bool state(u32 w) const;
    bool selected() const;
    bool selected_without_when() const;
    bool selected_press(u32 w, u32 code) const;
    bool selected_search(u32 w, u32 code) const;
    outcome dispatch();
    outcome after_call();
    bool open_screen(i16 t, u16 number);
    void call(u16 s, i16 t, u16 e);
    void advance();
};
}  // namespace

// A repaint or a resize in another thread holds the lists back.
void ListRun::hold()
{
    if (!has(pws->G_8control, GC8_HOLD_LISTS)) return;
    DrawingPause pause(pws);
    while (has(pws->G_8control, GC8_HOLD_LISTS) && gbl->quit != 3) Sleep(1);
}

// Some prompts may be changed only with the supervisor's password. Without it the old text comes back.
bool ListRun::password_refused()
{
    const u16 exit = pws->aux_inp.exit_code;
    const bool still_typing = exit == EXIT_IDLE || exit == EXIT_KEYPRESS || exit == EXIT_MOVED;
    const bool shown = type == 3;  // a program has put a record on the screen
    if (still_typing || shown || !pws->G_prompt || pws->in_password || !changed()) return false;
    if (!(action(pws->G_prompt) & PAH_PASSWORD) || has(pws->G_6control, GC6_TOUCH_LISTS)) return false;
    if (pws->G_prompt_pwd_ok == pws->G_prompt) return false;  // several lists run for one change
    pws->in_password = 1;
    const bool right = sv_password(nullptr);
    pws->in_password = 0;
    if (right) {
        pws->G_prompt_pwd_ok = pws->G_prompt;
        return false;
    }
    cpn(pws->G_old_kout, pws->G_kout, 2049);
    fdputf(nullptr, pws->G_prompt, pws->G_fldlin, pws->G_kout);
    clear(pws->G_control, GC_CHANGED);
    pws->stopfuncs = 1;
    pws->aux_inp.exit_code = EXIT_ENTER;
    return true;
}

void ListRun::take_exit_key()
{
    const u16 exit = pws->aux_inp.exit_code;
    const bool is_event = exit == 0 || (exit >= 25 && exit <= 30) || (exit >= 35 && exit <= 37) || exit == 39 ||
                          exit == 51 || exit == 53 || exit == 55;
    if (is_event || (exit == EXIT_ENTER && !pws->exit_key)) pws->exit_key = exit;
}

// The four conditions "changed", "unchanged", "typed", "empty" begin at bit 14, and once more at bit 18.
bool ListRun::holds(u32 w, u32 shift) const
{
    const bool typed = *pws->G_kout;
    return ((w & WHEN_CHANGED << shift) && changed()) || ((w & WHEN_UNCHANGED << shift) && !changed()) ||
           ((w & WHEN_TYPED << shift) && typed) || ((w & WHEN_EMPTY << shift) && !typed);
}

bool ListRun::second(u32 w) const
{
    constexpr u32 all = WHEN2_CHANGED | WHEN2_UNCHANGED | WHEN2_TYPED | WHEN2_EMPTY;
    return !(w & all) || holds(w, 4);
}

bool ListRun::state(u32 w) const
{
    if (holds(w, 0)) return second(w);
    if (!(w & WHEN_KEY)) return false;
    const u32 code = w >> 25;
    if (code == 64 && has(pws->G_1control, GC1_RUN_KEY64)) return second(w);
    if (code != 92) return false;
    set(pws->G_9control, GC9_KEY92_SEEN);
    return has(pws->G_9control, GC9_KEY92_RUN) && second(w);
}

bool ListRun::selected_without_when() const
{
    const u16 exit = pws->exit_key;
    if (type >= 2 || exit == EXIT_IDLE || exit == EXIT_TASK || exit == EXIT_KEYPRESS || exit == EXIT_ARROW ||
        exit == EXIT_MOVED || exit == EXIT_START)
        return false;
    const bool in_list = (action(pws->G_prompt) | action(pws->G_mouse_prompt)) & PA_LIST_ROW;
    const bool needs_change = paged() || exit == EXIT_RELEASE || (exit == EXIT_PRESS && in_list);
    return !needs_change || changed();
}

// A function for a press works on the line that was pressed.
bool ListRun::selected_press(u32 w, u32 code) const
{
    if (code != code_press) return changed() && state(w);
    if (!second(w)) return false;
    pws->last_prompt = pws->G_prompt;
    pws->last_fldlin = pws->G_fldlin;
    pws->last_topline = pws->G_topline;
    pws->G_prompt = pws->G_mouse_prompt;
    pws->G_fldlin = pws->G_mouse_line;
    return true;
}

bool ListRun::selected_search(u32 w, u32 code) const
{
    if (code != code_search) return changed() && has(pws->G_control, GC_STAY) && state(w);
    if (!second(w)) return false;
    if (pws->G_mouse_prompt) pws->G_prompt = pws->G_mouse_prompt;
    if (pws->G_mouse_line) pws->G_fldlin = pws->G_mouse_line;
    return true;
}

bool ListRun::selected() const
{
    const u32 w = u32(s8btd(when));
    if (!w || w == 0xFFFFFFFF) return selected_without_when();
    constexpr u32 no_code = 0x100;
    const u32 code = w & WHEN_KEY ? w >> 25 : no_code;
    if (type >= 2 && type <= 4) {
        constexpr u32 keys[] = {372, 373, 387};
        return code + KEY_F1 == keys[type - 2] && second(w);
    }
    const u16 exit = pws->exit_key;
    if (exit >= 1 && exit <= 13) return w & when_exit(exit) ? second(w) : state(w);
    for (const KeyEvent& e : key_events)
        if (exit >= e.first && exit <= e.last) return code == e.code ? second(w) : e.or_state && state(w);
    switch (exit) {
        case EXIT_KEY:
            return code + KEY_F1 == u32(pws->aux_inp.exit_detail) || code == code_any_key ? second(w) : state(w);
        case EXIT_PRESS:
            return selected_press(w, code);
        case EXIT_SEARCH:
            return selected_search(w, code);
        case EXIT_LISTBOX:
            return code == code_listbox ? second(w) : pws->G_listbox_prompt != pws->G_prompt && state(w);
        case EXIT_WHEEL_UP:
            return (w & WHEN_KEY) && (code & code_wheel_up) == code_wheel_up && second(w);
        case EXIT_WHEEL_DOWN:
            return (w & WHEN_KEY) && (code & code_wheel_down) == code_wheel_down && second(w);
        default:
            return state(w);
    }
}

void ListRun::call(u16 s, i16 t, u16 e)
{
    // One choice at a time in a workspace; the dispatcher lets go just before it calls the function.
    for (i32 none = 0; !pws->tile_lock.compare_exchange_strong(none, 1) && gbl->quit != 3; none = 0) Sleep(1);
    const u16 exit = pws->exit_key;
    pws->G_source = s;
    pws->launch_run = 0;
    pws->G_tileno = t;
    pws->G_entryno = e;
    *result = 0;
    tile(pws);
    pws->tile_lock = 0;
    pws->G_arg[0] = 0;
    pws->exit_key = exit;
    called = true;
}

// False = the screen's end also ends this one.
bool ListRun::open_screen(i16 t, u16 number)
{
    const bool paged_runs = take(pws->G_1control, GC1_PAGED_RUNS_LISTS);
    const bool hide_figures = has(pws->G_3control, GC3_HIDE_FIGURES);
    screen(t == -1 ? SCREEN_BY_NUMBER : SCREEN_BY_NUMBER | SCREEN_FROM_LIST, 1, number, "");
    PutPWS(pws);
    pws->G_arg[0] = 0;
    if (hide_figures) set(pws->G_3control, GC3_HIDE_FIGURES);
    if (has(pws->G_2control, GC2_STOP)) return false;
    *result = 0;
    called = true;
    if (paged_runs) set(pws->G_1control, GC1_PAGED_RUNS_LISTS);
    loadpmtfuncs(pws->screenMMD);
    return true;
}

// Written as -5, 5 or 16389: all three are function 5.
static u16 entry_number(const uchar* text)
{
    i32 e = i16(sbtol(text));
    if (e < -8192)
        e &= 0x7FFF;
    else if (e < 0)
        e = -e;
    return u16(e & ~0x4000);
}

ListRun::outcome ListRun::dispatch()
{
    const i16 t = i16(sbtol(tile_no));
    if (!t || !has_words(entry)) return GO_ON;  // half an entry calls nothing
    if (has_words(arg)) replace(cpn(arg, pws->G_arg, 99), '/', 255);
    do {
        DrawingPause pause(pws);
        if (t == -1 || t == -2) {
            if (!open_screen(t, entry_number(entry))) return STOPPED;
        } else if (t == -3)
            call(0, i16(gbl->_run_tileno), gbl->_run_entryno);
        else
            call(u16(sbtol(source)), t, entry_number(entry));
        if (has(pws->G_2control, GC2_STOP)) return STOPPED;
    } while (take(pws->G_control, GC_CALL_AGAIN));
    if (!take(pws->G_1control, GC1_SKIP_LIST)) return GO_ON;
    pws->skipfuncs = 1;
    return END_LIST;
}

void ListRun::advance()
{
    for (const uchar** list : {&source, &tile_no, &entry, &arg, &when}) *list = fdsub(*list);
}

ushort ListRun::run()
{
    *result = 1;
    if (has(pws->G_2control, GC2_LISTS_OFF)) return 1;
    hold();
    if (password_refused()) return 1;
    take_exit_key();
    exit_at_start = pws->exit_key;
    if (pws->stopfuncs || pws->exit_key == EXIT_NOTHING) return 1;
    while (has_words(source)) {
        const u16 exit = pws->aux_inp.exit_code;
        if (exit && pws->exit_key && !paged()) pws->exit_key = exit;
        if (selected()) {
            const outcome o = dispatch();
            if (o == STOPPED) return 0;
            if (o == END_LIST) return 1;
        }
        if (paged()) {
            // Until something has run, a change of the requested exit decides again about the same entry.
            if (!called && pws->aux_inp.exit_code != pws->exit_key) {
                pws->exit_key = pws->aux_inp.exit_code;
                continue;
            }
            pws->exit_key = exit_at_start;
        }
        if (type == 1 || pws->stopfuncs) break;
        advance();
    }
    if (!called && pws->aux_inp.exit_code == EXIT_MOVED) {
        const bool first = !pws->G_prompt || has(pws->G_5control, GC5_MARK_PROMPT1);
        if (prompt_c* p = record_of(pws, first ? 1 : pws->G_prompt)) p->no_exit_funcs |= 1;
    }
    return 1;
}

ushort run_lists(PWS* pws, const FunctionLists& lists, u16 type, ushort* result)
{
    ushort ignored;
    return ListRun(pws, lists, type, result ? result : &ignored).run();
}
