// The forms of a company: texts that print one document, with the program around them that every form needs.
#pragma once
#include "types.h"
#include <string>
#include <vector>

void build_forms(u16 dbcur, const std::vector<std::string>& folders);
void build_lists(u16 dbcur, const std::vector<std::string>& folders, const std::string& output);
bool file_program(u16 dbcur, const std::string& name, const std::string& title, std::string text);
