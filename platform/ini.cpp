// Small text files of settings that other programs read too.
#include "file.h"
#include "codepage.h"
#include "ini_values.h"
#include "path.h"
#include "printer.h"
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

std::string_view text_of(TEXT text) { return text ? static_cast<const char*>(text) : ""; }

// Returns the length without the closing zero: "printer" into 5 bytes gives "prin" and 4. With
// size 0 nothing is written, not even the zero.
u32 give_cut(std::string_view text, BUF result, u32 size)
{
    if (!size) return 0;
    text = text.substr(0, size - 1);
    std::memcpy(result, text.data(), text.size());
    static_cast<char*>(result)[text.size()] = 0;
    return u32(text.size());
}

// The file is replaced at every change, so a lock holds only while the path still leads to what was locked.
class LockedFile
{
public:
    explicit LockedFile(const std::string& path)
    {
        for (;;) {
            number_ = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
            if (number_ < 0) return;
            struct stat now;
            // Another writer may replace the file between open and flock. The lock then sits on a
            // file the path no longer names, so the numbers differ and everything starts again.
            if (!flock(number_, LOCK_EX) && !fstat(number_, &opened) && !stat(path.c_str(), &now) &&
                now.st_ino == opened.st_ino && now.st_dev == opened.st_dev)
                return;
            ::close(number_);
        }
    }
    ~LockedFile()
    {
        // Closing also gives up the lock.
        if (number_ >= 0) ::close(number_);
    }
    bool is_open() const { return number_ >= 0; }
    // Filled only when is_open() is true; write_values takes the file's permissions from it.
    struct stat opened;

private:
    int number_;
};

struct Span {
    size_t begin, end;  // without the line end
};

// In "a=1\r\nb" the line at 0 is {0, 3}: both the \r and the \n are left out. The last line may
// lack a line end.
Span line_at(std::string_view text, size_t begin)
{
    size_t end = std::min(text.find('\n', begin), text.size());
    return {begin, end > begin && text[end - 1] == '\r' ? end - 1 : end};
}

std::string_view key_of(std::string_view line)
{
    const size_t equals = line.find('=');
    // The test for ';' is reached only when there is a '=', so the trimmed line has a first
    // character.
    return equals == line.npos || trimmed(line)[0] == ';' ? std::string_view() : trimmed(line.substr(0, equals));
}

// Reading takes off blanks and one pair of quotes, so a value that has its own needs a pair more.
std::string written_value(std::string_view value)
{
    std::string line(value);
    // A line break within a value would start a new line in the file, which could be read as
    // another key or section.
    std::replace_if(
        line.begin(), line.end(), [](char c) { return c == '\r' || c == '\n'; }, ' ');
    // A single quote character is not a pair, hence the size test.
    const bool quoted = line.size() > 1 && line.front() == '"' && line.back() == '"';
    return quoted || trimmed(line).size() != line.size() ? '"' + line + '"' : line;
}

// Returns the whole text with one key set, or removed when value is null. Only the first section
// of that name is looked at. A key found there is replaced in place; otherwise it is added to the
// section, or a new section is put at the end.
std::string changed_text(const std::string& text, std::string_view section, std::string_view key, TEXT value)
{
    const std::string line_end = text.find("\r\n") == text.npos ? "\n" : "\r\n";
    const std::string line = value ? std::string(key) + "=" + written_value(text_of(value)) : "";
    bool inside = false;
    size_t last = text.npos;  // end of the last line of the section that is not blank
    for (size_t begin = 0; begin < text.size();) {
        const Span span = line_at(text, begin);
        // Never passes the end: for "a=1" without a line end it is min(npos, 2) + 1 = 3, which
        // ends the loop.
        const size_t next = std::min(text.find('\n', begin), text.size() - 1) + 1;
        const std::string_view found = trimmed(std::string_view(text).substr(span.begin, span.end - span.begin));
        if (found.size() > 1 && found.front() == '[' && found.back() == ']') {
            if (inside) break;
            inside = same_name(trimmed(found.substr(1, found.size() - 2)), section);
        } else if (inside && !found.empty() && same_name(key_of(found), key)) {
            // A changed line keeps its own line end, since the rest is taken from span.end; a
            // removed one goes together with it.
            return value ? text.substr(0, span.begin) + line + text.substr(span.end)
                         : text.substr(0, span.begin) + text.substr(next);
        }
        // The section's heading counts too, so in an empty section the new key goes right below
        // it. Blank lines before the next section stay behind the new key.
        if (inside && !found.empty()) last = span.end;
        begin = next;
    }
    if (!value) return text;
    if (last != text.npos) return text.substr(0, last) + line_end + line + text.substr(last);
    // Without this, the new heading would be glued to a last line that has no line end.
    const std::string gap = text.empty() || text.back() == '\n' ? "" : line_end;
    return text + gap + "[" + std::string(section) + "]" + line_end + line + line_end;
}

