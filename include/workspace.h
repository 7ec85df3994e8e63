// What every library and program of the system shares: the process-wide structure GBL, the workspace PWS
// (one per running screen, report or driven form), and the small structures handed from library to library.
// This one header brings in all shared ones.
//
// Who may touch a member from another thread than those bound to the workspace:
//   shared<T>            any thread
//   a lock in a remark   any thread that holds it
//   [host]               written by the message-loop thread, read by others
//   anything else        the threads bound to the workspace, one at a time
// Order of the locks, outermost first: screen_lock, pws_lock, DC_lock of one workspace, font_lock or
// bitmap_lock; every other lock comes last. Nobody waits for another thread while holding one.
#pragma once
#include <atomic>
#include <type_traits>
#include "types.h"
#include "controls.h"
#include "platform.h"    // HANDLE HWND HDC HBITMAP HFONT ... (32-bit numbers), COLORREF
#include "text.h"        // ctext and all text handling
#include "accounting.h"  // GL TMS term_struct
#include "data.h"        // MMD RCD SRH dirmap
#include "host.h"        // dispatch, messages, reports
#include "script_members.h"

struct bitmap_c;
struct font_c;
struct button_c;

template <class T>
struct shared : std::atomic<T> {  // read and written by several threads
    using std::atomic<T>::operator=;
    T operator->() const requires std::is_pointer_v<T> { return this->load(); }
};
using control_word = shared<u32>;

struct pcoord {
    u16 x, y, w, d, top_margin, bottom_margin, left_margin, right_margin;
    i16 x_center, y_center, text_dx, text_dy;
    uchar font_size, font_no;
    u64 attr, attr_hi;
    u32 font_flags, font_flags_hi;
};

struct pcolor {
    COLORREF rgb_fill, rgb_bottom, rgb_top, rgb_text, rgb_text_hi, rgb_top40, rgb_bottom40, rgb_top30, rgb_bottom30,
        rgb_separator, rgb_top20, rgb_bottom20, rgb_mask, rgb_mask20, rgb_edit_fill, rgb_ro_fill;
};

struct INP {
    i16 exit_detail;
    uchar *picture, *value, *allowed_chars, *exit_chars, *key_map, *slot_mask, *display, *template_, *literals;
    u16 free_length, box_lines;
    i16 width_out;
    u16 drawn_before;
    i16 start_cursor;
    u16 box_line, exit_code, lit_before, pad_before, decimals, sel_first_line, sel_last_line, state, cursor;
    i16 char_width, font_result, leading;
    u16 first_shown;
    i16 last_prompt, last_line;
    u16 slot_cursor, max_chars, hidden_before;
    i16 scrolled_prompt;
    i32 text_limit;
    u32 options, options2;
    pcoord* xyz;
    pcolor* rgb;
    uchar fill_char, sel_state, caret_placed, measure_only, locate_only, overlay;
    HDC dc;
};

struct prompt_c {
    u64 action;
    u16 topline, hsize, lines;
    i16 maxlines;
    u16 group, next_prompt;
    i16 bitmap_words[2];
    u16 aux1, aux2;
    bitmap_c* pmt_bitmap[3];
    uchar vanished, page, fill_char, level, no_exit_funcs;
    MMD* saved_images[8];
    pcoord label_box, value_box;
};

struct BS {
    u16 handle, x, y, w, d, top_margin, bottom_margin, left_margin, right_margin, state;
    i16 font_size;
    u16 key;
    u64 attr, attr_hi;
    u32 flags;
    const uchar *text, *text_alt, *text_pressed;
    uchar rows;
};

