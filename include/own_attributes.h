// Prompts of our own kinds, beside the attributes of controls.h.
#pragma once
#include "types.h"

constexpr u64 PAH_CODE = 0x20000000ull << 32;  // as the report designer's: a brace is a sign, no markup
// Days that nobody gives a year have one that suits them.
constexpr u64 PAH_PAST = 0x1000000ull << 32;  // the last such day: when a bank had cleared a check, say
constexpr u64 PAH_NEAR = 0x2000000ull << 32;  // that next to the last date, before or behind it: a plan begins with it
constexpr u64 PAH_BEHIND = 0x4000000ull << 32;  // the first one behind the date before it: the plan ends so
constexpr u64 PAH_AHEAD = 0x8000000ull << 32;   // the next one, or one just gone: when an order ships
constexpr u64 PAH_DATED = 0x800000ull << 32;    // of a document, which nobody dates half a year ahead
constexpr u64 PAH_DUE =
    PAH_BEHIND | PAH_NEAR;  // as behind, or just before it: a bill that is late may have today's date
constexpr u64 PAH_COMING = PAH_BEHIND | PAH_AHEAD;  // the next one, from today on: when a quote expires
// To which day a list goes: behind the one from which it does, or else as dated, up to the end of a month.
constexpr u64 PAH_LISTED = PAH_PAST | PAH_DATED;
constexpr u64 fits_its_year = PAH_PAST | PAH_NEAR | PAH_BEHIND | PAH_AHEAD | PAH_DATED;
constexpr u64 PAH_YEAR = 0x40000000ull << 32;  // of a harvest, say: 26 is 2026, as in dates
