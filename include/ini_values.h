// Several values of an ini file in one step: each change replaces the whole file, and waits for the disk.
#pragma once
#include "platform.h"
#include <span>

struct IniValue {
    const char *key, *value;
};
#pragma GCC visibility push(default)
i32 pf_write_values(TEXT section, std::span<const IniValue> values, TEXT file);
#pragma GCC visibility pop
