// One screen from its first painting until it is left. Every turn moves the cursor, runs the functions of the
// prompt that is left and of the one that is entered, takes the user's input, and runs the lists for the way in
// which the input ended. Functions steer the loop through the control words alone.
#include "internal.h"
#include "get.h"
#include "rec/dd.h"
#include "selection.h"
#include "typing.h"
#include "unseen.h"
#include "warned.h"

namespace
{
// Drives a screen from step to step: run() starts it, then repeats take_turn() as long as that
// answers NEXT. A turn is the chain move_on(), arrive(), take_input() and answer_exit(), in which
// a step runs only if the one before it answered GO_ON. They pass results on through the PWS:
// G_prompt and G_fldlin are the place, G_action is the way the input ended, and control bits are
// requests, many of which the reader takes away as it reads them. The fields of the class keep
// what must outlive a step, such as the place of the last input. LEAVE ends the screen through
// leave(), while END passes that by.
class Loop
{
public:
    explicit Loop(PWS* pws) : pws(pws) {}
    void run();

private:
    enum turn { GO_ON, NEXT, LEAVE, END };  // what a step of it wants; END = without the leave steps
    struct Place {
        u16 prompt = 0, line = 0;
    };

    PWS* pws;
    Place entered;  // where the last input was
    Typing typing;
    // Prompt 0 means that no such click is pending. Its users empty it as they go back there, so
    // one click brings the cursor back once.
    Place clicked;  // a list box was opened by a click from here
    // moved_to is where move() put the cursor, before functions could change G_prompt;
    // menu_click() returns there. pressed_button is the push button under the last press, or 0.
    u16 moved_to = 0, pressed_button = 0;
    // skip goes on from turn to turn while prompts are passed over, and keeps their functions from
    // running; arrive() ends it at a prompt that takes input. swapped says that the last exit was
    // Alt with a side arrow, went_back that passed_over() has already sent the cursor back from a
    // scroll bar.
    bool swapped = false, skip = false, went_back = false, released = false, start_by_entering = false,
         quit_heard = false, resting = false;

    // start
    bool start();
    bool paint_first();
    void start_prompt();

    // a turn
    turn take_turn();
    turn move_on();
    turn arrive();
    turn take_input();
    turn answer_exit();
    void set_last();
    void rest_or_move();
    void move();
    void keep_boxes_in_order();
    void leave_big_prompt();
    void repaint_left_prompt();
    bool leave_prompt();
    bool enter_prompt();
    void want_own_list_box();
    bool passed_over();
    turn input();
    turn click_in_other_list();
    bool after_release();
    turn menu_click();
    void paged_exit();

    // lists for the exit
    bool run_lists();
    bool prompt_lists_for_exit();
    bool after_change();
    void clicked_list_box();
    bool take_choice();
    bool show_record_lists();
    bool prompt_lists();
    void hold_warned_entry();
    bool screen_lists() { return !has_screen_lists(pws) || run_screen_list(pws); }

    turn turn_page();
    bool act_on_exit();
    void explain_field();
    bool is_closing() const;
    bool opens_task_line() const;
    bool stays();
    bool stays_signed_in();

    void leave();

    // Asked again after calls that may run functions, because these can end the system or take the
    // screen away. The order counts: screenMMD must be there before its buffer is looked at.
    bool stopped() const
    {
        return gbl->quit == 3 || !pws->screenMMD || !pws->screenMMD->MMD_buf || has(pws->G_9control, GC9_TEARDOWN);
    }
    bool changed() const { return has(pws->G_control, GC_CHANGED); }
    // In this case the functions for leaving and entering are left out. enter_prompt() clears
    // GC_PAGED after the two page exits before it asks, so a newly shown page does run its
    // entering functions.
    bool paged_without_lists() const
    {
        return has(pws->G_control, GC_PAGED) && !has(pws->G_1control, GC1_PAGED_RUNS_LISTS);
    }
    u64 action_now() const { return action(pws->G_prompt); }
    Place here() const { return {pws->G_prompt, pws->G_fldlin}; }
    void go(Place p)
    {
        pws->G_prompt = p.prompt;
        pws->G_fldlin = p.line;
    }
    void read_line() { cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049); }
    void load_lists() { loadpmtfuncs(pws->screenMMD); }
};
}  // namespace

// Waits without limit, giving up the processor between the tries, as long as lock_DC() answers 1.
void take_drawing_lock(PWS* pws)
{
    while (lock_DC(pws) == 1) Sleep(1);
}

void free_drawing_lock(PWS* pws)
{
    // Only the thread that is entered as holder may free the lock. A second call, as run() makes
    // after leave(), finds 0 and does nothing.
    if (pws->DC_lock_id != GetCurrentThreadId()) return;
    // The holder is erased while the lock is still held. The other way round, a thread that got
    // the lock in between could lose the number it had just entered.
    pws->DC_lock_id = 0;
    pf_lock_free(&pws->DC_lock);
}

// Reports run through one program, whose number every installation keeps in its library database.
static void find_report_runner()
{
    static i32 lock;
    LockWord once(lock);
    MMD* index = gbl->db_ix1[gbl->G_kavlib];
    // Once the number is known, later screens do without the search. Without an index it stays 0,
    // and the next screen tries again.
    if (gbl->_run_tileno || !index) return;
    struct {
        uchar name[30];
        u16 kind, number;
        uchar rest[30];
    } key{{'R', 'U', 'N'}, rec::dd::k_program, 0, {}};
    // The search may end at a neighbouring key, which then stands in key. Name and kind are
    // therefore compared again before the number is taken from it.
    if (!ixbest(gbl->G_kavlib, index, &key) || cmpb(key.name, "RUN") || key.kind != rec::dd::k_program) return;
    gbl->_run_tileno = key.number;
    gbl->_run_entryno = 1;
}

