// Records as text: a line "file KEY", below it its slots by name.
//
//   ar SMITH                       // any word names the record to the others of this company
//       search_names   SMITH | JSMITH      lines are parted by |
//       credit_limit   500000
//       name           name SMITH          a link: file and word
//       flags          f_hold f_cash_only  bits by name
//       opened         [TODAY-30]          a date that keeps its distance from today
#pragma once
#include "source.h"
#include "types.h"

// Files the records of all files with this ending in the folder, and the singletons ("one company").
void build_records(u16 dbcur, const std::string& folder);
