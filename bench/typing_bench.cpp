// From a key to its letter on the screen, in the running system. A key may take 4 ms.
#include <benchmark/benchmark.h>
#include <filesystem>
#include <fstream>
#include <thread>
#include "keyentry.h"

namespace fs = std::filesystem;

static void wait_until(const auto& holds)
{
    for (int i = 0; i < 20'000 && !holds(); ++i) Sleep(1);
}

static PWS* screen_named(const char* name)  // when it waits for keys
{
    PWS* found = nullptr;
    wait_until([&] {
        for (PWS* pws = KRT_get_global()->firstPWS; pws && !found; pws = pws->nextPWS)
            if (pws->in_wait && !strcmp(reinterpret_cast<char*>(pws->ScreenName), name)) found = pws;
        return found != nullptr;
    });
    return found;
}

static PWS* test_screen;

static int typed_so_far() { return lenstr(test_screen->G_kout); }

// The thread waits for the next key again only when all of the last one is painted.
static void press(u32 key)
{
    const volatile u16& waits = test_screen->in_wait;
    const int before = typed_so_far();
    pf_test_key(key, 0);
    while (typed_so_far() == before || !waits) {}
}

static void type_letters(benchmark::State& state)
{
    for (auto _ : state) {
        press('a' + typed_so_far() % 26);
        if (typed_so_far() < 30) continue;
        state.PauseTiming();
        while (typed_so_far()) press(KEY_BACKSPACE);
        state.ResumeTiming();
    }
}
BENCHMARK(type_letters)->Unit(benchmark::kMillisecond)->UseRealTime();

int main(int count, char** arguments)
{
    const char* built = getenv("KAV_BUILD");
    const fs::path company = fs::path(built ? built : "build") / "company/LIBRARY.APL";
    const fs::path folder = fs::temp_directory_path() / ("typing-" + std::to_string(getpid()));
    if (!fs::exists(company)) return std::fputs("play a day first: it builds the companies\n", stderr), 1;
    fs::create_directories(folder);
    fs::copy_file(company, folder / "LIBRARY.APL");
    std::ofstream(folder / "kavren.ini") << "[drives]\nC = " << folder.string()
                                         << "\n[databases]\n25 = C:\\LIBRARY.APL\n";
    std::ofstream(folder / "begin") << "settled 9000\ntext A\nkey 13\nkey 13\nsettled 9000\nopen TEST\n";
    setenv("KAV_HEADLESS", "1", 1);
    setenv("KAV_SCRIPT", (folder / "begin").c_str(), 1);
    setenv("KAV_SETTINGS", (folder / "kavren.ini").c_str(), 1);
    setenv("KAV_OUT", folder.c_str(), 1);
    std::thread person([&] {
        test_screen = screen_named("TEST");
        if (!test_screen) _exit(1);
        Sleep(500);  // until its window is in front
        benchmark::Initialize(&count, arguments);
        benchmark::RunSpecifiedBenchmarks();
        std::error_code none;
        fs::remove_all(folder, none);
        std::fflush(stdout);
        _exit(0);
    });
    return krt_host_start(count, arguments);
}
