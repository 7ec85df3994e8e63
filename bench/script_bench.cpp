// A report's loop as byte code against the same loop in C++: both read each check, and the name that it went to. The
// last line gives the ratio and what it may be at most.
#include <benchmark/benchmark.h>
#include "../runtime/record/company_fixture.h"
#include "../runtime/run/machine.h"
#include "rec/cd.h"
#include "rec/name.h"
#include "rec/repvar.h"
#include "rec/tj.h"

namespace
{

// Runs one loop over 100,000 checks twice, as a compiled program and by hand in C++. open_company
// builds the data and names the slots that the program's text uses, so it has to come before the
// compiling. Each way leaves its shortest run in best, and main turns the two into the ratio that
// decides the exit code.
constexpr u32 checks = 100'000;
constexpr const char* loop =
    "word h: doubleint sum\nh=open_select(CD)\nwhile select(h) # 0\nsum = sum + $LINE OF CD$\n"
    "if $JOURNAL OF CD->NAME OF TJ->ID OF NAME$ = \"SMITH\" sum = sum + 1\nendwhile\n";
const std::filesystem::path folder = std::filesystem::temp_directory_path() / "script_bench";
u16 db;

// Ties the names in the loop's text to the slots of their files, such as LINE of CD to F5. The
// loop in C++ needs none of this, as it uses the constants of rec.
void name_slots()
{
    using namespace rec::repvar;
    const struct {
        const char *file, *name, *slot;
        u16 type;
    } entries[] = {{"CD", "LINE", "F5", t_doubleint},
                   {"CD", "JOURNAL", "R1", t_relation},
                   {"TJ", "NAME", "R2", t_relation},
                   {"NAME", "ID", "F1", t_string}};
    for (const auto& entry : entries) {
        MMD* record = rcalc(db, rec::repvar::file);
        fdput(record, file_name, 1, entry.file);
        fdput(record, variable, 1, entry.name);
        fdput(record, slot, 1, entry.slot);
        fixput<u16>(record, type, entry.type);
        fixput<u16>(record, flags, f_in_force);
        rcwrtd(db, record);
    }
}

bool open_company()
{
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const std::string file = "Z:" + (folder / "BENCH.APL").string();
    if (!krt_create_database(file.c_str(), "STANDARD") || !dbopn(file.c_str(), &db)) return false;
    set_thread_dbcur(db);
    name_slots();
    MMD* name = rcalc(db, rec::name::file);
    fdput(name, rec::name::id, 1, "SMITH");
    MMD* entry = rcalc(db, rec::tj::file);
    // Each record is written before the one that points to it, because the write answers the
    // address: name, journal entry, then checks. All checks share one entry and one name.
    rlput(entry, rec::tj::name, 1, rcwrtd(db, name));
    const DMA journal = rcwrtd(db, entry);
    for (u32 i = 0; i < checks; ++i) {
        MMD* check = rcalc(db, rec::cd::file);
        fdput(check, rec::cd::number, 1, std::to_string(i).c_str());
        fdput(check, rec::cd::line, 1, std::to_string(i).c_str());
        rlput(check, rec::cd::journal, 1, journal);
        rcwrtd(db, check);
    }
    return krt_commit();
}

// In seconds, byte code first. The start value is longer than any real run, so the first one
// replaces it.
double best[2] = {1e9, 1e9};

// Keeps the shortest run, since other work on the machine can only lengthen one. SetIterationTime
// counts only for benchmarks registered with UseManualTime.
template <class Work>
void measure(benchmark::State& state, double& shortest, Work work)
{
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        shortest = std::min(shortest, took.count());
        state.SetIterationTime(took.count());
    }
}

void byte_code(benchmark::State& state)
{
    std::vector<program::Fault> faults;
    const auto made = program::compile(db, loop, faults);
    PWS* pws = krt_pws();
    if (!pws->heap_handle) pws->heap_handle = HeapCreate(0, 0, 0);
    ini_G_run();
    Run run;
    run.io = pws->stt;
    if (!made || !load_program(run, made)) return state.SkipWithError("the loop does not compile");
    // Compiling and loading are done once, before this; only the run itself is timed.
    measure(state, best[0], [&] { run_from(run, 1); });
}

void by_hand(benchmark::State& state)
{
    measure(state, best[1], [] {
        i64 sum = 0;
        DMA last_entry = 0, last_name = 0;
        Record entry, name;
        for (DMA at = mlfirst(db, rec::cd::file); at; at = mlget(db, at)) {
            const Record check(rcred(db, at));
            sum += s8btd(fdget(check, rec::cd::line, 1));
            const DMA journal = rlget(check, rec::cd::journal, 1);
            // exchange answers the former address and keeps the new one, so a record is read again
            // only when the address changes. As all checks share one entry, it is read once in
            // each pass, and so is the name.
            if (journal != std::exchange(last_entry, journal)) entry.reset(rcred(db, journal));
            const DMA payee = rlget(entry, rec::tj::name, 1);
            if (payee != std::exchange(last_name, payee)) name.reset(rcred(db, payee));
            if (!cmpb(fdget(name, rec::name::id, 1), "SMITH")) ++sum;
        }
        // Without a use of the sum the compiler could drop the work that makes it.
        benchmark::DoNotOptimize(sum);
    });
}

}  // namespace

BENCHMARK(byte_code)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(by_hand)->Iterations(10)->UseManualTime()->Unit(benchmark::kMillisecond);

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    if (!open_company()) {
        std::printf("%s\n", told.c_str());
        return 2;
    }
    benchmark::RunSpecifiedBenchmarks();
    constexpr double most = 2;
    std::printf("byte code: %.2f times the loop in C++ (at most %.1f)\n", best[0] / best[1], most);
    std::filesystem::remove_all(folder);
    // 0.03 s against 0.02 passes, as 0.03 is not above 0.04. Code 1 means too slow, 2 that the
    // company could not be made.
    return best[0] <= most * best[1] ? 0 : 1;
}
