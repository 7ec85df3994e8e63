// Beside each column of a list stands who has said what is there (document/proposals.h). It moves, doubles and goes with
// its line. So does, as a link, which line on file it is; one that is doubled is a new one.
#pragma once
#include "types.h"

constexpr u16 proposals_of(u16 column) { return u16(column + 1000); }
constexpr char said_by_typing = '\x01';

#pragma GCC visibility push(default)
// What is taken now changes a line further up: somebody goes on where he had left off, and not along that line.
extern "C" bool puts_line_right();
// The column of this line that Enter has gone past last, and left empty; 0 for none.
extern "C" u16 left_empty();
// In that column, from that line on. The cursor leads back, and a click leads, to what was meant.
extern "C" void lines_moved(u16 column, u16 from, int by);
#pragma GCC visibility pop
