// One mouse event becomes screen behaviour: buttons go down and up, bars and lists move, texts are selected,
// links open, and the caller learns which prompt was chosen.
#include "painting/painting.h"
#include "rec/screen.h"

namespace
{
// One event is sorted by the code in pws->l_keyhit, and a hit test turns the pointer into a
// prompt, a button or a place in the message box. Presses, drags and moves run through one common
// path that deals with open lists, scroll bars, pictures, links and lights in that order, while
// releases settle what was chosen. The object lives for a single event; what must last until the
// next one is kept in PWS, apart from the flag for a list shown by a press. Several steps rewrite
// l_keyhit, so later steps and the caller see the changed event.
enum result : u16 { NOTHING = 0, CHOSEN = 1, WORKED = 2, WHEEL = 3 };

// A press on a field's arrow has shown its list: when the button comes up, what was chosen there has led on already.
thread_local bool lists_by_press;

// Holds the hit-test result of the current event. The helpers change spot and line as they go, so
// the order of calls decides what handle reports in the end.
class MouseEvent
{
public:
    explicit MouseEvent(PWS* pws) : pws(pws) {}

    u16 handle(u16* pmtno, u16* lineno)
    {
        // The area of button_rect is cut out of the clipping region while the event paints, so
        // that nothing drawn here covers it. A zero in its third value means there is no such
        // area.
        if (pws->button_rect[2])
            ExcludeClipRect(pws->hDC, pws->button_rect[0], pws->button_rect[1], pws->button_rect[2],
                            pws->button_rect[3]);
        const u16 answer = by_event();
        // This must follow by_event: the lights are worked out by comparing the new spot with the
        // one remembered from the last event. Done earlier, the two would be equal and the old
        // light would stay on.
        remember();
        if (pmtno) *pmtno = u16(spot);
        // A line may still be negative here, and it goes out as its 16-bit pattern: -2 arrives as
        // 65534.
        if (lineno) *lineno = u16(i16(line));
        if (pws->button_rect[2]) SelectClipRgn(pws->hDC, 0);
        return answer;
    }

private:
    PWS* pws;
    u32 spot = 0;  // prompt, button or place in the message box
    i32 line = 0;
    // The part of the prompt that was hit, as is_hot_spot reports it. Text selection demands 4,
    // the list-box button 2, and a picture in a list row under an open menu 3.
    u16 where = 0;
    // scrolled turns the answer into WORKED, so that moving a bar is not taken for choosing a
    // prompt. second marks a MOUSE_DRAG event.
    bool scrolled = false, second = false, second_moved = false;

    prompt_c* at(u32 prompt) const { return record_of(pws, prompt); }
    bool listed(u32 prompt) const
    {
        const prompt_c* p = at(prompt);
        return p && (p->action & PA_LIST_ROW);
    }
    bool bar(u32 prompt) const
    {
        const prompt_c* p = at(prompt);
        return p && is_bar(p->action);
    }
    // Handles 1000 to 1039 stand for places 0 to 39 in pws->buttons, so 1003 is buttons[3]. Other
    // numbers give null, which lets callers ask about a spot of any kind.
    button_c* button_at(u32 handle) const
    {
        return handle >= 1000 && handle < 1040 ? pws->buttons[handle - 1000] : nullptr;
    }
    bool hot_button(u32 handle) const
    {
        const button_c* b = button_at(handle);
        return b && (b->btn_flags & BTN_HOT_SPOT);
    }
    // A prompt is ruled out when it has all the bits of no_text together; one with just some of
    // them still counts as text.
    bool is_text(const prompt_c& p) const
    {
        constexpr u64 no_text = u64(PA_CONTROL) | PA_FULL_ENDS;
        return !(p.action & PA_LIST_ROW) && (p.action & no_text) != no_text;
    }
    bool press() const { return pws->l_keyhit == MOUSE_PRESS; }
    bool press_or_double() const { return press() || pws->l_keyhit == MOUSE_DOUBLE; }
    // This is the program's own flag and not the state of the physical button. Several steps clear
    // it to end a press early.
    bool held() const { return pws->G_lbuttondown; }

    // The hit test packs two numbers in one: the low half is the spot, the high half a signed
    // line. 0xFFFE0003 gives spot 3 and line -2; moved() takes a negative line as a button row.
    void look()
    {
        const u32 found = is_hot_spot(&where);
        spot = found & 0xffff;
        line = i16(found >> 16);
    }

