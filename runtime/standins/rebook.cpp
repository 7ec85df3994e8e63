// Balances of past days.
#include "exports.h"

// Gives an account's balance on a day, or 0 without an account; other is set to 0.
void get_gl_bal(u16, u16, DMA account, DMA, DMA, u16 day, doubleint* balance, doubleint* other)
{
    if (balance) *balance = account ? krt_balance_on(krt_pws()->G_dbapl, account, day) : 0;
    if (other) *other = 0;
}

static const krt_export table[] = {SERVICE(101, get_gl_bal)};
EXPORTS("rebook", 170, 170, table)
