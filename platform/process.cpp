// Starts other programs, without a shell.
#include "process.h"
#include "codepage.h"
#include "handles.h"
#include "path.h"
#include <condition_variable>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <mutex>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

extern char** environ;

namespace pf
{
namespace
{

struct Process : Object {
    static constexpr Kind kind = Kind::process;
    u32 row = 0;  // of the known programs, for one that was enumerated
};

// Programs that the system asks for by name, and what stands for them when the settings don't say.
constexpr std::pair<std::string_view, std::string_view> usual_programs[] = {
    {"SCALC.EXE", "soffice --calc"}, {"SWRITER.EXE", "soffice --writer"}, {"SOFFICE.EXE", "soffice"},
    {"ACRORD32.EXE", "xdg-open"},    {"MSPAINT.EXE", "xdg-open"},
};

std::string_view last_part(std::string_view name) { return name.substr(name.find_last_of("\\/:") + 1); }

// Words parted by blanks outside double quotes.
std::vector<std::string> words_of(std::string_view text)
{
    std::vector<std::string> words;
    bool quoted = false, begun = false;
    for (const char c : text) {
        if (c == '"') {
            quoted = !quoted;
            if (!begun) words.emplace_back();
            begun = true;
        } else if ((c == ' ' || c == '\t') && !quoted) {
            begun = false;
        } else {
            if (!begun) words.emplace_back();
            begun = true;
            words.back() += c;
        }
    }
    return words;
}

struct Row {
    std::string name;
    Command command;
};

std::vector<Row> known_programs()
{
    std::vector<Row> rows;
    for (const IniLine& line : settings().lines)
        if (same_name(line.section, "programs")) rows.push_back({line.key, words_of(line.value)});
    for (const auto& [name, command] : usual_programs) {
        const auto given = [&name](const Row& row) { return same_name(row.name, name); };
        if (std::none_of(rows.begin(), rows.end(), given)) rows.push_back({std::string(name), words_of(command)});
    }
    return rows;
}

bool is_file(const std::string& path)
{
    struct stat info;
    return !path.empty() && !stat(path.c_str(), &info) && S_ISREG(info.st_mode);
}

// A document is shown by the program that the desktop has for it: a command without a reader in front names only that.
// On shared folders every file may be run, so its first signs tell what it is.
Command command_for(std::string path)
{
    char first[4] = {};
    FILE* file = std::fopen(path.c_str(), "re");
    const bool known = file && std::fread(first, 1, sizeof first, file);
    if (file) std::fclose(file);
    if (known && std::memcmp(first, "#!", 2) && std::memcmp(first + 1, "ELF", 3)) return {"xdg-open", std::move(path)};
    return {std::move(path)};
}

// What runs for a program's name; empty = there is none.
Command find_program(std::string_view name)
{
    if (name.empty()) return {"xdg-open"};  // no reader chosen: the desktop's own
    for (Row& row : known_programs())
        if (same_name(row.name, last_part(name))) return std::move(row.command);
    std::string path = resolve(name);
    return is_file(path) ? command_for(std::move(path)) : Command();
}

std::string argument_of(std::string_view word)
{
    const std::string path = word.empty() || word[0] == '-' ? std::string() : resolve(word);
    struct stat info;
    return !path.empty() && !stat(path.c_str(), &info) ? path : to_utf8(word);
}

void add_arguments(Command& command, std::string_view text)
{
    text = trimmed(text);
    if (text.empty()) return;
    const std::string whole = resolve(text);
    if (is_file(whole)) {
        command.push_back(whole);
        return;
    }
    for (const std::string& word : words_of(text)) command.push_back(argument_of(word));
}

// Takes the first word, or what stands in quotes, off the front.
std::string take_word(std::string_view& text)
{
    text = trimmed(text);
    const bool quoted = !text.empty() && text[0] == '"';
    if (quoted) text.remove_prefix(1);
    const size_t end = std::min(text.find(quoted ? '"' : ' '), text.size());
    const std::string word(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    return word;
}

// An unquoted path with blanks: the longest front part that is a file.
Command find_longest(std::string_view text, std::string_view& rest)
{
    for (size_t end = text.size(); end != text.npos && end; end = text.rfind(' ', end - 1)) {
        const std::string path = resolve(text.substr(0, end));
        if (!is_file(path)) continue;
        rest = text.substr(end);
        return command_for(path);
    }
    return {};
}

Command parse_command(std::string_view text)
{
    std::string_view rest = text = trimmed(text);
    if (text.empty()) return {};
    Command command = find_program(take_word(rest));
    if (command.empty()) command = find_longest(text, rest);
    if (!command.empty()) add_arguments(command, rest);
    return command;
}

void log_start(const Command& command)
{
    std::string line;
    for (const std::string& word : command) {
        if (!line.empty()) line += ' ';
        line += word.empty() || word.find(' ') != word.npos ? '"' + word + '"' : word;
    }
    log_line("exec.log", line);
}

struct Ending {
    std::mutex mutex;
    std::condition_variable ended;
    int status = -1;
};

u32 start(const Command& command)
{
    if (command.empty()) return ERROR_NO_FILE;
    if (!headless()) return start_program(command);
    log_start(command);
    return 0;
}

}  // namespace

bool is_installed(const std::string& program)
{
    if (program.find('/') != program.npos) return !access(program.c_str(), X_OK);
    const char* path = std::getenv("PATH");
    std::string_view folders = path ? path : "/usr/bin:/bin";
    while (!folders.empty()) {
        const size_t end = std::min(folders.find(':'), folders.size());
        if (!access((std::string(folders.substr(0, end)) + "/" + program).c_str(), X_OK)) return true;
        folders.remove_prefix(std::min(end + 1, folders.size()));
    }
    return false;
}

static u32 spawn(const Command& command, int output, pid_t& child)
{
    posix_spawnattr_t attributes;
    posix_spawn_file_actions_t files;
    posix_spawnattr_init(&attributes);
    posix_spawn_file_actions_init(&files);
    sigset_t none, every;
    sigemptyset(&none);
    sigfillset(&every);
    posix_spawnattr_setsigmask(&attributes, &none);
    posix_spawnattr_setsigdefault(&attributes, &every);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSID);
    posix_spawn_file_actions_addopen(&files, 0, "/dev/null", O_RDONLY, 0);
    if (output >= 0) posix_spawn_file_actions_adddup2(&files, output, 1);
    posix_spawn_file_actions_addclosefrom_np(&files, 3);
    std::vector<char*> words;
    for (const std::string& word : command) words.push_back(const_cast<char*>(word.c_str()));
    words.push_back(nullptr);
    const int error = posix_spawnp(&child, words[0], &files, &attributes, words.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&attributes);
    errno = error;
    return error ? error_of_errno() : 0;
}

static int wait_for_end(pid_t child)
{
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) {}
    return status;
}

