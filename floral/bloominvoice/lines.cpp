// The lines of an invoice: how many are ordered and shipped, what they come to and cost, and what all of it amounts to.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "outline.h"
#include "../../trade/orders.h"
#include "../../trade/payments.h"
#include "rec/aux.h"
#include "rec/inv.h"

using namespace trade;

namespace bloominvoice
{

// ---- Items

// Where nobody has typed others.
void Invoice::give_stock_accounts(u16 line, MMD* item)
{
    for (const GoodsColumn& of : goods_columns())
        if (!rlget(nullptr, of.column, line)) set_account(of.column, line, goods_account(item, of, line));
}

void Invoice::item_placed(u16 line, MMD* item, const PriceAnswer&)
{
    const bool has_parts = text_of(p_.p_KT, line)[0] == KIT;  // which cost what they cost
    if (!has_own_cost(line)) put_cost(p_.p_UC, line, has_parts ? UnitPrice() : cost_of(leaving(line)));
    give_stock_accounts(line, item);
}

u16 Invoice::take_item(MMD* item, u16 line)
{
    for (const u16 column : {p_.p_HC, p_.p_HI}) put_account(column, line, {}, "");  // those of the item before
    if (has_own_cost(line)) set_line(p_.p_KT, line, "");
    if (own_.pos_mode) forget_agreed_amount(line);
    const u16 last = PricedLines::take_item(item, line);
    uchar marks[4];  // whether the customer reads of what a kit is made
    get_pref(nullptr, -1, "PRINT KIT LINES", marks, 3);
    for (u16 part = u16(line + 1); marks[0] && on_screen(p_.p_MARK) && part <= last; ++part)
        set_line(p_.p_MARK, part, marks);
    return last;
}

void Invoice::enter_item()
{
    if (enters_nothing(pws) || change_refused(*this)) return;
    if (own_.sells_seed) return enter_seed();
    if (leaves_to_client(&TornelSteps::inventory_invoicedesk_tornel)) return;
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    const UnitPrice said = has_usual_price(line) ? UnitPrice() : price_at(line);
    constexpr u32 looks_up = LK_NO_FILTER_ITEMS | LK_NO_RULES;  // which serial number is asked below
    if (own_.scanning)
        look_up_scanned(line, looks_up);
    else
        PricedLines::enter_item(looks_up);
    const DMA now = rlget(nullptr, p_.p_IN, line);
    if (const Record order = order_named(now == before ? 0 : rlget(nullptr, p_.p_SO, 0)); order) {
        if (now && stands_for_words(order, sales_orders, before, said)) {  // whichever item that turns out to be
            put_price(line, said);
            show_amount(line);
        }
        sell_as_ordered(order, line);
        show_total();
    }
    // Hay is no item: its ticket and stack say which it is. The counter shows neither.
    if (pws->G_prompt == p_.p_DS && on_screen(p_.p_TK) && !own_.pos_mode) go_to(pws, p_.p_TK, line);
    if (own_.pos_mode || own_.scanning) take_scanned(line);
    for (u16 own = line; own == line || is_kit_part(text_of(p_.p_KT, own)[0]); ++own) {
        ask_parts(own);
        supply.sell_what_is_there(own);
        if (supply.refuses_beyond_part(own)) return;
    }
    if (!own_.pos_mode) ask_price_of_any(line);  // the counter shares them out at the usual one
}

// What stands for a category: once it is known how many, its price is asked, and then it is shared out.
void Invoice::ask_price_of_any(u16 line)
{
    const Record item = is_blank(text_of(p_.p_QO, line)) ? Record() : item_at(line);
    if (item && leads_category(item)) go_to(pws, p_.p_UP, line);
}

void Invoice::enter_parts()
{
    if (begin_change(*this)) choose_parts(pws->G_fldlin);
}

// ---- Costs

// Work and words cost what the clerk says; what comes from a shelf costs what was paid for it.
bool Invoice::has_own_cost(u16 line) const
{
    return text_in(nullptr, p_.p_KT, line).find(own_cost) != std::string::npos;
}

void Invoice::take_cost(u16 line)
{
    const Record item = item_at(line);
    if (item && !(fixget<u16>(item, rec::inv::flags) & rec::inv::f_no_stock))
        return put_cost(p_.p_UC, line, cost_of(leaving(line)));
    const std::string code = text_in(nullptr, p_.p_KT, line);
    set_line(p_.p_KT, line, (code.substr(0, code.find(',')) + (cents_at(p_.p_UC, line) ? own_cost : "")).c_str());
}

// Kits cost what their parts do.
void Invoice::show_cost()
{
    if (!on_screen(p_.p_CT)) return;
    i64 cost = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line)
        if (text_of(p_.p_KT, line)[0] != KIT) cost += price_of_all(cost_at(p_.p_UC, line), counted(line));
    put_cents(p_.p_CT, 0, cost);
}

// ---- What all of it comes to

void Invoice::show_total() { show_totals(false); }

// Payments stay with who has owed it until now.
i64 Invoice::paid_by_others() const { return loses_payments() ? 0 : own_.paid; }

