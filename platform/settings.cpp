// Settings files, and the folders that they name.
#include "settings.h"
#include "codepage.h"
#include "handles.h"
#include <cerrno>
#include <climits>
#include <ctime>
#include <fcntl.h>
#include <filesystem>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

std::atomic<const Settings*> current = nullptr;

std::string home_folder()
{
    if (const char* home = std::getenv("HOME"); home && *home == '/') return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir && *user->pw_dir ? user->pw_dir : "/";
}

std::string plain_path(const std::string& folder, std::string_view path)
{
    std::error_code error;
    const auto whole = std::filesystem::path(folder) / std::filesystem::path(path);
    const auto clean = std::filesystem::weakly_canonical(whole, error);
    std::string text = error ? whole.lexically_normal().string() : clean.string();
    while (text.size() > 1 && text.back() == '/') text.pop_back();
    return text;
}

// A folder for passing files that only this user can read. Someone else may have made one of the same name.
std::string private_folder(const std::string& path)
{
    struct stat info;
    mkdir(path.c_str(), 0700);
    if (!lstat(path.c_str(), &info) && S_ISDIR(info.st_mode) && info.st_uid == getuid()) {
        chmod(path.c_str(), 0700);
        return path;
    }
    std::string own = path + "-XXXXXX";
    return mkdtemp(own.data()) ? own : std::string();
}

std::string default_temp()
{
    std::error_code error;
    const auto base = std::filesystem::temp_directory_path(error);
    std::string path =
        private_folder((error ? std::string("/tmp") : base.string()) + "/quenvale-" + std::to_string(getuid()));
    // The system clears away what lay there unused for days, though not a folder that is held. Nothing could be
    // printed any more after the holidays.
    const int held = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (held >= 0) flock(held, LOCK_SH);
    return path;
}

std::string documents_folder()
{
    for (const char* name : {"/Documents", "/documents"}) {
        const std::string path = home_folder() + name;
        std::error_code error;
        if (std::filesystem::is_directory(path, error)) return path;
    }
    return home_folder();
}

const Settings* read_settings()
{
    auto* made = new Settings;
    const char* given = std::getenv("KAV_SETTINGS");
    const std::string file = given && *given ? plain_path(std::filesystem::current_path(), given)
                                             : machine_folder_of_program() + "/kavren.ini";
    made->file = file;
    made->folder = std::filesystem::path(file).parent_path();
    std::string text;
    if (read_whole(file, text))
        made->lines = parse_ini(text, &made->damage);
    else if (errno != ENOENT || (given && *given))
        made->damage = "cannot be read";
    if (!made->damage.empty()) made->damage = file + ": " + made->damage;

    made->drives['C' - 'A'] = plain_path(made->folder, "drive_c");
    made->drives['H' - 'A'] = plain_path("/", home_folder());
    made->drives['Z' - 'A'] = "/";
    for (const IniLine& line : made->lines) {
        if (!same_name(line.section, "drives") || line.key.empty()) continue;
        const uchar letter = upper(uchar(line.key[0]));
        if (letter >= 'A' && letter <= 'Z') made->drives[letter - 'A'] = plain_path(made->folder, line.value);
    }
    const std::string* documents = made->find("folders", "documents");
    made->documents = documents ? plain_path(made->folder, *documents) : documents_folder();
    const std::string* temp = made->find("folders", "temp");
    made->temp = temp ? plain_path(made->folder, *temp) : default_temp();
    return made;
}

u32 give(std::string_view text, BUF result, u32 size)
{
    if (!size) return 0;
    const size_t length = std::min<size_t>(text.size(), size - 1);
    std::memcpy(result, text.data(), length);
    static_cast<char*>(result)[length] = 0;
    return u32(length);
}

}  // namespace

const std::string* Settings::find(std::string_view section, std::string_view key) const
{
    for (const IniLine& line : lines)
        if (same_name(line.section, section) && same_name(line.key, key)) return &line.value;
    return nullptr;
}

const Settings& settings()
{
    const Settings* known = current.load(std::memory_order_acquire);
    if (known) return *known;
    const Settings* made = read_settings();
    if (current.compare_exchange_strong(known, made)) return *made;
    delete made;
    return *known;
}

// Readers may still hold the earlier ones, so those stay.
const Settings& load_settings()
{
    const Settings* made = read_settings();
    current.store(made, std::memory_order_release);
    return *made;
}

