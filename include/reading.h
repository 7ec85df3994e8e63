// Whether reading has failed: whoever would tell his user that something does not exist asks first.
#pragma once

#pragma GCC visibility push(default)
extern "C" unsigned krt_read_failed();  // 1 = something could not be read since the last commit: it may well exist
#pragma GCC visibility pop
