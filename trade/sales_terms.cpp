// The terms on which customers buy, as their records, their district and the company say.
#include "sales_terms.h"
#include <cmath>
#include "accounting.h"
#include "layouts.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/gl.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/one.h"

namespace trade
{

// Gathers the terms on which a customer buys and derives prices, accounts and tax from them.
// SalesTerms starts with the company's values from put_usual; once the customer is known, read
// takes the tax from read_tax and lays the customer's own level, discount and accounts over the
// defaults. Prices start from such terms, and a kit without a price is added up from its parts.
// Tax rates are whole millionths, so 7 % is 70000, and the last functions compare or recover the
// rate of an invoice already filed.
void SalesTerms::put_usual(MMD* company)
{
    customer_income = {};
    income = company_account(company, rec::company::l_income);
    cpn(fdget(company, rec::company::values, rec::company::l_price_level), price_level, sizeof price_level - 1);
    tax_rate = s8btd(fdget(company, rec::company::values, rec::company::l_tax_rate));
    after_discount = undiscounted;
    taxable = 'Y';
    account_mask[0] = 0;
    std::fill(std::begin(short_ones), std::end(short_ones), 0);
}

void SalesTerms::keep_short(DMA item)
{
    // The ranges overlap, so the move must run from the back. With three places holding A, B, C, a
    // new D gives D, A, B, and the oldest is forgotten.
    std::move_backward(std::begin(short_ones), std::end(short_ones) - 1, std::end(short_ones));
    short_ones[0] = item;
}

bool SalesTerms::is_known_short(DMA item) const
{
    // Unused places hold 0, so the question has a meaning only for an address other than 0.
    return std::find(std::begin(short_ones), std::end(short_ones), item) != std::end(short_ones);
}

void SalesTerms::read_tax(u16 dbcur, DMA name, DMA ship_to, u16 day)
{
    u16 exempt = 0;
    // Emptied first, so that nothing of an earlier customer remains if the call below fills in
    // neither.
    tax_account = {};
    tax_district[0] = 0;
    const double rate = GetTaxratesRate(dbcur, name, ship_to, day, &tax_account, &exempt, tax_district, 9);
    // Rounded and not cut, because a rate such as 0.07 has no exact binary form and could
    // otherwise end one millionth short.
    tax_rate = std::llround(rate * 1'000'000);
    // Who buys to sell again pays no tax, wherever the goods go, and nobody does for those of an exempt school.
    const Record place(rcredf(dbcur, ship_to, gbl->namefile[dbcur])), owner = linked(dbcur, place, rec::name::customer);
    taxable = exempt || (owner && !is_blank(fdget(owner, rec::ar::tax_number, 1))) ? 'N' : 'Y';
}

void SalesTerms::read_tax_of_copy(u16 dbcur, DMA name, DMA ship_to, u16 day)
{
    const i64 before = tax_rate;
    // A copy that was untaxed stays so, and its account and district are left alone as well.
    if (!before) return;
    read_tax(dbcur, name, ship_to, day);
    if (tax_rate != before) message(MSGF_TIMED, "Taxed at today's rate");
}

void SalesTerms::read(u16 dbcur, DMA name, MMD* customer, DMA ship_to)
{
    read_tax(dbcur, name, ship_to, 0);
    after_discount = undiscounted;
    customer_income = {};
    account_mask[0] = 0;
    const Record company(rcone(dbcur, rec::one::company));
    // This must come before the return for a missing customer, or the level of the one read
    // earlier would stay. A blank level in the customer's record leaves the company's in force.
    cpn(fdget(company, rec::company::values, rec::company::l_price_level), price_level,
        sizeof price_level - 1);  // not that of another one
    if (!customer) return;
    const uchar* const level = fdget(customer, rec::ar::price_level, 1);
    if (!is_blank(level)) cpn(level, price_level, sizeof price_level - 1);
    // Holds what remains to be paid, not the discount: 10 % off leaves 90 %.
    after_discount -= s8btd(fdget(customer, rec::ar::discount, 1));
    GetSubrelGL(0, customer, rec::ar::sales_account, 1, &customer_income, nullptr);
    cpn(fdget(customer, rec::ar::account_mask, 1), account_mask, 19);
}

std::string terms_of_sale(ctext agreed)
{
    constexpr u32 memos = TERMS_CREDIT_MEMO | TERMS_DEBIT_MEMO;
    term_struct terms = terms_in(agreed);
    uchar text[101];
    // Terms without a memo flag are returned as they were typed. Only the others are written anew
    // from the structure, after the flags are taken out.
    if (!(terms.terms_flags & memos)) return std::string(agreed.line());
    terms.terms_flags &= ~memos;
    return reinterpret_cast<char*>(cvterms(1, "", &terms, text, sizeof text));
}

bool refuses_tax_rate(Kept& m, u16 prompt_number)
{
    // Only a rate typed now is checked, so one that merely came with the record doesn't stop the
    // clerk. The order matters: refuse acts, and must be reached only when all the tests before it
    // hold.
    return on_screen(prompt_number) && m.block.typed_on[prompt_number] && !is_tax_rate(s8btd(text_of(prompt_number))) &&
           refuse(m, prompt_number, wrong_tax_rate);
}

void enter_agreed_terms(u16 prompt_number)
{
    // Must be asked before set replaces the prompt's text; otherwise terms that were not
    // understood would look like none typed, and the message would not come.
    const bool is_typed = !is_blank(text_of(prompt_number));
    term_struct terms;
    uchar text[101];
    cvterms(0, terms_of_sale(text_of(prompt_number)).c_str(), &terms, text, sizeof text);
    set(prompt_number, ucl(text));
    if (is_typed && is_blank(text)) message(MSGF_TIMED, "Say when he pays: NET 30, for example.");
}

std::string agreed_terms(MMD* customer, MMD* company)
{
    // The written terms come first, then those behind the customer's code, then the company's.
    // Without a company the answer may be empty.
    std::string terms = customer ? terms_of_sale(fdget(customer, rec::ar::terms, 1)) : "";
    if (terms.empty() && customer) terms = terms_of_sale(termtb(fixget<u32>(customer, rec::ar::terms_code)));
    if (!terms.empty() || !company) return terms;
    return terms_of_sale(fdget(company, rec::company::values, rec::company::l_customer_terms));
}

std::string terms_of_order(MMD* customer)
{
    // The cash flag outweighs whatever terms were agreed.
    return fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only ? "CASH" : agreed_terms(customer);
}

GL agreed_account(MMD* customer, u16 relation, const GL& usual)
{
    GL account{};
    if (customer) GetSubrelGL(0, customer, relation, 1, &account, nullptr);
    // An account without a gl counts as none, and the usual one is taken.
    return account.gl ? account : usual;
}

// "GM" is laid over an account's number: "?" keeps a character, "*" the rest, others take its place.
GL SalesTerms::masked(const GL& account) const
{
    const std::string_view pattern = ctext(account_mask).line();
    const Record record(account.gl && !pattern.empty() ? rcred(get_thread_dbcur(), account.gl) : nullptr);
    if (!record) return account;
    const std::string number = text_in(record, rec::gl::number);
    std::string masked;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '*') {
            // substr throws when it starts beyond the end, hence the limit for a number shorter
            // than the mask.
            masked += number.substr(std::min(i, number.size()));
            break;
        }
        if (pattern[i] != '?')
            masked += pattern[i];
        else if (i < number.size())
            masked += number[i];
    }
    GL found;
    // A masked number that is no account leaves the original in use. Otherwise only gl is
    // exchanged, and the other fields of the account are kept.
    if (!defaccount(masked.c_str(), &found)) return account;
    GL answer = account;
    answer.gl = found.gl;
    return answer;
}

