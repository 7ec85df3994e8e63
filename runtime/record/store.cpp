// One company file and its connections.
#include "store.h"
#include <cerrno>
#include "line.h"
#include "rec/gj.h"
#include "rec/item_si.h"
#include "rec/job.h"
#include "rec/lot.h"
#include "rec/name.h"
#include "rec/po.h"
#include "rec/process.h"
#include "rec/si.h"
#include "rec/tj.h"

namespace books
{
namespace
{

constexpr u32 application = 0x4B415631, copy_application = 0x4B415643;

// Whatever fails ends the whole transaction, so SQLite need not note how to take back one statement. It would for a
// function among the values.
#define INSERT_POSTING \
    "insert or fail into posting(entry, line, account, party, job, document, kind, day, cents) values"
#define POSTING_ROW "(?, ?, ?, ?, ?, ?, ?, ?, ?)"
#define TWO_ROWS POSTING_ROW ", " POSTING_ROW

constexpr const char* statements[] = {
    "begin",
    "begin immediate",
    "commit",
    "rollback",
    "select file, version, image from record where address = ?",
    "insert into record(address, file, version, image) values(?, ?, ?, ?)",
    "update record set version = ?, image = ? where address = ? and version = ?",
    "delete from record where address = ? and version = ?",
    "select address from record where file = ? and address > ? order by address limit 1",
    "select key, address from entry where ix = ? and key >= ? order by key, address limit 1",
    "insert into entry(ix, key, address) values(?, ?, ?)",
    "delete from entry where ix = ? and key = ? and address = ?",
    "select ix, key from entry where ix between ? and ? and address = ? order by ix, key",
    "select account, party, cents, day from posting where entry = ?",
    "delete from posting where entry = ?",
    INSERT_POSTING POSTING_ROW,
    INSERT_POSTING TWO_ROWS ", " TWO_ROWS ", " TWO_ROWS ", " TWO_ROWS,
    "insert into balance(record, cents) values(?, ?) on conflict(record) do update set cents = cents + excluded.cents",
    "insert into stretch(account, number, cents) values(?, ?, ?) on conflict(account, number) do update set "
    "cents = cents + excluded.cents",
    "select cents from balance where record = ?",
    "select value from meta where name = 'layout'",
    // What came after the day off the balance of today: an account may have a million postings, so only those of the
    // day's own stretch are added up one by one.
    "select coalesce((select cents from balance where record = ?1), 0) - "
    "coalesce((select sum(cents) from stretch where account = ?1 and number > ?2 / 32), 0) - "
    "coalesce((select sum(cents) from posting where account = ?1 and day > ?2 and day < (?2 / 32 + 1) * 32), 0)",
    "select entry from posting where account = ?",
    "select entry, line, account, party, job, document, kind, day, cents from posting where entry = ? order by line "
    "limit ? offset ?",
    "select entry, line, account, party, job, document, kind, day, cents from posting where job = ? order by entry, "
    "line limit ? offset ?",
    "select value, (select value from meta where name = 'seen id') from meta where name = 'seen'",
    "update meta set value = ? where name = 'seen'",
    "update meta set value = ? where name = 'seen id'",
};
static_assert(std::size(statements) == size_t(Sql::count));

constexpr const char* schema =
    "create table meta(name text primary key, value) without rowid;"
    "create table file(number integer primary key, name text);"
    "create table record(address integer primary key autoincrement, file integer, version integer, image blob);"
    "create index record_file on record(file);"
    "create table entry(ix integer, key blob, address integer, primary key(ix, key, address)) without rowid;"
    "create table posting(entry integer, line integer, account integer, party integer, job integer, document integer, "
    "kind integer, day integer, cents integer, primary key(entry, line)) without rowid;"
    "create index posting_account on posting(account, day, cents);"
    "create index posting_job on posting(job) where job is not null;"
    "create table balance(record integer primary key, cents integer);"
    "create table stretch(account integer, number integer, cents integer, primary key(account, number)) without rowid;";

constexpr const char* add_stretches =
    "create table if not exists stretch(account integer, number integer, cents integer, primary key(account, number)) "
    "without rowid; delete from stretch;"
    "insert into stretch select account, day / 32, sum(cents) from posting where account <> 0 group by 1, 2";

constexpr const char* network_refusal =
    "A company file cannot be shared over a network folder; it would be ruined. Keep it on this computer, or put "
    "the company on a server";

i32 databases_lock;
std::shared_ptr<Database> databases[db_slots];
std::atomic<u32> openings[db_slots];  // rises whenever a number is opened or closed: connections then are stale
// What a thread leaves behind when it ends: the next one finds statements and pages ready.
std::unique_ptr<Connection> resting[db_slots];

// Nobody asks how much memory SQLite has taken. To count it would cost a lock with each piece.
[[gnu::constructor]] void leave_memory_uncounted() { sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0); }

int execute(sqlite3* file, const char* sql) { return sqlite3_exec(file, sql, nullptr, nullptr, nullptr); }

int connect(const std::string& path, sqlite3** file, int more = 0)
{
    const int code = sqlite3_open_v2(path.c_str(), file, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX | more, nullptr);
    if (code != SQLITE_OK) return code;
    sqlite3_extended_result_codes(*file, 1);
    sqlite3_busy_timeout(*file, 30000);
    sqlite3_wal_autocheckpoint(*file, 0);  // the company file has its own keeper
    // A commit is on the disk once make_safe has returned. A log that begins anew gives back what it has beyond 64 MB.
    return execute(*file,
                   "pragma cache_size = -8000; pragma synchronous = normal; pragma journal_size_limit = 64000000");
}

// For a thread that reads on in a company that is open: files may be short for a moment, or the log in other hands.
int connect_patiently(const std::string& path, sqlite3** file)
{
    constexpr u32 longest = 640;
    for (u32 pause = 10;; pause *= 2) {
        const int code = connect(path, file);
        if (code == SQLITE_OK || is_damage(code) || pause > longest || session().unreadable) return code;
        sqlite3_close_v2(std::exchange(*file, nullptr));
        Sleep(pause);
    }
}

std::string text_of(sqlite3* file, const char* sql, const char* name = nullptr)
{
    sqlite3_stmt* statement = nullptr;
    std::string value;
    if (sqlite3_prepare_v2(file, sql, -1, &statement, nullptr) != SQLITE_OK) return value;
    if (name) sqlite3_bind_text(statement, 1, name, -1, SQLITE_STATIC);
    if (sqlite3_step(statement) == SQLITE_ROW)
        if (const uchar* text = sqlite3_column_text(statement, 0)) value = reinterpret_cast<const char*>(text);
    sqlite3_finalize(statement);
    return value;
}

i64 number_of(sqlite3* file, const char* sql) { return std::atoll(text_of(file, sql).c_str()); }

std::string lock_path(const std::string& path)
{
    const size_t dot = path.rfind('.'), folder = path.rfind('/');
    return (dot != path.npos && (folder == path.npos || dot > folder) ? path.substr(0, dot) : path) + ".locks";
}

}  // namespace

