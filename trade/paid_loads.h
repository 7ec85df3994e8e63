// Sales of hay are paid load by load: each has a line on its invoice, which keeps what was paid of it. A payment says by a
// scale ticket or a stack which loads it is for, and keeps how much of its money has found something to pay.
#pragma once
#include "invoices.h"

#pragma GCC visibility push(default)
namespace trade
{

struct Loads {  // that a payment is for: those of a ticket or stack, or all
    std::string ticket = {};
    DMA stack = 0;

    bool are_all() const { return ticket.empty() && !stack; }
};
Loads loads_named(std::string words, DMA stack);  // "TK#502" in the words of a line is the number of a ticket
Loads loads_paid(MMD* payment, u16 line);         // by a line of a payment on file
bool has_load(const Invoice& invoice, const Loads& wanted);
i64 open_on_loads(const Invoice& invoice, const Loads& wanted, i64 open_on_all);

// Answers how much of the money the sale takes: the rest stays the customer's. What goes back has a minus. is_back: a payment
// is taken back, with its sign turned.
i64 pay_loads(const Invoice& sale, i64 cents, const Loads& wanted, bool is_back = false);
void forget_paid_loads(u16 dbcur, MMD* sale);  // it has become another's
// Money of a line of a payment on file, as its entry has it, that found no load to pay.
i64 untaken_by(const Filed& payment, u16 line);

}  // namespace trade
#pragma GCC visibility pop
