// Members of the runtime's structures that scripts may read: _PWS.ScreenName, _GBL.G_sys_date.
#pragma once

// clang-format off
#define GBL_MEMBERS(M) \
    M(G_MMD_base) M(scripts.G_dbcurx) M(G_kavlib) M(G_dbapl) M(G_dbacc) M(scripts.G_dbsftapl) M(G_dbother)            \
    M(scripts.str_time) M(G_environment) M(scripts.G_INITED) M(G_sourceS) M(G_tileS) M(G_entryS) M(G_argsS)           \
    M(G_whenS) M(scripts.appname) M(G_default_PC) M(G_default_location) M(G_outtrm_color_fg) M(G_outtrm_color_bg)     \
    M(G_outtrm_font) M(G_wallpaper_brush) M(G_standard_row) M(G_standard_col) M(scripts.G_standard_linespace)         \
    M(scripts.G_counter) M(scripts.G_percent_sales_price) M(scripts.scale_online) M(scripts.commport)                 \
    M(scripts.G_hInstance) M(G_base_patd) M(G_base_mskd) M(G_button_disp) M(G_toolbar_disp) M(G_toolbar_pmt)          \
    M(G_scrollbar_disp) M(G_veneer_patd) M(G_veneer_mskd) M(G_colors) M(G_version) M(G_version_flag)                  \
    M(scripts.G_version_date) M(scripts.G_version_time) M(scripts.G_client_ID) M(scripts.G_database_ID)               \
    M(G_stop_idle) M(scripts.loginMMD) M(scripts.G_hdl_is_apl) M(scripts.ff_fileinfo) M(scripts.findfile_handle)      \
    M(base_threadID) M(scripts.in_thread_aaaago) M(scripts.help_system_used) M(scripts.before_ini)                    \
    M(scripts.at_querynewpalette) M(scripts.wndclass) M(scripts.global_handle) M(win_menu) M(computer_name)           \
    M(frame_handle) M(mdiclient_handle) M(background_handle) M(vspacer_handle) M(h1spacer_handle) M(h2spacer_handle)  \
    M(main_menu_handle) M(sub_menu_handle) M(open_items_handle) M(template_handle) M(frameDC) M(G_aux_frameDC)        \
    M(G_pp_frameDC) M(G_pp_memDC) M(G_aux_memDC) M(scripts.G_frameBitmap) M(scripts.aux_frameBitmap)                  \
    M(scripts.memBitmap) M(scripts.aux_memBitmap) M(scripts.pp_memBitmap) M(scripts.G_pp_memBitmap)                   \
    M(scripts.pp_memDC_bmh) M(scripts.aux_memDC_bmh) M(menu_text) M(regular_width) M(regular_depth) M(registryfile)   \
    M(registryix1) M(registryix2) M(registryix3) M(scripts.MultipleInstance) M(G_MMD_avl) M(scripts.G_MOD_ct)         \
    M(quit) M(caret_on) M(scripts.G_handles_in_use) M(heap_handle) M(track_mmds_on) M(track_mmds_path)                \
    M(scripts.track_mmds_MMD) M(scripts.G_users) M(scripts.memory_in_use) M(scratch) M(debug_setup) M(db_ix1)         \
    M(db_ix2) M(db_number) M(G_modules) M(scripts.G_privilege) M(scripts.IsSeedSystem) M(menu_screenMMD)              \
    M(scripts.stt) M(scripts.zelname) M(scripts.this_data) M(scripts.this_field) M(scripts.ignore_altf4)              \
    M(scripts.testMMD) M(in_live_window) M(scripts.cdfs_last_line) M(scripts.cdfs_last_form) M(restart)               \
    M(scripts.lock_optional) M(scripts.G_hdl_number) M(scripts.G_readhdl_number) M(scripts.G_hdl_serial)              \
    M(scripts.cur_fptr) M(scripts.cur_readfptr) M(scripts.db_hiwater) M(scripts.lockMMD) M(scripts.database_locked)   \
    M(scripts.init) M(scripts.in_outprobe) M(scripts.no_anti_alias) M(scripts.libhandle_array)                        \
    M(scripts.users_logged_in) M(scripts.stop_outprobe) M(scripts.outprobe_count) M(scripts.outprobe_handle)          \
    M(scripts.outprobe_which) M(scripts.our_id) M(scripts.outprobe_drive) M(scripts.outprobe_path) M(scripts.mmd25)   \
    M(scripts.ofn) M(scripts.szFilter) M(G_kavpath) M(G_dbpath) M(scripts.G_ver) M(scripts.G_coname) M(G_dbname)      \
    M(G_userID) M(G_station_id) M(G_homedrive) M(G_datadrive) M(scripts.G_tick_time) M(leak_test)                     \
    M(scripts.leak_test_time) M(scripts.leak_test_array) M(scripts.counter) M(fonts) M(font_age) M(max_fonts)         \
    M(base_window_brush) M(base_frame_brush) M(threads_are_available) M(thread_pool_count) M(thread_event)            \
    M(thread_available) M(scripts.whichform) M(scripts.origformname) M(window_style) M(scripts.db_is_lib)             \
    M(scripts.cdf_screen_changed) M(misc_docno) M(scripts.orig_mdiclient_rect) M(scripts.rg_menu_loaded)              \
    M(scripts.rg_sub_menu) M(scripts.hi_res_start) M(scripts.hi_res_timer) M(scripts.hi_res_started)                  \
    M(current_cursor) M(arrow_cursor) M(ibeam_cursor) M(scripts.number_of_printers) M(gbl_idle) M(idle_lock)          \
    M(gbl_keypress) M(ddx_dbapl) M(ptr_number) M(G_sys_date) M(G_rckav) M(G_rcusr) M(G_rcusr1) M(G_rcusr2)            \
    M(G_ReturnString) M(change_caret) M(scripts.thread_paint_invalid_event)                                           \
    M(scripts.thread_force_paint_invalid_event) M(scripts.lock_cnt) M(scripts.no_repaint) M(_run_tileno)              \
    M(_run_entryno) M(scripts.maintenance_login) M(is_debit_memo) M(is_credit_memo) M(scripts.IsQuote)                \
    M(scripts.base_window_count) M(msg_loop_thread) M(scripts.pipe_server_local) M(scripts.socket_send_lock)          \
    M(scripts.sock_receive) M(scripts.sock_send) M(changing_size) M(printers_init) M(printer_list)                    \
    M(printers_loaded) M(printers_sorted) M(default_printerID) M(scripts.SC) M(printers_init_handle) M(font_lock)     \
    M(debug_on) M(nosplash) M(G_mask_font_size) M(G_font_size) M(G_system_font) M(G_system_mask_font)                 \
    M(scripts.debug_break) M(exception_address) M(f12_count) M(scripts.f12_break) M(scripts.loktbl)                   \
    M(scripts.tls_db_handle) M(tls_trace_handle) M(scripts.tls_PWS_handle) M(scripts.error_log_handle)                \
    M(scripts.in_kavtrace) M(restart_printers) M(scripts.thread_trace) M(scripts.securityDMA) M(scripts.securityMMD)  \
    M(G_pathnamesMMD) M(clipboard_lock) M(G_control) M(screenDC) M(auxDC) M(scripts.transDC) M(time_seconds)          \
    M(scripts.getmod_pws) M(specific_color) M(G_patd) M(G_patt) M(G_patp) M(G_mskd) M(G_mskt) M(G_mskp) M(G_mskrev)   \
    M(G_athelp) M(G_window_w) M(G_window_d) M(cur_displayPWS) M(prev_displayPWS) M(fullscreenPWS) M(ExecuteIniFunc)   \
    M(firstPWS) M(threadID) M(threadPWS) M(bitmap_ctr) M(bitmaps) M(glfile) M(gldef) M(glix1) M(glix2) M(namefile)    \
    M(namedef) M(nameix1) M(nameix2) M(nameix3) M(nameix4) M(apfile) M(apdef) M(apix1) M(apix2) M(arfile) M(ardef)    \
    M(arix1) M(arix2) M(arix3) M(empfile) M(empdef) M(empix1) M(empix2) M(empix3) M(empix4) M(eefile) M(eedef)        \
    M(eeix1) M(eeix2) M(cdfile) M(cddef) M(cdix1) M(cdix2) M(crfile) M(crdef) M(crix1) M(pjfile) M(pjdef) M(pjix1)    \
    M(pofile) M(podef) M(poix1) M(poix2) M(poix3) M(poix4) M(poix5) M(poix6) M(pifile) M(pidef) M(piix1) M(piix2)     \
    M(piix3) M(piix4) M(piix5) M(piix6) M(sofile) M(sodef) M(soix1) M(soix2) M(soix3) M(soix4) M(soix5) M(soix6)      \
    M(soix7) M(sifile) M(sidef) M(siix1) M(siix2) M(siix3) M(siix4) M(siix5) M(gjfile) M(gjdef) M(gjix1) M(gjix2)     \
    M(gjix3) M(gjix4) M(procfile) M(procdef) M(procix1) M(procix2) M(procix3) M(procix4) M(procix5) M(procix6)        \
    M(procix7) M(procix8) M(procix9) M(invfile) M(invdef) M(invix1) M(invix2) M(invix3) M(invix4) M(invix5)           \
    M(invix6) M(invix7) M(invix8) M(invix9) M(invauxfile) M(invauxdef) M(invauxix1) M(invauxix2) M(invauxix3)         \
    M(invauxix4) M(invauxix5) M(lotfile) M(lotdef) M(lotix1) M(lotix2) M(lotix3) M(lotix4) M(lotix5) M(pcontfile)     \
    M(pcontdef) M(pcontix1) M(pcontix2) M(pcontix3) M(pcontix4) M(pcontix5) M(scontfile) M(scontdef) M(scontix1)      \
    M(scontix2) M(scontix3) M(scontix4) M(scontix5) M(tjfile) M(tjdef) M(tjix1) M(tjix2) M(tjix3) M(tjix4) M(tjix5)   \
    M(tjix6) M(tjix7) M(tjix8) M(tjix9) M(tjix10) M(tjix11) M(ttfile) M(ttdef) M(ttix1) M(cropfile) M(cropdef)        \
    M(cropix1) M(cropix2) M(cropix3) M(cropix4) M(landfile) M(landdef) M(landix1) M(landix2) M(landix3) M(labelfile)  \
    M(labeldef) M(labelix1) M(labelix2) M(labelix3) M(labelix4) M(labelix5) M(labelix6) M(weedfile) M(weeddef)        \
    M(weedix1) M(weedix2) M(weedix3) M(fffile) M(ffdef) M(ffix1) M(budgetfile) M(budgetdef) M(budgetix1) M(jobfile)   \
    M(jobdef) M(jobix1) M(jobix2) M(jobix3) M(exchfile) M(exchdef) M(exchix1) M(morphfile) M(morphdef) M(morphix1)    \
    M(morphix2) M(morphix3) M(sttaxfile) M(sttaxdef) M(sttaxix1) M(loctaxfile) M(loctaxdef) M(loctaxix1)              \
    M(loctaxix2) M(loctaxix3) M(scripts.idle_clock) M(scripts.full_screen_timer) M(scripts.repaint_thread_id)         \
    M(win_commandPWS) M(scripts.win_command) M(cc_processor_no) M(acrobat) M(PDFFolder) M(DefaultTaxratesRate)        \
    M(in_use_lock) M(scripts.LockTracking) M(scripts.zel_lineno) M(scripts.pipeline_connected)                        \
    M(scripts.sock_serial) M(destroyPWS_lock) M(win_vers_major) M(win_vers_minor) M(scripts.thread_trace_step)        \
    M(scripts.key_translate_from) M(scripts.key_translate_to) M(scripts.MakeBackup) M(scripts.userprefs)              \
    M(scripts.quenlibname) M(scripts.krtlibname) M(caretPWS) M(caret_on_off) M(scripts.crash_log_handle)              \
    M(scripts.web_worker_threads_available) M(photo_folder) M(scripts.web_photo_folder) M(scripts.useSQL)             \
    M(scripts.SQL_environment) M(scripts.SQL_connection) M(scripts.SQLTable) M(shipfile) M(shipdef) M(shipix1)        \
    M(G_1control)