const char* reason(int code, sqlite3* file)
{
    const int cause = file ? sqlite3_system_errno(file) : 0;
    if ((code & 0xFF) == SQLITE_IOERR || (code & 0xFF) == SQLITE_CANTOPEN) {
        if (cause == ENOSPC || cause == EDQUOT || cause == EFBIG) return "the disk is full";
        if (cause == EACCES || cause == EPERM || cause == EROFS) return "the file may not be written";
    }
    switch (code & 0xFF) {
        case SQLITE_FULL:
            return "the disk is full";
        case SQLITE_BUSY:
        case SQLITE_LOCKED:
        case SQLITE_PROTOCOL:
            return "another program keeps the file busy";
        case SQLITE_READONLY:
        case SQLITE_PERM:
        case SQLITE_AUTH:
            return "the file may not be written";
        case SQLITE_CORRUPT:
        case SQLITE_NOTADB:
            return "the file is damaged";
        case SQLITE_CANTOPEN:
            return "the file cannot be opened";
        case SQLITE_NOMEM:
            return "there is no memory left";
        case SQLITE_IOERR:
            return "the disk does not answer";
        default:
            return file ? sqlite3_errmsg(file) : sqlite3_errstr(code);
    }
}

// ---- Opening

std::shared_ptr<Database> open_database(u16 number)
{
    if (!number || number >= db_slots) return nullptr;
    LockWord guard(databases_lock);
    return databases[number];
}

