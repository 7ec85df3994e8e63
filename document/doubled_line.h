// A line that the clerk doubles by Ctrl+G or Ctrl+R. The screen would do so only after the totals are made, and by
// Ctrl+R in one column alone, whose values then stand beside other lines.
#pragma once
#include "document.h"

#pragma GCC visibility push(default)
namespace document
{

bool wants_double(PWS* pws, const LineRun& run);    // of the line with the cursor; the screen leaves that to the caller
bool only_moves_lines(const PWS* pws);              // a line is opened or doubled, and nothing was typed before
bool double_in_list(PWS* pws);                      // the same at once, where its columns are no run
void double_columns(const LineRun& run, u16 line);  // into a new line below it
void copy_columns(const LineRun& run, u16 line, u16 fresh);  // into a new line anywhere below it

}  // namespace document
#pragma GCC visibility pop
