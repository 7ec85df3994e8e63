// Where a report goes: asked or told, with the names of its files and the size of its page.
#include "internal.h"
#include "new_files.h"
#include "plain_text.h"

using std::string, std::string_view;

bool pdf_ini_off;

void ini_G_pagepress()
{
    version_error("9.0(A)", "PAGEPRESS");
    uchar wanted[100] = {};
    pdf_ini_off = (get_pref(nullptr, 0, "PDF995 INI FILE", wanted)[0] & ~0x20) == 'N';
}

string with_extension(string name, const char* extension, bool always)
{
    const size_t file = name.find_last_of("\\/:") + 1, point = name.rfind('.');
    const bool has = point != name.npos && point >= file;
    if (has && !always) return name;
    return (has ? name.substr(0, point) : name) + extension;
}

namespace
{

// The company's own defaults for reports, in its record 10.
enum { company_defaults = 10, company_values = 2, company_font = 50, company_font_size = 51, company_file = 55 };

string company_value(u16 line)
{
    const Record record(rcone(get_thread_dbcur(), company_defaults));
    return record ? string(ctext(fdget(record, company_values, line)).line()) : string();
}

// ---- the argument: letters, and names behind ";"

struct Request {
    string letters, printer, file;

    explicit Request(ctext text) : letters(text.line().substr(0, 199))
    {
        for (size_t mark; (mark = letters.find(';')) != string::npos;) {
            size_t kind = mark;
            while (kind && letters[kind - 1] == ' ') --kind;
            const bool names_printer = kind && (letters[kind - 1] & ~0x20) == 'P';
            string value = letters.substr(mark + 1);
            value.erase(0, std::min(value.find_first_not_of(' '), value.size()));
            letters.erase(mark);
            // A printer is named by its description, a comma and the name that the machine has for it.
            const size_t comma = names_printer ? string::npos : value.find(',');
            if (comma != value.npos) {
                letters += value.substr(value.find_first_not_of(' ', comma + 1) == value.npos
                                            ? value.size()
                                            : value.find_first_not_of(' ', comma + 1));
                value.erase(comma);
            }
            (names_printer ? printer : file) = value;
        }
    }
};

// ---- names of files

bool is_there(const string& name) { return GetFileAttributesA(name.c_str()) != u32(-1); }

string documents_folder()
{
    constexpr i32 personal = 5;
    char path[261] = {};
    SHGetFolderPathA(0, personal, 0, 0, path);
    string folder = path;
    if (folder.size() == 1) folder += ':';
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    return folder;
}

string pdf_folder()
{
    uchar set[261] = {};
    string folder(ctext(get_pref(nullptr, -1, "PDF FOLDER", set, 259)).line());
    const string name = capitals(folder);
    for (const char* usual : {"MY DOCUMENTS", "MY_DOCUMENTS", "MYDOCUMENTS"})
        if (name.find(usual) != name.npos) folder.clear();
    if (folder.empty()) return documents_folder();
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    return folder;
}

// The first number that no file has yet; nor has another report that is about to write its own.
string free_name(const string& folder, const char* stem, const char* extension, const char* other = nullptr)
{
    static i32 lock;
    static string given[16];
    static u32 next;
    const LockWord guard(lock);
    for (u32 n = 1; n <= 99999; ++n) {
        char number[8];
        std::snprintf(number, sizeof number, "%05u", n);
        string name = folder + stem + number + extension;
        if (is_there(name) || (other && is_there(folder + stem + number + other)) ||
            std::find(std::begin(given), std::end(given), name) != std::end(given))
            continue;
        return given[next++ % std::size(given)] = name;
    }
    message(MSGF_LOG, ("Can't create " + folder + stem + "00001" + extension).c_str());
    return folder + stem + "00001" + extension;
}

void set_path(run_static& r, string name)
{
    std::erase(name, '"');  // it will stand in the command line of the program that opens it
    cpn(name.c_str(), reinterpret_cast<uchar*>(r.out_path), 259);
}

string text_file_name(const run_static& r, const string& asked)
{
    string name = !asked.empty() ? asked : r.out_path;
    if (name.find("\\varno_") != name.npos) name.clear();  // a PDF file or table that was made before
    if (name.empty()) name = company_value(company_file);
    if (name.empty()) name = "REPORT.TXT";
    return full_path(name);
}

}  // namespace

