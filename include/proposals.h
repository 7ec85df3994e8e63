// Beside each column of a list stands who has said what is there (document/proposals.h). It moves, doubles and goes with
// its line. So does, as a link, which line on file it is; one that is doubled is a new one.
#pragma once
#include "types.h"

constexpr u16 proposals_of(u16 column) { return u16(column + 1000); }
constexpr char said_by_typing = '\x01';
