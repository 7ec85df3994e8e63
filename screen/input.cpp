// A prompt is edited until the user leaves its line. Between two calls of the field editor the mouse is looked
// at: it may place the caret, choose another prompt, work a list or a bar, or run functions and come back.
#include "cycle.h"

struct Cycle::Input {
    enum Next { STAYS, ENDS };

    explicit Input(Cycle& cycle)
        : c(cycle), pws(cycle.pws), aux(cycle.pws->aux_inp), p(cycle.pws->G_prompt), l(cycle.pws->G_fldlin)
    {
    }

    outcome run()
    {
        prepare();
        for (u16 pass = 1; pass <= 1000; ++pass) {
            if (one_pass() == STAYS && pass < 1000) continue;
            if (end_of_input() == ENDS) break;
        }
        pws->G_keyentry_button_width = 0;
        write_back();
        aux.rgb = c.flag & CF_AS_CURRENT ? &pws->G_mskp : &pws->G_mskd;  // the cycle's own colours end with it
        return PAINTED;
    }

private:
    Cycle& c;
    PWS* pws;
    INP& aux;
    u16 p, l;           // prompt and line being edited
    u16 t = 0, tl = 0;  // prompt and line under the pointer
    u16 wheel_to = 0;
    u32 extra = 0;
    bool only_moved = false;

    u16 top() const { return top_line_of(pws, c.row); }
    const prompt_c* at(u16 prompt) const { return record_of(pws, prompt); }
    bool listed(u16 prompt) const
    {
        const prompt_c* q = at(prompt);
        return q && (q->action & PA_LIST_ROW);
    }
    uchar* optional(i32 field, u16 which)
    {
        uchar* copy = cpn(fdget(pws->screenMMD, field, c.row), pws->input_chars[which], 79);
        return has_words(copy) ? copy : nullptr;
    }

    void prepare()
    {
        const uchar* stored = fdget(nullptr, c.row, l);
        const bool extended = pws->G_drag_prompt == c.row && pws->G_drag_line2 == l && pws->G_drag_line1 != l;
        if (!pws->G_lbuttondown && !extended && cmpb(stored, pws->G_old_kout))  // it belongs to another text
            pws->G_drag_x1 = 0, pws->G_drag_prompt = 0;
        cpn(stored, pws->G_old_kout, 2049);
        aux.picture = cpn(c.picture, pws->input_picture, 599);
        aux.value = pws->G_kout;
        aux.allowed_chars = optional(rec::screen::allowed, 0);
        aux.exit_chars = optional(rec::screen::exits, 1);
        aux.key_map = optional(rec::screen::key_map, 2);
        aux.free_length = c.free_length;
        aux.box_lines = c.p->lines;
        aux.start_cursor = i16(pws->l_edit);
        aux.exit_code = 0;
        aux.state &= ED_TOUCHED;
        if (!aux.state) aux.slot_cursor = pws->l_edit = 0;
        aux.cursor = pws->l_edit;
        aux.options = low(c.A);
        aux.options2 = high(c.A);
        if (pws->G_control & GC_STAY) aux.options &= ~PA_DISPLAY;
        aux.xyz = &c.p->value_box;
        aux.rgb = &c.colours;
        aux.fill_char = c.p->fill_char;

        const u32 flags = (c.flag & 0xDFBEu) | CF_WHOLE;
        if (c.p->lines > 1) {
            if (!(c.flag & (CF_GROUP_PASS | CF_TEXT_ONLY))) c.paint_box(c.row, *c.p, flags, 0, c.colours);
            extra = 0x2040;
        }
        pws->G_topline = top();
        if (!(c.flag & CF_TEXT_ONLY))
            c.paint_box(c.row, *c.p, flags | extra, u16(std::max(pws->G_fldlin - top() + 1, 1)), c.colours);
        const bool text = c.p->lines > 1 && !c.p->group;  // framed as a whole
        if (text && !c.report()) c.colours.rgb_top = c.colours.rgb_bottom;
        pws->G_mouse_to_keyentry = 0;
        pws->G_2control &= ~(GC2_OVER_BOX | GC2_PAINT_OFF);
    }

