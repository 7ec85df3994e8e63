// Journal entries by the account that they are on.
#pragma once
#include "data.h"

#pragma GCC visibility push(default)
extern "C" {
// The entries on an account, at most so many, in the order of filing; answers how many.
u32 krt_entries_on(u16 dbcur, DMA account, DMA* entries, u32 size);
}
#pragma GCC visibility pop