    u16 by_event()
    {
        switch (pws->l_keyhit) {
            case MOUSE_PRESS:
                pws->drag_prompt = 0;
                pws->G_3control &= ~GC3_DRAGGING;
                pws->mouse_x = 0;
                pws->mouse_drag_x = pws->G_mouse_x;
                pws->mouse_drag_y = pws->G_mouse_y;
                // A new press forgets an earlier list, so its own release is not swallowed if the
                // earlier one did not arrive.
                lists_by_press = false;
                return press_begins();
            case MOUSE_RIGHT:
                look();
                pws->rmouse_prompt = u16(spot);
                pws->rmouse_line = u16(std::abs(line));
                // The right button's place is handed over in rmouse_prompt and rmouse_line. With
                // spot at 0, pmtno reports no prompt although the answer is CHOSEN.
                spot = 0;
                return CHOSEN;
            case MOUSE_RELEASE:
                // The flag is read and cleared in one step, so it swallows a single release. That
                // release is passed on as a move without an exit code.
                if (std::exchange(lists_by_press, false)) {
                    pws->l_keyhit = MOUSE_MOVE;
                    pws->aux_inp.exit_code = 0;
                    return NOTHING;
                }
                return released();
            case MOUSE_DOUBLE:
                look();
                // A double click with a negative line is finished at once as if the button had
                // come up; elsewhere it counts as a new press with the button held.
                if (line < 0) {
                    pws->G_lbuttondown = 0;
                    return release_on();
                }
                pws->G_lbuttondown = 1;
                return press_begins();
            case MOUSE_DRAG:
                second = true;
                if (pws->G_8control & GC8_SECOND_MOVES) pws->l_keyhit = MOUSE_MOVE;
                return moved();
            case MOUSE_MOVE:
            case 526:
            // 529 shares the way of a move but is held back inside it: it works no bar, follows no
            // link and leaves the field lock alone.
            case 529:
                return moved();
            case MOUSE_WHEEL_UP:
            case MOUSE_WHEEL_DOWN:
                look();
                return WHEEL;
            default:
                look();
                update_lights();
                return NOTHING;
        }
    }

    // A notice that would go by itself gives way to what is pressed under it.
    void uncover()
    {
        // The look comes before the test because spot must be fresh. After unhelp the place is
        // stale, and moved() looks again to find what lay under the notice.
        look();
        const MMD* const box = pws->G_hlpmsgMMD;
        if (spot >= 10000 && box && box->MMD_age && !pws->G_help_hotdata) unhelp();
    }

    u16 press_begins()
    {
        uncover();
        pws->press_line = pws->G_mouse_touching = 0;
        pws->G_mouse_pressing = pws->G_prompt;
        // A new press drops the selection left from an earlier drag, so that select_text can set a
        // new starting point.
        if (pws->G_drag_prompt) pws->G_still_lit = pws->G_drag_prompt = 0, pws->G_drag_x1 = 0;
        return moved();
    }

    // ---- release

    u16 released()
    {
        look();
        // A selection belongs to the field it began in, so the release is counted there even if
        // the pointer is over another prompt or over nothing.
        if (pws->drag_prompt && pws->G_drag_x1 && pws->G_drag_prompt == pws->G_prompt)  // wherever it was let go
            spot = pws->G_prompt, line = pws->G_fldlin;
        const u32 dragged = pws->dragging_thumb;
        if (dragged) {
            const prompt_c* p = at(dragged);
            if (!line && p && is_coupled(p->action)) line = pws->scroll_position + 1;
            pws->repaint_scrollbar = 1;
            pws->G_lbuttondown = 0;
            set_thumb_position(u16(dragged), -1, -1);
            pws->dragging_thumb = 0;
            // The bar is reported as the spot even when the pointer has strayed from it during the
            // drag.
            spot = dragged;
            scrolled = true;
        } else if (const u32 on = bar(spot) ? spot : bar(pws->G_mouse_prompt) ? pws->G_mouse_prompt : 0; on) {
            // Here no thumb was dragged, but the button came up on a bar, or on something else
            // while G_mouse_prompt is still a bar. That bar is painted again and the answer
            // becomes WORKED.
            pws->repaint_scrollbar = 1;
            prompt(PF_LABEL, u16(on));
            set_thumb_position(u16(on), -1, -1);
            scrolled = true;
        } else if ((pws->G_2control & GC2_YESNO_SHOWN) && (!spot || spot > 9999)) {
            // While the yes/no question is shown, a release on nothing or on the message box takes
            // the answer held in G_yesno: button 1000 with 'Y' or 1001 with 'N', provided that
            // button exists.
            const bool yes = pws->G_yesno;
            if (button_at(yes ? 1000 : 1001)) {
                spot = yes ? 1000 : 1001;
                line = yes ? 'Y' : 'N';
            }
        }
        return release_on();
    }