// A kit without a price comes to what its parts do.
static UnitPrice price_of_parts(const PriceQuestion& kit, u16 depth = 0)
{
    // Ends the descent if a kit contains itself, directly or through its parts. What lies deeper
    // adds nothing to the price.
    constexpr u16 deepest_kit = 16;
    i64 sum = 0;
    for (u16 n = 1; n <= rllin(kit.item, rec::inv::part) && depth < deepest_kit; ++n) {
        const Record item(rcredf(kit.dbcur, rlget(kit.item, rec::inv::part, n), gbl->invfile[kit.dbcur]));
        if (!item) continue;
        const i64 each = s8btd(fdget(kit.item, rec::inv::part_quantity, n));
        PriceQuestion part = kit;
        part.item = item;
        // The part is priced for the whole quantity, but only the number in one kit goes into the
        // sum, which is a unit price. Three kits with 2 of a part ask the price for 6; at 1.50
        // each the part adds 3.00.
        part.quantity = Quantity(share(each, i64(kit.quantity), one_piece));
        const PriceAnswer own = price_for(part);
        // A listed price of 0 is a real price. Only a part with neither price nor listing is taken
        // as a kit in turn.
        const UnitPrice price = own.price || own.is_listed ? own.price : price_of_parts(part, u16(depth + 1));
        sum += share(i64(price), each, one_piece);
    }
    return UnitPrice(sum);
}