constexpr int db_slots = 26;  // databases 1 to 25
using db_file = u16[db_slots];
using db_index = MMD* [db_slots];  // file number; index handle, null = none
struct results {
    u64 rckav, rcusr, rcusr1, rcusr2;
    uchar text[2050];
};
[[gnu::visibility("default")]] results& thread_results();  // the calling thread's set
template <u64 results::*M>
struct result_word {  // stands in GBL, stores per thread
    operator u64() const { return thread_results().*M; }
    u64 operator=(u64 v) { return thread_results().*M = v; }
    u64 operator|=(u64 v) { return *this = *this | v; }
    u64 operator&=(u64 v) { return *this = *this & v; }
};
struct result_text {
    operator uchar*() const { return thread_results().text; }
};

struct GBL {
    // process state
    HANDLE heap_handle;                        // runtime heap: workspaces, fonts, pictures, trace records
    shared<u16> quit, restart;                 // 0 running, 1 asked to end, 3 ending; restart back to sign-in
    control_word G_control, G_1control;        // GBL_, GBL1_
    control_word G_environment, G_modules[2];  // ENV_, MOD0_, MOD1_
    shared<i64> time_seconds;                  // [host] clock
    i64 last_cleanup_time;
    u16 ExecuteIniFunc;  // pws_lock
    u32 base_threadID, tls_trace_handle;
    void* trace_table[100];        // pws_lock
    void* exception_address[200];  // libraries by slot
    u16 nosplash, leak_test, track_mmds_on, debug_setup, debug_on;
    uchar track_mmds_path[260];
    shared<u16> f12_count;
    MMD *G_MMD_base, *G_MMD_avl;  // 10,000 handles, under the lock of record

    // workspaces and threads
    i32 in_use_lock, destroyPWS_lock;
    shared<i32> idle_lock;  // a screen is ending
    PWS* firstPWS;
    u32 threadID[500];
    PWS* threadPWS[500];  // pws_lock of screen; -1 ends the registry
    shared<PWS*> cur_displayPWS, prev_displayPWS, fullscreenPWS, win_commandPWS;  // [host]
    u16 thread_pool_count, threads_are_available;
    HANDLE thread_event[100];  // host lock_thread_pool
    shared<u16> thread_available[100];

    // databases and files
    u16 G_dbapl, G_dbacc, G_dbother, G_kavlib, ddx_dbapl, db_number[db_slots];
    db_index db_ix1, db_ix2;
    MMD* G_pathnamesMMD;  // paths of the open databases, field 1 line n
    db_file namefile, arfile, apfile, empfile, glfile, jobfile, cdfile, crfile, pjfile, pofile, pifile, sofile, sifile,
        gjfile, tjfile, ttfile, procfile, invfile, invauxfile, lotfile, pcontfile, scontfile, cropfile, landfile,
        labelfile, weedfile, fffile, budgetfile, exchfile, morphfile, sttaxfile, loctaxfile, shipfile, eefile,
        registryfile;
    db_index namedef, ardef, apdef, empdef, gldef, jobdef, cddef, crdef, pjdef, podef, pidef, sodef, sidef, gjdef,
        tjdef, ttdef, procdef, invdef, invauxdef, lotdef, pcontdef, scontdef, cropdef, landdef, labeldef, weeddef,
        ffdef, budgetdef, exchdef, morphdef, sttaxdef, loctaxdef, shipdef, eedef, nameix1, nameix2, nameix3, nameix4,
        arix1, arix2, arix3, apix1, apix2, empix1, empix2, empix3, empix4, glix1, glix2, jobix1, jobix2, jobix3, cdix1,
        cdix2, crix1, pjix1, poix1, poix2, poix3, poix4, poix5, poix6, piix1, piix2, piix3, piix4, piix5, piix6, soix1,
        soix2, soix3, soix4, soix5, soix6, soix7, siix1, siix2, siix3, siix4, siix5, gjix1, gjix2, gjix3, gjix4, tjix1,
        tjix2, tjix3, tjix4, tjix5, tjix6, tjix7, tjix8, tjix9, tjix10, tjix11, ttix1, procix1, procix2, procix3,
        procix4, procix5, procix6, procix7, procix8, procix9, invix1, invix2, invix3, invix4, invix5, invix6, invix7,
        invix8, invix9, invauxix1, invauxix2, invauxix3, invauxix4, invauxix5, lotix1, lotix2, lotix3, lotix4, lotix5,
        pcontix1, pcontix2, pcontix3, pcontix4, pcontix5, scontix1, scontix2, scontix3, scontix4, scontix5, cropix1,
        cropix2, cropix3, cropix4, landix1, landix2, landix3, labelix1, labelix2, labelix3, labelix4, labelix5,
        labelix6, weedix1, weedix2, weedix3, ffix1, budgetix1, exchix1, morphix1, morphix2, morphix3, sttaxix1,
        loctaxix1, loctaxix2, loctaxix3, shipix1, eeix1, eeix2, registryix1, registryix2, registryix3;

