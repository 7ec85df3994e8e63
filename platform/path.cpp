// Names with drives and backslashes, in any letter case, become those of the machine.
#include "path.h"
#include "codepage.h"
#include "handles.h"
#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

constexpr size_t longest_name = 259;

bool is_separator(char c) { return c == '\\' || c == '/'; }

std::string upper_text(std::string_view text)
{
    std::string result(text);
    for (char& c : result) c = char(upper(uchar(c)));
    return result;
}

// A link counts as existing even when its target is gone, because lstat does not follow it.
bool exists(const std::string& path)
{
    struct stat info;
    return !lstat(path.c_str(), &info);
}

std::string joined(const std::string& folder, std::string_view part)
{
    return (folder == "/" ? folder : folder + "/") + std::string(part);
}

struct DirCloser {
    void operator()(DIR* dir) const { closedir(dir); }
};

// The machine's names may hold "\" and ":", which part folders and drives here. Whoever puts such a file into a folder
// could have another one read or deleted in its place: it is shown with "_" instead, and found by that.
bool name_from_machine(std::string_view name, std::string& bytes)
{
    // resolve cuts a name at 0xFF, so an entry holding that byte could not be reached by its name
    // and is left out.
    if (!name_from_utf8(name, bytes) || bytes.find('\xFF') != bytes.npos) return false;
    std::ranges::replace_if(bytes, [](char c) { return c == '\\' || c == ':'; }, '_');
    return true;
}

// Names in the code page's bytes, with those as the machine keeps them.
std::vector<std::pair<std::string, std::string>> names_in(const std::string& folder)
{
    std::vector<std::pair<std::string, std::string>> names;
    const std::unique_ptr<DIR, DirCloser> dir(opendir(folder.c_str()));
    std::string bytes;
    while (const dirent* entry = dir ? readdir(dir.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != ".." && name_from_machine(name, bytes))
            names.emplace_back(bytes, name);
    }
    // The order settles which entry wins when several differ only in letter case, and which number
    // a short name gets; readdir promises no order.
    std::sort(names.begin(), names.end());
    return names;
}

// "utilit~1" is the first entry whose name without blanks begins with "utilit".
std::string find_short_name(const std::vector<std::pair<std::string, std::string>>& names, std::string_view part)
{
    const size_t tilde = part.rfind('~');
    if (tilde == part.npos || !tilde || tilde + 1 == part.size()) return {};
    u32 wanted = 0;
    for (const char digit : part.substr(tilde + 1)) {
        // The limit is tested before another digit is added, so wanted stays at or below 10009 and
        // cannot overflow.
        if (digit < '0' || digit > '9' || wanted > 1000) return {};
        wanted = wanted * 10 + u32(digit - '0');
    }
    for (const auto& [bytes, machine] : names) {
        std::string close = bytes;
        std::erase(close, ' ');
        // Only an entry that fits lowers wanted, so "utilit~2" passes over the first match and
        // returns the second.
        if (close.size() >= tilde && same_name(std::string_view(close).substr(0, tilde), part.substr(0, tilde)) &&
            !--wanted)
            return machine;
    }
    return {};
}

// The entry meant by a written part: as written, in other letters, or in its short form.
std::string find_entry(const std::string& folder, std::string_view part)
{
    // The exact spelling goes first: it spares reading the folder and picks the right one of two
    // names that differ in case. Later matches return the machine's spelling, as the listed one
    // may hold "_" instead.
    const std::string written = to_utf8(part);
    if (exists(joined(folder, written))) return written;
    const auto names = names_in(folder);
    for (const auto& [bytes, machine] : names)
        if (bytes.size() == part.size() && same_name(bytes, part)) return machine;
    return find_short_name(names, part);
}

void split(std::string_view name, std::vector<std::string>& parts)
{
    while (!name.empty()) {
        const size_t end = size_t(std::find_if(name.begin(), name.end(), is_separator) - name.begin());
        const std::string_view part = name.substr(0, end);
        name.remove_prefix(std::min(end + 1, name.size()));
        if (part == "..") {
            // At the root there is nothing to remove, so the ".." is dropped. This works on the
            // text alone: in "a\..\b" the folder "a" need not exist.
            if (!parts.empty()) parts.pop_back();
        } else if (!part.empty() && part != ".") {
            parts.emplace_back(part);
        }
    }
}

