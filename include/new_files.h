// Names of files that several stations pick in one folder.
#pragma once
#include "platform.h"

#pragma GCC visibility push(default)
// Makes an empty file, unless there is one of that name: also one that another station makes at the same moment.
i32 pf_new_file(TEXT name);
#pragma GCC visibility pop