    // results, per thread
    result_word<&results::rckav> G_rckav;
    result_word<&results::rcusr> G_rcusr;
    result_word<&results::rcusr1> G_rcusr1;
    result_word<&results::rcusr2> G_rcusr2;
    result_text G_ReturnString;

    // user, station, company
    uchar G_userID[32], G_station_id[32], computer_name[64], G_dbname[260];
    shared<u16> G_sys_date;  // today [host]

    // G_station_id may hold the letters of a broker station's duties
    shared<DMA> G_default_PC;
    DMA G_default_location;
    double DefaultTaxratesRate;
    u16 cc_processor_no;  // 2 = own prompt XC
    uchar G_homedrive[8], G_kavpath[260], G_dbpath[260], G_datadrive[260], PDFFolder[260], acrobat[260],
        photo_folder[260];
    uchar G_version[10];
    u16 G_version_flag;                         // answer of version_info, under screen_lock
    shared<u16> is_credit_memo, is_debit_memo;  // copy of the newest memo screen's kind, for scripts only
    uchar misc_docno[20];                       // broker module: number of the entry being built

    // function lists of the whole system, entries parted by byte 255
    uchar G_sourceS[90], G_tileS[140], G_entryS[220], G_argsS[100], G_whenS[500];
    shared<u16> gbl_idle, gbl_keypress;
    u16 _run_tileno, _run_entryno;

    // windows, caret, drawing
    HWND frame_handle, mdiclient_handle, background_handle, main_menu_handle, sub_menu_handle, open_items_handle,
        vspacer_handle, h1spacer_handle, h2spacer_handle;
    shared<HWND> template_handle;
    shared<HDC> screenDC;
    HDC auxDC, frameDC, G_aux_frameDC, G_pp_frameDC, G_aux_memDC, G_pp_memDC;  // bitmap_lock
    u32 window_style;
    u16 regular_width, regular_depth, G_window_w, G_window_d;
    shared<u16> changing_size;
    shared<u16> win_menu, G_stop_idle, in_live_window;  // window menu 1 to 6; 1 key at work, 2 F9 no break
    MMD* menu_screenMMD;
    uchar menu_text[60];  // window text of the next screen, under screen_lock
    shared<u16> caret_on, caret_on_off, change_caret;
    shared<PWS*> caretPWS;  // request to the host
    shared<HCURSOR> current_cursor, arrow_cursor, ibeam_cursor;
    i32 font_lock;
    font_c* fonts[64];
    u32 font_age;
    u16 max_fonts, max_fonts_allowed;
    HFONT G_outtrm_font;
    i32 bitmap_lock;
    bitmap_c* bitmaps[120];
    u16 bitmap_ctr, G_max_bitmaps_allowed;
    uchar G_system_font[32], G_system_mask_font[32];
    u16 G_font_size, G_mask_font_size, G_standard_col, G_standard_row;
    COLORREF G_colors[40], G_outtrm_color_fg, G_outtrm_color_bg;
    uchar* specific_color;
    uchar scratch[500];
    pcolor G_patd, G_patt, G_patp, G_mskd, G_mskt, G_mskp, G_mskrev, G_base_patd, G_base_mskd, G_button_disp,
        G_toolbar_disp, G_toolbar_pmt, G_scrollbar_disp, G_veneer_patd, G_veneer_mskd, G_athelp;  // scheme: bitmap_lock
    HBRUSH base_window_brush, base_frame_brush, G_wallpaper_brush;
    uchar palette_mode, palette_realised;
    HANDLE wallpaper_file[2];
    u32 wallpaper_wd[2], wallpaper_bytes[2];
    HBITMAP wallpaper_bitmap[2];
    u16 wallpaper_bpp[2];
    HANDLE wallpaper_palette[2];
    shared<uchar> wallpaper_on;
    u16 win_vers_major, win_vers_minor;  // 6, 1
    i32 clipboard_lock;

