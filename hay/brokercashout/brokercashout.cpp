// The screen of the brokerage's checks, and what they write beside the general ones.
#include "brokercashout.h"
#include "../../document/proposals.h"
#include "../../trade/hay_contracts.h"
#include "../../trade/stacks.h"
#include "rec/broker_pi.h"

using namespace trade;
using namespace trade::checks;

namespace brokercashout
{

using namespace slots;
namespace pi = rec::broker_pi;

// Runs the brokerage's check screen on top of Check, adding a stack to each line and the contract
// behind each invoice. When an invoice is placed on a line, placed looks at the parts still owed,
// gives each its own line if the whole is being paid, and lets say_part fill in words and stack.
// On filing, touches names the contracts concerned, write_own stores the stacks, and paid_changed
// passes the money on to the contract.
static constexpr auto prompts = with_common(
    std::array{Prompt{"IN:27+1", &Prompts::p_SK, documents(rec::cd::stack)}, Prompt{"GOODS?", &Prompts::p_IN},
               Prompt{"DN?", &Prompts::p_DN}, Prompt{"MM?", &Prompts::p_MM}, Prompt{"IV?", &Prompts::p_IV, once()},
               Prompt{"DY?", &Prompts::p_DY, once()}, Prompt{"LI?", &Prompts::p_LI, once()}});
PROMPTS(prompts)

static constexpr u16 line_relations[] = {rec::cd::document, rec::cd::stack};
static constexpr Kind hay_checks = [] {
    Kind own = checks::kind;
    own.line_relations = line_relations;
    return own;
}();

HayCheck::HayCheck(PWS* pws) : Check(pws, hay_checks) {}

void ini()
{
    PWS* const pws = krt_pws();
    ini_G_brokerfind();
    if (!prepare(pws, "BROKERCASHOUT")) return;
    // Can only follow prepare, which sets up the block that started() returns.
    HayCheck::started()->allow_si = 0;
    HayCheck::started()->gllay = {};
    HayCheck m(pws);
    begin(m, prompts);
}

void HayCheck::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_SK)
        enter_stack();
    else
        Check::look_up(prompt_number);
}

void HayCheck::enter_stack()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    Record stack;
    trade::enter_stack(*this, {}, stack);
}

void HayCheck::show_own()
{
    show_linked(dbcur, block.record, rec::cd::stack, p_.p_SK);
    Check::show_own();
}

// ---- Lines

static std::string on_ticket(const std::string& hay, const std::string& ticket)
{
    return ticket.empty() ? hay : hay + " - Wt Tk#" + ticket;
}

// "10 Bales - Wt Tk#601". What was filed here has one entry for all lines.
static std::string hay_in(MMD* bill, u16 line)
{
    i64 bales = 0;
    std::string tickets;
    const bool has_one_entry = rllin(bill, pi::tj) == 1;
    // With one entry all lines are added up: 10, 20 and 5 bales on tickets 601 and 602 give "35
    // Bales - Wt Tk#601, 602". Otherwise only the line of this part counts. Without bales the
    // result is empty, and say_part falls back on the invoice's description.
    for (u16 n = has_one_entry ? u16(1) : line, last = has_one_entry ? fdlin(bill, pi::bales) : line; n <= last; ++n) {
        bales += s8btd(fdget(bill, pi::bales, n));
        const std::string ticket = text_in(bill, pi::ticket, n);
        if (!ticket.empty()) tickets += (tickets.empty() ? "" : ", ") + ticket;
    }
    return bales ? on_ticket(std::to_string(bales) + " Bales", tickets) : "";
}

void HayCheck::say_part(const Invoice& invoice, const OwedPart& part, u16 line)
{
    MMD* const bill = invoice.record;
    const std::string hay =
        part.is_hauling ? on_ticket("Hauling", text_in(bill, pi::ticket, part.line)) : hay_in(bill, part.line);
    const std::string words = hay.empty() ? invoice.description() : hay;
    // Words that the clerk typed stay, and so does a stack already on the line.
    if (!was_typed(p_.p_DS, line)) set_line(p_.p_DS, line, words.c_str());
    // Hauling goes with the stack that received the hay, the farmer's part with the one it was
    // bought from.
    const DMA address = rlget(bill, part.is_hauling ? pi::header_stack : pi::stack, part.line);
    const Record stack(address ? rcred(dbcur, address) : nullptr);
    if (stack && !rlget(nullptr, p_.p_SK, line)) set_link(p_.p_SK, line, fdget(stack, known_by, 1), address);
}

// Each entry that he is still owed has a line of its own.
u16 HayCheck::placed(const Invoice& invoice, u16 line)
{
    if (invoice.parts.empty()) return line;
    std::vector<OwedPart> open = invoice.parts;
    std::erase_if(open, [](const OwedPart& part) { return part.paid == part.owed; });
    i64 sum = 0;
    for (const OwedPart& part : open) sum += part.owed - part.paid;
    // Splits only a line that pays exactly what is open, with nothing under DA. If 300.00 and
    // 100.00 are open, a line of 400.00 becomes two, while one of 350.00 stays as it is.
    const bool is_whole = open.size() > 1 && worth_of(p_.p_AM, line) == sum && !cents_at(p_.p_DA, line);
    // If everything is paid already, the first of all parts still describes the line.
    say_part(invoice, open.empty() ? invoice.parts.front() : open.front(), line);
    if (!is_whole) return line;
    // Account and number are read before line moves on, as each added line gets the same ones.
    const GL account = account_at(p_.p_IA, line);
    const std::string number(ctext(text_of(p_.p_PI, line)).line());
    for (size_t n = 0; n < open.size() && line < most_payment_lines; ++n) {
        // The first part keeps the line that is already there; room is made only from the second
        // on.
        if (n) {
            make_room(p_.lines(), ++line);
            set_account(p_.p_IA, line, account);
            set_link(p_.p_PI, line, number.c_str(), invoice.address());
            note_proposed(p_.p_PI, line);
            say_part(invoice, open[n], line);
        }
        for (const u16 column : {p_.p_AM, p_.p_NA}) put_worth(*this, column, line, open[n].owed - open[n].paid);
    }
    show_totals();
    return line;
}

// ---- The contract behind an invoice

void HayCheck::touches(Touched& t) const
{
    Check::touches(t);
    t.prompt(p_.p_SK);
    // The invoices on the screen and those on the record both count: one that the clerk took off
    // the check has its contract changed too.
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PI); ++line)
        t.address(contract_of(dbcur, rlget(nullptr, p_.p_PI, line)));
    for (u16 line = 1; block.record && line <= rllin(block.record, rec::cd::document); ++line)
        t.address(contract_of(dbcur, rlget(block.record, rec::cd::document, line)));
}

bool HayCheck::write_own()
{
    store_linked(block.record, rec::cd::stack, p_.p_SK);
    return Check::write_own();
}

bool HayCheck::paid_changed(const Invoice& invoice, i64 cents)
{
    // An invoice without parts counts as done, with no contract touched.
    return invoice.parts.empty() || change_contract(dbcur, invoice.record, invoice.parts.front(), cents, block.address);
}

}  // namespace brokercashout
