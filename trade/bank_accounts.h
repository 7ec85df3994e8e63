// The bank accounts that a check or receipt offers. Each has a place in the list of its screen, and checks of its own.
#pragma once
#include "../document/posted.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// The list names accounts as they came with the company: a firm's own numbers take the places of those that are gone, and
// another usual bank takes the first one.
void renew_bank_accounts(u16 dbcur, u16 prompt, const GL& usual);
u16 place_of_bank_account(u16 prompt, const GL& account);  // 0 = it isn't listed

}  // namespace trade
#pragma GCC visibility pop
