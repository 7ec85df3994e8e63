// Customers of the seed edition: the standard layout, in which some slots mean something else.
#pragma once
#include "ar.h"

namespace rec::seed_customer
{
using namespace rec::ar;

// Fields
// lines, 4 implied decimals, lines, 4 implied decimals, lines; allocation of a variety: quantities in the unit
constexpr int allocated = 28, shipped = 29, alloc_unit = 30;
constexpr int zone_trait = 46, zone = 39;  // lines, parallel; the customer's zone for a trait

// Relations
constexpr int alloc_variety = 7;  // links; variety of the allocation line
}  // namespace rec::seed_customer