    Next one_pass()
    {
        if (!aux.rgb) aux.rgb = &c.colours;
        aux.box_line = u16(std::max(pws->G_fldlin - top() + 1, 1));
        if (!(pws->G_2control & GC2_YESNO_SHOWN)) pws->G_want_mouse_msg = 1;
        if (pws->G_pop_submenu) {
            jiggle_mouse();
            pws->l_keyhit = MOUSE_PRESS;
            pws->G_pop_submenu = 0;
            aux.exit_code = EXIT_PRESS;
            return mouse_exit();
        }
        look_at_mouse();
        if (pws->G_7control.fetch_and(~GC7_TOOLTIP_PENDING) & GC7_TOOLTIP_PENDING) {
            pws->l_keyhit = MOUSE_RIGHT;
            aux.exit_code = EXIT_RIGHT;
            return mouse_exit();
        }
        edit();
        const i16 key = pws->l_keyhit;
        if (key < MOUSE_PRESS || key > MOUSE_WHEEL_DOWN || key == 529) {
            pws->G_mouse_prompt = 0;
            pws->mouse_line = pws->G_fldlin;
            return ENDS;
        }
        return mouse_exit();
    }

    void look_at_mouse()
    {
        aux.exit_code = 0;
        {
            Keep<u16> handed(pws->G_mouse_to_keyentry, 0);
            pws->l_keyhit = 529;
            u16 spot = 0, line = 0;
            standard_mouse(&spot, &line);
        }
        pws->l_edit = u16(aux.start_cursor);
        if (pws->G_5control.fetch_and(~GC5_BAR_USED) & GC5_BAR_USED)
            pws->G_3control &= ~GC3_OPEN_LISTBOX;
        else if ((pws->G_3control & GC3_OPEN_LISTBOX) && opens_list(p))
            aux.options |= PA_DISPLAY;  // the list is about to cover what would be typed
    }

    bool opens_list(u16 prompt) const
    {
        const prompt_c* q = at(prompt);
        constexpr u64 both = PA_LISTBOX | PA_OPENS_LIST;
        return q && (q->action & both) == both && has_words(fdget(pws->screenMMD, rec::screen::preset, prompt));
    }

    void keep_column()
    {
        if (pws->G_prompt == pws->last_prompt) {
            pws->G_10control &= ~GC10_OTHER_PROMPT;
            if (pws->l_edit > 1 && !(pws->l_flag & ED_RIGHT)) pws->l_flag |= ED_TOUCHED;
            return;
        }
        pws->G_10control |= GC10_OTHER_PROMPT;
        pws->last_prompt = pws->G_prompt;
        const prompt_c* q = at(pws->G_prompt);
        if (q && (q->action & PA_KEEP_CURSOR)) {
            pws->l_flag |= ED_TOUCHED;
        } else {
            pws->l_flag &= u16(~ED_TOUCHED);
            pws->l_edit = u16(aux.start_cursor = 1);  // not where the former one was left
        }
    }

    void move_bar()
    {
        const prompt_c* q = at(pws->G_prompt);
        if (only_moved || !q || !q->group || q->group != std::abs(pws->bar_coupled) || c.is_drag()) return;
        if (pws->bar_line != pws->G_fldlin) {
            WithBits cells(pws->G_7control, GC7_BAR_PAINT);
            WithBits enlarged(pws->G_3control, GC3_IDLE_OR_BAR);
            const i16 group = pws->bar_coupled;
            hi_lo_bar(0, 0);
            pws->bar_coupled = group;
            pws->bar_line = pws->G_fldlin;
            pws->bar_on = 0;
            hi_lo_bar(1, 0);
        }
        pws->l_edit = u16(aux.start_cursor);
    }

    void stay_in_report()
    {
        if ((pws->G_3control & GC3_PRINTER_METRICS) && c.report()) pws->G_prompt = pws->G_p_RSP;
    }

    void edit()
    {
        // A selection dragged out of another prompt is none of this one's business.
        const u16 drag_elsewhere = pws->G_drag_x1 && pws->G_drag_prompt != p ? std::exchange(pws->G_drag_prompt, 0) : 0;
        if (pws->G_7control & GC7_BAR_PAINT) pws->G_7control |= GC7_PREPARE_ONLY;
        keep_column();
        const prompt_c* q = at(pws->G_prompt ? pws->G_prompt : p);
        if (q) aux.xyz = const_cast<pcoord*>(&q->value_box);
        stay_in_report();
        move_bar();
        pws->G_9control &= ~GC9_DATABASE_PICTURES;
        pws->G_1control &= ~GC1_PROMPT_RAN;
        pws->G_10control &= ~GC10_BUSY;
        show_list_arrow(pws, aux, c.colours.rgb_bottom);
        keyentry(&aux);
        pws->G_10control &= ~GC10_BUSY;
        stay_in_report();
        if (!at(pws->G_prompt)) pws->G_prompt = p;
        if (pws->G_prompt != c.row) {
            if (!(pws->G_6control & GC6_STAY_NEXT))
                cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
            cpn(fdget(pws->screenMMD, rec::screen::picture, pws->G_prompt), pws->input_picture, 599);
        }
        // Joined with the line above, or lines were opened over it.
        const bool went_along = (q && (q->action & PAH_JOIN_LINES)) || aux.last_line == i16(pws->G_fldlin);
        if (pws->G_prompt == p && went_along) l = pws->G_fldlin;
        pws->G_7control &= ~GC7_PREPARE_ONLY;
        if (drag_elsewhere) pws->G_drag_prompt = drag_elsewhere;
        if (c.report() && aux.rgb) aux.rgb->rgb_bottom = gbl->G_colors[4];
    }

