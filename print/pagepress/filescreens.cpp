// The screens that ask for a report's file. Their answers go to the report that opened them.
#include "internal.h"

namespace
{

enum { file_name = 3, how = 4, as_csv = 5, status = 6, answer = 8 };  // prompts of these screens

run_static* report_of(const PWS* pws)
{
    const PWS* parent = pws->parentPWS;
    return parent ? parent->stt : nullptr;
}

void show(u16 place, ctext text)
{
    fdputf(nullptr, place, 1, text);
    const AtPrompt here(krt_pws(), place, 1);
    prompt(PF_REPAINT | PF_VALUE, place);
}

// A name alone stands in the company's folder: nobody has to read where that is.
std::string short_name(const std::string& path)
{
    const std::string name = path.substr(path.find_last_of("\\/:") + 1);
    return full_path(name) == path ? name : path;
}

bool is_yes(u16 place) { return (*fdget(nullptr, place, 1) & ~0x20) == 'Y'; }

bool tell_status()
{
    const bool exists = slookup(full_path(std::string(ctext(fdget(nullptr, file_name, 1)).line())).c_str());
    show(status, exists ? "This file exists and will be overwritten" : "New file will be created");
    return exists;
}

}  // namespace

void load_disk_report()
{
    constexpr u16 first = 7;
    PWS* pws = krt_pws();
    if (const run_static* r = report_of(pws)) show(file_name, short_name(r->out_path).c_str());
    if (cmpbn(pws->ScreenName, "PRINTTOFILE")) show(how, "Y");  // opened in its program, unless the user says no
    tell_status();
    pws->G_control |= GC_STAY;
    pws->G_prompt = first;
}

void check_dup_filename()
{
    PWS* pws = krt_pws();
    const std::string typed(ctext(fdget(nullptr, file_name, 1)).line());
    const bool is_text = !cmpbn(pws->ScreenName, "PRINTTOFILE"), is_sheet = !cmpbn(pws->ScreenName, "PRINTTOEXCEL");
    const bool is_csv = is_yes(as_csv);
    const char* extension = is_csv ? ".csv" : is_text ? ".TXT" : is_sheet ? ".htm" : ".HTM";
    std::string name = typed;
    std::erase(name, '"');  // as it will be written
    if (!name.empty()) name = with_extension(std::move(name), extension, is_sheet || is_csv);
    if (name != typed) show(file_name, name.c_str());
    if (tell_status()) message(0, "This file exists and will be overwritten");
}

void print_file_quit()
{
    fdputf(nullptr, answer, 1, "Q");
    if (run_static* r = report_of(krt_pws())) r->query_key = 'Q';
}

void print_file_continue()
{
    fdputf(nullptr, answer, 1, "");
    run_static* r = report_of(krt_pws());
    if (!r) return;
    std::string name(ctext(fdget(nullptr, file_name, 1)).line());
    std::erase(name, '"');  // it will stand in a command line
    cpn(name.c_str(), reinterpret_cast<uchar*>(r->out_path), 259);
    r->fit_mode = char(*fdget(nullptr, how, 1) & ~0x20);
    r->to_csv = is_yes(as_csv);
    r->query_key = 'C';
}

// Alt+C and Alt+P press the buttons; the same letters alone belong to a file's name.
void process_altkeys()
{
    constexpr u16 with_alt = 4;
    PWS* pws = krt_pws();
    const bool is_alt = pws->G_alt_down.exchange(0) || (pws->kctrl & with_alt);
    if (!pws->kchar) {
        pws->altchars_allowed = 1;
        return;
    }
    const u16 key = pws->kchar | 0x20;
    if (!is_alt || (key != 'c' && key != 'p')) return;
    pws->G_5control &= ~GC5_KEY_TO_SCREEN;
    fdputf(nullptr, answer, 1, key == 'c' ? "Q" : "");
    set_function(key == 'c' ? KEY_QUIT : KEY_FILE);
}
