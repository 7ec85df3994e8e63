// Sales of hay are paid load by load: each has a line on its invoice, which keeps what was paid of it. What a payment did to
// them stands with it, so that just that is taken back.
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
bool has_load(const Invoice& invoice, const Loads& wanted);
i64 open_on_loads(const Invoice& invoice, const Loads& wanted, i64 open_on_all);

struct PaidLoad {
    u16 line;  // of the invoice; 0: what is owed beside its loads, as tax
    i64 cents;
};
std::vector<PaidLoad> pay_loads(const Invoice& invoice, i64 amount, const Loads& wanted);
void unpay_loads(const Invoice& invoice, std::span<const PaidLoad> loads);
void forget_paid_loads(u16 dbcur, MMD* sale);  // it has become another's
i64 cents_paid(std::span<const PaidLoad> loads);
std::string paid_in_words(std::span<const PaidLoad> loads);  // as the payment keeps them
std::vector<PaidLoad> paid_loads_in(ctext words);
// Money of a line of a payment on file, as its entry has it, that found no load to pay: it stays the customer's.
i64 untaken_by(const Filed& payment, u16 line);

}  // namespace trade
#pragma GCC visibility pop
