// From F10 on a check until its window is free again, with the check on paper. A clerk should not wait 150 ms.
#include "person.h"
#include "rec/company.h"
#include "rec/one.h"

static PWS* checks;

static void print_after_filing()
{
    set_thread_dbcur(1);
    Record company(rcone(1, rec::one::company));
    fdput(company, rec::company::settings, fdlin(company, rec::company::settings) + 1, "PIM=1");
    rcwrtd(1, company.release());
    krt_commit();
}

static void type(int prompt, const char* text)
{
    put_auto_spec_key(checks, u16(KEY_TO_PROMPT + prompt));
    put_auto_data(checks, text);
    put_auto_spec_key(checks, KEY_ENTER);
    wait_until([] { return !checks->G_auto_mode && checks->in_wait; });
}

static void file_check(benchmark::State& state)
{
    enum { vendor = 11, amount = 31 };  // on the screen
    print_after_filing();
    const fs::path out = getenv("KAV_OUT");
    int number = 0;
    for (auto _ : state) {
        state.PauseTiming();
        type(vendor, "MILL");
        type(amount, "5");
        char sheet[30];
        std::snprintf(sheet, sizeof sheet, "print/%03d.pdf", ++number);
        state.ResumeTiming();
        pf_test_key(KEY_FILE, 0);
        wait_until([&] { return checks->in_wait && fs::exists(out / sheet); });
        if (!fs::exists(out / sheet)) return state.SkipWithError("not printed");
    }
}
BENCHMARK(file_check)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(30);

int main(int count, char** arguments) { return measure_at("CD", checks, count, arguments); }