i64 Invoice::given_at_once() const
{
    return own_.record ? sign() * posted_amount({own_.record, own_.entry}, rec::item_si::cash_line, 1) : 0;
}

// What others have paid is not paid a second time now. Where they paid too much, what was given at once stays all the
// same: a corrected word takes nothing out of the drawer.
i64 Invoice::still_open() const
{
    const i64 total = cents_at(p_.p_GT, 0);
    if (own_.paid_typed) return total;
    const bool is_typed = on_screen(p_.p_TE) && own_.typed_on[p_.p_TE];
    const i64 given = is_typed ? 0 : given_at_once(), paid = paid_by_others();
    return total < 0 ? std::max(total, std::min({total - paid, given, i64(0)}))
                     : std::min(total, std::max({total - paid, given, i64(0)}));
}

// A card that is still to be charged has paid nothing yet, and one that was charged pays no more because more is sold.
bool Invoice::pays_by_terms() const { return is_paid_at_once() && !till.is_authorized() && !till.charged_on_file(); }

void Invoice::show_totals(bool tax_typed)
{
    const auto sale = named_under_credit();
    if (sale) give_back_to_certificates(sale);
    screen_totals();  // kits that are sold by their parts cost what those do
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_XP); ++line) {
        const i64 amount = cents_at(p_.p_XP, line);
        // Lines that came to nothing were posted nowhere. Once they come to something, they need an account again.
        if (amount && is_blank(text_of(p_.p_AC, line))) give_defaults(line);
        sum += amount;
    }
    if (!tax_typed) {
        put_cents(p_.p_TA, 0, tax_by_rate());
        note_proposed(p_.p_TA, 1);
    }
    const i64 total = cards.follow_sale(take_off_money_first(sale, sum + cents_at(p_.p_TA, 0)));
    put_cents(p_.p_GT, 0, total, "0");
    if (on_screen(p_.p_SU)) put_cents(p_.p_SU, 0, total - cents_at(p_.p_TA, 0), "0");
    if (own_.pos_mode)
        till.take_tenders(total);
    else if (pays_by_terms())
        put_cents(p_.p_CA, 0, still_open());
    const i64 at_once = cents_at(p_.p_CA, 0);
    put_cents(p_.p_TT, 0, total - at_once);
    put_cents(p_.p_PD, 0, paid_by_others() + (own_.paid_typed ? 0 : at_once));
    show_cost();
    warn_of_limit();
}

// What this invoice adds to what he owes.
i64 Invoice::owed_more() const
{
    if (own_.payment.terms_flags & TERMS_LAYAWAY) return 0;  // its goods are still here
    const Filed filed{own_.record, own_.entry};
    const bool stands = own_.record && Posted::has_effect() && !has_other_name(*this);
    return sign() * cents_at(p_.p_TT, 1) - (stands ? posted_amount(filed, rec::item_si::total_line, 1) : 0);
}

void Invoice::warn_of_limit()
{
    if (own_.credit_warned || !own_.credit_limit || !own_.changed) return;
    const i64 more = owed_more();
    if (more <= 0 || own_.balance + more <= own_.credit_limit) return;
    own_.credit_warned = 1;
    message(MSGF_ATTENTION | MSGF_TIMED, "Customer exceeds credit limit. Redo as CASH sale");
}

// ---- What is typed

// What is shipped less than before stands on a line of its own, at the price of all of them. Who has only slipped
// wants no such line, on file or not: typed right again, the goods would be billed twice.
bool Invoice::split_line(u16 line, i64 rest)
{
    const std::string question = "?Bill the other " + quantity_text(rest) + " on a line of their own";
    if (lines() >= most_lines || !user_agrees(question.c_str())) return false;
    copy_line(line);
    set_line(p_.p_QO, u16(line + 1), quantity_text(rest).c_str());
    move_all_ordered(p_.p_QO, p_.p_ND, u16(line + 1));
    show_amount(u16(line + 1));
    return true;
}

void Invoice::take_ordered(u16 line)
{
    const i64 before = decimals_in(pws->G_old_kout), now = quantity_in(text_of(p_.p_QO, line)),
              shipped = decimals_in(text_of(p_.p_ND, line));
    const bool stays = now > 0 && moved_as_said(p_.p_ND, line), is_fewer = now < shipped && now < before;
    const bool is_alone = is_blank(text_of(p_.p_KT, line)) && rlget(nullptr, p_.p_IN, line),
               is_typed = !is_blank(text_of(p_.p_QO, line));  // who empties it orders nothing less
    const bool is_split = is_alone && is_typed && now > 0 && now < std::min(before, shipped) &&
                          split_line(line, std::min(before, shipped) - now);
    if (!stays || is_fewer) move_all_ordered(p_.p_QO, p_.p_ND, line);
    supply.sell_what_is_there(line);
    const bool is_agreed = is_split || (is_alone && is_typed && now <= before && is_part_of_order(line));
    if (!is_agreed) quantity_typed(line);  // which asks what so many cost
    if (!is_agreed && own_.sells_seed) follow_seed_quantity(line, before);
    take_shipped(line);  // all of a kit's parts, too
    leaves_to_client(&TornelSteps::inventory_invoicedesk_tornel);
    // Tab leads to what is shipped now; on a new line that is nearly always the same.
    const bool is_named = !is_blank(text_of(p_.p_IN, line)) || !is_blank(text_of(p_.p_DS, line));
    if (pws->G_action == EXIT_ENTER && !is_named) go_to(pws, p_.p_IN, line);
    go_on_from_quantity(line);
    if (pws->G_action == EXIT_ENTER) ask_price_of_any(line);
}

