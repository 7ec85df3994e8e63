// What was agreed with a customer, or holds where nothing was: prices, taxes, accounts, terms and names.
#pragma once
#include "../document/posted.h"
#include "../document/kept.h"
#include "pricing.h"
#include "rec/item_si.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct SalesTerms {          // what holds for all lines of one customer
    GL customer_income;      // agreed with him
    GL income;               // of all others: the company's, or what was typed last
    i64 after_discount;      // what his own discount leaves of a price
    i64 tax_rate;            // 100 % = 1,000,000
    uchar price_level[41];   // where a line names none
    uchar taxable;           // 'Y' or 'N', of new lines
    uchar account_mask[20];  // laid over the accounts of his lines
    GL tax_account;          // of the district where he is taxed; empty where districts have none
    uchar tax_district[10];
    DMA short_ones[20];  // items and their parts of which the clerk knows that there are too few; the newest first

    void put_usual(MMD* company);
    void read(u16 dbcur, DMA name, MMD* customer, DMA ship_to = 0);    // null: the usual ones
    void read_tax(u16 dbcur, DMA name, DMA ship_to, u16 day);          // it may depend on where the goods go, and when
    void read_tax_of_copy(u16 dbcur, DMA name, DMA ship_to, u16 day);  // what was sold without tax stays so
    void keep_short(DMA item);
    bool is_known_short(DMA item) const;
    char usual_tax() const { return taxable == 'N' ? 'N' : 'Y'; }  // of a line without an item
    GL masked(const GL& account) const;                            // the account on which his line stands
};

// What an invoice would propose for goods that are billed without one. Nobody: who has no terms of his own.
PriceAnswer price_on_invoice(u16 dbcur, MMD* item, DMA customer, Quantity quantity, u16 day);
char taxed(const SalesTerms& terms, MMD* item, const PriceAnswer& answer);  // 'Y' or 'N'
std::string terms_of_sale(ctext agreed);  // CREDIT means there that he pays later, not that something is given back
void enter_agreed_terms(u16 prompt);
std::string agreed_terms(MMD* customer, MMD* company = nullptr);  // else the usual ones
std::string terms_of_order(MMD* customer);                        // who may not charge pays at once
GL agreed_account(MMD* customer, u16 relation, const GL& usual);  // some have accounts of their own

// Sales invoices and memos keep five decimals of a tax rate.
inline u16 filed_tax_rate(i64 rate) { return u16(share(rate, 1, 10)); }
// A rate that has more is meant with all of them: usual, what the customer pays today.
inline i64 tax_rate_of(MMD* invoice, i64 usual)
{
    const u16 filed = fixget<u16>(invoice, rec::item_si::tax_rate);
    return filed == filed_tax_rate(usual) ? usual : filed * 10;
}

// More than an invoice can hold would come back as another rate, and nobody takes less: .0825 was meant for 8.25 percent.
inline bool is_tax_rate(i64 rate) { return !rate || (rate >= 1'000 && rate <= 650'000); }
constexpr const char* wrong_tax_rate = "Tax rate error: 8.25 is 8.25 percent";
bool refuses_tax_rate(document::Kept& m, u16 prompt);  // when it was typed

// Who is taxed like its customer today was so on the day of a sale: it keeps its rate when it turns out to be his.
bool keeps_tax_rate(const document::Posted& sale, DMA customer);

// By which it was taxed indeed: another tax may have been typed.
i64 tax_rate_charged(const document::Filed& invoice, i64 usual);

}  // namespace trade
#pragma GCC visibility pop