static void drop_help(PWS* pws)
{
    if (pws->G_hlpmsgMMD) unhelp();
}

bool Loop::paint_first()
{
    set(pws->G_2control, GC2_PAINT_OFF);
    page(0);
    set(pws->G_8control, GC8_STARTING);
    pws->G_action = EXIT_ENTER;
    PWS* parent = pws->parentPWS;
    // The parent wants the screen loaded but not painted. The request is taken away, so it holds
    // for one screen, and the bits that tell of a finished painting are set by hand.
    if (parent && take(parent->G_11control, GC11_LOAD_ONLY)) {
        set(pws->G_1control, GC1_PAINTED);
        set(pws->G_10control, GC10_READY);
    } else {
        do {
            // The repaint request is used up by the first pass. Should the screen not be ready
            // after it, the next pass paints with 7, unless a function has set the bit again.
            scrndspl(take(pws->G_control, GC_START_AS_REPAINT) ? 0 : 7);
            clear(pws->G_control, GC_REPAINT);
        } while (!has(pws->G_10control, GC10_READY) && !stopped() && !starts_no_more(pws));
    }
    if (stopped() || !has(pws->G_10control, GC10_READY)) return false;  // nothing is painted while the system ends
    clear(pws->G_1control, GC1_PAINTED);
    clear(pws->G_2control, GC2_PAINT_OFF);
    clear(pws->G_8control, GC8_STARTING);
    return true;
}

void Loop::start_prompt()
{
    // A start prompt in the record counts as a place the cursor was sent to, which GC_STAY tells
    // the first move. Without one the cursor begins at prompt 1 and the move is free.
    const u16 first = fixget<u16>(pws->screenMMD, rec::screen::start);
    pws->G_prompt = first ? first : 1;
    if (first)
        set(pws->G_control, GC_STAY);
    else
        clear(pws->G_control, GC_STAY);
    pws->G_still_lit = 0;
    WithBits idle(pws->G_1control, GC1_IDLE_OFF);
    SetCursorKeyentry(LoadCursorA(0, IDC_ARROW));
}

bool Loop::start()
{
    find_report_runner();
    pws->G_action = EXIT_NONE;
    if (pws->G_hlppmt) drop_help(pws);
    if (pws->big_prompt) shrink_big_prompt();
    pws->scr_keypress = pws->scr_idle = 1;
    gbl->gbl_idle = 1;
    pws->last_prompt = pws->last_fldlin = pws->waiting_prompt = pws->label_font = pws->value_font = pws->G_mouse_move =
        0;
    pws->bar_coupled = 0;  // that was a list of the screen before
    // A value other than 0 is a depth: raised here and lowered again in leave().
    if (pws->G_custom_menu) ++pws->G_custom_menu;
    if (stopped()) return false;
    if (!pws->is_submenu) loadscrfuncs(pws->screenMMD);
    pws->G_sc_page = 1;
    pws->G_fldlin = pws->exit_key = 1;
    // The opening functions run before anything is painted, so a screen they refuse never appears.
    if (stopped() || !run_open_funcs(pws) || has(pws->G_control, GC_LEAVE)) return false;
    if (!paint_first()) return false;
    start_prompt();

    // The start functions may move the cursor. Place, mouse prompt and GC_STAY are kept across
    // them, so the first turn begins where start_prompt() has put it.
    const u16 prompt = pws->G_prompt, mouse_prompt = pws->G_mouse_prompt;
    const u32 control = pws->G_control & GC_STAY;
    pws->G_action = EXIT_START;
    pws->G_lastkey = 0;
    scr_exec(EXIT_START);
    pws->G_prompt = prompt;
    pws->G_mouse_prompt = mouse_prompt;
    // Cleared first, since set() only adds: a GC_STAY left by a function would otherwise survive
    // although it was off before.
    clear(pws->G_control, GC_STAY);
    set(pws->G_control, control);
    pws->G_action = EXIT_ENTER;
    return true;
}

void Loop::leave()
{
    free_drawing_lock(pws);
    // These ways out skip the closing functions and the clearing up below, the depth of the custom
    // menu included.
    if (has(pws->G_2control, GC2_STOP) || pws->do_get_keyentry || has(pws->G_9control, GC9_TEARDOWN)) return;
    clear(pws->G_control, GC_LEAVE | GC_PAGED);
    pws->exit_key = pws->G_action = EXIT_NONE;  // these run however the user left, by a click too
    run_close_funcs(pws);
    drop_help(pws);
    if (pws->big_prompt) shrink_big_prompt();
    // The closing functions may have left codes of their own; whoever runs next finds none.
    pws->exit_key = pws->G_action = EXIT_NONE;
    if (pws->G_custom_menu) --pws->G_custom_menu;
}

void Loop::run()
{
    lock_DC(pws);
    // With do_get_keyentry at 1 the screen is not started. The first turn begins with arrive(),
    // and move_on() in the second one answers END, so at most one input is taken.
    start_by_entering = pws->do_get_keyentry == 1;
    turn next = start_by_entering || start() ? NEXT : LEAVE;
    while (next == NEXT) next = take_turn();
    if (next == LEAVE) leave();
    // Needed for END, which does not pass through leave().
    free_drawing_lock(pws);
}