void claim_number(run_static& r)
{
    const string path = r.out_path;
    const size_t name = path.rfind("\\varno_"), number = path.rfind('_') + 1, point = path.rfind('.');
    if (name == path.npos || point == path.npos || point < number) return;
    for (int tries = 0; tries < 100 && !pf_new_file(r.out_path) && is_there(r.out_path); ++tries)
        set_path(r,
                 free_name(path.substr(0, name), path.substr(name, number - name).c_str(), path.substr(point).c_str()));
}

namespace
{

// ---- the screens that ask for a file; their functions leave the answers here

enum class Answer { goes_on, quits };

Answer ask_file(Report& p, const char* name)
{
    PWS* pws = p.pws;
    const Keep action(pws->G_action);
    const Keep key(pws->G_lastkey);
    const string before = p.r.out_path;
    p.r.query_key = 'Q';  // unless it is confirmed
    screen(SCREEN_BY_NAME | SCREEN_WAIT, 0, 0, name);
    if (p.r.query_key != 'Q') return Answer::goes_on;
    set_path(p.r, before);
    return Answer::quits;
}

void abandon(Report& p)
{
    p.r.ptr_abort = abandoned_by_fault;
    p.r.run_guard = 0;
    p.r.to_file = p.r.to_excel = p.r.to_word = 0;
    if (p.is_print_thread()) return;  // the viewer goes on
    p.pws->G_control |= GC_STAY;
    stop_funcs();  // the next one would run the report
}

bool create_file(Report& p)
{
    run_static& r = p.r;
    set_path(r, full_path(r.out_path));
    open_output(r);
    if (!is_open(r.out_file)) {
        r.out_file = INVALID_HANDLE;
        return false;
    }
    r.to_file = 1;
    r.too_long_said = 0;
    cpn(r.out_path, reinterpret_cast<uchar*>(r.ptr_name), 63);
    return true;
}

void say_bad_path() { message(MSGF_ERROR, "File path or directory error.\nClick [OK] to type correct path."); }

bool to_text_file(Report& p, const string& asked)
{
    set_path(p.r, text_file_name(p.r, asked));
    if (!asked.empty() && create_file(p)) return true;
    for (bool refused = !asked.empty();; refused = true) {
        if (refused) say_bad_path();
        if (gbl->quit == 3 || ask_file(p, "printtofile") == Answer::quits) return false;
        if (create_file(p)) return true;
    }
}

bool to_table(Report& p, bool spreadsheet)
{
    run_static& r = p.r;
    r.to_csv = 0;
    set_path(r, free_name(documents_folder(), spreadsheet ? "\\varno_excel_" : "\\varno_word_", ".htm", ".csv"));
    const string offered = r.out_path;
    do {
        r.fit_mode = 'Y';  // opened in its program, unless the user says no
        if (gbl->quit == 3 || ask_file(p, spreadsheet ? "printtoexcel" : "printtoword") == Answer::quits) {
            abandon(p);
            return false;
        }
        if (spreadsheet)
            set_path(r, with_extension(r.out_path, r.to_csv ? ".csv" : ".htm", true));
        else
            set_path(r, with_extension(r.out_path, ".HTM", false));
        if (r.fit_mode == 'Y')
            p.env.pg_flags &= u16(~PG_FILE_ONLY);
        else
            p.env.pg_flags |= PG_FILE_ONLY;
        if (with_extension(r.out_path, "", true) == with_extension(offered, "", true)) claim_number(r);
    } while (!create_file(p) && (say_bad_path(), true));
    r.col_mode = !r.to_csv;
    r.to_excel = spreadsheet;
    r.to_word = !spreadsheet;
    r.fit_mode = spreadsheet ? heading_once : 'N';
    p.env.sheet_out = spreadsheet;
    return true;
}

// ---- printers

constexpr u16 by_name = 0x4, usual_one = 0x8, current_one = 0x10, tells_missing = 0x80, names_pdf = 0x100;

bool is_pdf_value(const string& value) { return capitals(value + ",").find("PDF,") != string::npos; }

bool opens_device(const Report& p, char letter)
{
    const PWS* pws = p.pws;
    if (p.r.to_email || p.r.to_pdf || u16(pws->G_lastkey) == KEY_PRINT) return true;
    return (letter == 'P' && !(pws->G_10control & GC10_DEST_DIALOG)) || !cmpbn(pws->ScreenName, "ENCRYPT");
}

// The printer that makes PDF files: a definition named "PDF", else what the machine calls so.
string pdf_printer()
{
    enum { description = 1, device = 3 };  // of the list of printers
    string found;
    for (u16 line = 1; gbl->printer_list && *fdget(gbl->printer_list, device, line); ++line) {
        if (!cmpbn(fdget(gbl->printer_list, description, line), "PDF")) return "PDF";
        const string name(ctext(fdget(gbl->printer_list, device, line)).line());
        if (found.empty() && capitals(name).find("PDF") != string::npos) found = name;
    }
    return found.empty() ? "PDF" : found;
}

bool choose_printer(Report& p, const Request& request, char letter)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    if (!pws->ptrs) ini_G_printers();
    printers_static& printers = *pws->ptrs;
    const bool wants_pdf = r.to_pdf || r.to_email;
    const string wanted = request.printer.empty() && wants_pdf ? pdf_printer() : request.printer;
    r.doc_name[0] = 0;
    const u16 how = !wanted.empty()                                ? u16(by_name | (wants_pdf ? tells_missing : 0))
                    : r.reprint                                    ? current_one
                    : letter == 'D' || (p.env.pg_flags & PG_QUIET) ? usual_one
                                                                   : u16(0);
    printers.open_device = opens_device(p, letter);
    uchar name[201] = {};
    cpn(wanted.c_str(), name, 199);
    if (!ptr_select(name, u16(r.select_flags | how), 0, 0)) {
        *name = 0;
        if (wants_pdf || !ptr_select(name, u16(r.select_flags | usual_one), 0, 0)) return false;
    }
    // A printer that isn't there leaves the one that was in use: paper is no PDF file.
    if (wants_pdf && capitals(string(ctext(name).line()) + printers.device_name).find("PDF") == string::npos)
        return false;
    cpn(name, reinterpret_cast<uchar*>(r.ptr_name), 63);
    r.to_printer = printers.open_device || r.to_printer;
    if (!wants_pdf && !is_pdf_value(request.printer) && capitals(printers.printer_name).find("PDF") == string::npos)
        return true;
    r.to_pdf = 1;
    if (letter != 'F') set_path(r, free_name(pdf_folder(), "\\varno_pdf_", ".pdf"));
    cpn(r.out_path, reinterpret_cast<uchar*>(r.doc_name), 129);
    return true;
}

