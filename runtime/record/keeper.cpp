// Looks after an open company file: what was filed comes from the log into the file itself, so that a copy of the file
// is whole a few seconds after the last filing, and damage that nobody has touched yet is found once a day.
#include "store.h"
#include "unseen.h"
#include <ctime>
#include <fstream>
#include <sstream>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>

namespace books
{
namespace
{

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr std::chrono::milliseconds look_every = 500ms, quiet_time = 2s, rest = 50ms, before_check = 3s, a_day = 24h,
                                    call_every = 5s;
constexpr int patience_ms = 5000, longest_log = 16'000;  // pages: 64 MB

std::string first_text(sqlite3* file, const char* sql, int& code)
{
    sqlite3_stmt* statement = nullptr;
    std::string text;
    code = sqlite3_prepare_v2(file, sql, -1, &statement, nullptr);
    if (code == SQLITE_OK) code = sqlite3_step(statement);
    if (code == SQLITE_ROW)
        if (const uchar* found = sqlite3_column_text(statement, 0)) text = reinterpret_cast<const char*>(found);
    sqlite3_finalize(statement);
    return text;
}

void check(Database& database)
{
    const std::string today = std::to_string(std::time(nullptr) / 86400);
    int code;
    if (first_text(database.keeper, "select value from meta where name = 'checked'", code) == today) return;
    // A long statement ends soon when the company closes.
    sqlite3_progress_handler(
        database.keeper, 10000, [](void* owner) { return int(static_cast<Database*>(owner)->closing); }, &database);
    const Damage found = damage(database.keeper, database.closing);
    sqlite3_progress_handler(database.keeper, 0, nullptr, nullptr);
    if (database.closing) return;
    if (found.what.empty()) {
        const std::string done = "insert or replace into meta values('checked', '" + today + "')";
        const auto run = [&](const char* sql) {
            return sqlite3_exec(database.keeper, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
        };
        if (!run("begin immediate")) return;
        if (!database.locks.company_stands() || !run(done.c_str()) || !run("commit")) return void(run("rollback"));
        database.locks.count_commit();
        database.store_log();  // whoever closes the company now leaves nothing behind in its log
        return;
    }
    if (database.server && !found.of_books) {  // the server has them all
        database.damaged = true;
        database.locks.mark_copy(true);
        message(MSGF_SERIOUS | MSGF_LOG, copy_is_damaged);
        return;
    }
    const std::string text = "The company file " + database.path + " is damaged: " + found.what +
                             ".\nCall whoever looks after your backups before you go on.";
    message(MSGF_SERIOUS | MSGF_LOG, text.c_str());
}

enum class Told { nobody, log, people };

// Companies are opened before there is a screen. What was found then is told once more when somebody can read it.
Told can_be_told() { return KRT_get_global()->frame_handle ? Told::people : Told::log; }

// The keeper has no screen of its own that a message could stand on. The users and printers lie in a company, too, whose
// keeper finds the same.
void tell_people(const std::string& text, Told whom)
{
    static i32 word;
    static std::string last;
    static Told heard;
    static Clock::time_point when;
    {
        LockWord guard(word);
        const bool is_known = text == std::exchange(last, text) && whom <= std::exchange(heard, whom);
        if (is_known && Clock::now() - when < call_every) return;
        when = Clock::now();
    }
    if (whom == Told::people)
        krt_tell_user(text.c_str());
    else
        message(MSGF_TIMED | MSGF_LOG, text.c_str());
}

// A file's own date tells nothing about a laptop that was away for days: it is written without the server, too.
std::string books_of(std::time_t answered)
{
    if (!answered) return "older books";
    char time[20];
    std::strftime(time, sizeof time, "%H:%M", std::localtime(&answered));
    return std::string("the books of ") + time;
}

// Told once, and tried again while everybody reads on.
void look_for_server(Database& database, Told& told)
{
    Server& server = *database.server;
    if (!server.is_away()) {
        told = Told::nobody;
        return server.look_after_line();
    }
    if (const Told whom = can_be_told(); std::exchange(told, whom) < whom) {
        const std::string refusal = server.refusal(), away = refusal.empty()
                                                                 ? "The server does not answer"
                                                                 : "The server keeps this computer out: " + refusal;
        tell_people(away + ". You see " + books_of(server.answered()) + "; nothing can be filed.", whom);
    }
    server.try_again();
}

void tell_when_behind(Database& database, Told& told)
{
    const std::string behind = database.why_behind();
    const Told whom = behind.empty() ? Told::nobody : can_be_told();
    if (std::exchange(told, whom) >= whom) return;
    const std::string text = "This computer cannot take what others have filed: " + behind +
                             ". You see older books; nothing can be filed here.";
    tell_people(text, whom);
}

void keep(Database& database)
{
    Clock::time_point next_call = Clock::now();
    Told away_told = Told::nobody, behind_told = Told::nobody;
    u64 seen = 0;
    Clock::time_point changed = Clock::now();
    const Clock::time_point opened = changed;
    // The first station looks at once; one that stays open for days sees to it that somebody has looked each day.
    Clock::time_point next_check = opened + (database.locks.alone() ? before_check : a_day);
    for (;;) {
        {
            std::unique_lock guard(database.sleep);
            database.wake.wait_for(guard, look_every,
                                   [&] { return database.closing.load() || database.log_is_long.load(); });
        }
        if (database.closing) return;
        const auto now = Clock::now();
        // Also what a station has filed that died before its own keeper came to it.
        if (const u64 commits = database.locks.commits(); commits != seen) seen = commits, changed = now;
        if (database.server && now >= next_call) {
            look_for_server(database, away_told);
            tell_when_behind(database, behind_told);
            next_call = now + (away_told == Told::nobody ? look_every : call_every);
        }
        const bool waits = seen != database.locks.stored() && now - changed >= quiet_time;
        if (waits || database.log_is_long) {
            if (!database.store_log()) changed = now;
            database.log_is_long = false;
            std::this_thread::sleep_for(rest);
        }
        if (now >= next_check) {
            next_check = now + a_day;
            check(database);
            if (database.server) database.server->tidy();
        }
    }
}

// FUSE serves local disks of other systems, too: the kernel's list of mounts tells them apart.
std::string mounted_as(const std::string& path)
{
    struct stat file;
    if (stat(path.c_str(), &file)) return {};
    const std::string device = std::to_string(major(file.st_dev)) + ":" + std::to_string(minor(file.st_dev));
    std::ifstream mounts("/proc/self/mountinfo");
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream words(line);
        std::string number, parent, there, type;
        words >> number >> parent >> there;
        if (there != device) continue;
        const size_t dash = line.find(" - ");
        if (dash == line.npos) continue;
        std::istringstream(line.substr(dash + 3)) >> type;
        return type;
    }
    return {};
}

}  // namespace

bool ruins_companies(u64 file_system, const std::string& mounted_as)
{
    constexpr u64 fuse = 0x65735546;
    constexpr u64 shared[] = {
        0x6969,      // NFS
        0x517B,      // SMB
        0xFF534D42,  // CIFS
        0xFE534D42,  // SMB 2
        0x5346414F,  // AFS, two kinds
        0x6B414653,
        0x00C36400,  // Ceph
        0x01021997,  // 9P
        0x786F4256,  // folders that a virtual machine shares with its host, three kinds
        0xBACBACBC, 0x7C7C6673,
    };
    if (file_system == fuse) return mounted_as != "fuseblk";
    return std::find(std::begin(shared), std::end(shared), file_system) != std::end(shared);
}

bool is_on_network(const std::string& path)
{
    struct statfs found;
    std::string at = path;
    if (statfs(at.c_str(), &found)) {  // a file that is yet to be made
        at.resize(at.rfind('/') + 1);
        if (statfs(at.c_str(), &found)) return false;
    }
    return ruins_companies(u32(found.f_type), mounted_as(at));
}

Damage damage(sqlite3* file, const std::atomic<bool>& closing)
{
    int code;
    const std::string pages = first_text(file, "pragma integrity_check(1)", code);
    if (closing) return {};
    if (code != SQLITE_ROW) return {reason(code, file)};
    if (pages != "ok") return {"the file is damaged"};
    static constexpr struct {
        const char *sql, *before, *behind;
        bool of_books;
    } sums[] = {
        {"select entry from posting group by entry having sum(cents) <> 0 limit 1", "journal entry ",
         " does not add up to zero", true},
        {"select record from (select account record, sum(cents) cents from posting group by account union all "
         "select party, sum(cents) from posting group by party union all select record, -cents from balance) "
         "where record <> 0 group by record having sum(cents) <> 0 limit 1",
         "the balance of record ", " is not the sum of its postings", false},
        {"select account from (select account, day / 32 number, sum(cents) cents from posting where account <> 0 group "
         "by 1, 2 union all select account, number, -cents from stretch) group by account, number having sum(cents) <> "
         "0 limit 1",
         "past balances of record ", " are not the sum of its postings", false},
    };
    for (const auto& sum : sums) {
        const std::string found = first_text(file, sum.sql, code);
        if (code == SQLITE_ROW) return {sum.before + found + sum.behind, sum.of_books};
        if (code != SQLITE_DONE) return {closing ? std::string() : reason(code, file)};
    }
    return {};
}

// A log that is stored whole is written anew from its beginning by the next commit, at any moment. SQLite before 3.51.3
// takes it for the longer one that it was when this happens while it looks, and documents are lost. With something new
// in it the log stays as it is until that is stored.
static bool hold_log(sqlite3* file)
{
    return sqlite3_exec(file, "insert into meta values('stored', 1) on conflict(name) do update set value = value + 1",
                        nullptr, nullptr, nullptr) == SQLITE_OK;
}

// SQLite begins a log anew only when a commit finds all of it stored. Else it grows, which costs the disk one more turn
// with each filing, and whoever starts after a crash reads it whole.
bool Database::store_log()
{
    int pages = 0, stored = 0;
    const auto store = [&](int how) {
        bool all = false;
        const bool stands = locks.write_company([&] {
            const u64 commits = locks.commits();
            all = commits == locks.stored();  // by another station's keeper, just now
            if (all || !hold_log(keeper)) return;
            const int code = sqlite3_wal_checkpoint_v2(keeper, nullptr, how, &pages, &stored);
            if (stored >= 0) locks.count_stored_pages(u32(stored));
            all = code == SQLITE_OK && pages == stored;
            if (all) locks.count_stored(commits);
        });
        return all || !stands;
    };
    // What others have filed meanwhile is little. To catch up with them a pass has to be quick, so the disk gets its work
    // before.
    sqlite3_file* file = nullptr;
    sqlite3_file_control(keeper, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    for (int turn = 0; turn < 3; ++turn) {
        if (store(SQLITE_CHECKPOINT_PASSIVE)) return true;
        if (file) file->pMethods->xSync(file, SQLITE_SYNC_NORMAL);
    }
    const bool read_for_long = pages - stored >= long_log;
    if (pages < longest_log || read_for_long) return false;
    // Many stations that file without a break stand still for it. Who reads is waited for so briefly that nobody notices.
    sqlite3_busy_timeout(keeper, 100);
    const bool all = store(SQLITE_CHECKPOINT_RESTART);
    sqlite3_busy_timeout(keeper, patience_ms);
    return all;
}

void Database::start_keeping()
{
    sqlite3_busy_timeout(keeper, patience_ms);  // what it can't do now it does two seconds later
    keeping = std::thread([this] { keep(*this); });
}

void Database::stop_keeping()
{
    if (!keeping.joinable()) return;
    {
        std::lock_guard guard(sleep);
        closing = true;
    }
    wake.notify_one();
    keeping.join();
}

Database::~Database()
{
    stop_keeping();
    if (!keeper) return;
    // The last one to close a company brings its log into the file. A file that has taken the place of ours stays as it
    // is: its log goes aside when it is opened.
    if (locks.write_company([&] { sqlite3_close_v2(keeper); })) return;
    sqlite3_db_config(keeper, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    sqlite3_close_v2(keeper);
}

}  // namespace books