u32 start_program(const Command& command, u32 wait_ms)
{
    pid_t child = 0;
    if (const u32 error = spawn(command, -1, child)) return error;
    const auto ending = std::make_shared<Ending>();
    std::thread([child, ending] {  // collects the program when it has ended
        const int status = wait_for_end(child);
        std::lock_guard guard(ending->mutex);
        ending->status = status;
        ending->ended.notify_all();
    })
        .detach();
    if (!wait_ms) return 0;
    std::unique_lock lock(ending->mutex);
    ending->ended.wait_for(lock, std::chrono::milliseconds(wait_ms), [&ending] { return ending->status >= 0; });
    return ending->status > 0 ? u32(ERROR_BAD_ARGUMENT) : 0;
}

bool read_program(const Command& command, std::string& output, u32 wait_ms)
{
    int ends[2];
    pid_t child = 0;
    output.clear();
    if (pipe2(ends, O_CLOEXEC)) return false;
    const bool started = !spawn(command, ends[1], child);
    ::close(ends[1]);
    const u32 start = timeGetTime();
    bool complete = false;
    while (started && !complete) {
        const u32 gone = timeGetTime() - start;
        pollfd ready{ends[0], POLLIN, 0};
        if (gone >= wait_ms || poll(&ready, 1, int(wait_ms - gone)) == 0) break;
        char part[4096];
        const ssize_t got = read(ends[0], part, sizeof part);
        if (got > 0) output.append(part, size_t(got));
        complete = got == 0;
    }
    ::close(ends[0]);
    if (!started) return false;
    if (!complete) kill(child, SIGKILL);
    return wait_for_end(child) == 0 && complete;
}

}  // namespace pf

using namespace pf;

u32 WinExec(TEXT command, u32)
{
    const u32 error = start(parse_command(static_cast<const char*>(command)));
    SetLastError(error);
    return error ? std::min<u32>(error, 31) : 33;
}

i32 CreateProcessA(TEXT program, TEXT given, const void*, const void*, i32, u32, const void*, TEXT, const STARTUPINFOA*,
                   PROCESS_INFORMATION* started)
{
    std::string_view text = given ? static_cast<const char*>(given) : "";
    Command command;
    if (program) {
        const std::string_view name = static_cast<const char*>(program);
        command = find_program(name);
        std::string_view rest = text;
        const std::string first = take_word(rest);
        if (same_name(first, "/o") || (!name.empty() && same_name(last_part(first), last_part(name)))) text = rest;
        if (!command.empty()) add_arguments(command, text);
    } else {
        command = parse_command(text);
    }
    if (const u32 error = start(command)) return fail(error);
    if (started) *started = {add(std::make_shared<Process>()), add(std::make_shared<Process>()), 0, 0};
    return 1;
}

// The list serves to find a spreadsheet, a word processor or a PDF reader, running or not.
i32 EnumProcesses(u32* ids, u32 bytes, u32* used)
{
    const auto rows = known_programs();
    *used = 0;
    for (u32 i = 0; i < rows.size() && *used + sizeof *ids <= bytes; ++i) {
        if (rows[i].command.empty() || (!headless() && !is_installed(rows[i].command[0]))) continue;
        ids[*used / sizeof *ids] = i + 1;
        *used += u32(sizeof *ids);
    }
    return 1;
}

HANDLE OpenProcess(u32, i32, u32 id)
{
    if (!id || id > known_programs().size()) return HANDLE(fail(ERROR_BAD_ARGUMENT));
    auto process = std::make_shared<Process>();
    process->row = id;
    return add(std::move(process));
}

i32 EnumProcessModules(HANDLE process, HANDLE* modules, u32 bytes, u32* used)
{
    if (!get<Process>(process)) return 0;
    if (bytes >= sizeof *modules) *modules = process;
    *used = sizeof *modules;
    return 1;
}

u32 GetModuleFileNameExA(HANDLE handle, HANDLE, BUF name, u32 size)
{
    const auto process = get<Process>(handle);
    const auto rows = known_programs();
    if (!process || !process->row || process->row > rows.size()) return 0;
    std::string file = rows[process->row - 1].name;
    for (char& c : file) c = char(upper(uchar(c)));
    return give_text("C:\\PROGRAMS\\" + file, name, size);
}