    Next mouse_exit()
    {
        c.inp.cursor = aux.cursor;
        c.inp.first_shown = aux.first_shown;
        c.inp.last_prompt = aux.last_prompt;
        c.inp.slot_cursor = aux.slot_cursor;
        only_moved = false;
        u16 result = 1;
        if (aux.exit_code != EXIT_HOT_LEFT) {
            WithBits enlarged(pws->G_3control, GC3_IDLE_OR_BAR);
            result = standard_mouse(&t, &tl);
        }
        return result == 1 || result == 2 ? mouse_acted(result) : mouse_told(result);
    }

    // The mouse has chosen something or worked a list: usually the end of this input.
    Next mouse_acted(u16 result)
    {
        pws->l_edit = u16(aux.start_cursor);
        if (t >= 1000 && t < 1040) return button_key();
        if ((aux.exit_code == EXIT_SEARCH || aux.exit_code == EXIT_RIGHT_DOUBLE) && !pws->G_mouse_menu &&
            (listed(t) || t > 9999)) {
            aux.exit_code = EXIT_PRESS;
            pws->l_keyhit = MOUSE_PRESS;
            if (t > 9999) t = 0;
        }
        const prompt_c* q = at(p);
        if (pws->l_keyhit == MOUSE_PRESS && t == p && tl == l && !(pws->G_3control & GC3_LBX_PRESSED) &&
            pws->where_click == 4 && q && !(q->action & PA_READ_ONLY)) {
            pws->G_6control |= GC6_CLICK_CARET;
            forget_list();
            return STAYS;
        }
        pws->G_last_mouse_prompt = pws->G_mouse_prompt = t;
        pws->mouse_line = pws->G_last_mouse_line = pws->G_mouse_line = tl;
        if (result == 2) {
            pws->G_prompt = p;
            pws->G_fldlin = l;
            if (aux.exit_code >= EXIT_THUMB && aux.exit_code <= EXIT_SNAP_BACK) return work_list();
        }
        if (pws->G_mouse_menu) {
            loadpmtfuncs(pws->screenMMD);
        } else if (!c.report() && !(pws->G_control & GC_STAY)) {
            pws->G_prompt = p;
            pws->G_fldlin = l;
        }
        return ENDS;
    }

    // The list moves with its bar, and the cursor with the list. What was typed is taken first, as by a click into
    // another line.
    Next work_list()
    {
        vert_scrollbar_block();
        if (!(pws->G_control & GC_CHANGED)) return ENDS;
        const prompt_c *bar = at(pws->scrollbarprompt), *here = at(p);
        if (bar && here && bar->group == here->group) {
            pws->G_last_mouse_prompt = pws->G_mouse_prompt = p;
            pws->mouse_line = pws->G_last_mouse_line = pws->G_mouse_line = std::exchange(pws->G_fldlin, l);
            pws->G_control &= ~GC_STAY;
        }
        aux.exit_code = EXIT_PRESS;
        return ENDS;
    }

    // A push button types its key; a row of a list-type button its number, then letters.
    Next button_key()
    {
        const i32 row = -i16(tl);
        const i32 key = row > 0 ? (row < 10 ? '0' + row : 'A' + row - 10) : tl;
        if (key && pws->l_keyhit == MOUSE_RELEASE) put_auto_spec_key(pws, u16(key));
        aux.exit_code = 0;
        return STAYS;
    }