void Loop::set_last()
{
    const bool in_menu = pws->G_prompt && !has(pws->G_control, GC_STAY) && pws->G_mouse_menu;
    // As a rule the prompt that is left is the one that had the input, even if a function has set
    // G_prompt since. In a menu, or with the mouse on a scroll bar, it is the place where the
    // cursor stands now.
    const Place last = in_menu || is_bar(action(pws->G_mouse_prompt)) ? here() : entered;
    pws->last_prompt = last.prompt;
    pws->last_fldlin = last.line;
}

// A page may have nothing to type into, where another one has: it is shown, and its keys work.
static bool only_shows(const PWS* pws)
{
    bool typed_elsewhere = false;
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        const prompt_c* p = record_of(pws, i);
        if (!p || (p->action & (PA_DISPLAY | PA_LIST_ROW | PA_VANISHED | PA_SKIP)) || is_bar(p->action)) continue;
        // Page 0 counts as the page that is shown. With page 2 shown, a typed prompt of page 1
        // speaks for resting, but one with page 0 ends the search with false.
        const u16 on = ck_whichpage(i);
        if (on && on != pws->G_sc_page)
            typed_elsewhere = true;
        else if (p->vanished != 1)
            return false;
    }
    // A screen with nothing to type on any page gives false, too, and takes the ordinary way.
    return typed_elsewhere;
}

void Loop::rest_or_move()
{
    // Prompt 1 is no proof of being sent somewhere: a resting page parks the cursor there with
    // GC_STAY as well.
    const bool is_sent = has(pws->G_control, GC_STAY) && pws->G_prompt > 1;
    const bool has_pages = pws->G_sc_maxpages > 1 && !pws->G_mouse_menu;
    resting = has_pages && !pws->G_mouse_prompt && !is_sent && only_shows(pws);
    if (resting) {
        go({1, 1});
        set(pws->G_control, GC_STAY);
    }
    move();
    // The move itself may have ended at prompt 1 of a page that only shows, after a click for
    // instance, so the question is put a second time.
    if (resting || !has_pages || pws->G_prompt != 1 || !only_shows(pws)) return;
    resting = true;  // a click on what is only shown leads nowhere
    pws->G_mouse_prompt = 0;
}

// An enlarged prompt moves the cursor from its normal place when an arrow looks for the nearest neighbour.
void Loop::move()
{
    prompt_c* big = swapped ? record_of(pws, pws->big_prompt) : nullptr;
    pcoord label{}, value{};
    if (big) {
        // screen_keys() has to see the normal boxes. The enlarged ones wait in label and value and
        // are put back before leave_big_prompt(), which may shrink the prompt.
        label = std::exchange(big->label_box, pws->big_label_save);
        value = std::exchange(big->value_box, pws->big_value_save);
    }
    // after_release() may have put EXIT_ENTER here to have the lists run. Left standing, it could
    // move the cursor on as the Enter key does.
    if (pws->l_keyhit == MOUSE_RELEASE) pws->G_action = EXIT_NONE;
    take_drawing_lock(pws);
    const Place before = here();
    screen_keys(pws);
    moved_to = pws->G_prompt;
    const bool moved = pws->G_prompt != before.prompt || pws->G_fldlin != before.line;
    // The bit is asked last, so it is used up only when the help is really closed.
    if (moved && pws->G_hlpmsgMMD && pws->G_hlppmt != pws->last_prompt && take(pws->G_5control, GC5_HELP_FOLLOWS))
        unhelp();
    if (big) {
        big->label_box = label;
        big->value_box = value;
    }
    leave_big_prompt();
}

void Loop::leave_big_prompt()
{
    // A scroll bar under the cursor does not shrink the prompt, nor does a move that ends where it
    // began. Standing on the enlarged prompt itself keeps it large, except after Alt with a side
    // arrow.
    if (!pws->big_prompt || is_bar(action_now())) return;
    if (pws->G_prompt == pws->last_prompt || (!swapped && pws->G_prompt == pws->big_prompt)) return;
    drop_help(pws);
    shrink_big_prompt();
}

void Loop::repaint_left_prompt()
{
    const prompt_c* old = record_of(pws, pws->last_prompt);
    const u64 old_action = old ? old->action : 0;
    // bar_coupled can be negative; its size alone names the group.
    if (old && old->group && old->group == std::abs(pws->bar_coupled) && pws->last_fldlin == pws->bar_line) {
        // The row stays lit; the frame around the cell goes.
        WithBits cells(pws->G_7control, GC7_BAR_PAINT);
        Keep<u16> bar(pws->in_hi_lo_bar, 1);
        AtPrompt there(pws, pws->last_prompt, pws->last_fldlin);
        display_prompt(CF_VALUE | CF_CURRENT | CF_LINE_GIVEN | CF_GROUP_PASS);
        return;
    }
    if (!old || old->group || (action_now() & PA_LIST_ROW) || (pws->G_mouse_menu && (old_action & PA_LIST_ROW))) return;
    pws->G_still_lit = 0;
    AtPrompt there(pws, pws->last_prompt, 1);
    if (pws->G_mouse_menu && !pws->G_submenu_level) return;
    display_prompt(CF_LABEL | CF_VALUE);
    if (!pws->G_mouse_menu) return;
    WithBits menu(pws->G_6control, GC6_MENU_LEAVE);
    prompt(PF_LABEL, 2);
}

