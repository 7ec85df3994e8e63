// Reading, writing and locking of records.
#include "store.h"
#include "background.h"
#include "expects.h"
#include "locked.h"
#include "on_file.h"
#include "rec/ap.h"
#include "rec/ar.h"
#include "rec/gl.h"
#include "rec/job.h"

namespace books
{
namespace
{

constexpr DMA first_address = 4096;  // below stand singletons and numbering locks
constexpr u32 lock_patience = 5000;
constexpr u32 wait_ms = 100;  // at the server; other threads of the station have their turn in between

void (*fill_derived)(u16, u16, MMD*);

// Balances follow from the journal, so they are put into these records whenever one is read.
void derive(u16 dbcur, MMD* record)
{
    const u16 file = record->MMD_RCD->RCD_fl;
    if (fill_derived &&
        (file == rec::gl::file || file == rec::ar::file || file == rec::ap::file || file == rec::job::file))
        fill_derived(dbcur, file, record);
}

Snapshot snapshot(const uchar* image, u32 size)
{
    return std::make_shared<const std::string>(reinterpret_cast<const char*>(image), size);
}

// The record as this thread sees it: what it has written itself comes before what is in the file. Filing asks for the
// same records again and again, and until the reading ends they stay as they are.
Stored read(Connection& file, DMA address)
{
    if (!file.writes.records.empty())
        if (const auto written = file.writes.records.find(address); written != file.writes.records.end())
            return written->second.image ? Stored{written->second.image, written->second.version} : Stored{};
    file.begin_read();
    Connection::Known& known = file.known[address / 8 % std::size(file.known)];
    if (known.address == address && known.reading == file.readings) return known.record;
    Query query(file, Sql::read);
    if (!query.bind(i64(address)).row()) return {};
    const uchar* image = query.bytes(2);
    const u32 size = query.size(2);
    if (!image || !image::sound(image, size)) {
        file.report(SQLITE_CORRUPT);
        return {};
    }
    Stored record{snapshot(image, size), u32(query.number(1))};
    constexpr u32 largest_kept = 32 * 1024;
    if (size <= largest_kept) known = {address, file.readings, record};
    return record;
}

MMD* read_record(Connection& file, DMA address, bool keep_image)
{
    Stored stored = read(file, address);
    if (!stored.image) return nullptr;
    MMD* record = new_record(stored.image->data(), u32(stored.image->size()), krt_pws());
    if (!record) {
        file.report(SQLITE_NOMEM);  // null alone means that it is gone
        return nullptr;
    }
    record->MMD_RCD->RCD_mlDMA = address;
    record->MMD_dbID = file.database->number;
    record->MMD_age = record->MMD_core->stored_version = stored.version;
    if (keep_image) record->MMD_core->stored = std::move(stored.image);
    return record;
}

// Programs and services that work on one record under one lock work on one image.
MMD* twin_of(Database& database, DMA address, const PWS* pws)
{
    LockWord guard(database.word);
    const auto known = database.locked.find(address);
    if (known == database.locked.end() || !known->second->MMD_buf || known->second->MMD_PWS != pws) return nullptr;
    MMD* first = known->second;
    Hold hold(first->MMD_core);
    // After a failed step the handle may serve another record by now.
    const bool stands =
        first->MMD_buf && first->MMD_lock && first->MMD_dbID == database.number && first->MMD_RCD->RCD_mlDMA == address;
    return stands ? new_twin(first) : nullptr;
}

void remember_locked(Database& database, DMA address, MMD* record)
{
    LockWord guard(database.word);
    database.locked[address] = record;
}

// The lock is held already, one count of it for this handle.
MMD* read_locked(Connection& file, DMA address)
{
    Database& database = *file.database;
    PWS* pws = krt_pws();
    MMD* record = database.locks.count(address, pws) > 1 ? twin_of(database, address, pws) : nullptr;
    if (!record) {
        record = read_record(file, address, true);
        if (record) remember_locked(database, address, record);
    }
    if (record) record->MMD_lock = 1;
    return record;
}

MMD* new_singleton(u16 number, DMA address)
{
    MMD* record = new_record(nullptr, 0, krt_pws());
    if (!record) return nullptr;
    record->MMD_dbID = number;
    record->MMD_RCD->RCD_mlDMA = address;
    return record;
}

// A box that waits for a key would land the half that has been written so far.
void tell_locked(const std::string& user, const char* outcome)
{
    message(MSGF_ATTENTION | MSGF_TIMED, locked_by(user.c_str(), outcome).c_str());
}

// Somebody read this record without a lock and now wants to write it: nobody else's change may be lost.
bool lock_for_writing(Connection& file, MMD* record)
{
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    Session& self = session();
    if (!take_lock(file, address, lock_patience)) {
        tell_locked(self.locked_by, "Nothing was filed.");
        return false;
    }
    Stored stored = read(file, address);
    if (stored.version != record->MMD_age) {
        give_up_lock(file.database, address, krt_pws());
        message(MSGF_ATTENTION | MSGF_TIMED, "This record was changed meanwhile. Nothing was filed.");
        return false;
    }
    record->MMD_core->stored = std::move(stored.image);
    record->MMD_core->stored_version = stored.version;
    record->MMD_lock = 1;
    remember_locked(*file.database, address, record);
    return true;
}

// Answers whether some of them hold words of linked records.
bool keys(Connection& file, u16 number, DMA address, const Snapshot& image, std::vector<Entry>& found)
{
    found.clear();
    if (!image) return false;
    bool follows_links = false;
    keys_of(
        file.database->edition, number, address, reinterpret_cast<const uchar*>(image->data()),
        [&](DMA linked) {
            follows_links = true;
            return read(file, linked).image;
        },
        found);
    return follows_links;
}

void stored_keys(Connection& file, u16 number, DMA address, std::vector<Entry>& found)
{
    found.clear();
    file.begin_read();
    Query query(file, Sql::entries_of_record);
    for (query.bind(number * 16).bind(number * 16 + 15).bind(i64(address)); query.row();) {
        Entry& entry = found.emplace_back();
        entry.ix = u32(query.number(0));
        entry.address = address;
        entry.length = u8(std::min<u32>(query.size(1), sizeof entry.key));
        std::memcpy(entry.key, query.bytes(1), entry.length);
    }
}

}  // namespace

// Puts a record's new state into the write set.
void put(Connection& file, DMA address, u16 number, u32 version, Snapshot image, u32 base, const Snapshot& base_image)
{
    Session& self = session();
    const bool was_busy = std::exchange(self.busy, true);
    WriteSet& writes = file.writes;
    const auto [place, fresh] = writes.records.try_emplace(address);
    Written& record = place->second;
    if (fresh) {
        record.file = number;
        record.base = base;
        record.base_image = base ? base_image : nullptr;
    }
    record.version = version;
    record.image = std::move(image);
    writes.unindexed.insert(address);
    self.writing = true;
    ++self.changes;
    self.busy = was_busy;
}

// With it go the entries that differ from those in the file.
static void index_record(Connection& file, DMA address, std::vector<Entry>& before, std::vector<Entry>& after)
{
    WriteSet& writes = file.writes;
    Written& record = writes.records.at(address);
    // Linked records may have got other names since their words were taken.
    if (keys(file, record.file, address, record.base_image, before)) stored_keys(file, record.file, address, before);
    keys(file, record.file, address, record.image, after);

    Session& self = session();
    const bool was_busy = std::exchange(self.busy, true);
    for (const auto entry : record.changes) writes.entries.erase(entry);
    record.changes.clear();
    const auto change = [&](const Entry& entry, bool added) {
        if (const auto [place, is_new] = writes.entries.try_emplace(entry, added); is_new)
            record.changes.push_back(place);
    };
    for (auto old = before.begin(), now = after.begin(); old != before.end() || now != after.end();) {
        const int order = old == before.end() ? 1 : now == after.end() ? -1 : old->compare(*now);
        if (order < 0)
            change(*old++, false);
        else if (order > 0)
            change(*now++, true);
        else
            ++old, ++now;
    }
    self.busy = was_busy;
}

void index_written(Connection& file)
{
    std::set<DMA>& waiting = file.writes.unindexed;
    std::vector<Entry> before, after;
    for (; !waiting.empty(); waiting.erase(waiting.begin())) index_record(file, *waiting.begin(), before, after);
}

namespace
{

DMA new_address(Database& database)
{
    return database.server ? database.server->next_address() : database.locks.next_address();
}

DMA write(u16 dbcur, MMD* record)
{
    Session& self = session();
    if (self.failed || !record || record == parent_screen || !record->MMD_buf) return 0;
    krt_core* core = record->MMD_core;
    if (core->kind != Kind::record) return 0;
    // A record goes back to where it came from: addresses of another company mean other records.
    if (record->MMD_dbID && record->MMD_RCD->RCD_mlDMA) dbcur = record->MMD_dbID;
    Connection* file = connection(dbcur);
    if (!file) return 0;
    DMA address = record->MMD_RCD->RCD_mlDMA;
    const u16 number = record->MMD_RCD->RCD_fl;
    if (!address && !number) return 0;  // a scratch record belongs to no file
    Database& database = *file->database;
    record->MMD_dbID = database.number;

    const bool fresh = !core->stored_version;
    if (!address) {
        address = new_address(database);
        if (!address) {
            self.lacking = true;
            self.locked_by = "[no server]";
            message(MSGF_ATTENTION | MSGF_TIMED, "The server does not answer. Nothing was filed.");
            return 0;
        }
        Hold hold(core);
        record->MMD_RCD->RCD_mlDMA = address;
    } else if (!record->MMD_lock || !database.locks.holds(address, record->MMD_PWS)) {
        record->MMD_lock = 0;
        if (!fresh && !lock_for_writing(*file, record)) {
            self.lacking |= self.one_piece;
            return 0;
        }
    }
    if (!record->MMD_lock) {  // a new one: locked from now on
        database.locks.take_new(address, record->MMD_PWS);
        self.fresh.push_back({file->database, address, record->MMD_PWS});
        self.taken.push_back(self.fresh.back());
        record->MMD_lock = 1;
        remember_locked(database, address, record);
    }

    Snapshot image;
    {
        Hold hold(core);
        image = snapshot(record->MMD_buf, record->MMD_RCD->RCD_siz);
    }
    const u32 version = core->stored_version + 1;
    put(*file, address, number, version, image, core->stored_version, core->stored);
    core->stored = std::move(image);
    core->stored_version = version;
    for (MMD* twin = record;;) {
        twin->MMD_age = version;
        twin = twin->MMD_twin;
        if (!twin || twin == record) break;
    }
    return address;
}

}  // namespace

// ---- Locks

// Another screen of this user that waits for a key, or for this screen: it lets nothing go while he waits here.
static bool held_at_rest(Database& database, DMA address)
{
    LockWord guard(database.word);
    const auto known = database.locked.find(address);
    const PWS* holder = known == database.locked.end() ? nullptr : known->second->MMD_PWS;
    return holder && holder != krt_pws() && (holder->in_wait || holder->waiting_for_screen_exit);
}

static std::atomic<u32> filings_at_work;
void set_at_work(Session& self, bool now)
{
    if (std::exchange(self.at_work, now) != now) filings_at_work += now ? 1 : -1;
}

// Others are waited for as long as they may be expected to let go. What this station files itself ends, however slow the
// disk is: only then the time begins to count. Whoever waits for a lock doesn't go on with his filing, so two who wait
// for each other are refused in the end.
class Patience
{
public:
    explicit Patience(u32 ms) : ms_(ms) {}
    ~Patience()
    {
        if (was_at_work_) set_at_work(session(), true);
    }
    Patience(const Patience&) = delete;
    Patience& operator=(const Patience&) = delete;

