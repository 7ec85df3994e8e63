// What a step writes lands together or not at all.
#include "reading.h"
#include "store.h"
#include "expects.h"
#include "on_file.h"
#include "unseen.h"

namespace books
{
namespace
{

constexpr i64 stretch_days = 32;

// Answers SQLITE_DONE when the row went in; SQLITE_ABORT tells that somebody changed the record meanwhile.
int store_record(Connection& file, DMA address, const Written& record)
{
    if (!record.base) {
        if (!record.image) return SQLITE_DONE;
        return Query(file, Sql::insert_record)
            .bind(i64(address))
            .bind(record.file)
            .bind(record.version)
            .bind(record.image->data(), record.image->size())
            .run();
    }
    int code;
    if (record.image)
        code = Query(file, Sql::update_record)
                   .bind(record.version)
                   .bind(record.image->data(), record.image->size())
                   .bind(i64(address))
                   .bind(record.base)
                   .run();
    else
        code = Query(file, Sql::delete_record).bind(i64(address)).bind(record.base).run();
    return code == SQLITE_DONE && !sqlite3_changes(file.file) ? SQLITE_ABORT : code;
}

int store_entry(Connection& file, const Entry& entry, bool added)
{
    return Query(file, added ? Sql::insert_entry : Sql::delete_entry)
        .bind(entry.ix)
        .bind(entry.key, entry.length)
        .bind(i64(entry.address))
        .run();
}

int store_postings(Connection& file)
{
    WriteSet& writes = file.writes;
    if (writes.ledger_emptied) {
        const int code = sqlite3_exec(file.file, "delete from posting; delete from balance; delete from stretch",
                                      nullptr, nullptr, nullptr);
        if (code != SQLITE_OK) return code;
    }
    std::map<DMA, i64> changes;
    std::map<std::pair<DMA, i64>, i64> stretches;  // by account and number
    for (const auto& [entry, rows] : writes.postings) {
        const auto written = writes.records.find(entry);
        const bool fresh = writes.ledger_emptied || (written != writes.records.end() && !written->second.base);
        if (!fresh) {
            bool had = false;
            Query old(file, Sql::old_postings);
            for (old.bind(i64(entry)); old.row(); had = true) {
                changes[DMA(old.number(0))] -= old.number(2);
                changes[DMA(old.number(1))] -= old.number(2);
                stretches[{DMA(old.number(0)), old.number(3) / stretch_days}] -= old.number(2);
            }
            if (had)
                if (const int code = Query(file, Sql::delete_postings).bind(i64(entry)).run(); code != SQLITE_DONE)
                    return code;
        }
        for (size_t at = 0; at < rows.size();) {
            const bool many = rows.size() - at >= rows_at_once;
            Query insert(file, many ? Sql::insert_postings : Sql::insert_posting);
            for (const size_t end = at + (many ? rows_at_once : 1); at < end; ++at) {
                const POSTING& row = rows[at];
                insert.bind(i64(entry)).bind(row.line).bind(i64(row.account)).bind(i64(row.party)).bind_job(row.job);
                insert.bind(i64(row.document)).bind(row.kind).bind(row.day).bind(row.cents);
            }
            if (const int code = insert.run(); code != SQLITE_DONE) return code;
        }
        for (const POSTING& row : rows) {
            changes[row.account] += row.cents;
            changes[row.party] += row.cents;
            stretches[{row.account, row.day / stretch_days}] += row.cents;
        }
    }
    changes.erase(0);
    for (const auto& [record, cents] : changes)
        if (cents)
            if (const int code = Query(file, Sql::change_balance).bind(i64(record)).bind(cents).run();
                code != SQLITE_DONE)
                return code;
    for (const auto& [place, cents] : stretches)
        if (cents && place.first)
            if (const int code =
                    Query(file, Sql::change_stretch).bind(i64(place.first)).bind(place.second).bind(cents).run();
                code != SQLITE_DONE)
                return code;
    return SQLITE_DONE;
}

}  // namespace

int store_rows(Connection& file)
{
    index_written(file);
    int code;
    for (const auto& [address, record] : file.writes.records)
        if ((code = store_record(file, address, record)) != SQLITE_DONE) return code;
    for (const auto& [entry, added] : file.writes.entries)
        if ((code = store_entry(file, entry, added)) != SQLITE_DONE) return code;
    return store_postings(file);
}

namespace
{

constexpr int refused = -1;  // trying again would not help

constexpr const char* moved =
    "The company file was moved or replaced. Nothing was filed. Leave the program and start it again.";

constexpr const char* damaged =
    "The company file is damaged. Nothing was filed. Call whoever looks after your backups.";

int store(Connection& file, bool with_others, std::string& why)
{
    Database& database = *file.database;
    if (database.damaged) {
        why = database.server ? copy_is_damaged : damaged;
        return refused;
    }
    int code = Query(file, Sql::begin_write).run();
    if (code != SQLITE_DONE) return code;
    if (!database.locks.company_stands()) {
        why = moved;
        return refused;
    }
    if (Query layout(file, Sql::read_layout); !layout.row() || layout.number(0) != layout_version) {
        why =
            "Another version of the program has changed this company. Nothing was filed. Leave the program and start "
            "it again.";
        return refused;
    }
    if (!database.server) return store_rows(file);
    if (!send_filing(file, with_others, why)) return refused;
    // The copy takes its rows while the answer travels. One that can't is only behind.
    file.news.is_behind = store_rows(file) != SQLITE_DONE;
    return SQLITE_DONE;
}

int commit(Connection& file, std::string& why)
{
    Database& database = *file.database;
    if (database.server) {
        if (const int code = land_filing(file, why); code != SQLITE_DONE) return code == SQLITE_ABORT ? code : refused;
    } else if (!database.locks.company_stands()) {
        why = moved;
        return refused;
    } else if (const int code = Query(file, Sql::commit).run(); code != SQLITE_DONE) {
        return code;
    }
    database.locks.count_commit();
    file.writes = {};
    file.unsafe = !database.server;  // there the server's disk counts
    return SQLITE_DONE;
}

// All files are written before the first one commits, so that a full disk shows before anything has landed.
int commit_all(Session& self, std::string& why)
{
    int code = SQLITE_DONE;
    Connection* at = nullptr;
    std::vector<Connection*> written;
    for (auto& file : self.open)
        if (file && !file->writes.empty()) written.push_back(file.get());
    // Each station numbers its companies in its own way. Two that began at different ends would wait for each other.
    std::sort(written.begin(), written.end(), [](const Connection* a, const Connection* b) {
        const auto name = [](const Connection* file) -> const std::string& {
            return file->database->server ? file->database->server->database() : file->database->path;
        };
        return name(a) < name(b);
    });
    const auto each = [&](auto&& work) {
        for (Connection* file : written)
            if (code == SQLITE_DONE) code = work(*(at = file));
    };
    each([&](Connection& file) { return store(file, written.size() > 1, why); });
    each([&](Connection& file) {
        Server* const server = file.database->server.get();
        const int agreed = server ? server->agreed(why) : SQLITE_DONE;
        return agreed == SQLITE_DONE || agreed == SQLITE_ABORT ? agreed : refused;
    });
    each([&](Connection& file) { return commit(file, why); });
    if (code == SQLITE_DONE) return code;
    if (code != refused && is_damage(code)) {
        at->database->damaged = true;
        if (at->database->server) at->database->locks.mark_copy(true);
        why = at->database->server ? copy_is_damaged : damaged;
        code = refused;
    }
    if (code != refused) why = reason(code, at->file);
    for (Connection* file : written) {
        if (file->database->server) file->database->server->take_back();
        if (!file->writes.empty()) roll_back(*file);
    }
    return code;
}

// Other screens go on reading and releasing records meanwhile, so each is looked at under its own lock.
template <class Use>
void look_at(MMD& handle, Use&& use)
{
    krt_core* const core = std::atomic_ref(handle.MMD_buf).load(std::memory_order_acquire) ? handle.MMD_core : nullptr;
    if (!core) return;
    Hold hold(core);
    if (handle.MMD_buf && handle.MMD_core == core && core->kind == Kind::record) use();
}

// Buffers of what was never filed can be filed again: a new record is new once more, another has its old version.
void forget_writes(Session& self)
{
    MMD* table = KRT_get_global()->G_MMD_base;
    for (u32 i = 1; table && i < handles; ++i) {
        MMD& handle = table[i];
        look_at(handle, [&] {
            const auto* file = handle.MMD_dbID < db_slots ? self.open[handle.MMD_dbID].get() : nullptr;
            if (!file) return;
            const auto written = file->writes.records.find(handle.MMD_RCD->RCD_mlDMA);
            // What was read before this step keeps its version, else it could be written over somebody's later change.
            if (written == file->writes.records.end() || handle.MMD_age <= written->second.base) return;
            handle.MMD_age = handle.MMD_core->stored_version = written->second.base;
            handle.MMD_core->stored = written->second.base_image;
            if (!written->second.base && written->first >= 4096) handle.MMD_RCD->RCD_mlDMA = 0, handle.MMD_lock = 0;
        });
    }
}

// A handle gives a lock back when it is released, so no more of them may count as locked than locks are left. Those
// taken last lose theirs: the screen keeps its document when a service held it too.
void forget_locks(Session& self)
{
    MMD* table = KRT_get_global()->G_MMD_base;
    for (const LockTaken& lock : self.taken) {
        Database& database = *lock.database;
        database.locks.free(&lock.address, &lock.pws, 1);
        u32 left = database.locks.count(lock.address, lock.pws);
        MMD* first = nullptr;
        {
            LockWord guard(database.word);
            const auto known = database.locked.find(lock.address);
            if (known != database.locked.end()) first = known->second;
        }
        const auto settle = [&](MMD& handle) {
            if (!handle.MMD_lock || handle.MMD_PWS != lock.pws) return;
            look_at(handle, [&] {
                if (handle.MMD_dbID != database.number || handle.MMD_RCD->RCD_mlDMA != lock.address) return;
                if (left)
                    --left;
                else
                    handle.MMD_lock = 0;
            });
        };
        if (first) settle(*first);
        for (u32 i = 1; table && i < handles; ++i)
            if (table + i != first) settle(table[i]);
    }
    self.taken.clear();
}

// What others can find from now on has to stand in the table of locks before they do.
void write_new_locks(Session& self)
{
    std::vector<u64> addresses, gone;
    for (auto& file : self.open) {
        if (!file || file->writes.empty()) continue;
        addresses.clear();
        gone.clear();
        for (const LockTaken& lock : self.given_up)
            if (lock.database == file->database) gone.push_back(lock.address);
        std::sort(gone.begin(), gone.end());
        for (const LockTaken& lock : self.fresh) {
            if (lock.database != file->database) continue;
            // A service may have let go of a record that its screen still holds.
            const auto [first, last] = std::equal_range(gone.begin(), gone.end(), lock.address);
            if (file->database->locks.count(lock.address, nullptr) > u32(last - first))
                addresses.push_back(lock.address);
        }
        file->database->locks.write_new(addresses);
        if (file->database->server) file->news.new_locks = addresses;
    }
    self.fresh.clear();
}

}  // namespace

void roll_back(Connection& file)
{
    for (sqlite3_stmt* statement : file.statements)
        if (statement) sqlite3_reset(statement);
    if (!sqlite3_get_autocommit(file.file)) Query(file, Sql::rollback).run();
}

void free_given_up(Session& self)
{
    // Locks of one file go in one turn: each turn costs two calls of the system.
    std::vector<u64> addresses;
    std::vector<const PWS*> owners;
    while (!self.given_up.empty()) {
        const std::shared_ptr<Database> database = self.given_up.back().database;
        addresses.clear();
        owners.clear();
        std::erase_if(self.given_up, [&](const LockTaken& lock) {
            if (lock.database != database) return false;
            addresses.push_back(lock.address);
            owners.push_back(lock.pws);
            return true;
        });
        database->locks.free(addresses.data(), owners.data(), addresses.size());
    }
}

}  // namespace books