// False = a function of the prompt ended the screen.
bool Loop::leave_prompt()
{
    // A last prompt of 0, as after a resting turn, has nothing to leave. Another line of the same
    // prompt is no leaving either, though enter_prompt() does count it as an arrival.
    if (!pws->last_prompt || pws->last_prompt == pws->G_prompt) return true;
    pws->autolbx_prompt = 0;
    repaint_left_prompt();
    pws->G_big_pmtno = pws->G_is_big_pmt = 0;
    if (paged_without_lists() || skip || !has_prompt_lists(pws)) return true;
    if (!take(pws->G_1control, GC1_PROMPT_RAN)) {
        // The functions work at the prompt that is left and find the goal in G_dest_prompt and
        // G_dest_fldlin. From 5 to 8 they see 5 as the current prompt and 8 as the goal. If they
        // leave G_prompt at 5, the cursor goes to the goal, which they may have changed; if they
        // set 12, it goes to 12. The line is judged in the same way, on its own.
        pws->G_dest_prompt = pws->G_prompt;
        pws->G_dest_fldlin = pws->G_fldlin;
        go({pws->last_prompt, pws->last_fldlin});
        if (!run_prompt_keys(pws)) return false;
        if (pws->G_prompt == pws->last_prompt) pws->G_prompt = pws->G_dest_prompt;
        if (pws->G_fldlin == pws->last_fldlin) pws->G_fldlin = pws->G_dest_fldlin;
    }
    read_line();
    cpn(pws->G_kout, pws->G_old_kout, 2049);
    return true;
}

// Some list boxes open by themselves when the cursor arrives, but not twice at the same place.
void Loop::want_own_list_box()
{
    constexpr u64 opens_itself = PA_LISTBOX | PA_OPENS_LIST;
    // A wish still standing at the same prompt is dropped without a new one, or the box would open
    // again.
    const bool was_wanted = take(pws->G_3control, GC3_OPEN_LISTBOX);
    if (!was_wanted || pws->G_prompt != pws->last_prompt) {
        const bool elsewhere = pws->G_action == EXIT_PRESS && pws->G_mouse_prompt != pws->G_prompt;
        // Both bits are needed: a prompt that has a list box, but not one that opens by itself,
        // waits for the user.
        if ((action_now() & opens_itself) == opens_itself && pws->G_action != EXIT_KEY && pws->l_keyhit != KEY_ESC &&
            !elsewhere && !has(pws->G_5control, GC5_LISTBOX_CLOSED)) {
            if (pws->G_prompt != pws->G_listbox_lastprompt && pws->G_fldlin != pws->G_listbox_lastline)
                set(pws->G_3control, GC3_OPEN_LISTBOX);
            // The remembered place holds back one opening. At 0 it matches no prompt or line, so
            // it does not stand in the way of the next arrival.
            pws->G_listbox_lastprompt = pws->G_listbox_lastline = 0;
        } else if (pws->G_prompt != pws->G_listbox_lastprompt)
            pws->G_listbox_lastprompt = pws->G_listbox_lastline = 0;
    }
    clear(pws->G_5control, GC5_LISTBOX_CLOSED);
}

bool Loop::enter_prompt()
{
    pws->pmt_keypress = pws->pmt_idle = 1;
    pws->stopfuncs = pws->G_prompt_pwd_ok = 0;
    // What a list has filled in counts as changed, though nobody typed it, so the lists for a
    // change run on it.
    if (take(pws->G_2control, GC2_FILLED_BY_LIST))
        set(pws->G_control, GC_CHANGED);
    else
        clear(pws->G_control, GC_CHANGED);
    if (pws->G_action == EXIT_NEXT_PAGE || pws->G_action == EXIT_PREV_PAGE) clear(pws->G_control, GC_PAGED);
    if (stopped()) return false;
    load_lists();
    pws->skipfuncs = 0;
    if (!paged_without_lists() && !skip && !take(pws->G_1control, GC1_SKIP_ENTER_FUNCS)) {
        const bool other = pws->G_prompt != pws->last_prompt || pws->G_fldlin != pws->last_fldlin;
        // The request is taken before the place is looked at. With the two swapped, it would
        // survive a move and force the functions once more in a later turn.
        if (take(pws->G_6control, GC6_FORCE_ENTER_FUNCS) || other)
            if (!run_enter_funcs(pws) || has(pws->G_control, GC_LEAVE)) return false;
    }
    // An entering function may have set 0, but prompts count from 1 and the record is looked up by
    // this number.
    if (!pws->G_prompt) pws->G_prompt = 1;
    want_own_list_box();
    return true;
}

// Row cells and scroll bars take no input: the cursor goes back, or on to what they belong to.
bool Loop::passed_over()
{
    const u64 a = action_now();
    if (!is_bar(a)) {
        if (!(a & PA_LIST_ROW) || (a & PA_SKIP)) return false;
        const u16 before = pws->G_prompt;
        to_last_prompt();
        // If the last prompt is this very cell, going back would lead here for ever, so the cursor
        // goes one prompt further.
        if (pws->G_prompt == before) ++pws->G_prompt;
        skip = true;
        return true;
    }
    skip = true;
    const u16 group = pws->pmtrec[pws->G_prompt]->group;
    if (is_horizontal(a)) {
        if (pws->G_prompt == pws->last_prompt + 1) {
            to_last_prompt();
            return true;
        }
        go({u16(pws->G_prompt - 1), 1});
        set(pws->G_control, GC_STAY | GC_LINE_BACK);
        pws->G_action = EXIT_NONE;
        return true;
    }
    const prompt_c* last = record_of(pws, pws->last_prompt);
    // The first time, the cursor returns from a vertical bar to the prompt it came from, if the
    // bar has no group or the same one. If it lands on such a bar again at once, went_back sends
    // it on through scrollbar_to_prompt(), which ends the to and fro.
    if (!went_back && last && (!group || group == last->group)) {
        to_last_prompt();
        went_back = true;
    } else {
        went_back = false;
        scrollbar_to_prompt(pws);
        pws->G_action = EXIT_NONE;
    }
    return true;
}

