// The screen itself: its files, the list and the two buttons.
#include "partnerfeed.h"
#include "accounting.h"
#include "company_files.h"
#include "host.h"
#include "rec/company.h"
#include "rec/one.h"

namespace partnerfeed
{

using namespace document;

// Runs a screen on which files are named and item lines are listed. ini tests the right to start,
// shows the company and leaves the starting values to clear; the other handlers work on the same
// fields through the current PWS. typed_file turns what was typed into a full path, and read_file
// turns a path into text with a newline behind each line, the form that read_rows and read_x12
// take apart.
bool summary_printed = false;

// Two buttons of which one may be on.
constexpr char off[] = "{{b=circle,w.14,d.14}}", on[] = "{{b=circle,w.14,d.14}}{{v3,h-10.5,b=dot_green,w.08,d.08}}";

constexpr Counter next_orders{{"edi", "so"}, {"so", "on"}, {"so", "so"}};

void clear()
{
    // The heading is taken out first, since rcclr empties the fields of the screen and the heading
    // has to outlive that.
    unhelp();
    const std::string heading = text_in(nullptr, header_prompt);
    rcclr(nullptr);
    set(header_prompt, heading.c_str());
    uchar number[102] = "";
    set(next_prompt, next_number(krt_pws()->G_dbapl, next_orders, number, 99));
    set(date_prompt, stodt2000(gbl->G_sys_date));
    set(time_prompt, string_time());
    show_mode(mode_prompt, "Add:");
    for (const u16 button : {shipping_button, receiving_button}) set(button, off);
}

void ini()
{
    PWS* const pws = krt_pws();
    if (!may_start(pws, own_right)) return;
    if (const Record company(rcone(pws->G_dbapl, rec::one::company)); company) title(company);
    clear();
}

void quit()
{
    // The first item line stands for the whole list: where its kind is blank, the screen is left
    // without a question.
    const bool has_lines = !is_blank(text_of(kind_column));
    if (!has_lines || noyes(MSGF_BOX, "!There are item lines!\xFEQuit anyway") & 0xFF) leave_screen(krt_pws());
}

void show_list_total()
{
    i64 total = 0;
    for (u16 line = 1; line <= fdlin(nullptr, amount_column); ++line) total += s8btd(text_of(amount_column, line));
    set(total_prompt, std::to_string(total).c_str());
}

void remove_line()
{
    // One line is taken out of each column from kind to sequence, so that the rest stay side by
    // side. This needs those columns to have consecutive numbers, with nothing between them that
    // isn't part of the list.
    const u16 line = krt_pws()->G_fldlin;
    for (u16 column = kind_column; column <= sequence_column; ++column) fddel(nullptr, column, line);
    show_list_total();
}

void browse_application()
{
    // The name starts out empty and is tested afterwards, so that a browse without a choice leaves
    // the field as it was.
    uchar name[261] = "";
    browse_filename(name, sizeof name - 1, "", 2, "*.*");
    if (!name[0]) return;
    set(orders_prompt, name);
    krt_pws()->G_control |= GC_CHANGED;
}

void print_summary()
{
    cpn("prtedi", krt_pws()->G_arg, 99);
    run();
    summary_printed = true;
}

void toggle_file()
{
    PWS* const pws = krt_pws();
    // A key press names the button by the prompt it was made on, a click by the prompt under the
    // mouse.
    const u16 clicked = pws->G_action == EXIT_CHAR ? pws->G_prompt : pws->G_last_mouse_prompt;
    if (clicked != shipping_button && clicked != receiving_button) return;
    const u16 other = clicked == shipping_button ? receiving_button : shipping_button;
    // The state is kept nowhere but in the text of the button itself: the dot occurs in on and not
    // in off. Clicking the button that is on turns it off, so both may be off at once.
    const bool was_on = text_in(nullptr, clicked).find("dot") != std::string::npos;
    set(clicked, was_on ? off : on);
    if (!was_on) {
        set(other, off);
        prompt(PF_VALUE, other);
    }
    prompt(PF_VALUE, clicked);
}

// ---- What came up

void tell(const std::vector<std::string>& remarks)
{
    // With 15 remarks the first 12 are shown, then "and 3 more".
    constexpr size_t most = 12;
    std::string text;
    for (size_t i = 0; i < std::min(remarks.size(), most); ++i) text += (i ? "\r" : "") + remarks[i];
    if (remarks.size() > most) text += "\rand " + std::to_string(remarks.size() - most) + " more";
    if (!text.empty()) message(MSGF_NOTE | MSGF_LOG, text.c_str());
}

// ---- Files

std::string typed_file(u16 prompt_number, const char* missing)
{
    const std::string name = text_in(nullptr, prompt_number);
    if (name.empty()) {
        go_to(krt_pws(), prompt_number);
        message(MSGF_TIMED, missing);
    }
    return full_path(name);
}

// One that was cut on its way may end in the middle of a quantity.
static bool ends_within_line(const std::string& name)
{
    const HANDLE file = CreateFileA(name.c_str(), FILE_READ, 0, nullptr, FILE_MUST_EXIST, 0, 0);
    // Starts as a line end, so that a file with no last byte to read counts as complete.
    uchar last = '\n';
    u32 got = 0;
    if (pf_seek(file, -1, 2) >= 0) ReadFile(file, &last, 1, &got, nullptr);
    CloseHandle(file);
    return last != '\n' && last != '\r';
}

bool read_file(const std::string& name, const char* not_found, std::string& text)
{
    constexpr size_t largest = 64 << 20;
    SEQ* const file = sopenr(name.c_str());
    if (!file) {
        message(MSGF_TIMED, not_found);
        return false;
    }
    // One buffer for each thread, which the next call overwrites; each line is copied into the
    // text before the next is read.
    static thread_local uchar line[4096];
    while (text.size() < largest && sreadl(file, line, sizeof line - 1) >= 0)
        text += reinterpret_cast<char*>(line) + std::string("\n");
    sclose(file);
    // Each line got a newline above, even one that had none in the file. Taking the last one away
    // lets read_rows see that the text stops within a line, by which it finds a file that was cut
    // off.
    if (!text.empty() && ends_within_line(name)) text.pop_back();
    if (text.size() < largest) return true;
    message(MSGF_NOTE | MSGF_LOG, "This file is too large to be one of a partner. Nothing was read.");
    return false;
}

}  // namespace partnerfeed