using namespace books;

// After a fault nothing else ends it: all that is filed here from then on would wait for that.
static void end_piece(void* given)
{
    Session& self = *static_cast<Session*>(given);
    self.one_piece = false;
    set_at_work(self, false);
}
OnePiece::OnePiece() : outer_(std::exchange(session().one_piece, true))
{
    if (outer_) return;
    pf_hold(end_piece, &session());
    set_at_work(session(), true);
}
OnePiece::~OnePiece()
{
    if (outer_) return;
    pf_drop(&session());
    end_piece(&session());
}

static thread_local u32 commits;
u32 krt_commits() { return commits; }

static thread_local std::string why_unwritten;
const char* krt_why_unwritten() { return why_unwritten.c_str(); }

i32 krt_commit()
{
    Session& self = session();
    for (auto& file : self.open)
        if (file && !self.one_piece) index_written(*file);  // which may have to read
    krt_end_read();
    if (self.one_piece && self.writing) {
        expects(false, "nobody is asked or waited for between the first write of a filing and its commit");
        return 1;
    }
    if (self.telling) return 0;
    if (self.unreadable || self.lacking) {
        krt_rollback();
        return 0;
    }
    if (self.failed || self.asking) return 0;  // the question waits for a key, and waiting commits
    if (self.joined) {
        if (self.writing && std::exchange(self.joined_changes, self.changes) != self.changes) ++commits;
        return 1;
    }
    if (!self.fresh.empty()) write_new_locks(self);
    while (self.writing) {
        krt_end_read();  // the question may have read something
        std::string why;
        self.busy = true;
        set_at_work(self, true);
        const int code = commit_all(self, why);
        set_at_work(self, false);
        self.busy = false;
        why_unwritten.clear();
        if (code == SQLITE_DONE) {
            self.writing = false;
            ++commits;
            break;
        }
        if (code == SQLITE_ABORT) {
            krt_rollback();
            message(MSGF_ATTENTION | MSGF_LOG | MSGF_NOTE, "This record was changed meanwhile. Nothing was filed.");
            return 0;
        }
        if (code == refused) {
            krt_rollback();
            message(MSGF_SERIOUS | MSGF_LOG, why.c_str());
            return 0;
        }
        const std::string question = "Data could not be written: " + why + ". Try again";
        self.asking = true;
        const bool again = noyes(MSGF_BOX, question.c_str()) & 0xFF;
        self.asking = false;
        if (!again) {
            krt_rollback();
            why_unwritten = why;
            return 0;
        }
    }
    if (!self.given_up.empty()) free_given_up(self);
    for (auto& file : self.open)
        if (file) file->make_safe(), file->news.locked_in = 0, file->news.is_old = false;
    if (!self.depth) self.taken.clear();  // outside every step each commit is the end of one
    return 1;
}

