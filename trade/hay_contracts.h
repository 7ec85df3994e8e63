// Contracts of the hay brokerage: what was paid on them for hay, and for hauling it.
#pragma once
#include "owed_parts.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

DMA contract_of(u16 dbcur, DMA purchase);  // 0 = none
// The part of a purchase that a check has paid, or that it no longer has when the cents are negative. False: somebody
// has the contract, and was named.
bool change_contract(u16 dbcur, MMD* purchase, const OwedPart& part, i64 cents, DMA check);
// A purchase that is deleted was no hay of the contract: its checks paid for nothing in particular.
bool leave_contract(u16 dbcur, MMD* purchase);

}  // namespace trade
#pragma GCC visibility pop
