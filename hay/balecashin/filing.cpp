// What a hay receipt does beside its money: deposits on stacks, and where money goes that no invoice takes.
#include "balecashin.h"
#include "../../trade/stacks.h"
#include "rec/stack.h"

using namespace trade;

namespace balecashin
{

// ---- Which lines of an invoice are paid

// "TK#502" in the words of a line is the number of a scale ticket.
PaidLines HayReceipt::pays_lines(u16 line) const
{
    constexpr std::string_view mark = "TK#";
    std::string words(ctext(text_of(receipts::started()->pmt.p_DS, line)).line());
    ucl(reinterpret_cast<uchar*>(words.data()));
    const size_t at = words.find(mark);
    const std::string behind = at == words.npos ? "" : words.substr(at + mark.size(), 19);
    return {behind.substr(0, behind.find(' ')), rlget(nullptr, stack_prompt, line)};
}

// ---- Deposits

void HayReceipt::touches(Touched& t) const
{
    Receipt::touches(t);
    t.prompt(stack_prompt);
}

bool HayReceipt::write_own()
{
    store_linked(block.record, rec::cr::stack, stack_prompt);
    if (!Receipt::write_own()) return false;
    const receipts::Prompts& p = receipts::started()->pmt;
    for (u16 line = 1; line <= rllin(nullptr, stack_prompt); ++line) {
        const DMA address = rlget(nullptr, stack_prompt, line);
        if (!address || rlget(nullptr, p.p_SI, line) || !cents_at(p.p_AM, line)) continue;
        Record stack;
        if (!hold_other(dbcur, address, stack)) return false;
        if (!stack) continue;
        const u16 place = u16(rllin(stack, rec::stack::deposits) + 1);
        rlput(stack, rec::stack::deposits, place, block.address);
        fdput(stack, rec::stack::deposit, place, std::to_string(cents_at(p.p_AM, line)).c_str());
        if (!rcwrt(dbcur, stack)) return false;
    }
    return true;
}

bool HayReceipt::take_back(Fate fate)
{
    std::set<DMA> named;
    for (u16 line = 1; line <= rllin(block.record, rec::cr::stack); ++line)
        named.insert(rlget(block.record, rec::cr::stack, line));
    named.erase(0);
    for (const DMA address : named) {
        Record stack;
        if (!hold_other(dbcur, address, stack)) return false;
        if (!stack) continue;
        for (u16 place = rllin(stack, rec::stack::deposits); place; --place) {
            const DMA receipt = rlget(stack, rec::stack::deposits, place);
            if (receipt && receipt != block.address) continue;
            rldel(stack, rec::stack::deposits, place);
            fddel(stack, rec::stack::deposit, place);
        }
        if (!rcwrt(dbcur, stack)) return false;
    }
    return Receipt::take_back(fate);
}

// ---- The rest of what was received

// The last line that still has the customer's own money, but for the one that the clerk is at: 0 = none. What he takes
// too much there is missing on the first one.
u16 HayReceipt::line_for_rest(i64 missing) const
{
    const receipts::Prompts& p = receipts::started()->pmt;
    const LineRun run = p.lines();
    const u16 current = pws->G_prompt >= run.first && pws->G_prompt <= run.last ? pws->G_fldlin : u16(0);
    for (u16 line = line_count(run); line; --line)
        if (line != current && cents_at(p.p_NA, line) && receipts::keeps_money(*this, line)) return line;
    return missing < 0 && current > 1 && receipts::keeps_money(*this, current) ? u16(1) : u16(0);
}

void HayReceipt::balance_lines(bool at_filing)
{
    cashin_static& b = *receipts::started();
    const receipts::Prompts& p = b.pmt;
    if (pws->G_prompt == p.p_RA && !at_filing) return;
    const i64 sum = total_of(p.p_NA), worth = worth_of_all(p.p_NA);
    put_cents(p.p_RT, 0, b.fixed_cr_amount ? cents_at(p.p_RA, 0) : sum, "0");
    if (!b.fixed_cr_amount) {
        put_cents(p.p_RA, 0, sum, "0");
        return set_worth(p.p_RA, 0, worth);
    }
    const i64 missing = cents_at(p.p_RA, 0) - sum;
    if (!missing || worth == worth_of(p.p_RA, 0)) return;
    u16 line = line_for_rest(missing);
    if (!line) {
        line = u16(line_count(p.lines()) + 1);
        set_line(p.p_DS, line, receipts::unapplied);
        set_account(p.p_IA, line, b.Rglcustgross);
    }
    const i64 left = cents_at(p.p_NA, line) + missing, discount = cents_at(p.p_DA, line);
    if (!left && !discount && !rlget(nullptr, p.p_SI, line)) return remove_line(p.lines(), line);
    for (const auto& [column, cents] : {std::pair{p.p_AM, left + discount}, {p.p_NA, left}}) {
        put_cents(column, line, cents);
        keep_worth(*this, column, line);
    }
}

bool HayReceipt::is_overspent() const
{
    const receipts::Prompts& p = receipts::started()->pmt;
    if (!receipts::started()->fixed_cr_amount || cents_at(p.p_RA, 0) <= 0) return false;
    for (u16 line = 1; line <= line_count(p.lines()); ++line)
        if (cents_at(p.p_NA, line) < 0 && receipts::keeps_money(*this, line)) return true;
    return false;
}

}  // namespace balecashin