void krt_join_steps(bool on)
{
    session().joined = on;
    session().joined_changes = 0;
}

void krt_rollback()
{
    Session& self = session();
    for (auto& file : self.open) {
        if (!file) continue;
        for (Cursor& cursor : file->cursors) {
            for (sqlite3_stmt* statement : cursor.statement)
                if (statement) sqlite3_reset(statement);
            cursor.open = false;
        }
        if (file->database->server) file->database->server->take_back();
        roll_back(*file);
        file->reading = false;
        file->news = {};
    }
    if (self.busy) {
        // A fault struck while the write set was being changed: its memory is given up, not walked.
        for (auto& file : self.open)
            if (file) new (&file->writes) WriteSet;
    } else if (self.writing) {
        forget_writes(self);
        for (auto& file : self.open)
            if (file) file->writes = {};
    }
    self.busy = self.writing = self.asking = self.unreadable = false;
    self.lacking = self.one_piece;  // whoever goes on with the rest of a filing would land that alone
    set_at_work(self, false);
    self.fresh.clear();
    free_given_up(self);
    forget_locks(self);
    self.failed = self.depth > 0;
}

void krt_end_read()
{
    for (auto& file : session().open) {
        if (!file) continue;
        if (file->reading) file->end_read();
        file->news.is_fresh = false;
    }
}

u32 krt_unwritten() { return session().writing ? session().changes : 0; }

u32 krt_read_failed() { return session().unreadable; }

u32 krt_begin_step()
{
    Session& self = session();
    if (!self.depth) {
        self.failed = false;
        self.taken.clear();
    }
    return self.depth++;
}

i32 krt_end_step(u32 outer)
{
    Session& self = session();
    self.depth = outer + 1;  // inner steps may have been left by a fault
    const i32 done = outer ? 1 : krt_commit();
    self.depth = outer;
    if (!outer) {
        self.failed = false;
        self.taken.clear();
        trim();
    }
    return done;
}
