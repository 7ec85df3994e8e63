// Which lines of an invoice a receipt pays, and deposits on stacks.
#include "balecashin.h"
#include "../../trade/stacks.h"
#include "rec/stack.h"

using namespace trade;

namespace balecashin
{

// ---- Which lines of an invoice are paid

// "TK#502" in the words of a line is the number of a scale ticket.
PaidLines BaleReceipt::pays_lines(u16 line) const
{
    constexpr std::string_view mark = "TK#";
    std::string words(ctext(text_of(BaleReceipt::started()->pmt.p_DS, line)).line());
    ucl(reinterpret_cast<uchar*>(words.data()));
    const size_t at = words.find(mark);
    const std::string behind = at == words.npos ? "" : words.substr(at + mark.size(), 19);
    return {behind.substr(0, behind.find(' ')), rlget(nullptr, stack_prompt, line)};
}

// A ticket typed wrong would leave the invoice open, and its money with the customer. Asked about; true: not wanted.
bool BaleReceipt::pays_nothing(u16 line)
{
    const PaidLines wanted = pays_lines(line);
    const Invoice invoice = read_invoice(*this, rlget(nullptr, p_.p_SI, line));
    if (!invoice || !cents_at(p_.p_AM, line) || has_line_for(invoice, wanted)) return false;
    const std::string what = wanted.ticket.empty() ? "hay from this stack" : "ticket " + wanted.ticket;
    if (user_agrees(("?Invoice " + number_of(invoice) + " has no " + what + " - file anyway").c_str())) return false;
    go_to(pws, wanted.ticket.empty() ? stack_prompt : p_.p_DS, line);
    return true;
}

bool BaleReceipt::refuses()
{
    if (HayReceipt::refuses()) return true;
    for (u16 line = 1; line <= rllin(nullptr, p_.p_SI); ++line)
        if (pays_nothing(line)) return true;
    return false;
}

// ---- Deposits

bool BaleReceipt::write_own()
{
    if (!HayReceipt::write_own()) return false;
    for (u16 line = 1; line <= rllin(nullptr, stack_prompt); ++line) {
        const DMA address = rlget(nullptr, stack_prompt, line);
        if (!address || rlget(nullptr, p_.p_SI, line) || !cents_at(p_.p_AM, line)) continue;
        Record stack;
        if (!hold_other(dbcur, address, stack)) return false;
        if (!stack) continue;
        const u16 place = u16(rllin(stack, rec::stack::deposits) + 1);
        rlput(stack, rec::stack::deposits, place, block.address);
        fdput(stack, rec::stack::deposit, place, std::to_string(cents_at(p_.p_AM, line)).c_str());
        if (!rcwrt(dbcur, stack)) return false;
    }
    return true;
}

bool BaleReceipt::take_back(Fate fate)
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
    return HayReceipt::take_back(fate);
}

}  // namespace balecashin