    u16 release_on()
    {
        if (const button_c* b = button_at(spot)) {
            if (!(b->btn_flags & BTN_LIST)) {
                display_button(u16(spot), 2);
                pws->G_mouse_touching = 0;
            }
            return scrolled ? WORKED : CHOSEN;
        }
        const prompt_c* p = at(spot);
        if (!p) return moved();
        if (is_push_button(p)) paint_caption(u16(spot), 1);
        // Coming up where the cursor already stands chooses nothing new. This is the usual end of
        // a click, since result() has moved the cursor on the press.
        if (spot == pws->G_prompt && line == pws->G_fldlin && !pws->G_mouse_menu) return scrolled ? WORKED : NOTHING;
        // This must come before G_prompt is changed, because leave_current reads it as the prompt
        // being left.
        leave_current(*p);
        if (!scrolled) pws->G_prompt = u16(spot);
        pws->G_fldlin = u16(line);
        // After a drag the cursor goes back to the prompt and line where the selection began, not
        // to where the button came up.
        if (pws->G_drag_prompt && pws->G_drag_x1) {
            pws->G_prompt = pws->G_drag_prompt;
            pws->G_fldlin = pws->G_drag_line;
        }
        pws->G_mouse_touching = 0;
        return scrolled ? WORKED : CHOSEN;
    }

    // The prompts that the pointer comes from are shown as left.
    void leave_current(const prompt_c& to)
    {
        const prompt_c* current = at(pws->G_prompt);
        // Two prompts with group 0 are not one group, hence the test for a group at all. Within
        // one group the prompt being left is not painted again.
        const bool one_group = current && current->group && current->group == to.group;
        const bool report = current && (current->action & PAH_REPORT_VIEW);
        if (current && !(to.action & PA_LIST_ROW) && !report && !one_group && !scrolled) {
            AtPrompt place(pws, pws->G_prompt, 1);
            display_prompt(CF_LABEL | CF_VALUE);
            pws->G_still_lit = 0;
        }
        u32 pressing = pws->G_mouse_pressing;
        pressing -= pressing >= 10000 ? 10000 : pressing >= 1000 ? 1000 : 0;
        if (at(pressing) && pressing != pws->G_prompt && !bar(pressing) && pressing != spot) {
            AtPrompt place(pws, u16(pressing), 1);
            display_prompt(CF_LABEL | CF_VALUE);
        }
    }

    // ---- moves and presses

    u16 moved()
    {
        look();
        // It comes before everything that uses spot, since it may pull the spot back into the
        // field whose text is being selected.
        stay_in_field();
        if (press()) {
            pws->where_click = where;
            // With the yes/no question open, a press beside its buttons counts as a press on
            // nothing, so the prompts beneath cannot take the cursor.
            if ((pws->G_2control & GC2_YESNO_SHOWN) && !button_at(spot)) spot = 0, line = 0;
        }
        if (line < 0) {
            pws->mouse_button_row = u16(-line);
            line = -line;
        } else if (spot >= 1000 && line > 0) {
            pws->mouse_button_row = 1;
        }
        if (second) {
            second_moved = line != pws->G_drag_line2;
            if (second_moved && spot < 1000 && pws->G_drag_x1) pws->G_drag_line2 = i16(line);
        }
        if (spot >= 10000) {
            // Over the message box the event goes on as a mere move, so the caller does not treat
            // it as a press.
            pws->l_keyhit = MOUSE_MOVE;
            return over_box();
        }
        u16 answer = NOTHING;
        if (list_buttons(answer)) return answer;
        if (!spot && !over_nothing()) return result();
        if (at(spot) || pws->dragging_thumb) {
            // A dragged thumb goes first whatever lies under the pointer; otherwise the bar would
            // lose the drag as soon as the pointer crossed a field.
            if (bar(spot) || pws->dragging_thumb) return work_bar();
            touch_picture();
            if (pws->l_keyhit != 529 && follow_links(pws, u16(spot), u16(line))) return NOTHING;
        }
        if (pws->l_keyhit == 529 && spot == pws->G_mouse_touching) return result();
        update_lights();
        return result();
    }

    // What a full list's box has left below its last line looks like the next one, and is meant so: the last had been
    // typed over.
    bool is_below_lines(prompt_c& p) const
    {
        if (!p.group || !(p.action & PA_BY_LINE)) return false;
        pcoord last;
        get_display_xywd(0, &p.value_box, p.lines, p.lines, &last);
        // The cursor standing on this line is enough; failing that, one column of the group whose
        // fdlin reaches the line will do.
        bool is_full = pws->G_fldlin == line;
        each_column(pws, p.group, [&](u16 i, const prompt_c&) { is_full |= fdlin(nullptr, i) >= line; });
        return is_full && pws->G_mouse_y > last.y + last.d;
    }

    // A press moves the cursor to the prompt at once and answers CHOSEN, but a press on a bar
    // leaves the cursor alone. A double click answers CHOSEN without moving it here.
    u16 result()
    {
        if (press() && at(spot)) {
            if (scrolled) return WORKED;
            if (bar(spot)) return NOTHING;
            if (is_below_lines(*at(spot))) ++line;
            pws->G_prompt = u16(spot);
            pws->G_fldlin = u16(line);
            return CHOSEN;
        }
        if (scrolled) return WORKED;
        return pws->l_keyhit == MOUSE_DOUBLE ? CHOSEN : NOTHING;
    }

