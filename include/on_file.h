// Whether what was read still stands.
#pragma once
#include "types.h"

#pragma GCC visibility push(default)
extern "C" {
bool krt_is_on_file(u16 dbcur, DMA address);
DMA krt_link_on_file(MMD* record, u16 relation, u16 line);  // null also when what it names was deleted since
u32 krt_reading(u16 dbcur);  // the same number again: nothing that others have written since was read in between
// How often anything had been committed, by any process, when this thread began to read. 0: it has changed some itself.
u64 krt_commits_read(u16 dbcur);
DMA krt_new_address(u16 dbcur);   // after those of all that was filed before; 0: the server doesn't answer
const char* krt_why_unwritten();  // what this thread could not write is not on the disk: it is full, say
}
#pragma GCC visibility pop
