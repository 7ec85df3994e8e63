// What happens to a finished file: it is opened in the program that shows it, or goes out by mail.
#include "internal.h"

using std::string;

namespace
{

struct Program {
    const char* setting;                 // of the workstation: where the program is
    std::vector<const char*> processes;  // a running one tells, too
    const char* office;                  // program of the office suite for these files
    const char* missing;
};

const Program spreadsheet = {
    "EXCEL PATH",
    {"EXCEL.EXE", "SCALC.EXE", "SOFFICE.EXE"},
    "SCALC.EXE",
    "In order to print to EXCEL, Microsoft EXCEL must be installed on\nthis computer, but Varno can't find it. Open "
    "Microsoft EXCEL, then\nrun the report again."};
const Program word_processor = {
    "WINWORD PATH",
    {"WINWORD.EXE", "SWRITER.EXE", "SOFFICE.EXE"},
    "SWRITER.EXE",
    "In order to print to WORD, Microsoft WORD must be installed on\nthis computer, but Varno can't find it. Open "
    "Microsoft WORD, then\nrun the report again."};

string file_of_process(u32 id)
{
    const HANDLE process = OpenProcess(0x410, 0, id);
    if (!process) return "";
    HANDLE modules[10] = {};
    u32 used = 0;
    char path[261] = {};
    if (EnumProcessModules(process, modules, sizeof modules, &used) && used)
        GetModuleFileNameExA(process, modules[0], path, 260);
    CloseHandle(process);
    return path;
}

string find_program(const Program& program)
{
    uchar stored[261] = {};
    get_station_setting(program.setting, stored, 260);
    if (*stored) return string(ctext(stored).line());
    std::vector<u32> ids(2500);
    u32 used = 0;
    if (!EnumProcesses(ids.data(), u32(ids.size() * sizeof(u32)), &used)) return "";
    ids.resize(std::min<size_t>(used / sizeof(u32), ids.size()));
    for (const u32 id : ids) {
        string path = file_of_process(id);
        for (const char* name : program.processes) {
            const int at = srhsn(path.c_str(), name);
            if (!at) continue;
            if (string(name) == "SOFFICE.EXE") path = path.substr(0, size_t(at) - 1) + program.office;
            put_station_setting(program.setting, path.c_str());
            return path;
        }
    }
    return "";
}

// Nothing shows these files here: the user may keep one where he wants it.
void save_elsewhere(run_static& r)
{
    uchar name[261] = {};
    browse_filename(name, 260, r.out_path, 6, "HTM");
    if (!*name || !cmpbn(name, r.out_path)) return;
    if (CopyFileA(r.out_path, name, 0)) {
        DeleteFileA(r.out_path);
        return;
    }
    message(MSGF_WARNING,
            (string("The file could not be written there. The report is still in\n") + r.out_path).c_str());
}

void open_in(Report& p, const Program& program)
{
    run_static& r = p.r;
    if (r.page_flags & PG_FILE_ONLY) return;
    const string path = find_program(program);
    if (!path.empty()) {
        const string command =
            "\"" + path + "\" \"" + r.out_path + "\"";  // names hold no quotes: the dialog takes them out
        STARTUPINFOA start{};
        start.cb = sizeof start;
        PROCESS_INFORMATION started{};
        if (CreateProcessA(path.c_str(), command.c_str(), nullptr, nullptr, 0, 0, nullptr, nullptr, &start, &started)) {
            CloseHandle(started.hProcess);
            CloseHandle(started.hThread);
            return;
        }
    }
    put_station_setting(program.setting, "");
    uchar to_file[100] = {};
    get_pref(nullptr, 0, "EXCEL TO FILE", to_file);
    if (path.empty() && (*to_file & ~0x20) == 'Y') return save_elsewhere(r);
    message(MSGF_NOTE, (string(program.missing) + "\nThe report is in " + found_at(r.out_path)).c_str());
}

// The PDF printer writes on its own time; a file that no longer grows is whole.
bool wait_for_pdf(run_static& r)
{
    string dots;
    for (int i = 0; i < 30; ++i) dots += ".  ";
    u32 before = 0;
    for (int pass = 0, grown = 0; pass < 100 && grown < 1000 && gbl->quit != 3; ++pass, ++grown) {
        const HANDLE file = open_file(r.out_path, 2);
        const u32 size = is_open(file) ? GetFileSize(file, nullptr) : 0;
        if (is_open(file)) CloseHandle(file);
        if (size && size == before) return true;
        if (size) pass = std::min(pass, 10);
        before = size;
        if (pass == 25 && GetFileAttributesA(r.out_path) == u32(-1)) {
            const string path = r.out_path;
            message(MSGF_TIMED, ("Email is waiting for a PDF file to be created, but can't find it.\nYour PDF writer "
                                 "must create the PDF in this folder:\n" +
                                 path.substr(0, path.rfind('\\') + 1))
                                    .c_str());
            return false;
        }
        std::rotate(dots.begin(), dots.begin() + 1, dots.end());
        put_status(("Creating PDF...{{v-5}}" + dots).substr(0, 89).c_str());
        pause_ms(100);
    }
    return false;
}

void mail(Report& p)
{
    run_static& r = p.r;
    const string text = "Quenvale Varno Report: " + title_of(p.pws);
    const MapiFileDesc file{r.out_path};
    const MapiMessage letter{"Varno Report", text.c_str(), 1, &file};
    constexpr u32 dialog = 8;
    if (!MAPISendMail(0, 0, &letter, dialog, 0)) return;
    r.ptr_abort = abandoned_by_fault;
    message(MSGF_WARNING, ("The e-mail was not made. The report is in\n" + found_at(r.out_path)).c_str());
}

}  // namespace

void hand_on(Report& p)
{
    run_static& r = p.r;
    if (r.to_excel) {
        open_in(p, spreadsheet);
    } else if (r.to_word) {
        open_in(p, word_processor);
    } else if (r.to_email) {
        r.pdf_wait = 1;
        if (!r.to_pdf || wait_for_pdf(r)) {
            mail(p);
        } else {
            r.ptr_abort = abandoned_by_fault;
            message(MSGF_WARNING, "The PDF file was not made, and no e-mail with it.");
        }
        r.pdf_wait = 0;
    }
    r.to_excel = r.to_word = r.to_email = 0;
}
