// A line that the clerk doubles by Ctrl+G or Ctrl+R. The screen would do so only after the totals are made, and by
// Ctrl+R in one column alone, whose values then stand beside other lines.
#pragma once
#include "kept.h"

#pragma GCC visibility push(default)
namespace document
{

bool wants_double(PWS* pws, const LineRun& run);  // of the line with the cursor; the screen leaves that to the caller
bool only_moves_lines(const PWS* pws);            // a line is opened or doubled, and nothing was typed before
bool double_in_list(const Kept& m);               // the same at once, where its columns are no run
// Into a new line below it, or anywhere below, without what has happened to the old one.
void double_columns(const kept_static& block, const LineRun& run, u16 line);
void copy_columns(const kept_static& block, const LineRun& run, u16 line, u16 fresh);

}  // namespace document
#pragma GCC visibility pop
