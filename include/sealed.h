// Secrets that the system must be able to say again, such as a card processor's password.
#pragma once
#include "platform.h"

#pragma GCC visibility push(default)
extern "C" {
// Sealed, a text can only be read by this account on this computer. False: it could not be done, and "to" is empty.
bool pf_seal(TEXT text, BUF to, u32 size);
bool pf_unseal(TEXT sealed, BUF to, u32 size);
// What this computer needs itself, from secrets.ini beside its settings. One that was typed there in clear is sealed.
void krt_own_secret(TEXT section, TEXT key, BUF to, u32 size);

// A partner's address among somebody's e-mail lines, "FTP://server,user,password", is filed with "*" for its password,
// which stands with those of the settings. False: it could not be kept there.
bool take_out_partner_passwords(struct MMD* name);
bool partner_password(u16 dbcur, TEXT server, TEXT user, BUF to, u32 size);  // false: this computer doesn't know it
}
#pragma GCC visibility pop
