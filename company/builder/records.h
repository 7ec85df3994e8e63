// Records as text: a line "file KEY", below it its slots by name.
//
//   ar SMITH                       // any word names the record to the others of this company
//       search_names   SMITH | JSMITH      lines are parted by |
//       credit_limit   500000
//       name           name SMITH          a link: file and word
//       flags          f_hold f_cash_only  bits by name
//       opened         [TODAY-30]          a date that keeps its distance from today
//       values.l_state CA                  one line, by number or by the name the layout gives it
//       user+3         text                a slot behind the named one
//       settings.more  A=1 | B=2           lines behind those that stand there
//       season         [YEAR] | [YEAR+1]   this year and the next one
//
// "^" parts pieces inside a line, "^^" what such a piece holds. Many alike stand in a table, whose first column also names the record:
//
//   table gl   number  description       type
//              1000    "Cash in bank"    f_cash
#pragma once
#include "source.h"
#include "types.h"

// A document also says what it posts; the journal and all balances follow from that. "post" keeps the number of its
// posting line in the named field, a line after the other; "-" = this line posts nothing.
//
//   pi P102
//       posted  [TODAY-20] name MILL       // behind it "paid", "out" (of the books), "second"
//       post    line          6000.10  10000
//       post    total_line    2000    -10000
//       void                               // filed, then voided
//
// "more gl 1000" goes on with a record that stands above.

// Files the records of all folders together, so that they may name one another.
void build_records(u16 dbcur, const std::vector<std::string>& folders);
