// Files, searches and copies.
#include "file.h"
#include "codepage.h"
#include "new_files.h"
#include "path.h"
#include "printer.h"
#include <cerrno>
#include <fcntl.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace pf
{
namespace
{

// Opens, reads, writes, copies, deletes and searches files through POSIX calls. A name passes
// through resolve first, where an empty path means failure. What gets opened becomes a File behind
// a handle, and its destructor closes the descriptor and hands a spool to its queue. Contents that
// must appear in one step go through Replacement: a neighbour file is filled, synced, then renamed
// or linked into place. Copying, deleting and replacing ask is_open_company before they touch a
// path. A search is a list taken at the start and given out name by name.
struct Search : Object {
    static constexpr Kind kind = Kind::search;
    std::vector<Entry> found;
    size_t next = 0;
};

i32 next_found(Search& search, WIN32_FIND_DATAA* data)
{
    if (search.next == search.found.size()) return fail(ERROR_NO_FILE);
    std::snprintf(data->cFileName, sizeof data->cFileName, "%s", search.found[search.next++].name.c_str());
    return 1;
}

// A new file beside the target, which takes its place when it is complete.
class Replacement
{
public:
    // The new file must lie in the target's own folder, since neither rename nor link crosses file
    // systems. "/d/a.txt" gives "/d/.~XXXXXX"; without a slash, npos + 1 is 0 and the current
    // folder is used. A failed mkostemp leaves file() negative, which callers check before
    // writing.
    explicit Replacement(std::string target) : target_(std::move(target))
    {
        if (char* real = realpath(target_.c_str(), nullptr)) {  // a link keeps pointing where it did
            target_ = real;
            std::free(real);
        }
        path_ = target_.substr(0, target_.rfind('/') + 1) + ".~XXXXXX";
        file_ = mkostemp(path_.data(), O_CLOEXEC);
    }
    // After a rename path_ is empty and nothing is left to remove. After a link the file has two
    // names: the temporary one goes, the target's stays.
    ~Replacement()
    {
        if (file_ < 0) return;
        ::close(file_);
        if (!path_.empty()) unlink(path_.c_str());
    }
    int file() const { return file_; }

    // fsync comes before the name, so a crash can't leave the target's name on half the bytes.
    // With keep, link fails with EEXIST on a taken name, where rename would replace it.
    bool finish(mode_t mode, bool keep)
    {
        // On a shared folder the rights may belong to whoever connected it. Only a secret needs them.
        const bool secret = !(mode & 077);
        // 0644 & 077 is 044, so a refused fchmod is tolerated; 0600 & 077 is 0, and the refusal
        // ends the replacement.
        if ((fchmod(file_, mode & 0777) && secret) || fsync(file_)) return false;
        const bool done = keep ? !link(path_.c_str(), target_.c_str()) : !rename(path_.c_str(), target_.c_str());
        if (done && !keep) path_.clear();
        return done;
    }

private:
    std::string target_, path_;
    int file_;
};

// write may take fewer bytes than offered, so the rest is offered again. A result of 0 counts as
// failure, or the loop might not end.
bool write_all(int file, const char* bytes, size_t count)
{
    while (count) {
        const ssize_t put = write(file, bytes, count);
        if (put < 0 && errno == EINTR) continue;
        if (put <= 0) return false;
        bytes += put;
        count -= size_t(put);
    }
    return true;
}

i32 failed_with_errno() { return fail(error_of_errno()); }

i32 copy_machine_file(const std::string& from, const std::string& to, bool keep)
{
    if (is_open_company(from) || is_open_company(to)) return fail(ERROR_NOT_ALLOWED);
    const int source = open(from.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat info;
    if (source < 0) return failed_with_errno();
    bool done = !fstat(source, &info) && S_ISREG(info.st_mode);
    if (!done) errno = EISDIR;
    Replacement target(to);
    done = done && target.file() >= 0;
    std::vector<char> part(1 << 16);
    ssize_t got = 0;
    // A failed write clears done, a failed read leaves got at -1. The target gets its name only if
    // got is 0 and done still holds, that is, after the whole source went over.
    while (done && (got = read(source, part.data(), part.size())) > 0)
        done = write_all(target.file(), part.data(), size_t(got));
    done = done && got == 0 && target.finish(info.st_mode, keep);
    // Read before close and the destructor's unlink, which may change errno.
    const u32 error = error_of_errno();
    ::close(source);
    return done ? 1 : fail(error);
}

}  // namespace

// A company file is one also while only another station has it open.
static bool holds_company(int file)
{
    // 15 bytes are compared, without the zero that ends the text. pread leaves the position of the
    // descriptor alone, which somebody else may be using.
    constexpr std::string_view mark = "SQLite format 3";
    char begin[mark.size()];
    return pread(file, begin, sizeof begin, 0) == sizeof begin && mark == std::string_view(begin, sizeof begin);
}

// Compares inode and device with those of this process's descriptors, so a link or another
// spelling of the path is recognised too. A path that doesn't exist gives false.
bool is_open_company(const std::string& path)
{
    for (const std::string_view beside : {"-shm", "-wal"})  // its locks lie on the first one
        if (path.ends_with(beside)) return is_open_company(path.substr(0, path.size() - beside.size()));
    constexpr std::string_view locks = ".locks";
    if (path.ends_with(locks)) return is_open_company(path.substr(0, path.size() - locks.size()) + ".APL");
    struct stat wanted, found;
    if (stat(path.c_str(), &wanted) || !S_ISREG(wanted.st_mode)) return false;
    // Looking through all that is open takes longer than opening a file. A company has whole pages.
    constexpr off_t smallest_page = 512;
    if (!wanted.st_size || wanted.st_size % smallest_page) return false;
    for (const Entry& entry : entries_of("/proc/self/fd")) {
        const int number = std::atoi(entry.name.c_str());
        // A number that is closed by now makes fstat fail and is passed over. The file is read
        // only after inode and device agree.
        if (!fstat(number, &found) && found.st_ino == wanted.st_ino && found.st_dev == wanted.st_dev &&
            holds_company(number))
            return true;
    }
    return false;
}

// Closes before delivering, as the spool is handed over by its path. A queue opened and closed
// without a byte sends nothing, but its spool file is removed as well.
File::~File()
{
    if (number >= 0) ::close(number);
    if (spool.empty()) return;
    struct stat info;
    if (!stat(spool.c_str(), &info) && info.st_size) deliver_raw({Destination::queue, queue, queue}, spool);
    unlink(spool.c_str());
}

bool make_new(const std::string& path, u32 mode)
{
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
    if (file >= 0) ::close(file);
    return file >= 0;
}

bool replace_whole(const std::string& path, std::string_view bytes, u32 mode)
{
    if (is_open_company(path)) return false;
    Replacement target(path);
    return target.file() >= 0 && write_all(target.file(), bytes.data(), bytes.size()) && target.finish(mode, false);
}

// The link gives name and content together. Where links are unknown, make_new reserves the name
// with an empty file and replace_whole puts the content in its place, so others may see it empty
// for a moment. If that fails, the reserved name is given back.
bool write_new(const std::string& path, std::string_view bytes, u32 mode)
{
    int error = 0;
    {
        Replacement target(path);
        const bool done = target.file() >= 0 && write_all(target.file(), bytes.data(), bytes.size());
        if (done && target.finish(mode, true)) return true;
        // Saved inside the block: the destructor at its end may change errno, and the choice below
        // depends on it.
        error = errno;
    }
    errno = error;
    const bool knows_no_links = error == EPERM || error == EOPNOTSUPP || error == ENOSYS;  // some shared folders
    if (!knows_no_links || !make_new(path, mode)) return false;
    if (replace_whole(path, bytes, mode)) return true;
    error = errno;
    unlink(path.c_str());
    errno = error;
    return false;
}

// Two who write the same file would mix their lines: the second one is refused.
static bool empty_for(int file, bool alone)
{
    // The lock comes before ftruncate, or a refused second writer would already have emptied the
    // first one's file. It lasts until the descriptor is closed. An error other than EWOULDBLOCK,
    // as from a file system without locks, doesn't stop the work.
    if (alone && flock(file, LOCK_EX | LOCK_NB) && errno == EWOULDBLOCK) return fail(ERROR_IN_USE);
    return !ftruncate(file, 0) || fail(error_of_errno());
}

// "LPT1 = queue:NAME"
static HANDLE open_queue(const std::string& name)
{
    auto file = std::make_shared<File>();
    file->queue = name;
    file->spool = settings().temp + "/print-XXXXXX";
    file->number = mkostemp(file->spool.data(), O_CLOEXEC);
    if (file->number < 0) {
        file->spool.clear();
        fail(error_of_errno());
        return INVALID_HANDLE;
    }
    const HANDLE handle = add(std::move(file));
    return handle ? handle : INVALID_HANDLE;
}

}  // namespace pf

using namespace pf;

// Queues get a spool file, ports are opened but not created, and the rest are plain files. Failure
// gives INVALID_HANDLE, not 0. A share of 0 asks to be alone, which counts for ports and for files
// opened with FILE_EMPTY.
HANDLE CreateFileA(TEXT name, u32 access, u32 share, const void*, u32 how, u32, HANDLE)
{
    const std::string path = resolve(name, how != FILE_MUST_EXIST);
    if (path.empty()) return INVALID_HANDLE;
    if (path.starts_with("queue:")) return open_queue(path.substr(6));
    if (is_open_company(path)) return fail(ERROR_NOT_ALLOWED), INVALID_HANDLE;
    const bool port = !device_of(static_cast<const char*>(name)).empty();
    // O_NOCTTY keeps a serial line from becoming the controlling terminal; O_NONBLOCK, added for
    // ports, keeps open from waiting for a carrier.
    int flags = O_CLOEXEC | O_NOCTTY;
    flags |= access & FILE_WRITE ? (access & FILE_READ ? O_RDWR : O_WRONLY) : O_RDONLY;
    if (port) flags |= O_NONBLOCK;
    // O_TRUNC is left out on purpose: emptying waits for the checks and the lock below, so a
    // refused call leaves the contents whole.
    if (how != FILE_MUST_EXIST && !port) flags |= O_CREAT;
    const int number = open(path.c_str(), flags, 0666);
    struct stat info;
    if (number < 0 || fstat(number, &info) || S_ISDIR(info.st_mode) || (access & FILE_WRITE && holds_company(number))) {
        fail(number < 0 ? error_of_errno() : ERROR_NOT_ALLOWED);
        if (number >= 0) ::close(number);
        return INVALID_HANDLE;
    }
    if (how == FILE_EMPTY && S_ISREG(info.st_mode) && !empty_for(number, !share)) {
        ::close(number);
        return INVALID_HANDLE;
    }
    auto file = std::make_shared<File>();
    file->number = number;
    file->port = port;
    // The File owns the descriptor by now, so this return closes it through the destructor.
    if (port && !open_port(*file, !share)) return INVALID_HANDLE;
    const HANDLE handle = add(std::move(file));
    return handle ? handle : INVALID_HANDLE;
}

i32 pf_new_file(TEXT name)
{
    const std::string path = resolve(name, true);
    if (path.empty()) return 0;
    return make_new(path, 0666) ? 1 : failed_with_errno();
}

// O_NOFOLLOW refuses a link at the end of the path, O_NONBLOCK keeps a pipe without a writer from
// blocking, and S_ISREG turns away folders, pipes and devices.
HANDLE pf_open_plain(TEXT name)
{
    const std::string path = resolve(name);
    auto file = std::make_shared<File>();
    struct stat info;
    if (!path.empty()) file->number = open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
    if (file->number < 0 || fstat(file->number, &info) || !S_ISREG(info.st_mode)) return INVALID_HANDLE;
    const HANDLE handle = add(std::move(file));
    return handle ? handle : INVALID_HANDLE;
}

// Makes missing parents by calling itself with the last part cut off. For "T:\a\b\" the end slash
// goes, "T:\a" is made first, then "b" inside it. A folder that exists already counts as success.
i32 pf_new_folder(TEXT name)
{
    std::string folder(name ? static_cast<const char*>(name) : "");
    while (folder.ends_with('\\') || folder.ends_with('/')) folder.pop_back();
    std::string path = resolve(folder, true);
    if (path.empty()) {  // the one above it is missing, too
        const size_t end = folder.find_last_of("\\/");
        if (end == folder.npos || !pf_new_folder(folder.substr(0, end).c_str())) return 0;
        path = resolve(folder, true);
    }
    return !path.empty() && (!mkdir(path.c_str(), 0777) || errno == EEXIST) ? 1 : failed_with_errno();
}

i32 ReadFile(HANDLE handle, BUF bytes, u32 count, u32* got, const void*)
{
    if (got) *got = 0;
    const auto file = get<File>(handle);
    if (!file) return 0;
    u32 sum = 0;
    while (sum < count) {
        const ssize_t part = read(file->number, static_cast<char*>(bytes) + sum, count - sum);
        if (part < 0 && errno == EINTR) continue;
        // An error after some bytes is not reported: those bytes count, and the call succeeds.
        // EAGAIN is how a non-blocking port says that nothing has come yet.
        if (part < 0 && !sum && errno != EAGAIN) return failed_with_errno();
        if (part <= 0) break;
        sum += u32(part);
        if (file->port) break;
    }
    if (got) *got = sum;
    if (file->port && !sum && count)  // who reads until nothing comes would never end
        return fail(is_unplugged(*file) ? u32(ERROR_NO_FILE) : 0);
    return 1;
}

// For a plain file, success means that something was written, not everything: if the disk takes 6
// of 10 bytes, the result is 1 and *put is 6, so callers must compare.
i32 WriteFile(HANDLE handle, TEXT bytes, u32 count, u32* put, const void*)
{
    if (put) *put = 0;
    const auto file = get<File>(handle);
    if (!file) return 0;
    if (file->port) return write_port(*file, bytes, count, put);
    u32 sum = 0;
    while (sum < count) {
        const ssize_t part = write(file->number, static_cast<const char*>(bytes) + sum, count - sum);
        if (part < 0 && errno == EINTR) continue;
        if (part <= 0) break;
        sum += u32(part);
    }
    if (put) *put = sum;
    return sum || !count ? 1 : failed_with_errno();
}

i32 SetEndOfFile(HANDLE handle)
{
    const auto file = get<File>(handle);
    if (!file) return 0;
    const off_t here = lseek(file->number, 0, SEEK_CUR);
    return here >= 0 && !ftruncate(file->number, here) ? 1 : failed_with_errno();
}

// A size of 4 GiB and 5 bytes returns 5 with *high = 1.
u32 GetFileSize(HANDLE handle, u32* high)
{
    const auto file = get<File>(handle);
    struct stat info;
    if (!file || fstat(file->number, &info)) return 0xFFFFFFFF;
    if (high) *high = u32(u64(info.st_size) >> 32);
    SetLastError(0);  // 0xFFFFFFFF may be the low half of a true size
    return u32(info.st_size);
}

i64 pf_seek(HANDLE handle, i64 offset, u32 from)
{
    const auto file = get<File>(handle);
    if (!file) return -1;
    const off_t place = lseek(file->number, offset, from == 0 ? SEEK_SET : from == 1 ? SEEK_CUR : SEEK_END);
    if (place < 0) fail(error_of_errno());
    return place;
}

i32 pf_commit(HANDLE handle)
{
    const auto file = get<File>(handle);
    if (!file) return 0;
    return !fsync(file->number) ? 1 : failed_with_errno();
}

i32 CloseHandle(HANDLE handle)
{
    if (!handle || handle == INVALID_HANDLE) return 0;
    switch (kind_of(handle)) {
        case Kind::file:
        case Kind::thread:
        case Kind::event:
        case Kind::process:
            return take_out(handle, Kind::none) ? 1 : fail(ERROR_INVALID_HANDLE);
        default:
            return fail(ERROR_INVALID_HANDLE);
    }
}

u32 GetFileAttributesA(TEXT name)
{
    const std::string path = resolve(name);
    struct stat info;
    if (path.empty()) return FILE_MISSING;
    if (stat(path.c_str(), &info)) {
        fail(error_of_errno());
        return FILE_MISSING;
    }
    return S_ISDIR(info.st_mode) ? FILE_FOLDER : FILE_PLAIN;
}

// The mode is ignored: 0 says that the name exists, not that it may be read or written.
int _access(TEXT name, int) { return GetFileAttributesA(name) == FILE_MISSING ? -1 : 0; }

i32 CopyFileA(TEXT from, TEXT to, i32 keep)
{
    const std::string source = resolve(from), target = source.empty() ? source : resolve(to, true);
    return target.empty() ? 0 : copy_machine_file(source, target, keep);
}

i32 DeleteFileA(TEXT name)
{
    const std::string path = resolve(name);
    if (path.empty()) return 0;
    if (is_open_company(path)) return fail(ERROR_NOT_ALLOWED);
    return !unlink(path.c_str()) ? 1 : failed_with_errno();
}

// rename works within one file system. Across two, the source is removed only after the copy is
// synced and has its final name.
i32 pf_replace(TEXT from, TEXT to)
{
    const std::string source = resolve(from), target = source.empty() ? source : resolve(to, true);
    if (target.empty()) return 0;
    if (is_open_company(source) || is_open_company(target)) return fail(ERROR_NOT_ALLOWED);
    if (!rename(source.c_str(), target.c_str())) return 1;
    if (errno != EXDEV) return failed_with_errno();
    return copy_machine_file(source, target, false) && !unlink(source.c_str());
}

// Lists the folder at once, so files that come or go later don't change the search. Returns 0, not
// INVALID_HANDLE, when nothing fits.
HANDLE FindFirstFileA(TEXT given, WIN32_FIND_DATAA* data)
{
    const std::string_view pattern = static_cast<const char*>(given);
    const size_t cut = pattern.find_last_of("\\/:");
    // The separator stays with the folder: "T:*.kav" becomes "T:" and "*.kav". Without one, cut +
    // 1 wraps from npos to 0 and the whole text is the pattern.
    const std::string folder = resolve(cut == pattern.npos ? "." : std::string(pattern.substr(0, cut + 1)));
    if (folder.empty()) return 0;
    auto search = std::make_shared<Search>();
    for (Entry& entry : entries_of(folder))
        if (!entry.folder && fits_pattern(entry.name, pattern.substr(cut + 1)))
            search->found.push_back(std::move(entry));
    if (!next_found(*search, data)) return 0;
    return add(std::move(search));
}

i32 FindNextFileA(HANDLE handle, WIN32_FIND_DATAA* data)
{
    const auto search = get<Search>(handle);
    return search ? next_found(*search, data) : 0;
}

i32 FindClose(HANDLE handle) { return close_handle<Search>(handle); }

u32 GetTempPathA(u32 size, BUF path)
{
    std::string name = name_of(settings().temp);
    if (!name.empty() && name.back() != '\\') name += '\\';
    return give_text(name, path, size);
}

// Here 0 means success. The folder number is ignored, and path needs room for 260 bytes.
i32 SHGetFolderPathA(HWND, i32, HANDLE, u32, BUF path)
{
    return give_text(name_inside(settings().documents), path, 260) ? 0 : 1;
}

i32 pf_file_info(TEXT name, u64* size, i64* changed)
{
    const std::string path = resolve(name);
    struct stat info;
    if (path.empty()) return 0;
    if (stat(path.c_str(), &info)) return failed_with_errno();
    if (size) *size = u64(info.st_size);
    if (changed) *changed = info.st_mtime;
    return 1;
}

u32 pf_settings_file(BUF path, u32 size) { return give_text(name_inside(settings().file), path, size); }
u32 pf_program_folder(BUF path, u32 size) { return give_text(name_inside(machine_folder_of_program()), path, size); }

// Keeps what stands before the first dot: "till.shop.lan" gives "till".
u32 pf_computer_name(BUF name, u32 size)
{
    char host[256] = "";
    gethostname(host, sizeof host - 1);
    return give_text(from_utf8(std::string_view(host).substr(0, std::string_view(host).find('.'))), name, size);
}

// A user without an entry in the account database is named by the number.
u32 pf_user_name(BUF name, u32 size)
{
    const passwd* user = getpwuid(getuid());
    return give_text(user ? from_utf8(user->pw_name) : std::to_string(getuid()), name, size);
}