    Next mouse_told(u16)
    {
        if (t >= 1000) {
            tl = aux.exit_code == EXIT_PRESS ? u16(-1) : u16(0);
            if (aux.exit_code == EXIT_PRESS) pws->G_lbuttondown = 0;
            t = 0;
        }
        if ((t != p || tl != l) && pws->G_lbuttondown && pws->l_keyhit == MOUSE_MOVE) {
            aux.exit_code = EXIT_PRESS;
            if (at(t)) {  // beside every prompt the cursor has nowhere to go
                p = t;
                l = tl;
            }
        }
        if (pws->do_mousetouch_prompt > 0 && pws->do_mousetouch_prompt < 1000) {
            WithBits touched(pws->G_6control, GC6_TOUCH_LISTS);
            pmt_exec(pws->do_mousetouch_prompt, pws->do_mousetouch_line, 0);
            pws->do_mousetouch_prompt = 0;
        }
        if (!pws->G_prompt) pws->G_prompt = c.row;
        switch (aux.exit_code) {
            case EXIT_MOVED: {
                only_moved = true;
                const prompt_c *here = at(pws->G_prompt), *first = at(1);
                if (here && !(here->no_exit_funcs & 1)) pmt_exec(pws->G_prompt, pws->G_fldlin, 0);
                if (first && !(first->no_exit_funcs & 1)) scr_exec(EXIT_MOVED);
                return go_on();
            }
            case EXIT_PRESS:
            case EXIT_RELEASE:
            case EXIT_SEARCH:
            case EXIT_DRAG:
            case EXIT_RIGHT_DRAG:
            case EXIT_527:
            case EXIT_528:
            case EXIT_WHEEL_UP:
            case EXIT_WHEEL_DOWN:
                return on_prompt();
            default:
                return go_on();
        }
    }

    bool is_wheel() const { return aux.exit_code == EXIT_WHEEL_UP || aux.exit_code == EXIT_WHEEL_DOWN; }

    // Where there is nothing to scroll, a notch of the wheel doesn't part an amount that is being typed.
    bool is_slip(const prompt_c& target) const
    {
        if (!(pws->l_flag & ED_TOUCHED) || !(pws->G_control & GC_CHANGED)) return false;
        if (!target.group) return fdlin(nullptr, t) <= target.lines;
        bool all_seen = true;
        each_column(pws, target.group, [&](u16 i, const prompt_c& m) {
            if (is_bar(m.action)) all_seen = all_seen && shows_all_lines(pws, i);
        });
        return all_seen;
    }

    Next on_prompt()
    {
        const prompt_c *target = at(t), *here = at(pws->G_prompt);
        const bool drag = aux.exit_code == EXIT_DRAG || aux.exit_code == EXIT_RIGHT_DRAG;
        if (drag) {
            constexpr u64 no_text = u64(PA_CONTROL) | PA_FULL_ENDS;
            if (target && !pws->G_drag_prompt && !pws->G_mouse_menu && !listed(t) &&
                (target->action & no_text) != no_text) {
                pws->G_drag_prompt = t;
                pws->G_drag_line = tl;
                pws->G_drag_x1 = 0;
            }
        } else if (c.report() && pws->G_lbuttondown && tl != pws->G_fldlin && here) {
            const u32 options = aux.options;
            aux.options |= PA_DISPLAY;
            aux.xyz = const_cast<pcoord*>(&here->value_box);
            keyentry(&aux);
            aux.options = options;
        }
        pws->G_last_mouse_prompt = pws->G_mouse_prompt = t;
        pws->mouse_line = pws->G_last_mouse_line = pws->G_mouse_line = tl;
        if (!target) {
            scr_exec(aux.exit_code);
        } else if (is_wheel() && target->lines > 1) {
            if (!is_slip(*target)) return wheel_over(*target, here);
        } else {
            run_functions(*target);
        }
        if (!pws->G_prompt || pws->G_prompt > pws->maxprompt) pws->G_prompt = p;
        const bool released = target && aux.exit_code == EXIT_RELEASE && !listed(pws->G_prompt);
        // Pressed where one types, let go in another line: that has left the field as any click elsewhere does.
        if (released && (pws->G_control & GC_CHANGED) && (t != p || tl != l)) aux.exit_code = EXIT_PRESS;
        if (released || pws->G_pop_submenu || (pws->G_control & GC_LEAVE)) return ENDS;
        pws->G_prompt = p;
        pws->G_fldlin = l;
        pws->mouse_line = pws->G_mouse_prompt = 0;
        aux.exit_code = 0;
        return go_on();
    }

