// The screen of hay receipts: its prompts, and the stacks on its lines.
#include "balecashin.h"
#include "../../trade/stacks.h"
#include "rec/company.h"
#include "rec/hay_si.h"
#include "rec/name.h"
#include "rec/stack.h"

using namespace trade;

namespace balecashin
{

// Runs the screen on which hay receipts are entered. ini prepares the shared receipt state and
// hands over the prompts, and look_up sends the stack prompt to enter_stack and all others to
// Receipt. A stack chosen on a line ends in one of three ways: if the line's invoice sold it, the
// line gets a new proposal; if it isn't this customer's, it is cleared; otherwise it stays, with a
// note about a deposit.
static constexpr auto prompts = receipts::prompts_with({"DS:27", "AM:28+1", "DP:30", "DA:31+1", "NA:33+1", "IA:35+5"});
PROMPTS(prompts)

void ini()
{
    PWS* const pws = krt_pws();
    ini_G_balefind();
    if (!receipts::prepare(pws, "BALECASHIN")) return;
    BaleReceipt m(pws);
    receipts::begin(m, prompts, stack_prompt);
}

void BaleReceipt::look_up(u16 prompt_number)
{
    if (prompt_number == stack_prompt)
        enter_stack();
    else
        Receipt::look_up(prompt_number);
}

void BaleReceipt::enter_amount()
{
    if (pws->G_prompt != p_.p_DS || pws->G_action == EXIT_DELETE_LINE) return Receipt::enter_amount();
    if (!change_refused(*this)) propose_anew(pws->G_fldlin);
}

// ---- Stacks

bool BaleReceipt::is_sold_on(u16 line, DMA stack) const
{
    const Record invoice(rcredf(dbcur, rlget(nullptr, BaleReceipt::started()->pmt.p_SI, line), gbl->sifile[dbcur]));
    for (u16 n = 1; invoice && n <= rllin(invoice, rec::hay_si::stack); ++n)
        if (rlget(invoice, rec::hay_si::stack, n) == stack) return true;
    return false;
}

// Another's; told.
bool BaleReceipt::is_refused(MMD* stack)
{
    const DMA owner = rlget(stack, rec::stack::customer, 1);
    // A stack without an owner is refused too, with the plain message, since only an owner equal
    // to the name on the receipt passes.
    if (owner && owner == rlget(nullptr, pmt.p_NM, 0)) return false;
    const Record name(owner ? rcredf(dbcur, owner, gbl->namefile[dbcur]) : nullptr);
    const std::string told = name ? "Error - customer for this stack is\n(" + text_in(name, rec::name::id) + ") " +
                                        text_in(name, rec::name::full_name)
                                  : "Incorrect customer for this stack";
    message(MSGF_ATTENTION | MSGF_NOTE, told.c_str());
    return true;
}

void BaleReceipt::enter_stack()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    const u16 line = pws->G_fldlin;
    Record stack;
    if (trade::enter_stack(*this, {}, stack) != Entry::chosen || !stack) return;
    // Asked before is_refused, so a stack that the line's own invoice lists is taken without a
    // look at its customer.
    if (is_sold_on(line, stack->MMD_RCD->RCD_mlDMA)) return propose_anew(line);
    if (is_refused(stack)) {
        set_link(stack_prompt, line, "", 0);
        go_to(pws, stack_prompt, line);
    } else {
        message(MSGF_NOTE, "Referencing a stack without an invoice\nwill create a deposit against this stack");
    }
}

}  // namespace balecashin
