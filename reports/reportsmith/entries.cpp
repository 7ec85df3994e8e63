// The life of a report on its form: found, shown, changed, filed, run, deleted.
#include "designer.h"
#include "../../document/document.h"
#include "keyentry.h"
#include "named_records.h"
#include "picklist.h"
#include "rec/report.h"
#include "rights.h"
#include "screen.h"
#include "shipped.h"

namespace
{

constexpr char green[] = "{{b=dot_green,h1,v1,w=.115}}";

std::string today() { return std::string(ctext(stodt2000(gbl->G_sys_date)).line()); }

void show_mode(const char* mode) { show_lines(rgp_mode, mode); }

// Called after show_report() has put an empty report on the form. The marks of a change are
// cleared last, when the lines are filled in, so the new form counts as untouched.
void begin_anew()
{
    Designer& form = designer();
    form.right.clear();
    form.began_here = true;
    unhelp();
    show_lines(rgp_fixed_text, form.kept_text);
    show_lines(rgp_today, today());
    show_lines(rgp_now, std::string(ctext(string_time()).line()));
    show_mode("Add:");
    form.is_from_file = form.has_changed = false;
    krt_pws()->G_control &= ~GC_CHANGED;
}

// An empty form that belongs to this company.
Definition new_report(const std::string& folder, const std::string& name)
{
    // The folder is handed in because show_report() replaces what the form shows; so an emptied
    // form stays in the folder the user chose.
    Definition report;
    report.put(rgp_directory, 1, folder);
    report.put(rgp_file_name, 1, name);
    report.put(rgp_database_names, 1, own_company());
    report.put(rgp_db_dot, 1, green);
    report.put(rgp_written, 1, today());
    report.put(rgp_revised, 1, today());
    report.put(rgp_page_width, 1, "75");
    report.put(rgp_page_length, 1, "60");
    report.put(rgp_footer_line, 1, "58");
    add_usual_heading(report);
    return report;
}

// What everybody runs under a name. Quotes, receipts and labels are printed by forms, which have no definition.
struct Filed {
    std::string name, text;
    bool is_form = false, is_his = true;  // to replace or delete

