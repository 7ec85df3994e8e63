// The one place where a screen's thread waits for the user: keys and mouse events that the host has queued, or those of
// a macro that types into this screen.
#include "waiting.h"
#include "rec/screen.h"

// ---- the queue that the host fills

static bool has_head(PWS* pws)
{
    while (pws->kput_ptr && !pws->kchar_buf[0]) remove_event(pws, 0);
    // Events with code 0 are gone by now, so a count above zero means that the first code is a
    // real one. The caller must hold key_lock, since the loop takes events out.
    return pws->kput_ptr;
}

// Only looks, apart from the zero codes that has_head discards on the way. The answer can be out
// of date as soon as the lock is released.
bool is_key_queued(PWS* pws)
{
    LockWord lock(pws->key_lock);
    return has_head(pws);
}

// With only set, nothing but the first event is considered. A mouse move behind a letter therefore
// stays where it is, and events are never taken out of order.
bool take_queued_key(PWS* pws, InputEvent& taken, u16 only)
{
    LockWord lock(pws->key_lock);
    if (!has_head(pws) || (only && pws->kchar_buf[0] != only)) return false;
    taken = event_at(pws, 0);
    remove_event(pws, 0);
    // More is queued, so the handle on which wait_a_moment sleeps is signalled again.
    if (pws->kput_ptr) SetEvent(pws->event_handle[0]);
    return true;
}

void remove_keystrokes()
{
    PWS* pws = krt_pws();
    LockWord lock(pws->key_lock);
    // The first code is cleared along with the count because take_typed looks at it without asking
    // for the count.
    pws->kput_ptr = pws->kchar_buf[0] = 0;
}

// ---- the wait

bool KeyWait::is_stopped() const
{
    // While one of these bits is set, a stop meant for this screen alone is put off; the end of
    // the whole program is not.
    constexpr u32 waits_on = GC8_PASTE_NO_STORE | GC8_QUESTION_WAITS;
    if (gbl->quit == 3) pws->G_2control |= GC2_STOP;
    return gbl->quit == 3 || ((pws->G_2control & GC2_STOP) && !(pws->G_8control & waits_on));
}

void KeyWait::carry_out_menu()
{
    const PWS* front = gbl->win_commandPWS;
    // A command belongs to the front window's screen. When that is another one, the command is
    // left for it; when there is none, whichever screen comes first takes it.
    if (!gbl->win_menu || (front && front != pws)) return;
    constexpr const char* screens[] = {"fonts", "DEFAULTS", "PREFERENCES", "COLORS"};
    const WithBits stays(pws->G_2control, keeps_box(pws));
    // Reading and clearing in one step makes sure that a command is carried out once, even if
    // several screens' threads look at the same moment.
    switch (const u16 command = gbl->win_menu.exchange(0)) {
        case 1:
            ptr_setup();
            break;
        case 3:
            // Receive counts this down and hands out KEY_HOME each time, so the screen gets it
            // twice.
            own->home_again = 2;
            break;
        case 2:
            screen(SCREEN_BY_NAME, 1, 0, screens[0]);
            break;
        case 4:
        case 5:
        case 6:
            // Commands 4, 5 and 6 select entries 1, 2 and 3 of the list.
            screen(SCREEN_BY_NAME, 1, 0, screens[command - 3]);
            break;
        default:
            break;
    }
}

// While the user thinks, the screen's idle functions run, a few times a second.
void KeyWait::idle()
{
    if (!field->value || own->check_only || gbl->G_stop_idle || (pws->G_1control & GC1_IDLE_OFF)) return;
    if (!pws->pmt_idle && !pws->scr_idle && !gbl->gbl_idle) return;
    const u32 now = timeGetTime();
    // The unsigned difference stays right when the millisecond clock wraps round to zero.
    if (now - own->last_idle < 100) return;
    // Noted before the call, so the 100 ms count from the start of a run and not from its end.
    own->last_idle = now;
    idlefunc();
}

static bool is_called_by_function()
{
    // The step is opened only to learn how deep the thread already is, and closed at once. Above
    // zero, a function is under way.
    const u32 depth = krt_begin_step();
    krt_end_step(depth);
    return depth > 0;
}

