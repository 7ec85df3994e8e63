// The company files themselves. One connection a thread and file, one read transaction for all that a thread reads
// in a step, and the write set that this thread alone sees until its step commits.
#pragma once
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>
#include <sqlite3.h>
#include <thread>
#include "books.h"
#include "databases.h"
#include "locks.h"
#include "server.h"

namespace books
{

enum class Sql : u8 {  // statements, prepared once a connection
    begin_read,
    begin_write,
    commit,
    rollback,
    read,
    insert_record,
    update_record,
    delete_record,
    next_of_file,
    search,
    insert_entry,
    delete_entry,
    entries_of_record,
    old_postings,
    delete_postings,
    insert_posting,
    insert_postings,
    change_balance,
    change_stretch,
    read_balance,
    read_layout,
    balance_on,
    entries_on,
    postings_of_entry,
    postings_of_job,
    read_seen,
    write_seen,
    write_seen_id,
    count
};

constexpr int long_log = 2000;   // pages that are only in the log
constexpr u32 rows_at_once = 8;  // postings that one statement inserts

// An open company file of this process.
struct Database {
    u16 number = 0, edition = 0;
    std::string path;
    sqlite3* keeper = nullptr;  // keeps the log file in place while threads come and go
    LockFile locks;
    std::unique_ptr<Server> server;  // null = the file stands alone
    i32 word = 0;
    std::unordered_map<DMA, MMD*> locked;  // one locked handle of each record; its twins hang on it
    std::atomic<bool> damaged = false;     // takes no filing until it has been opened again
    std::string behind;                    // why this copy can't take what others have filed; under `word`
    std::string why_behind()
    {
        LockWord guard(word);
        return behind;
    }

    std::thread keeping;  // brings what was filed from the log into the company file, and looks for damage
    std::mutex sleep;
    std::condition_variable wake;
    std::atomic<bool> closing = false, log_is_long = false;
    void start_keeping();
    void stop_keeping();
    bool store_log();  // false: something is still only in the log
    ~Database();
};

struct Cursor {                       // a walk through an index, left open behind the last entry it gave
    sqlite3_stmt* statement[4] = {};  // forward and back; the same through the ledger
    bool open = false, back = false;
    sqlite3_stmt* running() const { return statement[back + 2 * (ix == ledger_by_account)]; }
    u32 ix = 0;
    Entry place;
    u64 used = 0;
};

struct Written {  // a record in the write set
    u16 file = 0;
    u32 base = 0, version = 0;  // base 0 = not in the file yet
    Snapshot image;             // null = deleted
    Snapshot base_image;
    std::vector<std::map<Entry, bool>::iterator> changes;  // its own among the entries of the write set
};

struct WriteSet {
    std::map<DMA, Written> records;  // in the order of filing
    std::set<DMA> unindexed;         // a step may write one record often: its entries wait until they are needed
    std::map<Entry, bool> entries;   // true = added
    std::map<DMA, std::vector<POSTING>> postings;  // by entry, in place of those in the file
    std::unordered_map<DMA, i64> balances;         // changes
    bool ledger_emptied = false;
    bool empty() const { return records.empty() && postings.empty() && !ledger_emptied; }
};

struct Stored {
    Snapshot image;  // null = there is none
    u32 version = 0;
};

struct Connection {
    std::shared_ptr<Database> database;
    u32 opening;  // which opening of that number it belongs to
    sqlite3* file = nullptr;
    bool reading = false;
    bool unsafe = false;  // it has committed what a power cut would take back
    u32 readings = 0;     // how many have begun
    struct Known {
        DMA address = 0;
        u32 reading = 0;  // that it was read in
        Stored record;
    } known[256];
    u64 read_at = 0;                 // commits of all processes when the reading began
    struct {                         // of a copy, in this step
        bool is_fresh = false;       // a lock has just brought what others have filed
        bool is_old = false;         // something was read without an answer of the server
        bool is_behind = false;      // the copy could not take what the server has got
        u32 locked_in = 0;           // session of the server that its first lock was taken in
        std::vector<u64> new_locks;  // of records that it files
    } news;
    sqlite3_stmt* statements[size_t(Sql::count)] = {};
    Cursor cursors[4];
    u64 steps = 0;
    int unprepared = SQLITE_OK;  // why the last statement could not be prepared
    WriteSet writes;

