// A copy of a company on a server: it takes what others have filed before anybody reads, and asks there for locks.
#include "on_server.h"
#include "store.h"

namespace books
{
namespace
{

constexpr const char* elsewhere = "[another station]";

struct Seen {
    i64 number = 0, id = 0;  // of the last filing that the copy has; always read together: others bring it on meanwhile
};

Seen seen_by(Connection& file)
{
    Query query(file, Sql::read_seen);
    return query.row() ? Seen{query.number(0), query.number(1)} : Seen{};
}

void put_change(Connection& file, const News::Change& change)
{
    u32 version = 0;
    Snapshot image;
    if (Query now(file, Sql::read); now.bind(i64(change.address)).row()) {
        version = u32(now.number(1));
        image = std::make_shared<const std::string>(reinterpret_cast<const char*>(now.bytes(2)), now.size(2));
    }
    // What the company has once begins anew with version 1 when it was deleted.
    const bool is_same =
        !image || !change.image ? image == change.image : version == change.version && *image == *change.image;
    if (!is_same) put(file, change.address, change.file, change.version, change.image, version, image);
    if (!change.ledger) return;
    std::vector<POSTING>& rows = file.writes.postings[change.address];
    rows.resize(change.ledger->size() / sizeof(POSTING));
    if (!rows.empty())
        std::memcpy(static_cast<void*>(rows.data()), change.ledger->data(), rows.size() * sizeof(POSTING));
}

// Within a write transaction, through the code that stores a filing: entries and balances follow as they do for one.
int write_news(Connection& file, const News& news)
{
    if (news.seen <= seen_by(file).number) return SQLITE_DONE;
    Session& self = session();
    const bool writing = self.writing, reading = std::exchange(file.reading, true);
    const u32 changes = self.changes;
    ++file.readings;  // since the last one others may have filed
    WriteSet own;
    std::swap(own, file.writes);
    for (const News::Change& change : news.changes) put_change(file, change);
    int code = store_rows(file);
    if (code == SQLITE_DONE) code = Query(file, Sql::write_seen).bind(news.seen).run();
    if (code == SQLITE_DONE) code = Query(file, Sql::write_seen_id).bind(news.id).run();
    std::swap(own, file.writes);
    file.reading = reading;
    self.writing = writing;
    self.changes = changes;
    return code;
}

// The server's books are others than those that this copy has followed: a backup was put back there, or the copy is
// older than what the server remembers.
bool renew(Connection& file, i64 id_before, std::string& why)
{
    file.end_read();
    if (const int code = Query(file, Sql::begin_write).run(); code != SQLITE_DONE) {
        why = reason(code, file.file);
        return false;
    }
    if (seen_by(file).id != id_before) {  // another station was first
        roll_back(file);
        return true;
    }
    Server& server = *file.database->server;
    u16 edition = file.database->edition;
    const bool done = fill_copy(file.file, server.database(), edition, why) && edition == file.database->edition &&
                      make_derived(file.file, edition) == SQLITE_OK && Query(file, Sql::commit).run() == SQLITE_DONE;
    if (!done) {
        if (why.empty()) why = reason(sqlite3_extended_errcode(file.file), file.file);
        roll_back(file);
        return false;
    }
    file.database->locks.count_commit();
    server.forget_locks();
    return true;
}

bool take_news(Connection& file, const News& news, std::string& why)
{
    const Seen seen = seen_by(file);
    if (news.known != seen.id && news.seen_before == seen.number) return renew(file, seen.id, why);
    if (news.seen <= seen.number) return true;
    file.end_read();
    int code = Query(file, Sql::begin_write).run();
    if (code == SQLITE_DONE) code = write_news(file, news);
    if (code == SQLITE_DONE) code = Query(file, Sql::commit).run();
    if (code != SQLITE_DONE) {
        why = reason(code, file.file);
        roll_back(file);
        return false;
    }
    file.database->locks.count_commit();
    return true;
}

// The keeper tells people that they see older books.
bool follow(Connection& file, const News& news)
{
    std::string why;
    const bool follows = take_news(file, news, why);
    LockWord guard(file.database->word);
    file.database->behind = follows ? "" : why;
    return follows;
}

}  // namespace

void ask_news(Connection& file)
{
    if (std::exchange(file.news.is_fresh, false)) return;
    News news;
    if (!file.database->server->refresh(seen_by(file).number, news) || !follow(file, news)) file.news.is_old = true;
}

bool lock_at_server(Connection& file, std::vector<u64>& addresses, u32 patience_ms, bool all_or_none,
                    std::string& holder)
{
    Server& server = *file.database->server;
    News news;
    size_t granted = 0;
    bool all = server.lock(addresses, patience_ms, all_or_none, seen_by(file).number, news, granted);
    // Also while one waits: whoever gets the lock then has less to write under it. What it protects must not be old.
    const bool follows = !news.seen || follow(file, news);
    if (!follows) all = false, granted = 0;
    if (!all) holder = !follows ? "[behind]" : server.is_away() ? "[no server]" : elsewhere;
    if (addresses.size() > granted) {
        const std::vector<const PWS*> owners(addresses.size() - granted, krt_pws());
        file.database->locks.free(addresses.data() + granted, owners.data(), owners.size());
        addresses.resize(granted);
    }
    if (granted) {
        file.news.is_fresh = !file.reading;
        if (!file.news.locked_in) file.news.locked_in = news.session;
    }
    return all;
}

void name_holder(Connection& file, const DMA* addresses, u32 count, std::string& holder)
{
    for (u32 i = 0; holder == elsewhere && i < count; ++i) file.database->server->is_locked(addresses[i], holder);
}

// ---- Filing

bool send_filing(Connection& file, bool with_others, std::string& why)
{
    Database& database = *file.database;
    if (file.news.is_old) {
        const std::string behind = database.why_behind();
        why = behind.empty() ? "The server did not answer. Nothing was filed. Try again."
                             : "This computer cannot take what others have filed: " + behind + ". Nothing was filed.";
        return false;
    }
    std::map<u64, u32> given_up;
    for (const LockTaken& lock : session().given_up)
        if (lock.database == file.database) ++given_up[lock.address];
    std::vector<u64> ending;
    for (auto lock = given_up.rbegin(); lock != given_up.rend(); ++lock)  // the last one first, as they are taken back
        if (database.locks.count(lock->first, nullptr) == lock->second) ending.push_back(lock->first);
    return database.server->send({.writes = file.writes,
                                  .new_locks = std::exchange(file.news.new_locks, {}),
                                  .ending = std::move(ending),
                                  .seen = seen_by(file).number,
                                  .session = file.news.locked_in,
                                  .with_others = with_others},
                                 why);
}

// What has landed at the server is filed, whatever becomes of the copy.
int land_filing(Connection& file, std::string& why)
{
    News news;
    if (const int code = file.database->server->landed(news, why); code != SQLITE_DONE) return code;
    const bool follows = !file.news.is_behind && news.seen && news.known == seen_by(file).id &&
                         file.database->locks.company_stands() && write_news(file, news) == SQLITE_DONE &&
                         Query(file, Sql::commit).run() == SQLITE_DONE;
    if (!follows) roll_back(file);
    file.news.is_fresh = follows;
    file.news.is_behind = false;
    return SQLITE_DONE;
}

}  // namespace books

u32 krt_on_server(u16 dbcur)
{
    const books::Connection* const file = books::connection(dbcur);
    return file && file->database->server;
}
