// The lines of a quote: what they earn, and what all of them come to.
#include "quote.h"

using namespace trade;

namespace quote
{

void Quote::show_total()
{
    const SalesTotals totals = screen_totals();
    const i64 tax = totals.tax(own_.terms.tax_rate);
    put_cents(p_.p_TP, 0, share(totals.sum - totals.cost, whole_share, totals.sum));
    put_cents(p_.p_TT, 0, tax);
    put_cents(p_.p_GT, 0, totals.sum + tax, "0");
}

// ---- Profit, as a share of the price

void Quote::show_amount(u16 line)
{
    const i64 price = price_at(line);
    i64 cost = cents_at(p_.p_UC, line);
    for (u16 part = u16(line + 1); text_of(p_.p_KT, line)[0] == KIT && text_of(p_.p_KT, part)[0] == PART_PRICED; ++part)
        cost += share(cents_at(p_.p_UC, part), counted(part), counted(line));  // a kit has none but that of its parts
    if (price)
        put_cents(p_.p_PP, line, share(price - cost, whole_share, price), "0");
    else
        set_line(p_.p_PP, line, "");
}

// The cost follows from the price when only that is known, else the price from the cost, in whole cents. A kit that is
// sold by its parts earns what they do.
void Quote::take_profit(u16 line)
{
    const i64 left = whole_share - cents_at(p_.p_PP, line), cost = cents_at(p_.p_UC, line);
    const bool has_parts = text_of(p_.p_KT, line)[0] == KIT && text_of(p_.p_KT, u16(line + 1))[0] == PART_PRICED;
    if (has_parts) return show_amount(line);
    if (!cost)
        put_cents(p_.p_UC, line, share(price_at(line), left, whole_share));
    else if (left > 0)  // no price earns the whole of itself
        put_price(line, UnitPrice(share(cost, whole_share, left * cent) * cent));
    show_amount(line);
}

// A kit that is priced as a whole costs what its parts do, also when some of them are exchanged.
void Quote::cost_kit_of(u16 part)
{
    if (text_of(p_.p_KT, part)[0] != PART_OF_WHOLE) return;
    u16 kit = part;
    while (kit > 1 && text_of(p_.p_KT, kit)[0] != KIT) --kit;
    const i64 kits = counted(kit);
    if (!kits) return;
    i64 cost = 0;
    for (u16 line = u16(kit + 1); text_of(p_.p_KT, line)[0] == PART_OF_WHOLE; ++line)
        if (const Goods goods = leaving(line); goods.item) cost += share(cost_of(goods), -goods.quantity, kits);
    put_cents(p_.p_UC, kit, cost, "0");
    show_amount(kit);
    show_total();
}

// ---- What is typed

void Quote::enter_account()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    if (document::enter_account(*this, account) != Entry::chosen) return;
    if (column != p_.p_AC) return put_account(column, line, account);
    tax_as_booked(line, [&] { put_account(column, line, account); });
    if (!is_paid_ahead(line)) own_.terms.income = account;  // the next lines are of the same kind
}

// A quote keeps serial numbers only, and what is ordered from it would leave any lot.
void Quote::tell_dropped_parts(const std::string& typed, u16 line) const
{
    const Record item = item_at(line);
    const std::string number = item ? text_in(item, rec::inv::number) + "." : "";
    if (!item || rlget(nullptr, u16(p_.p_IN + 1), line) || cmpbcn(typed.c_str(), number.c_str(), int(number.size())))
        return;
    message(MSGF_TIMED, "A quote keeps no lot or place of its goods. Name it on the order.");
}

void Quote::enter_item()
{
    if (enters_nothing(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_IN) return enter_account();
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    const std::string typed(ctext(pws->G_kout).line());
    if (!leaves_to_client(&TornelSteps::inventory_quote_tornel))
        PricedLines::enter_item(LK_NO_FILTER_ITEMS | LK_NO_RULES);
    tell_dropped_parts(typed, line);
    if (rlget(nullptr, p_.p_IN, line) != before) cost_kit_of(line);
}

void Quote::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {
        if (!begin_change(*this)) return;
        take_out(line);
        return cost_kit_of(line);
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UP) || change_refused(*this)) return;
    if (column == p_.p_QO) {
        if (is_beyond_last(line)) return;
        quantity_typed(line);
        leaves_to_client(&TornelSteps::inventory_quote_tornel);
        go_on_from_quantity(line);
    } else if (column == p_.p_PC) {
        if (!is_blank(text_of(column, line))) price_again(line);
    } else if (column == p_.p_PP) {
        take_profit(line);
    }
    if ((column == p_.p_UP || column == p_.p_PP || column == p_.p_TX) && price_at(line)) give_defaults(line);
    if (column != p_.p_TX) show_amount(line);
    show_total();
    if (column == p_.p_QO) cost_kit_of(line);
    if (column == p_.p_DS) go_on_from_words(line);
}

}  // namespace quote
