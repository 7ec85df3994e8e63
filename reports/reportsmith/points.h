// Records keep numbers without their points: 12.50 is 1250 beside 4 pieces, and 125000 as a price. People mean 12.50.
#pragma once
#include <functional>
#include "references.h"

struct Working {  // an expression that works with numbers, in a text that is marked
    size_t from = 0, to = 0;
    u32 decimals = 0;          // which the result has, but not its point
    bool is_worked = false;    // multiplied, divided, or added up from quantities
    bool is_repeated = false;  // an amount of the whole record is added to that of each of its lines
    std::string script;        // the same with the points where they belong
};

struct Kept {  // what is known of a reference
    u32 decimals = 0;
    bool is_day = false, is_text = false, is_quantity = false, is_known = false;
    bool is_of_line = false, is_of_whole = false;  // an amount
};

// The workings of a text, from left to right. What holds values that nobody knows the points of is left out.
std::vector<Working> workings_in(const std::string& marked, const std::function<Kept(std::pair<size_t, size_t>)>& kept);