    u32 left() const { return ms_ - std::min(ms_, u32(timeGetTime() - since_)); }
    bool is_over(Database& database, const DMA* addresses, u32 count)
    {
        if (session().at_work) was_at_work_ = true, set_at_work(session(), false);
        const auto is_held_here = [&, pws = krt_pws()](DMA address) {
            return database.locks.count(address, nullptr) && !database.locks.count(address, pws);
        };
        if (filings_at_work && KRT_get_global()->quit != 3 && std::any_of(addresses, addresses + count, is_held_here)) {
            since_ = timeGetTime();
            ms_ = std::max(ms_, a_moment);  // its locks end behind its commit
            if (!is_told_ && since_ - begun_ >= lock_patience) {
                is_told_ = true;
                message(MSGF_TIMED | MSGF_NOTE, still_filing);
            }
        }
        return !left();
    }

private:
    static constexpr u32 a_moment = 100;
    u32 ms_;
    const u32 begun_ = timeGetTime();
    u32 since_ = begun_;
    bool was_at_work_ = false, is_told_ = false;
};

// Why patience would not help, in place of a holder's name. What began before the line broke does not land: whoever got
// one of its locks meanwhile may wait for another.
static const char* gets_no_locks(const Connection& file)
{
    Database& database = *file.database;
    if (!database.server) return nullptr;
    if (database.server->is_away()) return "[no server]";
    if (!database.why_behind().empty()) return "[behind]";
    return file.news.locked_in && file.news.locked_in != database.server->session() ? "[line broke]" : nullptr;
}

bool take_lock(Connection& file, DMA address, u32 patience_ms)
{
    Session& self = session();
    const PWS* pws = krt_pws();
    const std::shared_ptr<Database>& database = file.database;
    for (Patience patience(patience_ms);;) {
        const u32 turns = database->locks.turns();
        const auto waiting = [&](const LockTaken& lock) {
            return lock.address == address && lock.database == database;
        };
        bool fresh = false, free_here = false;
        bool taken = database->locks.take(address, pws, self.locked_by, false, &fresh);
        if (!taken) {
            // Locks this thread has given up and that only wait for its commit stand in nobody's way but others'.
            const auto mine = std::count_if(self.given_up.begin(), self.given_up.end(), waiting);
            free_here = mine && u32(mine) == database->locks.count(address, nullptr);
            taken = free_here && database->locks.take(address, pws, self.locked_by, true, &fresh);
        }
        if (taken && fresh && database->server) {
            std::vector<u64> wanted{address};
            taken = lock_at_server(file, wanted, std::clamp(patience.left(), 10u, wait_ms), true, self.locked_by);
        }
        if (taken) {
            if (free_here)
                std::erase_if(self.given_up, [&](const LockTaken& lock) { return waiting(lock) && lock.pws != pws; });
            if (file.read_at != database->locks.commits()) file.end_read();  // what the lock protects is read afresh
            self.taken.push_back({database, address, pws});
            self.locked_by.clear();
            return true;
        }
        if (const char* const why = gets_no_locks(file)) return self.locked_by = why, false;
        if (held_at_rest(*database, address) || patience.is_over(*database, &address, 1)) {
            if (database->server) name_holder(file, &address, 1, self.locked_by);
            return false;
        }
        krt_end_read();
        database->locks.wait_for_turn(turns, &address, 1);
    }
}

void give_up_lock(const std::shared_ptr<Database>& database, DMA address, const PWS* pws)
{
    Session& self = session();
    if (self.writing) {
        self.given_up.push_back({database, address, pws});
    } else {
        database->locks.free(&address, &pws, 1);
    }
    const auto taken = std::find_if(self.taken.rbegin(), self.taken.rend(), [&](const LockTaken& lock) {
        return lock.address == address && lock.pws == pws && lock.database == database;
    });
    if (taken != self.taken.rend()) self.taken.erase(std::next(taken).base());
}

void give_up_lock(MMD* handle)
{
    const std::shared_ptr<Database> database = open_database(handle->MMD_dbID);
    if (!database) return;
    const DMA address = handle->MMD_core->bytes ? image::read_rcd(handle->MMD_core->bytes).RCD_mlDMA : 0;
    {
        LockWord guard(database->word);
        const auto known = database->locked.find(address);
        if (known != database->locked.end() && known->second == handle) {
            if (handle->MMD_twin)
                known->second = handle->MMD_twin;
            else
                database->locked.erase(known);
        }
    }
    give_up_lock(database, address, handle->MMD_PWS);
}

}  // namespace books

