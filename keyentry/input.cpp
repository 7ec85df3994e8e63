// The input loop: caret, key, action, painting, the screen's own functions for the key, until an action ends the input.
#include <deque>
#include "editing.h"
#include "rec/screen.h"
#include "scanner.h"

void repaint(Edit& e)
{
    for (int pass = 0; pass < 2; ++pass) {
        const u16 shown = e.f->first_shown;
        prepare_field(e.f, e.pws);
        settle(e);
        text_box(e.pws, e.f);
        if (e.f->first_shown == shown) break;
    }
    // Functions and messages may have painted over the caret's old place; it is shown again where the text put it.
    show_caret(e);
}

struct Input {
    Edit& e;
    PWS* pws;
    INP* f;
    u16 key = 0;
    bool runs_functions = true, found_untouched = false;

    explicit Input(Edit& edit) : e(edit), pws(edit.pws), f(edit.f) {}

    void run()
    {
        loop();
        e.own->help_state = 0;
        const u16 exit = f->exit_code;
        const bool types_nothing = exit == EXIT_KEY || exit == EXIT_ESC || exit == EXIT_NEXT_PAGE ||
                                   exit == EXIT_PREV_PAGE || key == KEY_480 || f->state & ED_BOX_CLOSED;
        if (found_untouched && (types_nothing || !f->cursor)) f->state &= u16(~ED_TOUCHED);
        if (key != MOUSE_MOVE && !(pws->G_3control & GC3_PRINTER_METRICS)) ShowCaretKeyentry(0);
    }

private:
    void loop()
    {
        bool handed = pws->G_arrow_to_keyentry;
        if (handed) {
            key = u16(pws->l_keyhit);
            pws->kchar = key;
            pws->G_raw_char = pws->G_arrow_to_keyentry = 0;
        } else {
            pws->G_1control &= ~GC1_HOME_END_HIT;
            show_help_again();
        }
        for (;; handed = false) {
            if (!handed) {
                place_caret(e);
                next_key();
                if (is_asked_arrow()) return end(EXIT_ARROW);
                if (hands_on_scan()) continue;
            }
            f->exit_detail = 0;
            if (e.own->mouse_key) return end_by_mouse();
            if (!act()) return;
        }
    }

    void next_key()
    {
        if (f->cursor > e.length() + 1) put_cursor(e, e.length() + 1);
        f->state &= u16(~ED_MOUSE_IN);
        if (e.own->raw_markup_by_field && (pws->G_7control & GC7_MARKUP_OFF)) e.own->raw_markup = 0;
        uchar* const value = f->value;
        const u16 pmt = pws->G_prompt, line = pws->G_fldlin;               // a macro's key may already lead elsewhere
        if ((pws->G_2control & GC2_CLOSE_ASKED) && !is_key_queued(pws)) {  // a message over the field took the key
            pws->kctrl = KCTRL_FUNCTION;
            key = pws->kchar = KEY_QUIT;
        } else {
            key = getachar(f);
        }
        f->value = value;
        pws->l_keyhit = i16(key);
        found_untouched = !(f->state & ED_TOUCHED);
        if (!e.own->mouse_key) {
            f->state &= u16(~modes);  // they are the mouse's, and end with the first key
            e.own->clicked_prompt = 0;
        }
        if (pws->G_auto_mode) runs_functions = false;
        if (!std::exchange(e.own->new_text, 0)) return;
        AtPrompt here(pws, pmt, line);
        replace_line();
    }

    // A macro's text takes the place of what stood in the line when it reaches the line, not when it was queued.
    void replace_line()
    {
        if (e.is(PA_READ_ONLY) || !f->value) return;
        *f->value = 0;
        drop_selection(pws);
        f->state = u16((f->state | ED_TOUCHED) & ~ED_DECIMALS);
        put_cursor(e, 1);
        if (!e.is_prompt_line()) return;
        fdputf(nullptr, pws->G_prompt, pws->G_fldlin, "");
        pws->G_control |= GC_CHANGED;
    }

    // ---- what a scanner types

