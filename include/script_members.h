// Members of GBL and of the workspace that only scripts name. Reports on file were written with them; no program
// reads or sets one.
#pragma once
#include "types.h"
#include "platform.h"
#include "data.h"

struct global_script_members {
    MMD *loginMMD, *track_mmds_MMD, *testMMD, *lockMMD, *mmd25, *securityMMD, *loktbl;
    DMA securityDMA;
    struct run_static* stt;
    PWS* getmod_pws;
    uchar str_time[20], appname[40], G_version_date[12], G_version_time[12], zelname[80], origformname[80],
        outprobe_path[260], szFilter[80], G_ver[10], G_coname[80], G_password[2], SC[2], outprobe_drive[4],
        userprefs[260], quenlibname[40], krtlibname[40], web_photo_folder[260], SQLTable[80], key_translate_from[40],
        key_translate_to[40];
    u16 G_dbcurx, G_dbsftapl, G_INITED, G_standard_linespace, G_counter, G_percent_sales_price, scale_online, commport,
        G_hdl_is_apl, in_thread_aaaago, help_system_used, before_ini, at_querynewpalette, MultipleInstance, G_MOD_ct,
        G_handles_in_use, G_users, IsSeedSystem, this_data, this_field, ignore_altf4, cdfs_last_line, cdfs_last_form,
        lock_optional, db_hiwater, database_locked, init, in_outprobe, no_anti_alias, users_logged_in, stop_outprobe,
        outprobe_count, outprobe_which, our_id, counter, whichform, db_is_lib, cdf_screen_changed, rg_menu_loaded,
        rg_sub_menu, hi_res_started, number_of_printers, lock_cnt, no_repaint, maintenance_login, IsQuote,
        base_window_count, pipe_server_local, debug_break, f12_break, in_kavtrace, thread_trace, win_command,
        LockTracking, pipeline_connected, thread_trace_step, MakeBackup, web_worker_threads_available, useSQL;
    u32 G_client_ID, G_database_ID, memory_in_use, G_privilege, G_hdl_number, G_readhdl_number, G_hdl_serial,
        G_tick_time, leak_test_time, leak_test_array[4], hi_res_start, hi_res_timer, tls_db_handle, tls_PWS_handle,
        idle_clock, full_screen_timer, repaint_thread_id, zel_lineno, sock_serial, ff_fileinfo, ofn, wndclass,
        orig_mdiclient_rect[4], libhandle_array[4];
    i32 socket_send_lock;
    HANDLE G_hInstance, findfile_handle, global_handle, G_frameBitmap, aux_frameBitmap, memBitmap, aux_memBitmap,
        pp_memBitmap, G_pp_memBitmap, pp_memDC_bmh, aux_memDC_bmh, cur_fptr, cur_readfptr, outprobe_handle,
        thread_paint_invalid_event, thread_force_paint_invalid_event, sock_receive, sock_send, error_log_handle,
        transDC, crash_log_handle, SQL_environment, SQL_connection;
};

struct script_members {
    void *auts, *cdfs, *cdhs, *clkttts, *cos, *dfts, *dfls, *dfs, *dis, *ees, *exs, *fins, *fns, *mns, *mss, *pakpals,
        *pats, *pis, *pjs, *pjhs, *prfs, *rcns, *res, *sgs, *Taxrates, *srs, *secs, *kavinis, *tjs, *tths, *webs,
        *Croporders, *Cropjournal, *SedBlend, *SedVendnotes, *SedCustnotes, *SedAR, *Growerprice, *SedCR, *Acreage,
        *Weedtest, *SedTask, *SedMakc, *Salesdeals, *SedLabel, *ShedSO, *ShedWait, *bugs, *chems, *crops, *fcs, *gros,
        *labs, *lands, *pcagets, *pests, *plants, *reccmps, *recoms, *Balefind, *HayCD, *HaySI, *HaySTK,
        *formatted_text_buffer, *textout_buffer, *free_buffer, *zel_buffer, *qwb_button_data;
    MMD *cMMD, *vMMD, *tempMMD;
    HDC currentDC, aux_memDC, pp_memDC;
    HRGN invalid_rgn;
    COLORREF background_color;
    uchar wldkey[80], G_query_exstrg[80], qwb_button_chars[20];
    u32 cookie, timer, repaint_thread;
    u16 big_length, cmp_filenum, G_error, G_arrow_repeat, G_mouse_scrollrate, G_cursor_shape, l_replacable, l_width,
        l_depth, l_curpos, l_fin, G_auto_dir_lines, G_drag_x, G_drag_y, G_message_x, G_message_y, G_message_w,
        G_message_d, G_idle_clock, G_mouseup_x, G_mouseup_y, G_callback_button_x, G_callback_button_y, rcdsiz,
        wldixsize, number_of_pmts, for_screen, qvd_button1, qvd_button2, qvd_button3, qwb_button_count,
        qwb_button_width, qwb_button, last_time, qwb_default_button, qwb_return, quenvale_client, VoidUnvoid,
        last_time_refresh, printing_page, run_age, callback_button_x1, callback_button_x2, callback_button_y1,
        callback_button_y2, kscan, wfe_kctrl, last_kchar_count, above_menu, minimized, button1, button2, button3, yn_x,
        yn_y, yn_d, keep_stt, G_auto_dir_done, char_typed, screen_flag, want_idle, window_x, window_y, window_w,
        window_d, RedisplayLeavePopups;
};