static bool is_marked(const PWS* pws, u16 prompt)
{
    // Bit 0 of the first byte says whether the marks count at all, and prompt n has bit n % 8 of
    // byte n / 8: prompt 13 is bit 5 of byte 1. Clearing bit 0 with 0xFE elsewhere thus puts off
    // the marks without losing them.
    return prompt < 8 * sizeof pws->redisplay_bits && (pws->redisplay_bits[0] & 1) &&
           (pws->redisplay_bits[prompt / 8] >> prompt % 8 & 1);
}

Loop::turn Loop::input()
{
    clear(pws->G_control, GC_PAGED);
    const bool as_whole = (pws->aux_inp.state & ED_RIGHT) || (action_now() & PA_DATE);  // a click selects it
    // After the mouse is let go, the column of the click is kept. A field that a click selects as
    // a whole keeps it only if something was dragged over in this same prompt.
    if (released && pws->l_edit > 1 && !(pws->l_flag & ED_PLACE_CURSOR) &&
        (!as_whole || (has_selection(pws) && pws->G_drag_prompt == pws->G_prompt)))
        set(pws->G_control, GC_KEEP_COLUMN);
    if (is_marked(pws, pws->G_prompt)) pws->G_still_lit = 0;
    if (pws->G_prompt != entered.prompt) {
        pws->G_still_lit = 0;
        set(pws->G_4control, GC4_NEW_PROMPT);
    }
    if (has(pws->G_7control, GC7_BAR_PAINT)) {
        pws->G_still_lit = 1;
        pws->redisplay_bits[0] &= 0xFE;
    }
    if (has(pws->G_2control, GC2_STOP) || stopped()) return LEAVE;
    if (!pws->G_mouse_menu) show_line_names();
    // A resting page has no place of input. Prompt 0 becomes the last prompt of the next turn, in
    // which leave_prompt() then has nothing to do.
    const Place shown = resting ? Place{} : here();
    constexpr u16 rest = CF_TEXT_ONLY | CF_INPUT;
    constexpr u16 typed_into = CF_LABEL | CF_VALUE | CF_CURRENT | CF_INPUT | CF_LINE_GIVEN;
    typing.go_on(pws, pws->G_prompt, pws->G_fldlin);
    {
        const WithBits in_field(pws->G_12control, GC12_IN_FIELD);
        display_prompt(resting ? rest : pws->G_still_lit ? typed_into | CF_GROUP_PASS : typed_into);
    }
    // Tested before entered is set, which therefore still names the input before this one when the
    // screen ends here.
    if (stopped() || has(pws->G_control, GC_LEAVE)) return LEAVE;
    typing.ended(pws, shown.prompt, shown.line);
    entered = shown;
    pws->G_still_lit = 0x4000;
    return GO_ON;
}

bool Loop::prompt_lists()
{
    if (!has_prompt_lists(pws) || is_range_at(pws->G_prompt, pws->G_fldlin)) return true;  // what is looked for
    const u16 database = pws->G_dbapl;
    // Kept beforehand, because the functions may change the bit while they run.
    const bool is_typed = changed();
    clear(pws->G_12control, GC12_WARNED);
    if (!run_prompt_list(pws)) return false;
    // The warning is taken away even if nothing was typed; only a typed entry is held.
    if (take(pws->G_12control, GC12_WARNED) && is_typed) hold_warned_entry();
    if (!database && pws->G_dbapl) set_thread_dbcur(pws->G_dbapl);
    return true;
}

// A key or button that files would take the warning away unread. Who presses it once more means what he has typed, of
// which the screen hears now.
void Loop::hold_warned_entry()
{
    const bool by_key = pws->G_action == EXIT_KEY;
    if (by_key ? key_leads_elsewhere(u16(pws->G_lastkey)) : pws->G_action != EXIT_PRESS) return;
    if (by_key) set(pws->G_control, GC_STAY);
    // Forgotten, so that letting the button go does not count as a push in click_in_other_list().
    pressed_button = 0;
    pws->exit_key = pws->aux_inp.exit_code = EXIT_ENTER;
}

// A click on a row of another list runs that list's functions; the cursor stays where it is. A caption that looks like
// a button acts when it is let go where it was pressed.
Loop::turn Loop::click_in_other_list()
{
    constexpr u64 click_through = PA_BY_LINE | PA_LIST_ROW;
    const u16 target = pws->G_mouse_prompt;
    const bool pressed = pws->l_keyhit == MOUSE_PRESS, let_go = pws->l_keyhit == MOUSE_RELEASE;
    const bool on_row = pressed && (action(target) & click_through) == click_through;
    // Judged before the next line, in which a release sets pressed_button to 0.
    const bool on_button = let_go && target == pressed_button;
    if (pressed || let_go) pressed_button = pressed && is_push_button(record_of(pws, target)) ? target : u16(0);
    if (on_button) go(entered);
    if (!target || target == pws->G_prompt || !(on_row || on_button)) return GO_ON;
    // A button with a key of its own only puts that key in the queue. The next turn reads it as if
    // it had been pressed.
    if (const u16 key = on_button ? u16(sbtos(fdget(pws->screenMMD, rec::screen::key_map, target))) : u16(0)) {
        const bool again = key == KEY_PRINT && pws->did_doubleclick;  // one click prints, and so does a double one
        if (!again && !lacks_line(pws, key)) put_auto_spec_key(pws, key);
        return NEXT;
    }
    const Place before = here();
    const u16 line = pws->G_mouse_line;
    // The cursor stands on the clicked prompt just for its lists, which are loaded for the current
    // prompt. Afterwards place, mouse line and lists are set back, except that a button whose
    // functions moved the cursor keeps the new place.
    pws->G_prompt = target;
    load_lists();
    const bool any = has_prompt_lists(pws);
    if (any && !take(pws->G_1control, GC1_PROMPT_RAN) && (!prompt_lists() || has(pws->G_control, GC_LEAVE)))
        return LEAVE;
    if (!on_button || pws->G_prompt == target)
        go(before);
    else
        pws->G_mouse_prompt = 0;  // the button has led elsewhere, to another page perhaps
    pws->G_mouse_line = line;
    load_lists();
    if (!any) return GO_ON;
    stop_funcs();
    return NEXT;
}

