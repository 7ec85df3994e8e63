// Shared by the files of the dispatcher.
#pragma once
#include "workspace.h"
#include "guards.h"
#include "screen.h"

const krt_export* find_export(const krt_library* library, std::string_view name);  // letter case ignored
const krt_export* find_export(const krt_library* library, u16 ordinal);