using namespace books;

void krt_after_read(void (*fill)(u16, u16, MMD*)) { fill_derived = fill; }

const uchar* krt_locked_by() { return reinterpret_cast<const uchar*>(session().locked_by.c_str()); }

// ---- Reading

MMD* rcred(u16 dbcur, DMA address)
{
    if (!address) return nullptr;
    Connection* file = connection(dbcur);
    MMD* record = file ? read_record(*file, address, false) : nullptr;
    if (record) derive(file->database->number, record);
    return record;
}

bool krt_is_on_file(u16 dbcur, DMA address)
{
    Connection* const file = address ? connection(dbcur) : nullptr;
    return file && read(*file, address).image;
}

DMA krt_link_on_file(MMD* record, u16 relation, u16 line)
{
    const DMA link = rlget(record, relation, line);
    return krt_is_on_file(get_thread_dbcur(), link) ? link : 0;
}

u32 krt_reading(u16 dbcur)
{
    Connection* const file = connection(dbcur);
    if (!file) return 0;
    file->begin_read();
    return file->readings;
}

u64 krt_commits_read(u16 dbcur)
{
    Connection* const file = session().writing ? nullptr : connection(dbcur);
    if (!file) return 0;
    file->begin_read();
    return file->read_at + 1;
}

DMA krt_new_address(u16 dbcur)
{
    Connection* const file = connection(dbcur);
    return file ? new_address(*file->database) : 0;
}

