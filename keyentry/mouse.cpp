// Mouse events in a key wait. A prompt's input loop gets them as they are; other waits get what they mean: the key of
// the button that was clicked, an answer, or the exit code of the bar or line that was worked.
#include "waiting.h"

// Keys of push buttons, and how they end an input.
static u16 exit_of_button(i32 key, i16& detail)
{
    // Keys above KEY_F1 up to 374 share EXIT_KEY, and detail tells which one it was. KEY_F1 itself
    // is left to the table, where it means help.
    if (key > KEY_F1 && key <= 374) {
        detail = i16(key);
        return EXIT_KEY;
    }
    constexpr struct {
        u16 key, exit;
    } exits[] = {{KEY_F1, EXIT_HELP},
                 {2, EXIT_SPLIT_LINE},
                 {7, EXIT_COPY_ROW},
                 {KEY_TAB, EXIT_NEXT},
                 {KEY_ENTER, EXIT_ENTER},
                 {15, EXIT_JOIN_LINE},
                 {18, EXIT_COPY_LINE},
                 {26, EXIT_DELETE_LINE},
                 {KEY_ESC, EXIT_ESC},
                 {KEY_UP, EXIT_UP},
                 {KEY_DOWN, EXIT_DOWN},
                 {KEY_PGUP, EXIT_PGUP},
                 {KEY_PGDN, EXIT_PGDN},
                 {KEY_SHIFT_LEFT, EXIT_ALT_LEFT},
                 {KEY_SHIFT_RIGHT, EXIT_ALT_RIGHT},
                 {KEY_SHIFT_UP, EXIT_ALT_UP},
                 {KEY_SHIFT_DOWN, EXIT_ALT_DOWN},
                 {KEY_SHIFT_TAB, EXIT_BACK},
                 {KEY_SHIFT_PGUP, EXIT_PREV_PAGE},
                 {KEY_SHIFT_PGDN, EXIT_NEXT_PAGE},
                 {KEY_CTRL_HOME, EXIT_FIRST},
                 {KEY_CTRL_END, EXIT_LAST},
                 {KEY_CTRL_DEL, EXIT_DELETE_LINE},
                 {MOUSE_PRESS, EXIT_PRESS},
                 {MOUSE_RIGHT, EXIT_RIGHT},
                 {MOUSE_RELEASE, EXIT_RELEASE},
                 {MOUSE_RIGHT_UP, EXIT_RIGHT_UP}};
    for (const auto& e : exits)
        if (e.key == key) return e.exit;
    // Zero lets answer_by_button put a printable key into the value as a character.
    return 0;
}

// Spots are numbered by kind: released() takes 1 to 999 as prompts, 1000 to 9999 are buttons, and
// from 10000 on a wait that asked for events gets them unchanged.
static bool is_button(u16 spot) { return spot >= 1000 && spot < 10000; }

void KeyWait::repaint_unselected(u16 pmt)
{
    WithBits alone(pws->G_7control, GC7_PROMPT_LOOP);
    prompt(pmt == pws->G_prompt ? 0x2004 : 0x2008, pmt);
}

void KeyWait::drop_pressed_selection()
{
    // With Shift down the selection stays; the line range and the list box prompt below are reset
    // in either case.
    if (!pws->G_shift_down && pws->G_drag_x1) {
        // Read before drop_selection, which may clear it; the repaint still needs the number.
        const u16 pmt = pws->G_drag_prompt;
        drop_selection(pws);
        if (pws->G_2control & GC2_REPORT_VIEW) pws->G_mskd.rgb_bottom = pws->G_mskp.rgb_bottom = gbl->G_colors[4];
        if (pmt) repaint_unselected(pmt);
    }
    field->sel_first_line = field->sel_last_line = 0;
    pws->autolbx_prompt = 0;
}

