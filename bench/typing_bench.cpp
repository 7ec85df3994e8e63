// From a key to its letter on the screen, in the running system. A key may take 4 ms.
#include "person.h"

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

int main(int count, char** arguments) { return measure_at("TEST", test_screen, count, arguments); }
