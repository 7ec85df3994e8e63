// Forms as text become programs that print documents of one file.
#include "forms.h"
#include <fstream>
#include <iomanip>
#include <map>
#include <sstream>
#include "named_records.h"
#include "program.h"
#include "questions.h"
#include "rec/dd.h"
#include "rec/report.h"
#include "source.h"

namespace
{

constexpr int line_room = 1000;  // codes take far more characters than the texts they place

struct question {  // launch prompt behind the two of the range
    int prompt = 0;
    std::string caption, kind, preset, help;
};

struct piece {  // of a program, from one text
    std::string path, script;
    int head_lines = 0;  // up to the empty line that ends the head
};

struct form_text {
    std::string name, title, file, index, screen = "RG_REPORT";
    int lines = 66, right = 0, function = 0;
    bool is_own_walk = false;  // its screen says what to print, and no range of documents
    bool at_once = false, is_labels = false, is_sheet = false;
    std::vector<question> questions;
    std::vector<piece> parts;  // that several forms share
    piece own;
    // Who is asked for numbers would take it that only those are meant.
    bool has_no_range() const { return is_own_walk && !questions.empty(); }
    bool has(const char* label) const
    {
        const auto is_in = [&](const piece& p) {
            return p.script.find(std::string("\n") + label + ":\n") != p.script.npos;
        };
        return is_in(own) || std::any_of(parts.begin(), parts.end(), is_in);
    }
    // Names are walked in their order, documents by number: as texts, 10002 comes before 9998.
    bool is_of_names() const { return file == "NAME" || file == "FF"; }
};

piece read_part(const std::vector<std::string>& folders, const std::string& name)
{
    piece part;
    for (const std::string& folder : folders) {  // the company's own takes the place of the common one
        std::ifstream in(folder + "/reports/" + name + ".part");
        if (!in) continue;
        part.path = folder + "/reports/" + name + ".part";
        part.script = "\n";
        part.head_lines = -1;
        for (std::string line; std::getline(in, line);) part.script += line + "\n";
    }
    return part;
}

// The head ends at the first empty line; what follows prints the current document.
form_text read_form(const std::vector<std::string>& folders, const std::string& path)
{
    form_text form;
    form.own.path = path;
    std::ifstream in(path);
    std::string line;
    while (std::getline(in, line) && !line.empty()) {
        ++form.own.head_lines;
        std::istringstream words(line);
        std::string word, by;
        words >> word;
        if (word == "form") {
            words >> form.name >> std::quoted(form.title);
        } else if (word == "of") {
            words >> form.file >> by >> form.index;
        } else if (word == "right") {
            words >> form.right >> form.function;
        } else if (word == "ask") {
            question asked;
            words >> asked.prompt >> std::quoted(asked.caption) >> asked.kind >> std::quoted(asked.preset) >>
                std::quoted(asked.help);
            form.questions.push_back(asked);
        } else if (word == "screen") {
            words >> form.screen;
        } else if (line == "once") {
            form.is_own_walk = true;
        } else if (line == "at once") {
            form.at_once = true;
        } else if (word == "sheet") {
            words >> word;
            form.is_sheet = word == "letter" || word == "labels";
            if (form.is_sheet) form.lines = 60;
            form.is_labels = word == "labels";
        } else if (word == "with") {
            words >> word;
            form.parts.push_back(read_part(folders, word));
            if (form.parts.back().path.empty()) throw refused(path + ": there is no " + word + ".part");
        } else {
            throw refused(path + ":" + std::to_string(form.own.head_lines) + ": unknown word \"" + word + "\"");
        }
    }
    form.own.script = "\n";
    while (std::getline(in, line)) form.own.script += line + "\n";
    if (form.name.empty() || form.file.empty() || form.index.empty())
        throw refused(path + ": begins with: form NAME \"Title\", of FILE by INDEX");
    return form;
}

constexpr char frame[] = R"(
screen(screen)
word documents
doubleint this,frame_n
string number[99],last[99]<lots>
documents = open_select(<file> by <index>)
if documents # 0 <begin>
end

<walk>
<end of walk>
if _DONE = 0 put_status("<nothing>")
return

sheet:
<only those>
if is_void(this) _DONE = 1: put_status(document_name(this)+" is void"): return
<begin of sheet>
call document
if _ROW # 0 _DONE = 1
<end of sheet>
return

build_screen:
put_scr_title("<title>")
<prompts>
call preload_pmts
return

preload_pmts:
<presets>
return

screen:
goto build_screen
goto preload_pmts
goto run_report
)";

