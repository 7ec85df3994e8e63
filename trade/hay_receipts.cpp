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

// The last line that still has the customer's own money, but for the one that the clerk is at; else one behind all others.
// What he takes too much there is missing on the first one.
u16 HayReceipt::line_for_rest(i64 missing)
{
    const LineRun run = p_.lines();
    // Behind an invoice the cursor has gone on to the next line, where nobody has typed an amount.
    const bool is_amount = pws->G_prompt >= run.first && pws->G_prompt <= run.last && pws->G_prompt != p_.p_SI;
    const u16 current = is_amount ? pws->G_fldlin : u16(0);
    for (u16 line = line_count(run); line; --line)
        if (line != current && cents_at(p_.p_NA, line) && is_rest(*this, line) && (missing < 0 || takes_rest(line)))
            return line;
    if (missing < 0 && current > 1 && keeps_money(*this, current) && cents_at(p_.p_NA, 1) + missing >= 0) return 1;
    const u16 next =
        u16(std::max(rllin(nullptr, p_.p_SI), fdlin(nullptr, p_.p_AM)) + 1);  // where a stack may wait for it
    begin_rest(next);
    return next;
}

}  // namespace trade::receipts