    struct Typed {
        char c;
        Unchanged before;
        u32 was_changed;
    };
    std::deque<Typed> typed;  // one after the other

    char scan_lead() const
    {
        return pws->ptrs && pws->ptrs->scanned_column && f->value ? scan_lead_among(pws, f->exit_chars) : char(0);
    }

    // An item's code is meant for the field in which items are typed, until that has one: who types another by hand puts
    // it in its place. Of a few digits it may also be how many somebody takes, or what stands on his card. No item's code
    // may be a text's, or an amount from a quick hand.
    bool may_hold(const std::string& code) const
    {
        constexpr size_t shortest = 6;
        const bool is_short = code.length() < shortest, is_item = is_code_of_item(pws->G_dbapl, code);
        if (e.is(PA_NUMBER | PA_DATE) || e.is_high(PAH_TIME)) {
            if (code.find_first_not_of("0123456789.-") != code.npos) return false;
            const bool may_be_typed = !is_item || is_quantity(e) || pws->kctrl & KEY_ENDS_AMOUNT;
            return code.find('.') != code.npos || (is_short && may_be_typed);
        }
        const int in_front = e.length() - int(code.length());
        if (in_front < 0 || cmpbn(f->value + in_front, code.c_str())) return false;
        if (pws->G_prompt == pws->ptrs->scanned_column) return !rlget(nullptr, pws->G_prompt, pws->G_fldlin);
        return !is_item || (is_short && e.is(PA_SECRET));
    }

    // At a counter a code without its lead is something to sell, too, wherever the cursor stands. The field gets back
    // what it held.
    bool hands_on_scan()
    {
        constexpr size_t longest = 64;
        const char lead = scan_lead();
        if (lead && key >= ' ' && key < 256) {
            typed.push_back({char(key), Unchanged(e), pws->G_control & GC_CHANGED});
            if (typed.size() > longest) typed.pop_front();
            return false;
        }
        auto all = std::exchange(typed, {});
        const size_t length = key == KEY_ENTER ? length_of_code(pws->kctrl) : 0;
        if (!lead || !length || length > all.size()) return false;
        std::string code;
        for (size_t i = all.size() - length; i < all.size(); ++i) code += all[i].c;
        if (may_hold(code)) return false;
        Typed& first = all[all.size() - length];
        first.before.restore();
        if (!first.was_changed) pws->G_control &= ~GC_CHANGED;
        forget_refused();
        put_in_front(pws, led_code(lead, code));
        repaint(e);
        return true;
    }

    void show_help_again()
    {
        if (!pws->G_hlpmsgMMD || e.own->help_prompt != i16(pws->G_prompt) || (pws->G_10control & GC10_HELP_ONCE))
            return;
        const i16 x1 = pws->G_drag_x1, x2 = pws->G_drag_x2;
        help();
        pws->G_drag_x1 = x1;
        pws->G_drag_x2 = x2;
    }

    bool is_asked_arrow()
    {
        const bool arrow = (key >= KEY_LEFT && key <= KEY_DOWN) || (key >= KEY_SHIFT_LEFT && key <= KEY_SHIFT_DOWN) ||
                           (key >= KEY_CTRL_LEFT && key <= KEY_CTRL_DOWN) ||
                           (key >= KEY_ALT_LEFT && key <= KEY_ALT_DOWN) || key == 478 || key == 479;
        if (!arrow || (!pws->G_want_arrow_msg && !(pws->G_3control & GC3_ARROWS_TO_SCREEN))) return false;
        pws->G_raw_char = 1;
        pws->G_want_arrow_msg = 0;
        return true;
    }

    // ---- the mouse

    bool is_on_line() const
    {
        const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
        pcoord line{};
        get_display_xywd(64, f->xyz, f->box_lines, f->box_line, &line);
        return x >= f->xyz->x && x <= f->xyz->x + f->xyz->w && y >= line.y && y < line.y + line.d;
    }

    static constexpr u16 modes = ED_SELECT_WORD | ED_SELECT_LINE | ED_SELECT_ALL;