bool is_open(u16 number) { return open_database(number) != nullptr; }

std::string company_path(u16 number)
{
    const auto database = open_database(number);
    return database ? database->path : std::string();
}

u16 edition_of(u16 dbcur)
{
    const auto* file = connection(dbcur);
    return file ? file->database->edition : u16(editions);
}

static bool rebuild_all(Database& database, std::string& why);
static std::string read_meta_of(sqlite3* file, const char* name);

bool open_company(u16 number, const std::string& path, std::string& why)
{
    if (is_on_network(path)) {
        why = network_refusal;
        return false;
    }
    auto database = std::make_shared<Database>();
    database->number = number;
    database->path = path;
    LockFile& locks = database->locks;
    if (!locks.open(lock_path(path), path, why)) return false;
    if (locks.alone() && locks.copy_is_damaged()) {
        locks.mark_copy(false);
        for (const char* part : {"", "-wal", "-shm"}) std::remove((path + part).c_str());
        database.reset();
        return follow_server(path, why) && open_company(number, path, why);
    }
    int code = SQLITE_OK;
    sqlite3*& file = database->keeper;
    const bool stands = locks.write_company([&] {
        code = connect(path, &file);
        // A backup may come without a log. The others that read it find theirs only in there. Reading makes it.
        constexpr const char* make_log =
            "select count(*) from meta; pragma journal_mode = wal; select count(*) from meta";
        if (code == SQLITE_OK) code = execute(file, make_log);
    });
    if (!stands) {
        why = "it was moved or replaced just now";
        return false;
    }
    const i64 kind = code == SQLITE_OK ? number_of(file, "pragma application_id") : 0;
    if (kind != application && kind != copy_application) {
        why = code == SQLITE_OK || (code & 0xFF) == SQLITE_ERROR || (code & 0xFF) == SQLITE_NOTADB
                  ? "it is no company file, or it is damaged"
                  : reason(code, file);
        locks.remove();
        return false;
    }
    for (const char* beside : {"-wal", "-shm"}) share_like_company(path + beside, path);
    database->edition = u16(std::atoi(read_meta_of(file, "edition").c_str()));
    const u32 layout = u32(std::atoi(read_meta_of(file, "layout").c_str()));
    if (layout > layout_version || database->edition >= editions) {
        why = "it was made by a newer version of this program";
        return false;
    }
    locks.start_after(u64(number_of(file, "select seq from sqlite_sequence where name = 'record'")));
    if (layout < layout_version && !rebuild_all(*database, why)) return false;
    if (kind == copy_application) {
        if (!server_is_named()) {
            why = "This is a copy of a company on a server. The settings name no server";
            return false;
        }
        database->server = std::make_unique<Server>();
        Server* const server = database->server.get();
        server->on_loss = [&locks](const std::vector<u64>& lost) { locks.lose(lost); };
        locks.on_free = [server](const std::vector<u64>& gone) { server->unlock(gone); };
        if (!server->open(read_meta_of(file, "server"), why)) return false;
    }
    database->start_keeping();
    LockWord guard(databases_lock);
    databases[number] = std::move(database);
    ++openings[number];
    return true;
}

void close_company(u16 number)
{
    std::shared_ptr<Database> last;
    std::unique_ptr<Connection> rested;
    {
        LockWord guard(databases_lock);
        last.swap(databases[number]);
        rested.swap(resting[number]);
        ++openings[number];
    }
    rested.reset();
    if (!last) return;
    last->stop_keeping();
    // Whoever copies the file now gets all that was written, also when another thread still has it open. Such a thread may
    // just be reading, from before the last commit: until it has done, the log can't be stored to its end.
    constexpr u32 patience = 2000;
    for (const u32 start = timeGetTime(); last.use_count() > 1 && !last->store_log();) {
        if (timeGetTime() - start > patience) break;
        Sleep(20);
    }
}

