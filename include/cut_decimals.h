// Of .075 a field with two decimals takes .07. Who has typed more is known until the next field is typed in.
#pragma once
#include "types.h"

constexpr u16 ED_CUT_DECIMALS = 0x8000;  // beside the other states of the field editor, in l_flag
