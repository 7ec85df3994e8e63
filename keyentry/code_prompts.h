// Prompts that hold code, as the report designer's do: a brace in them is a sign, no markup.
#pragma once
#include "types.h"

constexpr u64 PAH_CODE = 0x20000000ull << 32;  // beside the attributes of controls.h