bool make_company(const std::string& path, Edition edition, std::string& why)
{
    if (is_on_network(path)) {
        why = network_refusal;
        return false;
    }
    sqlite3* file = nullptr;
    int code = connect(path, &file, SQLITE_OPEN_CREATE);
    if (code == SQLITE_OK) code = execute(file, "pragma journal_mode = wal");
    if (code == SQLITE_OK) code = execute(file, "begin immediate");
    if (code == SQLITE_OK) code = execute(file, schema);
    if (code == SQLITE_OK) {
        char* sql =
            sqlite3_mprintf("pragma application_id = %u; insert into meta values('edition', %d), ('layout', %u)",
                            application, int(edition), layout_version);
        code = execute(file, sql);
        sqlite3_free(sql);
    }
    if (code == SQLITE_OK) code = execute(file, "commit");
    if (code != SQLITE_OK) why = reason(code, file);
    sqlite3_close_v2(file);
    return code == SQLITE_OK;
}

// What a copy and a company differ in is only where they belong.
bool mark_as_copy(sqlite3* file, const std::string& database, i64 seen, i64 id)
{
    char* sql = database.empty() ? sqlite3_mprintf(
                                       "delete from meta where name in ('server', 'seen', 'seen id');"
                                       "pragma application_id = %u",
                                       application)
                                 : sqlite3_mprintf(
                                       "insert or replace into meta values('server', %Q), ('seen', %lld), ('seen id', "
                                       "%lld); pragma application_id = %u",
                                       database.c_str(), seen, id, copy_application);
    const int code = execute(file, sql);
    sqlite3_free(sql);
    return code == SQLITE_OK;
}

// ---- Connections