// In a question with two buttons the pointer's way sideways chooses, also without a click.
bool KeyWait::flip_answer()
{
    if (!(pws->G_2control & GC2_YESNO_SHOWN)) return false;
    const i16 x = pws->G_mouse_x;
    // Distance counts from the last place stored, not from the last event: after 300, a move to
    // 315 does nothing, while 325 flips the answer and becomes the new start. Small movements of
    // the hand therefore don't make it flicker.
    if (std::abs(x - pws->mouse_x) < 20) return false;
    // Zero means that no place is stored yet; the first one only gives later moves something to be
    // measured from.
    const bool first = !pws->mouse_x;
    pws->mouse_x = x;
    if (first) return false;
    pws->G_yesno = !pws->G_yesno;
    if (void (*paint)() = pws->G_button_callback) {
        uchar mask[KEYENTRY_TEXT];
        // The callback may paint texts through the same work area, which the wait that is still
        // going on needs unchanged.
        memcpy(mask, own->work_area, sizeof mask);
        paint();
        memcpy(own->work_area, mask, sizeof mask);
    }
    return true;
}

// What an event does before the screen looks at it; false = nothing more is to be done.
bool KeyWait::before_mouse(u16& key)
{
    const bool single = pws->G_2control & GC2_SINGLE_CLICKS;
    if (key == MOUSE_DOUBLE) {
        // Translated before the switch, so that the second click runs through the same case as a
        // plain press or release.
        if (single) key = pws->G_4control & GC4_DOUBLE_IS_RELEASE ? MOUSE_RELEASE : MOUSE_PRESS;
        // If the double click became a release, the release case below clears this again.
        pws->G_lbuttondown = 1;
        drop_selection(pws);
    }
    if (single && (key == 508 || key == MOUSE_RIGHT_DOUBLE)) key = u16(key - 6);
    switch (key) {
        case MOUSE_PRESS:
            own->fkey_mark = 0;
            drop_pressed_selection();
            // A hot bitmap takes the press for itself. Setting G_want_mouse_msg to 1 makes
            // resolve_mouse pass on the events that follow without looking at the screen.
            if (pws->G_touch_bitmap && unhot_bitmap()) {
                pws->G_want_mouse_msg = 1;
                key = MOUSE_HOT_LEFT;
                return true;
            }
            // A press that do_hotdata accepts closes the help and is used up by that; the wait
            // goes on.
            if (pws->G_help_hotdata && do_hotdata(0)) {
                WithBits no_paint(pws->G_2control, GC2_PAINT_OFF);
                WithBits closing(pws->G_5control, GC5_HOTDATA_CLOSING);
                unhelp();
                return false;
            }
            pws->G_2control |= GC2_KEEP_HELP;
            if (take(pws->G_5control, GC5_PRESS_IS_ENTER)) key = KEY_ENTER;
            break;
        case MOUSE_RELEASE:
            pws->G_scroll_repeat = 0;
            // The thumb is placed while dragging_thumb still says which one it is; the next line
            // forgets it.
            if (pws->dragging_thumb) set_thumb_position(pws->dragging_thumb, -1, -1);
            pws->G_lbuttondown = pws->dragging_thumb = 0;
            break;
        case MOUSE_MOVE:
        case MOUSE_DRAG:
        case 526:
            // A move that flipped the answer has done its work and isn't looked up on the screen.
            return !flip_answer();
        case MOUSE_WHEEL_UP:
        case MOUSE_WHEEL_DOWN:
            pws->G_5control |= GC5_BAR_USED;
            break;
        default:
            break;
    }
    return true;
}

// A button stands for a key, a row of a list-type button for its number, then letters.
bool KeyWait::answer_by_button(u16 spot, i16 code)
{
    i32 key = code;
    // Rows are numbered downwards from -1: -3 gives '3', -10 gives 'A' and -12 gives 'C'.
    if (code < 0) key = -code < 10 ? '0' - code : 'A' - code - 10;
    // A negative code is taken whatever the spot is, because the row number alone is the answer.
    if (code >= 0 && !is_button(spot)) return false;
    pws->kctrl = 0;
    if (!field->value) {  // whoever waits for any key gets this one
        pws->kchar = u16(key);
        return true;
    }
    own->mouse_key = 1;
    // The caller copies kchar into its key, so zero says that the answer lies in the field: an
    // exit code or a new value.
    pws->kchar = 0;
    i16 detail = 0;
    const u16 exit = code < 0 ? u16(0) : exit_of_button(key, detail);
    field->exit_code = exit;
    field->exit_detail = detail;
    // The character replaces the whole value, which needs room for it and the closing zero.
    if (!exit && key > 31 && key < 256) {
        field->value[0] = uchar(key);
        field->value[1] = 0;
    }
    return true;
}

