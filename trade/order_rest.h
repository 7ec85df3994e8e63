// What is still to come of a line of an order.
#pragma once
#include <algorithm>
#include <map>
#include "../document/kept.h"

namespace trade
{

// What has come of a line of an order, or gone, is kept; what is open of it follows, and what came beyond it. Neither is
// below nothing, but where goods are to come back: those count as less than nothing.
struct OrderRest {
    i64 open, beyond;
};
constexpr OrderRest rest_of(i64 ordered, i64 came)
{
    const i64 left = ordered - came;
    return ordered < 0 ? OrderRest{std::min<i64>(left, 0), 0}
                       : OrderRest{std::max<i64>(left, 0), std::max<i64>(-left, 0)};
}

// What each document took of a line, which is what it gives back. One that has ended is kept with nothing: when it comes
// back, its lines are still known.
using DrawnBy = std::map<DMA, i64>;
#pragma GCC visibility push(default)
DrawnBy drawn_by(MMD* order, int field, u16 line);
void put_drawn_by(MMD* order, int field, u16 line, const DrawnBy& drawn);
#pragma GCC visibility pop

}  // namespace trade
