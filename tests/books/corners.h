// What hardly ever happens: closed months, funds, serial numbers, other currencies; and filing in the background.
#pragma once
#include "../../company/builder/clerk.h"

std::string corners();  // what went wrong; empty = nothing
// Of programs and their screens: also those that were never started there, or were left. Nothing may happen.
using Programs = std::vector<std::pair<const char*, const char*>>;
std::string every_function(const Programs& programs);
std::string background();
std::string seed_corners();    // of a seed house
std::string first_settings();  // of a company and an installation without any
std::string renamed_user();    // the first of them