MMD* rcredf(u16 dbcur, DMA address, u16 file)
{
    MMD* record = rcred(dbcur, address);
    if (!record || record->MMD_RCD->RCD_fl == file) return record;
    krt_release(record);
    return nullptr;
}

MMD* rcredl(u16 dbcur, DMA address)
{
    Session& self = session();
    self.locked_by.clear();  // nobody is in the way of a record that does not exist
    Connection* file = address ? connection(dbcur) : nullptr;
    if (!file) return nullptr;
    if (!take_lock(*file, address, lock_patience)) {
        self.lacking |= self.one_piece;
        return nullptr;
    }
    MMD* record = read_locked(*file, address);
    if (record)
        derive(file->database->number, record);
    else
        give_up_lock(file->database, address, krt_pws());
    return record;
}

// Some of them are held by others, who will let go of them; or somebody just has. `holder` is one of the others.
static bool must_wait(Connection& file, const DMA* addresses, u32 count, std::string& holder)
{
    const PWS* pws = krt_pws();
    const std::shared_ptr<Database>& database = file.database;
    const auto is_given_up = [&](DMA address) {
        const std::vector<LockTaken>& locks = session().given_up;
        return std::any_of(locks.begin(), locks.end(),
                           [&](const LockTaken& lock) { return lock.address == address && lock.database == database; });
    };
    std::string user;
    bool ends_with_commit = false;
    for (u32 i = 0; i < count; ++i) {
        if (!addresses[i] || !database->locks.taken(addresses[i], pws, user)) continue;
        if (is_given_up(addresses[i])) {
            ends_with_commit = true;
            continue;
        }
        holder = user;
        if (held_at_rest(*database, addresses[i])) return false;
    }
    return !holder.empty() || !ends_with_commit;
}

