// The form on which a user designs a report. What it remembers belongs to its workspace, so that several may be open.
#pragma once
#include "generator.h"

struct Designer {
    std::string path, text_on_file;  // of the report as this form last saw it on the disk
    std::string text_run;            // that everybody runs under its name, as far as this form knows
    bool is_started = false, has_changed = false, is_from_file = false;
    bool began_here = false;                // not taken from a file, though it may have been kept since
    std::vector<std::string> files;         // reports in the folder, by name
    size_t position = 0;                    // of the shown one, from 1; 0 = none
    std::string kept_text;                  // that clearing leaves
    std::string right;                      // that was put in where the user had left it out
    size_t copied = 0;                      // subtotal to paste
    u32 column_offset = 0, row_offset = 0;  // of the page's picture
    u16 w1 = 0, w2 = 0;                     // where that stands
    std::string picked_file;
    std::string last_typed;
    u16 last_prompt = 0, last_page = 0;
    struct {
        u16 prompt = 0, line = 0;
        std::string stood;
    } refused;  // data that nobody understands, and those that it has replaced
    bool shows_launch = false, has_launch = false;  // the launch screen is being looked at
};
Designer& designer();
bool is_designing();  // the form has started on this screen
void forget_designer();

// Between the form and a report. The field being typed counts as it stands.
Definition report_on_form();
void take_shown_subtotal(Lines& into);
void show_report(const Definition& report);
void show_lines(u16 prompt, const std::string& whole);
std::string line_on_form(u16 prompt, u16 line = 1);
void tell(const std::string& text);
void go_to_complaint(const Complaint& complaint);

// A list is run by the name of its file: what was typed up to the first point, without the signs that no file bears.
std::string name_as_run(const std::string& typed);
std::string folder_on_form();
std::string report_path(const std::string& folder, const std::string& name, const char* extension);
bool load_report(const std::string& path, std::string& text);
std::string save_report(const std::string& path, const std::string& text);  // why it could not be saved

void store_shown_subtotal();
void place_questions_on_form();
void show_subtotal(size_t number);
void paint_picture();

// ---- What screens call
extern "C" {
void ini_G_reportsmith();
void setkey();
void clear();
void next();
void previous();
void group();
void delet();
void quit();
void file();
void did_it_change();
void working_dir();
void change_margins();
void drag_page();
void paint_page();
void plus_minus();
void doldol_res();
void get_subtot();
void test_compil();
void paint_help();
void enter_help();
void show_screen();
void load_screen();
void prompt_action();
void filename();
void nextpage();
void pg_updn();
void chk_row_col();
void did_help_chg();
void resolve_index();
void idle_paint();
void drag_window();
void arrow_keys();
void load_sample_screen();
void green_dot();
}
