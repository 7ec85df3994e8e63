// The designer's form as a report, and a report on the form.
#include "designer.h"
#include "screen.h"

namespace
{

// Guards the map of designers while an entry is looked up, added or erased. Work on a Designer
// itself is done after the lock has gone.
i32 designers_lock;
std::map<const PWS*, Designer>& designers()
{
    static std::map<const PWS*, Designer> all;
    return all;
}

constexpr u32 value_alone = 0x2008;

std::string company_folder()
{
    std::string folder(ctext(gbl->G_dbpath).line());
    while (!folder.empty() && folder.back() == '\\') folder.pop_back();
    return folder;
}

// What lies beside the company needs no folder in front of it on the form.
std::string shown_path(const std::string& path)
{
    // Trace with the company in C:\DATA: "C:\DATA" shows as nothing, "C:\DATA\OLD" as "OLD". The
    // backslash belongs to the comparison, so that "C:\DATA2" isn't taken for a folder inside and
    // stays whole.
    const std::string folder = company_folder();
    if (path == folder) return "";
    return path.starts_with(folder + "\\") ? path.substr(folder.size() + 1) : path;
}

// Turns shown_path around: nothing typed is the company's folder, and a colon or a leading
// backslash marks a path that needs nothing in front.
std::string whole_path(const std::string& shown)
{
    if (shown.empty()) return company_folder();
    return shown.find(':') == shown.npos && shown[0] != '\\' ? company_folder() + "\\" + shown : shown;
}

std::string whole_of(u16 prompt) { return std::string(ctext(fdget(nullptr, prompt, 0)).whole()); }

}  // namespace

// The first call in a session makes its Designer. The reference stays good after the lock is
// released, because a std::map leaves its entries in place when others come and go;
// forget_designer ends it.
Designer& designer()
{
    LockWord lock(designers_lock);
    return designers()[krt_pws()];
}

bool is_designing()
{
    // Looks with find and not with [], so that merely asking makes no entry.
    LockWord lock(designers_lock);
    const auto found = designers().find(krt_pws());
    return found != designers().end() && found->second.is_started;
}

void forget_designer()
{
    LockWord lock(designers_lock);
    designers().erase(krt_pws());
}

std::string line_on_form(u16 prompt, u16 line) { return std::string(ctext(fdget(nullptr, prompt, line)).line()); }

void show_lines(u16 number, const std::string& whole)
{
    if (whole_of(number) == whole) return;
    fdput(nullptr, number, 0, whole.c_str());
    const AtPrompt here(krt_pws(), number, 1);
    prompt(value_alone, number);
}

void tell(const std::string& text) { message(MSGF_WARNING, text.c_str()); }

// What has a mask is printed, at the beginning where no place was typed for it.
void take_shown_subtotal(Lines& into)
{
    for (const u16 part : subtotal_parts) into.put_whole(part, whole_of(part));
    for (size_t line = 1; line <= into.count(rgp_sub_mask); ++line)
        for (const u16 place : {rgp_sub_row, rgp_sub_col})
            if (!into.at(rgp_sub_mask, line).empty() && into.at(place, line).empty()) into.put(place, line, "1");
}

// The form shows one subtotal at a time, so its prompts are left out of the plain copy. The stored
// ones come from rgp_subtotal_store, and the one on the screen is laid over them last.
Definition report_on_form()
{
    Definition report;
    for (u16 prompt = rgp_report_name; prompt < rgp_code_listing; ++prompt)
        if (prompt < rgp_subtotal_number || prompt > rgp_sub_justify) report.put_whole(prompt, whole_of(prompt));
    // Goes over the line that the loop above copied, because the form has the short path and the
    // report keeps the whole one.
    report.put(rgp_directory, 1, folder_on_form());
    for (u16 line = 1; line <= fdlin(nullptr, rgp_database_names); ++line)
        if (const std::string shown = line_on_form(rgp_database_names, line); !shown.empty())
            report.put(rgp_database_names, line, whole_path(shown));
    const u16 stored = fdlin(nullptr, rgp_subtotal_store);
    for (u16 line = 1; line <= stored; ++line)
        report.subtotals.push_back(unpacked_subtotal(line_on_form(rgp_subtotal_store, line)));
    Lines subtotal;
    take_shown_subtotal(subtotal);
    size_t shown = size_t(std::max(number_in(line_on_form(rgp_subtotal_loaded)), 0));
    if (!shown) shown = report.subtotals.size() + 1;  // the first one has no number until it is stored
    // With two stored and no number shown, the place is 3: a filled subtotal makes the list one
    // longer, an empty one leaves it at two.
    if (shown > report.subtotals.size() && is_subtotal(subtotal)) report.subtotals.resize(shown);
    if (shown <= report.subtotals.size()) report.subtotals[shown - 1] = subtotal;
    return report;
}

