// A customer's memo on the screen: what his record says of prices and tax, and what of it stands beside its lines.
#include "custnotes.h"
#include "../../document/proposals.h"
#include "../../trade/party_heads.h"
#include "../../trade/sold.h"
#include "layouts.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"

using namespace trade;

namespace custnotes
{

bool CustomerMemo::is_hidden(MMD* memo) const
{
    return own_.limit_salesman && is_sold_by_others(dbcur, memo, rec::item_si::salesman);
}

void CustomerMemo::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_SM || prompt_number == p_.p_NM) return enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_TC || prompt_number == p_.p_CC) enter_account();
    Memo::look_up(prompt_number);
}

void CustomerMemo::put_defaults()
{
    Memo::put_defaults();
    set_account(p_.p_TC, 0, own_.tax);
    set_account(p_.p_CC, 0, own_.cash);
    own_.terms.put_usual(own_.company_defaults);
    own_.tax_district[0] = 0;
    own_.cash_follows = 0;
}

// ---- The customer

// Whoever is named instead gets his own salesman, prices and taxes; an invoice's goods come back as they were sold.
void CustomerMemo::enter_name()
{
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    const bool follows = pws->G_prompt == p_.p_NM && !rlget(nullptr, p_.p_TO, 0);
    const std::vector<UsualLine> usual = follows ? usual_lines() : std::vector<UsualLine>();
    Memo::enter_name();
    const DMA now = rlget(nullptr, p_.p_NM, 0);
    if (!now || now == before) return;
    const auto heads = [this](DMA name) {
        return agreed_heads(*this, {.salesman = p_.p_SM}, partner_of(dbcur, name, rec::name::customer));
    };
    if (follows) take_heads(*this, heads(before), heads(now));
    price_usual_lines(usual);
    show_totals();
}

void CustomerMemo::take_party(MMD* customer, DMA before)
{
    if (fixget<u16>(customer, rec::ar::flags) & rec::ar::f_hold &&
        !user_agrees("?Authorization must be obtained to process this sale.\xFE"
                     "Have you received authorization?")) {
        own_.bad_name = 1;
        rlput(nullptr, p_.p_NM, 0, 0);
        return go_to(pws, p_.p_NM);
    }
    const i64 rate = own_.terms.tax_rate;
    own_.terms.read(dbcur, rlget(nullptr, p_.p_NM, 0), customer);
    take_terms(agreed_terms(customer));
    if (stays_on_accounts(before)) {
        own_.terms.tax_rate = rate;
        return;
    }
    if (own_.record && keeps_tax_rate(*this, rlget(nullptr, p_.p_NM, 0)))
        own_.terms.tax_rate = tax_rate_of(own_.record, own_.terms.tax_rate);
    GL district;
    GetTaxratesRate(dbcur, rlget(nullptr, p_.p_NM, 0), 0, dttos(text_of(p_.p_DT)), &district, nullptr,
                    own_.tax_district, 9);
    set_account(p_.p_TC, 0, district.gl ? district : agreed_account(customer, rec::ar::tax_account, own_.tax));
    set_account(p_.p_TN, 0, account_with(customer));
    show_totals(false);
}

GL CustomerMemo::account_with(MMD* customer) const
{
    return agreed_account(customer, rec::ar::receivable_account, own_.total_account);
}

// ---- From file

