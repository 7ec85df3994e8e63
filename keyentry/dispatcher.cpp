// One key of the field being edited becomes an action: a change of the value, a move, or the exit code that ends the
// input.
#include "editing.h"

// Turns the key in kchar into one Action: a value below 100 is an exit code that ends the input,
// the others tell what happened to the field. dispatch_key first maps the key, then lets the rest
// of an "a.m.", the field's exit characters and the read-only rule have their say, in this order,
// before its switch picks a handler. ED_TOUCHED is set before the handlers run and taken back
// where a key should not count as editing. Marks such as left_by_half and emptied_at carry over
// from one key to the next.
static constexpr u16 ctrl(char letter) { return u16(letter - 'A' + 1); }  // with the Ctrl key held

// Asked for read-only fields alone. Ctrl+X is left out because copy_key turns it into a plain copy
// there, and ordinary characters are refused in character_key.
static bool changes_value(u16 key)
{
    switch (key) {
        case ctrl('B'):
        case ctrl('D'):
        case ctrl('G'):
        case KEY_BACKSPACE:
        case KEY_SHIFT_BACKSPACE:
        case ctrl('O'):
        case ctrl('R'):
        case ctrl('V'):
        case ctrl('Y'):
        case KEY_DEL:
        case KEY_CTRL_DEL:
            return true;
        default:
            return false;
    }
}

static u16 mapped(const uchar* map, u16 key)
{
    if (key > 127) return key;
    // The map is a row of pairs, the key and what it becomes. It ends at a zero, at a byte from
    // 128 up or at a key without a partner; the first match counts, and its result is not mapped
    // again.
    for (; map && *map && *map < 128 && map[1]; map += 2)
        if (*map == key) return map[1];
    return key;
}

static bool ends_input(const uchar* exits, u16 key)
{
    // The list ends at a zero or a byte from 128 up, so neither key 0 nor a special key above 127
    // can match.
    for (; exits && *exits && *exits < 128; ++exits)
        if (*exits == key) return true;
    return false;
}

static Action copy_key(Edit& e, ushort mode)
{
    if (e.is(PA_SECRET)) return REFUSED;  // what is not shown is not handed on either
    const bool selected = bool(selection_of(e.pws)), cuts = mode == 1 && !e.is(PA_READ_ONLY) && selected;
    // This relies on dispatch_key, which leaves emptied_at standing when the key is Ctrl+X.
    if (mode == 1 && !selected && e.own->emptied_at) return NOTHING_MORE;  // held, the key keeps what it has just cut
    copy_to_clipboard(e.f, cuts);
    if (!cuts) return NOTHING_MORE;
    settle(e);
    return CHANGED;
}

static Action paste_key(Edit& e)
{
    if (take(e.pws->G_5control, GC5_CTRL_V_ESC)) {  // whoever asked for it gets the key from the macro
        put_auto_spec_key(e.pws, ctrl('V'));
        return EXIT_ESC;
    }
    copy_from_clipboard(0);
    return MOVED;
}

static Action home_or_end(Edit& e, Action (*move)(Edit&), u16 exit, bool leaves)
{
    // With Shift held the selection stays, so that the move can extend it.
    if (!e.pws->G_shift_down) drop_selection(e.pws);
    return leaves ? exit : move(e);
}

static Action mark_all(Edit& e)
{
    drop_selection(e.pws);
    home(e);
    // The anchor is set between the two moves; set before home() it would stand at the old cursor,
    // and the text before that would be left out.
    anchor_selection(e);
    return end(e);
}

static Action paged(Edit& e, u16 exit)
{
    const bool by_arrow = exit != EXIT_NEXT_PAGE && exit != EXIT_PREV_PAGE;
    if (by_arrow && e.pws->G_listbox_prompt) return EXIT_ESC;  // closes the list
    // dispatch_key clears this bit at the start of each key, so it tells of the latest key only.
    e.pws->G_control |= GC_PAGED;
    return exit;
}

