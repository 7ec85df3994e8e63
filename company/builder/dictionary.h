// The report dictionary of a company, made from dictionary.txt and the record layouts: one record a variable.
#pragma once
#include "types.h"
#include <string>
#include <vector>

void build_dictionary(u16 dbcur, const std::vector<std::string>& paths);