// ---- the page of the destination

enum { def_length = 5, def_width = 6, def_font = 7, def_font_size = 8 };  // of a printer's definition

u32 definition_value(const PWS* pws, i32 field)
{
    const MMD* definition = pws->ptrs ? pws->ptrs->cur_MMD : nullptr;
    return definition ? u32(std::max(sbtol(fdget(pws->ptrs->cur_MMD, field, 1)), 0)) : 0;
}

void take_length(Report& p, u32 lines)
{
    p.env.pg_length = u16(std::min(lines, most_lines));
    p.env.ftr_line = u16(p.env.pg_length - std::min(p.r.base_ftr, p.env.pg_length));
}

void take_font_of_printer(Report& p)
{
    const auto take = [&env = p.env](const string& face, i32 size) {
        if (!face.empty()) cpn(face.c_str(), reinterpret_cast<uchar*>(env.pg_font), 31);
        if (size > 0) env.pg_font_size = u16(size);
    };
    take(company_value(company_font), sbtol(company_value(company_font_size).c_str()));
    if (p.pws->ptrs && p.pws->ptrs->cur_MMD)
        take(string(ctext(fdget(p.pws->ptrs->cur_MMD, def_font, 1)).line()),
             i32(definition_value(p.pws, def_font_size)));
}

void take_page_of_printer(Report& p)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    take_font_of_printer(p);
    const u32 length = definition_value(p.pws, def_length);
    if (length == 6600) {
        if (!r.base_lines) r.base_lines = 66;
        if (!r.base_bottom) r.base_bottom = 66;
    } else if (length) {
        take_length(p, length / 100);
    }
    if (!env.pg_wide) env.pg_wide = u16(std::min(definition_value(p.pws, def_width) / 100, most_width));
}

void settle_page(Report& p)
{
    run_static& r = p.r;
    pg_env& env = p.env;
    if (!env.pg_length) {
        const u32 length = definition_value(p.pws, def_length) / 100;
        if (length && length != 66)
            take_length(p, length);
        else
            env.pg_length = r.base_lines ? r.base_lines : 66;
    }
    if (!env.ftr_line) env.ftr_line = r.base_bottom ? r.base_bottom : env.pg_length;
    if (!env.pg_wide) env.pg_wide = r.base_width;
    r.pg_bottom = env.ftr_line = std::min(env.ftr_line, env.pg_length);
}

// ---- the question

