// Whole companies on their way: to the server, from there into a copy or a file of their own, and into backups.
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>
#include "line.h"
#include "store.h"

namespace books
{
namespace
{

constexpr const char* schema =
#include "server.sql"
    ;

constexpr std::string_view at_server = "server:";

bool run(sqlite3* file, const char* sql, std::string& why)
{
    const int code = sqlite3_exec(file, sql, nullptr, nullptr, nullptr);
    if (code != SQLITE_OK && why.empty()) why = reason(code, file);
    return code == SQLITE_OK;
}

struct Statement {
    sqlite3_stmt* at = nullptr;
    Statement(sqlite3* file, const char* sql) { sqlite3_prepare_v2(file, sql, -1, &at, nullptr); }
    ~Statement() { sqlite3_finalize(at); }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;
    bool row() { return sqlite3_step(at) == SQLITE_ROW; }
    bool run()
    {
        const bool done = sqlite3_step(at) == SQLITE_DONE;
        sqlite3_reset(at);
        return done;
    }
    i64 number(int column) { return sqlite3_column_int64(at, column); }
    std::string text(int column)
    {
        const void* bytes = sqlite3_column_blob(at, column);
        return {static_cast<const char*>(bytes ? bytes : ""), size_t(sqlite3_column_bytes(at, column))};
    }
};

std::string fact(sqlite3* file, const char* name)
{
    Statement kept(file, "select value from meta where name = ?");
    sqlite3_bind_text(kept.at, 1, name, -1, SQLITE_STATIC);
    return kept.row() ? kept.text(0) : "";
}

struct File {  // for as long as the block lasts
    sqlite3* at = nullptr;
    explicit File(const std::string& path)
    {
        sqlite3_open_v2(path.c_str(), &at, SQLITE_OPEN_READWRITE, nullptr);
        sqlite3_busy_timeout(at, 30000);
        if (sqlite3_exec(at, "select 1 from meta", nullptr, nullptr, nullptr) == SQLITE_OK) return;
        // A backup on a full or write-protected disk has no room for a log beside it, and needs none.
        std::error_code none;
        const auto logged = std::filesystem::file_size(path + "-wal", none);
        if (!none && logged) return;
        std::string name = "file:";
        for (const char c : path) name += c == '%' ? "%25" : c == '?' ? "%3f" : c == '#' ? "%23" : std::string(1, c);
        sqlite3_close_v2(at);
        sqlite3_open_v2((name + "?immutable=1").c_str(), &at, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
    }
    ~File() { sqlite3_close_v2(at); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
};

struct Line {
    Refusal refusal;
    PGconn* at;
    explicit Line(const std::string& database) : at(call_server(database, "copybooks", refusal)) {}
    ~Line() { PQfinish(at); }
    Line(const Line&) = delete;
    Line& operator=(const Line&) = delete;
    bool run(const std::string& sql, std::string& why)
    {
        const Answer done(at ? PQexec(at, sql.c_str()) : nullptr);
        if (!done.done() && why.empty()) why = at ? done.why() : refusal.why;
        return done.done();
    }
    bool has(const char* sql, const std::string& wanted)
    {
        const Answer found(at ? PQexec(at, sql) : nullptr);
        for (int i = 0; i < found.rows(); ++i)
            if (found.bytes(i, 0) == wanted) return true;
        return false;
    }
    std::string ask(const char* sql)
    {
        const Answer found(at ? PQexec(at, sql) : nullptr);
        return found.rows() && !found.is_null(0, 0) ? std::string(found.bytes(0, 0)) : "";
    }
};

std::string database_of(const std::string& path)
{
    std::string name = std::filesystem::path(path).stem();
    for (char& c : name) c = char(std::tolower(uchar(c)));
    return name;
}

std::string quoted(const Line& line, const std::string& name)
{
    char* const text = PQescapeIdentifier(line.at, name.c_str(), name.size());
    const std::string found = text ? text : "\"\"";
    PQfreemem(text);
    return found;
}

std::string literal(const Line& line, const std::string& value)
{
    char* const text = PQescapeLiteral(line.at, value.c_str(), value.size());
    const std::string found = text ? text : "''";
    PQfreemem(text);
    return found;
}

void remove_file(const std::string& path)
{
    for (const char* part : {"", "-wal", "-shm"}) std::remove((path + part).c_str());
}

// What is made under another name first is there whole or not at all.
std::string name_beside(const std::string& path) { return path + ".new" + std::to_string(getpid()); }

bool put_in_place(const std::string& made, const std::string& path, bool replace, std::string& why)
{
    int failed = renameat2(AT_FDCWD, made.c_str(), AT_FDCWD, path.c_str(), replace ? 0 : RENAME_NOREPLACE);
    if (failed && errno == EINVAL && access(path.c_str(), F_OK)) failed = rename(made.c_str(), path.c_str());
    if (!failed) return true;
    why = errno == EEXIST ? "there is one of that name" : std::strerror(errno);
    remove_file(made);
    return false;
}

// ---- From the server

void add_record(Statement& record, Statement& posting, const Answer& row, std::string& why)
{
    if (!row.is_null(0, 3)) {
        const std::string_view image = row.bytes(0, 3);
        sqlite3_bind_int64(record.at, 1, row.number<i64>(0, 0));
        sqlite3_bind_int64(record.at, 2, row.number<i16>(0, 1));
        sqlite3_bind_int64(record.at, 3, row.number<i32>(0, 2));
        sqlite3_bind_blob64(record.at, 4, image.data(), image.size(), SQLITE_STATIC);
        if (!record.run()) why = "the disk is full";
    }
    const std::string_view ledger = row.is_null(0, 4) ? std::string_view() : row.bytes(0, 4);
    for (size_t at = 0; at + sizeof(POSTING) <= ledger.size(); at += sizeof(POSTING)) {
        POSTING one;
        std::memcpy(static_cast<void*>(&one), ledger.data() + at, sizeof one);
        const i64 values[] = {i64(one.entry),    one.line, i64(one.account), i64(one.party), i64(one.job),
                              i64(one.document), one.kind, one.day,          one.cents};
        for (int i = 0; i < 9; ++i) sqlite3_bind_int64(posting.at, i + 1, values[i]);
        if (!posting.run()) why = "the disk is full";
    }
}

bool fetch(const std::string& database, const std::string& path, bool as_copy, bool replace, std::string& why)
{
    const std::string made = name_beside(path);
    if (!make_company(made, standard, why)) return false;
    bool done = false;
    {
        const File file(made);
        u16 edition = 0;
        done = run(file.at, "begin immediate", why) && fill_copy(file.at, database, edition, why) &&
               make_derived(file.at, edition) == SQLITE_OK && (as_copy || mark_as_copy(file.at, "", 0, 0)) &&
               run(file.at, "commit", why);
    }
    if (done) return put_in_place(made, path, replace, why);
    if (why.empty()) why = "the disk is full";
    remove_file(made);
    return false;
}

// ---- To the server

class Stream  // of rows, as the server takes many at once
{
public:
    explicit Stream(PGconn* line) : line_(line), text_("PGCOPY\n\377\r\n\0\0\0\0\0\0\0\0\0", 19) {}
    void row(u16 columns) { Values::put(text_, columns); }
    template <class T>
    void number(T value)
    {
        Values::put(text_, i32(sizeof value));
        Values::put(text_, value);
    }
    void bytes(const std::string& value, bool is_null = false)
    {
        Values::put(text_, is_null ? i32(-1) : i32(value.size()));
        if (!is_null) text_ += value;
        if (text_.size() > 1 << 20) send();
    }
    bool end(std::string& why)
    {
        Values::put(text_, i16(-1));
        send();
        if (is_sent_) is_sent_ = PQputCopyEnd(line_, nullptr) == 1;
        bool done = is_sent_;
        while (PGresult* const next = PQgetResult(line_)) {
            const Answer answer(next);
            if (!answer.done() && why.empty()) why = answer.why();
            done = done && answer.done();
        }
        if (!done && why.empty()) why = PQerrorMessage(line_);
        return done;
    }

private:
    void send()
    {
        is_sent_ = is_sent_ && PQputCopyData(line_, text_.data(), int(text_.size())) == 1;
        text_.clear();
    }
    PGconn* line_;
    std::string text_;
    bool is_sent_ = true;
};

bool send_records(sqlite3* file, Line& line, std::string& why)
{
    const Answer begun(PQexec(line.at, "copy record from stdin (format binary)"));
    Stream rows(line.at);
    // An entry may have outlived its record: its postings count all the same.
    Statement records(
        file,
        "select address, file, version, image from record union all select entry, 0, 0, null from posting "
        "where entry not in (select address from record) group by entry order by 1");
    Statement postings(file,
                       "select line, account, party, coalesce(job, 0), document, kind, day, cents from posting where "
                       "entry = ? order by line");
    while (records.row()) {
        const i64 at = records.number(0);
        rows.row(5);
        rows.number(at);
        rows.number(i16(records.number(1)));
        rows.number(i32(records.number(2)));
        rows.bytes(records.text(3), sqlite3_column_type(records.at, 3) == SQLITE_NULL);
        std::string ledger;
        sqlite3_bind_int64(postings.at, 1, at);
        while (postings.row()) {
            POSTING row{};
            row.entry = DMA(at);
            row.line = u16(postings.number(0));
            row.account = DMA(postings.number(1));
            row.party = DMA(postings.number(2));
            row.job = DMA(postings.number(3));
            row.document = DMA(postings.number(4));
            row.kind = u16(postings.number(5));
            row.day = u16(postings.number(6));
            row.cents = postings.number(7);
            ledger.append(reinterpret_cast<const char*>(&row), sizeof row);
        }
        sqlite3_reset(postings.at);
        rows.bytes(ledger, ledger.empty());
    }
    return rows.end(why);
}

bool fill_server(sqlite3* file, const std::string& database, std::string& why)
{
    Line line(database);
    Statement last(file, "select max(4096, coalesce((select seq from sqlite_sequence where name = 'record'), 0))");
    last.row();
    const std::string facts = "insert into meta values('edition', '" +
                              std::to_string(std::atoi(fact(file, "edition").c_str())) + "'), ('layout', '" +
                              std::to_string(server_layout) + "'), ('password', " +
                              literal(line, fact(file, "password")) + ")";
    // Any number but the one of an earlier company under this name.
    return line.run("begin", why) && line.run(schema, why) && send_records(file, line, why) && line.run(facts, why) &&
           line.run("select setval('address', " + std::to_string((last.number(0) / 256 + 1) * 256) + ")", why) &&
           line.run("insert into filing select nextval('filing_number'), 1 + (random() * 1e15)::int8, '{}'", why) &&
           line.run("commit", why) && line.run("analyze", why);
}

bool belongs_to(const std::string& copy, const std::string& database)
{
    const File file(copy);
    Statement name(file.at, "update meta set value = ? where name = 'server'");
    sqlite3_bind_text(name.at, 1, database.c_str(), -1, SQLITE_STATIC);
    return name.run();
}

// What people here open becomes this computer's copy, so that nobody files into it by mistake. A backup in another
// folder, or under another name, stays one: it may be put back once more.
bool is_opened_here(const std::filesystem::path& path, const std::string& database)
{
    const bool has_its_name = database_of(path) == database;
    const auto same = [](const std::filesystem::path& a, const std::filesystem::path& b) {
        std::error_code none;
        return std::filesystem::equivalent(a, b, none);
    };
    char number[20], name[4096], place[4096];
    u32 line = 0;
    for (; pf_setting_line("databases", line, number, sizeof number, name, sizeof name); ++line) {
        if (!pf_path(name, true, place, sizeof place)) continue;
        const std::filesystem::path opened = place;
        if (same(opened, path) || (has_its_name && same(opened.parent_path(), path.parent_path()))) return true;
    }
    return has_its_name && !line;
}

std::string lock_name(const std::string& path) { return std::filesystem::path(path).replace_extension(".locks"); }

// Nobody files meanwhile, and who has opened the file in the same moment is told that it was replaced.
bool put_on_server(const std::string& path, const std::string& database, bool replace, std::string& why)
{
    LockFile locks;
    if (!locks.open(lock_name(path), path, why)) return false;
    if (!locks.alone()) {
        why = "it is open at a station. Leave the program on all stations first";
        return false;
    }
    bool done = false;
    const std::string copy = name_beside(path);
    const bool becomes_copy = is_opened_here(path, database);
    const auto put = [&] {
        const File file(path);  // closed before the copy takes its place: its log goes with it
        if (!fact(file.at, "server").empty()) {
            why = "it is a copy of a company on a server already";
            return;
        }
        if (std::atoi(fact(file.at, "layout").c_str()) != int(layout_version)) {
            why = "it is no company file of this version. Open it once before";
            return;
        }
        if (!run(file.at, "begin immediate", why)) return;
        Line any("postgres");
        const std::string made = database + ".new", name = any.at ? quoted(any, database) : "";
        const std::string made_name = any.at ? quoted(any, made) : "";
        const bool exists = any.at && any.has("select datname from pg_database", database);
        if (exists && !replace) {
            why = "there is one of that name. To write over it, say --replace";
            return;
        }
        if (any.at) any.run("drop database if exists " + made_name + " with (force)", why);  // of an attempt that broke
        if (!any.run("create database " + made_name + " template template0", why)) return;
        // In one step, so that there is always a company of that name. The former one is called "new" then, and goes.
        const std::string former = quoted(any, database + ".old"),
                          end_sessions =
                              "select pg_terminate_backend(pid, 5000) from pg_stat_activity where datname = " +
                              literal(any, database);
        const auto rename = [](const std::string& from, const std::string& to) {
            return "alter database " + from + " rename to " + to + ";";
        };
        const std::string change =
            !exists ? rename(made_name, name)
                    : end_sessions + ";" + rename(name, former) + rename(made_name, name) + rename(former, made_name);
        done = fill_server(file.at, made, why) &&
               (!becomes_copy || (fetch(made, copy, true, false, why) && belongs_to(copy, database))) &&
               any.run(change, why);
        std::string ignored;
        any.run("drop database if exists " + made_name + " with (force)", ignored);
    };
    const bool stands = locks.write_company([&] {  // who opens the company waits meanwhile
        put();
        if (becomes_copy) done = done && put_in_place(copy, path, true, why);
    });
    if (!stands && why.empty()) why = "it was moved or replaced just now";
    return done;
}

// ---- Backups

bool back_up(const std::string& from, const std::string& to, bool replace, std::string& why)
{
    const std::string made = name_beside(to);
    bool done = false;
    {
        const File file(from);
        // Only a station may bring the log into the company file.
        sqlite3_db_config(file.at, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        char* const sql = sqlite3_mprintf("vacuum into %Q", made.c_str());
        done = run(file.at, sql, why);
        sqlite3_free(sql);
    }
    if (done) {
        const File file(made);
        done = run(file.at, "pragma journal_mode = wal", why) && mark_as_copy(file.at, "", 0, 0);
    }
    if (done) return put_in_place(made, to, replace, why);
    remove_file(made);
    return false;
}

std::string followed_by(const std::string& path)
{
    const File file(path);
    sqlite3_db_config(file.at, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    return fact(file.at, "server");
}

}  // namespace

bool fill_copy(sqlite3* file, const std::string& database, u16& edition, std::string& why)
{
    Line line(database);
    if (!line.run("begin isolation level repeatable read read only", why)) return false;
    const i64 seen = std::atoll(line.ask("select max(number) from filing").c_str());
    const i64 id = std::atoll(line.ask("select id from filing order by number desc limit 1").c_str());
    const i64 last = std::atoll(line.ask("select last_value + 255 from address").c_str());
    const std::string password = line.ask("select value from meta where name = 'password'");
    edition = u16(std::atoi(line.ask("select value from meta where name = 'edition'").c_str()));
    if (!seen || edition >= editions) {
        why = PQstatus(line.at) == CONNECTION_OK ? "the server holds no company " + database
                                                 : "the line to the server broke";
        return false;
    }
    if (std::atoi(line.ask("select value from meta where name = 'layout'").c_str()) != int(server_layout)) {
        why = "another version of the program works with it";
        return false;
    }
    if (!run(file, "delete from record; delete from posting; delete from balance; delete from sqlite_sequence", why))
        return false;
    Statement record(file, "insert into record values(?, ?, ?, ?)");
    Statement posting(file, "insert into posting values(?, ?, ?, ?, nullif(?, 0), ?, ?, ?, ?)");
    PQsendQueryParams(
        line.at, "select address, file, version, image, ledger from record where image is not null or ledger <> ''", 0,
        nullptr, nullptr, nullptr, nullptr, 1);
    PQsetSingleRowMode(line.at);
    while (PGresult* const next = PQgetResult(line.at)) {
        const Answer row(next);
        if (!row.done())
            why = row.why();
        else if (row.rows())
            add_record(record, posting, row, why);
    }
    if (PQstatus(line.at) != CONNECTION_OK) why = "the line to the server broke";
    char* const facts = sqlite3_mprintf(
        "insert or replace into meta values('edition', %d), ('password', %Q);"
        "delete from sqlite_sequence; insert into sqlite_sequence values('record', %lld);"
        "insert into balance select r, sum(c) from (select account r, cents c from posting union all select party, "
        "cents "
        "from posting) where r <> 0 group by r",
        int(edition), password.c_str(), last);
    const bool done = why.empty() && run(file, facts, why) && mark_as_copy(file, database, seen, id);
    sqlite3_free(facts);
    return done;
}

bool follow_server(const std::string& path, std::string& why)
{
    if (!server_is_named()) return false;
    return fetch(database_of(path), path, true, false, why) ||
           !access(path.c_str(), F_OK);  // another station was first
}

bool copy_books(const std::string& from, const std::string& to, bool replace, std::string& why)
{
    const bool comes = from.starts_with(at_server), goes = to.starts_with(at_server);
    const auto name = [](const std::string& there) { return there.substr(at_server.size()); };
    if (comes && goes) {
        why = "one of them has to be a file";
        return false;
    }
    if (!goes && !replace && !access(to.c_str(), F_OK)) {
        why = "there is one of that name. To write over it, say --replace";
        return false;
    }
    if (!comes && access(from.c_str(), R_OK)) {
        why = std::strerror(errno);
        return false;
    }
    if (goes) return put_on_server(from, name(to), replace, why);
    // A copy knows what its computer has read. Who backs it up wants what everybody has filed since, too.
    const std::string there = comes ? name(from) : followed_by(from);
    std::string behind;
    bool done = !there.empty() && fetch(there, to, false, replace, comes ? why : behind);
    if (!done && !comes) done = back_up(from, to, replace, why);
    if (!done) return false;
    set_log_aside(to);  // a crash may have left one there
    const File made(to);
    why = damage(made.at, false).what;
    if (!why.empty()) return false;
    why = behind;
    return true;
}

std::string check_books(const std::string& path)
{
    const File file(path);
    sqlite3_db_config(file.at, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    if (fact(file.at, "edition").empty()) return "it is no company file";
    return damage(file.at, false).what;
}

}  // namespace books