    // List-box buttons, and the click that closes an open list. True = the event ends here.
    bool list_buttons(u16& answer)
    {
        // The arrow of the current field queues a key instead of choosing the prompt again. The
        // press is then turned into a move, and lists_by_press makes by_event swallow its release.
        if (press_or_double() && spot == pws->G_prompt && line == pws->G_fldlin && is_on_list_arrow(pws)) {
            put_auto_spec_key(pws, KEY_STAR);
            lists_by_press = true;
            pws->G_lbuttondown = pws->aux_inp.exit_code = 0;
            pws->l_keyhit = MOUSE_MOVE;  // the caret stays where it is
            return true;
        }
        const prompt_c* p = at(spot);
        const bool status = (pws->G_3control & GC3_STATUS_BUTTON) && spot == pws->maxprompt;
        if (press_or_double() && !pws->G_listbox_prompt) {
            const i32 row = line - top_line_of(pws, u16(spot)) + 1;
            if (!p || !(p->action & PA_LISTBOX) || where != 2 || !touching_lbx_button(u16(spot), u16(row)))
                return false;
            // On a field without the cursor, the press still has to choose the prompt first, so
            // the event goes on and the queued key does the rest afterwards.
            if (spot != pws->G_prompt || line != pws->G_fldlin) {
                put_auto_spec_key(pws, KEY_CTRL_LEFT + 3);  // Ctrl+Down, when the cursor has come here
                return false;
            }
            pws->G_listbox_prompt = u16(spot);
            pws->G_listbox_multiline = u16(line);
            pws->aux_inp.exit_code = EXIT_LISTBOX;
            paint_lbx_button(1, u16(spot), u16(row));
            return false;
        }
        if (!pws->G_listbox_prompt) return false;
        // With a list open, a press off the buttons closes it: a double click leaves with
        // EXIT_SEARCH, a single press with EXIT_ESC. The status button is exempt.
        if (press_or_double() && !button_at(spot) && !status) {
            pws->aux_inp.exit_code = pws->l_keyhit == MOUSE_DOUBLE ? EXIT_SEARCH : EXIT_ESC;
            pws->G_lbuttondown = 0;
            put_auto_spec_key(pws, MOUSE_PRESS);  // the click works again where the list was
            // The owner is copied before the fields are cleared below, so that it can still be
            // found once the list is gone.
            pws->G_listbox_lastprompt = pws->G_listbox_prompt;
            pws->G_listbox_lastline = pws->G_listbox_multiline;
            if (!(pws->G_3control & GC3_STATUS_BUTTON)) pws->G_listbox_prompt = pws->G_listbox_multiline = 0;
            answer = WORKED;
            return true;
        }
        const u16 owner = pws->G_listbox_prompt;
        const u16 row = u16(pws->G_listbox_multiline - top_line_of(pws, owner) + 1);
        // The physical button is asked here, since G_lbuttondown may have been cleared by the
        // program. A result of 0 or more means the button is up, and the list button is then
        // painted as released.
        if ((pws->G_3control & GC3_LBX_PRESSED) &&
            (GetAsyncKeyState(VK_LBUTTON) >= 0 || !touching_lbx_button(owner, row)))
            paint_lbx_button(0, owner, row);
        return false;
    }

    // A line of the field as near to the pointer as there is one; beyond its edge the next one, so that it scrolls.
    i32 nearest_line(prompt_c& field) const
    {
        pcoord row;
        get_display_xywd(0, &field.value_box, field.lines, 1, &row);
        // The depth is at least 1, so the division below cannot fail on an empty row box.
        const i32 depth = std::max(row.d + row.top_margin, 1), from_top = pws->G_mouse_y - row.y;
        const i32 on = std::clamp<i32>(from_top < 0 ? -1 : from_top / depth, -1, field.lines);
        const i32 last = field.lines > 1 ? std::max<i32>(fdlin(nullptr, pws->G_prompt), 1) : 1;
        return std::clamp(top_line_of(pws, pws->G_prompt) + on, 1, last);
    }

    // A text was pressed and the button is still down: what is dragged over belongs to its selection.
    bool selects_text() const
    {
        const prompt_c* field = at(pws->G_prompt);
        // Once a selection exists it must belong to the current prompt; before that, a remembered
        // press line is enough.
        const bool begun = pws->G_drag_prompt ? pws->G_drag_prompt == pws->G_prompt : pws->press_line != 0;
        return held() && !press_or_double() && begun && pws->where_click == 4 && field && is_text(*field) &&
               !pws->G_mouse_menu && !pws->dragging_thumb && !pws->G_listbox_prompt;
    }