char ask_destination(Report& p, const string& offered)
{
    run_static& r = p.r;
    const auto is_offered = [&offered](char c) { return offered.find(c) != string::npos; };
    r.query_key = !r.to_screen && is_offered('S') ? 'S' : is_offered('P') ? 'P' : 'F';
    string keys;
    for (const char c : {'F', 'P', 'S'})
        if (is_offered(c)) keys += c;
    if (keys == "PS") keys = "SP";
    cpn(keys.c_str(), reinterpret_cast<uchar*>(r.dest_keys), 7);
    const Keep callback(p.pws->G_button_callback, &dest_buttons);
    uchar reply[2] = {uchar(r.query_key), 0};
    const u32 stays = p.env.pg_flags & PG_BOX_STAYS ? MSGF_BOX : 0;
    const bool all = keys.size() == 3;
    query(MSGF_BUTTONS | MSGF_PIXELS | MSGF_PLACED | MSGF_PRESET | stays, " Send Report To: *", all ? 160 : 14,
          all ? 260 : 323, reply, 1, keys.c_str());
    return char(*reply);
}

// The kinds that the letters offer, and the one letter that settles it.
char wanted_kind(Report& p, Request& request, char& letter, u16& slot)
{
    string offered;
    for (const char c : capitals(request.letters.substr(0, 2))) {
        if (c == '0') offered += "FSP";
        if (c >= '1' && c <= '5') slot = u16(c - '0'), offered += 'P';
        if (strchr("DEAFPSWX", c) && c) letter = c, offered += strchr("DEA", c) ? 'P' : c;
        if (c == 'E') p.r.to_email = p.r.to_pdf = 1;
        if (c == 'A') p.r.to_pdf = 1;
    }
    if (p.env.pg_flags & PG_NO_SCREEN) std::replace(offered.begin(), offered.end(), 'S', 'P');
    std::sort(offered.begin(), offered.end());
    offered.erase(std::unique(offered.begin(), offered.end()), offered.end());
    if (letter == 'D') return 'P';
    if (letter == 'S' && offered.find('P') != string::npos) letter = 'P';
    return offered.size() > 1 ? ask_destination(p, offered) : offered.empty() ? '\0' : offered[0];
}

void choose(Report& p, Request request)
{
    PWS* pws = p.pws;
    run_static& r = p.r;
    const u16 printer_before = r.to_printer, screen_before = r.to_screen;
    r.to_pdf = r.to_email = 0;
    close_file(r.out_file);
    char letter = 0;
    u16 slot = 0;
    const char kind = wanted_kind(p, request, letter, slot);
    if (!kind) return abandon(p);  // left with Esc
    r.to_printer = r.to_screen = r.to_file = 0;
    r.to_csv = r.col_mode = r.to_word = r.to_excel = p.env.sheet_out = 0;
    bool chosen = true;
    if (kind == 'S') {
        r.to_screen = 1;
        r.view_open = 0;
        cpn("Screen", reinterpret_cast<uchar*>(r.ptr_name), 63);
    } else if (kind == 'F') {
        if (!to_text_file(p, request.file)) return abandon(p);
        if (!r.to_csv && capitals(r.out_path).ends_with(".PDF")) {  // readers of such files open no text
            drop_output(r);                                         // its printer makes it anew, if pages come
            r.to_file = 0;
            r.to_pdf = 1;
            chosen = choose_printer(p, request, kind);
            if (chosen) take_page_of_printer(p);
        } else {
            r.fit_page = r.condensed = 0;
            r.text_layout = 1;
            cpn("COURIER NEW", reinterpret_cast<uchar*>(p.env.pg_font), 31);
        }
    } else if (kind == 'X' || kind == 'W') {
        if (!to_table(p, kind == 'X')) return;
    } else if (slot) {
        static constexpr const char* ports[] = {"LPT1", "LPT2", "LPT3", "COM1", "COM2"};
        cpn(ports[slot - 1], reinterpret_cast<uchar*>(r.port_name), 79);
        uchar name[201] = {uchar('0' + slot)};
        r.to_printer = slot;
        if (pws->G_6control & GC6_OPEN_PORT) {
            r.out_file = open_file(r.port_name, 36);
            r.to_file = is_open(r.out_file);
        } else if (const u16 given = ptr_select(name, 2, 0, 0)) {
            r.to_printer = given;
        }
    } else {
        chosen = choose_printer(p, request, letter);
        if (chosen) take_page_of_printer(p);
    }
    if (!chosen) {
        const bool no_pdf = r.to_pdf || r.to_email;
        r.to_printer = request.printer.empty() && !no_pdf ? printer_before : u16(0);
        r.to_screen = screen_before;
        r.to_pdf = r.to_email = 0;
        if (no_pdf) r.ptr_abort = abandoned_by_fault;
    }
    if (!(p.env.pg_flags & PG_QUIET) && !r.to_screen) say_printer(r.ptr_name);
    r.dest_bits = u16((r.to_printer && pws->G_printerDC ? 1u << std::min<u32>(r.to_printer, 5) : 0) |
                      (r.to_screen ? 1 : 0) | (r.to_file ? 0x40 : 0));
}

}  // namespace

