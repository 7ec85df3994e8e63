// Text files, line by line.
#include "guards.h"
#include "rec/registry.h"

// Reads text files through a buffer, by line or up to a searched text, writes lines, and lists
// folders. open makes a SEQ that owns its handle until sclose deletes it. sreadl and find share
// one position, start + at, so a search that succeeds leaves the next sreadl at the match. swritel
// writes straight to the handle, past the buffer. dir_first and dir_next share one search per
// thread, and GetRegistry stands apart from all this.
struct SEQ {
    HANDLE file = INVALID_HANDLE;
    uchar buffer[8192];
    u32 at = 0, filled = 0;
    i64 start = 0;  // place of the buffer in the file
    ~SEQ() { CloseHandle(file); }

    // start moves on by the old filled before the next read, so place() stays right: after a first
    // full buffer it goes from 0 to 8192.
    i32 next()  // -1 at the end
    {
        if (at == filled) {
            start += filled;
            at = filled = 0;
            if (!ReadFile(file, buffer, sizeof buffer, &filled, nullptr) || !filled) return -1;
        }
        return buffer[at++];
    }
    // Counts what was handed out, not what was read ahead into the buffer.
    i64 place() const { return start + at; }
    // The buffer must be emptied too, or next() would go on handing out characters from the old
    // place.
    void go_to(i64 place)
    {
        start = place;
        at = filled = 0;
        pf_seek(file, place, 0);
    }
};

struct seqfiles_static {  // an open file keeps its state in its SEQ
    u32 made;
};

void ini_G_seqfiles()
{
    PWS* pws = krt_pws();
    if (pws && !pws->sios)
        pws->sios =
            static_cast<seqfiles_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(seqfiles_static)));
}

static SEQ* open(ctext name, u32 access, u32 how)
{
    const HANDLE file = CreateFileA(name, access, 0, nullptr, how, 0, 0);
    if (file == INVALID_HANDLE) return nullptr;
    SEQ* opened = new SEQ;
    opened->file = file;
    return opened;
}

SEQ* sopenr(ctext name) { return open(name, FILE_READ, FILE_MUST_EXIST); }
SEQ* sopenw(ctext name) { return open(name, FILE_READ | FILE_WRITE, FILE_EMPTY); }
void sclose(SEQ* file) { delete file; }

// line needs size + 1 bytes. A longer line is cut but read to its end, so the next call starts on
// the next line. An empty line gives 0, the end of the file -1; a last line without an end still
// counts.
i32 sreadl(SEQ* file, uchar* line, u32 size)
{
    if (line) *line = 0;
    if (!file || !line) return -1;
    i32 c = file->next();
    if (c < 0) return -1;
    u32 length = 0;
    for (; c >= 0 && c != '\n' && c != '\r'; c = file->next())
        if (length < size) line[length++] = uchar(c);
    // "\r\n" is one end and a lone '\r' is another, so a character after it that is no '\n' is
    // handed back. Even if next() has just filled the buffer, at is 1 and can step back.
    if (c == '\r') {
        const i32 after = file->next();
        if (after >= 0 && after != '\n') --file->at;
    }
    line[length] = 0;
    return i32(length);
}

// Answers the number of characters without the two of the line end: "first" puts 7 bytes and gives
// 5. An incomplete write gives -1.
i32 swritel(SEQ* file, ctext line)
{
    if (!file) return -1;
    std::string text(line.line());
    text += "\r\n";
    u32 put = 0;
    WriteFile(file->file, text.data(), u32(text.size()), &put, nullptr);
    return put == text.size() ? i32(put - 2) : -1;
}

// Looks from the current place on. A match leaves the file at its first character, so the same
// search finds it again until something is read; without one the old place is restored.
static i32 find(SEQ* file, ctext text, bool any_case)
{
    const std::string_view wanted = text.line();
    if (!file || wanted.empty()) return 0;
    const auto same = [any_case](uchar a, uchar b) {
        if (a == b || !any_case) return a == b;
        const uchar one[2] = {a, 0}, other[2] = {b, 0};
        return !cmpbn(one, other);
    };
    const i64 before = file->place();
    std::string seen;  // the last characters, as many as are wanted
    for (i32 c; (c = file->next()) >= 0;) {
        if (seen.size() == wanted.size()) seen.erase(0, 1);
        seen += char(c);
        if (seen.size() == wanted.size() && std::equal(seen.begin(), seen.end(), wanted.begin(),
                                                       [&](char a, char b) { return same(uchar(a), uchar(b)); })) {
            // place() is already behind the match: 8 characters found at 8189 leave it at 8197,
            // and 8 back is 8189.
            file->go_to(file->place() - i64(wanted.size()));
            return 1;
        }
    }
    file->go_to(before);
    return 0;
}

i32 sfind(SEQ* file, ctext text) { return find(file, text, false); }
i32 sfindn(SEQ* file, ctext text) { return find(file, text, true); }

u16 slookup(ctext name) { return _access(name, 0) == 0; }
// The 0 lets the copy replace a file that is already there.
i32 copyfile(ctext from, ctext to) { return CopyFileA(from, to, 0); }

// One search a thread.
struct Search {
    HANDLE search = INVALID_HANDLE;
    WIN32_FIND_DATAA found;
    ~Search() { end(); }
    // Resets the handle so that a second call closes nothing twice, and empties the name, which is
    // how callers see the end.
    void end()
    {
        if (search != INVALID_HANDLE) FindClose(search);
        search = INVALID_HANDLE;
        found.cFileName[0] = 0;
    }
    uchar* name() { return reinterpret_cast<uchar*>(found.cFileName); }
};
static thread_local Search folder;

// The name lies in the thread's search and is overwritten by the next call, so callers must copy
// what they keep.
uchar* dir_first(ctext pattern)
{
    folder.end();
    folder.search = FindFirstFileA(pattern, &folder.found);
    if (folder.search == INVALID_HANDLE) folder.found.cFileName[0] = 0;
    return folder.name();
}

uchar* dir_next()
{
    if (folder.search == INVALID_HANDLE || !FindNextFileA(folder.search, &folder.found)) folder.end();
    return folder.name();
}

u16 GetRegistry(u16 dbcur, DMA* entry, u32, DMA product, ctext key, u32)
{
    if (entry) *entry = 0;
    GBL* global = KRT_get_global();
    if (!dbcur) dbcur = get_thread_dbcur();
    // The slot is checked before it serves as an index into registryfile.
    if (!product || dbcur >= db_slots || !global->registryfile[dbcur]) return 0;
    // The index key is the product followed by the text; the zeroes fill the rest.
    uchar wanted[64] = {};
    std::memcpy(wanted, &product, sizeof product);
    keytext(key, wanted + sizeof product, 20);
    const DMA found = ixexac(dbcur, global->registryix1[dbcur], wanted);
    if (entry) *entry = found;
    return found != 0;
}