PriceAnswer price_on_invoice(u16 dbcur, MMD* item, DMA customer, Quantity quantity, u16 day)
{
    const Record name(customer ? rcredf(dbcur, customer, gbl->namefile[dbcur]) : nullptr);
    const Record buyer = name ? linked(dbcur, name, rec::name::customer) : Record();
    SalesTerms terms{};
    terms.read(dbcur, customer, buyer);
    const PriceQuestion asked{
        dbcur, item, buyer, reinterpret_cast<const char*>(terms.price_level), quantity, terms.after_discount, day};
    PriceAnswer answer = price_for(asked);
    // Only the price is replaced; the rest of the answer remains that of the kit.
    if (!answer.price && !answer.is_listed) answer.price = price_of_parts(asked);
    return answer;
}

char taxed(const SalesTerms& terms, MMD* item, const PriceAnswer& answer)
{
    // What an answer marked was_sold says about tax goes before customer and item. After that a
    // single "N", from the customer, the item or the answer, is enough.
    if (answer.was_sold && answer.taxable) return answer.taxable;
    if (terms.taxable == 'N' || fixget<u16>(item, rec::inv::flags) & rec::inv::f_not_taxable) return 'N';
    return answer.taxable == 'N' ? 'N' : 'Y';
}

bool keeps_tax_rate(const document::Posted& sale, DMA customer)
{
    const DMA before = sale.party_of({sale.block.record, sale.block.entry});
    const auto rate = [&](DMA name) { return GetTaxratesRate(sale.dbcur, name, 0, 0, nullptr, nullptr, nullptr, 0); };
    // For another customer the invoice must hold a rate other than 0, and both customers' rates
    // must agree. They come from the same call with the same arguments, so they can be compared
    // exactly.
    return customer == before ||
           (fixget<u16>(sale.block.record, rec::item_si::tax_rate) && rate(customer) == rate(before));
}

i64 tax_rate_charged(const document::Filed& invoice, i64 usual)
{
    namespace si = rec::item_si;
    // Income and tax are posted with a minus sign, so both are turned round to be positive on an
    // ordinary sale.
    const i64 rate = tax_rate_of(invoice.document, usual), tax = -document::posted_amount(invoice, si::tax_line, 1);
    i64 taxable = 0;
    for (u16 line = 1; line <= fdlin(invoice.document, si::income_line); ++line)
        if (is_taxed(fdget(invoice.document, si::taxable, line)))
            taxable -= document::posted_amount(invoice, si::income_line, line);
    // One cent either way is put down to rounding, and with nothing taxable there is nothing to
    // divide by. On 100.00 at 70000 the tax should be 7.00: 7.01 keeps the rate, while 8.25 gives
    // 825 * 1000000 / 10000 = 82500.
    const bool is_usual = !taxable || std::abs(share(taxable, rate, 1'000'000) - tax) <= 1;
    return is_usual ? rate : share(tax, 1'000'000, taxable);
}

}  // namespace trade