// Another thread may have something done on this screen only where nothing is half typed, and no function waits for an
// answer.
bool KeyWait::has_work() const
{
    // Touched and changed together mean half-typed input; either alone does not hold the work
    // back. Without a value there is no field whose state could be judged.
    return krt_has_work(pws) && pws->G_12control & GC12_IN_FIELD && field->value && !own->check_only &&
           !(pws->l_flag & ED_TOUCHED && pws->G_control & GC_CHANGED) && !is_called_by_function();
}

// Another screen may hand its answer to this one only while no function of this screen works on the same texts.
void KeyWait::open_to_others(bool on)
{
    LockWord lock(pws->hand_lock);
    pws->in_wait = on && !is_called_by_function();
    results& handed = pws->handed;
    // Closing and collecting happen under one lock, so no answer can slip in between and be left
    // behind. If nothing was handed over, the thread's own results stay as they are; otherwise
    // they are replaced and the hand-over place is emptied, so that the same answer isn't taken
    // twice.
    if (!on && (handed.rckav | handed.rcusr | handed.rcusr1 | handed.rcusr2 | handed.text[0])) {
        thread_results() = handed;
        handed = {};
    }
}

void KeyWait::wait_a_moment()
{
    krt_commit();  // the user may take an hour
    krt_end_read();
    pws->idle_ok = 1;
    open_to_others(true);
    const bool has_idle_functions = pws->pmt_idle || pws->scr_idle || gbl->gbl_idle;
    // Sleeps until the host signals an event or a window message arrives. The time limit lets
    // receive look again at stops, menus and macros; with idle functions it is 100 ms, to keep
    // pace with idle.
    const u32 woken = MsgWaitForMultipleObjects(1, pws->event_handle, 0, has_idle_functions ? 100 : 1000, 0x4FF);
    open_to_others(false);
    // All messages are taken, not just one: the wait reports newly arrived ones, and those left in
    // the queue would not wake it again.
    if (woken == WAIT_MESSAGE)
        for (MSG message; PeekMessageA(&message, 0, 0, 0, 1);) DispatchMessageA(&message);
    // A failed wait returns at once, and without the pause receive would spin at full speed.
    if (woken == WAIT_FAILED) pause_ms(10);
}

// The mouse codes form one block above the keyboard's, which is why other places test key <
// MOUSE_PRESS for a keystroke.
static bool is_mouse(u16 key) { return key >= MOUSE_PRESS && key <= MOUSE_WHEEL_DOWN; }

// Place and buttons as they were when it happened: this screen may have been at work meanwhile.
static void follow_mouse(PWS* pws, const InputEvent& event)
{
    pws->G_mouse_x = event.x;
    pws->G_mouse_y = event.y;
    switch (event.code) {
        case MOUSE_PRESS:
        case MOUSE_DOUBLE:
            pws->G_lbuttondown = 1;
            break;
        case MOUSE_RELEASE:
        case MOUSE_MOVE:  // without a button
            pws->G_lbuttondown = 0;
            break;
        case MOUSE_RIGHT:
        case MOUSE_RIGHT_DOUBLE:
            pws->G_rbuttondown = 1;
            break;
        case MOUSE_RIGHT_UP:
            pws->G_rbuttondown = 0;
            break;
        // A drag or a turn of the wheel brings a new place but leaves the buttons as they were.
        default:
            break;
    }
}

static void follow_moves(PWS* pws)
{
    // Uses up the moves at the head of the queue so that the place is current. It stops at the
    // first other event, which keeps its turn.
    for (InputEvent moved; take_queued_key(pws, moved, MOUSE_MOVE) || take_queued_key(pws, moved, MOUSE_DRAG);)
        follow_mouse(pws, moved);
}

