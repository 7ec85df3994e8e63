// What speaks against filing an invoice, or ending one: each check tells why, places the cursor, or asks.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "../../trade/sales_orders.h"
#include "../../trade/stacks.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::item_si;

// In the order in which a clerk reads his invoice.
bool Invoice::refuses()
{
    if (own_.pos_mode) sell_to_anyone();
    if (lacks_customer() || Posted::refuses() || refuses_lines(p_.p_SK)) return true;
    using Check = bool (Invoice::*)();
    constexpr Check checks[] = {
        &Invoice::leaves_payer,
        &Invoice::lacks_goods,
        &Invoice::sells_what_comes_back,
        &Invoice::lacks_price_of_seed,
        &Invoice::lacks_number,
        &Invoice::refuses_layaway,
        &Invoice::refuses_customer_on_hold,
        &Invoice::lacks_stock,
        &Invoice::lacks_account,
        &Invoice::refuses_rest_of_certificate,
        &Invoice::refuses_payment,
        &Invoice::refuses_debt_beyond_limit,
        &Invoice::refuses_credit,
        &Invoice::refuses_less_than_was_credited,
        &Invoice::refuses_order,
        &Invoice::lacks_customer_order,
        &Invoice::refuses_unsent_order,
        &Invoice::refuses_changed_order,
    };
    for (const Check check : checks)
        if ((this->*check)()) return true;
    told_of_rest_ = where_rest_stands();
    return false;
}

// ---- Who buys, and what

bool Invoice::lacks_customer()
{
    return !rlget(nullptr, p_.p_NM, 0) && is_blank(text_of(p_.p_OO)) &&
           refuse(*this, p_.p_NM, "Name error: the customer is missing");
}

bool Invoice::leaves_payer()
{
    return refuses_to_leave_payer(*this, si::payments, p_.p_TN, placing()(account_at(p_.p_TN, 0)));
}

// Whoever files at once was not asked the price of any color, nor is anybody at the counter. What was given off all of
// them there is given off each.
void Invoice::share_out_any_color()
{
    for (u16 line = 1, last = own_.pos_mode ? lines() : u16(0); line <= last; ++line)
        if (const Record item = item_at(line); item && leads_category(item)) note_agreement(p_.p_UP, line);
    share_out_ordered({own_.record, named_under_credit().record});
}

bool Invoice::lacks_goods()
{
    share_out_any_color();
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (lacks_item(*this, p_.p_IN, line)) return true;
        if (on_screen(p_.p_SK) && lacks_stack(*this, p_.p_SK, line)) return true;
        if (lacks_part(line))
            return refuse(*this, p_.p_IN, trade::part_is_required(linked_goods(p_.p_IN, line)).c_str(), line);
        if (own_.sells_seed && counted(line) && seed::lacks_lot(dbcur, seed_at(line)))
            return refuse(*this, p_.p_IN, "From which lot? Type .A1 for lot A1, or .* for a list.", line);
    }
    return false;
}

bool Invoice::sells_what_comes_back()
{
    for (u16 line = 1, last = gives_back() ? u16(0) : lines(); line <= last; ++line) {
        if (counted(line) <= 0 || cents_at(p_.p_XP, line) >= 0 ||
            !has_new_minus(own_.record, si::unit_price, line_on_file(p_.p_IN, line)))
            continue;
        const DMA item = rlget(nullptr, p_.p_IN, line);
        if (own_.sells_seed ? !seed_at(line).lot : !item || !was_bought(dbcur, item)) continue;
        const std::string goods = "of " + text_in(nullptr, p_.p_IN, line);
        if (agrees_to_move(counted(line), goods + " would leave the stock", "comes back")) continue;
        go_to(pws, p_.p_ND, line);
        return true;
    }
    return false;
}

bool Invoice::lacks_price_of_seed()
{
    if (!own_.sells_seed) return false;
    const std::vector<SeedMove> filed = own_.record ? seed::seed_on(own_.record, seed_sold) : std::vector<SeedMove>();
    return (!gives_back() && sells_pounds_as_bags(filed)) || refuses_strange_price() ||
           (!own_.record && cents_at(p_.p_GT, 0) && refuses_free_seed());
}

bool Invoice::lacks_number() { return is_blank(text_of(p_.p_NO)) && refuse(*this, p_.p_NO, "Invoice number error"); }