    std::string told() const { return name + (is_form ? " is a form of the company's. " : " is not yours to run. "); }
};

Filed filed_as(const std::string& name)
{
    // Without a record this is what the caller gets: no text, no form, and is_his true. A free
    // name may therefore be taken by anybody.
    Filed filed{name_as_run(name)};
    const u16 db = get_thread_dbcur();
    const DMA address = record_named(db, rec::dd::k_report, filed.name.c_str());
    const Record record(address ? rcred(db, address) : nullptr);
    if (!record) return filed;
    std::string text(ctext(fdget(record, rec::report::program, 0)).whole());
    // The record parts its lines with FF. They become line feeds before the text is read as a
    // definition or compared with a file.
    std::replace(text.begin(), text.end(), '\xFF', '\n');
    Definition report;
    filed.text = text;
    // Whatever cannot be read as a definition counts as a form, and then another right decides
    // whether the user may replace it.
    filed.is_form = !read_definition(text, report);
    filed.is_his = filed.is_form ? may_replace_forms() : may_run(report);
    return filed;
}

// The column counts from 1 at the first sign of the tag. With the ten signs of "{B6      }" and
// column 22 the value starts 21 behind the tag's brace. It ends at the carriage return or after 60
// signs; a line that returns before the column gives an empty text.
std::string tagged_value(const std::string& text, const char* tag, size_t column)
{
    const size_t at = text.find(tag);
    if (at == text.npos) return {};
    const size_t from = at + column - 1, end = text.find('\r', at);
    return from < end ? text.substr(from, std::min(end - from, size_t(60))) : "";
}

std::string revised_on(const std::string& text) { return tagged_value(text, "{B6      }", 22); }

// Takes copies, as it strips them: "a\r\nb\r\n" and "a\nb" are the same. For a text of line feeds
// alone find_last_not_of gives npos, and npos + 1 is 0, which leaves it empty.
bool is_same(std::string a, std::string b)
{
    for (std::string* text : {&a, &b}) {
        std::erase(*text, '\r');
        text->resize(text->find_last_not_of('\n') + 1);
    }
    return a == b;
}

// What was filed for everybody from here stands beside the report, which may have been changed and only kept since.
std::string path_as_run(const std::string& name) { return report_path(folder_on_form(), name, ".P$G"); }

// What was changed here and only kept is nowhere else. Otherwise the company's own list counts: another computer, with a
// folder of its own, may have filed a later one, and another company in this folder one of that name.
bool read_report(const std::string& name, std::string& text)
{
    std::string filed_here;
    const bool is_here = load_report(report_path(folder_on_form(), name, ".R$G"), text);
    const bool was_filed = is_here && load_report(path_as_run(name), filed_here);
    // The file wins if it differs from the copy filed from here, or if it has no such copy but
    // bears a date of revision. A file equal to its copy goes on to the company's list.
    if (is_here && (was_filed ? text != filed_here : !revised_on(text).empty())) return true;
    const Filed filed = filed_as(name);
    // Falls back on the file when the company has no list of that name that this user may run. The
    // answer is false only if there is no file either.
    if (filed.text.empty() || filed.is_form || !filed.is_his) return is_here;
    text = filed.text;
    return true;
}

// What is there when a report is opened, to tell later whether somebody else has changed it.
void remember(const std::string& path, const std::string& text)
{
    Designer& form = designer();
    form.path = path;
    form.text_run = text;
    // Emptied first, so that nothing of the previous report is left if there is no file to load.
    // The two texts can differ: text_run may come from the company's record while text_on_file
    // comes from the disk.
    form.text_on_file.clear();
    load_report(path, form.text_on_file);
}

// True means that something was found, even if it could not be read; then the user has been told
// and the form stays as it was. False leaves it to the caller to say that there is nothing.
bool show_file(const std::string& name)
{
    const std::string folder = folder_on_form(), path = report_path(folder, name, ".R$G");
    std::string text;
    if (!read_report(name, text)) return false;
    Definition report;
    if (!read_definition(text, report)) {
        tell("This is no report, or it is damaged: " + path);
        return true;
    }
    // Folder and name are those under which it was found, whatever the text says, so filing it
    // again goes to the same place.
    report.put(rgp_directory, 1, folder);
    report.put(rgp_file_name, 1, name_as_run(name));
    report.put(rgp_revised, 1, today());
    if (!report.count(rgp_database_names)) {
        report.put(rgp_database_names, 1, own_company());
        report.put(rgp_db_dot, 1, green);
    }
    show_report(report);
    Designer& form = designer();
    // Gets the text as it was read, without the folder, name and date put in above. Otherwise
    // runs_another() would take the user's own list for a different one.
    remember(path, text);
    form.right.clear();
    form.began_here = false;
    form.is_from_file = true;
    form.has_changed = false;
    krt_pws()->G_control &= ~GC_CHANGED;
    show_mode("Select:");
    // Companies in one folder share their lists: filed here, it would have the other one's figures for everybody.
    if (report.count(rgp_database_names) == 1 && report.at(rgp_database_names) != own_company())
        message(MSGF_TIMED, ("This list reads " + line_on_form(rgp_database_names) +
                             ".\nEmpty \"Companies\" to have it read this company")
                                .c_str());
    return true;
}

bool may_leave_changes()
{
    const Designer& form = designer();
    return !form.has_changed || noyes(0, "Screen changed - Continue without saving");
}

void step_to(bool forward)
{
    // An unchanged form is left without a question; on other pages than the first the step does
    // nothing.
    if (page(0) != 1 || !may_leave_changes()) return;
    Designer& form = designer();
    if (form.files.empty()) working_dir();
    show_mode("Searching...");
    // An empty form lies between the last report and the first.
    const size_t places = form.files.size() + 1;
    // With 3 reports there are 4 places: forward from 3 leads to 0, the empty form, and back from
    // 0 gives (0 + 3) % 4 = 3, the last report. Adding places - 1 instead of taking 1 away keeps
    // the unsigned number from wrapping below 0.
    form.position = (form.position + (forward ? 1 : places - 1)) % places;
    if (form.position) {
        show_file(form.files[form.position - 1]);
        return;
    }
    const std::string folder = folder_on_form();
    message(MSGF_NOTE, forward ? "There are no more reports." : "This is the first report.");
    show_report(new_report(folder, ""));
    begin_anew();
}

// Another computer has its own folder: what was filed there for everybody is no file here.
bool runs_another(const std::string& name)
{
    const Filed filed = filed_as(name);
    std::string filed_here;
    // A list is another one only if it is neither what this form last knew nor what was filed from
    // this folder. Forms do not count here; may_take_its_place() asks about them.
    return !filed.text.empty() && !filed.is_form && !is_same(filed.text, designer().text_run) &&
           !(load_report(path_as_run(name), filed_here) && is_same(filed.text, filed_here));
}

// Where everybody finds it
void tell_menu()
{
    // Committed first, so that the menu is told of a change that already stands. If krt_find()
    // gives nothing, nobody is told.
    krt_commit();
    if (const auto changed = reinterpret_cast<void (*)()>(krt_find("menu", "contents_changed"))) changed();
}

// The program that everybody runs. The one filed before stays until this one compiles.
bool register_program(const std::string& path, const std::string& title)
{
    PWS* pws = krt_pws();
    cpn(path.c_str(), pws->G_arg, 259);
    // Takes the path from G_arg. A value left in G_rcusr1 ends the filing here, before the title
    // is touched.
    run_remove();
    if (gbl->G_rcusr1) return false;
    // "C:\LISTS\SALES.R$G" gives "SALES", the name that the record is looked up by.
    std::string name = path.substr(path.rfind('\\') + 1);
    name = name.substr(0, name.find('.'));
    const u16 db = get_thread_dbcur();
    const DMA filed = record_named(db, rec::dd::k_report, name.c_str());
    MMD* record = filed ? rcredl(db, filed) : nullptr;
    // The record may be there and yet not be had for writing. The program is filed then and only
    // its title is not renewed, so this counts as success; without a record it is a failure.
    if (!record) return filed != 0;
    fdputf(record, rec::report::title, 1, title.c_str());
    const bool is_filed = rcwrtd(db, record) != 0;
    tell_menu();
    return is_filed;
}

void run_program(const std::string& name)
{
    PWS* pws = krt_pws();
    // Committed before run(), so that the list just filed is stored when it starts.
    krt_commit();
    cpn((name + "\xFE-L").c_str(), pws->G_arg, 99);
    pws->launch_run = 0;
    run();
}

}  // namespace