bool lies_in(const std::string& path, const std::string& root)
{
    if (root.empty() || path.compare(0, root.size(), root)) return false;
    // The root must end at a whole folder name: "/data" holds "/data/x" but not "/database". Roots
    // other than "/" are expected without a closing slash.
    return root == "/" || path.size() == root.size() || path[root.size()] == '/';
}

// The drive whose root reaches deepest towards the path; 0 = none.
char drive_for(const std::string& path, bool may_be_root)
{
    char best = 0;
    size_t deepest = 0;
    const Settings& known = settings();
    for (char letter = 'A'; letter <= 'Z'; ++letter) {
        const std::string& root = known.drives[letter - 'A'];
        // Of two equal roots the earlier letter wins. With C at "/w" and D at "/w/data", the path
        // "/w/data" belongs to D, or to C as "C:\data" if may_be_root is false.
        if (!lies_in(path, root) || root.size() <= deepest || (!may_be_root && path == root)) continue;
        best = letter;
        deepest = root.size();
    }
    return best;
}

std::string named(std::string path, bool may_be_root)
{
    if (path.empty() || path[0] != '/') {
        char folder[4096];
        if (!getcwd(folder, sizeof folder)) return {};
        path = joined(folder, path);
    }
    const char drive = drive_for(path, may_be_root);
    std::string rest;
    if (!drive || !name_from_machine(std::string_view(path).substr(settings().drives[drive - 'A'].size()), rest))
        return {};
    // Done after name_from_machine, which would have turned these backslashes into "_".
    std::replace(rest.begin(), rest.end(), '/', '\\');
    // The drive's own root leaves rest empty, and a drive at "/" leaves it without a leading
    // separator; both need one, as in "C:\".
    if (rest.empty() || rest[0] != '\\') rest.insert(0, 1, '\\');
    return std::string{drive, ':'} + rest;
}

std::string failed(u32 error)
{
    SetLastError(error);
    return {};
}

}  // namespace

// "COM1", "com1:" and "\\.\COM1" mean the same device. An empty result tells resolve to treat the
// name as a file.
std::string device_of(std::string_view name)
{
    if (name.substr(0, 4) == "\\\\.\\") name.remove_prefix(4);
    if (name.size() == 5 && name[4] == ':') name.remove_suffix(1);
    if (name.size() != 4 || name[3] < '1' || name[3] > '9') return {};
    const bool serial = same_name(name.substr(0, 3), "COM");
    if (!serial && !same_name(name.substr(0, 3), "LPT")) return {};
    if (const std::string* given = settings().find("devices", name)) {
        // An empty setting is handed back as it is, which makes the name an ordinary file name. It
        // is tested first because front() needs a character.
        const bool whole = given->empty() || given->front() == '/' || given->substr(0, 6) == "queue:";
        return whole ? *given : joined(settings().folder, *given);
    }
    // Ports count from 1 here and from 0 on the machine: COM1 is /dev/ttyS0, LPT1 is /dev/lp0.
    return serial ? "/dev/ttyS" + std::to_string(name[3] - '1') : std::string("/dev/lp") + char(name[3] - 1);
}