    // A selection that is dragged out of its field stays in it; the caller hears where it left, as from an arrow key.
    void stay_in_field()
    {
        const bool only_looks = pws->l_keyhit == 529;
        // The lock holds for one event and is set again below if the pointer is still outside; a
        // press or a 529 leaves it as it was.
        if (!only_looks && !press()) pws->G_locked_in_field = 0;
        if (spot == pws->G_prompt || !selects_text()) return;
        prompt_c& field = *at(pws->G_prompt);
        spot = pws->G_prompt;
        line = nearest_line(field);
        where = 4;
        if (only_looks) return;
        pws->G_locked_in_field = 1;
        pws->G_mouse_to_keyentry = 0;
        const pcoord& v = field.value_box;
        const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
        // The vertical test runs second and overwrites the horizontal one, so a pointer beyond a
        // corner reports up or down.
        if (x < v.x + v.left_margin)
            pws->l_keyhit = KEY_LEFT;
        else if (x > v.x + v.w - v.right_margin)
            pws->l_keyhit = KEY_RIGHT;
        if (y < v.y + v.top_margin)
            pws->l_keyhit = KEY_UP;
        else if (y > v.y + v.d - v.bottom_margin)
            pws->l_keyhit = KEY_DOWN;
    }

    // False = nothing more to do.
    bool over_nothing()
    {
        if (press_or_double() && !pws->dragging_thumb) {
            pws->G_pop_submenu = !pws->nip_prompt && pws->G_mouse_menu && pws->G_submenu_level;
            return false;
        }
        if (!pws->dragging_thumb) {
            touch_picture();
            follow_links(pws, 0, 0);
            if (bar(pws->G_mouse_pressing)) {
                prompt(PF_VALUE | PF_LABEL, pws->G_mouse_pressing);
                return false;
            }
            return true;
        }
        // While the thumb is held, empty ground counts as the bar itself, which sends moved() on
        // to work_bar.
        if (held()) spot = pws->dragging_thumb;
        return spot;
    }

    // Names the part of the bar for do_scrollbar: 1 to 4 on a horizontal bar, 5 to 8 on a vertical
    // one, 0 for no part, and 9 while a dragged thumb has strayed more than 30 beside the bar.
    u16 bar_part(const prompt_c& p) const
    {
        const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
        const pcoord &whole = p.label_box, &thumb = p.value_box;
        if (pws->dragging_thumb) {
            constexpr i32 stray = 30;  // beside the bar; beyond its ends the thumb waits there
            const bool near_by = is_horizontal(p.action) ? y >= whole.y - stray && y <= whole.y + whole.d + stray
                                                         : x >= whole.x - stray && x <= whole.x + whole.w + stray;
            return near_by ? 0 : 9;
        }
        if (!where || where == 2 || where == 4) return 0;
        if (is_horizontal(p.action))
            return x <= whole.x + whole.left_margin              ? 3
                   : x >= whole.x + whole.w - whole.right_margin ? 4
                   : x >= thumb.x                                ? 2
                                                                 : 1;
        // The ends are tested before the thumb. With a bar at y 100, 200 deep, margins of 16 and
        // the thumb at 150: y 110 gives 7, y 290 gives 8, y 200 gives 6 and y 130 gives 5.
        return y <= whole.y + whole.top_margin                ? 7
               : y >= whole.y + whole.d - whole.bottom_margin ? 8
               : y >= thumb.y                                 ? 6
                                                              : 5;
    }

    u16 work_bar()
    {
        if (pws->l_keyhit == 529 || !held()) return result();
        const u16 which = pws->dragging_thumb ? pws->dragging_thumb : u16(spot);
        const prompt_c* p = at(which);
        if (!p) return result();
        spot = which;
        // The thumb's place and the repeat flag are read before do_scrollbar runs, because the
        // tests after it need the state from before.
        const i32 before = get_thumb_position(which);
        const bool repeating = pws->G_scroll_repeat;
        do_scrollbar(which, bar_part(*p));
        if (is_coupled(p->action)) line = pws->scroll_position + 1;
        // From here on both ways out answer WORKED, even for a press; they differ in whether the
        // bar is painted again.
        scrolled = true;
        const u16 exit = pws->aux_inp.exit_code;
        if (pws->scroll_stop || (exit == EXIT_THUMB && before == get_thumb_position(which))) return result();
        if (exit >= EXIT_BAR_UP && exit <= EXIT_BAR_RIGHT && !repeating) prompt(PF_VALUE | PF_LABEL, which);
        return WORKED;
    }

    // ---- pictures that change under the pointer

    void end_touch()
    {
        // The touched state is cleared before anything is painted, so the drawing below no longer
        // finds a touched picture.
        const u16 touched = std::exchange(pws->G_touch_bitmap, 0);
        if (MMD* saved = std::exchange(pws->touch_bitmapMMD, nullptr); saved && (saved->MMD_flag & MMDF_DRAWING))
            pshpop(13, saved, 0, 0, 0, 0);
        const prompt_c* p = at(touched);
        if (p) display_bitmap(touched, touched == pws->G_prompt && p->pmt_bitmap[2] ? 3 : 1);
    }