void ini_G_reportsmith()
{
    Designer& form = designer();
    version_error("9.0(A)", "REPORTSMITH");
    // A user without the right never gets as far as is_started, so the entries that ask
    // is_designing() do nothing for him.
    if (!may_write_reports()) {
        PWS* pws = krt_pws();
        scrndspl(7);  // the notice needs a window
        message(MSGF_NOTE | MSGF_LOG, why_refused());
        pws->G_control |= GC_LEAVE;
        pws->G_1control |= GC1_START_REFUSED;
        return;
    }
    form = {};
    form.is_started = true;
    // Taken from the screen before the first report is shown over it; begin_anew() puts it back on
    // each empty form.
    form.kept_text = line_on_form(rgp_fixed_text);
    const WithBits quiet(krt_pws()->G_5control, GC5_QUIET_LABELS);
    form.w1 = pmtlbl("w1");
    form.w2 = pmtlbl("w2");
    release_compiler();
    // Closing backslashes are cut off because working_dir() and others add their own: "C:\DATA\"
    // becomes "C:\DATA", then "C:\DATA\*.R$G".
    std::string folder(ctext(gbl->G_dbpath).line());
    while (!folder.empty() && folder.back() == '\\') folder.pop_back();
    show_report(new_report(folder, ""));
    // Reads the folder from the form, so it has to come after show_report().
    working_dir();
    begin_anew();
}

// Does nothing, but the table of entries names it and screens may call it.
void setkey() {}

void clear()
{
    PWS* pws = krt_pws();
    if (!may_leave_changes()) return;
    // The empty form has place 0, so next() goes on with the first report and previous() with the
    // last.
    designer().position = 0;
    show_report(new_report(folder_on_form(), ""));
    begin_anew();
    document::begin_pages(pws);
    pws->G_control |= GC_STAY;
    pws->G_prompt = rgp_report_name;
    pws->G_fldlin = 1;
}

