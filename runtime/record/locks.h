// Who holds which record. The rows stand beside the company file in NAME.locks, which all processes map: a lock
// written into the company file itself would cost as much as a whole filing.
#pragma once
#include "books.h"

namespace books
{

struct LockRow {
    std::atomic<u64> address;  // written last; 0 = never used, 1 = free again
    u32 process, spare;
    u64 workspace;
    i64 since;
    char user[32], station[32];
};
static_assert(sizeof(LockRow) == 96 && std::atomic<u64>::is_always_lock_free);

// Which file stands under a name, and whether somebody has written to it.
struct Place {
    u64 device = 0, inode = 0, changed = 0;
    bool operator==(const Place&) const = default;
};
Place place_of(const std::string& path);  // all 0 = no file

// Whoever may write the company may write what stands beside it, also under a login of his own.
void share_like_company(const std::string& path, const std::string& company);

// The log beside a company file is of the one that stood there before.
void set_log_aside(const std::string& company);

class LockFile
{
public:
    LockFile() = default;
    ~LockFile();
    LockFile(const LockFile&) = delete;
    LockFile& operator=(const LockFile&) = delete;

    // Before the company file is opened: a log that belongs to another file would ruin it.
    bool open(const std::string& path, const std::string& company, std::string& why);
    void remove();  // it was no company after all
    void start_after(u64 last_address);
    bool alone() const { return alone_; }                                     // nobody else had the company open
    void mark_copy(bool is_damaged) { head_->copy_is_damaged = is_damaged; }  // the next one to open it makes it anew
    bool copy_is_damaged() const { return head_->copy_is_damaged; }
    DMA next_address() { return head_->next_address.fetch_add(8); }

    // How often anything was committed, by any process. While it stands still, what was read is up to date.
    u64 commits() const { return head_->commits.load(std::memory_order_acquire); }
    void count_commit() { head_->commits.fetch_add(1, std::memory_order_acq_rel); }
    u64 stored() const { return head_->stored; }  // so many of them stand in the company file itself
    void count_stored(u64 commits) { head_->stored = commits; }
    u32 stored_pages() const { return head_->stored_pages; }  // of the log as it is now
    void count_stored_pages(u32 pages) { head_->stored_pages = pages; }

    // Commits go into the log beside the company file. The file itself is written by one process at a time, through
    // this call, and each time the head notes how it looks afterwards: so any other change shows. False: it was moved
    // or replaced, and nothing may be written any more.
    bool write_company(const std::function<void()>& work);
    bool company_stands();  // still the file that was opened, with its log, and this its table of locks

    // A new record has its lock without a row: nobody else can know its address before the commit, which asks
    // for the rows of those still held.
    void take_new(u64 address, const PWS* pws);
    void write_new(const std::vector<u64>& addresses);

    // Takes the lock, or counts it once more when the workspace has it. Otherwise the holder's name comes back.
    // `free_here` locks count as free: the calling thread has given them up and only waits for its commit.
    // `fresh` = this process did not have it before.
    bool take(u64 address, const PWS* pws, std::string& holder, bool free_here = false, bool* fresh = nullptr);
    // Takes them in their order up to the first one that somebody else has, or none then; false = there is one. `found`
    // are the new.
    bool take_free(const u64* addresses, size_t count, const PWS* pws, std::vector<u64>& found, bool all_or_none);
    bool taken(u64 address, const PWS* pws, std::string& holder);  // by somebody else
    void free(const u64* addresses, const PWS* const* owners, size_t count);
    // Of those that this process gives up. It is told before others here can take them: a word that comes late would end
    // the lock of the next one at the server, and a number be given twice.
    std::function<void(const std::vector<u64>&)> on_free;
    // For who has found one of them taken: until it may have become free since the look at `turns`, or for a moment,
    // since a station that dies frees nothing.
    u32 turns() const { return head_->turns.load(std::memory_order_acquire); }
    void wait_for_turn(u32 seen, const u64* addresses, size_t count) const;
    void hand_over(u64 address, const PWS* from, const PWS* to);  // counted once from now on
    bool lost(u64 address, const PWS* pws);                       // we took it, and somebody has cleared the row
    bool holds(u64 address, const PWS* pws);                      // and it still stands
    u32 count(u64 address, const PWS* pws);
    std::vector<u64> of(const PWS* pws);
    void lose(const std::vector<u64>& addresses);  // somebody else may have them now

private:
    struct Head {
        std::atomic<u64> next_address, commits;
        u32 layout, last_process;
        std::atomic<u64> device, inode, changed;  // of the company file
        std::atomic<u64> own_inode, stored;
        std::atomic<u32> being_written;  // the company file, since when: after a power cut nobody knows how it looks
        std::atomic<u32> copy_is_damaged;
        std::atomic<u64> log, log_index;  // inodes of what stands beside it
        std::atomic<u32> turns;           // rises whenever locks become free
        std::atomic<u32> stored_pages;
    };
    static_assert(sizeof(Head) == sizeof(LockRow));
    struct Held {
        const PWS* pws;
        u32 count;     // 0 = just being freed
        LockRow* row;  // null = nobody else can know the address yet
    };
    class Alone;  // the one thread of all processes that changes the table

    bool file_stands() const;
    bool log_stands() const;
    void note_company();
    void follow_dead_writer();  // by whoever may write the company file
    void note_log();
    void set_old_log_aside();
    LockRow* find(u64 address);
    LockRow* write_row(u64 address, const PWS* pws);
    LockRow* room_for(u64 address);
    void clear(LockRow* row);
    bool runs(u32 process);
    bool ours(const LockRow* row, u64 address, const PWS* pws) const
    {
        return row && row->address == address && row->process == process_ &&
               row->workspace == reinterpret_cast<u64>(pws);
    }

    std::string path_, company_;
    Place own_;
    bool alone_ = false, made_ = false;
    int file_ = -1;
    i32 word_ = 0, writing_ = 0;
    Head* head_ = nullptr;
    LockRow* rows_ = nullptr;
    u32 process_ = 0;
    std::unordered_map<u64, Held> held_;
};

// Frees the lock of a handle once what was written under it has landed.
void give_up_lock(MMD* handle);

}  // namespace books
