// Secrets that the system must be able to say again, such as a card processor's password.
#pragma once
#include "platform.h"

#pragma GCC visibility push(default)
extern "C" {
// Sealed, a text can only be read by this account on this computer. False: it could not be done, and "to" is empty.
bool pf_seal(TEXT text, BUF to, u32 size);
bool pf_unseal(TEXT sealed, BUF to, u32 size);
}
#pragma GCC visibility pop