// Three columns of ten labels, each an inch high, or one by one on a label printer. Who prints one says first where.
constexpr char labels_frame[] = R"(
next_label:
if label_number = 30 or (label_number and is_single_label()) label_number = 0: formfeed(1)
label_row = label_number/3*6
label_column = label_number%3*27+label_number%3/2
label_number = label_number+1
return
)";

// Who reads one page of several knows by its foot that there are others. What belongs together says with "room_for" how
// many lines it has, and calls "room": without that many left it begins a new page.
constexpr char pages_frame[] = R"(
room:
if _ROW # 0 and _ROW+room_for > _BODYLENGTH formfeed(1)
return

sheet_head:
sheet_page = sheet_page+1
<head>
return

sheet_foot:
<foot>
if sheet_goes_on ??[_BODYLENGTH+1,0]"{{r"+str(sheet_right)+"}}Page "+str(sheet_page)+", continued on page "+str(sheet_page+1) else &
if sheet_page > 1 ??[_BODYLENGTH+1,0]"{{r"+str(sheet_right)+"}}Page "+str(sheet_page)+" of "+str(sheet_page)
return
)";
constexpr int foot_lines = 2;

constexpr char walk_documents[] = R"(run_report:
ini_report()
<begin of walk>
number = ucl(<from>)
last = ucl(<to>)
<their varieties>
<all of them>
if last = "" last = number
for frame_n = 1 to numbers_from(number,last)
restart(documents >= number)
this = select(documents)
while this # 0
if $<key> OF <file>$ # number break
call sheet
this = select(documents)
endwhile
if number = last break
incdoc(number)
next
walk_ends:)";

// Who says nothing of the first one means all, up to the last one where that is said. A longer number is a later one.
constexpr char walk_all[] = R"(
if number # "" goto numbered
if is_unfiled("<file>") _DONE = 1: put_status("Nothing to print until it is filed"): goto walk_ends
restart(documents >= number)
this = select(documents)
while this # 0
number = ucl($<key> OF <file>$)
if last = "" call sheet else if len(number) < len(last) call sheet else if len(number) = len(last) and number <= last call sheet
this = select(documents)
endwhile
goto walk_ends
numbered:)";

// "ALF100.C1" is a lot of that variety alone, and "C1" one of any. Lots may have names: nobody counts from A1 to E1.
constexpr char varieties_of_range[] = R"(
of_first = variety_before_lot(number): of_last = variety_before_lot(last)
if of_first # "" number = number[len(of_first)+2,-1]
if of_last # "" last = last[len(of_last)+2,-1]
if number = "" or last = "" or numbers_from(number,last) # 0 goto by_number
restart(documents >= number)
this = select(documents)
while this # 0
if ucl($<key> OF <file>$) > last break
call sheet
this = select(documents)
endwhile
goto walk_ends
by_number:)";

constexpr char walk_once[] = R"(run_report:
ini_report()
<begin of walk>
<begin of pages>
call document
<end of pages>)";

constexpr char walk_names[] = R"-(run_report:
ini_report()
<begin of walk>
number = ucl(<from>)
last = ucl(<to>)
if number = "(FIRST)" number = ""
restart(documents >= number)
this = select(documents)
while this # 0
if last # "" and last # "(LAST)" and <last one> > last break
call sheet
this = select(documents)
endwhile)-";

// A line of the launch screen: caption, value, and the help below it.
std::string prompt_line(int number, bool is_last, const std::string& caption, const std::string& kind,
                        const std::string& help, int raised = 0)
{
    const QuestionKind* found = question_kind(kind);
    if (!found) throw refused("a form asks for text, letter, date, day, yes_no or number, not for " + kind);
    const QuestionPlace place(number - 33 - raised);  // the range begins at 34
    const auto text = [](auto value) { return std::to_string(value); };
    char launch_prompt[40];
    std::snprintf(launch_prompt, sizeof launch_prompt, "$prompt %02d of rg_report$", number - 32);
    std::string line = std::string("put_scr_pmt(") + (is_last ? "-" : "") + launch_prompt;
    for (const std::string& value :
         {text(place.y), text(place.caption_x), text(place.caption_width), text(place.depth), caption, text(place.y),
          text(place.value_x), text(found->width), text(place.depth), std::string(found->mask), text(found->width),
          std::string(), std::string(), text(found->action), std::string(), std::string(), text(place.help_y),
          text(place.help_x), help})
        line += ",\"" + value + "\"";
    return line + ")\n";
}