// The button came up after a repeated action: its lists run once, at the end.
bool Loop::after_release()
{
    released = pws->l_keyhit == MOUSE_RELEASE;
    if (!released) return true;
    // The bit is read but not taken: prompt_lists_for_exit() still needs it, to know that the
    // lists have run in this turn.
    if (!has(pws->G_1control, GC1_PROMPT_RAN) && !prompt_lists()) return false;
    if (!screen_lists()) return false;
    if (*gbl->G_tileS && !run_system_list(pws)) return false;
    pws->G_action = changed() || pws->G_mouse_menu ? EXIT_ENTER : EXIT_NONE;
    const u16 target = pws->G_mouse_prompt;
    if (target && target != pws->G_prompt && !(action(target) & PA_LIST_ROW)) pws->G_still_lit = 0;
    return true;
}

Loop::turn Loop::menu_click()
{
    constexpr u64 menu_entry = PA_LIST_ROW | PA_TAB_INSERTS;
    if (pws->G_mouse_menu && (action_now() & menu_entry) == menu_entry && pws->l_keyhit == MOUSE_PRESS) {
        prompt(PF_VALUE, pws->G_prompt);
        pws->G_prompt = std::max<u16>(moved_to, 15);
        return NEXT;
    }
    if (pws->G_pop_submenu) pws->G_action = EXIT_ESC;
    return GO_ON;
}

// Moves by page and arrow count as the plain keys once their lists run.
void Loop::paged_exit()
{
    if (!has(pws->G_control, GC_PAGED) || (!changed() && !has(pws->G_1control, GC1_PAGED_RUNS_LISTS))) return;
    constexpr u16 plain[] = {EXIT_UP, EXIT_DOWN, EXIT_NEXT, EXIT_BACK};
    const u16 exit = pws->G_action;
    // The plain exits must stand in the order of the Alt codes: EXIT_ALT_UP gives index 0 and so
    // EXIT_UP. Only exit_key is changed; G_action keeps the real exit, by which turn_page() and
    // others still go.
    if (exit >= EXIT_ALT_UP && exit <= EXIT_ALT_LEFT) pws->exit_key = plain[exit - EXIT_ALT_UP];
    if (exit == EXIT_NEXT_PAGE || exit == EXIT_PREV_PAGE) pws->exit_key = EXIT_ENTER;
    if (exit == EXIT_ALT_RIGHT || exit == EXIT_ALT_LEFT) swapped = false;
}

bool Loop::prompt_lists_for_exit()
{
    if (!has_prompt_lists(pws)) return true;
    if (!take(pws->G_1control, GC1_PROMPT_RAN) && !prompt_lists()) return false;
    // A function can ask for a second run. After it the entry counts as changed, which the lists
    // of the screen then see.
    if (!take(pws->G_6control, GC6_RUN_LIST_TWICE)) return true;
    if (!prompt_lists()) return false;
    set(pws->G_control, GC_CHANGED);
    return true;
}

bool Loop::after_change()
{
    gbl->G_rckav = RES_CHANGED;
    read_line();
    // A choice from a list runs the prompt's lists twice: first as a choice without a change, then
    // as Enter with one. Before the second run the cursor returns to where a click had opened the
    // box from.
    if (pws->G_action == EXIT_LIST_CHOSEN) {
        clear(pws->G_control, GC_CHANGED);  // that is for the turn of Enter
        const bool goes_on = prompt_lists();
        set(pws->G_control, GC_CHANGED);
        if (!goes_on) return false;
        pws->G_action = EXIT_ENTER;
        if (clicked.prompt) go(std::exchange(clicked, {}));
    }
    return prompt_lists() && screen_lists();
}

void Loop::clicked_list_box()
{
    constexpr u64 row_with_box = PA_LISTBOX | PA_OPENS_LIST | PA_LIST_ROW;
    if (pws->G_action != EXIT_PRESS || !pws->G_mouse_prompt || has(pws->G_5control, GC5_LISTBOX_CLOSED) ||
        (action(pws->G_mouse_prompt) & row_with_box) != row_with_box)
        return;
    set(pws->G_3control, GC3_OPEN_LISTBOX);
    // Kept before the cursor moves to the clicked row, whose lists must be loaded before its box
    // opens.
    clicked = {pws->last_prompt, pws->last_fldlin};
    go({pws->G_mouse_prompt, pws->G_mouse_line});
    load_lists();
}

bool Loop::take_choice()
{
    if (pws->G_action != EXIT_LIST_CHOSEN) return true;
    return changed() ? after_change() : prompt_lists();
}