// Of fewer kits fewer parts are shipped. Nothing typed means none where something was ordered.
void Invoice::take_shipped(u16 line)
{
    if (is_blank(text_of(p_.p_ND, line)) && !is_blank(text_of(p_.p_QO, line))) set_line(p_.p_ND, line, "0");
    supply.sell_what_is_there(line);
    if (text_of(p_.p_KT, line)[0] == KIT) ship_parts(line);
    show_amount(line);
}

void Invoice::take_price(u16 line)
{
    supply.hold_to_certificate(p_.p_UP, line);
    const UnitPrice price = price_at(line);
    if (const u16 members = share_out_category(line)) {  // at the price of the one that stands for them
        for (u16 own = line; own < line + members; ++own) {
            put_price(own, price);
            show_amount(own);
        }
        return go_to(pws, p_.p_QO, u16(line + members));
    }
    if (price_at(line)) give_defaults(line);
    show_amount(line);
    if (!price_at(line) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_XP, line);
}

void Invoice::take_amount(u16 line)
{
    supply.hold_to_certificate(p_.p_XP, line);
    if (!cents_at(p_.p_XP, line)) return show_amount(line);
    give_defaults(line);
    price_from_amount(line);
}

void Invoice::take_column(u16 column, u16 line)
{
    if (column == p_.p_QO || column == p_.p_ND) supply.hold_to_certificate(column, line);
    if (column == p_.p_QO) return take_ordered(line);
    if (column == p_.p_ND && is_blank(text_of(p_.p_QO, line))) {  // then that is what its price is for
        if (own_.sells_seed)
            follow_seed_quantity(line, decimals_in(pws->G_old_kout));
        else
            follow_quantity(line, quantity_in(pws->G_old_kout), counted(line));
    }
    if (column == p_.p_ND) return take_shipped(line);
    if ((column == p_.p_UP || column == p_.p_XP) && on_screen(p_.p_DP))  // what was given off is in what is agreed now
        for (const u16 discount : {p_.p_UD, p_.p_DP}) set_line(discount, line, "");
    if (column == p_.p_UP) return take_price(line);
    if (column == p_.p_XP) return take_amount(line);
    if (column == p_.p_UC) return take_cost(line);
    if (own_.sells_seed && (column == p_.p_UM || column == p_.p_HP)) {
        if (accepts_measure(column, line)) follow_measure(line);
        return;
    }
    if (column == p_.p_PC && !is_blank(text_of(column, line)))
        return own_.sells_seed ? price_seed(line) : price_again(line);
    if (column != p_.p_DS || is_blank(text_of(column, line))) return;
    if (is_blank(pws->G_old_kout)) give_defaults(line);  // other words for the same thing change nothing else
    tell_seed_in_words(line);
    go_on_from_words(line);
}

void Invoice::take_tax_rate()
{
    if (const i64 typed = cents_at(p_.p_XR, 0); is_tax_rate(typed)) {
        own_.terms.tax_rate = typed;
        return;
    }
    put_cents(p_.p_XR, 0, own_.terms.tax_rate);
    message(MSGF_TIMED, wrong_tax_rate);
}

void Invoice::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool is_column = column >= p_.p_QO && column <= p_.p_TX;
    if ((is_column || column == p_.p_MARK) && pws->G_action == EXIT_DELETE_LINE) {
        if (begin_change(*this)) take_out(line);
        return;
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UP) || change_refused(*this)) return;
    if (is_column && is_beyond_last(line)) return;
    if (own_.pos_mode)
        enter_counter_line(column, line);
    else if (is_column)
        take_column(column, line);
    if (column == p_.p_TX && price_at(line)) give_defaults(line);
    if (column == p_.p_XR) take_tax_rate();
    if (column == p_.p_PD) {
        own_.paid_typed = 1;
        own_.paid = cents_at(column, 0);
        message(MSGF_TIMED, "No money is posted for this. What he pays now belongs in Paid now, or on a receipt.");
    }
    if (column == p_.p_TA && cents_at(column, 0) && pws->G_action == EXIT_ENTER && !rlget(nullptr, p_.p_TC, 0))
        go_to(pws, p_.p_TC);
    if (is_column) Outline(*this).follow_detail();
    const bool is_reworded = column == p_.p_DS && !is_blank(pws->G_old_kout);  // a tax that was typed stays
    show_totals(is_reworded || column == p_.p_TA || column == p_.p_PD || column == p_.p_CA);
}

}  // namespace bloominvoice
