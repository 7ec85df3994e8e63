// What is still to come of a line of an order.
#pragma once
#include <algorithm>
#include <map>
#include "../document/kept.h"

namespace trade
{

// What has come of a line, or gone, is kept as what is still open of it, and what came beyond that. Both have the sign of
// what was ordered, which is below nothing where goods are to come back. Beyond it is below nothing, too, once some came
// back and the document that had brought them is void.
struct OrderRest {
    i64 open, beyond;
};
constexpr OrderRest rest_of(i64 ordered, i64 came)
{
    const i64 open = std::clamp<i64>(ordered - came, std::min<i64>(ordered, 0), std::max<i64>(ordered, 0));
    return {open, came - (ordered - open)};
}
constexpr i64 came_of(i64 ordered, const OrderRest& rest) { return ordered - rest.open + rest.beyond; }

// What each document took of a line, which is what it gives back. One that has ended is kept with nothing: when it comes
// back, its lines are still known.
using DrawnBy = std::map<DMA, i64>;
#pragma GCC visibility push(default)
DrawnBy drawn_by(MMD* order, int field, u16 line);
void put_drawn_by(MMD* order, int field, u16 line, const DrawnBy& drawn);
#pragma GCC visibility pop

}  // namespace trade
