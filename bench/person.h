// The running system, with a person at its keyboard who measures how long things take.
#pragma once
#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>
#include <thread>
#include "keyentry.h"

namespace fs = std::filesystem;

// Asks before it sleeps, so a condition that holds already costs nothing. It gives up after 20000
// sleeps of 1 ms without saying so; the caller has to look for itself.
inline void wait_until(const auto& holds)
{
    for (int i = 0; i < 20'000 && !holds(); ++i) Sleep(1);
}

// Walks the list of screens anew at each try and takes the first of that name which is waiting.
// Returns null when the time runs out.
inline PWS* screen_named(const char* name)  // when it waits for keys
{
    PWS* found = nullptr;
    wait_until([&] {
        for (PWS* pws = KRT_get_global()->firstPWS; pws && !found; pws = pws->nextPWS)
            if (pws->in_wait && !strcmp(reinterpret_cast<char*>(pws->ScreenName), name)) found = pws;
        return found != nullptr;
    });
    return found;
}

// Starts with the companies of the build; "found" gets the named screen before the benchmarks run.
inline int measure_at(const char* screen, PWS*& found, int count, char** arguments)
{
    const char* built = getenv("KAV_BUILD");
    const fs::path companies = fs::path(built ? built : "build") / "company";
    // The process number keeps runs at the same time out of each other's folders.
    const fs::path folder = fs::temp_directory_path() / (std::string(screen) + "-" + std::to_string(getpid()));
    if (!fs::exists(companies / "LIBRARY.APL"))
        return std::fputs("play a day first: it builds the companies\n", stderr), 1;
    fs::create_directories(folder / "temp");
    for (const char* company : {"LIBRARY.APL", "STANDARD.APL"}) fs::copy_file(companies / company, folder / company);
    // The stream is a temporary, so the file is written and closed at the end of this statement,
    // before the host starts.
    std::ofstream(folder / "kavren.ini") << "[drives]\nC = " << folder.string()
                                         << "\n[folders]\ntemp = " << (folder / "temp").string()
                                         << "\ndocuments = " << folder.string()
                                         << "\n[databases]\n25 = C:\\LIBRARY.APL\n1 = C:\\STANDARD.APL\n";
    std::ofstream(folder / "begin") << "settled 9000\ntext A\nkey 13\nkey 13\nsettled 9000\nopen " << screen << "\n";
    // Set before the thread and the host begin, as both run in this environment.
    setenv("KAV_HEADLESS", "1", 1);
    setenv("KAV_SCRIPT", (folder / "begin").c_str(), 1);
    setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
    setenv("KAV_OUT", folder.c_str(), 1);
    std::thread person([&] {
        found = screen_named(screen);
        if (!found) _exit(1);
        Sleep(500);  // until its window is in front
        benchmark::Initialize(&count, arguments);
        benchmark::RunSpecifiedBenchmarks();
        std::error_code none;
        fs::remove_all(folder, none);
        std::fflush(stdout);
        // Ends the process while the host is still running on the main thread. Nothing is cleaned
        // up after this, so the folder is removed and the output flushed first.
        _exit(0);
    });
    return krt_host_start(count, arguments);
}