#define PWS_MEMBERS(M) \
    M(ScreenName) M(nextPWS) M(parentPWS) M(childPWS) M(ScreenType) M(in_use) M(actionflag) M(G_dbapl) M(maxprompt)   \
    M(pageprompt) M(pageline) M(bar_coupled) M(bar_line) M(in_hi_lo_bar) M(bar_on) M(mouse_line) M(stopfuncs)         \
    M(pmt_required) M(mouse_x) M(scrollbarprompt) M(big_prompt) M(scripts.big_length) M(last_prompt) M(last_fldlin)   \
    M(drag_prompt) M(nip_prompt) M(vscroll) M(to_prompt) M(push_button_down) M(font_size_adjust) M(exit_key)          \
    M(dragging_thumb) M(scrollbar) M(x_adj) M(y_adj) M(screen_painted) M(BaseCurrencyStored) M(is_submenu)            \
    M(do_get_keyentry) M(skipfuncs) M(pmt_idle) M(scr_idle) M(has_veneer) M(in_password) M(keep_out)                  \
    M(scrollbar_delayed) M(dd_args) M(dd_screen) M(dd_record) M(dd_text) M(pmt_keypress) M(scr_keypress) M(G_arg)     \
    M(G_source) M(G_tileno) M(G_entryno) M(scripts.cmp_filenum) M(G_is_exclusion) M(G_prompt) M(G_fldlin)             \
    M(G_dest_prompt) M(G_dest_fldlin) M(G_hlppmt) M(scripts.G_error) M(input_thread) M(G_kout) M(G_old_kout)          \
    M(G_is_big_pmt) M(G_sc_page) M(G_sc_maxpages) M(G_hlpmsgMMD) M(G_alt_down) M(G_control_down) M(G_shift_down)      \
    M(G_raw_char) M(G_key_repeat) M(scripts.G_arrow_repeat) M(G_hlp_x) M(G_hlp_y) M(G_hlp_w) M(G_hlp_d)               \
    M(G_invalid_x) M(G_invalid_y) M(G_invalid_w) M(G_invalid_d) M(G_rotate) M(G_topline) M(G_drag_line)               \
    M(G_still_lit) M(G_menu_hilite) M(G_coupled_group) M(G_lbuttondown) M(G_rbuttondown) M(G_mouse_move)              \
    M(G_mouse_menu) M(G_custom_menu) M(G_is_zel) M(G_locked_in_field) M(scripts.G_mouse_scrollrate)                   \
    M(scripts.G_cursor_shape) M(G_want_mouse_msg) M(G_mouse_to_keyentry) M(G_want_arrow_msg) M(G_arrow_to_keyentry)   \
    M(G_mouse_touching) M(G_mouse_pressing) M(G_mouse_funcval) M(G_listbox_multiline) M(G_scroll_repeat)              \
    M(G_mouse_repeat) M(G_mouse_x) M(G_mouse_y) M(mouse_drag_x) M(mouse_drag_y) M(l_beg) M(scripts.l_replacable)      \
    M(scripts.l_width) M(scripts.l_depth) M(l_flag) M(l_lenkout) M(l_edit) M(l_keyhit) M(scripts.l_curpos)            \
    M(l_filchr) M(l_chr) M(l_date) M(scripts.l_fin) M(l_hilite) M(scripts.currentDC) M(screenDC) M(hDC) M(memDC)      \
    M(scripts.aux_memDC) M(scripts.pp_memDC) M(G_printerDC) M(under_hlpDC) M(pass_keyentry_toPWS) M(G_submenu_level)  \
    M(G_pop_submenu) M(G_button_callback) M(G_kill_buttons) M(G_printer_attributes) M(G_auto_mode) M(G_auto_buf)      \
    M(scripts.G_auto_dir_lines) M(G_touch_bitmap) M(G_yesno) M(G_p_RSP) M(G_p_RST) M(scripts.G_drag_x)                \
    M(scripts.G_drag_y) M(G_drag_prompt) M(G_tot_button_width) M(G_keyentry_button_width) M(G_caret_x) M(G_caret_y)   \
    M(scripts.G_message_x) M(scripts.G_message_y) M(scripts.G_message_w) M(scripts.G_message_d) M(G_drag_x1)          \
    M(G_drag_x2) M(G_drag_line1) M(G_drag_line2) M(G_printer_top_margin) M(G_printer_left_margin)                     \
    M(G_printer_right_margin) M(G_printer_bottom_margin) M(G_printer_copies) M(G_listbox_prompt) M(G_mouse_prompt)    \
    M(G_mouse_line) M(scripts.G_idle_clock) M(G_horz_pix_cvt) M(G_vert_pix_cvt) M(G_screen_margin)                    \
    M(G_max_report_width) M(G_last_mouse_prompt) M(G_last_mouse_line) M(G_squeeze_text_h) M(G_squeeze_text_v)         \
    M(G_mousedown_x) M(G_mousedown_y) M(scripts.G_mouseup_x) M(scripts.G_mouseup_y) M(G_listbox_lastprompt)           \
    M(G_listbox_lastline) M(scripts.G_callback_button_x) M(scripts.G_callback_button_y) M(G_dd_savechar) M(G_hot_x)   \
    M(G_hot_y) M(G_help_hotdata) M(G_calc_accumulator) M(G_calc_saveMMD) M(G_big_pmtno) M(G_prompt_pwd_ok)            \
    M(G_printer_lpi) M(G_printer_pitch) M(G_report_txt_y) M(scripts.rcdsiz) M(scripts.wldixsize) M(scripts.wldkey)    \
    M(ctrlc_key) M(query_coord_x) M(query_coord_y) M(clip_x) M(clip_y) M(clip_w) M(clip_d) M(altchars_allowed)        \
    M(where_click) M(G_BaseCurrency) M(G_CurrentCurrency) M(menu_text) M(scripts.number_of_pmts) M(font_size_adj)     \
    M(font_width_adj) M(font_height_adj) M(font_space_adj) M(G_stop_repaint) M(caret_height) M(G_SuperEditPrompt)     \
    M(G_SuperEditLine) M(G_SuperEditDMA) M(tile_lock) M(do_mousetouch_prompt) M(do_mousetouch_line)                   \
    M(scripts.for_screen) M(scripts.background_color) M(last_width) M(last_depth) M(orig_length) M(orig_depth)        \
    M(change_size) M(random_seed) M(scripts.qvd_button1) M(scripts.qvd_button2) M(scripts.qvd_button3)                \
    M(scripts.qwb_button_count) M(scripts.qwb_button_width) M(scripts.qwb_button) M(random_scr) M(scripts.last_time)  \
    M(scripts.qwb_default_button) M(scripts.qwb_button_chars) M(scripts.qwb_button_data) M(scripts.qwb_return)        \
    M(scripts.quenvale_client) M(scripts.VoidUnvoid) M(scripts.last_time_refresh) M(random_dbl) M(want_font_rgb)      \
    M(auto_data_routine) M(fax_phone) M(rmouse_prompt) M(rmouse_line) M(scripts.printing_page) M(sttMMD)              \
    M(scripts.run_age) M(scripts.cMMD) M(scripts.vMMD) M(scripts.tempMMD) M(status_pmt) M(pageno_pmt)                 \
    M(patch_text_width) M(patch_text) M(scripts.callback_button_x1) M(scripts.callback_button_x2)                     \
    M(scripts.callback_button_y1) M(scripts.callback_button_y2) M(app_handle) M(event_handle) M(kchar)                \
    M(scripts.kscan) M(kctrl) M(wfe_kchar) M(scripts.wfe_kctrl) M(scripts.last_kchar_count) M(kchar_buf)              \
    M(kctrl_buf) M(kput_ptr) M(scripts.above_menu) M(scripts.minimized) M(waiting_for_screen_exit) M(window_style)    \
    M(window_original_w) M(window_original_d) M(heap_handle) M(ParentWaitingForScreenExit) M(scripts.button1)         \
    M(scripts.button2) M(scripts.button3) M(scripts.yn_x) M(scripts.yn_y) M(scripts.yn_d) M(scripts.keep_stt)         \
    M(scripts.G_auto_dir_done) M(autofill_lock) M(repaint_scrollbar) M(new_screen_pause) M(is_clip_region)            \
    M(debug_keyentry_thread) M(map_buffer) M(scripts.formatted_text_buffer) M(scripts.textout_buffer)                 \
    M(scripts.free_buffer) M(scripts.invalid_rgn) M(measure_scrDC) M(measure_ptrDC) M(scripts.char_typed)             \
    M(G_prompt_save) M(G_fldlin_save) M(autolbx_prompt) M(autolbx_fldlin) M(scripts.screen_flag) M(repaint_prompt)    \
    M(repaint_fldlin) M(needs_repaint) M(did_doubleclick) M(scripts.repaint_thread) M(RedisplayScreen) M(launch_run)  \
    M(scripts.want_idle) M(idle_ok) M(current_font_height) M(directory_visible) M(G_control) M(G_1control)            \
    M(G_2control) M(G_3control) M(G_4control) M(G_5control) M(G_6control) M(G_7control) M(G_8control) M(G_9control)   \
    M(G_10control) M(G_11control) M(G_12control) M(scripts.G_query_exstrg) M(scroll_range) M(scroll_position)         \
    M(snapback_position) M(screen_threadID) M(scripts.window_x) M(scripts.window_y) M(scripts.window_w)               \
    M(scripts.window_d) M(screenDMA) M(screenPC) M(screenMMD) M(screenRCD) M(bigpmtMMD) M(bigpatMMD)                  \
    M(current_thumb_MMD) M(touch_bitmapMMD) M(bitmapnameMMD) M(current_cursor) M(ibeam_cursor) M(arrow_cursor)        \
    M(clip_region) M(current_font_rgb) M(current_pen) M(current_brush) M(window_handle) M(border_lit) M(max_pens)     \
    M(max_brushes) M(screen_ctr) M(scripts.timer) M(scripts.RedisplayLeavePopups) M(DatePrompt) M(G_window_w)         \
    M(G_window_d) M(s_hot_print) M(e_hot_print) M(hot_print_type) M(scripts.cookie) M(DC_lock) M(DC_lock_id)          \
    M(wash_trans) M(wash_color) M(previous_prompt) M(previous_fldlin) M(dir_to_serverMMD) M(scripts.zel_buffer)       \
    M(last_topline) M(caret_fixed_x) M(aps) M(apms) M(ars) M(arms) M(scripts.auts) M(bass) M(cds) M(scripts.cdfs)     \
    M(scripts.cdhs) M(scripts.clkttts) M(scripts.cos) M(crs) M(dbs) M(dds) M(scripts.dfts) M(scripts.dfls)            \
    M(scripts.dfs) M(scripts.dis) M(scripts.ees) M(emps) M(ers) M(scripts.exs) M(fs) M(scripts.fins) M(scripts.fns)   \
    M(gets) M(gjs) M(gls) M(ixs) M(inps) M(invs) M(invxs) M(scripts.mns) M(scripts.mss) M(Morphs) M(nams)             \
    M(scripts.pakpals) M(scripts.pats) M(scripts.pis) M(scripts.pjs) M(scripts.pjhs) M(pos) M(scripts.prfs) M(ptrs)   \
    M(ppos) M(psos) M(qus) M(scripts.rcns) M(rcds) M(scripts.res) M(scripts.sgs) M(scripts.Taxrates) M(scripts.srs)   \
    M(scripts.secs) M(sis) M(sios) M(sos) M(scripts.kavinis) M(scripts.tjs) M(tols) M(trs) M(tts) M(scripts.tths)     \
    M(stt) M(scripts.webs) M(Seedfind) M(Varietybook) M(Lotbook) M(Growerorders) M(Cropbills) M(scripts.Croporders)   \
    M(Cropsales) M(scripts.Cropjournal) M(Conditioning) M(scripts.SedBlend) M(scripts.SedVendnotes)                   \
    M(scripts.SedCustnotes) M(scripts.SedAR) M(scripts.Growerprice) M(Settleup) M(Cropdeals) M(scripts.SedCR)         \
    M(Plantings) M(scripts.Acreage) M(scripts.Weedtest) M(scripts.SedTask) M(scripts.SedMakc) M(scripts.Salesdeals)   \
    M(scripts.SedLabel) M(scripts.ShedSO) M(scripts.ShedWait) M(scripts.bugs) M(scripts.chems) M(scripts.crops)       \
    M(scripts.fcs) M(scripts.gros) M(scripts.labs) M(scripts.lands) M(scripts.pcagets) M(scripts.pests)               \
    M(scripts.plants) M(scripts.reccmps) M(scripts.recoms) M(scripts.Balefind) M(scripts.HayCD) M(Balecashin)         \
    M(Balebuy) M(scripts.HaySI) M(scripts.HaySTK)

