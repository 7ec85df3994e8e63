// What is written in the background, for a screen that goes on.
#pragma once
#include "types.h"

#pragma GCC visibility push(default)
// The calling workspace goes on with a lock that another one of this process has. It counts once from then on.
extern "C" void krt_take_lock_from(PWS* owner, u16 dbcur, DMA address);
#pragma GCC visibility pop
