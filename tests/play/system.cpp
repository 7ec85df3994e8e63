// Starts the system without a screen and talks to it.
#include "system.h"
#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <poll.h>
#include <spawn.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <thread>
#include <utility>

namespace fs = std::filesystem;

// The player lies beside the programs it plays with, in the build folder of their source.
std::string build_folder()
{
    const char* given = std::getenv("KAV_BUILD");
    return given && *given ? given : fs::read_symlink("/proc/self/exe").parent_path().string();
}

std::string source_folder()
{
    if (const char* given = std::getenv("KAV_SOURCE"); given && *given) return given;
    fs::path folder = fs::absolute(build_folder());
    while (folder.has_relative_path() && !fs::exists(folder / "company/builder_main.cpp"))
        folder = folder.parent_path();
    return folder.string();
}

// Asked each time round, so that what others do meanwhile is seen.
bool Patience::ends()
{
    static const long processors = sysconf(_SC_NPROCESSORS_ONLN);
    double load = 0, running = 0;  // the load counts those who wait for the disk, too
    if (std::string word; std::ifstream("/proc/loadavg") >> load >> word >> word >> running) {}
    const Clock::time_point now = Clock::now();
    const double gone = std::chrono::duration<double>(now - std::exchange(seen_, now)).count();
    left_ -= gone * double(processors) / std::max({double(processors), load, running});
    return left_ <= 0;
}

static bool is_up_to_date(const fs::path& made)
{
    if (!fs::exists(made)) return false;
    const auto when = fs::last_write_time(made);
    for (const char* maker : {"/builder", "/lib/libreportsmith.so", "/lib/librecord.so", "/lib/libindex.so"})
        if (fs::last_write_time(build_folder() + maker) > when) return false;
    for (const auto& entry : fs::recursive_directory_iterator(source_folder() + "/company"))
        if (entry.is_regular_file() && entry.last_write_time() > when) return false;
    return true;
}