// Whoever holds one of them may wait for another: he gets it, since none is taken while one is missing. Who has kept
// one all the time is named by krt_locked_by.
void krt_lock_ahead(u16 dbcur, const DMA* addresses, u32 count)
{
    std::string& holder = session().locked_by;
    holder.clear();
    Connection* file = count ? connection(dbcur) : nullptr;
    if (!file) return;
    const PWS* pws = krt_pws();
    LockFile& locks = file->database->locks;
    std::vector<u64> free;
    for (Patience patience(lock_patience);;) {
        const u32 turns = locks.turns();
        holder.clear();
        const auto take = [&](bool all_or_none) {
            const bool all = locks.take_free(addresses, count, pws, free, all_or_none);
            return free.empty() || !file->database->server
                       ? all
                       : lock_at_server(*file, free, wait_ms, all_or_none, holder) && all;
        };
        if (take(true)) break;
        if (const char* const why = gets_no_locks(*file)) {
            holder = why;
            break;
        }
        if (!must_wait(*file, addresses, count, holder) || patience.is_over(*file->database, addresses, count)) {
            if (take(false)) holder.clear();
            break;
        }
        krt_end_read();
        locks.wait_for_turn(turns, addresses, count);
    }
    if (file->database->server) name_holder(*file, addresses, count, holder);
    // Given up from the start: they are freed with the commit, and rcredl counts on from them.
    for (const u64 address : free) session().given_up.push_back({file->database, address, pws});
}