    // The first double click selects the word under the pointer, the next ones its line and the whole text.
    void next_selection_mode()
    {
        const u16 mode = f->state & modes;
        pws->did_doubleclick = 1;
        e.own->last_double = timeGetTime();
        f->state = u16((f->state & ~modes) | (mode ? (mode << 1) & modes : ED_SELECT_WORD));
        if ((f->state & ED_TOUCHED) && is_on_line()) f->state |= ED_MOUSE_IN;
    }

    inline static thread_local bool corrects = false;  // the button went down where it places the caret

    // Where the cursor came by itself the first click selects, too: what is proposed there is replaced, not corrected.
    bool is_first_click() const
    {
        const bool clicked = e.own->clicked_prompt == pws->G_prompt && e.own->clicked_line == pws->G_fldlin;
        return found_untouched && !clicked && is_taken_whole(e);
    }

    void press()
    {
        pws->caret_fixed_x = pws->G_mouse_x;  // in whatever line the screen makes current
        corrects = is_on_line() && !is_first_click();
        if (corrects) f->state |= ED_MOUSE_IN;
        if (!is_on_line()) {
            pws->did_doubleclick = 0;
            if (e.own->help_prompt) unhelp();  // it tells of the field that is left
        }
        const bool goes_on = std::exchange(pws->did_doubleclick, 0) && timeGetTime() - e.own->last_double < 500;
        if (!goes_on) f->state &= u16(~modes);
        if (!e.is_prompt_line()) return;
        WithBits button_only(pws->G_3control, GC3_LBX_ONLY);
        prompt(PF_CURRENT | PF_VALUE | PF_MAKE_CURRENT, pws->G_prompt);
    }

    // Beside the amount, over its comma or one digit: the hand shook. What is typed is no part of an amount then.
    bool only_shook() const
    {
        const Selection s = selection_of(pws);
        const int length = e.length();
        return !s ||
               (s.first_line == s.last_line && value_column(e, s.to, length) - value_column(e, s.from, length) <= 1);
    }

    // A click selects an amount or code as a whole; once it is being corrected, a click places the caret in it.
    void release_in_amount()
    {
        const bool dragged = pws->G_drag_x1 && pws->G_drag_prompt == pws->G_prompt;
        if (dragged && !corrects && only_shook() && !(pws->G_control & GC_CHANGED)) {
            f->state &= u16(~ED_TOUCHED);
            pws->G_drag_x2 = pws->G_drag_x1;
            put_cursor(e, 1);
        }
        if (!(f->state & ED_TOUCHED) && !selection_of(pws))
            pws->G_control &= ~GC_KEEP_COLUMN;
        else if ((f->state & ED_TOUCHED) && is_on_line())
            pws->G_control |= GC_KEEP_COLUMN;
    }

    static u16 exit_of_event(u16 event, u16 other)
    {
        constexpr struct {
            u16 event, exit;
        } exits[] = {{MOUSE_PRESS, EXIT_PRESS},
                     {MOUSE_RIGHT, EXIT_RIGHT},
                     {MOUSE_RELEASE, EXIT_RELEASE},
                     {MOUSE_RIGHT_UP, EXIT_RIGHT_UP},
                     {MOUSE_DOUBLE, EXIT_SEARCH},
                     {MOUSE_RIGHT_DOUBLE, EXIT_RIGHT_DOUBLE},
                     {MOUSE_MOVE, EXIT_MOVED},
                     {MOUSE_HOT_LEFT, EXIT_HOT_LEFT},
                     {524, EXIT_524},
                     {MOUSE_DRAG, EXIT_DRAG},
                     {526, EXIT_RIGHT_DRAG},
                     {527, EXIT_527},
                     {528, EXIT_528},
                     {MOUSE_WHEEL_UP, EXIT_WHEEL_UP},
                     {MOUSE_WHEEL_DOWN, EXIT_WHEEL_DOWN}};
        for (const auto& e : exits)
            if (e.event == event) return e.exit;
        return other;
    }