// On a new machine the PDF printer's folder is not there yet, and its file could not be told where the pages go.
void make_folders_for(std::string_view name)
{
    // Goes from the outermost folder inwards, as mkdir makes one level at a time: "C:\a\b.pdf"
    // tries "C:", then "C:\a". Folders that exist already make mkdir fail, which is ignored.
    for (size_t end = 0; (end = name.find_first_of("\\/", end + 1)) != name.npos;)
        if (const std::string path = resolve(name.substr(0, end), true); !path.empty()) mkdir(path.c_str(), 0777);
}

bool holds_secret(const std::string& text)
{
    for (const IniLine& line : parse_ini(text, nullptr)) {
        std::string key = line.key;
        for (char& c : key) c = char(upper(uchar(c)));
        if (key.find("PASSWORD") != key.npos) return true;
    }
    return false;
}

i32 write_values(TEXT section, std::span<const IniValue> values, TEXT file, bool makes_folders)
{
    std::string path = resolve(file, true);
    if (path.empty() && makes_folders) {
        make_folders_for(text_of(file));
        path = resolve(file, true);
    }
    if (path.empty()) return 0;
    // Must be held from before the reading until the new file is in place; otherwise two writers
    // could start from the same text and one change would be lost.
    const LockedFile lock(path);
    std::string text;
    if (!lock.is_open() || !read_whole(path, text)) return fail(error_of_errno());
    std::string changed = text;
    for (const IniValue& each : values)
        changed = changed_text(changed, text_of(section), text_of(each.key), each.value);
    // A file with a password in it becomes readable for its owner alone; any other keeps the
    // permissions it had.
    const u32 mode = holds_secret(changed) ? 0600 : lock.opened.st_mode & 0777;
    // An unchanged text is still written again if its permissions have to change.
    if (changed == text && mode == (lock.opened.st_mode & 0777)) return 1;
    return replace_whole(path, changed, mode) ? 1 : fail(error_of_errno());
}

}  // namespace
}  // namespace pf

using namespace pf;

// The first matching line counts. A file that cannot be read and a key that is not found both lead
// to the preset.
u32 GetPrivateProfileStringA(TEXT section, TEXT key, TEXT preset, BUF value, u32 size, TEXT file)
{
    std::string text;
    const std::string path = resolve(file);
    if (!path.empty() && read_whole(path, text))
        for (const IniLine& line : parse_ini(text, nullptr))
            if (same_name(line.section, text_of(section)) && same_name(line.key, text_of(key)))
                return give_cut(line.value, value, size);
    return give_cut(text_of(preset), value, size);
}

i32 WritePrivateProfileStringA(TEXT section, TEXT key, TEXT value, TEXT file)
{
    if (!section && !key && !value) return 1;  // the flush: nothing is kept back
    const IniValue one{static_cast<const char*>(key), static_cast<const char*>(value)};
    // The value also decides about folders: none are made just to remove a key.
    return write_values(section, {&one, 1}, file, value);
}

// All values go into the file with one replacement, so a reader does not meet half of them.
i32 pf_write_values(TEXT section, std::span<const IniValue> values, TEXT file)
{
    return write_values(section, values, file, true);
}

// Only the default printer is ever asked for.
u32 GetProfileStringA(TEXT, TEXT, TEXT preset, BUF value, u32 size)
{
    const std::string name = default_destination();
    return give_cut(name.empty() ? std::string(text_of(preset)) : name + ",winspool,PORT", value, size);
}