    // Gives the rectangle in which a picture reacts to the pointer. On false, r has not been set.
    bool picture_place(const prompt_c& p, RECT& r) const
    {
        const bitmap_c* b = p.pmt_bitmap[0];
        const pcoord& box = p.label_box;
        if (!b) {
            if (!(high(box.attr) & high(BOXH_TOOLBAR))) return false;
            r = {p.value_box.x, p.value_box.y, p.value_box.x + p.value_box.w, p.value_box.y + p.value_box.d};
            return true;
        }
        const bool list = p.action & PA_LIST_ROW;
        const i32 x = list ? box.x : box.x + box.left_margin + p.bitmap_words[0] + b->x_offset;
        const i32 y = list ? box.y : box.y + box.top_margin + p.bitmap_words[1] + b->y_offset;
        r = {x, y, x + b->show_width, y + b->show_depth};
        // In a list the whole row reacts: a picture of 16 by 16 in a row box of 200 by 20 gives
        // 200 by 20.
        if (list) {
            r.right = std::max<i32>(r.right, box.x + box.w);
            r.bottom = std::max<i32>(r.bottom, box.y + box.d);
        }
        return true;
    }

    void touch_picture()
    {
        const u32 on = pws->G_listbox_prompt && pws->nip_prompt ? pws->nip_prompt : spot;
        const prompt_c* p = at(on);
        RECT r{};
        const i32 x = pws->G_mouse_x, y = pws->G_mouse_y;
        // The order of the tests matters: picture_place fills r, and the pointer is compared with
        // r after that.
        const bool wanted = p && (on == pws->G_prompt || (p->action & PA_LIST_ROW)) && !held() && !pws->G_rbuttondown &&
                            !(pws->G_mouse_menu && !(where == 3 && (p->action & PA_LIST_ROW))) &&
                            picture_place(*p, r) && x >= r.left && x < r.right && y >= r.top && y < r.bottom;
        if (wanted && on == pws->G_touch_bitmap) return;
        // The old picture is put back before the new background is saved; where the two overlap,
        // the saved piece would otherwise contain the touched look.
        if (pws->G_touch_bitmap) end_touch();
        if (!wanted) return;
        pws->touch_bitmapMMD = pshpop(0, nullptr, r.top, r.left, r.right - r.left, r.bottom - r.top);
        WithBits touched(pws->G_4control, GC4_TOUCHED);
        WithBits in_prompt(pws->G_3control, GC3_IN_PROMPT);
        WithBits quiet(pws->G_2control, GC2_PAINT_OFF);
        prompt(PF_CURRENT | PF_LABEL, u16(on));
        pws->G_touch_bitmap = u16(on);
    }

    // ---- message box

    u16 over_box()
    {
        const bool plain_move = !(pws->G_5control & GC5_NO_MOUSE_HELP) && !held();
        for (u16 turn = 0; turn < 10; ++turn) {
            const bool asked = pws->G_6control & GC6_HOT_TEXT;
            // Without GC6_HOT_TEXT, help is built just on the first turn, for a plain move with
            // hot data waiting. A held button or GC5_NO_MOUSE_HELP prevents that.
            if (!asked && (turn || !plain_move || !pws->G_help_hotdata)) break;
            WithBits by_mouse(pws->G_4control, GC4_MOUSE_HELP);
            fremod(std::exchange(pws->G_help_hotdata, nullptr));
            WithBits in_place(pws->G_1control, GC1_BOX_IN_PLACE);
            pws->G_6control &= ~GC6_HOT_TEXT;
            help();
            if (spot >= 10000) break;
        }
        return NOTHING;
    }

    // ---- what is lit and what is pressed

    void unlight(u32 old)
    {
        const prompt_c *p = at(old), *current = at(pws->G_prompt), *coupled = at(u32(std::abs(pws->bar_coupled)));
        const bool one_group = p && current && p->group && p->group == current->group;
        const u16 flags = u16((p && p->lines > 1 ? 0x2000 : 0) | (old == pws->G_prompt || one_group ? 0x8 : 0));
        // Within the cursor's own group just the box is switched back. If the coupled bar runs
        // through this group, its line is marked again afterwards, since the first call has
        // painted over it.
        if (one_group) {
            pcoord box = p->value_box;
            hot_spot_onoff(flags, &box, &pws->G_mskd, u16(old), 0, 0);
            if (coupled && p->group == std::abs(pws->bar_coupled) && pws->bar_line)
                hot_spot_onoff(0x48, &box, &pws->G_mskp, u16(old), u16(pws->bar_line - top_line_of(pws, u16(old)) + 1),
                               0);
        } else {
            if (p && (high(p->label_box.attr) & high(BOXH_TOOLBAR))) prompt(PF_LABEL, u16(old));
            Keep<u16> first_line(pws->G_fldlin, 1);
            prompt_mouse_turnon(flags, u16(old));
        }
        pws->G_mouse_touching = 0;
        if (is_push_button(p)) paint_caption(u16(old), 1);  // it may have been pressed
    }

