// Where the columns of a sales order stand on its screen.
#pragma once
#include "types.h"

namespace partners
{

namespace prompt
{
enum : u16 {
    order = 9,
    ordered_on,
    date,
    wanted = 13,
    customer = 14,
    ship_to = 17,
    salesman = 18,
    their_order = 20,
    ordered_by = 21,
    reference = 23,
    fo = 25,
    ship_via = 26,
    flags = 28,
    note = 34,
    item = 38,
    quantity = 42,
    open = 43,
    description = 44,
    price = 46,
    freight = 47,
    nursery = 53,
    ship_from = 54,
    cross_dock = 55,
    second = 56,
    agreed_freight = 70,  // for one, as the two behind it
    agreed_price,
    agreed_broker
};
}

}  // namespace partners
