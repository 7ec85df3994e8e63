// What a company on a server is asked while people work with it.
#include "server.h"
#include <ctime>
#include <random>
#include "databases.h"
#include "line.h"
#include "store.h"

namespace books
{
namespace
{

constexpr u32 addresses_at_once = 256;
constexpr u32 opening_ms = 1000;              // so long a start waits for the server, before it shows the copy
constexpr u32 restart_ms = 3000;              // so long a step waits for a line that broke
constexpr u32 outcome_ms = 10000;             // and so long for the word whether it was filed
constexpr size_t longest_message = 64 << 20;  // the server takes 1 GB, and holds it in memory
constexpr size_t longest_part = 1 << 20;      // of a filing in parts: it gives up a session that is silent between them

struct Prepared {
    const char *name, *text;
};
constexpr Prepared prepared[] = {
    {"take", "select take($1, $2, $3)"},
    {"free", "select free($1)"},
    {"file", "select file($1, $2, $3, $4, $5, $6, $7, $8, $9, $10, $11)"},
    {"address", "select nextval('address')"},
    // One statement, so one moment. "offset 0": one look-up a record, never a scan.
    {"news",
     "select n, address, file, version, image, ledger, coalesce((select id from filing where number = n), 0), "
     "coalesce((select id from filing where number = $1), 0) from (select coalesce(max(number), 0) n from filing) m "
     "left join (select r.* from (select distinct unnest(addresses) a from filing where number > $1 and id <> $2) c, "
     "lateral (select * from record where address = c.a offset 0) r) r on true"},
    {"free_after", "select free($1) where exists (select from filing where number > $3 and id = $2)"},
    {"end",
     "select pg_terminate_backend(pid, 5000) from pg_stat_activity where pid || ' ' || backend_start = $1::text"},
    {"filed", "select 1 from filing where id = $1"},
    {"holder",
     "select application_name from pg_locks l join pg_stat_activity a using (pid) where locktype = 'advisory' and "
     "granted and l.database = (select oid from pg_database where datname = current_database()) and objsubid = 1 and "
     "classid = ($1::int8 >> 32)::oid and objid = ($1::int8 & 4294967295)::oid and pid <> pg_backend_pid()"},
    {"name", "select set_config('application_name', $1::text, false)"},
    {"session", "select pid || ' ' || backend_start from pg_stat_activity where pid = pg_backend_pid()"},
    {"password", "select value from meta where name = 'password'"},
    {"set_password", "select set_password($1::text)"},
    {"tidy", "select tidy()"},
    {"begin", "begin"},
    {"take_time", "select set_config('idle_in_transaction_session_timeout', '5min', true)"},
    {"commit", "commit"},
    {"rollback", "rollback"},
};

// "USER at STATION". The server keeps 63 bytes, and none beyond ASCII.
std::string name_of_session()
{
    const GBL* global = KRT_get_global();
    const uchar* const user = *global->G_userID ? global->G_userID : global->computer_name;
    std::string name;
    for (const uchar* const part : {user, reinterpret_cast<const uchar*>(" at "), global->G_station_id})
        for (const uchar* at = part; *at && *at != 255; ++at) {
            char coded[4] = {char(*at)};
            if (*at < ' ' || *at > '~' || *at == '%') std::snprintf(coded, sizeof coded, "%%%02X", *at);
            name += coded;
        }
    return name.substr(0, 63);
}

std::string user_of(std::string_view session)
{
    session = session.substr(0, session.rfind(" at "));
    std::string user;
    for (size_t at = 0; at < session.size(); ++at) {
        if (session[at] != '%' || at + 2 >= session.size())
            user += session[at];
        else
            user += char(std::strtol(std::string(session.substr(at + 1, 2)).c_str(), nullptr, 16)), at += 2;
    }
    return user.empty() ? "[unknown]" : user;
}

i64 random_id()
{
    static thread_local std::mt19937_64 random(std::random_device{}());
    return i64(random() >> 1) | 1;
}

}  // namespace

std::atomic<u32> all_exchanges = 0;

// ---- The line

Server::~Server() { PQfinish(line_); }

bool Server::is_broken() const { return PQstatus(line_) != CONNECTION_OK; }

void Server::drop_line()
{
    PQfinish(line_);
    line_ = nullptr;
}

// Everything is asked in one exchange, since a line may be slow.
PGconn* Server::connect(std::string& why, bool& is_answer)
{
    Refusal refusal;
    PGconn* line = call_server(database_, name_of_session(), refusal);
    why = refusal.why;
    is_answer = refusal.is_answer;
    if (line && !is_prepared(line, why, is_answer)) {
        PQfinish(line);
        line = nullptr;
    }
    std::lock_guard guard(refusal_turn_);
    refusal_ = !line && is_answer ? why : "";
    return line;
}

bool Server::is_prepared(PGconn* line, std::string& why, bool& is_answer) const
{
    PQenterPipelineMode(line);
    for (const Prepared& one : prepared) PQsendPrepare(line, one.name, one.text, 0, nullptr);
    // Rights are looked at only when something is read. Without them the copy would grow old unseen.
    PQsendQueryParams(line, "select from record, filing limit 0", 0, nullptr, nullptr, nullptr, nullptr, 0);
    PQpipelineSync(line);
    for (u32 nothing = 0; nothing < 2;) {
        PGresult* const made = PQgetResult(line);
        const ExecStatusType status = PQresultStatus(made);
        nothing = made ? 0 : nothing + 1;
        if (made && status == PGRES_FATAL_ERROR && why.empty()) {
            const char* const state = PQresultErrorField(made, PG_DIAG_SQLSTATE);
            is_answer = state && !std::strncmp(state, "42", 2);  // tables or functions are missing; else the line broke
            why = !is_answer                     ? "the line to the server broke"
                  : !std::strcmp(state, "42501") ? "its login may not read the company " + database_
                                                 : "the server holds no company " + database_;
        }
        PQclear(made);
        if (status == PGRES_PIPELINE_SYNC) break;
    }
    return why.empty() && PQstatus(line) == CONNECTION_OK;
}

std::string Server::refusal()
{
    std::lock_guard guard(refusal_turn_);
    return refusal_;
}

bool Server::open(const std::string& database, std::string& why)
{
    database_ = database;
    std::lock_guard guard(turn_);
    for (const u32 since = timeGetTime(); !away_; Sleep(50)) {
        bool is_answer = false;
        PGconn* const line = connect(why, is_answer);
        if (line && take_over(line)) break;
        if (!line && is_answer) return false;
        away_ = timeGetTime() - since >= opening_ms;
    }
    return true;
}

// The old session may still have a filing in its hands, or on the way to it: it is ended first, so that what is not on
// file then never will be. Then what this process held is asked for again.
bool Server::take_over(PGconn* line)
{
    drop_line();
    line_ = line;
    owed_ = 0;
    next_ = last_;
    if (!session_.empty()) old_sessions_.push_back(std::exchange(session_, {}));
    send("session", {});
    if (const Answer own = answer(); own.rows()) session_ = own.bytes(0, 0);
    known_as_ = name_of_session();
    ++sessions_;
    for (const std::string& old : old_sessions_) {
        send("end", Values().text(old));
        const Answer ended = answer();
        if (!ended.done() || (ended.rows() && !ended.number<uchar>(0, 0))) return drop_line(), false;
    }
    old_sessions_.clear();
    std::vector<u64> lost;
    for (const u64 lock : held_) send("take", Values().add(std::vector<u64>{lock}).add(i32(0)).add(uchar(1)));
    for (const u64 lock : held_)
        if (const Answer taken = answer(); !taken.rows() || taken.number<i32>(0, 0)) lost.push_back(lock);
    if (is_broken()) return false;
    for (const u64 lock : lost) held_.erase(lock);
    if (!lost.empty() && on_loss) on_loss(lost);
    answered_ = std::time(nullptr);
    return true;
}

bool Server::stands()
{
    if (away_) return false;
    for (const u32 since = timeGetTime(); is_broken();) {
        std::string why;
        bool is_answer;
        if (PGconn* const line = connect(why, is_answer); line && take_over(line)) break;
        if (timeGetTime() - since >= restart_ms) return !(away_ = true);
        Sleep(50);
    }
    return true;
}

// Whoever reads meanwhile is not kept waiting by a call that takes seconds.
void Server::try_again()
{
    std::string why;
    bool is_answer;
    PGconn* const line = connect(why, is_answer);
    if (!line) return;
    std::lock_guard guard(turn_);
    if (!away_ && !is_broken()) return PQfinish(line);  // somebody else's call came through meanwhile
    if (take_over(line)) away_ = false;
}

// Whoever reads his screen or the telephone asks nothing, and would hear too late that a server which had to start anew
// has forgotten his locks: somebody else changes the document that he has half corrected.
void Server::look_after_line()
{
    {
        const std::unique_lock guard(turn_, std::try_to_lock);
        if (!guard) return;
        PQconsumeInput(line_);
        if (!is_broken()) return;
    }
    try_again();
}

// A mark behind each: what it did stands, and is seen by the next.
void Server::send(const char* statement, const Values& values)
{
    values.send(line_, statement);
    PQpipelineSync(line_);
}

Answer Server::answer()
{
    PGresult* found = nullptr;
    while (!is_broken()) {
        PGresult* const next = PQgetResult(line_);
        if (!next) continue;
        if (PQresultStatus(next) == PGRES_PIPELINE_SYNC) {
            PQclear(next);
            return Answer(found);
        }
        PQclear(found);
        found = next;
    }
    PQclear(found);  // what came last over a line that broke says nothing
    return Answer(nullptr);
}

// What was sent without waiting is answered first.
void Server::settle()
{
    for (; owed_; --owed_) answer();
    ++all_exchanges;
}

// ---- News

void Server::ask_news(i64 seen, i64 own) { send("news", Values().add(seen).add(own)); }

bool Server::read_news(News& news)
{
    const Answer rows = answer();
    for (int i = 0; i < rows.rows(); ++i) {
        news.seen = rows.number<i64>(i, 0);
        news.id = rows.number<i64>(i, 6);
        news.known = rows.number<i64>(i, 7);
        if (rows.is_null(i, 1)) continue;
        const auto text = [&](int column) {
            return rows.is_null(i, column) ? nullptr : std::make_shared<const std::string>(rows.bytes(i, column));
        };
        news.changes.push_back(
            {rows.number<DMA>(i, 1), rows.number<u16>(i, 2), rows.number<u32>(i, 3), text(4), text(5)});
    }
    if (rows.done()) answered_ = std::time(nullptr);
    return rows.done();
}

bool Server::refresh(i64 seen, News& news)
{
    if (away_) return false;
    std::lock_guard guard(turn_);
    for (u32 tries = 0; tries < 20 && stands(); ++tries) {
        news = {};
        news.seen_before = seen;
        ask_news(seen, 0);
        settle();
        if (read_news(news)) return true;
        if (!is_broken()) drop_line();
    }
    return false;
}

// ---- Locks and addresses

void Server::ask_address()
{
    if (next_ == last_) send("address", {});
}

void Server::read_address()
{
    if (next_ != last_) return;
    if (const Answer next = answer(); next.rows()) last_ = (next_ = next.number<DMA>(0, 0)) + addresses_at_once;
}

// People sign in after the company was opened.
void Server::name_user()
{
    std::string name = name_of_session();
    if (name == known_as_) return;
    send("name", Values().text(name));
    ++owed_;
    known_as_ = std::move(name);
}

bool Server::lock(const std::vector<u64>& addresses, u32 patience_ms, bool all_or_none, i64 seen, News& news,
                  size_t& granted)
{
    granted = 0;
    if (away_) return false;
    std::lock_guard guard(turn_);
    for (u32 tries = 0; tries < 20 && stands(); ++tries) {
        news = {};
        news.seen_before = seen;
        name_user();
        send("take", Values().add(addresses).add(i32(patience_ms)).add(uchar(all_or_none)));
        ask_news(seen, 0);
        next_ = last_;  // who holds something later than others files it at a later address, too
        ask_address();
        settle();
        const Answer taken = answer();
        const bool read = read_news(news);
        read_address();
        if (!is_broken() && !(taken.rows() && read)) drop_line();  // with it what it may have locked half
        if (is_broken()) continue;
        const size_t missing = taken.number<u32>(0, 0);
        granted = missing ? all_or_none ? 0 : missing - 1 : addresses.size();
        news.session = sessions_;
        held_.insert(addresses.begin(), addresses.begin() + i64(granted));
        return !missing;
    }
    news = {};
    return false;
}

bool Server::is_locked(u64 address, std::string& holder)
{
    if (away_) return false;
    std::lock_guard guard(turn_);
    for (u32 tries = 0; tries < 20 && stands(); ++tries) {
        send("holder", Values().add(address));
        settle();
        const Answer who = answer();
        if (who.rows()) holder = user_of(who.bytes(0, 0));
        if (!is_broken()) return who.rows();
    }
    return false;
}

void Server::unlock(const std::vector<u64>& addresses)
{
    std::lock_guard guard(turn_);
    std::vector<u64> gone;  // some have ended with their filing, or were never granted
    for (const u64 address : addresses)
        if (held_.erase(address)) gone.push_back(address);
    if (gone.empty() || is_broken()) return;  // with the session its locks are gone, too
    send("free", Values().add(gone));
    ++owed_;
}

void Server::forget_locks()
{
    std::vector<u64> all;
    {
        std::lock_guard guard(turn_);
        all.assign(held_.begin(), held_.end());
        ++sessions_;  // nothing that was begun before lands
    }
    unlock(all);
    if (on_loss) on_loss(all);
}

DMA Server::next_address()
{
    if (away_) return 0;
    std::lock_guard guard(turn_);
    for (u32 tries = 0; next_ == last_ && tries < 20 && stands(); ++tries) {
        ask_address();
        settle();
        read_address();
    }
    return next_ == last_ ? 0 : std::exchange(next_, next_ + 8);
}

// ---- Filing

namespace
{

struct Part {
    std::vector<std::pair<DMA, const Written*>> records;
    std::vector<std::pair<DMA, const std::vector<POSTING>*>> ledgers;
    size_t size = 0;
};

std::vector<Part> parts_of(const WriteSet& writes, size_t longest)
{
    std::vector<Part> parts(1);
    const auto with_room_for = [&](size_t size) -> Part& {
        if (parts.back().size && parts.back().size + size > longest) parts.emplace_back();
        parts.back().size += size;
        return parts.back();
    };
    for (const auto& [address, record] : writes.records)
        if (record.base || record.image)
            with_room_for(record.image ? record.image->size() : 0).records.emplace_back(address, &record);
    for (const auto& [entry, rows] : writes.postings)
        with_room_for(rows.size() * sizeof(POSTING)).ledgers.emplace_back(entry, &rows);
    return parts;
}

void add_writes(Values& call, const Part& part)
{
    const size_t count = part.records.size(), posted = part.ledgers.size();
    Array addresses(Array::int8, count), files(Array::int2, count), bases(Array::int4, count);
    Array versions(Array::int4, count), images(Array::bytes, count);
    Array entries(Array::int8, posted), ledgers(Array::bytes, posted);
    for (const auto& [address, record] : part.records) {
        addresses.add(address);
        files.add(record->file);
        bases.add(record->base);
        versions.add(record->version);
        images.add(record->image ? record->image->data() : nullptr, record->image ? record->image->size() : 0);
    }
    for (const auto& [entry, rows] : part.ledgers) {
        entries.add(entry);
        ledgers.add(rows->empty() ? "" : static_cast<const void*>(rows->data()), rows->size() * sizeof(POSTING));
    }
    for (Array* const array : {&addresses, &files, &bases, &versions, &images, &entries, &ledgers})
        call.text(std::move(*array).text());
}

}  // namespace

bool Server::send(const Filing& filing, std::string& why)
{
    filing_ = std::unique_lock(turn_);
    if (!stands() || (filing.session && filing.session != sessions_)) {
        why = away_ ? "The server does not answer. Nothing was filed."
                    : "The line to the server broke. Nothing was filed. Try again.";
        filing_.unlock();
        return false;
    }
    filer_ = std::this_thread::get_id();
    seen_ = filing.seen;
    ending_ = filing.ending;
    own_ = random_id();
    held_.insert(filing.new_locks.begin(), filing.new_locks.end());
    // New records that were given up before their commit have no lock there.
    std::erase_if(ending_, [this](u64 lock) { return !held_.contains(lock); });
    std::vector<Part> parts = parts_of(filing.writes, longest_message);
    awaits_commit_ = filing.with_others || parts.size() > 1;
    if (awaits_commit_) parts = parts_of(filing.writes, longest_part);
    parts_ = u32(parts.size());
    if (awaits_commit_) send("begin", {}), ++owed_;
    if (parts.size() > 1) send("take_time", {}), ++owed_;  // until a slow disk has them in the copy, too
    for (const Part& part : parts) {
        const bool is_first = &part == &parts[0];
        Values call;
        call.add(own_).add(i32(server_layout)).add(uchar(is_first && filing.writes.ledger_emptied));
        call.add(is_first ? filing.new_locks : std::vector<u64>());
        add_writes(call, part);
        send("file", call);
    }
    if (awaits_commit_) return true;
    ask_news(seen_, own_);
    if (!ending_.empty()) send("free_after", Values().add(ending_).add(own_).add(seen_));
    return true;
}

int Server::code_of(const Answer& done, std::string& why)
{
    if (done.done()) return SQLITE_DONE;
    const std::string_view state = done.state();
    if (state == "KV001" || state == "40P01" || state == "40001") return SQLITE_ABORT;
    why = state == "KV002"   ? "Another version of the program has changed this company. Nothing was filed. Leave the "
                               "program and start it again."
          : state == "53100" ? "The server's disk is full. Nothing was filed."
                             : "The server did not take it: " + done.why() + "Nothing was filed.";
    return SQLITE_IOERR;
}

// The line broke after it was sent. A missing answer is never taken for "not filed", or people file twice.
int Server::find_filing(std::string& why)
{
    for (const u32 since = timeGetTime(); timeGetTime() - since < outcome_ms; away_ = false) {
        if (!stands()) continue;
        send("filed", Values().add(own_));
        const Answer found = answer();
        if (!found.done()) continue;
        why = "The line to the server broke. Nothing was filed. Try again.";
        return found.rows() ? SQLITE_DONE : SQLITE_IOERR;
    }
    away_ = true;
    why = "The server does not answer. Whether this was filed shows when it answers again.";
    return SQLITE_IOERR;
}

// Each server has taken its part, or none keeps it.
int Server::agreed(std::string& why)
{
    if (!awaits_commit_) return SQLITE_DONE;
    settle();
    int code = SQLITE_DONE;
    for (; parts_; --parts_)
        if (const Answer done = answer(); code == SQLITE_DONE) code = code_of(done, why);
    if (!is_broken() || code == SQLITE_ABORT) return code;
    why = "The line to the server broke. Nothing was filed. Try again.";
    return SQLITE_IOERR;
}

int Server::landed(News& news, std::string& why)
{
    if (awaits_commit_) {
        send("commit", {});
        ask_news(seen_, own_);
        if (!ending_.empty()) send("free_after", Values().add(ending_).add(own_).add(seen_));
    }
    settle();
    news.seen_before = seen_;
    int code = code_of(answer(), why);
    bool has_ended = !ending_.empty();
    bool read = read_news(news);
    if (has_ended) answer();
    if (is_broken()) {
        has_ended = false;  // they were asked for again, and end with the others
        news = {};
        code = find_filing(why);
        read = code == SQLITE_DONE && (ask_news(seen_, own_), read_news(news));
    }
    if (!read) news = {};  // the next reading brings them
    if (has_ended && code == SQLITE_DONE)
        for (const u64 lock : ending_) held_.erase(lock);
    next_ = last_;  // addresses rise in the order of filing
    filer_ = std::thread::id();
    filing_.unlock();
    return code;
}

// Also after a fault that struck amid a filing.
void Server::take_back()
{
    if (filer_ != std::this_thread::get_id()) return;
    if (awaits_commit_ && !is_broken()) send("rollback", {}), owed_ += parts_ + 1;
    if (!awaits_commit_) drop_line();
    filer_ = std::thread::id();
    filing_.unlock();
}

// ---- Facts about the company

bool Server::password(std::string& hash)
{
    if (away_) return false;
    std::lock_guard guard(turn_);
    if (!stands()) return false;
    send("password", {});
    settle();
    const Answer kept = answer();
    if (kept.done()) hash = kept.rows() ? kept.bytes(0, 0) : "";
    return kept.done();
}

bool Server::set_password(const std::string& hash)
{
    if (away_) return false;
    std::lock_guard guard(turn_);
    if (!stands()) return false;
    send("set_password", Values().text(hash));
    settle();
    return answer().done();
}

void Server::tidy()
{
    if (away_) return;
    std::lock_guard guard(turn_);
    if (is_broken()) return;
    send("tidy", {});
    ++owed_;
}

}  // namespace books