MMD* rcredlf(u16 dbcur, DMA address, u16 file)
{
    MMD* record = rcredl(dbcur, address);
    if (!record || record->MMD_RCD->RCD_fl == file) return record;
    krt_release(record);
    return nullptr;
}

MMD* rcone(u16 dbcur, u16 n) { return rcred(dbcur, DMA(n) * 8); }

MMD* rconel(u16 dbcur, u16 n)
{
    const DMA address = DMA(n) * 8;
    Connection* file = connection(dbcur);
    if (!n || !file || !take_lock(*file, address, lock_patience)) return nullptr;
    MMD* record = read_locked(*file, address);
    if (record) return record;
    record = new_singleton(file->database->number, address);
    if (!record) {
        give_up_lock(file->database, address, krt_pws());
        return nullptr;
    }
    record->MMD_lock = 1;
    remember_locked(*file->database, address, record);
    return record;
}

static DMA next_of_file(u16 dbcur, u16 number, DMA after)
{
    Connection* file = connection(dbcur);
    if (!file || !number) return 0;
    const auto& written = file->writes.records;
    file->begin_read();
    for (DMA from = after;;) {
        DMA found = 0;
        {
            Query query(*file, Sql::next_of_file);
            if (query.bind(number).bind(i64(from)).row()) found = DMA(query.number(0));
        }
        const auto mine = std::find_if(written.upper_bound(from), written.end(), [&](const auto& record) {
            return record.second.file == number && record.second.image;
        });
        if (mine != written.end() && (!found || mine->first < found)) return mine->first;
        const auto gone = written.find(found);
        if (!found || gone == written.end() || gone->second.image) return found;
        from = found;
    }
}

// The file of a walk is remembered, since the record it stands on may have been deleted meanwhile.
struct Walk {
    DMA at;
    u16 database, file;
};
static thread_local Walk walks[8];
static thread_local u32 walk_number;

static DMA remember_walk(u16 dbcur, u16 file, DMA at, Walk* walk)
{
    if (!walk) walk = &walks[walk_number++ % 8];
    *walk = {at, resolve(dbcur), file};
    return at;
}

DMA mlfirst(u16 dbcur, u16 file) { return remember_walk(dbcur, file, next_of_file(dbcur, file, 0), nullptr); }

DMA mlget(u16 dbcur, DMA after)
{
    if (!after) return 0;
    for (Walk& walk : walks)
        if (walk.at == after && walk.database == resolve(dbcur))
            return remember_walk(dbcur, walk.file, next_of_file(dbcur, walk.file, after), &walk);
    Connection* file = connection(dbcur);
    const Snapshot image = file ? read(*file, after).image : nullptr;
    const u16 number = image ? image::read_rcd(reinterpret_cast<const uchar*>(image->data())).RCD_fl : u16(0);
    return remember_walk(dbcur, number, next_of_file(dbcur, number, after), nullptr);
}

