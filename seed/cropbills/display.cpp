// From the record and its entry to the screen, and back.
#include "cropbills.h"
#include "../../document/unit_prices.h"
#include "../../trade/bills.h"
#include "../../trade/goods.h"
#include "plain_text.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/name.h"
#include "rec/tj.h"

namespace cropbills
{

using namespace document;

// ---- Showing

void SeedBill::show_own()
{
    MMD* const bill = own_.record;
    const Filed filed{bill, own_.entry};
    own_.paid_done = own_.was_cash = 0;
    own_.taken_over = {};
    std::string numbers;
    for (const std::string& number : texts_in(bill, pi::vendor_numbers))
        numbers += (numbers.empty() ? "" : ",") + number;
    set(p_.p_VI, numbers.c_str());
    put_cents(p_.p_PD, 0, fixget<i64>(bill, pi::paid));
    own_.owed.read(own_.company_defaults);
    own_.line_account = company_account(own_.company_defaults, rec::company::l_expense);
    const Record name = filed.entry ? show_posted_name(*this, filed) : Record();
    own_.bad_name = filed.entry && !name;
    if (!name) return;
    set(p_.p_POUND, address_line(name).c_str());
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    trade::offer_ship_to(*this, head(), vendor);
    if (!vendor) return;
    const trade::Agreed agreed = trade::agreed_with(vendor);
    own_.owed.read(own_.company_defaults, agreed);
    own_.line_account = own_or_company(agreed.expense, own_.company_defaults, rec::company::l_expense);
}

// A sale for which it was bought: "7101, Prairie Farm Supply".
std::string SeedBill::sale_text(MMD* invoice) const
{
    const Record entry = entry_of(dbcur, invoice);
    const std::string customer = entry ? linked_name(dbcur, entry, rec::tj::name) : "";
    return text_in(invoice, 1) + (customer.empty() ? "" : ", " + customer);
}

void SeedBill::show_links(MMD* bill)
{
    for (u16 line = 1; line <= rllin(bill, pi::order); ++line)
        if (const Record order = linked(dbcur, bill, pi::order, line))
            set_link(p_.p_PO, line, fdget(order, 1, 1), order->MMD_RCD->RCD_mlDMA);
    for (const auto& [prompt_number, relation] :
         {std::pair{p_.p_PB, pi::payments}, {p_.p_SI, pi::sales}, {p_.p_SIN, pi::t_sin}}) {
        u16 shown = 0;
        for (u16 i = 1; on_screen(prompt_number) && i <= rllin(bill, u16(relation)); ++i) {
            const Record other = linked(dbcur, bill, u16(relation), i);
            if (!other) continue;
            const std::string text = relation == pi::sales ? sale_text(other) : text_in(other, 1);
            set_link(prompt_number, ++shown, text.c_str(), other->MMD_RCD->RCD_mlDMA);
        }
    }
}

void SeedBill::shown()
{
    MMD* const bill = own_.record;
    const Filed filed{bill, own_.entry};
    if (const i32 code = fixget<i32>(bill, pi::terms_code); is_blank(text_of(p_.p_TR)) && code)
        set(p_.p_TR, termtb(u32(code)));
    trade::read_terms(head(), own_.terms);
    own_.was_cash = is_paid_at_once();
    show_links(bill);
    show_packages(bill, pi::package);
    const u16 last = std::max({fdlin(bill, pi::entry), fdlin(bill, pi::description), rllin(bill, pi::variety)});
    for (u16 line = 1; line <= last; ++line) {
        put_cents(p_.p_AM, line, posted_amount(filed, pi::entry, line));
        show_posted_account(filed, pi::entry, line, p_.p_AC);
        if (is_blank(text_of(p_.p_PL, line))) {
            propose_live_factor(line);
        } else {  // without a factor all of it counts: it was tested later, if ever
            const i64 amount = cents_at(p_.p_AM, line);
            show_filed_live(line);
            put_cents(p_.p_AM, line, amount);  // that was posted, whatever rounding makes of the price
        }
        if (const i64 variance = posted_amount(filed, pi::variance_entry, line)) {
            set_line(p_.p_SC, line, std::to_string(price_of_one(variance, counted(line))).c_str());
            show_posted_account(filed, pi::variance_entry, line, p_.p_VG);
        }
        // While it is void, its receiver may come to cost something else: no bill tells that.
        if (is_void() && is_received(line) && !standard_cost(dbcur, seed::linked_seed(p_.p_IN, line)))
            show_variance(line);
        if (own_.has_taxes && on_screen(p_.p_TX) && on_screen(p_.p_RA))
            put_cents(p_.p_TX, line, share(cents_at(p_.p_AM, line), s8btd(text_of(p_.p_RA, line)), 1000000));
    }
    put_cents(p_.p_FA, 0, posted_amount(filed, pi::freight_entry, 1));
    show_posted_account(filed, pi::freight_entry, 1, p_.p_FC);
    if (!rlget(nullptr, p_.p_FC, 0)) set_account(p_.p_FC, 0, own_.freight);
    if (on_screen(p_.p_TO)) put_cents(p_.p_TO, 0, posted_amount(filed, pi::tax_entry, 1));
    put_cents(p_.p_TT, 0, -posted_amount(filed, pi::total_entry, 1), "0");
    show_posted_account(filed, pi::total_entry, 1, p_.p_TN);
}

std::string SeedBill::described_by() const
{
    return name_on(p_.p_POUND) + seed::later_documents(dbcur, own_.record);
}

i32 SeedBill::search_own(const Filed& filed, u16)
{
    return KeyTest(own_.sr, dbcur).number(fixget<i64>(filed.document, pi::paid));
}

// ---- In lists

PickList SeedBill::make_list() const { return trade::list_of_bills(pws); }

void SeedBill::list_row(PickList& list, DMA address, const Filed& filed)
{
    MMD* const bill = filed.document;
    const std::string his = text_in(bill, pi::vendor_numbers);
    trade::list_bill(*this, list, address, filed,
                     {his.empty() ? text_in(bill, pi::number) : his, text_in(bill, pi::description),
                      -posted_amount(filed, pi::total_entry, 1), bool(kind.status.of(bill) & rec::doc::f_paid)});
}

// ---- Storing

void SeedBill::store_own(MMD* bill) const
{
    const std::string numbers = without_blanks(text_in(nullptr, p_.p_VI));
    fdput(bill, pi::vendor_numbers, 0, "");
    for (size_t from = 0, end, line = 1; from < numbers.size(); from = end + 1) {
        end = std::min(numbers.find(',', from), numbers.size());
        if (end > from) fdput(bill, pi::vendor_numbers, u16(line++), numbers.substr(from, end - from).c_str());
    }
    empty_relation(bill, pi::order);
    for (u16 line = 1; line <= rllin(nullptr, p_.p_PO); ++line)
        if (const DMA order = rlget(nullptr, p_.p_PO, line)) rlput(bill, pi::order, line, order);
    for (const auto& [prompt_number, relation] : {std::pair{p_.p_SI, pi::sales}, {p_.p_SIN, pi::t_sin}}) {
        if (!on_screen(prompt_number)) continue;
        empty_relation(bill, u16(relation));
        u16 last = 0;
        for (u16 line = 1; line <= rllin(nullptr, prompt_number); ++line)
            if (const DMA other = rlget(nullptr, prompt_number, line)) rlput(bill, u16(relation), ++last, other);
    }
    store_packages(bill, pi::package, lines());
    store_bulk(bill, before_, lines());
}

Record SeedBill::typed_bill() const
{
    Record typed(rctmp());
    store_rows(*this, typed);
    kind.status.put(typed, typed_status(*this));
    store_own(typed);
    return typed;
}

}  // namespace cropbills
