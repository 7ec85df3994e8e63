// Prompts of our own kinds, beside the attributes of controls.h.
#pragma once
#include "types.h"

constexpr u64 PAH_CODE = 0x20000000ull << 32;  // as the report designer's: a brace is a sign, no markup
constexpr u64 PAH_YEAR = 0x40000000ull << 32;  // of a harvest, say: 26 is 2026, as in dates