bool Loop::run_lists()
{
    // Another round follows only if the box was left by EXIT_HOT_LEFT or EXIT_SEARCH, for which
    // the lists run anew. The wish for the box is cleared before that, so the loop ends unless
    // something asks for it again.
    for (;;) {
        if (!prompt_lists_for_exit() || !screen_lists()) return false;
        bool open = has(pws->G_3control, GC3_OPEN_LISTBOX);
        if (*gbl->G_tileS) {
            // Cleared so that a change made by the system list can be told from the typing, which
            // the lists before have already dealt with.
            clear(pws->G_control, GC_CHANGED);
            if (!run_system_list(pws) || (changed() && !after_change())) return false;
            clicked_list_box();
            open = has(pws->G_3control, GC3_OPEN_LISTBOX) &&
                   (pws->autolbx_prompt != pws->G_prompt || pws->autolbx_fldlin != pws->G_fldlin);
            if (!open) return take_choice();
        }
        if (!open) return true;
        auto_list_box();
        pws->autolbx_prompt = pws->G_prompt;
        pws->autolbx_fldlin = pws->G_fldlin;
        clear(pws->G_3control, GC3_OPEN_LISTBOX);
        if (pws->G_action != EXIT_HOT_LEFT && pws->G_action != EXIT_SEARCH) return take_choice();
        // The mark keeps both clicked_list_box() and want_own_list_box() from opening the box that
        // was just closed.
        if (pws->G_action == EXIT_HOT_LEFT) {
            set(pws->G_5control, GC5_LISTBOX_CLOSED);
            pws->exit_key = EXIT_HOT_LEFT;
        }
    }
}

// A document was put on the screen: its prompts and the screen hear of it.
bool Loop::show_record_lists()
{
    if (!take(pws->G_2control, GC2_RECORD_SHOWN)) return true;
    const Keep type(pws->list_type, u16(3));
    return prompt_lists() && screen_lists();
}

// That of a firm's own fields is empty before one of them has a name.
static bool holds_something(const PWS* pws, i32 page)
{
    for (u16 i = 1; i <= pws->maxprompt; ++i) {
        const prompt_c* p = record_of(pws, i);
        if (!p || (p->action & PA_VANISHED)) continue;
        // With 255 the page field of the record is searched for this page, so one prompt can
        // belong to several pages.
        if (p->page == page || (p->page == 255 && lists_page(fdget(pws->screenMMD, rec::screen::page, i), u16(page))))
            return true;
    }
    return false;
}

Loop::turn Loop::turn_page()
{
    if (pws->G_action != EXIT_NEXT_PAGE && pws->G_action != EXIT_PREV_PAGE) return GO_ON;
    const i32 pages = std::max<i32>(pws->G_sc_maxpages, 1), now = pws->G_sc_page;
    i32 next = now;
    do {
        // Goes round at both ends: of 3 pages, the next after 3 is 3 % 3 + 1 = 1, and the one
        // before 1 is 3. Pages without content are passed over, and the search ends at the present
        // page if no other holds anything.
        next = pws->G_action == EXIT_NEXT_PAGE ? next % pages + 1 : next > 1 ? next - 1 : pages;
    } while (next != now && !holds_something(pws, next));
    // A function that held back the entry keeps the page as well.
    if (pws->stopfuncs) return GO_ON;
    if (next != now) page(u16(next));
    return NEXT;
}

bool Loop::is_closing() const
{
    return has(pws->G_2control, GC2_CLOSE_ASKED) && pws->exit_key == EXIT_KEY && pws->G_lastkey == KEY_QUIT;
}

bool Loop::opens_task_line() const
{
    return pws->G_action == EXIT_KEY && pws->G_lastkey == KEY_TASK_LINE && !has(pws->G_1control, GC1_NO_TASK_LINE);
}

// Whoever leaves in another way than by F9 is asked about typed work all the same.
bool Loop::stays()
{
    pws->stopfuncs = 0;  // what held back the last entry, as a lookup that found nothing, has no say in this
    reset_ctrlc();       // the key may still be waiting, or has ended a message instead
    set(pws->G_2control, GC2_CLOSE_ASKED);
    pws->G_action = pws->exit_key = EXIT_KEY;
    pws->G_lastkey = KEY_QUIT;
    pws->aux_inp.exit_detail = KEY_QUIT;
    // Functions refuse the closing by taking GC2_CLOSE_ASKED away during the lists. If the bit is
    // still there afterwards, the screen is left.
    return run_lists() && !has(pws->G_control, GC_LEAVE) && !has(pws->G_2control, GC2_CLOSE_ASKED);
}

// "GO" on the Task line.
bool Loop::stays_signed_in()
{
    if (!take(pws->G_2control, GC2_RESTART)) return false;
    clear(pws->G_2control, GC2_STOP);
    if (stays()) return true;
    set(pws->G_2control, GC2_STOP | GC2_RESTART);
    return false;
}

// As F1 does, for whoever has the mouse in his hand.
void Loop::explain_field()
{
    const u16 prompt = std::exchange(pws->rmouse_prompt, u16(0));
    if (!record_of(pws, prompt)) return;
    const AtPrompt there(pws, prompt, pws->rmouse_line);
    help();
}

bool Loop::act_on_exit()
{
    const u16 exit = pws->G_action;
    if (exit == EXIT_DELETE_LINE || exit == EXIT_SPLIT_LINE || exit == EXIT_JOIN_LINE) {
        set(pws->G_control, GC_CHANGED);
        pws->G_still_lit = 0;
        // Rows move up or down here, so the lit row no longer fits.
        pws->bar_coupled = 0;  // the row is painted anew, and lit again when the cursor enters it
    }
    switch (exit) {
        case EXIT_ESC:
            // Escape leaves the screen, unless its record forbids that.
            return fixget<u16>(pws->screenMMD, rec::screen::flags) & SCRREC_NO_ESC;
        case EXIT_DELETE_LINE:
            delete_line(pws);
            break;
        case EXIT_SPLIT_LINE:
            split_line(pws);
            break;
        case EXIT_JOIN_LINE:
            join_line(pws);
            break;
        case EXIT_COPY_ROW:
            copy_line(pws, true);
            break;
        case EXIT_COPY_LINE:
            copy_line(pws, false);
            break;
        case EXIT_RIGHT:
            explain_field();
            break;
        case EXIT_KEY:
            // A Task line that is open elsewhere, or a refused restart, is no reason to drop what was typed here.
            if (opens_task_line()) {
                const bool half_typed = changed();
                if (!jmpscreen(0, 0, 0, 0) && has(pws->G_2control, GC2_STOP)) return stays_signed_in();
                if (half_typed) pws->G_mouse_prompt = 0;  // a click beside the line only closes it
            }
            if (gbl->track_mmds_on == 2) track_MMDs();
            break;
        default:
            break;
    }
    return true;
}

