// The same rows without the system: what a program wrote for each document, written again by SQLite alone.
#pragma once
#include <algorithm>
#include <sqlite3.h>
#include "station.h"

// Measures a document against the bare cost of its rows. rows_written lets the work run in another
// process on a copy of the company whose triggers note each changed row, and noted_changes reads
// the notes back as one list per document. Floor then writes such a list in one transaction, and
// compare sets its times beside those of the program. The notes carry the place of their statement
// in the table of changes, so triggers and table have to be altered together.
struct File {  // of a company
    sqlite3* file = nullptr;
    explicit File(const fs::path& path)
    {
        sqlite3_open_v2(path.c_str(), &file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
        sqlite3_busy_timeout(file, 30000);
        // A negative cache size counts KiB, here 8,000. Without automatic checkpoints no document
        // pays for moving the log of those before it, while synchronous = full still makes each
        // commit wait for the disk.
        run("pragma cache_size = -8000; pragma synchronous = full; pragma wal_autocheckpoint = 0");
    }
    ~File() { sqlite3_close_v2(file); }
    void run(const char* sql)
    {
        if (sqlite3_exec(file, sql, nullptr, nullptr, nullptr) == SQLITE_OK) return;
        std::printf("%s\n", sqlite3_errmsg(file));
        _exit(2);
    }
    sqlite3_stmt* prepare(const char* sql)
    {
        sqlite3_stmt* statement = nullptr;
        // The flag tells SQLite that the statement will be kept and used many times. If the SQL
        // does not compile, the answer is null.
        sqlite3_prepare_v3(file, sql, -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
        return statement;
    }
};

// Every row that a document changes is noted by triggers, with the statement that changes it.
constexpr const char* note_changes =
    "create table change(number integer primary key, statement, a, b, c, d, e, f, g, h, i);"
    "create trigger n0 after insert on record begin insert into change(statement, a, b, c, d) "
    "values(0, new.address, new.file, new.version, new.image); end;"
    "create trigger n1 after update on record begin insert into change(statement, a, b, c, d) "
    "values(1, new.version, new.image, new.address, old.version); end;"
    "create trigger n2 after insert on entry begin insert into change(statement, a, b, c) "
    "values(2, new.ix, new.key, new.address); end;"
    "create trigger n3 after delete on entry begin insert into change(statement, a, b, c) "
    "values(3, old.ix, old.key, old.address); end;"
    "create trigger n4 after insert on posting begin insert into change(statement, a, b, c, d, e, f, g, h, i) "
    "values(4, "
    "new.entry, new.line, new.account, new.party, new.job, new.document, new.kind, new.day, new.cents); end;"
    "create trigger n5 after insert on balance begin insert into change(statement, a, b) "
    "values(5, new.record, new.cents); end;"
    "create trigger n6 after update on balance begin insert into change(statement, a, b) "
    "values(5, new.record, new.cents - old.cents); end;"
    "create trigger n7 after insert on stretch begin insert into change(statement, a, b, c) "
    "values(6, new.account, new.number, new.cents); end;"
    "create trigger n8 after update on stretch begin insert into change(statement, a, b, c) "
    "values(6, new.account, new.number, new.cents - old.cents); end;";
// The place in this table is the number that the triggers note, and the question marks take a, b,
// c and so on in that order. Sums are noted as differences: a balance that goes from 500 to 700 is
// noted as 5, record, 200, and statement 5 adds the 200 again.
constexpr const char* changes[] = {
    "insert into record(address, file, version, image) values(?, ?, ?, ?)",
    "update record set version = ?, image = ? where address = ? and version = ?",
    "insert into entry(ix, key, address) values(?, ?, ?)",
    "delete from entry where ix = ? and key = ? and address = ?",
    "insert into posting(entry, line, account, party, job, document, kind, day, cents) "
    "values(?, ?, ?, ?, ?, ?, ?, ?, ?)",
    "insert into balance(record, cents) values(?, ?) on conflict(record) do update set cents = cents + excluded.cents",
    "insert into stretch(account, number, cents) values(?, ?, ?) on conflict(account, number) do update set cents = "
    "cents + excluded.cents",
};
// No place in the table, so it can't be taken for a statement. note_end has to write the same
// number.
constexpr int end_of_document = -1;
constexpr const char* note_end = "insert into change(statement) values(-1)";

struct Change {
    int statement;
    std::vector<sqlite3_value*> values;
};

inline std::vector<std::vector<Change>> noted_changes(const fs::path& path)
{
    std::vector<std::vector<Change>> all(1);
    File recorded(path);
    sqlite3_stmt* rows = recorded.prepare("select statement, a, b, c, d, e, f, g, h, i from change order by number");
    while (sqlite3_step(rows) == SQLITE_ROW) {
        Change change{sqlite3_column_int(rows, 0), {}};
        if (change.statement == end_of_document) {
            all.emplace_back();
            continue;
        }
        // A column's value holds only until the next step, so a copy is kept. All nine are taken,
        // null where the statement has fewer.
        for (int i = 1; i < 10; ++i) change.values.push_back(sqlite3_value_dup(sqlite3_column_value(rows, i)));
        all.back().push_back(std::move(change));
    }
    sqlite3_finalize(rows);
    // Each mark opens a new list, so the one after the last mark belongs to no finished document.
    // Two documents with a mark after each give three lists, of which two stay.
    all.pop_back();
    return all;
}

class Floor
{
public:
    explicit Floor(const fs::path& path)
        : company_(path), begin_(prepare("begin immediate")), commit_(prepare("commit"))
    {
        for (const char* sql : changes) statements_.push_back(prepare(sql));
    }
    // One transaction for each document, so that it pays for a single commit. "begin immediate"
    // takes the write lock at the start and not at the first row.
    void write(const std::vector<Change>& document)
    {
        step(begin_);
        for (const Change& change : document) {
            sqlite3_stmt* statement = statements_[size_t(change.statement)];
            // SQLite counts parameters from 1, the values from 0. Only as many are bound as the
            // statement asks for: two of the nine for a balance.
            for (int i = 1; i <= sqlite3_bind_parameter_count(statement); ++i)
                sqlite3_bind_value(statement, i, change.values[size_t(i - 1)]);
            step(statement);
        }
        step(commit_);
    }

private:
    sqlite3_stmt* prepare(const char* sql) { return company_.prepare(sql); }
    void step(sqlite3_stmt* statement)
    {
        if (sqlite3_step(statement) != SQLITE_DONE) {
            std::printf("%s\n", sqlite3_errmsg(company_.file));
            _exit(2);
        }
        // A statement has to be reset before it can be bound and run again for the next row.
        sqlite3_reset(statement);
    }
    // Stands before the statements because members are set up in this order, and begin_ and
    // commit_ are prepared through it.
    File company_;
    sqlite3_stmt *begin_, *commit_;
    std::vector<sqlite3_stmt*> statements_;
};

// Works on its own copy, since nth_element changes the order. Of an even number it takes the upper
// of the middle two: of four times, the third shortest. There must be at least one.
inline double middle(std::vector<double> times)
{
    std::nth_element(times.begin(), times.begin() + i64(times.size() / 2), times.end());
    return times[times.size() / 2];
}

// Processor time of this process: on a busy machine the clock says more about the others.
inline double worked_ms()
{
    timespec worked;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &worked);
    return double(worked.tv_sec) * 1e3 + double(worked.tv_nsec) / 1e6;
}

struct Times {  // ms
    std::vector<double> passed, worked;
    void take(const auto& work)
    {
        // Read outside the stopwatch, so that the time on the clock doesn't include these
        // readings.
        const double worked_before = worked_ms();
        const Stopwatch watch;
        work();
        passed.push_back(watch.ms());
        worked.push_back(worked_ms() - worked_before);
    }
};

// Answers how many times as long a document takes as its rows alone.
inline double compare(const Times& filing, const Times& alone, size_t rows)
{
    // Middle against middle, not the middle of single ratios: 6 ms against 2 gives 3. Only this
    // ratio by the clock is answered; the one by processor time is just printed.
    const double ratio = middle(filing.passed) / middle(alone.passed);
    std::printf("  on file after %.2f ms, its %zu rows alone after %.2f: %.2f times\n", middle(filing.passed), rows,
                middle(alone.passed), ratio);
    std::printf("  processor time %.2f ms, its rows alone %.2f: %.2f times\n", middle(filing.worked),
                middle(alone.worked), middle(filing.worked) / middle(alone.worked));
    return ratio;
}

inline void wait_for(pid_t station)
{
    int state = 0;
    waitpid(station, &state, 0);
    // Zero means that the process ended by itself with code 0. A signal or another code ends the
    // whole bench, as its rows or company would be incomplete.
    if (state) _exit(2);
}

// Of each document that the work files in a copy of the company, one after the other.
inline std::vector<std::vector<Change>> rows_written(const fs::path& start,
                                                     const std::function<void(const fs::path& company)>& work)
{
    const fs::path recorded = start.parent_path() / "RECORDED.APL";
    fs::copy_file(start, recorded, fs::copy_options::overwrite_existing);
    // The triggers must be there before the work opens the copy, or its first rows would go
    // unnoted. This connection closes at the end of the line.
    File(recorded).run(note_changes);
    wait_for(at_station([&] { work(recorded); }));
    auto rows = noted_changes(recorded);
    fs::remove(recorded);
    return rows;
}
