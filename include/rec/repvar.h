// The report dictionary: what a report may call the fields, relations and values of a file.
#pragma once

namespace rec::repvar
{
constexpr int file = 2;

constexpr int file_name = 1, variable = 2;
constexpr int targets = 3;  // lines; relation: reference texts with " OF " and the target file
// script texts; may hold "$FIELD$", "($SUBFIELD$)", "(multi)", "(multi*2)"
constexpr int expansion = 5, end_test = 11, hot_spot = 12, hot_screen = 13;
constexpr int title = 6, mask = 7, description = 9;
constexpr int multi = 8;          // multi-line unless empty or "N..."
constexpr int slot = 14;          // where the record holds it: "F12", "R3", "B8:2"
constexpr int declarations = 10;  // lines; needed by the expansion
constexpr int file_title = 15;    // what people call the file: "Customers"
constexpr int quantity = 16;      // "Y": a text that holds a number

constexpr int type = -2, type_w = 2;
constexpr int t_byte = 1;
constexpr int t_word = 2;
constexpr int t_lword = 3;
constexpr int t_doubleint = 4;
constexpr int t_float = 5;
constexpr int t_double = 6;
constexpr int t_buffer = 7;
constexpr int t_string = 8;
constexpr int t_date = 10;
constexpr int t_relation = 11;

constexpr int flags = -4, flags_w = 2;
constexpr int f_in_force = 0x1;
constexpr int f_hidden = 0x2;  // older copy
}  // namespace rec::repvar