    // The wheel makes the list under the pointer current and moves its line.
    Next wheel_over(const prompt_c& target, const prompt_c* here)
    {
        if (t != pws->G_prompt && !(here && here->group && here->group == target.group)) {
            pws->G_drag_line1 = pws->G_drag_line2 = 0;
            prompt(PF_REPAINT, pws->G_prompt);
        }
        pws->G_mouse_prompt = 0;
        pws->G_9control |= GC9_WHEEL;
        wheel_to = t;
        aux.exit_code = aux.exit_code == EXIT_WHEEL_UP ? EXIT_UP : EXIT_DOWN;
        return ENDS;
    }

    void run_functions(const prompt_c& target)
    {
        Keep<u16> column(pws->l_edit);
        constexpr u64 menu_entry = PA_LIST_ROW | PA_TAB_INSERTS;
        if (pws->G_mouse_menu) {
            if ((target.action & menu_entry) != menu_entry) pmt_exec(t, tl, 0);
            return;
        }
        if (aux.exit_code == EXIT_RIGHT_DRAG) return;
        const ctext prompt_whens = fdget(pws->screenMMD, rec::screen::p_whens, c.row), screen_whens = pws->scr_whens;
        if (aux.exit_code == EXIT_DRAG && !runs_on_drag(prompt_whens.line(), 254)) {
            if (pws->G_lbuttondown && !runs_on_drag(screen_whens.whole(), 255)) aux.exit_code = EXIT_RELEASE;
            scr_exec(aux.exit_code);
            return;
        }
        pmt_exec(t, tl, 0);
    }

    static bool runs_on_drag(std::string_view whens, uchar between)
    {
        while (!whens.empty()) {
            const size_t end = std::min(whens.find(char(between)), whens.size());
            const u32 when = u32(s8btd(std::string(whens.substr(0, end)).c_str()));
            if ((when & 0xFE002000) == 0x82002000) return true;  // other events have some of its bits
            whens.remove_prefix(std::min(end + 1, whens.size()));
        }
        return false;
    }

    void forget_list()
    {
        if (pws->G_3control.fetch_and(~GC3_OPEN_LISTBOX) & GC3_OPEN_LISTBOX) aux.options &= ~PA_DISPLAY;
    }

    Next go_on()
    {
        pws->G_mouse_to_keyentry = 1;
        if (tl != u16(-1)) pws->G_control &= ~GC_STAY;
        if (const prompt_c* q = at(pws->G_prompt)) aux.xyz = const_cast<pcoord*>(&q->value_box);
        p = pws->G_prompt;
        l = pws->G_fldlin;
        forget_list();
        return STAYS;
    }

    Next end_of_input()
    {
        pws->G_want_mouse_msg = 0;
        if (pws->G_mouse_prompt >= 1000) pws->G_mouse_prompt = pws->G_prompt;
        const prompt_c *here = at(pws->G_prompt), *target = at(pws->G_mouse_prompt);
        if (target) {
            const bool same = pws->G_mouse_prompt == pws->G_prompt && pws->mouse_line == pws->G_fldlin;
            const bool other_group = !here || target->group != here->group;
            if (same || other_group || ((target->action & PA_LIST_ROW) && !is_bar(target->action))) return ENDS;
        }
        if (!here) {
            pws->G_prompt = 1;
            here = at(1);
        }
        if (!here || (!extra && !here->group) || (pws->G_2control & (GC2_LABEL_PAINT | GC2_FLAT)) ||
            (here->value_box.attr_hi & BOX_NO_HOVER) || aux.exit_code == EXIT_RELEASE)
            return ENDS;
        return repaint_line(*here);
    }

