// Clerks at their stations, on a company that a benchmark has for itself.
#pragma once
#include <chrono>
#include <filesystem>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>
#include "../company/builder/clerk.h"
#include "rec/name.h"

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

inline double ms_since(Clock::time_point begin)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - begin).count();
}

// How long a step of this thread takes on a machine of its own: while others had the processor, the watch stands.
class Stopwatch
{
public:
    double ms() const { return ms_since(begin_) - (waited() - waited_); }

private:
    static double waited()
    {
        double running = 0, waiting = 0;  // ns; a system that doesn't count them says nothing
        std::ifstream("/proc/thread-self/schedstat") >> running >> waiting;
        return waiting / 1e6;
    }
    const double waited_ = waited();
    const Clock::time_point begin_ = Clock::now();
};

// With START.APL, as the demonstration begins.
inline fs::path folder_with_company(const char* name, const std::string& company = "STANDARD")
{
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path(), folder = build / name;
    if (!fs::exists(build / "company" / (company + ".APL"))) {
        std::fputs("play a day first: it builds the companies\n", stderr);
        _exit(1);
    }
    fs::remove_all(folder);
    fs::create_directories(folder);
    fs::copy_file(build / "company" / (company + ".APL"), folder / "START.APL");
    return folder;
}

inline void open_company(const fs::path& file)
{
    GBL* const gbl = KRT_get_global();
    gbl->G_sys_date = kav_date();
    gbl->G_dbapl = krt_open_database(("Z:" + file.string()).c_str(), 1);
    if (!gbl->G_dbapl) {
        std::printf("%s\n", std::string(krt_open_failure().line()).c_str());
        _exit(2);
    }
    cpn("CLERK", gbl->G_userID, 31);
    set_thread_dbcur(gbl->G_dbapl);
}

// Works in a process of its own, as at another station.
inline pid_t at_station(const std::function<void()>& work)
{
    const pid_t process = fork();
    if (process) return process;
    work();
    _exit(0);
}

// Each trial opens companies of its own.
inline bool holds(const std::function<bool()>& trial)
{
    int state = 0;
    waitpid(at_station([&] { _exit(!trial()); }), &state, 0);
    return !state;
}

inline std::vector<DMA> names_with(u16 role)
{
    std::vector<DMA> found;
    for (DMA name = mlfirst(0, rec::name::file); name; name = mlget(0, name))
        if (rlget(Record(rcred(0, name)), role, 1)) found.push_back(name);
    return found;
}

// A benchmark's whole run: each trial in a process of its own, on a company as it begins.
inline void run_trials(const char* name, const std::string& company,
                       std::initializer_list<bool (*)(const fs::path& company)> trials)
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company(name, company), ours = folder / "OURS.APL";
    bool all_hold = true;
    for (const auto trial : trials) {
        fs::copy_file(folder / "START.APL", ours, fs::copy_options::overwrite_existing);
        all_hold &= holds([&] { return trial(ours); });
        for (const char* const rest : {"-wal", "-shm"}) fs::remove(ours.string() + rest);
    }
    fs::remove_all(folder);
    std::fflush(stdout);
    _exit(!all_hold);
}
