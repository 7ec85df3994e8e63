// The purchase invoice as a whole: its table of prompts, an empty one, one from file, and how it looks in lists.
#include "billdesk.h"
#include "../../trade/bills.h"
#include "places.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/name.h"

using namespace trade;

namespace billdesk
{

using namespace slots;
namespace pi = rec::item_pi;

static constexpr Prompt prompts[] = {
    {"PI:9", &Prompts::p_NO, text(pi::number)},
    {"DT:13", &Prompts::p_DT, entry_date()},
    {"NM:10", &Prompts::p_NM, entry_name()},
    {"FL", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"#", &Prompts::p_POUND},
    {"VI:18", &Prompts::p_VI, once(text(pi::vendor_number)), "runs=vendorinvoice"},
    {"PO:12", &Prompts::p_PO, once(documents(pi::order))},
    {"OF:75?", &Prompts::p_OF, once(text(pi::truckers))},
    {"TR:14", &Prompts::p_TR, text(pi::terms)},
    {"SV:19", &Prompts::p_SV, text(pi::ship_via)},
    {"A:24?", &Prompts::p_A, text(pi::boxes)},
    {"B:25?", &Prompts::p_B, text(pi::bunches)},
    {"C:26?", &Prompts::p_C, text(pi::stems)},
    {"QO:27", &Prompts::p_QO, quantities(pi::ordered)},
    {"QR:28", &Prompts::p_QR, quantities(pi::received)},
    {"IN:29+3", &Prompts::p_IN, item(pi::item, pi::serial, pi::lot, pi::location)},
    {"DS:33", &Prompts::p_DS, text(pi::description)},
    {"UP:34", &Prompts::p_UP, prices(pi::unit_cost)},
    {"AM:36", &Prompts::p_AM, amounts(pi::line)},
    {"AC:37+5", &Prompts::p_AC, posted_account(pi::line)},
    {"JBD:58", &Prompts::p_JBD, once_a_line()},
    {"JBR?", &Prompts::p_JBR, once_a_line()},
    {"FA:44", &Prompts::p_FA, amounts(pi::freight_line)},
    {"FC:45+5", &Prompts::p_FC, posted_account(pi::freight_line)},
    {"TT:51", &Prompts::p_TT, amounts(pi::total_line, -1)},
    {"TN:52+5", &Prompts::p_TN, posted_account(pi::total_line)},
    {"PD", &Prompts::p_PD, once(own()), "display"},
    {"TO:73", Slot()},  // others leave a note there
};
PROMPTS(prompts)

static constexpr int line_fields[] = {pi::line, pi::freight_line, pi::total_line, pi::moved_at};
static constexpr u16 line_relations[] = {pi::item, pi::serial, pi::lot, pi::location, pi::moved};

static constexpr Kind bills = [] {
    Kind own = purchase_bills;
    own.forms = {{{'4', "iat134"}}};
    own.user = pi::user;
    own.line_fields = line_fields;
    own.line_relations = line_relations;
    return own;
}();

Bill::Bill(PWS* p) : On(bills, p), BoughtLines(*this, own_.expense, "Invoice can't have more than 500 lines") {}

BoughtColumns Bill::bought_columns() const
{
    return {{p_.p_QO, u16(p_.p_AC + 5)},
            p_.p_QR,
            p_.p_IN,
            p_.p_DS,
            p_.p_UP,
            p_.p_AM,
            p_.p_AC,
            {p_.p_JBD, p_.p_JBR, p_.p_AC, p_.p_FC},
            {p_.p_A, p_.p_B, p_.p_C}};
}

void ini()
{
    PWS* const pws = krt_pws();
    billdesk_static& b = block_in(pws, &PWS::pis, "8.2(A)", "BILLDESK");
    if (cmpb(get_screen_name(0), bills.screen) != 0) return;
    if (!start_posted(pws, b, bills.right)) return;
    Bill m(pws);
    map_prompts(m, prompts);
    b.freight = company_account(b.company_defaults, rec::company::l_freight);
    begin_posted(m);
}

// ---- An empty one

void Bill::put_defaults()
{
    own_.paid = own_.order_as_taken = 0;
    own_.allowed = own_.lines_of = 0;
    own_.expense = usual_expense({}, own_.company_defaults);
    own_.owed.read(own_.company_defaults);
    set_account(p_.p_FC, 0, own_.freight);
    take_terms(fdget(own_.company_defaults, rec::company::values, rec::company::l_vendor_terms));
}

// The next bill has another number of the vendor's, and brings what its own order still lacks.
void Bill::keep_copy()
{
    own_.paid = 0;
    own_.lines_of = 0;
    show_total();
}

// ---- From file

void Bill::show_own()
{
    MMD* const bill = own_.record;
    const Filed filed{bill, own_.entry};
    own_.payment = terms_in(fdget(bill, pi::terms, 1));
    own_.order_as_taken = 0;
    own_.allowed = 0;
    own_.lines_of = rlget(bill, pi::order, 1);
    const i64 paid = fixget<i64>(bill, pi::paid), total = -posted_amount(filed, pi::total_line, 1);
    own_.paid = paid - (is_paid_at_once() ? total : 0);
    put_cents(p_.p_PD, 0, paid);
    if (const Record order = linked(dbcur, bill, pi::order))
        set_link(p_.p_PO, 0, fdget(order, rec::po::number, 1), order->MMD_RCD->RCD_mlDMA);
    show_billed(bill, billed_purchases, bought_columns().billed);
    own_.expense = usual_expense({}, own_.company_defaults);
    own_.owed.read(own_.company_defaults);
    if (!filed.entry) return;
    const Record name = show_posted_name(*this, filed);
    set(p_.p_POUND, address_line(name).c_str());
    agree_with(*this);
    if (name) take_vendor(linked(dbcur, name, rec::name::vendor), name->MMD_RCD->RCD_mlDMA);

    const u16 last = std::max({fdlin(bill, pi::line), fdlin(bill, pi::description), rllin(bill, pi::item)});
    for (u16 line = 1; line <= last; ++line) {
        put_cents(p_.p_AM, line, posted_amount(filed, pi::line, line));
        show_posted_account(filed, pi::line, line, p_.p_AC);
    }
    put_cents(p_.p_FA, 0, posted_amount(filed, pi::freight_line, 1));
    show_posted_account(filed, pi::freight_line, 1, p_.p_FC);
    if (!rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight);
    put_cents(p_.p_TT, 0, total, "0");
    show_posted_account(filed, pi::total_line, 1, p_.p_TN);
}

std::string Bill::described_by() const { return name_on(p_.p_POUND); }

i32 Bill::search_own(const Filed& filed, u16 prompt_number)
{
    if (prompt_number != p_.p_PD) return 1;
    return KeyTest(own_.sr, dbcur).number(fixget<i64>(filed.document, pi::paid));
}

// ---- In lists

PickList Bill::make_list() const { return list_of_bills(pws); }

void Bill::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const bill = filed.document;
    const std::string his = text_in(bill, pi::vendor_number);
    list_bill(*this, list, address, filed,
              {his.empty() ? text_in(bill, pi::number) : his, text_in(bill, pi::description),
               -posted_amount(filed, pi::total_line, 1), bool(kind.status.of(bill) & rec::doc::f_paid)});
}

}  // namespace billdesk