#define MMD_MEMBERS(M) \
    M(MMD_handle) M(MMD_keysize) M(MMD_twin) M(MMD_next) M(MMD_MOD) M(MMD_buf) M(MMD_RCD) M(MMD_flag) M(MMD_dbID) M(MMD_age) \
    M(MMD_PWS) M(MMD_lock)

#define RCD_MEMBERS(M) M(RCD_siz) M(RCD_fixsiz) M(RCD_mlDMA) M(RCD_fl) M(RCD_id) M(RCD_el)

#define GL_MEMBERS(M) M(acctchart) M(pc1) M(pc2) M(pc3) M(pc4) M(job)

#define SRH_MEMBERS(M) \
    M(ini) M(tot_keys) M(tot_srchkeys) M(boole) M(k_boole) M(k_type) M(k_size) M(k_modif) M(beg_set) M(mch_fldno) \
    M(mch_multi_and) M(mch_kc) M(mch_l) M(mch_base) M(sav_lp) M(date_pmt) M(time_pmt) M(multicurr_pmt) M(page_pmt) M(keyid) \
    M(exclam_pmt) M(atsign_pmt) M(schkey_offset) M(mch_key_seg) M(fldno) M(key_mod) M(ck_addsize) M(flag) M(bump_key) M(mult) \
    M(sh_test) M(lo_test) M(di_test) M(dma1_test) M(dma2_test) M(dma3_test) M(dma4_test) M(dma5_test) M(gl_test)
// clang-format on