std::string resolve(std::string_view name, bool create)
{
    name = name.substr(0, name.find('\xFF'));
    if (name.empty()) return failed(ERROR_NO_FILE);
    if (std::string device = device_of(name); !device.empty()) return device;

    char drive = 'C';
    std::vector<std::string> parts;
    if (name.size() > 1 && name[1] == ':') {
        drive = char(upper(uchar(name[0])));
        name.remove_prefix(2);
    } else if (!is_separator(name[0])) {
        char folder[4096];
        if (!getcwd(folder, sizeof folder)) return failed(ERROR_NO_FOLDER);
        drive = drive_for(folder, true);
        const std::string here = named(folder, true);
        if (here.empty()) return failed(ERROR_NO_FOLDER);
        // The current folder's parts go in first, so that a ".." in the name can climb through
        // them.
        split(std::string_view(here).substr(2), parts);
    }
    if (drive < 'A' || drive > 'Z' || settings().drives[drive - 'A'].empty()) return failed(ERROR_NO_FOLDER);
    split(name, parts);

    std::string path = settings().drives[drive - 'A'];
    for (size_t i = 0; i < parts.size(); ++i) {
        const bool last = i + 1 == parts.size();
        std::string entry = find_entry(path, parts[i]);
        if (entry.empty()) {
            // Only the last part may be missing, and only with create, which makes nothing itself.
            // "C:\new\a.txt" fails with ERROR_NO_FOLDER while "new" is absent.
            if (!last || !exists(path)) return failed(ERROR_NO_FOLDER);
            if (!create) return failed(ERROR_NO_FILE);
            entry = to_utf8(parts[i]);
        }
        path = joined(path, entry);
    }
    return path;
}

std::string resolve(TEXT name, bool create)
{
    return resolve(std::string_view(name ? static_cast<const char*>(name) : ""), create);
}

std::string name_of(const std::string& path) { return named(path, true); }
std::string name_inside(const std::string& folder) { return named(folder, false); }

std::vector<Entry> entries_of(const std::string& folder)
{
    std::vector<Entry> entries;
    const std::string front = name_of(folder);
    for (auto& [bytes, machine] : names_in(folder)) {
        if (front.size() + 1 + bytes.size() > longest_name) continue;
        std::string path = joined(folder, machine);
        struct stat info;
        // Since stat follows links, a link is listed as the file or folder it leads to; broken
        // links, pipes and devices are left out.
        if (stat(path.c_str(), &info) || !(S_ISREG(info.st_mode) || S_ISDIR(info.st_mode))) continue;
        entries.push_back({bytes, std::move(path), S_ISDIR(info.st_mode)});
    }
    // Names alike but for letter case keep the byte order of names_in, as the sort is stable.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const Entry& a, const Entry& b) { return upper_text(a.name) < upper_text(b.name); });
    return entries;
}

bool fits_pattern(std::string_view name, std::string_view pattern)
{
    // For a name without a dot "*.*" becomes "*", so "readme" fits it.
    if (pattern.size() > 1 && pattern.substr(pattern.size() - 2) == ".*" && name.find('.') == name.npos)
        pattern.remove_suffix(2);
    size_t at = 0, star = pattern.npos, retry = 0, i = 0;
    while (at < name.size()) {
        if (i < pattern.size() && pattern[i] == '*') {
            star = i++;
            retry = at;
        } else if (i < pattern.size() && (pattern[i] == '?' || upper(uchar(pattern[i])) == upper(uchar(name[at])))) {
            ++i;
            ++at;
        } else if (star != pattern.npos) {  // let the last star take one character more
            // With "*b" against "aab" the star first takes nothing, then "a", then "aa", after
            // which "b" matches.
            i = star + 1;
            at = ++retry;
        } else {
            return false;
        }
    }
    // Stars left over may stand for nothing; a "?" or letter left over means the name was too
    // short.
    return pattern.find_first_not_of('*', i) == pattern.npos;
}

u32 give_text(std::string_view text, BUF result, u32 size)
{
    // Cleared first, so a failure leaves an empty string. The size includes the closing zero: 10
    // bytes hold at most 9 characters, and with 0 nothing is written.
    if (size) *static_cast<char*>(result) = 0;
    if (text.empty()) return 0;
    if (text.size() >= size) return u32(fail(ERROR_BAD_ARGUMENT));
    std::memcpy(result, text.data(), text.size());
    static_cast<char*>(result)[text.size()] = 0;
    return u32(text.size());
}

}  // namespace pf

using namespace pf;

u32 pf_path(TEXT name, i32 create, char* path, u32 size) { return give_text(resolve(name, create), path, size); }
u32 pf_name(const char* path, BUF name, u32 size) { return give_text(name_of(path), name, size); }