// A bar's arrow or a line outside the box goes on while the button is held. The first repeat waits a moment, so that a
// click moves by one step only.
bool KeyWait::repeats(u16& key)
{
    if (!pws->G_scroll_repeat) {
        pws->scrollbar_delayed = 0;
        return false;
    }
    // Both must agree: the button as the events told it, and as it is at this moment. A release
    // may have happened that no event has reported yet.
    const auto is_held = [this] { return pws->G_lbuttondown && GetAsyncKeyState(VK_LBUTTON) < 0; };
    // The exchange lets only the first call wait, ten times 25 ms at most, and letting go ends the
    // wait early.
    if (!std::exchange(pws->scrollbar_delayed, 1))
        for (u16 i = 0; i < 10 && is_held(); ++i) pause_ms(25);
    follow_moves(pws);
    if (is_held()) {
        const u32 since = timeGetTime() - own->last_repeat;
        // Steps are at least 20 ms apart: if 5 ms have passed since the last one, it waits for the
        // other 15.
        if (since < 20) pause_ms(20 - since);
        own->last_repeat = timeGetTime();
        key = pws->G_scroll_repeat;
    } else {
        // Everything about the repeat is cleared before the release is reported, so the next call
        // goes back to the queue.
        pws->G_lbuttondown = pws->G_scroll_repeat = pws->scrollbar_delayed = 0;
        key = MOUSE_RELEASE;
    }
    return true;
}

static bool is_function_key(u16 key) { return key >= KEY_F1 && key < KEY_SHIFT_LEFT; }

bool KeyWait::take_typed(u16& key)
{
    const u32 thread = GetCurrentThreadId();
    // When one of these names a thread, only that thread may read; zero admits any. False makes
    // receive go on waiting.
    if ((pws->input_thread && pws->input_thread != thread) ||
        (pws->debug_keyentry_thread && pws->debug_keyentry_thread != thread))
        return false;
    InputEvent typed;
    if (repeats(key)) {
        typed.code = key;
    } else {
        const bool held = pws->G_lbuttondown && GetAsyncKeyState(VK_LBUTTON) < 0;
        // Keystrokes stay queued until the button is let go, while mouse events pass, among them
        // the release that ends this. An empty queue has code 0 and ends here too.
        if ((pws->G_6control & GC6_WAIT_BUTTON) && held && pws->kchar_buf[0] < MOUSE_PRESS) return false;
        if (!take_queued_key(pws, typed)) return false;
        if (is_mouse(typed.code))
            follow_mouse(pws, typed);
        else if (GetKeyState(VK_LBUTTON) >= 0)  // it came up over a list that had opened meanwhile
            pws->G_lbuttondown = 0;
    }
    key = typed.code;
    // Ctrl is 1, Shift 2 and Alt 4, so Ctrl and Shift together give 3, with a further bit for
    // function keys.
    pws->kctrl = u16(typed.bits | (is_function_key(key) ? KCTRL_FUNCTION : 0));
    pws->G_control_down = typed.bits & 1;
    pws->G_shift_down = typed.bits >> 1 & 1;
    pws->G_alt_down = typed.bits >> 2 & 1;
    if (!strcmp(reinterpret_cast<char*>(pws->ScreenName), "LOGIN")) pws->idle_ok = 0;
    if (take(pws->G_8control, GC8_SEND_481)) put_auto_spec_key(pws, KEY_481);
    if (!pws->G_key_repeat) pws->G_key_repeat = 1;
    // Idle functions rest while there is input to work through. Receive takes back a 1 once it
    // finds nothing more; any other value is left alone.
    if (!gbl->G_stop_idle) gbl->G_stop_idle = 1;
    return true;
}

// A macro's key brings its modifiers in its number.
void KeyWait::take_over_macro_key(u16& key)
{
    auto in = [&](u16 from, u16 to) { return key >= from && key <= to; };
    // Such a number carries its target: KEY_TO_PROMPT + 12 goes to prompt 12. Lines are tested
    // first because their numbers lie above those of the prompts. A prompt of 0 or beyond 512 is
    // ignored, but the key still becomes Enter.
    if (key >= KEY_TO_PROMPT) {
        if (key >= KEY_TO_LINE)
            pws->G_fldlin = u16(key - KEY_TO_LINE);
        else if (const u16 to = u16(key - KEY_TO_PROMPT); to && to <= 512)
            pws->G_prompt = to;
        pws->G_6control |= GC6_STAY_NEXT;
        key = KEY_ENTER;
    }
    if (key == MOUSE_PRESS) pws->G_lbuttondown = 1;
    const bool alt = in(359, 374) || in(463, 474), ctrl = in(343, 358) || in(451, 462),
               shift = in(327, 342) || in(439, 450);
    pws->kctrl = u16((alt ? 4 : 0) | (ctrl ? 1 : 0) | (shift ? 2 : 0) | (is_function_key(key) ? KCTRL_FUNCTION : 0));
    pws->G_alt_down = alt;
    pws->G_shift_down = shift;
    pws->G_control_down = 0;
}

