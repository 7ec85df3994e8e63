#include "forms.h"
#include <fstream>
#include <iomanip>
#include <map>
#include <sstream>
#include "program.h"
#include "rec/dd.h"
#include "rec/report.h"
#include "source.h"

namespace
{

constexpr int line_room = 1000;  // codes take far more characters than the texts they place

struct form_text {
    std::string path, name, title, file, index;
    int lines = 66, right = 0;
    std::string script;
    int head_lines = 0;
    bool has(const char* label) const { return script.find(std::string("\n") + label + ":\n") != script.npos; }
};

// The head ends at the first empty line; what follows prints the current document.
form_text read_form(const std::string& path)
{
    form_text form;
    form.path = path;
    std::ifstream in(path);
    std::string line;
    while (std::getline(in, line) && !line.empty()) {
        ++form.head_lines;
        std::istringstream words(line);
        std::string word, by;
        words >> word;
        if (word == "form") {
            words >> form.name >> std::quoted(form.title);
        } else if (word == "of") {
            words >> form.file >> by >> form.index;
        } else if (word == "right") {
            words >> form.right;
        } else if (word == "sheet") {
            words >> word;
            if (word == "letter") form.lines = 60;
        } else {
            throw refused(path + ":" + std::to_string(form.head_lines) + ": unknown word \"" + word + "\"");
        }
    }
    form.script = "\n";
    while (std::getline(in, line)) form.script += line + "\n";
    if (form.name.empty() || form.file.empty() || form.index.empty())
        throw refused(path + ": begins with: form NAME \"Title\", of FILE by INDEX");
    return form;
}

constexpr char frame[] = R"(
screen(screen)
word documents,frame_n
string number[20],last[20]
documents = open_select(<file> by <index>)
if documents # 0 screen(1|64,1,0L,"RG_REPORT")
end

run_report:
ini_report()
number = $$prompt 02 of rg_report$ of screen$
last = $$prompt 03 of rg_report$ of screen$
if last = "" last = number
for frame_n = 1 to 10000
restart(documents >= number)
if select(documents) # 0 and $NUMBER OF <file>$ = number call sheet
if number = last break
incdoc(number)
next
if _DONE = 0 put_status("Nothing to print")
return

sheet:
_DONE = 1
if is_void($ADDRESS OF <file>$) put_status(document_name($ADDRESS OF <file>$)+" is void"): return
call document
formfeed(1)
return

build_screen:
put_scr_title("<title>")
put_scr_pmt($prompt 02 of rg_report$,"150","60","120","18","From number","150","190","160","18","********************","160","","","0","","","180","200","The first document to print.")
put_scr_pmt(-$prompt 03 of rg_report$,"175","60","120","18","To number","175","190","160","18","********************","160","","","0","","","205","200","The last one; empty prints one alone.")
call preload_pmts
return

preload_pmts:
fdput(0L,$prompt 02 of rg_report$,1,print_from())
fdput(0L,$prompt 03 of rg_report$,1,print_to())
return

screen:
goto build_screen
goto preload_pmts
goto run_report

document:)";

std::string program_of(const form_text& form)
{
    std::string text = "pagelength(" + std::to_string(form.lines) + "): bodylength(" + std::to_string(form.lines) +
                       "): pagewidth(" + std::to_string(line_room) + ")";
    if (form.has("head")) text += ": header(head)";
    if (form.has("foot")) text += ": footer(foot)";
    if (form.right)  // the area's number counts from 1
        text += "\nif priv_ok(1L<<" + std::to_string(form.right - 1) + ",0,32) = 0 unhelp(): end";
    text += frame;
    const std::pair<std::string, std::string> places[] = {
        {"<file>", form.file}, {"<index>", form.index}, {"<title>", form.title}};
    for (const auto& [mark, value] : places)
        for (size_t at; (at = text.find(mark)) != text.npos;) text.replace(at, mark.size(), value);
    return text;
}

void file_form(u16 dbcur, const form_text& form)
{
    std::string text = program_of(form);
    const int before = int(std::count(text.begin(), text.end(), '\n'));
    text += form.script;
    std::vector<program::Fault> faults;
    if (!program::compile(dbcur, text, faults)) {
        std::string told;
        for (const program::Fault& fault : faults)
            told += form.path + ":" + std::to_string(int(fault.line) - before + form.head_lines) + ": " + fault.reason +
                    "\n";
        throw refused(told);
    }
    std::replace(text.begin(), text.end(), '\n', '\xFF');
    MMD* record = rcalc(dbcur, rec::report::file);
    fdput(record, rec::report::name, 1, form.name.c_str());
    fdput(record, rec::report::name, 4, "RG REPORT");
    fdput(record, rec::report::title, 1, form.title.c_str());
    fdput(record, rec::report::program, 0, text.c_str());
    fixput<u16>(record, rec::dd::kind, rec::dd::k_report);
    if (!rcwrtd(dbcur, record)) throw refused("cannot write the form " + form.name);
}

}  // namespace

// A company's own form takes the place of the common one.
void build_forms(u16 dbcur, const std::vector<std::string>& folders)
{
    std::map<std::string, std::string> paths;
    for (const std::string& folder : folders)
        for (const std::string& path : files_in(folder + "/reports", ".form"))
            paths[path.substr(path.rfind('/') + 1)] = path;
    for (const auto& [name, path] : paths) file_form(dbcur, read_form(path));
}