static Action open_list(Edit& e)
{
    PWS* pws = e.pws;
    // With a list already open, paged() answers this exit with EXIT_ESC: Ctrl+Down opens the list
    // and, pressed again, closes it.
    if (!e.is(PA_LISTBOX) || pws->G_listbox_prompt) return paged(e, EXIT_ALT_DOWN);
    paint_lbx_button(1, pws->G_prompt, pws->G_fldlin);
    pws->G_listbox_prompt = pws->G_prompt;
    pws->G_listbox_multiline = pws->G_fldlin;
    return EXIT_LISTBOX;
}

static Action toggle_markup(Edit& e)
{
    e.own->raw_markup = !e.own->raw_markup;
    if (e.own->raw_markup) {
        e.pws->G_3control |= GC3_RAW_MARKUP;
        message(MSGF_TIMED, "Codes in texts are shown while you type. Ctrl+Ins hides them again, Ctrl+C copies.");
    } else
        e.pws->G_3control &= ~GC3_RAW_MARKUP;
    return MOVED;
}

static Action character_key(Edit& e, u16 key, bool touched)
{
    if (e.pws->aux_inp.exit_code == EXIT_LEAVE_PENDING) return EXIT_LEAVE_PENDING;
    // Stands before the read-only test, so keys bound to functions work in read-only fields too.
    if (e.pws->kctrl & KCTRL_FUNCTION) return EXIT_KEY;
    if (e.is(PA_READ_ONLY)) return REFUSED;
    // type_character has to meet the field as it was before this key, and dispatch_key has already
    // set the bit.
    if (!touched) e.f->state &= u16(~ED_TOUCHED);
    return type_character(e, key);
}

// "8a" has left its field already: the rest of "8 a.m." says the same once more, and so does an Enter that would leave
// the next field empty. A point or an m with more behind it begins what is typed here.
static bool says_half_again(const Edit& e, u16 key)
{
    // The mark is cleared on reading and so lasts for one key, unless a swallowed point or m
    // renews it. After "8a" the keys ".", "m" and "." are swallowed one by one.
    const u16 before = std::exchange(e.own->left_by_half, u16(0));
    const auto is_m = [](u16 c) { return c == 'm' || c == 'M'; };
    if (!before) return false;
    if (key == KEY_ENTER || key == KEY_TAB) return !e.length();
    if (key == '.' || (is_m(key) && !is_m(before))) {
        e.own->left_by_half = key;
        return true;
    }
    if (key > 127 || !(is_m(before) ? std::isalpha(key) : before == '.' && std::isdigit(key))) return false;
    // The swallowed character belonged to a new text after all: with "mo" the m was dropped, and
    // the o now puts both back as keys. The mark is zero by then, so they are typed normally.
    put_in_front(e.pws, {{before}, {e.pws->kchar}});
    return true;
}