Connection::~Connection()
{
    for (sqlite3_stmt* statement : statements) sqlite3_finalize(statement);
    for (Cursor& cursor : cursors)
        for (sqlite3_stmt* statement : cursor.statement) sqlite3_finalize(statement);
    if (!file) return;
    // Only its keeper, which closes last, may write to the company file.
    sqlite3_db_config(file, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
    sqlite3_close_v2(file);
}

sqlite3_stmt* Connection::operator[](Sql what)
{
    sqlite3_stmt*& statement = statements[size_t(what)];
    if (!statement)
        unprepared = sqlite3_prepare_v3(file, books::statements[size_t(what)], -1, SQLITE_PREPARE_PERSISTENT,
                                        &statement, nullptr);
    return statement;
}

void Connection::start_reading()
{
    if (database->server) ask_news(*this);
    read_at = database->locks.commits();
    ++readings;
    const int code = Query(*this, Sql::begin_read).run();
    reading = code == SQLITE_DONE;
    if (!reading) report(code);
}

void Connection::end_read()
{
    if (!reading) return;
    for (Cursor& cursor : cursors) {
        if (cursor.open) sqlite3_reset(cursor.running());
        cursor.open = false;
    }
    sqlite3_stmt* end = (*this)[Sql::commit];
    sqlite3_step(end);
    sqlite3_reset(end);
    reading = false;
}

// Commits wait for the disk outside the locks: meanwhile others commit behind them in the same log, and one turn of the
// disk serves them all.
void Connection::make_safe()
{
    if (!std::exchange(unsafe, false)) return;
    sqlite3_file* log = nullptr;
    int code = sqlite3_file_control(file, "main", SQLITE_FCNTL_JOURNAL_POINTER, &log);
    if (code == SQLITE_OK) code = log->pMethods->xSync(log, SQLITE_SYNC_NORMAL);
    if (code == SQLITE_OK) return;
    database->damaged = true;
    const std::string text = "What was filed in " + database->path +
                             " could not be written to the disk: " + reason(code, file) +
                             ".\nIt may be lost when this computer stops. Nothing more is filed.";
    message(MSGF_SERIOUS | MSGF_LOG, text.c_str());
}

// Anything else may work the next time: memory is short, or the file was busy for too long.
bool is_damage(int code)
{
    switch (code & 0xFF) {
        case SQLITE_CORRUPT:
        case SQLITE_NOTADB:
            return true;
        case SQLITE_IOERR:
            return code == SQLITE_IOERR || code == SQLITE_IOERR_READ || code == SQLITE_IOERR_SHORT_READ ||
                   code == SQLITE_IOERR_CORRUPTFS || code == SQLITE_IOERR_DATA;
        default:
            return false;
    }
}

// What cannot be read is not missing. The step goes on to its end, but it leaves nothing behind, and a damaged company
// takes nothing more.
void Connection::report(int code)
{
    if (code == SQLITE_OK) return;
    Session& self = session();
    const bool passes = !is_damage(code);
    const bool known = !passes && database->damaged.exchange(true), told = std::exchange(self.unreadable, true);
    if (self.depth) self.failed = true;
    if (told || self.telling) return;
    if (!passes && database->server) database->locks.mark_copy(true);
    const char* const advice = passes             ? "Nothing was filed. Try again."
                               : database->server ? copy_is_damaged
                                                  : "Nothing more is filed. Call whoever looks after your backups.";
    const std::string text =
        "The company file " + database->path + " cannot be read: " + reason(code, file) + ".\n" + advice;
    self.telling = true;  // the message may wait for a key, and whoever reads is in the middle of his work
    message(known ? MSGF_TIMED | MSGF_LOG : MSGF_SERIOUS | MSGF_LOG, text.c_str());
    self.telling = false;
}

static void leave_to_others(std::unique_ptr<Connection>& file)
{
    if (!file->writes.empty() || file->unsafe || !sqlite3_get_autocommit(file->file)) return;
    file->news = {};
    const u16 number = file->database->number;
    LockWord guard(databases_lock);
    if (!resting[number] && file->opening == openings[number]) resting[number] = std::move(file);
}

static std::unique_ptr<Connection> take_rested(u16 number, u32 opening)
{
    LockWord guard(databases_lock);
    const bool fits = resting[number] && resting[number]->opening == opening;
    return fits ? std::move(resting[number]) : nullptr;
}

Session::~Session()
{
    // A thread that ends without a commit has been ended by a fault, or wrote outside every step.
    for (auto& file : open)
        if (file) file->end_read();
    set_at_work(*this, false);
    free_given_up(*this);
    for (auto& file : open)
        if (file) leave_to_others(file);
}

Session& session()
{
    static thread_local Session self;
    return self;
}

u16 resolve(u16 dbcur)
{
    if (dbcur) return dbcur;
    Session& self = session();
    if (self.current) return self.current;
    const GBL* global = KRT_get_global();
    return global->G_dbapl ? global->G_dbapl : global->G_dbacc;
}

Connection* connection(u16 dbcur)
{
    Session& self = session();
    dbcur = resolve(dbcur);
    if (!dbcur || dbcur >= db_slots) return nullptr;
    auto& file = self.open[dbcur];
    const u32 opening = openings[dbcur].load(std::memory_order_acquire);
    if (file && file->opening == opening) return file.get();
    if (file && !file->writes.empty()) return file.get();  // closed by another thread: what was written still lands
    file = take_rested(dbcur, opening);
    if (file) return file.get();
    auto database = open_database(dbcur);
    if (!database) return nullptr;
    auto fresh = std::make_unique<Connection>();
    fresh->database = std::move(database);
    fresh->opening = opening;
    if (const int code = connect_patiently(fresh->database->path, &fresh->file); code != SQLITE_OK) {
        fresh->report(code);
        return nullptr;
    }
    sqlite3_wal_hook(
        fresh->file,
        [](void* owner, sqlite3*, const char*, int pages) {
            auto& database = *static_cast<Database*>(owner);
            const int stored = int(database.locks.stored_pages());  // more than there are: the log was begun anew
            const bool is_long = pages - (stored > pages ? 0 : stored) >= long_log;
            if (is_long && !database.log_is_long.exchange(true)) database.wake.notify_one();
            return SQLITE_OK;
        },
        fresh->database.get());
    file = std::move(fresh);
    return file.get();
}

void end_connections()
{
    for (auto& file : session().open)
        if (file && file->writes.empty()) file.reset();
}

u16 current_database() { return resolve(0); }
void set_current_database(u16 dbcur) { session().current = dbcur; }

// ---- Facts about a company

static std::string read_meta_of(sqlite3* file, const char* name)
{
    return text_of(file, "select value from meta where name = ?", name);
}

// The password of a company on a server is the server's: each copy would have its own.
static bool stands_there(const Connection& file, const char* name)
{
    return file.database->server && !std::strcmp(name, "password");
}

std::string read_meta(u16 dbcur, const char* name)
{
    Connection* file = connection(dbcur);
    std::string hash;
    if (file && stands_there(*file, name) && file->database->server->password(hash)) return hash;
    return file ? read_meta_of(file->file, name) : std::string();
}

// Outside every filing, and as careful: what came into the log of a company file that was moved or replaced would be
// taken for the new one's.
template <class Work>
static bool write_apart(Connection& file, Work&& work)
{
    LockFile& locks = file.database->locks;
    file.end_read();
    int code = execute(file.file, "begin immediate");
    if (code != SQLITE_OK) return false;
    code = locks.company_stands() ? work() : SQLITE_READONLY_DBMOVED;
    if (code == SQLITE_OK && !locks.company_stands()) code = SQLITE_READONLY_DBMOVED;
    if (code == SQLITE_OK) code = execute(file.file, "commit");
    if (code != SQLITE_OK) {
        execute(file.file, "rollback");
        return false;
    }
    locks.count_commit();
    file.unsafe = true;
    file.make_safe();
    return true;
}

bool write_meta(u16 dbcur, const char* name, const std::string& value)
{
    Connection* file = connection(dbcur);
    if (!file || (stands_there(*file, name) && !file->database->server->set_password(value))) return false;
    return write_apart(*file, [&] {
        char* sql = sqlite3_mprintf("insert or replace into meta values(%Q, %Q)", name, value.c_str());
        const int code = execute(file->file, sql);
        sqlite3_free(sql);
        return code;
    });
}

// ---- Entries made anew

static std::atomic<i32> made_anew = -1;  // percent; -1 = nothing is

static int rebuild(sqlite3* file, u16 edition, u16 only_file, u16 only_number)
{
    sqlite3_stmt *records = nullptr, *insert = nullptr, *linked = nullptr;
    const auto read = [&](DMA address) -> Snapshot {
        sqlite3_bind_int64(linked, 1, i64(address));
        Snapshot image;
        if (sqlite3_step(linked) == SQLITE_ROW)
            image = std::make_shared<const std::string>(static_cast<const char*>(sqlite3_column_blob(linked, 2)),
                                                        size_t(sqlite3_column_bytes(linked, 2)));
        sqlite3_reset(linked);
        return image && image::sound(reinterpret_cast<const uchar*>(image->data()), image->size()) ? image : nullptr;
    };
    char* clear = only_file ? sqlite3_mprintf("delete from entry where ix = %d", only_file * 16 + only_number)
                            : sqlite3_mprintf("delete from entry");
    int code = execute(file, clear);
    sqlite3_free(clear);
    const std::string from = " from record" + (only_file ? " where file = " + std::to_string(only_file) : "");
    if (code == SQLITE_OK)
        code = sqlite3_prepare_v2(file, ("select address, file, image" + from).c_str(), -1, &records, nullptr);
    if (code == SQLITE_OK) code = sqlite3_prepare_v2(file, statements[size_t(Sql::insert_entry)], -1, &insert, nullptr);
    if (code == SQLITE_OK) code = sqlite3_prepare_v2(file, statements[size_t(Sql::read)], -1, &linked, nullptr);
    std::vector<Entry> keys;
    const i64 all = number_of(file, ("select count(*)" + from).c_str());
    for (i64 done = 0; code == SQLITE_OK && (code = sqlite3_step(records)) == SQLITE_ROW; ++done) {
        code = SQLITE_OK;
        if (made_anew >= 0) made_anew = i32(done * 100 / std::max<i64>(all, 1));
        const auto* image = static_cast<const uchar*>(sqlite3_column_blob(records, 2));
        if (!image || !image::sound(image, u64(sqlite3_column_bytes(records, 2)))) continue;
        keys.clear();
        keys_of(edition, u16(sqlite3_column_int(records, 1)), DMA(sqlite3_column_int64(records, 0)), image, read, keys);
        for (const Entry& key : keys) {
            if (only_file && key.ix % 16 != only_number) continue;
            sqlite3_bind_int64(insert, 1, key.ix);
            sqlite3_bind_blob(insert, 2, key.key, key.length, SQLITE_STATIC);
            sqlite3_bind_int64(insert, 3, i64(key.address));
            if (const int added = sqlite3_step(insert); added != SQLITE_DONE) code = added;
            sqlite3_reset(insert);
        }
    }
    sqlite3_finalize(records);
    sqlite3_finalize(insert);
    sqlite3_finalize(linked);
    return code == SQLITE_DONE ? SQLITE_OK : code;
}

// What each layout added to the one before it. Older files get just that. Layout 4 may lack the entries by name.
static int add_since(sqlite3* file, u16 edition, u32 layout)
{
    static constexpr struct {
        u32 layout;
        u16 file, index;
    } indexes[] = {{2, rec::tj::file, 4},      {3, rec::name::file, 4},
                   {5, rec::tj::file, 5},      {5, rec::name::file, 5},
                   {7, rec::process::file, 4}, {8, rec::si::file, 4},
                   {9, rec::job::file, 3},     {9, rec::po::file, 6},
                   {9, rec::lot::file, 3},     {15, rec::si::file, rec::item_si::put_by},
                   {12, rec::gj::file, 4},     {13, rec::process::file, 8},
                   {14, rec::si::file, 2},     {14, rec::si::file, 5}};  // the fifth was florists' second
    if (!layout) return rebuild(file, edition, 0, 0);
    int code = SQLITE_OK;
    for (const auto& added : indexes)
        if (code == SQLITE_OK && layout < added.layout) code = rebuild(file, edition, added.file, added.index);
    return code;
}

int make_derived(sqlite3* file, u16 edition)
{
    const int code = rebuild(file, edition, 0, 0);
    return code == SQLITE_OK ? execute(file, add_stretches) : code;
}

i32 rebuilt_percent() { return made_anew; }

// Whoever opens the file meanwhile waits here, and then finds the work done.
static bool rebuild_all(Database& database, std::string& why)
{
    sqlite3* file = database.keeper;
    int code;
    made_anew = 0;
    while (((code = execute(file, "begin immediate")) & 0xFF) == SQLITE_BUSY) {}
    const u32 layout = u32(std::atoi(read_meta_of(file, "layout").c_str()));
    if (code == SQLITE_OK && layout < layout_version) {
        code = add_since(file, database.edition, layout);
        if (code == SQLITE_OK && layout < first_with_stretches) code = execute(file, add_stretches);
        if (code == SQLITE_OK) {
            const std::string done =
                "update meta set value = " + std::to_string(layout_version) + " where name = 'layout'";
            code = execute(file, done.c_str());
        }
    }
    if (code == SQLITE_OK) code = execute(file, "commit");
    made_anew = -1;
    if (code == SQLITE_OK) database.locks.count_commit();
    if (code == SQLITE_OK) return true;
    why = reason(code, file);
    execute(file, "rollback");
    return false;
}

bool rebuild_index(u16 dbcur, u16 file_number, u16 number)
{
    Connection* file = connection(dbcur);
    return file &&
           write_apart(*file, [&] { return rebuild(file->file, file->database->edition, file_number, number); });
}

}  // namespace books