// Several days may begin at the same time; one of them makes the companies.
static void need_companies()
{
    const fs::path made = fs::path(build_folder()) / "company";
    fs::create_directories(made);
    const int lock = open((made / "making").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    flock(lock, LOCK_EX);
    if (!is_up_to_date(made / "LIBRARY.APL")) {
        setenv("KAV_SOURCE", source_folder().c_str(), 1);
        const std::string day = "KAV_TODAY=" KAV_TEST_DAY;  // also when this day is played on another
        if (std::system((day + " '" + build_folder() + "/builder' '" + made.string() + "'").c_str()))
            throw Miss{"the demonstration companies", "the builder failed"};
        fs::last_write_time(made / "LIBRARY.APL", fs::file_time_type::clock::now());
    }
    close(lock);
}

void System::copy_company(const std::string& name, const std::string& display)
{
    need_companies();
    cut();
    fs::remove_all(folder_);
    fs::create_directories(folder_);
    company_folder_ = folder_;
    company_ = name + ".APL";
    for (char& c : company_) c = char(std::toupper(c));
    const fs::path made = fs::path(build_folder()) / "company";
    if (!fs::exists(made / company_)) throw Miss{"a company " + name, "there is none in " + made.string()};
    const bool alone = company_ == "LIBRARY.APL";  // the installation's own screens, without a company
    fs::copy_file(made / "LIBRARY.APL", fs::path(folder_) / "LIBRARY.APL");
    if (!alone) fs::copy_file(made / company_, fs::path(folder_) / company_);
    for (const auto& file : fs::directory_iterator(made))  // the reports that it is delivered with
        if (!alone && file.path().extension() == ".R$G")
            fs::copy_file(file, fs::path(folder_) / file.path().filename());
    for (const char* const beside : {"/photos", "/files"}) {  // what people have outside the company
        const std::string own = "/company/" + name + beside;
        if (!fs::exists(source_folder() + own)) continue;
        fs::create_directories(fs::path(folder_ + own).parent_path());
        fs::copy(source_folder() + own, folder_ + own);
    }
    std::ofstream settings(folder_ + "/kavren.ini");
    settings << "[drives]\nC = " << folder_ << "\n[folders]\ntemp = " << folder_ << "/temp\ndocuments = " << folder_
             << "\n[databases]\n25 = C:\\LIBRARY.APL\n";
    if (!alone) settings << "1 = C:\\" << company_ << "\n";
    if (!display.empty()) settings << "[display]\nsize = " << display << "\n";
    settings << settings_;
    fs::create_directories(folder_ + "/temp");
    const char* const server = std::getenv("KAV_ON_SERVER");  // see tests/on_server.sh
    if (!server) return;
    settings << "[server]\naddress = postgresql://books@/postgres?host=" << server << std::endl;
    setenv("KAV_SETTINGS", (folder_ + "/kavren.ini").c_str(), 1);
    char known[600];
    pf_settings_file(known, sizeof known);  // the player keeps to these; those of a second station go with it
    for (std::string name : {std::string("LIBRARY.APL"), company_}) {
        if (name == "LIBRARY.APL" && alone) continue;
        std::string there = name.substr(0, name.find('.'));
        for (char& c : there) c = char(std::tolower(c));
        const std::string copy = "'" + build_folder() + "/copybooks' --replace '" + folder_ + "/" + name +
                                 "' server:" + there + " >/dev/null";
        if (std::system(copy.c_str())) throw Miss{name + " on the server", "it is not there"};
    }
}

void System::let_work(const std::string& steps)
{
    setenv("KAV_SOURCE", source_folder().c_str(), 1);
    // On a server he is another station of this computer.
    const std::string clerk =
        "env -u KAV_ON_SERVER '" + build_folder() + "/books' work " + steps + " 1 '" + company_file() + "' >/dev/null";
    if (std::system(clerk.c_str())) throw Miss{steps + " steps of work", "the books do not agree, or are not built"};
}

void System::add_company(const std::string& file)
{
    const fs::path made = fs::path(build_folder()) / "company";
    fs::copy_file(made / (fs::exists(made / file) ? file : company_), folder_ + "/" + file);
}

std::string System::delivered_company() const
{
    const std::string copy = company_folder_ + "/temp/delivered.apl";  // a second station has no folder of its own
    fs::copy_file(fs::path(build_folder()) / "company" / company_, copy, fs::copy_options::overwrite_existing);
    return copy;
}

void System::renew_screens()
{
    std::string company = company_.substr(0, company_.find('.'));
    for (char& c : company) c = char(std::tolower(c));
    const std::string builder = "'" + build_folder() + "/builder' --screens '" + company_folder_ + "' library ";
    setenv("KAV_SOURCE", source_folder().c_str(), 1);
    if (std::system((builder + company).c_str())) throw Miss{"new screens", "the builder failed"};
}

void System::share_company(const System& other)
{
    fs::create_directories(folder_ + "/temp");
    company_folder_ = other.company_folder_;
    company_ = other.company_;
    std::ifstream from(other.folder_ + "/kavren.ini");
    std::string settings{std::istreambuf_iterator<char>(from), {}};
    if (std::getenv("KAV_ON_SERVER")) {  // a computer of his own, which fetches the company
        company_folder_ = folder_;
        for (size_t at = 0; (at = settings.find(other.folder_, at)) != settings.npos; at += folder_.size())
            settings.replace(at, other.folder_.size(), folder_);
        for (const auto& file : fs::directory_iterator(other.company_folder_))
            if (file.path().extension() == ".R$G")
                fs::copy_file(file, fs::path(folder_) / file.path().filename(), fs::copy_options::overwrite_existing);
        if (const std::string beside = "/company";
            fs::exists(other.folder_ + beside))  // what people have outside of it
            fs::copy(other.folder_ + beside, folder_ + beside,
                     fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    }
    std::ofstream(folder_ + "/kavren.ini") << settings;
}

void System::start()
{
    const std::string commands = folder_ + "/commands", answers = folder_ + "/answers", log = folder_ + "/log";
    for (const std::string& pipe : {commands, answers}) {
        unlink(pipe.c_str());
        if (mkfifo(pipe.c_str(), 0600)) throw Miss{"a pipe in " + folder_, std::strerror(errno)};
    }
    setenv("KAV_HEADLESS", "1", 1);
    setenv("KAV_SETTINGS", (folder_ + "/kavren.ini").c_str(), 1);
    setenv("KAV_OUT", folder_.c_str(), 1);
    setenv("KAV_SCRIPT", commands.c_str(), 1);
    setenv("KAV_ANSWER", answers.c_str(), 1);

    signal(SIGXFSZ, SIG_IGN);  // passed on: a full disk is an error there, not the end
    const std::string program = build_folder() + "/kavren";
    const char* arguments[] = {program.c_str(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, 1, log.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600);
    posix_spawn_file_actions_adddup2(&files, 1, 2);
    may_end_ = false;
    const int failed = posix_spawn(&process_, program.c_str(), &files, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&files);
    if (failed) throw Miss{program, std::strerror(failed)};

    // Both ends are opened for reading and writing, so that neither side waits for the other here.
    commands_ = open(commands.c_str(), O_RDWR | O_CLOEXEC);
    answers_ = open(answers.c_str(), O_RDWR | O_CLOEXEC);
    unread_.clear();
}

void System::turn_database(const std::string& how)
{
    const char* const server = std::getenv("KAV_ON_SERVER");
    const std::string turn = "'" + source_folder() + "/tests/own_server.sh' '" + (server ? server : "") + "' " + how;
    if (!server || std::system(turn.c_str())) throw Miss{"a server that does it", "there is none"};
    if (how == "restart") sleep(6);  // stations call it every 5 seconds
}

void System::fill_disk(bool full)
{
    const rlimit room{full ? 0 : RLIM_INFINITY, RLIM_INFINITY};
    prlimit(process_, RLIMIT_FSIZE, &room, nullptr);
}

void System::fall_asleep(bool does) const { kill(process_, does ? SIGSTOP : SIGCONT); }

void System::keep_busy(int ms) const
{
    sqlite3* company = nullptr;
    sqlite3_open_v2(company_file().c_str(), &company, SQLITE_OPEN_READWRITE, nullptr);
    sqlite3_busy_timeout(company, 5000);
    if (sqlite3_exec(company, "begin immediate", nullptr, nullptr, nullptr) != SQLITE_OK)
        throw Miss{"a company file that waits", sqlite3_errmsg(company)};
    std::thread([company, ms] {
        usleep(unsigned(ms) * 1000);
        sqlite3_close(company);
    }).detach();
}

bool System::has_ended()
{
    if (process_ && waitpid(process_, &status_, WNOHANG) == process_) {
        process_ = 0;
        close(commands_);
        close(answers_);
    }
    return !process_;
}

// Unsaved work is given up when the screens ask about it.
void System::leave()
{
    try {
        Patience patience;
        for (int round = 0; !has_ended() && !patience.ends(); ++round) {
            if (round % 40 == 0) command("quit");       // a question that was up already may have called it off
            const bool told = !ask("message").empty();  // asked first: a question that comes now is none to put away
            if (const std::string question = ask("question"); !question.empty())
                command(question.find("Delete or Quit") == question.npos ? "text Y" : "text Q");
            else if (told)
                command("key 13");
            usleep(round < 20 ? 5000 : 50000);
        }
    } catch (const Miss&) {
        if (process_) throw;
    }
    if (has_ended() && WIFEXITED(status_) && !WEXITSTATUS(status_)) return;
    throw Miss{"the system ends when it is asked to",
               has_ended() ? "it ended with an error; see " + folder_ + "/log" : "it goes on"};
}

void System::cut()
{
    if (has_ended()) return;
    kill(process_, SIGKILL);
    while (!has_ended()) usleep(1000);
}

std::string System::read_line()
{
    for (int waited = 0; waited < 60000;) {
        if (const size_t end = unread_.find('\n'); end != unread_.npos) {
            const std::string line = unread_.substr(0, end);
            unread_.erase(0, end + 1);
            return line;
        }
        pollfd from{answers_, POLLIN, 0};
        if (poll(&from, 1, 100) > 0) {
            char part[65536];
            const ssize_t got = read(answers_, part, sizeof part);
            if (got > 0) unread_.append(part, size_t(got));
            continue;
        }
        waited += 100;
        if (has_ended() && may_end_ && WIFEXITED(status_) && !WEXITSTATUS(status_)) return {};
        if (has_ended())
            throw Miss{"an answer",
                       "the system has ended" +
                           (WIFSIGNALED(status_) ? " by signal " + std::to_string(WTERMSIG(status_)) : "") + "; see " +
                           folder_ + "/log"};
    }
    throw Miss{"an answer within a minute", "nothing"};
}

bool System::command(const std::string& line, std::string* answer)
{
    if (line == "quit") may_end_ = true;
    if (!process_ && may_end_ && WIFEXITED(status_) && !WEXITSTATUS(status_)) return false;
    if (!process_) throw Miss{"a running system", "it has ended"};
    const std::string whole = line + "\n";
    if (write(commands_, whole.data(), whole.size()) != ssize_t(whole.size()))
        throw Miss{"a listening system", std::strerror(errno)};
    std::string told = read_line();
    for (auto more = std::count(line.begin(), line.end(), '\n'); more && process_; --more) told = read_line();
    if (answer) *answer = told.starts_with('=') ? told.substr(1) : "";
    return told != "no";
}

void System::wait_until(const std::string& state)
{
    for (Patience patience; !command(state + " 500") && process_ && !patience.ends();) {}
}

std::string System::ask(const std::string& line)
{
    std::string answer;
    command(line, &answer);
    return answer;
}
