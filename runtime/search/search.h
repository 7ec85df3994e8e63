// Search keys: how they are kept in SRH between the calls of a program.
//   k_type   key offered to the program at the last call, 0 = none
//   k_modif  its text stands for a name, an account or an item
//   mch_kc   where the offering goes on
//   mch_l    the last answer of mch
#pragma once
#include "pch.h"
#include "get.h"
#include "screen.h"

void take_offered(SRH* sr);