// ---- Making and writing

MMD* rcalc(u16 dbcur, u16 file)
{
    MMD* record = new_record(nullptr, 0, krt_pws());
    if (!record) return nullptr;
    record->MMD_dbID = resolve(dbcur);
    record->MMD_RCD->RCD_fl = file;
    return record;
}

MMD* rctmp() { return new_record(nullptr, 0, krt_pws()); }

DMA rcwrt(u16 dbcur, MMD* record) { return write(dbcur, record); }

DMA rcwrtd(u16 dbcur, MMD* record)
{
    const DMA address = write(dbcur, record);
    krt_release(record);
    return address;
}

void rcdel(u16 dbcur, MMD* record)
{
    Session& self = session();
    if (!record || record == parent_screen || !record->MMD_buf || record->MMD_core->kind != Kind::record) return;
    const DMA address = record->MMD_RCD->RCD_mlDMA;
    Connection* file = connection(record->MMD_dbID ? record->MMD_dbID : dbcur);
    krt_core* core = record->MMD_core;
    const bool is_on_file = file && address && core->stored_version;
    if (is_on_file && !file->database->locks.holds(address, krt_pws())) {
        self.lacking |= self.one_piece;
    } else if (!self.failed && is_on_file) {
        const u32 version = core->stored_version + 1;
        Snapshot base = core->stored;
        if (!base) base = read(*file, address).image;
        put(*file, address, record->MMD_RCD->RCD_fl, version, nullptr, core->stored_version, base);
        core->stored = nullptr;
        core->stored_version = version;
    }
    krt_release(record);
}

// A screen that is emptied or filled from a copy paints every prompt that had a text or has one now.
static void mark_prompts(const MMD* record)
{
    const RCD* rcd = record->MMD_RCD;
    for (u32 at = u32(sizeof(RCD)) + rcd->RCD_fixsiz; rcd->RCD_siz && at + sizeof(image::Head) <= rcd->RCD_el;) {
        const auto* head = reinterpret_cast<const image::Head*>(record->MMD_buf + at);
        if (head->kind == image::field) mark_prompt(record, head->number);
        at += u32(sizeof *head) + head->length;
    }
}

void rccpy(MMD* from, MMD* to)
{
    from = hndl(from, 2);
    to = hndl(to, 2);
    if (!from || !to || from == to || from->MMD_core == to->MMD_core) return;
    // Always in one order, since somebody may copy the other way round meanwhile.
    Hold first(std::min(from->MMD_core, to->MMD_core)), second(std::max(from->MMD_core, to->MMD_core));
    const RCD empty{.RCD_siz = image::empty_size, .RCD_el = sizeof(RCD)};
    uchar nothing[image::empty_size] = {};
    std::memcpy(nothing, &empty, sizeof empty);
    const u32 size = image::sound(from->MMD_buf, from->MMD_core->room) ? from->MMD_RCD->RCD_siz : image::empty_size;
    mark_prompts(to);
    set_image(to, size > image::empty_size ? from->MMD_buf : nothing, size);
    mark_prompts(to);
}

void rcclr(MMD* record)
{
    record = hndl(record, 2);
    if (!record || record->MMD_core->kind == Kind::index) return;
    RCD empty{.RCD_siz = image::empty_size, .RCD_el = sizeof(RCD)};
    uchar bytes[image::empty_size] = {};
    std::memcpy(bytes, &empty, sizeof empty);
    Hold hold(record->MMD_core);
    mark_prompts(record);
    set_image(record, bytes, sizeof bytes);
}

