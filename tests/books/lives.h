#pragma once
#include <string>
#include "host.h"

std::string life(u32 seed, bool aloud);  // of one item under each way of costing: what isn't as if typed right at first