void leave_pdf_printer(const Report& p)
{
    if (p.pws->ptrs) p.pws->ptrs->own_line = gbl->ptr_number;
}

void back_to_printer(Report& p)
{
    run_static& r = p.r;
    close_output(r);
    r.to_file = r.to_csv = r.col_mode = r.to_excel = r.to_word = r.to_email = r.to_pdf = 0;
    r.text_layout = r.fit_mode = 0;
    r.pg_bottom = p.env.ftr_line;  // a file that is one page has no feet; sheets do
    p.env.sheet_out = 0;
    uchar name[201] = {};
    if (!p.pws->ptrs) ini_G_printers();
    p.pws->ptrs->open_device = 0;
    *p.env.pg_font = 0;  // text files have their own
    if (!ptr_select(name, usual_one, 0, 0)) return;
    take_font_of_printer(p);
    cpn(name, reinterpret_cast<uchar*>(r.ptr_name), 63);
    if (!p.is_quiet()) say_printer(name);
}

void rpt_setup(ctext text)
{
    PWS* pws = krt_pws();
    ini_G_pagepress();
    if (!has_report(pws)) ini_G_run();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    const bool between_reports = !p.is_print_thread();  // else the viewer asks, and the report still writes its pages
    if (between_reports) {
        wait_for_pages(p);
        if (r.doc_open) end_document(p);
        p.env.page = 1;
        r.fit_mode = 0;
    }
    const Request request(text);
    const string& letters = request.letters;
    if (!letters.empty() && letters[0] != ' ' && letters != "-") {
        r.out_pageno = 0;
        if (between_reports && r.landscape_set) reset_landscape();
        choose(p, request);
    }
    if (between_reports) {
        settle_page(p);
        if (!(pws->G_12control & GC12_KEEP_PAGE_BLOCKS)) build_page(p, p.env.pg_length, p.env.pg_wide);
    }
    refresh_layout(pws);
}

void rpt_setup_pf()
{
    PWS* pws = krt_pws();
    if (ck_required()) return stop_funcs();
    if (!has_report(pws)) ini_G_run();
    if (!has_report(pws)) return;
    Report p(pws);
    run_static& r = p.r;
    r.page_flags = p.env.pg_flags;
    if ((pws->G_arg[0] & ~0x20) == 'D' && !(r.page_flags & PG_NO_CANCEL)) {
        remove_cancel_button(p);
        BS face{};
        RECT window{};
        GetClientRect(pws->app_handle, &window);
        face.x = u16(std::max(window.right * 100 / std::max<i32>(pws->x_adj, 1) - 230, 0));  // beside the title
        face.y = 5, face.w = 200, face.d = 30;
        face.key = 'C';
        face.flags = BTN_SAVE | BTN_MODE4;
        face.text = reinterpret_cast<const uchar*>("{{s20,a=07a,c=dkgray,v-1}}[{{v2}}{C}{{v-2}}]{{v1}}ancel Printing");
        r.cancel_btn = button(&face);
        if (r.cancel_btn) {
            pws->G_3control |= GC3_STATUS_BUTTON;
            ++pws->G_pmt_limit;
        }
    }
    const WithBits dialog(pws->G_10control, GC10_DEST_DIALOG);
    const string argument(ctext(pws->G_arg).line());
    rpt_setup(argument.c_str());
    *pws->G_arg = 0;
}

void say_printer(ctext printer)
{
    PWS* pws = krt_pws();
    const run_static* r = pws->stt;
    if (!r || !pws->screenMMD) return;
    const ctext text = *printer ? printer : r->dest_label[0] ? ctext(r->dest_label) : ctext(r->ptr_name);
    u16 place;
    {
        const WithBits quiet(pws->G_control, GC_QUIET);
        place = pmtlbl("!P");
    }
    if (place < 2) return;
    fdputf(nullptr, place, 1, text);
    if ((r->page_flags & PG_QUIET) || gbl->debug_on) return;
    const WithBits box(pws->G_2control, GC2_OVER_BOX, false), metrics(pws->G_3control, GC3_PRINTER_METRICS, false);
    const AtPrompt here(pws, place, 1);
    prompt(PF_VALUES | PF_VALUE, place);
}
