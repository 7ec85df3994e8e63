// Statement forms: line n is form line n, text c column c (at most 24).
#pragma once

namespace rec::ff
{
constexpr int file = 12;

// Fields
constexpr int name = 1;
// letters; "&" accounts by name, "%" payment mode; bits 0x40000 zero suppression, 0x200000 roll-up rows, 0x1000000
// marked accounts only
constexpr int options = 3;
// lines; written by the run in memory
constexpr int head1_text = 4, head1 = 5, head2_text = 6, head2 = 7, head4_text = 60, head4 = 61, head8_text = 62,
              head8 = 63;
constexpr int size = 10;  // number; 4 or less / above 4
// text c; first empty column_def ends the columns. Grammar: "BALANCE", "MONTH", "YTD", or date "TO" date
constexpr int column_head = 14, column_flags = 17, column_formula = 18, column_def = 38;
// text n; account specification, line text, level, flag text (letters and "LEVEL k" parts), formula
constexpr int accounts = 19, text = 20, level = 21, line_flags = 24, formula = 25;
constexpr int type_filter = 34;                                       // text n; required "<" forbidden type letters
constexpr int reg_target = 35, reg_condition = 36, reg_formula = 37;  // register formulas
constexpr int column_kinds = 47, line_kinds = 48;                     // digits 0-7; transaction kinds kept
// profit-centre choice of column, line, form; empty or "(ALL)" = all
constexpr int column_pcs = 49, line_pcs = 50, form_pcs = 57;
constexpr int column_companies = 55, line_companies = 56;  // company numbers or "*"
constexpr int schedule = 67;                               // schedule name
}  // namespace rec::ff
