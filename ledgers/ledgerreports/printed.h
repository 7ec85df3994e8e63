// What the printed statement asks, line by line, of the report language.
#pragma once
#include "types.h"

#pragma GCC visibility push(default)
extern "C" {
// Makes the statement of a form up to the end of a day. Answers how many lines it has on paper; 0: the user knows why.
// Profit centres: "100 TO 199", "" = whatever was booked. Others, whose figures are added: "C:\\NORTH,C:\\SOUTH"
i16 statement(DMA form, u16 day, ctext centres, ctext others);
const char* statement_line(i16 line);
const char* statement_heads(void);   // of the columns
i16 statement_is_wide(void);         // more columns than an upright sheet has room for
const char* statement_period(void);  // "12/01/2026 to 12/31/2026"
u16 statement_day(void);             // today, or the last day of a period that is over
}
#pragma GCC visibility pop
