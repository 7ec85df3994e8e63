// What the files of this library share: a report's pages on their way to paper, screen and files.
#pragma once
#include <algorithm>
#include <string>
#include <vector>
#include "company_files.h"
#include "guards.h"
#include "keyentry.h"
#include "print.h"
#include "screen.h"

enum : u32 {                  // pg_flags, and their copy page_flags
    PG_KEEP_BLANKS = 0x1,     // at the end of lines
    PG_QUIET = 0x2,           // tells nothing of its destination and progress
    PG_ONE_PLACE = 0x4,       // can't be sent elsewhere from the viewer
    PG_NO_SCREEN = 0x8,       // goes to paper only
    PG_BOX_STAYS = 0x10,      // second form of the questions
    PG_NO_CANCEL = 0x20,      // no button to cancel it
    PG_SHEETS = 0x40,         // each begins with a heading of its own, also in files
    PG_INCHES = 0x80,         // positions are inches
    PG_MILLIMETRES = 0x100,   // or millimetres
    PG_UNITS_DOWN = 0x200,    // lines, too; items may stand below the page length
    PG_PLAIN = 0x400,         // text in columns of characters
    PG_NO_PREFIX = 0x800,     // column 0 needs no position
    PG_OWN_LINES = 0x1000,    // its lines place themselves
    PG_CARET_BLANK = 0x2000,  // "^" prints as a blank
    PG_FILE_ONLY = 0x8000,    // a finished file isn't opened in its program
};

constexpr u32 most_lines = 100, most_width = 4000;               // of a page
constexpr u32 lines_below = 50;                                  // room under it for items that stand lower
constexpr u32 window_lines = 250;                                // what the read buffer holds
constexpr uchar cell_begin = 254, cell_end = 253;                // around each text on its way to a file
constexpr char typed_open = 30, typed_close = 31;                // braces that people typed, until the line is written
constexpr ushort abandoned_by_fault = 1, abandoned_by_user = 3;  // ptr_abort

// fit_mode of a report that is one long page, in a spreadsheet or a file
constexpr char heading_once = 'X', heading_printed = 'x', lines_alone = 'Y';
constexpr char sheets_joined = 's';  // with PG_SHEETS: one behind the other

// One report run: what nearly every function here needs.
struct Report {
    explicit Report(PWS* p) : pws(p), r(*p->stt), env(*reinterpret_cast<pg_env*>(p->stt->env_MMD->MMD_buf)) {}
    PWS* pws;
    run_static& r;
    pg_env& env;

    bool on_printer() const { return r.to_printer && pws->G_printerDC; }
    bool is_quiet() const { return env.pg_flags & PG_QUIET; }
    bool is_print_thread() const { return r.ptr_thread_on && r.ptr_thread_id == GetCurrentThreadId(); }
};
inline bool has_report(const PWS* pws) { return pws->stt && pws->stt->env_MMD; }

inline bool is_open(HANDLE file) { return file && file != INVALID_HANDLE; }
void close_file(HANDLE& file);

// Whoever waits for another thread must not keep it from drawing.
void free_drawing(PWS* pws);

// ---- page.cpp: the page buffer, and measures of the device
void build_page(Report& p, u32 lines, u32 width);
u32 screen_dots(PWS* pws, i32 which);
u32 printer_dots(const PWS* pws, i32 which);
void measure_units(Report& p);   // pixels of a column and of a line
void measure_device(Report& p);  // the same for the destination as it is now
void refresh_layout(PWS* pws);
void forget_columns(run_static& r);  // of files with cells
void begin_table(run_static& r);     // the same behind another one, in the same file

// ---- spool.cpp
void spool_page(PWS* pws);
void end_spool(PWS* pws);  // the report has ended: returns when all of it is out
void wait_for_pages(Report& p);

// ---- destination.cpp
void leave_pdf_printer(const Report& p);  // the next paper goes where it did
void back_to_printer(Report& p);          // behind a report that went into a file
// Makes the numbered file that was offered, empty; the next free one when another station has taken it meanwhile.
void claim_number(run_static& r);
std::string with_extension(std::string name, const char* extension, bool always);

// ---- document.cpp
extern bool pdf_ini_off;       // the PDF printer's settings are left alone
void end_document(Report& p);  // with what is open of it
void abandon_document(Report& p);
std::string title_of(PWS* pws);  // of the report, as its window has it
std::string job_of(PWS* pws);    // a line for messages: the report and its printer

// ---- render.cpp
void render_page(Report& p, MMD* scratch);  // the one in the read buffer
void finish_output(Report& p);              // behind the last one
void strip_markup(uchar* text);
void dest_buttons();
void okcancel_buttons();
void say(ctext text);  // as status; this one stays, so it is painted even when others were there a moment ago
void say_finished(Report& p);
void remove_cancel_button(Report& p);
bool is_cancelled(Report& p);  // asks also the user

// ---- letters.cpp
void narrow_letters(Report& p, const pcoord& box);  // until the columns of the page have room for them
// The same for lines on the screen; from the pitch of those before, which it answers anew.
u32 narrow_letters_shown(Report& p, const pcoord& box, const std::vector<std::string>& lines, u32 before);

// ---- viewer.cpp
void view_report(Report& p, MMD* scratch);

// ---- columns.cpp: values of files that have cells
void place_in_file(Report& p, std::string text);
std::string as_cells(Report& p, const std::string& line);             // of a line, also when it was made for paper
void learn_columns(Report& p, const std::vector<std::string>& page);  // from its lines
enum : ushort { no_table, columns_known, next_table };                // col_frozen

// ---- cells.cpp: the texts of a line in a file. Marks keep each of them with its place until the line is written.
enum class Joint : char {
    own_place,  // a blank at least stands before it
    item,       // of a report that may join it to the one before
    goes_on     // directly behind the text before
};
enum class Edge : char { left, right, middle };  // of a text: the one that stands in its column, whatever its length
struct Text {
    i32 column;
    std::string_view text;
    Joint joint = Joint::own_place;
    Edge edge = Edge::left;
    uchar least_width = 0;  // of its column, as the report has it
    bool in_heading = false, begins_sheet = false;
    i32 end() const { return column + i32(text.size()); }
    i32 place() const
    {
        return edge == Edge::left ? column : edge == Edge::right ? end() - 1 : column + i32(text.size()) / 2;
    }
};
std::string with_marks(const Text& text);
std::vector<Text> texts_in(std::string_view line);  // by their places
std::string laid_out(const std::vector<Text>& texts);
inline bool has_marks(std::string_view line) { return line.find(char(cell_begin)) != line.npos; }

// ---- separated.cpp: comma-separated values
void learn_separated(run_static& r, const std::vector<std::string>& lines);  // from a whole page of cells
std::string csv_line(run_static& r, std::string_view line);

// ---- files.cpp
void write_line(Report& p, std::string line, MMD* row);
void end_file(Report& p);
void close_output(run_static& r);
// A report that takes the place of an older file is written beside it, and replaces it when it is whole.
void open_output(run_static& r);
void drop_output(run_static& r);                           // closed; an older file stays
std::string text_line(const Report& p, std::string line);  // positions become blanks
void tell_pdf(const run_static& r);                        // where it lies

// ---- handoff.cpp
void hand_on(Report& p);