void CustomerMemo::show_own()
{
    Memo::show_own();
    const Filed filed{own_.record, own_.entry};
    cpn(fdget(filed.document, rec::item_si::tax_district, 1), own_.tax_district, 9);
    if (!filed.entry) return;
    const DMA name = party_of(filed);
    own_.terms.put_usual(own_.company_defaults);
    own_.terms.read(dbcur, name, partner_of(dbcur, name, rec::name::customer));
    own_.terms.tax_rate = tax_rate_of(filed.document, own_.terms.tax_rate);
    put_cents(p_.p_TA, 0, -stored() * posted_amount(filed, rec::item_si::tax_line, 1));
    set_account(p_.p_TC, 0, own_.tax);
    show_posted_account(filed, rec::item_si::tax_line, 1, p_.p_TC);
    put_cents(p_.p_CA, 0, stored() * posted_amount(filed, rec::item_si::cash_line, 1));
    set_account(p_.p_CC, 0, own_.cash);
    show_posted_account(filed, rec::item_si::cash_line, 1, p_.p_CC);
    // What was typed is what he got. It follows the goods only where their invoice was paid at once.
    const Invoice corrected = credited();
    const bool was_paid =
        own_.payment.terms_flags & TERMS_CASH || (corrected.record && corrected.entry_amount(rec::item_si::cash_line));
    own_.cash_follows = was_paid && given_in_cash() && cents_at(p_.p_TT, 0) >= 0;
    own_.on_account = cents_at(p_.p_TT, 0);
    put_cents(p_.p_GT, 0, cents_at(p_.p_TT, 0) + given_in_cash(), "0");
}

i32 CustomerMemo::search_own(const Filed& filed, u16 prompt_number)
{
    KeyTest key(own_.sr, dbcur);
    if (prompt_number == p_.p_TA) return key.number(-stored() * posted_amount(filed, rec::item_si::tax_line, 1));
    if (prompt_number == p_.p_CA) return key.number(stored() * posted_amount(filed, rec::item_si::cash_line, 1));
    return Memo::search_own(filed, prompt_number);
}

// ---- Totals

static i64 tax_charged(const Invoice& i) { return i.is_void() ? 0 : -i.entry_amount(rec::item_si::tax_line); }
static i64 goods_charged(const Invoice& i) { return standing_total(i) - tax_charged(i); }

// Goods come back piece by piece, and each piece and its tax are whole cents: with the last one goes what is left.
i64 CustomerMemo::tax_on(const SalesTotals& totals) const
{
    const i64 tax = totals.tax(own_.terms.tax_rate);
    const Invoice sale = own_.is_debit ? Invoice() : credited();
    if (!sale || !tax) return tax;
    const i64 rounded = rllin(sale.record, sale.memos()), more = totals.sum - left_by_memos(*this, sale, goods_charged);
    if (std::abs(more) > rounded) return tax;
    const i64 left = left_by_memos(*this, sale, tax_charged) - more;
    return std::abs(left - tax) <= 2 * rounded ? left : tax;
}

// A memo on file stays as it is while nobody changes what it comes to.
void CustomerMemo::show_totals(bool keeps_tax)
{
    const Invoice sale = own_.is_debit || (own_.record && keeps_tax) ? Invoice() : credited();
    if (sale) give_back_to_certificates(sale);
    screen_totals();  // a kit that is sold by its parts costs what they do
    SalesTotals totals;
    for (u16 line = 1, last = fdlin(nullptr, p_.p_XP); line <= last; ++line) {
        const i64 amount = cents_at(p_.p_XP, line);
        totals.sum += amount;
        if (is_taxed(text_of(p_.p_TX, line))) totals.taxable += amount;
    }
    if (!keeps_tax) put_cents(p_.p_TA, 0, tax_on(totals));
    const i64 sum = take_off_money_first(sale, totals.sum + cents_at(p_.p_TA, 0));
    if (own_.cash_follows) put_cents(p_.p_CA, 0, sum - std::clamp<i64>(sum, 0, own_.on_account));
    put_cents(p_.p_GT, 0, sum, "0");
    put_cents(p_.p_TT, 0, sum - given_in_cash(), "0");
}

// ---- Filing

