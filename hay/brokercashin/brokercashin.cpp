// The screen of the brokerage's receipts. A stack on a line only says what was sold.
#include "brokercashin.h"
#include "../../trade/stacks.h"
#include "rec/broker_si.h"

using namespace trade;
using namespace trade::receipts;

namespace brokercashin
{

// Runs the brokerage's receipt screen on top of the general hay receipt. When an invoice is placed
// on a line, placed fills in the stack it sold from; the clerk can also choose one through
// enter_stack, after which nothing else on the line is worked out.
static constexpr auto prompts = prompts_with({"DS", "AM+1", "DP", "DA+1", "NA+1", "IA+5", "IN"});
PROMPTS(prompts)

void ini()
{
    PWS* const pws = krt_pws();
    ini_G_brokerfind();
    if (!prepare(pws, "BROKERCASHIN")) return;
    SaleReceipt::started()->Rgllay = {};  // nothing is put by here
    SaleReceipt m(pws);
    begin(m, prompts);
}

void SaleReceipt::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_SK)
        enter_stack();
    else
        Receipt::look_up(prompt_number);
}

void SaleReceipt::placed(const Invoice& invoice, u16 line)
{
    // A purchase has no such field and leaves the line's stack alone. Of a sale only the first
    // stack is taken.
    const DMA address = invoice.purchase ? 0 : rlget(invoice.record, rec::broker_si::stack, 1);
    const Record stack(address ? rcred(dbcur, address) : nullptr);
    if (stack) set_link(p_.p_SK, line, fdget(stack, known_by, 1), address);
}

void SaleReceipt::enter_stack()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    Record stack;
    trade::enter_stack(*this, {}, stack);
}

}  // namespace brokercashin
