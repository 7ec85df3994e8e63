// Reports on their way to paper, screen and files.
#include "exports.h"
#include "internal.h"

void check_dup_filename();
void print_file_continue();
void print_file_quit();
void load_disk_report();
void process_altkeys();

// Reports of earlier years call these; there is nothing left to do.
static void align() {}
static void set_printer() {}
static void ptr_test() {}
static void idle_refresh() {}
static void zel_bmp() {}

static const krt_export table[] = {
    SERVICE(1, rm_rprint),
    SERVICE(2, set_pagesize),
    ENTRY(3, reset_printer),
    ENTRY(4, pagesize),
    SERVICE(5, pt_header),
    ENTRY(6, align),
    SERVICE(7, rpt_setup),
    SERVICE(8, say_printer),
    ENTRY(9, set_printer),
    ENTRY(10, rpt_setup_pf),
    SERVICE(11, is_printer_selected),
    ENTRY(12, noerrormsg_on),
    ENTRY(13, noerrormsg_off),
    SERVICE(14, get_pagesize),
    ENTRY(15, ptr_test),
    ENTRY(16, kill_print),
    ENTRY(17, clearline),
    ENTRY(18, set_orig_pagesize),
    ENTRY(19, idle_refresh),
    SERVICE(20, set_report_font),
    SERVICE(21, get_pix_per_unit),
    SERVICE(22, get_report_font),
    SERVICE(23, len_text),
    ENTRY(24, zel_bmp),
    SERVICE(25, get_hotspot),
    SERVICE(26, get_current_printer_name),
    ENTRY(27, set_clip_rgn_report),
    SERVICE(28, setup_printer),
    SERVICE(29, get_cpi_lpi),
    SERVICE(30, set_txt_y),
    SERVICE(31, get_pg_env_font),
    SERVICE(32, ptr_select),
    ENTRY(33, end_print),
    SERVICE(34, get_hotspot_ex),
    ENTRY(35, ini_report),
    SERVICE(36, set_fit_to_page),
    ENTRY(37, ini_G_pagepress),
    SERVICE(38, print_page),
    SERVICE(39, show_locked_title),
    SERVICE(40, RejectPage),
    ENTRY(41, check_dup_filename),
    ENTRY(42, print_file_continue),
    ENTRY(43, print_file_quit),
    ENTRY(44, load_disk_report),
    ENTRY(45, process_altkeys),
};
EXPORTS("pagepress", 78, 78, table)
