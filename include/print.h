// Reports on their way to paper, screen and files (pagepress), and the printers they go to (printers).
#pragma once
#include "workspace.h"

// What a running report tells about its pages; the first part of its data area.
struct pg_env {
    ushort line, col;  // from 0
    i16 margin;        // added to the column of every item
    u32 page;
    uchar rpt_end;
    ushort mid_col;  // centred items stand around it
    ushort pg_length, ftr_line, pg_wide;
    u32 hdr_code, ftr_code, end_code;  // code positions of the sections, 0 = none
    ushort pg_flags;
    char pg_font[32];     // empty = ARIAL
    ushort pg_font_size;  // points, 0 = 12
    ushort pg_zoom, sheet_out;
};

// The print context of a workspace: one for each report run, made by ini_G_run.
struct run_static {
    ushort out_pageno;   // pages rendered so far
    ushort view_open;    // the viewer has started
    ushort rpt_restart;  // a new report since the print thread last read a page
    ushort rpt_mode;
    ushort goto_page, view_step;
    ushort base_lines, base_width, base_bottom, base_ftr;  // page size the report started with
    ushort dest_bits;                                      // 1 screen; 2 to 32 printers 1 to 5; 0x40 file
    ushort hdr_lines, cancel_btn;
    ushort pg_lines, pg_width, pg_bottom;  // the page buffer
    ushort rsp_prompt, rst_prompt;         // report area and locked titles
    ushort ppi, cpi, lpi;
    ushort view_cols, too_long_said, dev_font_size, view_line_h;
    ushort fit_page, fit_request, attr_4000;
    ushort zoom;
    ushort to_printer, to_screen, query_key;
    uchar ptr_page_lines;
    ushort pg_empty, pg_new, pg_started, rpt_started;
    ushort dev_line;  // device units a line
    ushort select_flags, spooling, ptr_thread_on, to_excel;
    ushort col_pos[101], col_width[101];
    ushort col_frozen, to_word, to_email, to_csv, col_mode, page_mark_due, to_pdf;
    ushort keep_texts, ptr_hold, spool_depth, pdf_wait;
    char ptr_name[64];
    uchar reprint, hdr_done, ftr_done, landscape_set, doc_open, page_open, view_rows;
    uchar condensed, item_done, text_layout, in_section;
    uchar *pg_buf, *rd_buf;
    char out_path[260];
    uchar to_file, last_page;
    char dev_face[40];
    char fit_mode;  // how pages go into a file: 0 or 'N' as on paper
    char dest_keys[8];
    char port_name[80], dest_label[100];
    uchar col_kind[101];
    char spool_path[260], ptr_status[100], ptr_pageno_text[40], doc_name[130];
    MMD *env_MMD, *pg_MMD, *rd_MMD, *wk1_MMD, *wk2_MMD;
    ushort in_footer, run_guard, run_mark;
    std::atomic<char> ptr_abort;  // the report is being abandoned
    u32 *code, pc;
    u32 page_flags, spool_pageno;
    i16 org_x, org_y;  // edge of the printable area, printer pixels
    u32 dpi_ratio;
    std::atomic<i32> spool_pending;      // pages spooled and not yet rendered
    std::atomic<ushort> spool_complete;  // the report's last page is among them
    u32 run_stack[64], arg_ofs[64], run_depth, arg_top;
    u32 view_top, spool_lines;
    i32 doc_lock;
    u32 ptr_thread_id;
    HANDLE out_file, spool_done, spool_ready, spool_out, spool_in;

    // columns of files and of the viewer
    u32 table_heads;  // where the columns of the last heading stand
    ushort view_col, csv_probe, csv_start[100], csv_width[100], col_start[101], col_span[101];
    uchar col_rank[101];                     // place from the left of the column that a mark names
    ushort text_row, text_col, text_indent;  // where a line's text begins in a file

    // renderer and viewer
    ushort built_lines, built_width;  // page for which the blocks were made
    ushort btn_handles[3], title_lines, view_line, view_filled, search_back, rerun_mark;
    u32 line_ofs;
    char page_list[40], search_key[100];
    uchar view_count, view_scroll;
    u32 win_first, scan_line, hit_line, hit_row;
    i32 search_pos, title_rect[4], area_rect[4];
    uchar* title_text[20];

    // what the screen engine asks of a run
    ushort list_prompt, own_colours;  // prompt of its list; 1 = the report has its own colours
    i16 use_count;                    // under GBL in_use_lock
    std::atomic<ushort> busy;         // code runs
    u32 scale_1, scale_2;             // picture scale of the report view, second 0 = none
    i16 view_y;                       // vertical origin of the report view
    ushort visited_count;             // links the user has opened
    u64 visited[2000];
};

