// How long a seed house waits for a quantity: of one variety among 2,000, today and back to a day, with 20,000 lots and
// a year of 10,000 invoices. Back to a day takes 10 ms at most.
#include <benchmark/benchmark.h>
#include <random>
#include "../runtime/record/company_fixture.h"
#include "rec/lot.h"
#include "rec/seed_so.h"
#include "rec/item_si.h"
#include "rec/tj.h"
#include "rec/variety.h"
#include "seed.h"

namespace
{

// Builds a seed company and times count_seed on it: for a whole variety or one lot, as of today or
// back to a day. open_company makes varieties with their lots first, then invoices that move seed
// out of them, then orders that commit it; each step picks from the lots of the first. The counts
// only read, so they share that one company. Limit watches the reports go by, and main makes its
// finding the exit code.
constexpr u32 varieties = 2000, lots_each = 10, invoices = 10000, lines_each = 5, orders = 500;
constexpr double most_milliseconds = 10;
const std::filesystem::path folder = std::filesystem::temp_directory_path() / "seed_bench";
u16 db;
std::vector<Seed> lots;
u16 today, half_a_year_ago;

DMA make_variety(u32 number)
{
    MMD* record = rcalc(db, rec::variety::file);
    fdput(record, rec::variety::number, 1, std::to_string(1000 + number).c_str());
    return rcwrtd(db, record);
}

DMA make_lot(DMA variety, u32 number)
{
    MMD* record = rcalc(db, rec::lot::file);
    fdput(record, rec::lot::number, 1, ("L" + std::to_string(number)).c_str());
    fdput(record, rec::lot::package, 1, "50LB");
    rlput(record, rec::lot::variety, 1, variety);
    return rcwrtd(db, record);
}

void make_invoice(u16 day, std::mt19937& dice)
{
    // The journal entry carries the date and is written first, as the invoice holds its address.
    MMD* entry = rcalc(db, rec::tj::file);
    fixput<u16>(entry, rec::tj::date, day);
    const DMA posted = rcwrtd(db, entry);
    MMD* record = rcalc(db, rec::item_si::file);
    rlput(record, rec::item_si::journal, 1, posted);
    std::vector<SeedMove> moves(lines_each);
    for (u16 line = 1; line <= lines_each; ++line) {
        SeedMove& move = moves[line - 1u];
        // Three times in four the pick is from all 20,000 lots, else from the first ten, which are
        // those of the first variety.
        move.seed = lots[dice() % (dice() % 4 ? lots.size() : lots_each)];  // one of them sells best
        // Sold seed goes out, so the quantity is negative. The dice are unsigned: without the cast
        // the minus would wrap round to a huge number.
        move.quantity = -i64(dice() % 1000000);
        move_seed(db, move);
        rlput(record, seed_sold.variety, line, move.seed.variety);
        rlput(record, seed_sold.lot, line, move.seed.lot);
        fdput(record, seed_sold.quantity, line, "50");
    }
    // The moves are stored on the invoice under the same line numbers as its varieties and lots,
    // and before it is written.
    store_seed(record, seed_sold, moves);
    rcwrtd(db, record);
}

void make_order(std::mt19937& dice)
{
    MMD* record = rcalc(db, rec::seed_so::file);
    fixput<u16>(record, rec::seed_so::date, today);
    // Only the first ten lots are ordered, so all 500 orders commit the best seller.
    const Seed& seed = lots[dice() % lots_each];
    rlput(record, rec::seed_so::variety, 1, seed.variety);
    rlput(record, rec::seed_so::lot, 1, seed.lot);
    fdput(record, rec::seed_so::quantity, 1, "100");
    fdput(record, rec::seed_so::unit, 1, "L");
    const DMA order = rcwrtd(db, record);
    MMD* variety = rcredl(db, seed.variety);
    rlput(variety, rec::variety::committing, u16(rllin(variety, rec::variety::committing) + 1), order);
    rcwrtd(db, variety);
}

bool open_company()
{
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const std::string name = "Z:" + (folder / "SEED.APL").string();
    if (!krt_create_database(name.c_str(), "SEED") || !dbopn(name.c_str(), &db)) return false;
    set_thread_dbcur(db);
    today = dttos("12222026");
    half_a_year_ago = dttos("06302026");
    // The system's date is set to the same day, so the figures don't depend on when the bench
    // runs.
    KRT_get_global()->G_sys_date = today;
    for (u32 n = 0; n < varieties; ++n) {
        const DMA variety = make_variety(n);
        // Lots stand in the order of their varieties, ten to each: lots[5000] is the first lot of
        // variety 500, whose number is 1500.
        for (u32 k = 0; k < lots_each; ++k) lots.push_back({variety, make_lot(variety, n * lots_each + k)});
        if (n % 200 == 199) krt_commit();
    }
    // A fixed start for the dice, so that a build makes the same company on each run.
    std::mt19937 dice(1);
    for (u32 n = 0; n < invoices; ++n) {
        // Spreads the invoices evenly and in order of date: the first falls 365 days before today,
        // the last, with 9999 * 365 / 10000 = 364, on yesterday.
        make_invoice(u16(today - 365 + n * 365 / invoices), dice);
        if (n % 500 == 499) krt_commit();
    }
    for (u32 n = 0; n < orders; ++n) make_order(dice);
    krt_commit();
    return true;
}

void count(benchmark::State& state, const Seed& seed, const Counting& how)
{
    for (auto _ : state) {
        benchmark::DoNotOptimize(count_seed(db, seed, how));
        // Part of the measured time, so each count starts its own read and can't go on with the
        // former one.
        krt_end_read();
    }
}
// Of any variety, and of the one that stands on a quarter of all lines.
void variety_today(benchmark::State& state) { count(state, {lots[5000].variety}, {}); }
void variety_back_to_june(benchmark::State& state) { count(state, {lots[5000].variety}, {.day = half_a_year_ago}); }
void best_seller_today(benchmark::State& state) { count(state, {lots[0].variety}, {}); }
void best_seller_back_to_june(benchmark::State& state) { count(state, {lots[0].variety}, {.day = half_a_year_ago}); }
void lot_today(benchmark::State& state) { count(state, lots[5000], {}); }
BENCHMARK(variety_today)->Unit(benchmark::kMillisecond);
// The unit matters here: Limit compares the reported time, which comes in this unit, with a limit
// in milliseconds.
BENCHMARK(variety_back_to_june)->Unit(benchmark::kMillisecond);
BENCHMARK(best_seller_today)->Unit(benchmark::kMillisecond);
BENCHMARK(best_seller_back_to_june)->Unit(benchmark::kMillisecond);
BENCHMARK(lot_today)->Unit(benchmark::kMillisecond);

// Prints the reports as usual and takes note of one of them. Only variety_back_to_june is held to
// the limit; the other times are for information.
class Limit : public benchmark::ConsoleReporter
{
public:
    void ReportRuns(const std::vector<Run>& runs) override
    {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs)
            if (run.run_name.function_name == "variety_back_to_june")
                holds = run.GetAdjustedRealTime() <= most_milliseconds;
    }
    bool holds = true;
};

}  // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    if (!open_company()) {
        std::printf("%s\n", told.c_str());
        return 2;
    }
    Limit limit;
    benchmark::RunSpecifiedBenchmarks(&limit);
    // The database is closed before its folder is removed.
    dbcls(&db);
    std::filesystem::remove_all(folder);
    return limit.holds ? 0 : 1;
}