void show_report(const Definition& report)
{
    for (u16 prompt = rgp_report_name; prompt <= rgp_last; ++prompt)
        if (prompt < rgp_subtotal_number || prompt > rgp_sub_justify)
            fdput(nullptr, prompt, 0, report.whole(prompt).c_str());
    fdput(nullptr, rgp_directory, 1, shown_path(report.at(rgp_directory)).c_str());
    for (u16 line = 1; line <= fdlin(nullptr, rgp_database_names); ++line)
        fdput(nullptr, rgp_database_names, line, shown_path(report.at(rgp_database_names, line)).c_str());
    std::string store;
    // Each subtotal becomes one line of the store, parted by \xFF, which is how report_on_form
    // finds the n-th one again on line n.
    for (size_t n = 1; n <= report.subtotals.size(); ++n)
        store += (n > 1 ? "\xFF" : "") + packed_subtotal(report.subtotals[n - 1], n);
    fdput(nullptr, rgp_subtotal_store, 0, store.c_str());
    fdput(nullptr, rgp_subtotal_loaded, 1, "");
    show_subtotal(report.subtotals.empty() ? 0 : 1);
    krt_pws()->G_control |= GC_REPAINT;
}

void go_to_complaint(const Complaint& complaint)
{
    PWS* pws = krt_pws();
    if (!complaint.prompt) return;
    // The subtotal has to be on the form before the cursor can go to one of its prompts.
    if (complaint.subtotal) {
        show_subtotal(complaint.subtotal);
        paint_picture();
    }
    const u16 own = pws->pmtrec[complaint.prompt] ? pws->pmtrec[complaint.prompt]->page : u16(0);
    if (own) swap_page(own);
    pws->G_prompt = complaint.prompt;
    // Lines count from 1, so a complaint without a line goes to the first.
    pws->G_fldlin = u16(std::max<size_t>(complaint.line, 1));
}

// ---- Files

std::string folder_on_form()
{
    std::string folder = whole_path(line_on_form(rgp_directory));
    while (!folder.empty() && (folder.back() == '\\' || folder.back() == '/')) folder.pop_back();
    return folder;
}

std::string name_as_run(const std::string& typed)
{
    std::string name = typed.substr(0, typed.find('.'));
    // strchr finds the closing zero of its string too, so zero characters go out along with those
    // that a file name can't have.
    std::erase_if(name, [](char c) { return std::strchr("\\/:*?\"<>|", c); });
    return trimmed(name);
}

std::string report_path(const std::string& folder, const std::string& name, const char* extension)
{
    return (folder.empty() ? "" : folder + "\\") + name_as_run(name) + extension;
}

bool load_report(const std::string& path, std::string& text)
{
    constexpr size_t largest = 16 << 20;
    const HANDLE file = open_file(path.c_str(), 0);
    if (file == 0xFFFFFFFF) return false;
    char block[16384];
    i32 size = 0;
    while (text.size() < largest && (size = read_file(file, block, sizeof block)) > 0) text.append(block, size_t(size));
    CloseHandle(file);
    // Only the end of the file leaves 0 here. A failed read or a stop at the limit of 16,777,216
    // bytes answers false, and text may then hold a part of the file.
    return size == 0;
}

// Beside the old file first, which goes only when the new one is whole on the disk.
std::string save_report(const std::string& path, const std::string& text)
{
    // Counts on a path that ends with a dot and three letters: "SALES.RPT" is written as
    // "SALES.S$G" first.
    const std::string beside = path.substr(0, path.size() - 4) + ".S$G";
    const HANDLE file = open_file(beside.c_str(), 4);
    if (file == 0xFFFFFFFF) return "Can't create " + beside + ".";
    const bool is_whole = write_file(file, text.data(), u32(text.size())) == i32(text.size()) && pf_commit(file);
    CloseHandle(file);
    if (is_whole && pf_replace(beside.c_str(), path.c_str())) return "";
    // Whichever step failed, the half-made file goes and the old report stays. An empty answer
    // means success.
    delete_file(beside.c_str());
    return is_whole ? "The report can't take its place: " + path : "Error writing to disk file.";
}