    // The line that is left goes back to its place in the list, and a selected range shows its new extent.
    Next repaint_line(const prompt_c& here)
    {
        Keep<u16> column(pws->l_edit);
        const u16 state = pws->l_flag;
        pcolor lit = here.group ? pws->G_mskp : c.flag & CF_LIT_BAR ? pws->G_mskd : pws->G_mskp;
        if (here.group) {
            lit.rgb_text = gbl->G_mskrev.rgb_text;
            lit.rgb_bottom = gbl->G_mskrev.rgb_bottom;
        }
        const u16 first = top_line_of(pws, pws->G_prompt);
        const u32 options = aux.options;
        aux.options |= PA_DISPLAY;
        aux.free_length = here.hsize;
        aux.box_lines = here.lines;
        aux.box_line = u16(std::max(pws->G_fldlin - first + 1, 1));
        aux.xyz = const_cast<pcoord*>(&here.value_box);
        aux.rgb = &lit;
        const prompt_c* target = at(pws->G_mouse_prompt);
        const bool same_line = target && target->group == here.group && pws->mouse_line == pws->G_fldlin;
        pws->l_flag = u16(same_line ? state | 0x100 : state & ~0x100);
        if (!pws->G_shift_down) pws->G_drag_x1 = 0;  // as it was when the key was pressed
        aux.first_shown = 1;
        if (aux.exit_code != EXIT_DRAG && (!pws->mouse_line || pws->mouse_line == pws->G_fldlin)) {
            keyentry(&aux);
            if (here.group)
                hot_spot_onoff(72, aux.xyz, &pws->G_mskp, leader_of(pws, pws->G_prompt), u16(pws->bar_line - first + 1),
                               0);
        }
        pws->l_flag = state;
        const Next next = paint_range(here, first);
        aux.options = options;
        aux.value = pws->G_kout;
        aux.rgb = c.flag & CF_AS_CURRENT ? &pws->G_mskp : &pws->G_mskd;
        return next;
    }

    Next paint_range(const prompt_c& here, u16 first)
    {
        const u16 line = pws->G_fldlin;
        i16 &from = pws->G_drag_line1, &to = pws->G_drag_line2;
        if (!pws->G_drag_prompt || (from == line && to == line)) return ENDS;
        if (from > to && aux.exit_code == EXIT_DRAG) std::swap(from, to);  // else the places belong to their lines
        if (from < 0 || !(pws->G_lbuttondown || pws->G_shift_down)) from = to = 0;
        const prompt_c* leader = at(leader_of(pws, pws->G_prompt));
        const i32 lines = leader ? leader->lines : here.lines;
        {
            WithBits flat(pws->G_2control, GC2_FLAT);
            uchar words[2041];
            const i32 last = std::min<i32>(std::max(from, to), first + lines - 1);
            for (i32 i = std::max<i32>(std::min(from, to), first); i <= last; ++i) {
                if (i == l) continue;
                pws->G_fldlin = u16(i);
                aux.value = cpn(fdget(nullptr, pws->G_prompt, u16(i)), words, 2040);
                aux.box_line = u16(i - first + 1);
                keyentry(&aux);
            }
            aux.value = pws->G_kout;
        }
        pws->G_fldlin = l;
        aux.box_line = u16(std::max(l - first + 1, 1));
        if (aux.exit_code != EXIT_DRAG) return ENDS;
        if (pws->l_keyhit == KEY_DOWN) {
            const i16 last = i16(fdlin(nullptr, pws->G_prompt) + 1);
            if (pws->G_fldlin >= to) ++to;
            if (to >= last) {
                to = last;
                return STAYS;
            }
            pws->G_fldlin = u16(std::min<i32>(to, first + lines));
        } else if (pws->l_keyhit == KEY_UP) {
            if (from >= pws->G_fldlin) --from;
            from = std::max<i16>(from, 1);
            pws->G_fldlin = u16(std::max<i32>(from, first - 1));
        }
        return ENDS;
    }

    void write_back()
    {
        const bool changed = pws->G_control & GC_CHANGED;
        if (changed || (!*pws->G_old_kout && *pws->G_kout)) store();
        gbl->G_rckav = changed ? 1 : 0;
        pws->G_1control &= ~GC1_ROW_LEFT;
        if (wheel_to) pws->G_prompt = wheel_to;
    }

    void store()
    {
        if (pws->G_3control.fetch_and(~GC3_LISTS_RELOADED) & GC3_LISTS_RELOADED) return;
        if ((pws->G_control & GC_PAGED) && !*pws->G_old_kout && !*pws->G_kout) return;
        const bool here = p == pws->G_prompt, set_by_function = pws->G_3control & GC3_VALUE_SET;
        const prompt_c* q = at(p);
        const bool joined = q && (q->action & PA_CONTROL) && (q->action & PAH_JOIN_LINES);
        if ((!set_by_function || !here) && (!here || !joined || pws->G_fldlin == l)) {
            uchar* last = fndend(pws->G_kout);
            if (*last == ' ') *last = 0;
            fdputf(nullptr, p, l, pws->G_kout);
        }
        if (set_by_function) {
            cpn(fdget(nullptr, pws->G_prompt, pws->G_fldlin), pws->G_kout, 2049);
            pws->G_3control &= ~GC3_VALUE_SET;
        }
    }
};

Cycle::outcome Cycle::input() { return Input(*this).run(); }