bool headless()
{
    const char* given = std::getenv("KAV_HEADLESS");
    return given && *given && std::strcmp(given, "0") != 0;
}

std::string out_file(std::string_view name)
{
    const char* given = std::getenv("KAV_OUT");
    const std::string path = std::string(given && *given ? given : "out") + "/" + std::string(name);
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
    return path;
}

static bool append_line(const std::string& path, const std::string& line)
{
    const int log = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (log < 0) return false;
    const ssize_t written = write(log, line.data(), line.size());  // in one call: several processes share the file
    close(log);
    return written == ssize_t(line.size());
}

// The log before this one stays beside it; what is older goes.
static void limit_log(const std::string& path)
{
    constexpr off_t largest_log = 10 << 20;
    const int log = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat opened, named;
    if (log >= 0 && !fstat(log, &opened) && opened.st_size > largest_log && !flock(log, LOCK_EX | LOCK_NB) &&
        !stat(path.c_str(), &named) && named.st_ino == opened.st_ino)  // else another station was first
        rename(path.c_str(), (path + ".old").c_str());
    if (log >= 0) close(log);
}

void log_line(std::string_view file, std::string_view line) { append_line(out_file(file), std::string(line) + "\n"); }

std::string machine_folder_of_program()
{
    std::error_code error;
    const auto program = std::filesystem::read_symlink("/proc/self/exe", error);
    return error ? "." : program.parent_path().string();
}

bool same_name(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return upper(uchar(x)) == upper(uchar(y)); });
}

std::string_view trimmed(std::string_view text)
{
    const size_t first = text.find_first_not_of(" \t\r\n");
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1);
}

std::vector<IniLine> parse_ini(std::string_view text, std::string* damage)
{
    std::vector<IniLine> lines;
    std::string section;
    u32 number = 0;
    if (text.substr(0, 3) == "\xEF\xBB\xBF") text.remove_prefix(3);
    while (!text.empty()) {
        const size_t end = text.find('\n');
        const std::string_view line = trimmed(text.substr(0, end));
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
        ++number;
        if (line.empty() || line[0] == ';' || line[0] == '#') continue;
        const size_t equals = line.find('=');
        if (line[0] == '[' && line.back() == ']') {
            section = trimmed(line.substr(1, line.size() - 2));
        } else if (equals != line.npos && equals) {
            std::string_view value = trimmed(line.substr(equals + 1));
            if (value.size() > 1 && value.front() == '"' && value.back() == '"')
                value = value.substr(1, value.size() - 2);
            lines.push_back({section, std::string(trimmed(line.substr(0, equals))), std::string(value)});
        } else if (damage && damage->empty()) {
            *damage = "line " + std::to_string(number) + " is neither a [section] nor \"name = value\"";
        }
    }
    return lines;
}

bool read_whole(const std::string& path, std::string& bytes)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    bytes.clear();
    char part[16384];
    ssize_t got;
    while ((got = read(file, part, sizeof part)) > 0) bytes.append(part, size_t(got));
    const int error = errno;
    close(file);
    errno = error;
    return got == 0;
}

}  // namespace pf

using namespace pf;

// Beside the settings file when this user may write there, else in the folder for temporary files.
void pf_log(TEXT line)
{
    const time_t now = time(nullptr);
    tm parts{};
    localtime_r(&now, &parts);
    char time_text[40];
    strftime(time_text, sizeof time_text, "%Y-%m-%d %H:%M:%S ", &parts);
    std::string text = time_text + to_utf8(static_cast<const char*>(line)) + "\n";
    std::replace(text.begin(), text.end() - 1, '\n', ' ');
    const std::string places[] = {headless() ? out_file("kavren.log") : settings().folder + "/kavren.log",
                                  settings().temp + "/kavren.log"};
    for (const std::string& place : places) {
        limit_log(place);
        if (append_line(place, text)) return;
    }
}

u32 pf_setting_line(TEXT section, u32 wanted, BUF key, u32 key_size, BUF value, u32 size)
{
    for (const IniLine& line : settings().lines) {
        if (!same_name(line.section, static_cast<const char*>(section)) || wanted--) continue;
        give(from_utf8(line.key), key, key_size);
        give(from_utf8(line.value), value, size);
        return 1;
    }
    return 0;
}
