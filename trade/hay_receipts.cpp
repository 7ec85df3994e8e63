// Stacks on the lines of receipts, and where money goes that no invoice takes.
#include "hay_receipts.h"
#include "stacks.h"
#include "../document/proposals.h"

namespace trade::receipts
{

void HayReceipt::show_own()
{
    show_linked(dbcur, block.record, rec::cr::stack, p_.p_SK);
    Receipt::show_own();
    note_filed_lines(p_.p_NA);
}

void HayReceipt::touches(Touched& t) const
{
    Receipt::touches(t);
    t.prompt(p_.p_SK);
}

bool HayReceipt::write_own()
{
    store_linked(block.record, rec::cr::stack, p_.p_SK);
    return Receipt::write_own();
}

// ---- The rest of what was received

// The last line that still has the customer's own money, but for the one that is being typed; else one behind all others.
u16 HayReceipt::line_for_rest()
{
    for (u16 line = line_count(p_.lines()); line; --line)
        if (line != line_typed() && cents_at(p_.p_NA, line) && is_rest(line) && takes_rest(line)) return line;
    const u16 next =
        u16(std::max(rllin(nullptr, p_.p_SI), fdlin(nullptr, p_.p_AM)) + 1);  // where a stack may wait for it
    begin_rest(next);
    return next;
}

}  // namespace trade::receipts
