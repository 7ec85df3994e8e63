// Who holds which record, on all stations of a company.
#include "locks.h"
#include <cerrno>
#include <ctime>
#include <csignal>
#include <climits>
#include <fcntl.h>
#include <linux/futex.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace books
{
namespace
{

// Whoever corrects what a lot cost holds all its sales and their entries at once: ten thousand and more.
constexpr u32 rows = 65521, layout = 0x4B4C0007;
constexpr size_t file_size = sizeof(LockRow) * (rows + 1);
constexpr u64 free_again = 1;
constexpr off_t writing_byte = 1, first_process_byte = 2;  // byte 0: see Alone

bool lock_byte(int file, int how, short type, off_t byte, off_t length = 1)
{
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = length;
    while (fcntl(file, how, &lock) < 0)
        if (errno != EINTR) return false;
    return how != F_OFD_GETLK || lock.l_type == F_UNLCK;
}

// Whom it concerns when locks become free: some wait for others, and sleep on.
u32 bits_of(const u64* addresses, size_t count)
{
    u32 bits = 0;
    for (size_t i = 0; i < count; ++i) bits |= 1u << addresses[i] / 8 % 32;
    return bits;
}

u32 start_of(u64 address) { return u32((address / 8 * 0x9E3779B97F4A7C15u) >> 32) % rows; }

void copy_name(char (&to)[32], const uchar* from) { cpn(from, reinterpret_cast<uchar*>(to), sizeof to - 1); }

// An installation without users lets anybody in, but no name at all would tell that the record is gone.
const uchar* own_name()
{
    const GBL* global = KRT_get_global();
    if (*global->G_userID) return global->G_userID;
    return *global->computer_name ? global->computer_name : reinterpret_cast<const uchar*>("[unknown]");
}

constexpr int patience_seconds = 10;

void tell_waiting()
{
    message(MSGF_TIMED | MSGF_LOG, "Waiting for another station, which keeps the company file and does not answer.");
}

// Waits for a byte of the file. A process that was stopped while it holds it stops everybody, so they have to know.
void wait_for(int file, off_t byte)
{
    if (lock_byte(file, F_OFD_SETLK, F_WRLCK, byte)) return;
    constexpr int wake_up = 5;  // beyond those that the C library keeps for itself
    static const bool ready = [] {
        struct sigaction action = {};
        action.sa_handler = [](int) {};  // no SA_RESTART: the wait ends
        return !sigaction(SIGRTMIN + wake_up, &action, nullptr);
    }();
    sigevent event = {};
    event.sigev_notify = SIGEV_THREAD_ID;
    event.sigev_signo = SIGRTMIN + wake_up;
    event._sigev_un._tid = gettid();
    timer_t timer;
    const bool timed = ready && !timer_create(CLOCK_MONOTONIC, &event, &timer);
    const itimerspec patience = {{patience_seconds, 0}, {patience_seconds, 0}};
    if (timed) timer_settime(timer, 0, &patience, nullptr);
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    while (fcntl(file, F_OFD_SETLKW, &lock) < 0 && errno == EINTR) tell_waiting();
    if (timed) timer_delete(timer);
}

}  // namespace

Place place_of(const std::string& path)
{
    struct stat found;
    if (stat(path.c_str(), &found)) return {};
    // A changed owner or mode is no other content, so the time of the last write counts.
    return {found.st_dev, found.st_ino, u64(found.st_mtim.tv_sec) * 1000000000 + u64(found.st_mtim.tv_nsec)};
}

void share_like_company(const std::string& path, const std::string& company)
{
    struct stat from;
    if (stat(company.c_str(), &from)) return;
    // Both fail when the file belongs to somebody else, who has shared it then. A group that is not ours can't be given;
    // the rights can, else the company's owner would be kept out by whoever starts first.
    const bool is_given = chown(path.c_str(), geteuid() ? uid_t(-1) : from.st_uid, from.st_gid) == 0;
    if (is_given || errno == EPERM) chmod(path.c_str(), from.st_mode & 0666);
}

void set_log_aside(const std::string& company)
{
    const std::string log = company + "-wal";
    std::rename(log.c_str(), (log + "-of-replaced-file").c_str());
    std::remove((company + "-shm").c_str());
}

// Byte 0 of the file lets one process in, the lock word one of its threads.
class LockFile::Alone
{
public:
    explicit Alone(LockFile& file) : file_(file)
    {
        for (int round = 0; pf_lock_try(&file_.word_) & 1; ++round) Sleep(round > 50);
        wait_for(file_.file_, 0);
    }
    ~Alone()
    {
        lock_byte(file_.file_, F_OFD_SETLK, F_UNLCK, 0);
        pf_lock_free(&file_.word_);
    }

private:
    LockFile& file_;
};

LockFile::~LockFile()
{
    if (head_) munmap(head_, file_size);
    if (file_ >= 0) close(file_);
}

bool LockFile::open(const std::string& path, const std::string& company, std::string& why)
{
    struct stat named;
    if (!stat(company.c_str(), &named) && named.st_nlink > 1) {  // each name would have locks and a log of its own
        why = "it has a second name on this disk, under which others could open it. Delete that one";
        return false;
    }
    path_ = path;
    company_ = company;
    made_ = !place_of(path).inode;
    file_ = ::open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
    if (file_ < 0) {
        why = errno == ENOSPC || errno == EDQUOT ? "the disk is full" : "its lock file " + path + " may not be written";
        return false;
    }
    wait_for(file_, 0);
    alone_ = lock_byte(file_, F_OFD_GETLK, F_WRLCK, writing_byte, 0);
    // Without rows, but with its head: those of a crash hold nothing any more. A row takes memory once it is used.
    const bool emptied = !alone_ || !ftruncate(file_, sizeof(Head));
    // Room is asked for now: a full disk must not strike when a row is written.
    const int missing = !emptied ? errno : posix_fallocate(file_, 0, file_size);
    void* map = missing ? MAP_FAILED : mmap(nullptr, file_size, PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
    if (map == MAP_FAILED) {
        why = missing == ENOSPC || missing == EDQUOT || missing == EFBIG ? "the disk is full"
                                                                         : "its lock file cannot be made";
        return false;
    }
    head_ = static_cast<Head*>(map);
    rows_ = static_cast<LockRow*>(map) + 1;
    own_ = place_of(path);
    if (alone_) {
        share_like_company(path, company);
        set_old_log_aside();
        head_->last_process = 0;
        head_->layout = layout;
        head_->own_inode = own_.inode;
        head_->being_written = 0;
        if (place_of(company + "-wal").inode) head_->stored = head_->commits - 1;  // a crash has left documents in it
        note_company();
        note_log();
    } else if (head_->layout != layout) {
        why = "another version of this program works with it. Leave the program on all stations first";
        return false;
    } else if (!company_stands()) {
        why =
            "it was moved or replaced, and other stations still work with the old one. Leave the program on all "
            "stations first";
        return false;
    }
    process_ = ++head_->last_process;
    // Kept for life: its release tells of our end.
    lock_byte(file_, F_OFD_SETLK, F_WRLCK, first_process_byte + off_t(process_));
    lock_byte(file_, F_OFD_SETLK, F_UNLCK, 0);
    return true;
}

void LockFile::remove()
{
    if (made_ && alone_) unlink(path_.c_str());
}

void LockFile::start_after(u64 last_address)
{
    const u64 next = std::max<u64>(4096, (last_address / 8 + 1) * 8);
    u64 known = head_->next_address;
    while (known < next && !head_->next_address.compare_exchange_weak(known, next)) {}
}

// A backup was copied over the company while nobody worked, after a crash had left a log behind. The log holds pages
// of the file that stood here before. One that came here after the copy belongs to it.
void LockFile::set_old_log_aside()
{
    const std::string log = company_ + "-wal";
    // Many copies keep the date of what they copy, but none the time when they were made.
    struct stat now, left;
    if (head_->layout != layout || head_->own_inode != own_.inode || file_stands()) return;
    if (stat(company_.c_str(), &now) || stat(log.c_str(), &left)) return;
    // A station that ended while it wrote the file did not note how it looks since. Writing takes seconds, and a power
    // cut may take back the dates of the last half minute: no sign of another file.
    constexpr i64 same_time = 120;
    const i64 apart = std::abs(now.st_mtim.tv_sec - i64(head_->being_written));
    if (now.st_ino == head_->inode && apart < same_time) return;
    const auto came = [](const struct stat& file) { return std::pair(file.st_ctim.tv_sec, file.st_ctim.tv_nsec); };
    // That time is new, too, when the files were given another owner since, as SQLite does whenever root opens them.
    // Then their dates tell: a log that was in use as late as the former file is that one's, and so is the one that was
    // in use, when nothing was written to it after the copy.
    constexpr u64 storing = 60'000'000'000;
    const Place company = place_of(company_), beside = place_of(log);
    const bool is_older = company.changed < head_->changed;
    const bool is_left = is_older ? beside.changed + storing >= head_->changed
                                  : beside.inode == head_->log && beside.changed < company.changed;
    if (came(left) >= came(now) && !is_left) return;
    set_log_aside(company_);
}

bool LockFile::file_stands() const { return place_of(company_) == Place{head_->device, head_->inode, head_->changed}; }

// The log and its index look like leftovers, and people delete them. Whoever comes next would make new ones, and two
// stations with a log each ruin the company.
bool LockFile::log_stands() const
{
    return place_of(company_ + "-wal").inode == head_->log && place_of(company_ + "-shm").inode == head_->log_index;
}

void LockFile::note_company()
{
    const Place now = place_of(company_);
    head_->device = now.device;
    head_->inode = now.inode;
    head_->changed = now.changed;
}

// A station that ended while it wrote the company file did not note how it looks since. All it was about to write still
// stands in the log.
void LockFile::follow_dead_writer()
{
    const Place now = place_of(company_);
    if (!head_->being_written || now.device != head_->device || now.inode != head_->inode) return;
    head_->changed = now.changed;
    head_->being_written = 0;
}

void LockFile::note_log()
{
    head_->log = place_of(company_ + "-wal").inode;
    head_->log_index = place_of(company_ + "-shm").inode;
}

bool LockFile::company_stands()
{
    if (const Place table = place_of(path_); table.inode != own_.inode || table.device != own_.device) return false;
    // It may just be written, by a keeper that waits for the very commit that asks here: so this one does not join the
    // line of those who want to write it, too.
    for (u32 waited = 1;; ++waited) {
        if (file_stands() && log_stands()) return true;
        if (!(pf_lock_try(&writing_) & 1)) {
            const bool nobody_writes = lock_byte(file_, F_OFD_SETLK, F_WRLCK, writing_byte);
            if (nobody_writes) follow_dead_writer();
            const bool same = nobody_writes && file_stands() && log_stands();
            if (nobody_writes) lock_byte(file_, F_OFD_SETLK, F_UNLCK, writing_byte);
            pf_lock_free(&writing_);
            if (nobody_writes) return same;
        }
        Sleep(1);
        if (waited % (patience_seconds * 1000) == 0) tell_waiting();
    }
}

bool LockFile::write_company(const std::function<void()>& work)
{
    if (!head_) return false;
    LockWord guard(writing_);
    wait_for(file_, writing_byte);
    follow_dead_writer();
    const Place table = place_of(path_), log = place_of(company_ + "-wal");
    const bool whole = log_stands();
    // What stands in a log that was deleted still comes into the file, unless somebody has made another one.
    const bool same = file_stands() && table.inode == own_.inode && table.device == own_.device &&
                      (whole || !log.inode || log.inode == head_->log);
    if (same) {
        head_->being_written = u32(std::time(nullptr));
        msync(head_, sizeof(Head), MS_SYNC);
        work();
        if (const Place now = place_of(company_); now.inode == head_->inode && now.device == head_->device)
            head_->changed = now.changed;
        if (whole) note_log();  // the first station makes it, the last one takes it away
        head_->being_written = 0;
    }
    lock_byte(file_, F_OFD_SETLK, F_UNLCK, writing_byte);
    return same;
}

bool LockFile::runs(u32 process)
{
    return process == process_ || !lock_byte(file_, F_OFD_GETLK, F_WRLCK, first_process_byte + off_t(process));
}

LockRow* LockFile::find(u64 address)
{
    for (u32 i = start_of(address), tried = 0; tried < rows; i = (i + 1) % rows, ++tried) {
        const u64 here = rows_[i].address.load(std::memory_order_acquire);
        if (here == address) return rows_ + i;
        if (!here) break;
    }
    return nullptr;
}

LockRow* LockFile::room_for(u64 address)
{
    for (u32 i = start_of(address), tried = 0; tried < rows; i = (i + 1) % rows, ++tried)
        if (rows_[i].address <= free_again) return rows_ + i;
    return nullptr;
}

// Rows behind this one may have been put there because it was in use, so it stays marked until the next is unused.
void LockFile::clear(LockRow* row)
{
    row->address.store(free_again, std::memory_order_release);
    u32 i = u32(row - rows_);
    if (rows_[(i + 1) % rows].address) return;
    for (; rows_[i].address == free_again; i = (i + rows - 1) % rows) rows_[i].address = 0;
}

LockRow* LockFile::write_row(u64 address, const PWS* pws)
{
    LockRow* row = room_for(address);
    if (!row) return nullptr;
    row->process = process_;
    row->workspace = reinterpret_cast<u64>(pws);
    row->since = std::time(nullptr);
    copy_name(row->user, own_name());
    copy_name(row->station, KRT_get_global()->G_station_id);
    row->address.store(address, std::memory_order_release);
    return row;
}

void LockFile::take_new(u64 address, const PWS* pws)
{
    LockWord guard(word_);
    held_[address] = {pws, 1, nullptr};
}

void LockFile::write_new(const std::vector<u64>& addresses)
{
    if (addresses.empty()) return;
    Alone alone(*this);
    for (const u64 address : addresses) {
        const auto held = held_.find(address);
        if (held != held_.end() && !held->second.row) held->second.row = write_row(address, held->second.pws);
    }
}

bool LockFile::take(u64 address, const PWS* pws, std::string& holder, bool free_here, bool* fresh)
{
    {
        // A lock that is held already is only counted: the table need not stand still for it.
        LockWord guard(word_);
        const auto held = held_.find(address);
        if (held != held_.end() && held->second.pws == pws && ours(held->second.row, address, pws)) {
            ++held->second.count;
            return true;
        }
    }
    Alone alone(*this);
    const auto held = held_.find(address);
    if (held != held_.end() && !held->second.row) {
        if (held->second.pws == pws) {
            ++held->second.count;
            return true;
        }
        if (!free_here) {
            holder = reinterpret_cast<const char*>(own_name());
            return false;
        }
        held->second = {pws, 1, nullptr};
        return true;
    }
    LockRow* row = find(address);
    if (row && !ours(row, address, pws)) {
        const bool here = row->process == process_;
        if (here ? !free_here : runs(row->process)) {
            holder = row->user;
            return false;
        }
        if (here)
            row->workspace = reinterpret_cast<u64>(pws);
        else
            clear(row), count_commit(), row = nullptr;  // its last commit may have landed without being counted
    }
    const bool still_ours = row && held != held_.end() && held->second.pws == pws;
    const bool is_passed_on = row && free_here;  // within this process, which has it all the time
    if (!row && !(row = write_row(address, pws))) {
        holder = "[too many locks]";
        return false;
    }
    if (fresh) *fresh = !still_ours && !is_passed_on;
    if (still_ours)
        ++held->second.count;
    else
        held_[address] = {pws, 1, row};
    return true;
}

bool LockFile::take_free(const u64* addresses, size_t count, const PWS* pws, std::vector<u64>& found, bool all_or_none)
{
    for (size_t i = 0; i < count; ++i) __builtin_prefetch(rows_ + start_of(addresses[i]), 1);
    Alone alone(*this);
    for (size_t i = 0; i < count; ++i) {
        const auto held = held_.find(addresses[i]);
        if (addresses[i] <= free_again || (held != held_.end() && held->second.pws == pws)) continue;
        LockRow* row = held != held_.end() || find(addresses[i]) ? nullptr : write_row(addresses[i], pws);
        if (!row && all_or_none) {
            for (const u64 address : found) clear(held_.extract(address).mapped().row);
            found.clear();
        }
        if (!row) return false;
        held_[addresses[i]] = {pws, 1, row};
        found.push_back(addresses[i]);
    }
    return true;
}

bool LockFile::taken(u64 address, const PWS* pws, std::string& holder)
{
    Alone alone(*this);
    LockRow* row = find(address);
    if (!row || ours(row, address, pws)) return false;
    if (!runs(row->process)) {
        clear(row);
        count_commit();
        return false;
    }
    holder = row->user;
    return true;
}

void LockFile::free(const u64* addresses, const PWS* const* owners, size_t count)
{
    if (!count) return;
    std::vector<u64> ended;
    {
        LockWord guard(word_);
        for (size_t i = 0; i < count; ++i) {
            const auto held = held_.find(addresses[i]);
            if (held == held_.end() || held->second.pws != owners[i] || !held->second.count) continue;
            if (--held->second.count) continue;
            if (held->second.row && !ours(held->second.row, addresses[i], owners[i]))
                held_.erase(held);  // lost: it may be somebody else's by now
            else
                ended.push_back(addresses[i]);
        }
    }
    if (ended.empty()) return;
    if (on_free) on_free(ended);
    {
        Alone alone(*this);
        for (const u64 address : ended)
            if (LockRow* const row = held_.extract(address).mapped().row) clear(row);
    }
    head_->turns.fetch_add(1, std::memory_order_acq_rel);
    syscall(SYS_futex, &head_->turns, FUTEX_WAKE_BITSET, INT_MAX, nullptr, nullptr, bits_of(addresses, count));
}

void LockFile::wait_for_turn(u32 seen, const u64* addresses, size_t count) const
{
    constexpr long moment = 10'000'000, second = 1'000'000'000;
    timespec until;
    clock_gettime(CLOCK_MONOTONIC, &until);
    until.tv_nsec += moment;
    until.tv_sec += until.tv_nsec / second;
    until.tv_nsec %= second;
    syscall(SYS_futex, &head_->turns, FUTEX_WAIT_BITSET, seen, &until, nullptr, bits_of(addresses, count));
}

void LockFile::hand_over(u64 address, const PWS* from, const PWS* to)
{
    Alone alone(*this);
    const auto held = held_.find(address);
    if (held == held_.end() || held->second.pws != from) return;
    LockRow* row = held->second.row;
    if (ours(row, address, from)) row->workspace = reinterpret_cast<u64>(to);
    held->second = {to, 1, row};
}

u32 LockFile::count(u64 address, const PWS* pws)
{
    LockWord guard(word_);
    const auto held = held_.find(address);
    return held != held_.end() && (!pws || held->second.pws == pws) ? held->second.count : 0;
}

bool LockFile::holds(u64 address, const PWS* pws)
{
    LockWord guard(word_);
    const auto held = held_.find(address);
    return held != held_.end() && held->second.pws == pws &&
           (!held->second.row || ours(held->second.row, address, pws));
}

bool LockFile::lost(u64 address, const PWS* pws)
{
    LockWord guard(word_);
    const auto held = held_.find(address);
    return held != held_.end() && held->second.pws == pws && held->second.row && !ours(held->second.row, address, pws);
}

void LockFile::lose(const std::vector<u64>& addresses)
{
    Alone alone(*this);
    for (const u64 address : addresses) {
        const auto held = held_.find(address);
        const bool is_held = held != held_.end() && held->second.count;  // what is just being freed clears its own row
        if (is_held && ours(held->second.row, address, held->second.pws)) clear(held->second.row);
    }
}

std::vector<u64> LockFile::of(const PWS* pws)
{
    LockWord guard(word_);
    std::vector<u64> found;
    for (const auto& [address, held] : held_)
        if (held.pws == pws) found.insert(found.end(), held.count, address);
    return found;
}

}  // namespace books