// Goods are put by as long as none of them was paid for or credited otherwise.
bool Invoice::refuses_layaway()
{
    if (!(own_.payment.terms_flags & TERMS_LAYAWAY)) {
        const u32 marked = own_.typed_on[p_.p_FL] ? typed_status(*this) & ~status() : 0;
        return marked & si::f_layaway &&  // its goods would leave
               refuse(*this, p_.p_TR, "To put goods by, type LAYAWAY at Terms.");
    }
    if (own_.sells_seed)
        return refuse(*this, p_.p_TR, "Seed is kept for a customer by a sales order, not by a layaway.");
    if (!own_.record || status() & si::f_layaway) return false;
    if (rllin(own_.record, si::payments))
        return refuse(*this, p_.p_TR, "What receipts have paid can't be put by any more");
    return has_memos(*this) && refuse(*this, p_.p_TR, "What was credited can't be put by any more");
}

bool Invoice::refuses_customer_on_hold()
{
    const Record buyer = own_.record ? Record() : customer();
    return buyer && !user_passes_hold(buyer);
}

// While a card has paid for them already, they go.
bool Invoice::lacks_stock()
{
    return supply.refuses_certificate_without_number() || refuses_parts_alone() || supply.refuses_missing_goods() ||
           (!own_.charge[0] && (supply.refuses_overspent_certificate() || supply.refuses_spent_certificate()));
}

// ---- What it comes to, and how it is paid

// What has none would be posted to suspense. The lines of a counter have no column for it.
bool Invoice::lacks_account()
{
    show_totals(true);
    for (u16 line = 1, last = own_.pos_mode ? u16(0) : lines(); line <= last; ++line)
        if (document::lacks_account(*this, p_.p_XP, p_.p_AC, line)) return true;
    for (const auto& [amount, account] : {std::pair{p_.p_TA, p_.p_TC}, {p_.p_TT, p_.p_TN}, {p_.p_CA, p_.p_CC}})
        if (document::lacks_account(*this, amount, account)) return true;
    return false;
}

bool Invoice::refuses_rest_of_certificate()
{
    return supply.refuses_rest_of_certificate() || supply.refuses_certificate_as_card();
}

bool Invoice::refuses_payment()
{
    return refuses_mark_of_paid(*this, !cents_at(p_.p_TT, 1)) ||
           (!own_.pos_mode && refuses_overpaid(*this, p_.p_GT, p_.p_CA, paid_by_others())) ||
           cards.refuses_dropped_payment() || till.refuses_minus() || till.refuses_debt() ||
           cards.refuses_declined_card();
}

// Goods should not be gone before somebody has seen that he owes too much.
bool Invoice::refuses_debt_beyond_limit()
{
    const i64 more = owed_more();
    if (!own_.credit_limit || more <= 0 || owed_now(*this) + more < own_.credit_limit) return false;
    if (!holds(rights::customers, RIGHT_FULL))
        return refuse(*this, p_.p_TR, "Customer exceeds credit limit. Redo as {CASH} sale");
    return !user_agrees("Customer exceeds credit limit - file anyway");
}

// ---- What is given back

bool Invoice::refuses_credit()
{
    if (!own_.record && lacks_link(p_.p_TO, 1))
        return refuse(*this, p_.p_TO, "Invoice not found");  // it would be a sale
    const auto credited = read_invoice(dbcur, on_screen(p_.p_TO) ? rlget(nullptr, p_.p_TO, 1) : 0);
    if (!own_.record && credited && credited.name() != rlget(nullptr, p_.p_NM, 0))  // who was typed since
        return refuse(*this, p_.p_TO, "Invoice doesn't belong to customer");
    if (!gives_back()) return false;
    if (const u16 line = add_certificates_of(credited, cents_at(p_.p_GT, 0))) {
        show_totals(true);
        return refuse(*this, p_.p_UP, goes_to_certificate, line);
    }
    if (!credited || !refuses_too_much_credit(*this, credited, cents_at(p_.p_GT, 0), paid_by_certificates()))
        return false;
    go_to(pws, p_.p_TO);
    return true;
}

bool Invoice::refuses_less_than_was_credited()
{
    return refuses_less_than_credited(*this, cents_at(p_.p_GT, 0), paid_by_certificates());
}

// ---- What was ordered

