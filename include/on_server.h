// Whether books are on a server: there each lock is asked for over a line, and some things are worth their while.
#pragma once
#include "workspace.h"

#pragma GCC visibility push(default)
extern "C" u32 krt_on_server(u16 dbcur);  // 1 = this company's books are on a server
#pragma GCC visibility pop
