// What hardly ever happens: closed months, funds, serial numbers, other currencies.
#pragma once
#include "clerk.h"

std::string corners();  // what went wrong; empty = nothing