bool Invoice::refuses_order()
{
    if (lacks_link(p_.p_SO, 1)) return refuse(*this, p_.p_SO, "Order not found");
    return is_anothers_order(*this, p_.p_SO, si::order, open_orders()) &&
           refuse(*this, p_.p_SO, "Sales order doesn't belong to customer");
}

bool Invoice::lacks_customer_order()
{
    return own_.po_required && is_blank(text_of(p_.p_PO)) && refuse(*this, p_.p_PO, "Customer requires purchase order");
}

bool Invoice::refuses_unsent_order()
{
    const Record order(own_.record ? nullptr : rcredf(dbcur, rlget(nullptr, p_.p_SO, 0), rec::so::file));
    const std::string unsent = unsent_order(dbcur, order);
    return !unsent.empty() && !user_agrees(("?" + unsent + " - file anyway").c_str());
}

bool Invoice::refuses_changed_order()
{
    return refuses_order_drawn_on(dbcur, rlget(nullptr, p_.p_SO, 0), open_orders(), own_.order_as_taken);
}

bool Invoice::is_overtaken() const
{
    return refuses_overtaken_order(dbcur, rlget(nullptr, p_.p_SO, 0), open_orders(), own_.order_as_taken);
}

// What he has ordered is still open on another order; or on none, since a quote is done with once some of it is billed.
std::string Invoice::where_rest_stands() const
{
    if (own_.record || gives_back() || cents_at(p_.p_GT, 0) < 0) return {};
    const DMA billed = rlget(nullptr, p_.p_SO, 0);
    if (own_.sells_seed) return billed ? "" : told_of_seed_order();
    const bool is_quote = billed && !keeps_rest(dbcur, billed);
    for (u16 line = 1; is_quote && line <= lines(); ++line)
        if (quantity_in(text_of(p_.p_QO, line)) > quantity_in(text_of(p_.p_ND, line)))
            return ". What is still to come stands on no order";
    return told_of_order_beside(*this, sales_orders, billed, p_.p_IN, p_.p_DS, lines(), p_.p_SK);
}

// ---- The rest of what filing and ending ask

// Of a layaway nothing but its deposit stands in the books, and that stays there.
bool Invoice::period_allows_filing()
{
    if (!hands_over()) return Posted::period_allows_filing();
    return document::period_allows(dttos(text_of(p_.p_DT)), "Document date", "file");
}

const char* Invoice::says_nothing() const
{
    for (u16 line = 1; own_.pos_mode && line <= lines(); ++line) {
        const bool takes_back = on_screen(p_.p_MARK) && !is_blank(text_of(p_.p_MARK, line));  // the line for a group
        if (cents_at(p_.p_XP, line) && is_blank(text_of(p_.p_IN, line)) && is_blank(text_of(p_.p_DS, line)) &&
            !takes_back)
            return "A line costs something and says nothing";  // an amount that was meant for what the customer gives
    }
    return says_nothing_of(cents_at(p_.p_GT, 0), "Invoice total is zero");
}

bool Invoice::objects(Fate fate)
{
    if (own_.sells_seed && seed::misses_seed(*this, fate, {seed_on(own_.record, seed_sold)})) return true;
    if (fate == Fate::unvoided) return objects_to_come_back();
    if (!is_void() && !cards.is_voiding() && till.charged_on_file() &&
        !user_agrees("The card stays charged. \"Void card sale\" gives the money back, too. Continue"))
        return true;
    const std::vector<Goods> sold = has_effect() ? goods_sold(own_.record) : std::vector<Goods>();
    if (!user_spends_again(sold, {}) || !user_goes_without(sold)) return true;
    const i64 at_once = posted_amount({own_.record, own_.entry}, si::cash_line, 1);
    const bool is_paid = rllin(own_.record, si::payments) && fixget<i64>(own_.record, si::paid) != at_once;
    return (is_paid && !user_changes_paid()) || (!is_void() && refuses_to_leave_memos(*this));
}

// Its goods leave again.
bool Invoice::objects_to_come_back()
{
    if (refuses_to_ship_twice()) return true;
    if (till.is_card_void() && !user_agrees("Its card payment was voided, but it would count as paid. Continue"))
        return true;
    const std::vector<Goods> sold = goods_sold(own_.record);
    lacks_knowingly_ = user_spends_again({}, sold) &&
                       supply.user_sells_anyway(missing_goods({}, sold, stops_at_none()), " - continue");
    return !lacks_knowingly_;
}

}  // namespace bloominvoice
