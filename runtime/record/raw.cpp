// Files of bytes, and the blocks that root workspaces ask for.
#include "books.h"

struct record_static {  // the library keeps its state a thread and a company, none a workspace
    u32 made;
};

void ini_G_record()
{
    PWS* pws = krt_pws();
    if (pws && !pws->rcds)
        pws->rcds = static_cast<record_static*>(HeapAlloc(pws->heap_handle, HEAP_ZERO_MEMORY, sizeof(record_static)));
}

HANDLE open_file(ctext name, u32 mode)
{
    const bool port = mode & 32, make = mode & 4;
    const u32 access = port ? FILE_READ | FILE_WRITE : make ? FILE_READ | FILE_WRITE : FILE_READ;
    return CreateFileA(name, access, mode & 16, nullptr, make && !port ? FILE_EMPTY : FILE_MUST_EXIST, 0, 0);
}

i32 read_file(HANDLE file, void* buffer, u32 bytes)
{
    u32 got = 0;
    return ReadFile(file, buffer, bytes, &got, nullptr) ? i32(got) : -1;
}

i32 write_file(HANDLE file, const void* buffer, u32 bytes)
{
    u32 put = 0;
    const i32 done = WriteFile(file, buffer, bytes, &put, nullptr);
    return done || put ? i32(put) : -1;
}

i64 lseek_file(HANDLE file, i64 place, u32 from) { return pf_seek(file, place, from); }

i32 truncate_file(HANDLE file) { return pf_seek(file, 0, 0) == 0 && SetEndOfFile(file); }

i32 delete_file(ctext name) { return DeleteFileA(name); }

// A value that begins like a command is data like any other.
void ststs(ctext) {}
