// The screen engine: workspaces, screens and their prompts, the functions that screens name, and all painting.
#include "exports.h"
#include "internal.h"

// The colour screen: one line of it was changed, or a scheme was named for all.
static void color_changed()
{
    PWS* pws = krt_pws();
    if (!is_color(pws->G_kout)) {
        const std::string text = "There is no color \"" + std::string(ctext(pws->G_kout).line()) + "\".";
        cpn(pws->G_old_kout, pws->G_kout, 2049);
        fdputf(nullptr, pws->G_prompt, pws->G_fldlin, pws->G_kout);
        pws->G_control |= GC_STAY;
        message(0, text.c_str());
        return;
    }
    put_color(krt_pws()->G_fldlin, nullptr);
    load_current_colors();  // the sample, and the color that was made of the words
}
static void choose_colors()
{
    PWS* pws = krt_pws();
    const bool wants_list = pws->G_lastkey == KEY_STAR;
    if (wants_list && getcolor()) return;
    const std::string name(ctext(pws->G_kout).line());
    pws->G_lastkey = 0;
    if (name.empty()) return;
    if (set_system_colors(name.c_str(), pws->G_prompt)) message(0, "There is no color scheme of this name.");
    prompt(PF_SCREEN, 0);
}

static bool line_is_empty(PWS* pws, u16 list, u16 line)
{
    for (u16 column = list; column <= pws->maxprompt && pws->pmtrec[column]; ++column) {
        if (pws->pmtrec[column]->group != list) break;
        if (has_words(fdget(nullptr, column, line))) return false;
    }
    return true;
}

// Where Tab leads from its last column.
static u16 behind_list(const PWS* pws, u16 list)
{
    for (u16 column = 1; column <= pws->maxprompt && pws->pmtrec[column]; ++column) {
        const u16 next = pws->pmtrec[column]->next_prompt;
        if (pws->pmtrec[column]->group == list && next && pws->pmtrec[next] && pws->pmtrec[next]->group != list)
            return next;
    }
    return 0;
}

static u16 start_of(const PWS* pws) { return fixget<u16>(pws->screenMMD, rec::screen::start); }

// Whoever has typed a bill's date and number first hasn't said yet whose hay its line is.
static bool lacks_beginning(const PWS* pws, u16 to, u16 line)
{
    const u16 start = start_of(pws), list = pws->pmtrec[to]->group;
    return list && start && start <= pws->maxprompt && pws->pmtrec[start]->group == list &&
           !has_words(fdget(nullptr, start, line));
}

// Enter passes by what hardly anybody fills in. Lines, also those of a text, are left from an empty one.
static void go_on()
{
    PWS* pws = krt_pws();
    const u16 here = pws->G_prompt, line = pws->G_fldlin;
    u16 to = pmtlbl(pws->G_arg);
    if (!to || here > 512 || !pws->pmtrec[here] || pws->G_control & (GC_STAY | GC_LEAVE)) return;
    const u16 list = pws->pmtrec[here]->group;
    bool stays_in_line = list && pws->pmtrec[to]->group == list;
    const bool begins_line = stays_in_line && pws->pmtrec[to]->value_box.x <= pws->pmtrec[here]->value_box.x;
    if (begins_line && line_is_empty(pws, list, line)) {
        to = behind_list(pws, list);
        if (!to) return;
        stays_in_line = false;
    } else if (list && !stays_in_line && !line_is_empty(pws, list, line)) {
        return;
    }
    if (!list && action(here) & PA_BY_LINE && has_words(fdget(nullptr, here, line))) return;
    if (pws->G_control & GC_CHANGED) _did_it_change();  // while the cursor stands where something was typed
    pws->G_control |= GC_STAY;
    pws->G_fldlin = !stays_in_line ? u16(1) : begins_line ? u16(line + 1) : line;
    pws->G_prompt = !list && lacks_beginning(pws, to, pws->G_fldlin) ? start_of(pws) : to;
}

// What is left empty has another next step: a vendor without a number gets his address, seed may be named by its order.
static void go_on_filled()
{
    PWS* pws = krt_pws();
    if (has_words(fdget(nullptr, pws->G_prompt, pws->G_fldlin))) go_on();
}