    // Every mouse event ends the input, and the screen decides what it means.
    void end_by_mouse()
    {
        if (key == MOUSE_DOUBLE && pws->G_mouse_menu) pws->l_keyhit = i16(key = MOUSE_RELEASE);
        if (key == MOUSE_RIGHT_DOUBLE && pws->G_mouse_menu) pws->l_keyhit = i16(key = MOUSE_RIGHT_UP);
        f->exit_code = exit_of_event(key, f->exit_code);  // the key wait knows what others mean
        if (key == MOUSE_PRESS) press();
        if (key == MOUSE_DOUBLE) next_selection_mode();
        if (key == MOUSE_DRAG && (pws->G_8control & GC8_SECOND_MOVES)) f->exit_code = EXIT_MOVED;
        if (key != MOUSE_RELEASE) return;
        pws->G_8control &= ~GC8_SECOND_MOVES;
        e.own->clicked_prompt = is_on_line() ? pws->G_prompt : u16(0);
        e.own->clicked_line = pws->G_fldlin;
        if (e.at_right() || is_taken_whole(e)) release_in_amount();
    }

    // ---- keys

    // Carries out one key; false = the input has ended.
    bool act()
    {
        if (e.own->pending_char) {
            insert_character(e, uchar(key));
            insert_character(e, uchar(std::exchange(e.own->pending_char, 0)));
            return after_change(CHANGED);
        }
        if (!f->cursor || f->cursor == 0xFFFF) {
            if (e.at_right())
                cursor_to_end(e);
            else
                put_cursor(e, f->cursor);
        }
        const Action action = dispatch_key(e);
        switch (action) {
            case REFUSED:
                beep(e);
                return !e.is(PA_READ_ONLY) || run_functions();
            case CHANGED:
            case MOVED:
                return after_change(action);
            case TYPED:
                return after_typing(pws->l_chr);
            case NOTHING_MORE:
                return true;
            case EXIT_NEXT:
                if (!e.is(PA_TAB_INSERTS) || !e.is_free_text() || e.is(PA_READ_ONLY)) break;
                return after_typing(KEY_TAB);
            case EXIT_HELP:
                return help_key();
            case EXIT_NOTHING:
            case EXIT_LEAVE_PENDING:
                f->exit_code = pws->aux_inp.exit_code = action;
                return false;
            case EXIT_DELETE_LINE:
            case EXIT_SPLIT_LINE:
            case EXIT_JOIN_LINE:
            case EXIT_COPY_ROW:
            case EXIT_COPY_LINE:
                pws->G_control |= GC_CHANGED;
                unhelp();
                break;
            case EXIT_NEXT_PAGE:
            case EXIT_PREV_PAGE:
            case EXIT_LISTBOX:
                unhelp();
                break;
            case EXIT_CHAR:
                exit_by_character();
                break;
            case EXIT_KEY:
            case EXIT_FIND:
                f->exit_detail = i16(key);
                break;
            default:
                break;
        }
        end(action);
        return false;
    }

    // "*" asks for a list of what was typed in front of it; alone, of everything.
    void exit_by_character()
    {
        f->exit_detail = i16(key);
        if (key == KEY_STAR) {
            const Selection s = selection_of(pws);
            const int length = e.length();
            const bool all_selected = s && s.first_line == s.last_line && value_column(e, s.from, length) == 1 &&
                                      value_column(e, s.to, length) > length;
            pws->G_control |= GC_CHANGED;
            if (all_selected) f->state &= u16(~ED_TOUCHED);  // none of it stands in front of the "*"
            if (!(f->state & ED_TOUCHED)) *f->value = 0;
        }
        drop_selection(pws);
    }

    bool help_key()
    {
        if (pws->G_1control & GC1_F1_IS_KEY) {
            f->exit_detail = KEY_F1;
            end(EXIT_KEY);
            return false;
        }
        if (++e.own->help_state < 2 && e.own->help_prompt != i16(pws->G_prompt)) {
            ShowCaretKeyentry(0);
            {
                WithBits fonts(pws->G_3control, GC3_REBUILD_FONTS);
                help();
            }
            prepare_field(f, pws);
            settle(e);
        }
        if (e.own->help_state < 2) return true;
        f->exit_detail = KEY_F1;
        end(EXIT_SEARCH);
        return false;
    }

