// A purchase of the brokerage as a whole: its table of prompts, and one from file.
#include "brokerbuy.h"
#include "../../trade/stacks.h"
#include "rec/broker_pi.h"
#include "rec/doc.h"
#include "rec/hay_pi.h"
#include "rec/name.h"

using namespace trade;

namespace brokerbuy
{

using namespace slots;
namespace pi = rec::broker_pi;

// Ties each prompt of the purchase screen to its member in Prompts and, where it has one, to the
// field that keeps it. ini sets up the block, maps this table, reads the accounts and starts the
// screen. For a purchase from file, show_own adds what the table alone can't bring: links, the
// vendor's name, and amounts and accounts from the posted entries. It also sets owes_several, by
// which is_final refuses to file the purchase again and keep_copy leaves out the hauling.
static constexpr Prompt prompts[] = {
    {"PI", &Prompts::p_NO, text(pi::number)},
    {"DT", &Prompts::p_DT, entry_date()},
    {"NM", &Prompts::p_NM, entry_name()},
    {"FL", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"#?", &Prompts::p_HASH},
    {"PO?", &Prompts::p_PO, documents(pi::order)},
    {"OB?", &Prompts::p_OB, text(pi::t_ob)},
    {"VI?", &Prompts::p_VI, once(text(pi::vendor_number)), "runs=vendorinvoice"},
    {"PB", &Prompts::p_PB, once(documents(pi::payments))},
    {"TR", &Prompts::p_TR, text(pi::terms)},
    {"ST", &Prompts::p_ST, documents(pi::header_stack)},
    {"PD", &Prompts::p_PD, once(own()), "display"},
    {"FA", &Prompts::p_FA, own()},
    {"FC+5", &Prompts::p_FC, posted_account(pi::freight_entry)},
    {"TT", &Prompts::p_TT, own()},
    {"TN+5", &Prompts::p_TN, posted_account(pi::payable_entry)},
    {"WT?", &Prompts::p_WT, once(text(pi::ticket))},
    {"BR", &Prompts::p_BR, numbers(pi::bales)},
    {"QR", &Prompts::p_QR, numbers(pi::pounds)},
    {"IN", &Prompts::p_IN, documents(pi::stack)},
    {"DS", &Prompts::p_DS, text(pi::description)},
    {"UP", &Prompts::p_UP, numbers(pi::unit_price)},
    {"AM", &Prompts::p_AM, amounts(pi::entry)},
    {"AC+5", &Prompts::p_AC, posted_account(pi::entry)},
    {"WB", &Prompts::p_WB, numbers(pi::bale_weight)},
    {"JBD?", &Prompts::p_JBD, once_a_line()},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
};
PROMPTS(prompts)

static constexpr int line_fields[] = {pi::entry, pi::freight_entry, pi::payable_entry, pi::part_paid};
static constexpr u16 line_relations[] = {pi::stack, pi::header_stack};
// Starts from the general hay purchase and replaces only these three members, so a change to
// hay_purchases reaches this screen too.
static constexpr Kind purchases = [] {
    Kind own = hay_purchases;
    own.user = pi::user;
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}();

Purchase::Purchase(PWS* pws) : On(purchases, pws) {}

LineRun Prompts::lines() const
{
    // All columns of a line must be named here, as counting, clearing and doubling lines work on
    // this run. AC reaches five prompts further, as "AC+5" in the table says.
    return run_over({p_WT, p_BR, p_QR, p_IN, p_DS, p_UP, p_AM, u16(p_AC + 5), p_WB, p_JBD, p_JBR});
}

void ini()
{
    PWS* const pws = krt_pws();
    // Has to be read before block_in, after which the block is there in either case.
    const bool is_new = !pws->Brokerbuy;
    BrokerbuyStatic& b = block_in(pws, &PWS::Brokerbuy, "9.0(A)", "BROKERBUY");
    if (is_new) ini_G_brokerfind();
    if (cmpb(get_screen_name(0), purchases.screen) != 0 || !start_posted(pws, b, purchases.right)) return;
    Purchase m(pws);
    map_prompts(m, prompts);
    m.read_accounts();
    begin_posted(m);
}

void Purchase::show_own()
{
    MMD* const bill = own_.record;
    const Filed filed{bill, own_.entry};
    own_.gblterms = terms_in(fdget(bill, pi::terms, 1));
    show_linked(dbcur, bill, pi::order, p_.p_PO);
    show_linked(dbcur, bill, pi::stack, p_.p_IN);
    show_linked(dbcur, bill, pi::header_stack, p_.p_ST);
    // WT shows the ticket's text, which the table brings, but the link behind it leads to the
    // contract.
    if (on_screen(p_.p_WT)) rlput(nullptr, p_.p_WT, 1, rlget(bill, pi::contract, 1));
    show_billed(bill, billed_lines, billed_columns());
    const Record name = show_posted_name(*this, filed);
    if (on_screen(p_.p_HASH)) set(p_.p_HASH, address_line(name).c_str());
    for (u16 line = 1; line <= fdlin(bill, pi::entry); ++line) {
        put_cents(p_.p_AM, line, posted_amount(filed, pi::entry, line));
        show_posted_account(filed, pi::entry, line, p_.p_AC);
    }
    own_.owes_several = rllin(bill, pi::tj) > 1;
    // With several entries the freight is the sum of the hauling parts: 120.00 and 80.00 show as
    // 200.00. No freight account is shown then.
    if (own_.owes_several) {
        i64 hauling = 0;
        for (const OwedPart& part : parts_of(dbcur, bill)) hauling += part.is_hauling ? part.owed : 0;
        put_cents(p_.p_FA, 0, hauling);
    } else {
        put_cents(p_.p_FA, 0, posted_amount(filed, pi::freight_entry, 1));
        show_posted_account(filed, pi::freight_entry, 1, p_.p_FC);
    }
    show_posted_account(filed, pi::payable_entry, 1, p_.p_TN);
    HayBill::show_own();
}

// Filed here it would owe all of it to the farmer.
bool Purchase::is_final()
{
    if (!own_.owes_several) return false;
    message(MSGF_NOTE, "Farmer and trucker have entries of their own here.\nVoid it, and enter it again.");
    return true;
}

// So would its copy.
void Purchase::keep_copy()
{
    // Clears the flag in the same step, since is_final would otherwise refuse the copy as well.
    // The message appears only if there was freight to leave out.
    if (std::exchange(own_.owes_several, u16(0)) && cents_at(p_.p_FA, 0)) {
        set(p_.p_FA, "");
        message(MSGF_TIMED, "The trucker's part is left out. Enter it on an invoice of his own.");
    }
    HayBill::keep_copy();
}

std::string Purchase::described_by() const { return name_on(p_.p_HASH); }

}  // namespace brokerbuy
