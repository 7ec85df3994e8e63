// Indexes in memory, of the workspace that made them.
#pragma once
#include <set>
#include "columns.h"

namespace books
{

struct Temporary {
    i32 word = 0;
    std::set<std::string> entries;  // turned key and position
};

}  // namespace books
