// What hardly ever happens: closed months, funds, serial numbers, other currencies; and filing in the background.
#pragma once
#include "clerk.h"

std::string corners();  // what went wrong; empty = nothing
std::string background();
std::string seed_corners();    // of a seed house
std::string first_settings();  // of a company and an installation without any
