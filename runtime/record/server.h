// A company on a server: that one decides who may change what and takes each filing whole. The company file is a copy
// then, which follows it.
#pragma once
#include <mutex>
#include <set>
#include <thread>
#include "books.h"

struct pg_conn;

namespace books
{

struct WriteSet;
class Answer;
class Values;

struct News {  // what was filed since, as it is now
    struct Change {
        DMA address;
        u16 file;
        u32 version;
        Snapshot image;   // null = deleted
        Snapshot ledger;  // of a journal entry; null = it never had one
    };
    i64 seen = 0, id = 0;  // the last filing in it
    i64 seen_before = 0;   // that was asked with
    i64 known = 0;         // id of the one that was seen before; 0 = the server has none of that number
    u32 session = 0;       // in which a lock was taken
    std::vector<Change> changes;
};

struct Filing {
    const WriteSet& writes;
    std::vector<u64> new_locks, ending;  // what begins with it, and what ends in the same exchange
    i64 seen;
    u32 session;       // in which the step took its first lock; 0 = it has none
    bool with_others;  // other companies are written in the same step: it lands when all servers have taken theirs
};

class Server
{
public:
    ~Server();
    // True also while nobody answers: then the copy can be read, and the keeper tries again.
    bool open(const std::string& database, std::string& why);
    const std::string& database() const { return database_; }

    // Each is one exchange over the line, and its answer brings the news since the filing `seen`.
    bool refresh(i64 seen, News& news);
    bool lock(const std::vector<u64>& addresses, u32 patience_ms, bool all_or_none, i64 seen, News& news,
              size_t& granted);

    // A filing: sent, agreed to, landed; or taken back. In between the line belongs to the calling thread.
    bool send(const Filing& filing, std::string& why);
    int agreed(std::string& why);
    int landed(News& news, std::string& why);  // SQLITE_DONE, SQLITE_ABORT = somebody has changed a record, else failed
    void take_back();

    bool is_locked(u64 address, std::string& holder);
    void unlock(const std::vector<u64>& addresses);  // sent; nobody waits
    DMA next_address();                              // 0 = nobody answers
    bool password(std::string& hash);
    bool set_password(const std::string& hash);
    void tidy();

    u32 session() const { return sessions_; }
    void forget_locks();  // the server's books are others now
    bool is_away() const { return away_; }
    std::string refusal();  // why it keeps this computer out; empty = nobody answers
    i64 answered() const { return answered_; }  // when it did last; 0 = never
    void try_again();                           // by the keeper: no step waits for it
    void look_after_line();                     // which breaks also while nobody asks for anything
    // After a broken line: what this process could not get back.
    std::function<void(const std::vector<u64>&)> on_loss;

private:
    pg_conn* connect(std::string& why, bool& is_answer);
    bool is_prepared(pg_conn* line, std::string& why, bool& is_answer) const;
    bool take_over(pg_conn* line);
    bool stands();  // or stands again
    bool is_broken() const;
    void drop_line();
    void send(const char* statement, const Values& values);
    Answer answer();
    void settle();
    void ask_news(i64 seen, i64 own);
    bool read_news(News& news);
    void ask_address();
    void read_address();
    void name_user();
    int code_of(const Answer& done, std::string& why);
    int find_filing(std::string& why);

    std::mutex turn_, refusal_turn_;
    std::string refusal_;
    std::unique_lock<std::mutex> filing_;
    std::atomic<std::thread::id> filer_;
    bool awaits_commit_ = false;  // in a transaction that others, or its own parts, keep open
    u32 parts_ = 0;               // of it that the server has not answered
    pg_conn* line_ = nullptr;
    u32 owed_ = 0;  // answers that nobody waits for
    DMA next_ = 0, last_ = 0;
    i64 own_ = 0, seen_ = 0;
    std::vector<u64> ending_;
    std::string database_, session_, known_as_;
    std::vector<std::string> old_sessions_;  // that may still live
    std::atomic<u32> sessions_ = 0;
    std::atomic<bool> away_ = false;
    std::atomic<i64> answered_ = 0;
    std::set<u64> held_;  // locks of this session, each once: this computer's table counts
};

#pragma GCC visibility push(default)
extern std::atomic<u32> all_exchanges;  // of this process
#pragma GCC visibility pop

}  // namespace books
