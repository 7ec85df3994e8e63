// Purchase orders, on which the invoices for what was ordered draw. An order is closed once nothing is left to come, and
// open again when goods are given back to it.
#pragma once
#include <span>
#include "goods.h"

#pragma GCC visibility push(default)
namespace document
{

// Keeps the order in the lists of its items and of their serial numbers, lots and places, or takes it out. False: one of
// them could not be written, and the user knows why.
bool list_in_goods(u16 dbcur, MMD* order, bool listed);

// All goods of one invoice, line by line as they stand there.
enum class Drawn {
    refused,  // the user knows why, and nothing may be filed
    partly,   // more is to come
    wholly
};
Drawn take_from_order(u16 dbcur, DMA order, std::span<const Goods> invoiced, u16 day);  // day 0: as it was
bool give_back_to_order(u16 dbcur, DMA order, std::span<const Goods> invoiced);

}  // namespace document
#pragma GCC visibility pop
