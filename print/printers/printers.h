// What the files of this library share: the process's printer list with its lock, and the steps of a printer choice.
#pragma once
#include <string>
#include "accounting.h"
#include "host.h"
#include "keyentry.h"
#include "print.h"
#include "screen.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/printerlist.h"
#include "rec/printers.h"

namespace listed = rec::listed;

enum : u16 {  // how ptr_select looks for the printer
    CHOOSE_IN_USE = 0x02,
    CHOOSE_NAMED = 0x04,
    CHOOSE_OWN = 0x08,
    CHOOSE_CURRENT = 0x10,
    CHOOSE_SAME_DEVICE = 0x20,
    CHOOSE_EXACT = 0x40,
    CHOOSE_TELL = 0x80,
};
enum : u16 { DEVICE_FINE = 0x1, DEVICE_LANDSCAPE = 0x8 };  // dev_flags

template <size_t size>
void put_text(char (&to)[size], ctext from, int most = int(size) - 1)
{
    cpn(from, reinterpret_cast<uchar*>(to), std::min(most, int(size) - 1));
}

// The list belongs to the process. Who holds it may take it again; only the outermost holder gives it back.
class ListLock
{
public:
    ListLock();
    ~ListLock() { release(); }
    void release();
    void take();
    ListLock(const ListLock&) = delete;
    ListLock& operator=(const ListLock&) = delete;

private:
    bool took_ = false;
};

// ---- list.cpp
std::string text_of(MMD* record, int field, u16 line);
u16 lines_of_list();
std::string without_session(std::string name);  // a printer of a remote session has a suffix that changes every time
u16 find_listed(const std::string& device, const std::string& description);  // 0 = none
u16 find_listed_id(u32 id);
void sort_list();               // the current line and that of the workspace stay with their printers
void keep_own_place(PWS* pws);  // after the list was made anew meanwhile
void reload_list();             // by the host, on its own thread
void list_all_stations();       // every definition of the company
void drop_kept_context(u16 line);

// ---- papers.cpp
struct Paper {
    i32 width, length;  // hundredths of an inch
};
constexpr i32 custom_paper = 256;
i32 code_of_paper(i32 width, i32 length);
Paper paper_named(const std::string& name);

// ---- definition.cpp
void load_definition(PWS* pws, bool keep_copies);
void load_bins(PWS* pws);
u32 attributes_of(u32 attributes, i32 pitch, i32 lines_per_inch);  // with the bits of these two
bool open_printer(PWS* pws, u16 line);
struct Sheet {  // hundredths of an inch
    i32 width, length, left, top;
};
bool measure_sheet(const char* device, Sheet& sheet);

// ---- device.cpp
bool apply_choice(PWS* pws, uchar* text, bool refill_form);
void forget_context(PWS* pws);
void turn_next_page(PWS* pws);
std::string full_name(const printers_static& p);  // "description, device"
i32 bin_of(const std::string& device, const std::string& text, i32 preset);

// ---- choice.cpp
enum class Choice { none, failed, ready };  // failed: it is chosen, but can't be reached
Choice select_printer(uchar* text, u16 flags);

// ---- form.cpp: the screen on which a definition is edited
constexpr const char* form_name = "PRINTERS";
namespace on_form  // its prompts
{
enum : u16 {
    typed = 5,  // takes keys that are no text
    all_stations = 7,
    description = 8,
    station = 9,
    printers = 11,
    device = 16,
    hidden = 17,
    top = 18,
    bottom = 19,
    left = 20,
    right = 21,
    is_default = 22,
    copies = 23,
    portrait = 24,
    landscape = 25,
    width = 26,
    length = 27,
    pitch = 28,
    lines_per_inch = 29,
    bold = 30,
    underline = 31,
    italic = 32,
    fit = 33,
    quality = 34,
    font_width = 35,
    font_weight = 36,
    one_pass = 37,
    text_only = 38,
    bin = 39,
    driver = 40,
    font = 42,
    font_size = 43,
    save = 45,
    leave = 46,
    reset = 49,
    last = 51
};
}
struct Kept {  // where a value of the form is kept, in the list and in the company; and its name in the audit log
    u16 prompt;
    int in_list, stored;
    const char* caption;
};
extern const Kept kept_values[19];

bool is_form(const PWS* pws);
std::string shown(u16 prompt);
void show(u16 prompt, const std::string& text);
void prompt_value(u16 prompt);  // paints it
bool is_checked(u16 prompt);
void fill_form(PWS* pws);
void leave_form(PWS* pws);
u32 check_of_form();
u32 attributes_of_form();

// ---- saving.cpp
bool may_administer();
MMD* hold_for_company(u16 record);  // locked; null = somebody else has it, and the user was told
void save_definition(PWS* pws);
void delete_definition(PWS* pws);
void reset_form(PWS* pws);
void follow_company(printers_static& p);  // under the list's lock
u32 new_printer_id();
void put_default_printer(u32 id);  // of this station, 0 = none

// ---- entries of the forms
void papersize_listbox();
void load_checks();
void button_release();
void set_x();
void arrows();
void paint_button_down();
void paint_button_up();
void ptr_enter();
void ptr_leave();
void display_fonts();
void show_font();
void file_fonts();