    ~Connection();
    sqlite3_stmt* operator[](Sql what);  // ready to be bound; null = cannot be prepared
    void begin_read()
    {
        if (!reading) start_reading();
    }
    void end_read();
    void start_reading();
    void make_safe();
    void report(int code);  // a read failed: nothing that the step writes may land
};

// A statement in use: reset when the block ends.
class Query
{
public:
    Query(Connection& file, Sql what) : file_(file), statement_(file[what]) {}
    ~Query() { sqlite3_reset(statement_); }
    Query(const Query&) = delete;
    Query& operator=(const Query&) = delete;
    Query& bind(i64 value)
    {
        sqlite3_bind_int64(statement_, ++bound_, value);
        return *this;
    }
    Query& bind_job(DMA job)  // only postings that have one are listed by job
    {
        if (job) return bind(i64(job));
        sqlite3_bind_null(statement_, ++bound_);
        return *this;
    }
    Query& bind(const void* bytes, u64 size)
    {
        sqlite3_bind_blob64(statement_, ++bound_, bytes, size, SQLITE_STATIC);
        return *this;
    }
    bool row()
    {
        const int code = run();
        if (code == SQLITE_ROW) return true;
        if (code != SQLITE_DONE) file_.report(code);
        return false;
    }
    // SQLITE_DONE = carried out. What kept the statement from being prepared is the reason, not that it is missing.
    int run() { return statement_ ? sqlite3_step(statement_) : file_.unprepared; }
    i64 number(int column) { return sqlite3_column_int64(statement_, column); }
    const uchar* bytes(int column) { return static_cast<const uchar*>(sqlite3_column_blob(statement_, column)); }
    u32 size(int column) { return u32(sqlite3_column_bytes(statement_, column)); }

private:
    Connection& file_;
    sqlite3_stmt* statement_;
    int bound_ = 0;
};

struct LockTaken {
    std::shared_ptr<Database> database;
    DMA address;
    const PWS* pws;
};

struct Session {  // of a thread
    u16 current = 0;
    u32 depth = 0;
    bool failed = false;   // until the step ends
    bool busy = false;     // a fault now leaves the write set in disorder
    bool asking = false;   // whether to try a failed commit again
    bool writing = false;  // something waits for a commit
    u32 changes = 0;       // how often something joined it
    std::unique_ptr<Connection> open[db_slots];
    std::vector<LockTaken> fresh;            // of new records, without rows yet
    std::vector<LockTaken> taken, given_up;  // since the step began; freed with the next commit
    bool unreadable = false;                 // a read failed, so the next commit drops what was written
    bool telling = false;                    // and its message is up
    bool lacking = false;                    // a filing did not get what it changes along: the same
    bool joined = false;                     // steps that land together: the last of them commits
    u32 joined_changes = 0;                  // at the last of their commits
    bool one_piece = false;                  // a filing is under way that must not be cut in two
    bool at_work = false;                    // it files, and waits for nobody
    std::string locked_by;
    ~Session();
};
Session& session();
void set_at_work(Session& self, bool now);

Connection* connection(u16 dbcur);  // 0 = the thread's current one; null = not open

std::shared_ptr<Database> open_database(u16 number);
bool is_on_network(const std::string& path);
bool ruins_companies(u64 file_system, const std::string& mounted_as);  // see statfs; the second is for FUSE
const char* reason(int code, sqlite3* file);                           // what a person can do something about
bool is_damage(int code);

// ---- Locks of records, by the calling thread's workspace
bool take_lock(Connection& file, DMA address, u32 patience_ms);
void give_up_lock(const std::shared_ptr<Database>& database, DMA address, const PWS* pws);
void free_given_up(Session& self);
void roll_back(Connection& file);
int store_rows(Connection& file);  // its write set, within a transaction
void put(Connection& file, DMA address, u16 number, u32 version, Snapshot image, u32 base, const Snapshot& base_image);
void index_written(Connection& file);

// ---- A copy of a company on a server
void ask_news(Connection& file);
bool send_filing(Connection& file, bool with_others, std::string& why);
int land_filing(Connection& file, std::string& why);
// What the server refuses is given back here, too. Those that it grants stay in the list.
bool lock_at_server(Connection& file, std::vector<u64>& addresses, u32 patience_ms, bool all_or_none,
                    std::string& holder);
void name_holder(Connection& file, const DMA* addresses, u32 count, std::string& holder);
bool fill_copy(sqlite3* file, const std::string& database, u16& edition, std::string& why);
int make_derived(sqlite3* file, u16 edition);                                     // entries and past balances
bool mark_as_copy(sqlite3* file, const std::string& database, i64 seen, i64 id);  // none = a company of its own

constexpr const char* copy_is_damaged =
    "This computer's copy of the company is damaged. Leave the program on all stations here and start it again.";

struct Damage {
    std::string what;       // empty = sound, or it closes
    bool of_books = false;  // not of this file alone
};
Damage damage(sqlite3* file, const std::atomic<bool>& closing);

}  // namespace books