std::string prompt_lines(const form_text& form)
{
    const bool names = form.is_of_names(), more = !form.questions.empty();
    const char* const kind = form.file == "LOT" ? "lot" : "code";
    std::string lines;
    if (!form.has_no_range())
        lines = prompt_line(34, false, names ? "From" : "From number", kind,
                            form.file == "FF" ? "INCOME or BALANCE in both fields is one statement alone."
                            : names           ? "The ID of the first one to print."
                                              : "The first one to print; empty is from the first on.") +
                prompt_line(35, !more, names ? "To" : "To number", kind,
                            names ? "The last one." : "The last one; empty is the first alone, or all.");
    for (const question& asked : form.questions)
        lines += prompt_line(asked.prompt, &asked == &form.questions.back(), asked.caption, asked.kind, asked.help,
                             form.has_no_range() ? 2 : 0);
    return lines;
}

std::string preset_lines(const form_text& form)
{
    const auto preset = [](int prompt, const std::string& value) {
        return "fdput(0L," + std::to_string(prompt) + ",1," + value + ")\n";
    };
    const bool names = form.is_of_names();
    std::string lines;
    if (!form.has_no_range())  // what stands on the screen behind
        lines = preset(34, names ? "\"(FIRST)\"" : "\"\"") + preset(35, names ? "\"(LAST)\"" : "\"\"") +
                "if prints_from(\"" + form.file + "\") fdput(0L,34,1,print_from()): fdput(0L,35,1,print_to())\n";
    for (const question& asked : form.questions) lines += preset(asked.prompt, asked.preset);
    return lines;
}

std::string program_of(const form_text& form)
{
    const bool has_pages = form.has("head") || form.has("foot"), has_lots = form.file == "LOT";
    const std::string lines = std::to_string(form.lines);
    std::string text = "pagelength(" + lines + "): bodylength(" +
                       std::to_string(form.lines - (has_pages ? foot_lines : 0)) + "): pagewidth(" +
                       std::to_string(line_room) + ")";
    text += ": _ENVIRONMENT = _ENVIRONMENT|64";  // each sheet is a document of its own
    if (has_pages)
        text += ": header(sheet_head): footer(sheet_foot)\nword sheet_page,sheet_right,sheet_goes_on,room_for";
    if (form.right)  // the area's number counts from 1
        text += "\nif priv_ok(1L<<" + std::to_string(form.right - 1) + "," + std::to_string(form.function) +
                ",32) = 0 unhelp(): end";
    // What stands in fixed places needs its whole sheet, though margins that align it leave the printer fewer lines.
    const std::string whole_sheet =
        form.is_sheet && !has_pages ? "pagelength(" + lines + "): bodylength(" + lines + ")\n" : "";
    if (form.is_labels) text += "\nword label_number,label_row,label_column";
    text += frame;
    if (form.is_labels) text += labels_frame;
    if (has_pages) text += pages_frame;
    const std::string begin_of_pages = has_pages ? "sheet_page = 0: sheet_right = 74: sheet_goes_on = 1\n" : "";
    const std::pair<std::string, std::string> places[] = {
        {"<walk>", form.is_own_walk     ? walk_once
                   : form.is_of_names() ? walk_names
                                        : walk_documents},
        {"\n<their varieties>", has_lots ? varieties_of_range : ""},
        {"\n<only those>", has_lots ? "\nif lot_is_of(this,of_first) = 0 or lot_is_of(this,of_last) = 0 return" : ""},
        {"<lots>", has_lots ? ",of_first[99],of_last[99]" : ""},
        {"\n<all of them>", form.at_once ? "" : walk_all},
        {"<begin of walk>", whole_sheet + (form.is_labels ? "label_number = 0" : "")},
        {"<end of walk>", form.is_labels ? "if label_number formfeed(1)" : ""},
        {"<head>\n", form.has("head") ? "call head\n" : ""},
        {"<foot>\n", form.has("foot") ? "call foot\n" : ""},
        {"<begin of sheet>\n", std::string(form.is_of_names() ? "" : "shown(this)\n") + begin_of_pages},
        {"<begin of pages>\n", begin_of_pages},
        {"\n<end of pages>", has_pages ? "\nif _ROW # 0 sheet_goes_on = 0: formfeed(1)" : ""},
        {"<end of sheet>\n", form.is_labels ? ""
                             : has_pages    ? "sheet_goes_on = 0: formfeed(1)\n"
                                            : "formfeed(1)\n"},
        {"<begin>", form.at_once ? "call run_report" : "screen(1|64,1,0L,\"" + form.screen + "\")"},
        {"<from>", form.at_once ? "print_from()" : "$$prompt 02 of rg_report$ of screen$"},
        {"<to>", form.at_once ? "print_to()" : "$$prompt 03 of rg_report$ of screen$"},
        {"<nothing>", form.file == "NAME" ? "Nothing to print for these IDs" : "Nothing to print"},
        {"<prompts>\n", prompt_lines(form)},
        {"<presets>\n", preset_lines(form)},
        // A statement is called by the first word of its name.
        {"<last one>", form.file == "FF" ? "ucl($<key> OF <file>$)[1;len(last)]" : "ucl($<key> OF <file>$)"},
        {"<key>", form.index},
        {"<file>", form.file},
        {"<index>", form.index},
        {"<title>", form.title}};
    for (const auto& [mark, value] : places)
        for (size_t at; (at = text.find(mark)) != text.npos;) text.replace(at, mark.size(), value);
    return text;
}