// A release over a prompt runs the functions that wait for it there.
bool KeyWait::released(u16& key)
{
    // One number carries both: the spot in the lower 16 bits, the line in the upper 16.
    const u32 found = is_hot_spot(nullptr);
    const u16 spot = u16(found), line = u16(found >> 16);
    if (spot && spot < 1000) {
        if (const u16 repeated = std::exchange(pws->G_mouse_repeat, 0)) display_prompt(repeated > 1 ? 11 : 3);
        // These two bits survive the prompt's functions: whatever they clear is set again
        // afterwards.
        const u32 kept = pws->G_3control & (GC3_PRINTER_METRICS | GC3_LISTS_RELOADED);
        if (pmt_exec(spot, line, PA_LIST_ROW)) key = 0;
        pws->G_3control |= kept;
        // A function that chose an exit ends the input as a mouse answer.
        if (pws->aux_inp.exit_code != EXIT_NOTHING) {
            own->mouse_key = 1;
            pws->G_control |= GC_STAY;
        }
        return true;
    }
    if (std::exchange(pws->G_mouse_repeat, 0) > 1) display_prompt(CF_LABEL | CF_VALUE);
    return false;
}

bool KeyWait::resolve_mouse(u16& key)
{
    if (key == MOUSE_PRESS || key == MOUSE_DOUBLE) own->emptied_above = own->emptied_at = 0;  // he pastes elsewhere
    if (pws->G_want_mouse_msg == 1 || own->check_only) {
        own->mouse_key = 1;
        return true;
    }
    const bool wants_events = pws->G_want_mouse_msg == 2;
    if (wants_events) {
        own->mouse_key = 1;
        // In this mode drags and clicks go to the caller raw, but a click on a button continues
        // below, so that buttons still give their keys.
        const bool drags = pws->G_lbuttondown && (key == MOUSE_MOVE || key == MOUSE_DRAG || key == 526);
        const bool click = key == MOUSE_PRESS || key == MOUSE_RELEASE || key == MOUSE_DOUBLE;
        if (drags || (click && !is_button(u16(is_hot_spot(nullptr))))) return true;
    }
    if (!before_mouse(key)) return false;
    // before_mouse may have turned the press into Enter or a bitmap's click; neither has a place
    // to be looked up.
    if (key < MOUSE_PRESS || key == MOUSE_HOT_LEFT) return true;

    ushort spot = 0, line = 0;
    // The event isn't among the arguments of standard_mouse; it is left here before the call.
    pws->l_keyhit = i16(key);
    uchar mask[KEYENTRY_TEXT];
    memcpy(mask, own->work_area, sizeof mask);
    const u16 result = standard_mouse(&spot, &line);
    memcpy(own->work_area, mask, sizeof mask);
    if (wants_events && spot >= 10000) return true;
    switch (result) {
        case 1:
            // Buttons and prompts act on the release; a press on them is swallowed and the wait
            // continues.
            if (key != MOUSE_RELEASE) return false;
            if (!answer_by_button(spot, i16(line))) return released(key);
            key = pws->kchar;
            return true;
        case 2:
        case 3:
            // A row of a list-type button counts as an answer before the event can be taken for
            // scrolling.
            if (i16(line) < 0 && answer_by_button(spot, i16(line))) {
                key = pws->kchar;
                return true;
            }
            own->mouse_key = 1;
            if (result == 3 && !field->value) return true;  // whoever shows a list of its own turns it itself
            field->exit_code = key == MOUSE_RELEASE      ? u16(EXIT_RELEASE)
                               : key == MOUSE_WHEEL_UP   ? u16(EXIT_WHEEL_UP)
                               : key == MOUSE_WHEEL_DOWN ? u16(EXIT_WHEEL_DOWN)
                                                         : pws->aux_inp.exit_code;
            // The exit code now says what happened, so no key is handed on as well.
            key = 0;
            return true;
        default:
            // Elsewhere only a release can end the wait, and only if it was over a prompt.
            return key == MOUSE_RELEASE && released(key);
    }
}
