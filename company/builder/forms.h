// The forms of a company: texts that print one document, with the program around them that every form needs.
//
//   form  IAT173 "Purchase orders"     name, by which screens and people start it, and title of its launch screen
//   of    PO by NUMBER                 the documents, and the order in which they are read; void ones are passed over
//   right 2 26                         area whose right its user needs: 1 accounts, 2 vendors, 3 customers, 4 goods,
//                                      5 employees, 12 jobs; and in it the function of those who make such documents
//   ask   36 "Up to" date "..." "help" one more question behind the range: text, letter, date, day (a date that can't
//                                      be left out) or yes_no; its first answer as an expression. asked(4) is the value
//                                      of number 36, asked_text(4) its text
//   with  goods                        sections that several forms share, from goods.part
//   screen NAME                        a launch screen of its own; "at once": none, it prints where its caller points
//   sheet letter                       60 lines of 75 columns; labels: 3 by 10, each behind "call next_label"
//
// Behind an empty line follows what prints one document, in the report language: "this" is its address. Sections "head"
// and "foot" stand on every sheet. reports/paper/paper.h lists what forms can ask about documents.
#pragma once
#include "types.h"
#include <string>
#include <vector>

// "names" is the database whose files and fields they name.
void build_forms(u16 dbcur, u16 names, const std::vector<std::string>& folders);
bool is_revised(const std::string& report_file);
void build_lists(u16 dbcur, u16 names, const std::vector<std::string>& folders, const std::string& output);
bool file_program(u16 dbcur, const std::string& name, const std::string& title, std::string text);