static const krt_export table[] = {
    ENTRY(1, menu),
    SERVICE(2, do_task),
    ENTRY(3, stayfield),
    ENTRY(4, tooltip),
    ENTRY(5, popscreen),
    ENTRY(6, sreentryfncOBS),
    ENTRY(7, color_changed),
    ENTRY(8, choose_colors),
    ENTRY(9, go_on),
    ENTRY(10, go_on_filled),
    SERVICE(11, CreatePWS),
    SERVICE(12, PutPWS),
    SERVICE(13, CleanupPWS),
    SERVICE(14, screen),
    SERVICE(15, screen_zel),
    SERVICE(16, force_display),
    SERVICE(17, scrnexec),
    SERVICE(18, nullscreenarrays),
    SERVICE(19, pokescreenarrays),
    SERVICE(20, peekscreenarrays),
    SERVICE(21, null_pageline),
    SERVICE(22, load_screen_mods),
    SERVICE(23, pmtlbl),
    SERVICE(24, pmtlbl_ext),
    SERVICE(25, action),
    SERVICE(26, store_defaults),
    SERVICE(27, load_defaults),
    SERVICE(28, ini_G_screen),
    SERVICE(29, pmtfunc),
    SERVICE(30, loadscrfuncs),
    SERVICE(31, loadpmtfuncs),
    SERVICE(32, scr_exec),
    SERVICE(33, pmt_exec),
    SERVICE(34, keypress_when),
    SERVICE(35, idlefunc),
    SERVICE(36, _did_it_change),
    SERVICE(37, stop_funcs),
    SERVICE(38, get_keyentry),
    SERVICE(39, jmpscreen),
    SERVICE(40, swap_page),
    SERVICE(41, swap_page_3),
    SERVICE(42, ck_whichpage),
    SERVICE(43, set_prompt_page),
    SERVICE(44, get_pmt_level),
    SERVICE(45, get_screen_name),
    SERVICE(46, get_rowcol),
    SERVICE(47, to_last_prompt),
    SERVICE(48, push_ovl_screen),
    SERVICE(49, pop_ovl_screen),
    SERVICE(50, scr_disply),
    SERVICE(51, scrndspl),
    SERVICE(52, display_prompt),
    SERVICE(53, DisplayPrompt),
    SERVICE(54, prompt),
    SERVICE(55, hide_prompt),
    SERVICE(56, show_prompt),
    SERVICE(57, vanish),
    SERVICE(58, VanishPrompt),
    SERVICE(59, display_patch_text),
    SERVICE(60, redisplay),
    SERVICE(61, blankscreen),
    SERVICE(62, force_paint_invalid),
    SERVICE(63, get_display_xywd),
    SERVICE(64, put_topline),
    SERVICE(65, get_topline),
    SERVICE(66, mouse_highlight),
    SERVICE(67, paint_under_msg),
    SERVICE(68, ck_required),
    SERVICE(69, hilite),
    SERVICE(70, lolite),
    SERVICE(71, hi_lo_bar),
    SERVICE(72, trans_color),
    SERVICE(73, color_name),
    SERVICE(74, rgb_adjust),
    SERVICE(75, load_screen_features),
    ENTRY(76, load_current_colors),
    SERVICE(77, put_color),
    SERVICE(78, color_scheme),
    SERVICE(79, set_system_colors),
    SERVICE(80, getcolor),
    SERVICE(81, PutPatch),
    SERVICE(82, parse_color_attr),
    SERVICE(83, lock_DC),
    SERVICE(84, want_font),
    SERVICE(85, add_font),
    SERVICE(86, want_brush),
    SERVICE(87, want_pen),
    SERVICE(88, zap_current_pen),
    SERVICE(89, save_current_pen),
    SERVICE(90, save_font),
    SERVICE(91, restore_font),
    SERVICE(92, get_font_info),
    SERVICE(93, set_outtrm_font),
    SERVICE(94, test_font_size),
    SERVICE(95, font_adjust),
    SERVICE(96, draw_line),
    SERVICE(97, draw_line_transparent),
    SERVICE(98, h_3d_line),
    SERVICE(99, v_3d_line),
    SERVICE(100, stop_painting),
    SERVICE(101, start_painting),
    SERVICE(102, paint_invalid),
    SERVICE(103, release_prompt_tools),
    SERVICE(104, paint_bitmap),
    SERVICE(105, display_bitmap),
    SERVICE(106, setup_bitmaps),
    SERVICE(107, pokebitmaparrays),
    SERVICE(108, zap_bitmap),
    SERVICE(109, unhot_bitmap),
    SERVICE(110, paint_background_bitmap),
    SERVICE(111, paint_frame_bitmap),
    SERVICE(112, display_wallpaper),
    SERVICE(113, bitmap_wd),
    SERVICE(114, scale_bitmap),
    SERVICE(115, release_bitmaps),
    SERVICE(116, button),
    SERVICE(117, display_button),
    SERVICE(118, get_button_xyz),
    SERVICE(119, kill_button),
    SERVICE(120, make_scrollbar),
    SERVICE(121, set_scrollbar_range),
    SERVICE(122, set_thumb_position),
    SERVICE(123, get_thumb_range),
    SERVICE(124, get_thumb_position),
    SERVICE(125, connect_scrollbar),
    SERVICE(126, vert_scrollbar_block),
    SERVICE(127, do_scrollbar),
    SERVICE(128, drag_thumb),
    SERVICE(129, is_hot_spot),
    SERVICE(130, standard_mouse),
    SERVICE(131, touching_lbx_button),
    SERVICE(132, paint_lbx_button),
    SERVICE(133, auto_list_box),
    SERVICE(134, resize_repaint),
    SERVICE(135, shrink_big_prompt),
    SERVICE(136, prompt_mouse_turnon),
    SERVICE(137, hot_spot_onoff),
    SERVICE(138, prepare_thread_screen),
};
EXPORTS("screen", 81, 81, table)
