// Names of files that several stations pick in one folder.
#pragma once
#include "platform.h"

#pragma GCC visibility push(default)
// Makes an empty file, unless there is one of that name: also one that another station makes at the same moment.
i32 pf_new_file(TEXT name);
i32 pf_new_folder(TEXT name);  // with those above it; nonzero also when it is there already
#pragma GCC visibility pop
