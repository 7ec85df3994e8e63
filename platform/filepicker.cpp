// Choosing a file: folders and files of one place, and a line for a typed name.
#include "codepage.h"
#include "dialog.h"
#include "headless.h"
#include "path.h"
#include "thread.h"
#include <sys/stat.h>

namespace pf
{
namespace
{

// Where the last file was found: the next one mostly lies beside it.
SpinLock last_lock;
// One string shared by all pickers, so it is read and written only under last_lock. It stays empty
// until a file has been chosen, and the constructor then falls back to the documents folder.
std::string last_folder;

// Folders are kept as real paths in folder_ and roots_, while names shown or returned go through
// name_of and come back through resolve. The constructor fills the controls and calls enter;
// changed and accepts lead to take_line, which sets chosen before it ends the dialog with 1. Read
// chosen only after that result.
class FilePicker : public Dialog
{
public:
    FilePicker(const std::string& start, std::string filter, bool save)
        : Dialog(save ? "Save as" : "Open", 600, 460), filter_(std::move(filter)), save_(save)
    {
        // roots_ and list grow together, because changed uses the chosen row as an index into
        // roots_. Whatever skips one must skip the other.
        const auto places = [this] {  // programs call them by letters, people don't
            roots_ = {settings().documents};
            std::vector<std::string> list{"Documents"};
            for (char letter = 'A'; letter <= 'Z'; ++letter) {
                const std::string& root = settings().drives[letter - 'A'];
                if (!is_folder(root)) continue;
                roots_.push_back(root);
                // The root "/" needs its own case, since the text after its last slash would be
                // empty. A root "/srv/data" is shown as "data".
                list.push_back(letter == 'C'   ? "Company files"
                               : letter == 'H' ? "Home folder"
                               : root == "/"   ? "Whole computer"
                                               : from_utf8(root.substr(root.rfind('/') + 1)));
            }
            return list;
        };
        // The order must match the enum below, whose values index this list.
        controls = {
            {Piece::label, {20, 18, 580, 40}, "", {}},
            {Piece::list, {20, 46, 170, 366}, "", places()},
            {Piece::list, {180, 46, 580, 366}, "", {}, 0, 0, 0, true},
            {Piece::edit, {20, 378, 580, 406}, "", {}},
            {Piece::button, {388, 418, 480, 448}, save ? "Save" : "Open", {}, -1, 0, 1},
            {Piece::button, {488, 418, 580, 448}, "Cancel", {}, -1, 0, 2},
        };
        first_button = 1;
        focus = line;
        std::string folder = start.empty() ? std::string() : resolve(start);
        if (!start.empty() && !is_folder(folder)) {  // a file, to be saved under this name or another
            // Without a separator find_last_of gives npos, and adding 1 wraps to 0: all of start
            // is then the name and the folder stays open. "C:\DATA\A.TXT" gives 8, thus the name
            // "A.TXT" and the folder "C:\DATA\".
            const size_t name = start.find_last_of("\\/:") + 1;
            if (save) controls[line].text = start.substr(name);
            controls[line].selected = true;
            folder = name ? resolve(start.substr(0, name)) : std::string();
        }
        if (folder.empty()) {
            std::lock_guard held(last_lock);
            folder = last_folder;
        }
        enter(is_folder(folder) ? folder : settings().documents);
    }
    std::string chosen;

private:
    enum { where, places, files, line, take, cancel };

    static bool is_folder(const std::string& path)
    {
        struct stat info;
        return !path.empty() && !stat(path.c_str(), &info) && S_ISDIR(info.st_mode);
    }

    void enter(const std::string& folder)
    {
        folder_ = folder;
        // When saving, the typed name survives a change of folder; when opening, it would refer to
        // a file of the folder just left.
        if (!save_) controls[line].text.clear();
        std::vector<std::string> folders, plain;
        // At the top of a place, going up resolves to the same folder, so no row for it is
        // offered.
        if (resolve(name_of(folder) + "\\..") != folder) folders.push_back("..\\");
        for (const Entry& entry : entries_of(folder)) {
            if (entry.name[0] == '.') continue;
            if (entry.folder)
                folders.push_back(entry.name + "\\");
            else if (filter_.empty() || fits_pattern(entry.name, "*." + filter_))
                plain.push_back(entry.name);
        }
        controls[where].text = from_utf8(folder);
        controls[files].rows = std::move(folders);
        controls[files].rows.insert(controls[files].rows.end(), plain.begin(), plain.end());
        // The old selection and scroll position belong to the rows just replaced.
        controls[files].chosen = -1;
        controls[files].top = 0;
    }