Loop::turn Loop::move_on()
{
    if (!pws->pmtrec[1] || pws->do_get_keyentry == 1) return END;
    // A number above 1 lets this turn run and ends at the next one, where the line above finds 1.
    if (pws->do_get_keyentry) pws->do_get_keyentry = 1;
    if (has(pws->G_2control, GC2_STOP) || gbl->quit == 3 || gbl->restart) return END;
    // If the quit key was the last exit, its lists have already run and did not refuse, so the
    // screen is left at once. Any other request to close goes through stays() first.
    if (has(pws->G_2control, GC2_CLOSE_ASKED)) return quit_heard || !stays() ? LEAVE : NEXT;
    quit_heard = false;
    if (take(pws->G_6control, GC6_STAY_NEXT)) set(pws->G_control, GC_STAY);
    // The order is fixed: set_last() needs the place before the move, and leave_prompt() compares
    // it with the one after.
    set_last();
    rest_or_move();
    return leave_prompt() ? GO_ON : LEAVE;
}

Loop::turn Loop::arrive()
{
    const u16 before_entry = pws->G_prompt;
    if (!enter_prompt()) return LEAVE;
    const bool moved_by_entry = pws->G_prompt != before_entry;
    if (passed_over()) return NEXT;
    redisplay();
    // Taken on a line of its own, as || would leave the bit standing for a later turn whenever
    // skipfuncs already decides.
    const bool skip_turn = take(pws->G_control, GC_SKIP_TURN);
    if (std::exchange(pws->skipfuncs, u16(0)) || skip_turn) return NEXT;
    // An entering function sent the cursor elsewhere. A new turn leaves this prompt and enters
    // that one properly; a menu goes straight on, with the lists of the new prompt.
    if (moved_by_entry) {
        if (!pws->G_mouse_menu) return NEXT;
        load_lists();
    }
    pws->stopfuncs = 0;
    skip = false;
    if (stopped()) return LEAVE;
    read_line();
    return GO_ON;
}

Loop::turn Loop::take_input()
{
    // The exit of the turn before stands for the input.
    if (pws->skip_input_once) return GO_ON;
    if (input() == LEAVE) return LEAVE;
    if (pws->G_action == EXIT_NOTHING && carry_out_work(pws)) return NEXT;
    if (only_closed_box(pws)) return NEXT;
    if (const turn next = click_in_other_list(); next != GO_ON) return next;
    return after_release() ? menu_click() : LEAVE;
}

Loop::turn Loop::answer_exit()
{
    if (((pws->G_mouse_menu || pws->G_custom_menu == 1) && pws->G_mouse_move) || pws->skip_input_once) {
        pws->G_mouse_move = 1;
        if (pws->G_action != EXIT_ESC) pws->skip_input_once = 0;
    }
    pws->exit_key = pws->G_action;
    swapped = pws->G_action == EXIT_ALT_RIGHT || pws->G_action == EXIT_ALT_LEFT;
    paged_exit();

    // The entry belongs to the line above, so its lists run there, with its text read again. The
    // line is counted up again below, after the exit is carried out.
    const bool above = means_line_above(pws);
    if (above) {
        --pws->G_fldlin;
        read_line();
        cpn(pws->G_kout, pws->G_old_kout, 2049);
    }
    // Settled before the lists run, since functions may change the exit and the last key on which
    // it rests.
    quit_heard = is_closing();
    const bool half_typed = changed() && opens_task_line();  // it is looked up when it is complete
    if ((!half_typed && !run_lists()) || has(pws->G_control, GC_LEAVE)) return LEAVE;
    typing.functions_ran(pws);
    if (pws->stopfuncs) pressed_button = 0;  // an entry that was held back keeps a button from acting, too
    if (clicked.prompt) go(std::exchange(clicked, {}));
    clear(pws->G_2control, GC2_FILLED_BY_LIST);
    if (!show_record_lists()) return LEAVE;
    // Exits by page or Alt arrow never reach act_on_exit(). If turn_page() does not turn, the rest
    // of the turn is still done.
    if (has(pws->G_control, GC_PAGED)) {
        if (turn_page() == NEXT) return NEXT;
    } else if (!act_on_exit())
        return LEAVE;
    if (above) ++pws->G_fldlin;  // the new one stands there
    if (!released) redisplay();
    // Puts off marked repaints while the mouse is dragging in a prompt.
    if (pws->G_lbuttondown && pws->G_drag_prompt) pws->redisplay_bits[0] &= 0xFE;
    return NEXT;
}

Loop::turn Loop::take_turn()
{
    turn next = std::exchange(start_by_entering, false) ? GO_ON : move_on();
    if (next == GO_ON) next = arrive();
    if (next == GO_ON) next = take_input();
    return next == GO_ON ? answer_exit() : next;
}

void scrnexec(void)
{
    PWS* pws = krt_pws();
    // Loop lives for this call alone, so a screen opened from within this one has its own places
    // and flags.
    if (starts_no_more(pws)) return;
    Loop(pws).run();
}
