// A window that opens behind all others, and hidden: its user goes on typing where he is.
#pragma once
#include "types.h"

constexpr u32 WS_UNSEEN = 0x08000000;  // of pf_window, until it is shown
