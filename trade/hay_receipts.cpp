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

// The last line that still has the customer's own money, but for the one that the clerk is at: 0 = none. What he takes
// too much there is missing on the first one.
u16 HayReceipt::line_for_rest(i64 missing) const
{
    const LineRun run = p_.lines();
    // Behind an invoice the cursor has gone on to the next line, where nobody has typed an amount.
    const bool is_amount = pws->G_prompt >= run.first && pws->G_prompt <= run.last && pws->G_prompt != p_.p_SI;
    const u16 current = is_amount ? pws->G_fldlin : u16(0);
    const auto is_rest = [&](u16 line) {  // which is income as long as nobody is named
        return is_left_over(*this, line) ||
               (!rlget(nullptr, p_.p_SI, line) && cmpb(text_of(p_.p_DS, line), unapplied) == 0);
    };
    for (u16 line = line_count(run); line; --line)
        if (line != current && cents_at(p_.p_NA, line) && is_rest(line) && (missing < 0 || takes_rest(line)))
            return line;
    return missing < 0 && current > 1 && keeps_money(*this, current) && cents_at(p_.p_NA, 1) + missing >= 0 ? u16(1)
                                                                                                            : u16(0);
}

void HayReceipt::balance_lines(bool at_filing)
{
    if (pws->G_prompt == p_.p_RA && !at_filing) return;
    const i64 sum = total_of(p_.p_NA), worth = worth_of_all(p_.p_NA);
    put_cents(p_.p_RT, 0, own_.fixed_cr_amount ? cents_at(p_.p_RA, 0) : sum, "0");
    if (!own_.fixed_cr_amount) {
        put_cents(p_.p_RA, 0, sum, "0");
        return set_worth(p_.p_RA, 0, worth);
    }
    const i64 missing = cents_at(p_.p_RA, 0) - sum;
    if (!missing || worth == worth_of(p_.p_RA, 0)) return;
    u16 line = line_for_rest(missing);
    if (!line) {
        line = u16(std::max(rllin(nullptr, p_.p_SI), fdlin(nullptr, p_.p_AM)) + 1);  // where a stack may wait for it
        begin_rest(line);
    }
    const i64 left = cents_at(p_.p_NA, line) + missing, discount = cents_at(p_.p_DA, line);
    if (!left && !discount && !rlget(nullptr, p_.p_SI, line)) return remove_line(p_.lines(), line);
    for (const auto& [column, cents] : {std::pair{p_.p_AM, left + discount}, {p_.p_NA, left}}) {
        put_cents(column, line, cents);
        keep_worth(*this, column, line);
        note_proposed(column, line);
    }
}

// It stands on any line here: what came stays what it was when that names its invoice later.
bool HayReceipt::keeps_rest() const
{
    for (u16 line = 1; line <= line_count(p_.lines()); ++line)
        if (cents_at(p_.p_NA, line) > 0 && keeps_money(*this, line)) return true;
    return false;
}

bool HayReceipt::is_overspent() const
{
    if (!own_.fixed_cr_amount || cents_at(p_.p_RA, 0) <= 0) return false;
    for (u16 line = 1; line <= line_count(p_.lines()); ++line)
        if (cents_at(p_.p_NA, line) < 0 && is_left_over(*this, line)) return true;
    return false;
}

}  // namespace trade::receipts