void rcxpd(MMD* record, u32 place, i32 count)
{
    record = hndl(record, 2);
    if (!record || !count) return;
    Hold hold(record->MMD_core);
    if (!image::sound(record->MMD_buf, record->MMD_core->room)) return;
    // Only inside the text of an element: its closing 0 stays.
    for (u32 at = u32(sizeof(RCD)) + record->MMD_RCD->RCD_fixsiz; at < record->MMD_RCD->RCD_el;) {
        image::Head head;
        std::memcpy(&head, record->MMD_buf + at, sizeof head);
        const u32 start = at + u32(sizeof head), end = start + head.length;
        if (place >= start && place < end) {
            if (count < 0 && i64(place) - count >= end) return;
            if (!shift(record, place, count)) return;
            head.length = u32(head.length + count);
            std::memcpy(record->MMD_buf + at, &head, sizeof head);
            return;
        }
        at = end;
    }
}

// ---- Locks as programs see them

u16 TestLock(u16 dbcur, DMA address, u16 keep, uchar* user, u32 size, MMD** to)
{
    if (to && keep) *to = nullptr;
    Session& self = session();
    Connection* file = address ? connection(dbcur) : nullptr;
    const auto refuse = [&](const char* name) {
        if (user && size) {
            std::strncpy(reinterpret_cast<char*>(user), name, size - 1);
            user[size - 1] = 0;
        }
        return u16(1);
    };
    if (user && size) *user = 0;
    if (!file) return refuse("[deleted]");
    if (!keep) {
        std::string holder;
        if (file->database->locks.taken(address, krt_pws(), holder)) return refuse(holder.c_str());
        // What was given back a moment ago may still be on its way.
        Server* const server = file->database->server.get();
        if (server && server->is_locked(address, holder) && (Sleep(10), server->is_locked(address, holder)))
            return refuse(holder.c_str());
        return read(*file, address).image ? 0 : refuse("[deleted]");
    }
    if (!take_lock(*file, address, 0)) return refuse(self.locked_by.c_str());
    MMD* record = read_locked(*file, address);
    if (!record) {
        give_up_lock(file->database, address, krt_pws());
        return refuse("[deleted]");
    }
    derive(file->database->number, record);
    if (to)
        *to = record;
    else
        krt_release(record);
    return 0;
}

u16 WeBrokeLock(u16 dbcur, DMA address)
{
    Connection* file = address ? connection(dbcur) : nullptr;
    return file && file->database->locks.lost(address, krt_pws());
}

void rcdlok(u16 dbcur, DMA address, u32)
{
    Connection* file = address ? connection(dbcur) : nullptr;
    if (!file) return;
    for (bool told = false; !take_lock(*file, address, 10000); told = true) {
        if (KRT_get_global()->quit == 3) return krt_rollback();  // nothing is numbered without the lock
        if (gets_no_locks(*file)) {
            session().lacking = true;
            return tell_locked(session().locked_by, "Nothing was filed.");
        }
        if (!told) {
            const std::string text = "Waiting for user " + session().locked_by + ", who is filing.";
            message(MSGF_TIMED, text.c_str());
        }
    }
}

void rcdunlok(u16 dbcur, DMA address, u32)
{
    Connection* file = address ? connection(dbcur) : nullptr;
    if (file) give_up_lock(file->database, address, krt_pws());
}

void krt_take_lock_from(PWS* owner, u16 dbcur, DMA address)
{
    const Connection* const file = connection(dbcur);
    if (file && address) file->database->locks.hand_over(address, owner, krt_pws());
}

void WarnPWSLockSet()
{
    const PWS* pws = krt_pws();
    for (u16 number = 1; number < db_slots; ++number) {
        const std::shared_ptr<Database> database = open_database(number);
        if (!database) continue;
        std::vector<u64> left = database->locks.of(pws);
        for (const LockTaken& lock : session().given_up) {  // these end with the commit, as they should
            const auto waiting = std::find(left.begin(), left.end(), lock.address);
            if (lock.database == database && lock.pws == pws && waiting != left.end()) left.erase(waiting);
        }
        for (const u64 address : left) {
            const std::string text = "no record is left locked by " +
                                     std::string(reinterpret_cast<const char*>(pws->ScreenName)) + ": " +
                                     database->path + " " + std::to_string(address);
            expects(false, text.c_str());
            give_up_lock(database, address, pws);
        }
    }
}