void file_form(u16 dbcur, u16 names, const form_text& form)
{
    std::string text = program_of(form);
    std::map<int, const piece*> begins;  // in which line of the program
    const auto append = [&](const piece& p) {
        begins[int(std::count(text.begin(), text.end(), '\n'))] = &p;
        text += p.script;
    };
    for (const piece& part : form.parts) append(part);
    text += "\ndocument:";
    append(form.own);
    std::vector<program::Fault> faults;
    if (!program::compile(names, text, faults)) {
        std::string told;
        for (const program::Fault& fault : faults) {
            const auto behind = begins.lower_bound(int(fault.line));
            const auto& [before, from] = *(behind == begins.begin() ? behind : std::prev(behind));
            told += from->path + ":" + std::to_string(int(fault.line) - before + from->head_lines) + ": " +
                    fault.reason + "\n";
        }
        throw refused(told);
    }
    file_program(dbcur, form.name, form.title, text);
}

}  // namespace

// What a user has filed under that name stays.
bool file_program(u16 dbcur, const std::string& name, const std::string& title, std::string text)
{
    if (record_named(dbcur, rec::dd::k_report, name.c_str())) return false;
    text.erase(std::remove(text.begin(), text.end(), '\r'), text.end());
    std::replace(text.begin(), text.end(), '\n', '\xFF');
    MMD* record = rcalc(dbcur, rec::report::file);
    fdput(record, rec::report::name, 1, name.c_str());
    fdput(record, rec::report::name, 4, "RG REPORT");
    fdput(record, rec::report::title, 1, title.c_str());
    fdput(record, rec::report::program, 0, text.c_str());
    fixput<u16>(record, rec::dd::kind, rec::dd::k_report);
    if (!rcwrtd(dbcur, record)) throw refused("cannot write the report " + name);
    return true;
}

void build_forms(u16 dbcur, u16 names, const std::vector<std::string>& folders)
{
    for (const std::string& path : texts_of(folders, "/reports", ".form"))
        file_form(dbcur, names, read_form(folders, path));
}

// The report designer writes the date into what a user files.
bool is_revised(const std::string& report_file)
{
    std::ifstream file(report_file, std::ios::binary);
    const std::string mark = "! Revised: ";
    for (std::string line; std::getline(file, line);)
        if (const size_t at = line.find(mark); at != line.npos) return isdigit(u8(line.substr(at + mark.size())[0]));
    return false;
}

// Lists are filed by the report designer itself. Their files lie beside the company's, where a user opens them.
void build_lists(u16 dbcur, u16 names, const std::vector<std::string>& folders, const std::string& output)
{
    using Build = bool (*)(u16, const std::string&, std::string&, std::string&, std::string&);
    const auto build = reinterpret_cast<Build>(krt_find("reportsmith", "build_report"));
    if (!build) return;
    std::string faults;
    std::map<std::string, std::string> made;
    for (const std::string& path : texts_of(folders, "/reports", ".report")) {
        std::string name, title, text;
        if (!build(names, path, name, title, text))
            faults += text + "\n";
        else if (file_program(dbcur, name, title, text))
            made[output + "/" + name + ".R$G"] = text;
    }
    if (!faults.empty()) throw refused(faults);
    for (const auto& [path, text] : made)
        if (!is_revised(path)) std::ofstream(path, std::ios::binary) << text;
}