    void paint_caption(u16 prompt, u16 flag)
    {
        AtPrompt place(pws, prompt, 1);
        display_prompt(flag);
    }

    // A picture of choices is stepped through by clicks instead of being typed over.
    bool cycle_value(const prompt_c& p)
    {
        if (!press_or_double() || !(spot == pws->G_prompt || (p.action & PA_LIST_ROW)) ||
            !(p.action & (PA_YES_NO | PA_UPPER)) || (p.action & PA_READ_ONLY))
            return false;
        const uchar* picture = fdget(pws->screenMMD, rec::screen::picture, u16(spot));
        // Stepping suits a picture of a single place: '@', or '*' with no words after it.
        const bool one_place = *picture == '@' || (*picture == '*' && !has_words(picture + 1));
        uchar allowed[80];
        cpn(fdget(pws->screenMMD, rec::screen::allowed, u16(spot)), allowed, 79);
        if (!one_place || !*allowed) return false;
        const uchar value = *fdget(nullptr, u16(spot), u16(line));
        const int known = value ? srhc(allowed, value) : 0;
        // known is used as a place counted from 1, so next already points behind the present
        // value. With "ABC", 'B' is 2 and leads to 'C'; an unknown or empty value starts at the
        // first.
        const uchar* next = allowed + known;
        const auto upper = [](uchar c) {
            uchar text[2] = {c, 0};
            return *ucl(text);
        };
        // The same letter in the other case is skipped, and digits too for a yes/no prompt: in
        // "YyNn", 'Y' passes over 'y' to 'N'. At the end of the text the choice goes round to the
        // first character.
        while (*next && ((value && upper(*next) == value) || ((p.action & PA_YES_NO) && *next >= '0' && *next <= '9')))
            ++next;
        const uchar chosen[2] = {*next ? *next : *allowed, 0};
        fdput(nullptr, u16(spot), u16(line), chosen);
        pws->G_control |= GC_CHANGED | GC_STAY;
        pws->G_prompt = u16(spot);
        pws->G_fldlin = u16(line);
        loadpmtfuncs(pws->screenMMD);
        if (!(pws->G_3control & GC3_CYCLE_NO_RELOAD)) pws->G_3control |= GC3_VALUE_SET;
        prompt(PF_CURRENT | PF_VALUE, u16(spot));
        return true;
    }

    void select_text(const prompt_c& p)
    {
        const i32 dx = pws->G_mouse_x - pws->mouse_drag_x, dy = pws->G_mouse_y - pws->mouse_drag_y;
        // A shaky click is no selection: the pointer must move 4 pixels in one direction. Once
        // begun, drag_prompt keeps the selection going even if the pointer comes back nearer.
        const bool far = std::abs(dx) >= 4 || std::abs(dy) >= 4;
        if (where != 4 || !is_text(p) || pws->G_mouse_menu || press() || spot != pws->G_prompt ||
            !(far || pws->drag_prompt)) {
            if (press()) pws->drag_prompt = 0;
            return;
        }
        // The starting prompt and line are set once; later moves leave them, and release_on
        // returns the cursor there.
        if (!pws->G_drag_prompt) {
            pws->G_drag_prompt = u16(spot);
            pws->G_drag_line = u16(line);
        }
        pws->drag_prompt = 1;
        pws->G_2control |= GC2_PRESS_SAME;
        const bool in_hand = pws->aux_inp.xyz == &p.value_box;  // not while the Task line or a message lies over it
        if (!pws->G_drag_x1 && in_hand && (pws->G_control & GC_CHANGED))  // places are counted in what is stored
            fdputf(nullptr, pws->G_prompt, pws->G_fldlin, pws->G_kout);
        const u16 flags = second && !(pws->G_8control & GC8_SECOND_MOVES) ? 0xA : 0x4A;
        if (!pws->G_drag_x1 && pws->press_line && pws->press_line != line) {  // it begins where the button went down
            AtPrompt place(pws, u16(spot), pws->press_line);
            display_prompt(flags);
            pws->G_2control |= GC2_PRESS_SAME;
        }
        AtPrompt place(pws, u16(spot), u16(line));
        display_prompt(flags);
    }

    void press_on(const prompt_c& p)
    {
        // press_begins has set this to 0, so the first line pressed stays while the pointer moves
        // on; select_text begins from it.
        if (!pws->press_line) pws->press_line = u16(line);
        if (is_push_button(&p)) {
            pws->G_mouse_touching = pws->G_mouse_pressing = u16(spot);
            return paint_caption(u16(spot), 9);
        }
        if (cycle_value(p)) return;
        pws->G_2control |= spot == pws->G_prompt ? GC2_PRESS_SAME : GC2_PRESS_OTHER;
        select_text(p);
        const bool on_bar = p.group && p.group == std::abs(pws->bar_coupled) && pws->bar_line == line;
        // The coupled bar moves to the pressed line. The old one is taken off while bar_coupled
        // and bar_line still describe it, and the new one is drawn after they have changed.
        if (press() && p.group && !on_bar && !(p.action & PA_NO_BAR)) {
            AtPrompt place(pws, u16(spot), u16(line));
            WithBits cells(pws->G_7control, GC7_BAR_PAINT);
            hi_lo_bar(0, 0);
            pws->bar_coupled = i16(p.group);
            pws->bar_line = u16(line);
            hi_lo_bar(1, 8);
        }
        pws->mouse_x = pws->G_mouse_x;
    }