// Without a value a condition asks whether there is something. Who types "=" and nothing behind it means those that have
// none, so that is written out where he sees it.
static void write_out_nothing(PWS* pws)
{
    constexpr struct {
        u16 data, sign, target;
    } conditions[] = {{rgp_filter_data, rgp_filter_operator, rgp_filter_target},
                      {rgp_sub_break_data, rgp_sub_operator, rgp_sub_target_data}};
    constexpr const char* nothing = "\"\"";
    const u16 line = pws->G_fldlin;
    for (const auto& [data, sign, target] : conditions) {
        // Any of the three fields of a condition can bring this about, as the user may fill them
        // in any order. Only the line he is on is looked at.
        if (pws->G_prompt != data && pws->G_prompt != sign && pws->G_prompt != target) continue;
        const std::string how = trimmed(line_on_form(sign, line)), value = trimmed(line_on_form(target, line));
        const bool lacks = how == "=" && value.empty() && !trimmed(line_on_form(data, line)).empty();
        // Works both ways. "=" beside a value to test and an empty target writes two quotes there;
        // once the sign is taken away, those quotes are emptied again. Anything else the user
        // typed stays.
        if (!lacks && !(how.empty() && value == nothing)) return;
        for (const u16 place : {target, u16(target + 1)}) fdputf(nullptr, place, line, lacks ? nothing : "");
        prompt(PF_VALUE, target);
    }
}

void did_it_change()
{
    PWS* pws = krt_pws();
    write_out_nothing(pws);
    // Naming a report does not count as changing it. Without this, typing a file name would make
    // filename() ask before it shows the report.
    if (pws->G_prompt == rgp_report_name || pws->G_prompt == rgp_directory || pws->G_prompt == rgp_file_name) return;
    Designer& form = designer();
    form.has_changed = true;
    // A report not taken from a file keeps its "Add:" until it is filed.
    if (form.is_from_file) show_mode("Change:");
}

void next() { step_to(true); }
void previous() { step_to(false); }

void group()
{
    if (page(0) != 1 || !may_leave_changes()) return;
    Designer& form = designer();
    // Read afresh, so that the numbers given to the rows below fit the list as it is now.
    working_dir();
    PickList list(krt_pws(), {{"Report Name", COL_TEXT, 0}, {"File", COL_TEXT, 0}, {"Revised", COL_TEXT, 0}});
    const std::string folder = folder_on_form();
    for (size_t i = 0; i < form.files.size() && !list.user_is_done(); ++i) {
        std::string text;
        // A report that cannot be read gets no row, but the others keep their numbers: if the
        // second is missing, choosing the third still gives 3 and shows files[2]. Numbers start at
        // 1 because 0 means that nothing was chosen.
        if (!load_report(report_path(folder, form.files[i], ".R$G"), text)) continue;
        list.add(i + 1,
                 {tagged_value(text, "{B2      }", 13).c_str(), form.files[i].c_str(), revised_on(text).c_str()});
    }
    if (const DMA chosen = list.choice(); chosen && chosen <= form.files.size()) {
        form.position = size_t(chosen);
        show_file(form.files[form.position - 1]);
    }
}

// The reports of the folder, by name.
void working_dir()
{
    Designer& form = designer();
    form.files.clear();
    const std::string pattern = folder_on_form() + "\\*.R$G";
    for (const uchar* name = dir_first(pattern.c_str()); name && *name; name = dir_next()) {
        const std::string file(ctext(name).line());
        // Cut at the last point, which takes off the extension alone.
        form.files.push_back(file.substr(0, file.rfind('.')));
    }
    // next() and previous() walk in this order, and position counts in it.
    std::sort(form.files.begin(), form.files.end());
}