    // printers: list by the loader thread, changed under
    MMD* printer_list;
    u16 ptr_number;
    u32 default_printerID;
    HANDLE printers_init_handle;
    shared<u16> printers_init, printers_loaded, printers_sorted, restart_printers;

    u32 msg_loop_thread;
    global_script_members scripts;
};
extern "C" GBL* KRT_get_global();
extern GBL* gbl;  // one per library, set by its load routine

struct PWSSTRUCT {
    // life and family: screen
    uchar ScreenName[81];  // first member
    PWS* nextPWS;
    shared<PWS*> parentPWS, childPWS, pass_keyentry_toPWS;  // chain under pws_lock; newest child
    u16 ScreenType;                                         // SCREEN_ flags of the start
    i16 in_use, cleanup_grace;                              // in_use_lock; > 0 = never freed. 10 passes to live
    u16 G_dbapl;
    HANDLE heap_handle;  // current database; private heap
    shared<HWND> app_handle;
    HWND window_handle;  // [host] screen's window; copy for painting
    shared<u16> waiting_for_screen_exit, ParentWaitingForScreenExit;
    u16 screen_inited;
    i16 screen_ctr;
    u32 screen_threadID, new_screen_pause;
    control_word G_control, G_1control, G_2control, G_3control, G_4control, G_5control, G_6control, G_7control,
        G_8control, G_9control, G_10control, G_11control, G_12control;
    i32 hand_lock;
    u16 in_wait;
    results handed;          // threads, above; krt_hand_over
    results waited_results;  // of the child screen that this one waited for, under the lock of the chain

    // screen record and prompts: screen
    MMD *screenMMD, *screenRCD;
    DMA screenDMA, screenPC;  // record, typed values, address, default profit centre
    prompt_c* pmtrec[513];
    u16 maxprompt, pmt_required, G_pmt_limit;
    uchar level;
    pcoord *cur_label_box, *cur_value_box;
    uchar font_names[64][33];
    u16 label_font, value_font;
    u16 pageprompt[10], pageline[10];
    uchar G_sc_page, G_sc_maxpages;  // pages 1 to 10

    // function lists and dispatch: screen. Programs call stop_funcs and set G_action, bits and cursor
    uchar scr_sources[500], scr_tiles[800], scr_entries[1200], scr_args[1000], scr_whens[1400], pmt_sources[40],
        pmt_tiles[50], pmt_entries[60], pmt_args[100], pmt_whens[160];
    u16 G_source;
    i16 G_tileno;
    u16 G_entryno;
    uchar G_arg[1024];  // at least 100 promised; emptied after the call
    u16 exit_key, list_type, stopfuncs, skipfuncs, in_password, G_prompt_pwd_ok;
    shared<i32> tile_lock;
    shared<u16> launch_run;  // 1 = the report gets a thread of its own
    u16 scr_idle, scr_keypress, pmt_idle, pmt_keypress;