bool KeyWait::take_from_macro(u16& key)
{
    // From mode 10 on receive never gets as far as the user's queue, so Esc is read from the
    // keyboard itself.
    if (pws->G_auto_mode >= 10 && GetAsyncKeyState(VK_ESCAPE)) {  // the user stops it
        forget_macro(pws);
        InputEvent esc;
        // The same keystroke has also been queued, and would otherwise arrive as a second Esc.
        while (take_queued_key(pws, esc, KEY_ESC)) {}
        key = KEY_ESC;
        pws->kctrl = 0;
        return pws->G_6control & GC6_FORCE_ENTER_FUNCS;
    }
    while (take_macro_key(pws, key)) {
        // This is a mark and not a key: it is noted, and the macro's next key is fetched in its
        // place.
        if (key == KEY_NEW_TEXT) {
            own->new_text = 1;
            continue;
        }
        take_over_macro_key(key);
        return true;
    }
    return false;
}

// Waits for one key or event, as it comes.
u16 KeyWait::receive()
{
    for (u16 key = 0;;) {
        // Asked on each pass before anything else, so neither a macro nor a full queue can hold up
        // a stop.
        if (is_stopped()) {
            pws->kctrl = KCTRL_FUNCTION;
            return KEY_QUIT;
        }
        start_macro_worker(pws);
        if (pws->G_auto_mode && take_from_macro(key)) return key;
        // Such a macro has no key ready yet. The user's input is not consulted; the loop comes
        // back to the macro.
        if (pws->G_auto_mode >= 10) {
            pause_ms(1);
            continue;
        }
        pws->G_3control &= ~GC3_LISTS_RELOADED;
        if (own->check_prompt) pws->G_prompt = u16(own->check_prompt);
        // The exit is already decided in aux_inp, and 0 tells the caller that there is no key to
        // go with it.
        if (pws->aux_inp.exit_code == EXIT_LEAVE_PENDING) return 0;
        if (own->home_again) {
            --own->home_again;
            pws->kctrl = 0;
            return KEY_HOME;
        }
        if (take_typed(key)) return key;
        if (take(pws->G_8control, GC8_SEND_481)) {  // also while the user only holds the button
            pause_ms(20);
            put_auto_spec_key(pws, KEY_481);
            continue;
        }
        if (gbl->G_stop_idle == 1) gbl->G_stop_idle = 0;
        if (has_work()) return KEY_481;  // the screen goes on with it
        wait_a_moment();
        carry_out_menu();
        // A key that came during the wait goes first; idle functions would only delay it.
        if (!is_key_queued(pws)) idle();
    }
}

// ---- what becomes of a key

void KeyWait::give_to_screen(u16 key)
{
    INP& aux = pws->aux_inp;
    // The screen's function sees the key as the detail of a start event. The exit code is borrowed
    // for that and put back afterwards, while the detail, the low byte of the key, stays.
    const u16 exit = aux.exit_code;
    aux.exit_code = EXIT_START;
    aux.exit_detail = uchar(key);
    scr_exec(EXIT_START);
    own->key_to_screen = 0;
    pws->G_5control &= ~GC5_KEY_TO_SCREEN;
    aux.exit_code = exit;
}

