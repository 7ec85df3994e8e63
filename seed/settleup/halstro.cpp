// Statements of one client.
#include "statement.h"
#include <cmath>
#include "../../trade/goods.h"
#include "rec/lot.h"
#include "rec/payreq.h"
#include "rec/seed_po.h"
#include "rec/variety.h"

namespace settleup
{

using namespace document;
using trade::quantity_text;
namespace po = rec::seed_po;
namespace pi = rec::seed_pi;
namespace pr = rec::payreq;

static bool is_kind(u16 dbcur, const Seed& seed, const char* kind)
{
    const Record variety(rcredf(dbcur, seed.variety, rec::variety::file));
    if (!variety) return false;
    uchar text[100];
    ucl(cpn(fdget(variety, rec::variety::kind, 1), text, 99));
    return std::string_view(reinterpret_cast<char*>(text)).find(kind) != std::string_view::npos;
}

bool is_priced_by_ton(u16 dbcur, const Seed& seed)
{
    return keeps_whole_numbers() && is_kind(dbcur, seed, "SAFFLOWER");
}

void HalstroStatement::put_own_terms()
{
    const bool is_later = p_.paid_back != 0;
    made_.title = is_later ? "Retains Payable, contract: " + text_in(p_.contract, po::number) : made_.title;
    put_terms();
    if (!is_later) return;
    constexpr u16 five_years = 1825;
    const u16 due = u16(made_.day + five_years);
    const std::string year = shown_day(due).substr(6);
    fdput(record_, pi::terms, 1, ("Yr " + year).c_str());
    fixput<u16>(record_, pi::due, due);
    const std::string type = text_in(record_, pi::description, 2);
    fdput(record_, pi::description, 2, (type.substr(0, type.find("pmt ")) + shown_day(due)).c_str());
}

// The first payment brings the seed into the house at the price of the contract, a later one what was put right since; each
// payment has a price of its own.
bool HalstroStatement::add_own_delivery(const Delivery& one)
{
    const bool by_ton = one.a_price != 1;
    is_dichondra_ = is_kind(p_.dbcur, one.seed, "DICHONDRA");
    const char* const per = by_ton ? " per Ton" : " per Lb";
    const i64 pounds = p_.payee.part(one.quantity);
    const Quantity quantity(share(pounds, 1, one.a_price));
    const bool by_contract = p_.payee.is(po::f_contract_price);
    const auto text = [&](const char* what, UnitPrice price) {
        return (by_contract ? "Contract price" : "Pool price") + std::string(what) + "$" + quantity_text(price) + per +
               ", share: " + percent_text(p_.payee.share()) + " of " + quantity_text(one.quantity) + " pounds";
    };
    const UnitPrice agreed = price_agreed(p_.dbcur, p_.contract, one);
    if (const i64 value = p_.payee.part(one.value_at(agreed));
        p_.kind == harvest_advance || value != sum_of(worth_before(one.seed))) {
        const u16 at = line_of(one.seed, {quantity, 0, agreed, text(", in all: ", agreed)}, value);
        fdput(record_, pi::unit, at, by_ton ? "U" : "L");
        if (by_ton) fdput(record_, pi::package, at, "2000 L");
        if (!bring_worth(at, one, value)) return false;
        amount("To inventory", -value, accounts_[reserve]);
    }
    if (!one.has_price) return true;
    const i64 paid = p_.payee.part(one.value_at(one.price));
    // Its worth has come with the harvest: a line that names the seed would bring it once more.
    const u16 at = line({quantity, 0, one.price, text(", this pmt: ", one.price)}, paid, accounts_[reserve]);
    rlput(record_, pi::order, at, p_.contract->MMD_RCD->RCD_mlDMA);
    bought_ += paid;
    if (by_ton) safflower_ += pounds;
    return true;
}

void HalstroStatement::add_charges()
{
    const auto take = [&](int field, const char* text, int sign, Account account) {
        if (const i64 cents = cents_given(p_.request, field); cents) amount(text, sign * cents, accounts_[account]);
    };
    take(pr::paid_to_date, "Less payments to date", -1, reserve);
    add_milling(accounts_[due_from_growers]);
    take(pr::hauling, "Plus hauling allowance", 1, due_from_growers);
    if (const i64 cents = cents_given(p_.request, pr::seedstock_value); cents)
        amount("Less " + quantity_text(decimals_given(p_.request, pr::seedstock_pounds)) + " Lbs seedstock", -cents,
               accounts_[stock_seed_adjusted]);
    if (p_.drying) amount("Safflower drying charge", -p_.drying, accounts_[drying]);
    if (p_.scalping) amount("Safflower scalping charge", -p_.scalping, accounts_[scalping]);
}

void HalstroStatement::add_bonus()
{
    double rate = 0, second = 0;
    GetEarlySignup(&rate, &second);
    const bool is_early = CheckFlagString(fdget(p_.contract, po::codes, 1), "F");
    if (!safflower_ || !is_early || !(rate > 0) || !p_.payee.is(po::f_grower)) return;
    const Quantity tons(share(safflower_, 1, pounds_a_ton));
    const UnitPrice price(std::llround(rate * 10000));
    line({tons, 0, price, "Early signup bonus"}, price_of_all(price, tons), accounts_[early_signup]);
}

static std::string retains_text(const char* words, double percent, i64 total)
{
    return words + percent_text(std::llround(percent * 100)) + " on total $" + quantity_text(total * 100);
}

void HalstroStatement::hold_back()
{
    double dichondra = 0, other = 0;
    GetRetainsPercent(&dichondra, &other);
    const double percent = is_dichondra_ ? dichondra : other;
    made_.held_back = share(bought_, std::llround(percent * 100), 10000);
    if (made_.held_back)
        amount(retains_text("Less retains of ", percent, bought_), -made_.held_back, accounts_[members_retains]);
}

void HalstroStatement::pay_back()
{
    const u16 at = amount("Retains payable", p_.paid_back, accounts_[members_retains]);
    rlput(record_, pi::order, at, p_.contract->MMD_RCD->RCD_mlDMA);
}

bool HalstroStatement::fill()
{
    const std::vector<Delivery> all = deliveries_in(p_);
    put_own_terms();
    if (!all.empty()) made_.text = contract_text(all.front());
    fdput(record_, pi::description, 3, made_.text.c_str());
    if (p_.paid_back) return pay_back(), true;
    for (const Delivery& one : all)
        if (!add_own_delivery(one)) return false;
    add_charges();
    if (p_.kind == members_settlement) {
        add_bonus();
        if (!p_.deferred) hold_back();
    }
    return withdraw_worth();
}

}  // namespace settleup