// The name was typed: a report of that name is shown, and a name without one may be mistyped.
void filename()
{
    PWS* pws = krt_pws();
    const std::string typed = trimmed(line_on_form(rgp_file_name)), name = name_as_run(typed);
    if (name.empty()) return;
    if (name != typed) show_lines(rgp_file_name, name);
    Designer& form = designer();
    std::string text;
    const bool exists = read_report(name, text);
    // Done whether or not the report exists or is retrieved. Who keeps his own changes is told
    // that he will replace the other one, and file() compares with what is remembered here, so it
    // asks again only if that has changed since.
    remember(report_path(folder_on_form(), name, ".R$G"), text);
    // Asks only when there is something to lose; an untouched form is replaced at once.
    if (exists && form.has_changed && !yesno(0, "That file exists. Retrieve it")) {
        message(MSGF_NOTE, "This report will replace existing one.");
    } else if (exists) {
        show_file(name);
    } else if (yesno(0, "File does not exist - Create it")) {
        show_mode("Add:");
    }
    if (name != typed) message(MSGF_TIMED, ("This list is run as " + name).c_str());
    pws->G_control &= ~GC_STAY;
}

void delet()
{
    if (page(0) != 1) return;
    const std::string name = trimmed(line_on_form(rgp_file_name));
    if (name.empty()) return tell("You must specify the File Name to delete.");
    // A name under which nothing is filed passes too, so a report that was only kept can be
    // deleted.
    if (const Filed filed = filed_as(name); !filed.is_his) return tell(filed.told() + "It stays.");
    if (!yesno(0, ("Delete " + name).c_str())) return;
    show_mode("Deleting...");
    const u16 db = get_thread_dbcur();
    const std::string folder = folder_on_form(), path = report_path(folder, name, ".R$G");
    if (const DMA filed = record_named(db, rec::dd::k_report, name_as_run(name).c_str())) {
        MMD* record = rcredl(db, filed);
        // Leaves before either file is touched: while somebody holds the record, the report stays
        // whole.
        if (!record) return tell("Somebody else holds the report.");
        rcdel(db, record);
        tell_menu();
    } else {
        message(MSGF_NOTE, "No report found to delete.");
    }
    // The copy goes with the record, as it stands for what was filed from here. If the user keeps
    // the source, read_report() then finds no copy and goes by the date in the source.
    delete_file(path_as_run(name).c_str());
    if (slookup(path.c_str()) && noyes(0, "Delete source file from hard disk")) delete_file(path.c_str());
    working_dir();
    // Before clear(), which would otherwise ask whether to leave the changes of a report that is
    // gone.
    designer().has_changed = false;
    clear();
}

void quit()
{
    PWS* pws = krt_pws();
    const Designer& form = designer();
    // Refusing to abandon keeps the screen; nothing has been released by then.
    if (form.has_changed && !document::user_abandons()) {
        pws->G_control |= GC_STAY;
        return;
    }
    release_compiler();
    forget_designer();
    pws->G_control |= GC_LEAVE;
}

// False: it has no place, or takes that of something else which the user wants to keep.
static bool may_take_its_place(const Definition& report)
{
    PWS* pws = krt_pws();
    const Filed before = filed_as(report.at(rgp_file_name));
    const bool has_place = !before.name.empty() && !folder_on_form().empty();
    const bool is_his = has_place && before.is_his;
    // A free name or a list of his own is taken without a question. A form is replaced only if he
    // may do so and says yes.
    if (is_his && (!before.is_form || noyes(0, (before.told() + "Print this report in its place").c_str())))
        return true;
    pws->G_control |= GC_STAY;
    // He has just answered no himself, so he is told nothing more. The message below is for a
    // missing name or folder, or for a name that belongs to others.
    if (is_his) return false;
    tell(has_place ? before.told() + "Give the report another name." : "You must specify the File Name and Directory.");
    page(1);
    pws->G_prompt = rgp_file_name;
    pws->G_fldlin = 1;
    return false;
}

// Who may not see a file runs no new list of it either, unless its writer says otherwise.
static Written written_with_its_right(Definition& report)
{
    const u16 db = get_thread_dbcur();
    // Written once to learn which right the report needs; made.right holds it.
    const Written made = written_report(db, report);
    const std::string right = report.at(rgp_which_module);
    // The right may be set if it was left empty in a report begun here, or if it is still the one
    // this function put in before. One typed by the user stays, and so does an empty one in a
    // report opened from a file.
    const bool is_open = right.empty() ? designer().began_here : right == designer().right;
    if (!is_open || made.right.empty() || made.right == right) return made;
    report.put(rgp_which_module, 1, made.right);
    designer().right = made.right;
    show_lines(rgp_which_module, made.right);
    // Written again because the text made above does not have the new right in it.
    return written_report(db, report);
}