void KeyWait::keep_or_drop_selection(u16& key)
{
    // Taken as a copy, because the lines to repaint must still be known once the selection has
    // been dropped. Keys not listed here leave it alone, so that a later step can work on the
    // selected text.
    if (const Selection s = selection_of(pws)) {
        switch (key) {
            case 2:
            case 6:
            case 7:
            case 15:
            case 17:
            case 18:
            case 25:
            case KEY_ENTER:
            case KEY_ESC:
                drop_selection(pws);
                break;
            case KEY_TAB:
                // Where Tab is a character of the text, it is treated like other typing and the
                // selection stays.
                if (!(field->options & PA_TAB_INSERTS)) drop_selection(pws);
                break;
            case MOUSE_PRESS:
                if (!pws->G_shift_down) drop_selection(pws);
                break;
            default:
                if ((key >= KEY_LEFT && key <= KEY_DOWN) || (key >= KEY_CTRL_LEFT && key < KEY_CTRL_TAB) ||
                    (key >= KEY_ALT_LEFT && key < KEY_ALT_TAB) || (key >= KEY_F2 && key <= KEY_F10))
                    drop_selection(pws);
        }
        if (s.first_line != s.last_line && !selection_of(pws)) repaint_unselected(s.prompt);
    } else if (!pws->G_shift_down && key < MOUSE_PRESS) {
        pws->G_locked_in_field = 0;  // Shift found nothing to select, as with Home at the start
    }
    if (!pws->G_shift_down || !field->value) return;
    const bool moves = key == KEY_SHIFT_LEFT || key == KEY_SHIFT_RIGHT || key == KEY_SHIFT_HOME || key == KEY_SHIFT_END;
    if (!moves) return;
    Edit e{pws, field, own};
    // Anchored while the cursor still stands at the old place. After that the key becomes an
    // ordinary move, and the selection reaches from the anchor to wherever it leads.
    anchor_selection(e);
    const bool by_word = pws->kctrl & 1;
    switch (key) {
        case KEY_SHIFT_LEFT:
            key = by_word ? u16(KEY_CTRL_LEFT) : u16(KEY_LEFT);
            break;
        case KEY_SHIFT_RIGHT:
            key = by_word ? u16(KEY_CTRL_RIGHT) : u16(KEY_RIGHT);
            break;
        case KEY_SHIFT_HOME:
            key = KEY_HOME;
            break;
        default:
            key = KEY_END;
            break;
    }
}

static u16 with_modifiers(const PWS* pws, u16 key, u16 place)
{
    // Shift goes before Ctrl, and Ctrl before Alt. The three blocks of codes have the same order,
    // so one place serves all: 4 for Tab, 11 for Backspace.
    if (pws->kctrl & 2) return u16(KEY_SHIFT_LEFT + place);
    if (pws->kctrl & 1) return u16(KEY_CTRL_LEFT + place);
    return pws->kctrl & 4 ? u16(KEY_ALT_LEFT + place) : key;
}

u16 KeyWait::next()
{
    for (;;) {
        u16 key = receive();
        if (key == KEY_RESIZE) {
            resize_repaint(0);
            continue;
        }
        pws->kchar = key;
        own->fkey_mark = is_function_key(key);
        if (key != MOUSE_MOVE) pws->G_10control |= GC10_INPUT_SEEN;
        if (key < MOUSE_RELEASE || key == MOUSE_DOUBLE) pws->G_12control |= GC12_PRESSED;
        if (own->key_to_screen) {
            give_to_screen(key);
            continue;
        }
        // The calculator gets keystrokes before selection and modifiers are dealt with. ENDED
        // swallows the key and waits for another; USED_UP returns 0 to the caller.
        if (field->value && key < MOUSE_PRESS) {
            Edit e{pws, field, own};
            const Calculated done = calculate(e, key);
            if (done == ENDED) continue;
            if (done == USED_UP) return 0;
        }
        pws->G_2control &= ~GC2_KEEP_HELP;
        keep_or_drop_selection(key);
        if (is_mouse(key)) {
            // A mouse event that resolves to nothing for the caller is dropped here, and the wait
            // goes on.
            if (!resolve_mouse(key)) continue;
        } else if (key == KEY_TAB) {
            key = with_modifiers(pws, key, 4);
        } else if (key == KEY_BACKSPACE) {
            key = with_modifiers(pws, key, 11);
        }
        if (pws->G_is_exclusion && (pws->G_2control & GC2_CLIP_BOX)) {
            SelectClipRgn(pws->screenDC, 0);
            pws->G_is_exclusion = 0;
        }
        return key;
    }
}