Action dispatch_key(Edit& e)
{
    PWS* pws = e.pws;
    // Read before the bit is set below; untouched() needs the old state to restore it.
    const bool touched = e.f->state & ED_TOUCHED, leaves_by_home = pws->G_2control & GC2_HOME_END_LEAVE;
    auto untouched = [&](Action action) {
        if (!touched) e.f->state &= u16(~ED_TOUCHED);
        return action;
    };
    pws->G_control &= ~GC_PAGED;
    e.f->state |= ED_TOUCHED;
    const u16 key = mapped(e.f->key_map, pws->kchar);
    const bool keeps_column = key == KEY_UP || key == KEY_DOWN || key == MOUSE_WHEEL_UP || key == MOUSE_WHEEL_DOWN;
    // Up, Down and the wheel keep the column in which their run began, even across shorter lines;
    // any other key forgets it, and 0 means none is kept.
    if (!keeps_column)
        pws->caret_fixed_x = 0;
    else if (!pws->caret_fixed_x)
        pws->caret_fixed_x = pws->G_caret_x;
    if (key != ctrl('V') && key != ctrl('X')) e.own->emptied_above = e.own->emptied_at = 0;
    if (says_half_again(e, key)) return untouched(NOTHING_MORE);
    if (key == KEY_SHIFT_TAB) return EXIT_BACK;
    if (!e.f->value) return REFUSED;
    pws->l_lenkout = u16(e.length());
    if (ends_input(e.f->exit_chars, key)) {
        // Key 0 cannot get here, which matters because strchr would find it at the end of the
        // string. In an empty time field an "a" follows no hour and leaves no mark.
        if (e.is_high(PAH_TIME) && e.length() && strchr("aApP+-", key)) e.own->left_by_half = key;
        return untouched(EXIT_CHAR);
    }
    // Comes after the exit characters, so these end the input of a read-only field as well.
    if (e.is(PA_READ_ONLY) && changes_value(key)) return REFUSED;

    switch (key) {
        case 0:
            return e.own->calc_active ? untouched(REFUSED) : character_key(e, key, touched);
        case ctrl('A'):
            return mark_all(e);
        case ctrl('B'):
            return EXIT_SPLIT_LINE;
        case ctrl('C'):
            return copy_key(e, 0);
        case ctrl('D'):
        case KEY_DEL:
            return delete_key(e);
        case ctrl('F'):
            return EXIT_FIND;
        case ctrl('G'):
            return EXIT_COPY_ROW;
        case KEY_BACKSPACE:
        case KEY_SHIFT_BACKSPACE:  // Shift is often still held after a capital
            return backspace_key(e);
        case KEY_TAB:
            return EXIT_NEXT;
        case KEY_ENTER:
            return split_line(e);
        case ctrl('O'):
            return EXIT_JOIN_LINE;
        case ctrl('Q'):
            return toggle_overwrite(e);
        case ctrl('R'):
            return EXIT_COPY_LINE;
        case ctrl('V'):
            untouched(MOVED);  // until something is pasted: what is typed next goes behind it
            return paste_key(e);
        case ctrl('X'):
            return copy_key(e, 1);
        case ctrl('Y'):
            return delete_to_end(e);
        case KEY_ESC:
            return EXIT_ESC;
        case KEY_LEFT:
            return left(e);
        case KEY_RIGHT:
            return right(e);
        case KEY_UP:
            return EXIT_UP;
        case KEY_DOWN:
            return EXIT_DOWN;
        case KEY_HOME:
            return home_or_end(e, home, EXIT_FIRST, leaves_by_home);
        case KEY_END:
            return home_or_end(e, end, EXIT_LAST, leaves_by_home);
        case KEY_CTRL_HOME:
            return home_or_end(e, home, EXIT_FIRST, true);
        case KEY_CTRL_END:
            return home_or_end(e, end, EXIT_LAST, true);
        case KEY_PGUP:
            return EXIT_PGUP;
        case KEY_PGDN:
            return EXIT_PGDN;
        case KEY_F1:
            return untouched(e.own->fkey_mark ? Action(EXIT_HELP) : REFUSED);
        case KEY_SHIFT_UP:
        case KEY_SHIFT_DOWN:
        case KEY_SHIFT_PGUP:
        case KEY_SHIFT_PGDN:
            return extend_by_key(e, key);
        case KEY_CTRL_LEFT:
            return word_left(e);
        case KEY_CTRL_RIGHT:
            return word_right(e);
        case KEY_CTRL_DOWN:
            return open_list(e);
        case KEY_CTRL_TAB:
        case KEY_CTRL_PGDN:
            return paged(e, EXIT_NEXT_PAGE);
        case KEY_CTRL_PGUP:
            return paged(e, EXIT_PREV_PAGE);
        case KEY_CTRL_INS:
            return toggle_markup(e);
        case KEY_CTRL_DEL:
            return EXIT_DELETE_LINE;
        case KEY_ALT_LEFT:
            return paged(e, EXIT_ALT_LEFT);
        case KEY_ALT_RIGHT:
            return paged(e, EXIT_ALT_RIGHT);
        case KEY_ALT_UP:
            return paged(e, EXIT_ALT_UP);
        case KEY_ALT_DOWN:
            return paged(e, EXIT_ALT_DOWN);
        case KEY_480:
            return EXIT_RIGHT_UP;
        case KEY_481:
            return EXIT_NOTHING;
        default:
            return character_key(e, key, touched);
    }
}