    // cursor. Programs write G_prompt and G_fldlin together with GC_STAY
    u16 G_prompt, G_fldlin, last_prompt, last_fldlin, last_topline, previous_prompt, previous_fldlin, G_dest_prompt,
        G_dest_fldlin, G_prompt_save, G_fldlin_save, to_prompt, G_topline, skip_input_once, do_get_keyentry,
        saved_prompt, saved_fldlin, saved_sc_page, saved_is_zel, G_is_zel;
    // Where the button went down, and the line to which that has led: what was typed before may have opened others
    u16 pressed_prompt, pressed_line, pressed_to;
    // A cell of a list that waits while something else is put right, so many lines before the last one; 0 = none
    u16 waiting_prompt;
    i16 waiting_behind;
    u64 actionflag;
    u16 is_submenu, G_submenu_level, G_pop_submenu, G_custom_menu, G_mouse_menu;
    MMD* ovl_screens[10];

    // typed text: keyentry. Programs read and write G_kout
    uchar G_kout[2050], G_old_kout[2050];
    INP aux_inp, screen_inp;
    uchar input_picture[600], input_chars[3][80];  // what aux_inp points to while a prompt is edited
    u16 l_beg, l_flag, l_edit, l_lenkout;
    uchar l_chr, l_filchr;
    uchar l_date[12];  // one block, saved as such
    i16 l_keyhit;
    u16 l_hilite;
    u16 G_locked_in_field, G_drag_prompt, G_drag_line, drag_prompt;
    i16 G_drag_x1, G_drag_x2, G_drag_line1, G_drag_line2;
    i16 G_caret_x, G_caret_y, caret_fixed_x;
    u16 caret_height, caret_depth, did_doubleclick;
    u16 G_raw_char, G_mouse_to_keyentry, G_arrow_to_keyentry, G_want_arrow_msg, altchars_allowed;
    uchar map_buffer[2050];
    double G_calc_accumulator;
    MMD* G_calc_saveMMD;

    // keys: filled by [host], taken by keyentry, all under key_lock
    i32 key_lock;
    u16 kchar_buf[256], kctrl_buf[256], kput_ptr;
    i16 kmouse_x[256], kmouse_y[256];  // where the pointer was when the event came
    HANDLE event_handle[1];
    u16 kchar, kctrl;
    shared<u16> wfe_kchar, G_alt_down, G_control_down, G_shift_down, G_key_repeat;
    u32 input_thread, debug_keyentry_thread;
    u16 idle_ok, ctrlc_key;
    uchar* G_auto_buf;
    i32 autofill_lock;
    shared<uchar> G_auto_mode;             // macro: 1,000 bytes, under autofill_lock
    shared<void (*)()> auto_data_routine;  // its worker; set before the window opens, or by its owner

    // mouse: position and buttons [host], the rest screen
    shared<i16> G_mouse_x, G_mouse_y;
    shared<u16> G_lbuttondown, G_rbuttondown;
    i16 G_mousedown_x, G_mousedown_y, mouse_drag_x, mouse_drag_y, mouse_x;
    u16 G_mouse_prompt, G_mouse_line, mouse_line, G_last_mouse_prompt, G_last_mouse_line, rmouse_prompt, rmouse_line,
        where_click, nip_prompt, press_line, G_mouse_touching, G_mouse_pressing, do_mousetouch_prompt,
        do_mousetouch_line, G_mouse_move, G_mouse_repeat, G_mouse_funcval, border_lit, G_menu_hilite, painting_arrows;
    u16 G_want_mouse_msg;  // 1, 2: mouse events end a key wait. Set by programs
    u16 G_listbox_prompt, G_listbox_multiline, G_listbox_lastprompt, G_listbox_lastline, autolbx_prompt, autolbx_fldlin;
    HCURSOR current_cursor, ibeam_cursor, arrow_cursor;

    // lists and their bar: screen
    i16 bar_coupled;
    u16 bar_line, bar_on, in_hi_lo_bar, G_still_lit, G_coupled_group;

