// Which lines of an invoice a receipt pays, and deposits on stacks.
#include "balecashin.h"
#include "../../document/proposals.h"
#include "../../trade/stacks.h"
#include "rec/doc.h"
#include "rec/stack.h"

using namespace trade;

namespace balecashin
{

// ---- Which lines of an invoice are paid

Loads BaleReceipt::pays_for(u16 line) const
{
    return loads_named(text_in(nullptr, BaleReceipt::started()->pmt.p_DS, line), rlget(nullptr, stack_prompt, line));
}

// Null: the money finds something to pay there.
static const char* why_nothing(const Invoice& invoice, const Loads& wanted, i64 money)
{
    if (!has_load(invoice, wanted)) return " has no ";
    const i64 total = invoice.total(), open = open_on_loads(invoice, wanted, total - invoice.paid());
    const bool comes_back = (money < 0) != (total < 0), is_open = open && (open < 0) == (total < 0);
    return comes_back || is_open ? nullptr : " is already paid for ";
}

// A ticket typed wrong, or one that is paid, would leave the invoice open, and its money with the customer. Asked about;
// true: not wanted.
bool BaleReceipt::pays_nothing(Fate fate)
{
    const char* const verb = fate == Fate::unvoided ? "unvoid" : "file";
    const bool pays_anew = fate == Fate::unvoided || !block.record || !pays_as_filed();
    for (u16 line = 1; pays_anew && line <= rllin(nullptr, p_.p_SI); ++line) {
        const Loads wanted = pays_for(line);
        const i64 money = wanted.are_all() ? 0 : worth_of(p_.p_AM, line);
        const Invoice invoice = money ? without_own_payment(*this, rlget(nullptr, p_.p_SI, line)) : Invoice();
        const char* const why = invoice ? why_nothing(invoice, wanted, money) : nullptr;
        if (!why) continue;
        const std::string what = wanted.ticket.empty() ? "hay from this stack" : "ticket " + wanted.ticket;
        if (user_agrees(("?Invoice " + number_of(invoice) + why + what + " - " + verb + " anyway").c_str())) continue;
        go_to(pws, wanted.ticket.empty() ? stack_prompt : p_.p_DS, line);
        return true;
    }
    return false;
}

// It only says which part of one is paid.
bool BaleReceipt::names_ticket_alone()
{
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AM); ++line) {
        const std::string ticket = pays_for(line).ticket;
        if (ticket.empty() || rlget(nullptr, p_.p_SI, line) || !cents_at(p_.p_AM, line)) continue;
        if (user_agrees(("?Without its invoice nothing is paid of ticket " + ticket + " - file anyway").c_str()))
            return false;
        go_to(pws, p_.p_SI, line);
        return true;
    }
    return false;
}

bool BaleReceipt::refuses() { return HayReceipt::refuses() || names_ticket_alone() || pays_nothing(Fate::refiled); }

bool BaleReceipt::objects(Fate fate)
{
    return HayReceipt::objects(fate) || (fate == Fate::unvoided && pays_nothing(fate));
}

// ---- Deposits

// The stack of a deposit on file whose line names an invoice now: this one, or the next above. 0 = none.
DMA BaleReceipt::spent_deposit(u16 line) const
{
    for (; block.record && line; --line) {
        const u16 own = line_on_file(p_.p_NA, line);
        if (!own || rlget(block.record, rec::cr::document, own) || !rlget(nullptr, p_.p_SI, line)) continue;
        if (const DMA stack = rlget(block.record, rec::cr::stack, own)) return stack;
    }
    return 0;
}

// The stack said what the money was put down for, not that it pays the hay alone: hauling would stay open.
void BaleReceipt::placed(const Invoice&, u16 line)
{
    if (const DMA stack = spent_deposit(line); stack && rlget(nullptr, stack_prompt, line) == stack)
        set_link(stack_prompt, line, "", 0);
}

// What a load leaves of a deposit is still one, for the loads to come.
void BaleReceipt::begin_rest(u16 line)
{
    HayReceipt::begin_rest(line);
    if (const Record stack(rcred(dbcur, spent_deposit(u16(line - 1)))); stack)
        set_link(stack_prompt, line, text_in(stack, rec::stack::number).c_str(), stack->MMD_RCD->RCD_mlDMA);
}

// ... and no deposit on another stack that came with it.
bool BaleReceipt::takes_rest(u16 line) const
{
    const DMA spent = spent_deposit(pws->G_fldlin);
    return !spent || rlget(nullptr, stack_prompt, line) == spent;
}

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