    bool after_typing(uchar c)
    {
        if (!insert_character(e, c)) {
            note_lacking_room(e);
            beep(e);
            return true;
        }
        const bool full = e.is(PA_FULL_ENDS) && e.length() >= f->max_chars;
        if (!after_change(TYPED)) return false;
        if (!full) return true;
        pws->aux_inp.exit_code = EXIT_ENTER;
        end(EXIT_ENTER);
        return false;
    }

    bool after_change(Action action)
    {
        if (action != MOVED) pws->G_control |= GC_CHANGED;
        repaint(e);
        if ((pws->G_2control & GC2_REPORT_VIEW) && f->first_shown > 1) {  // a report's line never scrolls by itself
            const u16 scrolled = u16(f->first_shown - 1);
            f->first_shown = 1;
            put_cursor(e, f->cursor - scrolled);
            if (scrolled == 1) {
                end(EXIT_NEXT);
                return false;
            }
        }
        enlarge();
        return run_functions();
    }

    // The screen may follow every key, as a search does while a name is typed.
    bool run_functions()
    {
        if (!runs_functions || (pws->G_1control & GC1_NO_KEY_FUNCS) || (gbl->G_control & GBL_NO_KEY_FUNCS)) return true;
        if (!keypress_when()) {
            runs_functions = false;
            return true;
        }
        prepare_field(f, pws);
        settle(e);
        if ((pws->G_2control & GC2_STOP) || (pws->G_control & GC_LEAVE)) return false;
        return true;
    }

    // A text that no longer fits gets the prompt's larger box.
    void enlarge()
    {
        if (!pws->G_is_big_pmt || pws->G_big_pmtno != pws->G_prompt || (pws->G_5control & GC5_NO_ENLARGE)) return;
        if (measure_text_xyz(0, f->value, f->xyz) <= pws->G_is_big_pmt) return;
        const u16 cursor = f->cursor, pmt = pws->G_prompt;
        fdputf(nullptr, pmt, pws->G_fldlin, f->value);
        display_prompt(CF_LABEL | CF_VALUE | CF_CURRENT | CF_ENLARGE);
        cpn(fdget(nullptr, pmt, pws->G_fldlin), f->value, KEYENTRY_TEXT);
        const uchar* picture = fdget(pws->screenMMD, rec::screen::big_picture, pmt);
        if (*picture && *picture != 255) cpn(picture, f->picture, 599);
        const i32 across = pws->x_adj ? pws->x_adj.load() : 100;
        f->free_length = u16(sbtol(fdget(pws->screenMMD, rec::screen::big_length, pmt)) * across / 100);
        if (prompt_c* p = pws->pmtrec[pmt]) f->xyz = &p->value_box;
        f->cursor = cursor;
        repaint(e);
    }

    // ---- the end of the input

    void end(u16 exit)
    {
        f->state &= u16(~ED_BOX_CLOSED);
        const bool esc = exit == EXIT_ESC;
        if (pws->G_hlppmt && pws->G_hlpmsgMMD && key != MOUSE_MOVE && (esc || pws->G_prompt != pws->G_hlppmt)) {
            pws->aux_inp.exit_code = EXIT_ESC;
            unhelp();
            if (esc && !take(pws->G_1control, GC1_ESC_LEAVES)) {  // this Esc was for the box
                pws->G_control |= GC_STAY;
                if (!found_untouched) pws->G_control |= GC_KEEP_COLUMN;  // typing goes on where it was
                pws->aux_inp.exit_code = exit = EXIT_NONE;
                f->state |= ED_BOX_CLOSED;
            }
        } else if (e.own->help_prompt && exit >= EXIT_ENTER && exit <= EXIT_LAST) {
            unhelp();  // what the prompt asks for is answered
        }
        f->exit_code = exit;
    }
};

void edit_field(Edit& e)
{
    InUse alive(e.pws);
    Input(e).run();
}