ushort getachar(INP* field)
{
    PWS* pws = krt_pws();
    INP nothing{};
    // Callers without a field get an empty one. Its missing value switches off idle functions,
    // calculator and selecting by Shift.
    if (!field) field = &nothing;
    krt_frame frame(TRACE_GETACHAR);
    frame.at(TRACE_WAITING);
    keyentry_static* own = block_of(pws);
    own->mouse_key = 0;
    own->current_inp = field;
    own->current_pws = pws;
    if (const PWS* parent = pws->parentPWS;
        !pws->auto_data_routine && parent && (parent->G_9control & GC9_SHARE_ROUTINE))
        pws->auto_data_routine = parent->auto_data_routine.load();

    // Others may paint while the user thinks.
    if ((pws->DC_lock & 1) && pws->DC_lock_id == GetCurrentThreadId()) {
        // The owner is cleared before the lock is freed. The other way round, it could wipe out
        // the entry of a thread that had just taken the lock.
        pws->DC_lock_id = 0;
        pf_lock_free(&pws->DC_lock);
    }
    u16 key;
    {
        InUse alive(pws);
        key = KeyWait{pws, own, field}.next();
    }
    while (lock_DC(pws) == 1) pause_ms(1);
    return pws->kchar = key;
}

// ---- small services

ushort keyentry_kbhit()
{
    PWS* pws = krt_pws();
    const u16 key = pws->wfe_kchar;
    // Only codes 32 to 127 are handed out; anything else stays in wfe_kchar.
    if (key < 32 || key > 127) return 0;
    pws->wfe_kchar = 0;
    return pws->kchar = key;
}

ushort check_for_key()
{
    PWS* pws = krt_pws();
    keyentry_static* own = pws->inps;
    if (pws->G_auto_mode || !own) return 0;
    // Called again from within a check, it answers with the key at hand and starts no second wait.
    if (own->check_prompt) return pws->kchar;
    if (!is_key_queued(pws)) return 0;
    DrawingLock lock(pws);
    AtPrompt here(pws, pws->G_prompt, pws->G_fldlin);
    INP nothing{};
    // Holds back idle functions and other threads' work, so that a mere look at the queue sets
    // nothing else going.
    own->check_only = 1;
    own->check_prompt = i16(pws->G_prompt);
    const u16 key = getachar(&nothing);
    own->check_prompt = own->check_only = own->new_text = 0;
    // A move without a button doesn't count as a key, though it has been taken from the queue.
    return key == MOUSE_MOVE && !pws->G_lbuttondown ? u16(0) : key;
}

ushort wait_for_key()
{
    PWS* pws = krt_pws();
    if (pws->G_auto_mode && pws->G_auto_mode != 4) return 0;
    DrawingLock lock(pws);
    INP nothing{};
    for (;;) {
        const u16 key = getachar(&nothing);
        block_of(pws)->new_text = 0;
        if (!key) pws->view_action = nothing.exit_code;  // what the mouse did to a bar or a line
        // Moves alone don't end the wait unless a button is held, the caller asked for them, or
        // the screen is to stop or close.
        const bool ends = (pws->G_3control & GC3_MOVES_END_WAIT) || (pws->G_2control & (GC2_STOP | GC2_CLOSE_ASKED));
        if (key != MOUSE_MOVE || pws->G_lbuttondown || ends) return key;
        pause_ms(1);
    }
}

void jiggle_mouse()
{
    krt_pws()->l_keyhit = MOUSE_MOVE;
    u16 none = u16(-1), line = 0;
    standard_mouse(&none, &line);
}

ushort is_spec_key()
{
    const PWS* pws = krt_pws();
    // Shift is 1 and Ctrl 2 here, the reverse of kctrl; Alt is 4 in both. Shift with Alt gives 5
    // here and 6 there.
    return u16((pws->G_shift_down ? 1 : 0) | (pws->G_control_down ? 2 : 0) | (pws->G_alt_down ? 4 : 0));
}