// Only what is charged can go beyond what a customer may owe; what a filed memo had charged is part of his balance.
bool CustomerMemo::exceeds_limit() const
{
    const Record name(rcred(dbcur, rlget(nullptr, p_.p_NM, 0)));
    const Record customer = linked(dbcur, name, rec::name::customer);
    const i64 limit = customer ? i64(s8btd(fdget(customer, rec::ar::credit_limit, 1))) : 0;
    if (!own_.is_debit || !limit) return false;
    const i64 before = own_.entry && !has_other_name(*this)
                           ? posted_amount({own_.record, own_.entry}, rec::item_si::total_line, 1)
                           : 0;
    return cents_at(p_.p_TT, 0) + fixget<i64>(customer, rec::ar::balance) - before >= limit;
}

// A machine that stands here is not the one that he brings back.
static bool user_moves_machines(const std::vector<Goods>& machines, const char* question)
{
    return std::ranges::all_of(missing_goods({}, machines, false), [question](const Missing& one) {
        return !one.is_serial || user_agrees(("?" + shortage_of(one) + question).c_str());
    });
}

bool CustomerMemo::refuses()
{
    const Invoice sale = credited();
    share_out_ordered({own_.record, sale.record});
    if (const u16 line = own_.is_debit ? u16(0) : add_certificates_of(sale, cents_at(p_.p_GT, 0))) {
        show_totals(true);
        return refuse(*this, p_.p_UP, goes_to_certificate, line);
    }
    if (Memo::refuses()) return true;
    if (lacks_account(*this, p_.p_TA, p_.p_TC)) return true;
    if (given_in_cash() && !rlget(nullptr, p_.p_CC, 0)) return refuse(*this, p_.p_CC, account_error);
    if (trade::refuses_overpaid(*this, p_.p_GT, p_.p_CA)) return true;
    for (u16 line = 1, last = fdlin(nullptr, p_.p_HC); line <= last; ++line)
        if (cents_at(p_.p_HC, line) < 0) return refuse(*this, p_.p_HC, "Negative cost encountered (SI)", line);
    const std::vector<Goods> before = own_.record && has_effect() ? goods_on_file() : std::vector<Goods>();
    if (!own_.is_debit && refuses_spent_credit(before)) return true;
    const std::vector<Goods> now = goods_typed();
    // One that is corrected may be ahead of its sale. What it gave back to a certificate may be spent by now.
    if (own_.record ? !before.empty() && !user_spends_again(before, now)
                    : !user_moves_machines(now, " - file anyway")) {
        pws->G_control |= GC_STAY;
        return true;
    }
    if (!exceeds_limit() || user_agrees("?Customer exceeds credit limit - file anyway")) return false;
    go_to(pws, p_.p_NM);
    return true;
}

bool CustomerMemo::objects(document::Fate fate)
{
    if (fate == document::Fate::unvoided && !own_.is_debit && refuses_spent_credit({})) return true;
    if (fate == document::Fate::unvoided && !user_moves_machines(goods_on_file(), " - continue")) return true;
    if (fate != document::Fate::unvoided && has_effect() && !user_spends_again(goods_on_file(), {})) return true;
    return Memo::objects(fate);
}

void CustomerMemo::post_totals(JournalMap& map)
{
    post(map, rec::item_si::tax_line, 0, -stored() * cents_at(p_.p_TA, 0), account_at(p_.p_TC, 0));
    Memo::post_totals(map);
    post(map, rec::item_si::cash_line, 0, stored() * given_in_cash(), account_at(p_.p_CC, 0));
}

bool CustomerMemo::write_own()
{
    fixput<u16>(own_.record, rec::item_si::tax_rate, filed_tax_rate(own_.terms.tax_rate));
    fdput(own_.record, rec::item_si::tax_district, 0, own_.tax_district);
    return Memo::write_own();
}

bool CustomerMemo::allows_account(u16 prompt_number, u32 type)
{
    if (prompt_number != p_.p_CC || type & rec::gl::f_cash) return Memo::allows_account(prompt_number, type);
    message(MSGF_TIMED, "Account type must be CASH");
    return false;
}

}  // namespace custnotes