    // The cursor stays lit while the pointer is elsewhere; a key that was clicked in a report holds none.
    void light_cursor()
    {
        if (pws->G_prompt && !is_push_button(at(pws->G_prompt))) prompt_mouse_turnon(8, pws->G_prompt);
    }

    // Who types has left the pointer somewhere: the field under it is no place that he points to.
    bool only_lies_there() const
    {
        const prompt_c* p = at(spot);
        return pws->l_keyhit == 529 && p && spot != pws->G_prompt && !is_push_button(p) && !pws->G_mouse_menu;
    }

    void update_lights()
    {
        const u32 old = pws->G_mouse_touching, pressing = pws->G_mouse_pressing;
        const button_c* list = button_at(spot);
        // A list button keeps one handle for all its rows, so a change of row has to be noticed
        // separately or the light would stay on the old row.
        const bool row_moved = list && (list->btn_flags & BTN_LIST) && list->btn_row != pws->mouse_button_row;
        if (spot == old && spot == pressing && !held() && !row_moved) return;
        if (old && old != spot && !hot_button(old) && old != pws->G_prompt) unlight(old);
        // The pointer has slid off a button that was pressed, so the button is shown as up again.
        if (pressing != spot && button_at(pressing)) display_button(u16(pressing), 1);
        if (!spot) {
            if (!held() && old) light_cursor();
            return;
        }
        // fetch_and gives the value from before the bit was cleared, so the flag silences a single
        // event. It is consumed only if where is 3.
        if (where == 3 && (pws->G_6control.fetch_and(~GC6_HOT_SILENT) & GC6_HOT_SILENT)) {
            pws->G_mouse_touching = u16(spot);
            return;
        }
        if (spot != old) {
            pws->do_mousetouch_prompt = u16(spot);
            pws->do_mousetouch_line = u16(line);
        }
        if (!held()) {
            if ((spot != old || row_moved) && !hot_button(spot)) {
                if (!only_lies_there()) prompt_mouse_turnon(8, u16(spot));
                if (spot != pws->G_prompt) light_cursor();
            }
        } else if (button_at(spot)) {
            // A held button is painted as pressed when the pointer enters it or on the press
            // itself, not again on every move over it.
            if (spot != pressing || press()) display_button(u16(spot), 3);
        } else if (const prompt_c* p = at(spot)) {
            press_on(*p);
        }
    }

    void remember()
    {
        // Places in the message box are not remembered as touched, so the next prompt under the
        // pointer counts as new and is lit.
        if (spot >= 10000) {
            pws->G_mouse_touching = pws->G_mouse_pressing = pws->do_mousetouch_prompt = pws->do_mousetouch_line = 0;
            return;
        }
        pws->G_mouse_touching = u16(spot);
        pws->G_mouse_pressing = held() ? u16(spot) : u16(0);
    }
};
}  // namespace

// If screen_painted is -1, the answer is 0 and neither pmt nor line is written; a caller must not
// rely on them then.
u16 standard_mouse(u16* pmt, u16* line)
{
    PWS* pws = krt_pws();
    if (pws->screen_painted == -1) return 0;
    return MouseEvent(pws).handle(pmt, line);
}

// A flag other than 0 lights the prompt under the pointer; 0 takes the light away and paints the
// pressed prompt afresh.
void mouse_highlight(u16 flag)
{
    PWS* pws = krt_pws();
    if (flag) {
        // The hit test runs as for a plain move, whatever event is still noted in l_keyhit.
        Keep<i16> event(pws->l_keyhit, MOUSE_MOVE);
        const u16 spot = u16(is_hot_spot(nullptr));
        // Buttons and the message box start at 1000 and are left out, as the call takes a prompt
        // number.
        if (spot && spot < 1000) prompt_mouse_turnon(8, spot);
        return;
    }
    if (pws->G_mouse_touching) prompt_mouse_turnon(0, pws->G_mouse_touching);
    if (pws->G_mouse_pressing) {
        AtPrompt place(pws, pws->G_mouse_pressing, 1);
        display_prompt(CF_LABEL | CF_VALUE);
    }
    // With both forgotten, the next event finds no old light to remove and treats its spot as
    // newly entered.
    pws->G_mouse_touching = pws->G_mouse_pressing = 0;
}
