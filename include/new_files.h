// Names of files that several stations pick in one folder, and files that strangers put there.
#pragma once
#include "platform.h"

#pragma GCC visibility push(default)
// Makes an empty file, unless there is one of that name: also one that another station makes at the same moment.
i32 pf_new_file(TEXT name);
i32 pf_new_folder(TEXT name);  // with those above it; nonzero also when it is there already
// Opens a plain file for reading: never what a link leads to, nor a pipe that waits for its writer.
HANDLE pf_open_plain(TEXT name);
#pragma GCC visibility pop
