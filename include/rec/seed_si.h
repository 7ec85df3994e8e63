// Sales invoices of the seed edition: the standard layout and these columns.
#pragma once
#include "item_si.h"

namespace rec::seed_si
{
using namespace rec::item_si;

// Fields
constexpr int quantity = 6;                    // by line, decimal text; quantity shipped; empty = 1
constexpr int cost_entry = 12;                 // by line, number; journal line of the cost
constexpr int unit = 32, package = 34;         // by line; unit letter, package
constexpr int pls_mark = 47, pls_factor = 49;  // by line, 4 implied decimals; pure-live-seed mark and factor

constexpr int moved = 65;  // by line; quantity in stock and 13 amounts, split by 254: what the line did
// Relations
constexpr int variety = 2, lot = 8;  // by line; variety; lot (standard: serial)
constexpr int later_costs = 16;      // links GJ; what seed costs more, or less, since this was corrected
}  // namespace rec::seed_si