    // enlarged prompt, repaints: screen
    u16 big_prompt, G_big_pmtno, G_is_big_pmt, big_last_prompt, keep_out;
    pcoord big_label_save, big_value_save;
    MMD *bigpatMMD, *bigpmtMMD;
    uchar redisplay_bits[64];  // one for every prompt
    u16 repaint_prompt, repaint_fldlin, has_veneer, no_display;
    shared<i16> screen_painted;
    shared<u16> needs_repaint, change_size, G_stop_repaint;
    i32 paint_rect[4];
    const uchar* patch_text;
    u16 patch_text_width, directory_visible, RedisplayScreen;  // 1 = show the record again

    // window size: [host] writes x_adj, y_adj (per cent, 0 = 100) and change_size
    shared<u16> x_adj, y_adj;
    shared<u16> can_stretch, more_lines;  // of the lists, where a window is deeper than the screen was laid out
    u16 G_window_w, G_window_d, window_original_w, window_original_d, last_width, last_depth, orig_length, orig_depth;
    u32 window_style;
    i32 popup_rect[4];
    u16 popup_placed, inherited_mark;

    // drawing: screen, everything under DC_lock
    i32 DC_lock;
    u32 DC_lock_id;
    HDC screenDC, hDC, memDC, measure_scrDC, measure_ptrDC, under_hlpDC, G_printerDC;
    HBITMAP back_bitmap, back_bitmap_old;
    HRGN clip_region;
    i16 clip_x, clip_y, clip_w, clip_d;
    u16 is_clip_region, G_is_exclusion;
    pcolor G_patd, G_patp, G_mskd, G_mskp;
    COLORREF wash_color, current_font_rgb, want_font_rgb, saved_font_rgb, saved_text_rgb;
    u16 wash_trans;
    u16 cur_font, last_font, last_font_size, current_font_height, saved_font, saved_font_size, saved_font_flags,
        saved_cur_font, saved_caret_depth, saved_face_height, saved_face_width;
    uchar saved_face[40];
    i16 font_size_adj, font_width_adj, font_height_adj, font_space_adj;
    u16 font_size_adjust;
    HFONT screen_font, printer_font, measure_scr_font, measure_ptr_font, saved_font_handle;
    HPEN pen_handles[20], current_pen, pen_prev, saved_pen;
    COLORREF pen_colors[20];
    uchar pen_widths[20];
    u16 max_pens;
    HBRUSH brush_handles[60], current_brush, brush_prev, saved_brush;
    i32 brush_colors[60];
    u16 max_brushes;
    void* wash_bits;
    bitmap_c* bitmap_table[30];
    u16 max_bitmaps, G_touch_bitmap;
    MMD *touch_bitmapMMD, *bitmapnameMMD;
    u16 colors_applying, scheme_pmt;

    // buttons and scroll bars: screen
    button_c* buttons[40];
    u16 G_tot_button_width, G_keyentry_button_width, mouse_button_row, push_button_down, vscroll;
    i16 button_rect[4];
    void (*G_button_callback)();
    u16 G_kill_buttons, status_buttons;
    u16 scrollbar, scrollbarprompt, dragging_thumb, drag_bar, repeat_bar, repaint_scrollbar, scrollbar_delayed,
        G_scroll_repeat, scroll_stop, sbar_repeat;
    i32 scroll_range, scroll_position, snapback_position, drag_start, grab_offset, thumb_last_x, thumb_last_y;
    MMD* current_thumb_MMD;

    // boxes over the screen: error and keyentry
    MMD *G_hlpmsgMMD, *G_help_hotdata;
    u16 G_hlp_x, G_hlp_y, G_hlp_w, G_hlp_d, G_hlppmt;
    i16 G_hot_x, G_hot_y;
    shared<u16> G_yesno;
    u16 query_coord_x, query_coord_y;
    uchar tooltip_owner[41];
    struct dirmap dirmap;
    MMD* dir_to_serverMMD;  // datastore