static void tell_complaints(const std::vector<Complaint>& complaints)
{
    // The user sees five at most and is led to the first. The list must not be empty, as its first
    // entry is used below.
    constexpr size_t most_told = 5;
    std::string all;
    for (size_t i = 0; i < complaints.size() && i < most_told; ++i)
        all += (i ? "\xFE" : "") + complaint_text(complaints[i]);
    tell(all);
    go_to_complaint(complaints[0]);
}

// The key that filed the report says what follows: it is kept, everybody can run it, it runs now.
void file()
{
    PWS* pws = krt_pws();
    // Kept at once, since the questions asked further down may take keys of their own.
    const u16 key = pws->G_lastkey;
    // This and the next call come before report_on_form(), so that the report it reads has the
    // shown subtotal and the questions in it.
    store_shown_subtotal();
    place_questions_on_form();
    Definition report = report_on_form();
    if (!may_take_its_place(report)) return;
    show_mode("Filing...");
    pws->G_control |= GC_STAY;
    const Written made = written_with_its_right(report);
    const bool is_sound = made.complaints.empty(), only_kept = key == KEY_FILE;
    if (!is_sound) tell_complaints(made.complaints);
    // With faults a report can still be kept, but not filed for everybody. Each early return from
    // here on leaves has_changed as it was, so the user is still warned before he loses his work.
    if (!is_sound && !only_kept) return show_mode("Change:");
    const std::string path = report_path(folder_on_form(), report.at(rgp_file_name), ".R$G");
    Designer& form = designer();
    std::string on_file;
    // Only the path that was opened can have been changed meanwhile; for any other path there is
    // nothing remembered to compare with.
    const bool has_changed = load_report(path, on_file) && path == form.path && on_file != form.text_on_file;
    const std::string called = report.at(rgp_file_name);
    const std::string replaced = has_changed ? "Somebody else has changed this report meanwhile"
                                 : !only_kept && runs_another(called) ? "Everybody runs another list as " + called
                                                                      : "";
    if (!replaced.empty() && !noyes(0, (replaced + " - replace it").c_str())) return show_mode("Change:");
    // A report with complaints has no sound program, so its definition alone is saved.
    const std::string text = is_sound ? made.text : written_definition(report), fault = save_report(path, text);
    if (!fault.empty()) {
        tell(fault);
        return show_mode("Change:");
    }
    // From here on the form knows what it has just saved. Without this the next filing would take
    // its own text for somebody else's change.
    form.path = path;
    form.text_on_file = text;
    form.has_changed = false;
    form.is_from_file = true;
    pws->G_control &= ~GC_CHANGED;
    show_lines(rgp_code_listing, report.whole(rgp_code_listing));
    show_mode("Change:");
    if (only_kept) {
        if (is_sound) msg_window("Report Form Is Saved.", 13, 24, 1);
        return;
    }
    if (!made.advice.empty()) tell(made.advice);
    // The 5 is the backslash and the four signs of ".R$G". For "C:\R\SALES.R$G" that is 14 - 4 - 5
    // = 5 signs from place 5 on: "SALES".
    const std::string name = path.substr(path.rfind('\\') + 1, path.size() - path.rfind('\\') - 5);
    const bool is_registered = register_program(path, report.at(rgp_report_name));
    // The report is saved but nobody runs it yet. The copy is not written and text_run stays, so
    // both still tell of the list filed before.
    if (!is_registered) return;
    form.text_run = text;
    // Written only after the program is filed, since read_report() and runs_another() take this
    // copy as what was filed from here.
    if (const std::string why = save_report(path_as_run(called), text); !why.empty()) tell(why);
    if (key == KEY_FILE_STAY) run_program(name);
    if (key == KEY_FILE_COPY && priv_ok(rights::installation.area, 0, RIGHT_FULL)) {
        cpn(path.c_str(), pws->G_arg, 259);
        debug_setup();
    }
}