    // What is typed may be a name here or a whole path, a folder or a file.
    void take_line()
    {
        std::string typed(trimmed(controls[line].text));
        if (typed.empty()) return;
        // A leading slash may also begin a real path. It is turned into a name only if it has one
        // and the text as typed resolves to nothing.
        if (const std::string own = name_of(to_utf8(typed)); typed[0] == '/' && !own.empty() && resolve(typed).empty())
            typed = own;
        const bool whole = typed.find(':') != typed.npos || typed[0] == '\\' || typed[0] == '/';
        std::string name = whole ? typed : name_of(folder_) + "\\" + typed;
        std::string path = resolve(name);
        if (is_folder(path)) {
            controls[line].text.clear();
            return enter(path);
        }
        // The ending is added only after the plain name has failed: with the filter "TXT", "NOTE"
        // is tried again as "NOTE.TXT". The longer name stays in name and is the one saved.
        if (path.empty() && !filter_.empty() && !fits_pattern(name, "*." + filter_))
            path = resolve(name += "." + filter_);
        if (path.empty() && (!save_ || resolve(name, true).empty()))
            return static_cast<void>(MessageBoxA(window(), ("There is no " + typed + " here.").c_str(), "Open", MB_OK));
        // All answers but Yes leave the dialog open with the typed line untouched.
        if (!path.empty() && save_ &&
            MessageBoxA(window(), (typed + " exists already. Replace it?").c_str(), "Save as",
                        MB_YESNO | MB_DEFAULT_NO) != ID_YES)
            return;
        chosen = name_of(path.empty() ? resolve(name, true) : path);
        std::string folder = resolve(chosen.substr(0, chosen.find_last_of('\\') + 1));
        {
            // Swapping keeps the lock short: the path is resolved before it, and the old text is
            // freed after it.
            std::lock_guard held(last_lock);
            last_folder.swap(folder);
        }
        end(1);
    }

    void changed(size_t control, bool taken) override
    {
        const Control& at = controls[control];
        const std::string row = at.chosen >= 0 && at.chosen < i32(at.rows.size()) ? at.rows[size_t(at.chosen)] : "";
        if (control == cancel) return end(0);
        if (control == places && !row.empty()) {
            const std::string& folder = roots_[size_t(at.chosen)];
            if (is_folder(folder)) enter(folder);
        }
        if (control == files && !row.empty()) {
            // A file row is copied to the line even when merely selected; "taken" goes further and
            // enters the folder or accepts the file.
            const bool folder = row.back() == '\\';
            if (folder && taken) return enter(resolve(name_of(folder_) + "\\" + row));
            if (!folder || !save_) controls[line].text = row;  // "Open" then opens the folder
            if (!folder && taken) take_line();
        }
        if (control == line && taken) take_line();
    }
    bool accepts() override
    {
        take_line();  // ends the dialog itself once there is a file
        return false;
    }

    std::string filter_, folder_;
    std::vector<std::string> roots_;  // of the places
    bool save_;
};

}  // namespace
}  // namespace pf

using namespace pf;

i32 pf_pick_file(HWND owner, TEXT start, TEXT filter, i32 save, BUF result, u32 size)
{
    if (size) *static_cast<char*>(result) = 0;
    std::string chosen;
    // A prepared answer replaces the dialog. Without one, a headless run leaves chosen empty and
    // ends as cancelled.
    if (!prepared_answer(chosen) && !headless()) {
        std::string only = filter ? static_cast<const char*>(filter) : "";
        if (only == "*" || only == "*.*") only.clear();
        FilePicker picker(start ? static_cast<const char*>(start) : "", only, save);
        if (picker.run(owner) == 1) chosen = picker.chosen;
        if (chosen.starts_with("C:\\")) chosen.erase(0, 2);  // what begins so lies there anyway
    }
    if (chosen.empty()) return fail(ERROR_CANCELLED);
    return give_text(chosen, result, size) != 0;
}