    // links and hand-over between screens
    shared<DMA> G_SuperEditDMA;
    shared<u16> G_SuperEditPrompt, G_SuperEditLine;
    uchar dd_screen[21], dd_record[101], dd_text[61], G_dd_savechar;
    const uchar* dd_args;
    i16 dd_x, dd_y, dd_w;
    u16 dd_prompt, dd_line;
    uchar s_hot_print[100], e_hot_print[100];
    u16 hot_print_type;

    // document on the screen: the program
    u16 DatePrompt, BaseCurrencyStored;
    uchar G_CurrentCurrency[20], G_BaseCurrency[20], batch_text[101];  // get_batch

    // reports: run, pagepress, printers
    struct run_static* stt;
    MMD* sttMMD[2];
    u32 G_printer_attributes;  // PTR_
    u16 G_printer_lpi, G_printer_pitch, G_printer_copies;
    i16 G_printer_top_margin, G_printer_left_margin, G_printer_right_margin, G_printer_bottom_margin;
    i16 G_rotate, G_squeeze_text_h, G_squeeze_text_v;
    u32 G_horz_pix_cvt, G_vert_pix_cvt;
    i32 G_report_txt_y, G_screen_margin, G_max_report_width;
    u16 G_p_RSP, G_p_RST, G_ptr_font_sel, G_mptr_font_sel;
    i32 report_view_left, report_view_right, view_rect[4];
    u16 view_action, view_key, status_pmt, pageno_pmt;
    COLORREF view_bg_color, view_colors[6];
    uchar fax_phone[40];
    u16 G_invalid_x, G_invalid_y, G_invalid_w, G_invalid_d;
    u32 random_seed;
    uchar random_scr[41];
    u64 random_dbl;

    // blocks of the libraries, made by their ini function on the private heap
    struct datastore_static* dbs;
    struct get_static* gets;
    struct keyentry_static* inps;
    struct index_static* ixs;
    struct printers_static* ptrs;
    struct record_static* rcds;
    struct seqfiles_static* sios;
    struct txjournal_static* trs;
    struct acctchart_static* gls;
    struct error_static* ers;
    struct tooltip_static* tols;
    struct basic_static* bass;
    struct SeedfindStatic* Seedfind;

    // static blocks of the programs, made by their ini entry
    struct custledger_static* ars;
    struct vendledger_static* aps;
    struct staffbook_static* emps;
    struct timecards_static* tts;
    struct custnotes_static* arms;
    struct vendnotes_static* apms;
    struct cashout_static* cds;
    struct cashin_static* crs;
    struct journalbook_static* gjs;
    struct finance_struct* fs;
    struct buyorders_static* pos;
    struct quote_static* qus;
    struct orderdesk_static* sos;
    struct invoicedesk_static* sis;
    struct salespick_static* psos;
    struct buypick_static* ppos;
    struct billdesk_static* pis;
    struct job_static* jobs;
    struct VarietybookStatic* Varietybook;
    struct LotbookStatic* Lotbook;
    struct PlantingsStatic* Plantings;
    struct CropdealsStatic* Cropdeals;
    struct SettleupStatic* Settleup;
    struct ConditioningStatic* Conditioning;
    struct CropbillsStatic* Cropbills;
    struct GrowerordersStatic* Growerorders;
    struct CropsalesStatic* Cropsales;
    struct BalebuyStatic* Balebuy;
    struct BalecashinStatic* Balecashin;
    struct BrokerbuyStatic* Brokerbuy;
    struct BrokercashinStatic* Brokercashin;
    struct BrokercashoutStatic* Brokercashout;
    struct BrokerfindStatic* Brokerfind;
    struct inv_static* invs;
    struct invx_static* invxs;
    struct names_static* nams;
    struct MorphStatic* Morphs;
    struct dd_static* dds;

    uchar menu_text[60];
    script_members scripts;
};
#define G_action aux_inp.exit_code  // how the last input ended = the event being handled
#define G_lastaction aux_inp.exit_code
#define G_lastkey aux_inp.exit_detail  // the key that came with it
#define G_dirmap dirmap
