// Seed that a load brings may be in stock already: its bill has brought it, or a warehouse's file. Who types the load is asked.
#pragma once
#include <set>
#include <span>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// Seed may be billed before its truck comes: then the bill has brought it.
struct BilledAhead {
    std::set<std::string> bills;
    i64 quantity = 0;  // in stock, that no receiver has named
};
// vendors: empty, if nobody knows whose the load is. named: how much of it other lines of this receiver have named.
// order: on which it comes; seed of others isn't meant. load_day: tells bags apart, which have no lot.
BilledAhead billed_ahead(u16 dbcur, const SeedMove& load, const std::set<DMA>& vendors, DMA receiver, i64 named = 0,
                         DMA order = 0, u16 load_day = 0);
std::set<std::string> receivers_billed_ahead(u16 dbcur, DMA lot);
// A truck has told the order of seed that a bill had brought before.
bool was_counted_by_truck(u16 dbcur, DMA order, DMA stock, i64 quantity);
inline constexpr char came_with_bill[] = "S,T";       // codes of such a load: seed and cost are there from the bill
inline constexpr char counted_with_bill[] = "S,T,U";  // codes of one that its order has counted by the bill, too

// A load may be typed, and come with a warehouse's file, too. Answers the number of the receiver that has brought one like
// this the other way, some days before or after it. loads: all that come with it.
std::string came_otherwise(u16 dbcur, const SeedMove& load, std::span<const SeedMove> loads, u16 day, bool is_of_file,
                           DMA receiver);

}  // namespace seed
#pragma GCC visibility pop
