// The price of the data layer: each of its basic steps against the bare SQLite statements that do the same on the same
// million records, in one run. The last lines give the ratios and what they may be at most.
#include <benchmark/benchmark.h>
#include <filesystem>
#include <random>
#include <sqlite3.h>
#include "../runtime/record/company_fixture.h"
#include "rec/name.h"
#include "rec/item_si.h"
#include "rec/tj.h"

namespace
{

constexpr u32 records = 1'000'000;
const std::filesystem::path folder = std::filesystem::temp_directory_path() / "data_bench";
const std::filesystem::path path = folder / "BENCH.APL", floor_path = folder / "FLOOR.APL";
u16 db;
std::vector<DMA> names;

std::string id_of(u32 number)
{
    char id[21];
    std::snprintf(id, sizeof id, "CUST%07u", number);
    return id;
}

void fill_name(MMD* name, u32 number)
{
    fdput(name, rec::name::id, 1, id_of(number).c_str());
    fdput(name, rec::name::full_name, 0,
          "Smith and Sons Seed Company\xFF"
          "Attention: purchasing");
    fdput(name, rec::name::search_names, 1, "smith");
    fdput(name, rec::name::city, 1, "Twin Falls");
    fdput(name, rec::name::state, 1, "ID");
    fdput(name, rec::name::postal_code, 1, "83301");
    fdput(name, rec::name::notes, 1, std::string(200, 'n').c_str());
    rlput(name, rec::name::customer, 1, 4096 + number * 8);
    fixput<u16>(name, rec::name::flags, 0x10);
}

bool open_company()
{
    std::filesystem::create_directories(folder);
    const std::string name = "Z:" + path.string();
    if (!std::filesystem::exists(path)) {
        std::printf("Filing a million records ...\n");
        if (!krt_create_database(name.c_str(), "STANDARD") || !dbopn(name.c_str(), &db)) return false;
        for (u32 i = 0; i < records; ++i) {
            MMD* record = rcalc(db, rec::name::file);
            fill_name(record, i);
            rcwrtd(db, record);
            if (i % 5000 == 4999) krt_commit();
        }
        krt_commit();
        dbcls(&db);
    }
    if (!std::filesystem::exists(floor_path)) std::filesystem::copy_file(path, floor_path);
    if (!dbopn(name.c_str(), &db)) return false;
    set_thread_dbcur(db);
    for (DMA at = mlfirst(db, rec::name::file); at && names.size() < records; at = mlget(db, at)) names.push_back(at);
    krt_commit();
    return names.size() == records;
}

// ---- The floor

// On a copy of its own, where SQLite brings what was written into the file as it does by itself.
struct Floor {
    sqlite3* file = nullptr;
    sqlite3_stmt *read, *step, *search, *insert, *update, *add, *remove, *post, *balance, *stretch, *begin, *commit;
    Floor()
    {
        sqlite3_open_v2(floor_path.c_str(), &file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
        sqlite3_busy_timeout(file, 30000);
        run("pragma cache_size = -8000; pragma synchronous = full");
        read = make("select file, version, image from record where address = ?");
        step = make("select key, address from entry where ix = ? and (key, address) > (?, ?) order by key, address");
        search = make("select key, address from entry where ix = ? and key >= ? order by key, address limit 1");
        insert = make("insert into record(address, file, version, image) values(?, ?, ?, ?)");
        update = make("update record set version = ?, image = ? where address = ? and version = ?");
        add = make("insert into entry(ix, key, address) values(?, ?, ?)");
        remove = make("delete from entry where ix = ? and key = ? and address = ?");
        post = make(
            "insert into posting(entry, line, account, party, job, document, kind, day, cents) "
            "values(?, ?, ?, ?, nullif(?, 0), ?, ?, ?, ?)");
        balance = make(
            "insert into balance(record, cents) values(?, ?) on conflict(record) do update set cents = cents + "
            "excluded.cents");
        stretch = make(
            "insert into stretch(account, number, cents) values(?, ?, ?) on conflict(account, number) do update set "
            "cents = cents + excluded.cents");
        begin = make("begin immediate");
        commit = make("commit");
    }
    void run(const char* sql) { sqlite3_exec(file, sql, nullptr, nullptr, nullptr); }
    sqlite3_stmt* make(const char* sql)
    {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v3(file, sql, -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
        return statement;
    }
};
Floor& bare()
{
    static Floor floor;
    return floor;
}
void done(sqlite3_stmt* statement, benchmark::State& state)
{
    if (sqlite3_step(statement) != SQLITE_DONE) state.SkipWithError(sqlite3_errmsg(bare().file));
    sqlite3_reset(statement);
}

// ---- Reading by address

void read_bare(benchmark::State& state)
{
    static char buffer[4096];
    std::mt19937 random(1);
    Floor& f = bare();
    f.run("begin");
    for (auto _ : state) {
        sqlite3_bind_int64(f.read, 1, i64(names[random() % records]));
        if (sqlite3_step(f.read) != SQLITE_ROW) state.SkipWithError("no record");
        benchmark::DoNotOptimize(sqlite3_column_int(f.read, 0) + sqlite3_column_int(f.read, 1));
        // Who reads a record takes its bytes along: SQLite's pointer ends with the statement.
        const void* image = sqlite3_column_blob(f.read, 2);
        std::memcpy(buffer, image, std::min<size_t>(size_t(sqlite3_column_bytes(f.read, 2)), sizeof buffer));
        benchmark::DoNotOptimize(buffer);
        sqlite3_reset(f.read);
    }
    f.run("commit");
}

void read_ours(benchmark::State& state)
{
    std::mt19937 random(1);
    for (auto _ : state) {
        MMD* name = rcred(db, names[random() % records]);
        if (!name) state.SkipWithError("no record");
        krt_release(name);
    }
    krt_commit();
}

// ---- Stepping

constexpr u32 name_ix1 = rec::name::file * 16 + 1;

void step_bare(benchmark::State& state)
{
    Floor& f = bare();
    f.run("begin");
    const auto start = [&] {
        sqlite3_reset(f.step);
        sqlite3_bind_int(f.step, 1, name_ix1);
        sqlite3_bind_blob(f.step, 2, "", 0, SQLITE_STATIC);
        sqlite3_bind_int64(f.step, 3, 0);
    };
    start();
    for (auto _ : state) {
        if (sqlite3_step(f.step) != SQLITE_ROW) {
            start();
            sqlite3_step(f.step);
        }
        benchmark::DoNotOptimize(sqlite3_column_blob(f.step, 0));
        benchmark::DoNotOptimize(sqlite3_column_bytes(f.step, 0));
        benchmark::DoNotOptimize(sqlite3_column_int64(f.step, 1));
    }
    sqlite3_reset(f.step);
    f.run("commit");
}

void step_ours(benchmark::State& state)
{
    MMD* index = KRT_get_global()->nameix1[db];
    uchar key[64] = {};
    for (auto _ : state)
        if (!ixstep(db, index, key, 1)) std::memset(key, 0, sizeof key);
    krt_commit();
}

// ---- Searching the first key at or after a text

void search_bare(benchmark::State& state)
{
    std::mt19937 random(1);
    Floor& f = bare();
    f.run("begin");
    for (auto _ : state) {
        uchar key[22] = {};
        std::snprintf(reinterpret_cast<char*>(key), 21, "CUST%07u", u32(random() % records));
        sqlite3_bind_int(f.search, 1, name_ix1);
        sqlite3_bind_blob(f.search, 2, key, 22, SQLITE_STATIC);
        if (sqlite3_step(f.search) != SQLITE_ROW) state.SkipWithError("no entry");
        benchmark::DoNotOptimize(sqlite3_column_blob(f.search, 0));
        benchmark::DoNotOptimize(sqlite3_column_bytes(f.search, 0));
        benchmark::DoNotOptimize(sqlite3_column_int64(f.search, 1));
        sqlite3_reset(f.search);
    }
    f.run("commit");
}

void search_ours(benchmark::State& state)
{
    std::mt19937 random(1);
    MMD* index = KRT_get_global()->nameix1[db];
    for (auto _ : state) {
        uchar key[64] = {};
        std::snprintf(reinterpret_cast<char*>(key), 21, "CUST%07u", u32(random() % records));
        if (!ixbest(db, index, key)) state.SkipWithError("no entry");
    }
    krt_commit();
}

// ---- Filing a document of eight records: invoice, journal entry with postings, and six names that link to it

constexpr int masters = 6, lines = 8;

void file_bare(benchmark::State& state)
{
    std::mt19937 random(2);
    Floor& f = bare();
    // Images and keys as they are stored, taken from records of the same kind.
    MMD* sample = rcred(db, names[0]);
    rlput(sample, 40, 1, names[0]);
    const std::string image(reinterpret_cast<char*>(sample->MMD_buf), sample->MMD_RCD->RCD_siz);
    krt_release(sample);
    krt_end_read();
    static DMA next = 0;
    if (!next) {  // far behind the addresses that the data layer gives in this run
        sqlite3_stmt* last = f.make("select max(address) from record");
        sqlite3_step(last);
        next = DMA(sqlite3_column_int64(last, 0)) + (1 << 30);
        sqlite3_finalize(last);
    }
    const auto entry = [&](u32 ix, int size, DMA address) {
        uchar key[60] = {};
        for (int i = 0; i < 8; ++i) key[i] = uchar(address >> (56 - 8 * i));
        sqlite3_bind_int(f.add, 1, int(ix));
        sqlite3_bind_blob(f.add, 2, key, size, SQLITE_TRANSIENT);
        sqlite3_bind_int64(f.add, 3, i64(address));
        done(f.add, state);
    };
    for (auto _ : state) {
        done(f.begin, state);
        for (const u16 file : {rec::item_si::file, rec::tj::file}) {
            sqlite3_bind_int64(f.insert, 1, i64(next += 8));
            sqlite3_bind_int(f.insert, 2, file);
            sqlite3_bind_int(f.insert, 3, 1);
            sqlite3_bind_blob(f.insert, 4, image.data(), int(image.size()), SQLITE_STATIC);
            done(f.insert, state);
        }
        for (int i = 0; i < masters; ++i) {
            const DMA name = names[random() % records];
            sqlite3_bind_int64(f.read, 1, i64(name));
            sqlite3_step(f.read);
            const int version = sqlite3_column_int(f.read, 1);
            sqlite3_reset(f.read);
            sqlite3_bind_int(f.update, 1, version + 1);
            sqlite3_bind_blob(f.update, 2, image.data(), int(image.size()), SQLITE_STATIC);
            sqlite3_bind_int64(f.update, 3, i64(name));
            sqlite3_bind_int(f.update, 4, version);
            done(f.update, state);
        }
        entry(rec::item_si::file * 16 + 1, 20, next);
        for (int i = 1; i <= 3; ++i) entry(u32(rec::tj::file * 16 + i), 10, next);
        for (int line = 1; line <= lines; ++line) {
            const i64 values[] = {i64(next), line, i64(names[u32(line)]), 0, 0, i64(next - 8), 3, 100, line * 10};
            for (int i = 0; i < 9; ++i) sqlite3_bind_int64(f.post, i + 1, values[i]);
            done(f.post, state);
            sqlite3_bind_int64(f.balance, 1, i64(names[u32(line)]));
            sqlite3_bind_int64(f.balance, 2, line * 10);
            done(f.balance, state);
            sqlite3_bind_int64(f.stretch, 1, i64(names[u32(line)]));
            sqlite3_bind_int(f.stretch, 2, 100 / 32);
            sqlite3_bind_int64(f.stretch, 3, line * 10);
            done(f.stretch, state);
        }
        done(f.commit, state);
    }
}

void file_ours(benchmark::State& state)
{
    std::mt19937 random(2);
    static u32 number = 0;
    for (auto _ : state) {
        Step filing;
        rcdlok(db, rec::item_si::file * 8 + 1016);
        MMD* invoice = rcalc(db, rec::item_si::file);
        fill_name(invoice, ++number);
        const DMA address = rcwrt(db, invoice);
        MMD* journal = rcalc(db, rec::tj::file);
        fill_name(journal, number);
        rlput(journal, rec::tj::document, 1, address);
        const DMA entry = rcwrtd(db, journal);
        POSTING rows[lines];
        for (int line = 1; line <= lines; ++line)
            rows[line - 1] = {.account = names[u32(line)],
                              .document = address,
                              .line = u16(line),
                              .kind = 3,
                              .day = 100,
                              .cents = line * 10};
        krt_post(db, entry, rows, lines);
        for (int i = 0; i < masters; ++i) {
            MMD* name = rcredl(db, names[random() % records]);
            fdput(name, rec::name::notes, 1, std::string(200, char('a' + number % 26)).c_str());
            rlput(name, 40, 1, address);
            rcwrtd(db, name);
        }
        rlput(invoice, rec::item_si::journal, 1, entry);
        rcwrtd(db, invoice);
        rcdunlok(db, rec::item_si::file * 8 + 1016);
        if (!krt_commit()) state.SkipWithError(told.c_str());
    }
}

// ---- The ratios

// The library has renamed it.
static bool failed(const auto& run)
{
    if constexpr (requires { run.skipped; })
        return run.skipped != 0;
    else
        return run.error_occurred;
}

class Ratios : public benchmark::ConsoleReporter
{
public:
    void ReportRuns(const std::vector<Run>& runs) override
    {
        ConsoleReporter::ReportRuns(runs);
        for (const Run& run : runs) {
            if (run.run_type != Run::RT_Iteration || failed(run)) continue;
            std::vector<double>& times = times_[run.run_name.function_name];
            times.push_back(run.GetAdjustedRealTime());
        }
    }
    bool print()
    {
        bool good = true;
        const struct {
            const char *what, *ours, *floor;
            double most;
        } pairs[] = {{"read by address", "read_ours", "read_bare", 1.5},
                     {"index step", "step_ours", "step_bare", 1.5},
                     {"search of a key", "search_ours", "search_bare", 1.5},
                     {"filing eight records", "file_ours", "file_bare", 1.3}};
        for (const auto& pair : pairs) {
            if (times_[pair.ours].empty() || times_[pair.floor].empty()) continue;
            const double ratio = best(times_[pair.ours]) / best(times_[pair.floor]);
            std::printf("%-22s %.2f times the bare statements (at most %.1f)\n", pair.what, ratio, pair.most);
            good &= ratio <= pair.most;
        }
        return good;
    }

private:
    // The shortest time is what the work takes; the others tell what else the machine was doing.
    static double best(const std::vector<double>& times) { return *std::min_element(times.begin(), times.end()); }
    std::map<std::string, std::vector<double>> times_;
};

}  // namespace

BENCHMARK(read_bare)->Repetitions(25)->MinTime(0.05);
BENCHMARK(read_ours)->Repetitions(25)->MinTime(0.05);
BENCHMARK(step_bare)->Repetitions(25)->MinTime(0.05);
BENCHMARK(step_ours)->Repetitions(25)->MinTime(0.05);
BENCHMARK(search_bare)->Repetitions(25)->MinTime(0.05);
BENCHMARK(search_ours)->Repetitions(25)->MinTime(0.05);
BENCHMARK(file_bare)->Repetitions(50)->MinTime(0.05)->UseRealTime();
BENCHMARK(file_ours)->Repetitions(50)->MinTime(0.05)->UseRealTime();

int main(int argc, char** argv)
{
    std::vector<char*> arguments(argv, argv + argc);
    char by_turns[] = "--benchmark_enable_random_interleaving=true";
    arguments.push_back(by_turns);
    argc = int(arguments.size());
    benchmark::Initialize(&argc, arguments.data());
    if (!open_company()) {
        std::printf("%s\n", told.c_str());
        return 2;
    }
    Ratios ratios;
    benchmark::RunSpecifiedBenchmarks(&ratios);
    return ratios.print() ? 0 : 1;
}