// The printer definition in force in a workspace and the devices of its till.
struct printers_static {
    MMD *info_MMD, *cur_MMD;
    ushort new_def, open_device, screen_loaded, keep_screen, nav_prompt, key_press, copies, def_loaded, on_setup_screen,
        busy, page_length, page_width, pick_only, phys_top, phys_left, dev_flags, font_size, def_font_size, from_setup,
        landscape_req, lpi, pitch, default_line, by_station, own_line, show_all;
    ushort font_quality, font_width, font_weight;  // 1 to 4; 0 to 9, 5 = normal; 0 to 9, 0 and 5 = normal
    char printer_name[260], device_name[260], description[120], station_id[12], paper_bin[60], font_name[126];
    u32 attributes, screen_check, page_lines, line_chars, saved_lines;
    u32 list_age;    // of the printer list that own_line counts in
    HANDLE printer;  // open printer, 0 = none
    void* info;

    HANDLE pole_port;  // INVALID_HANDLE = none
    ushort pole_cols, pole_rows, receipt_form, drawer_len, pd1_len, pd4_len, pd5_len;
    char pos_printer[40];
    char scan_lead[2], tender_key[2], barcode_prefix[10], barcode_suffix[10];
    ushort scanned_column;  // at a counter, where a code may come without its lead: that of the items; else 0
    uchar drawer_codes[21], pd1_codes[7], pd4_codes[7], pd5_codes[7];
    char pole_idle1[42], pole_idle2[42], pole_last1[42], pole_last2[42];
    char cc_user_id[20], cc_password[20], cc_merchant_id[20], cc_market_type[4], cc_clerk[20], register_id[10],
        cc_amount[24];
};

// A label printer has one behind the other; a sheet with several is larger.
inline bool has_single_labels(const printers_static* printer)
{
    constexpr u32 largest = 500;  // hundredths of an inch
    return printer && printer->page_width && printer->page_width <= largest && printer->page_length <= largest;
}

// With which the till's scanner begins each code, 0 = there is none.
inline char scan_lead_of(const printers_static* printer) { return printer ? printer->scan_lead[0] : char(0); }

#pragma GCC visibility push(default)
extern "C" {

// ---- pagepress: pages
void ini_G_pagepress(void);
void ini_report(void);
void rm_rprint(ushort dbcur, ushort ff);   // 0 an item, 1 ends the page, 2 and starts the next, 3 ends the report
void pt_header(ushort type, ushort keep);  // 0 header, 1 footer, 2 end of the report
void print_page(ushort dbcur, ushort ff, MMD* scratch);
void RejectPage(ushort action);
void clearline(void);
void pagesize(void);  // builds the page buffer anew
void set_pagesize(u32 length, u32 width);
void get_pagesize(u32* length, u32* width);
void set_orig_pagesize(void);
void set_fit_to_page(ushort fit);
void set_txt_y(ushort y);
void get_cpi_lpi(ushort* cpi, ushort* lpi);
ushort get_pix_per_unit(ushort unit);
u32 len_text(ctext text);
void set_report_font(ctext face, ushort size, ctext printer);
void get_report_font(uchar* face, ushort* size);
void get_pg_env_font(uchar* out);  // 60 bytes
void get_hotspot(uchar* out, DMA record, ctext name);
void get_hotspot_ex(uchar* out, DMA record, ctext name, ushort a, ushort b, ushort c);

// ---- pagepress: destinations and documents
void rpt_setup(ctext destination);  // "" asks the user; "P;NAME" a printer, "F;PATH" a file
void rpt_setup_pf(void);            // entry
void say_printer(ctext printer);
uchar* get_current_printer_name(void);
ushort is_printer_selected(void);
void reset_printer(void);
void setup_printer(ushort keep_document);
void end_print(void);
void kill_print(void);
void set_clip_rgn_report(void);
void show_locked_title(ushort flag);

// ---- printers
void ini_G_printers(void);
ushort ptr_select(uchar* text, ushort flags, ushort row, ushort col);  // text: 200 characters, in and out
void ptr_setup(void);                                                  // entry
void getprinter(void);                                                 // entry
void PrinterDirectory(void);                                           // entry
void ptr_set_pagesize(u32 length, u32 width);
ushort set_printer_copies(ushort copies);  // 0 = the printer was made ready anew
void set_copies(ushort copies);
void set_printer_margins(ushort top, ushort left);
void set_landscape(void);
void reset_landscape(void);
ushort is_landscape(void);
ushort is_laser(void);
void release_printer_driver(void);
void pos_setup(PWS* pws);
}
#pragma GCC visibility pop
