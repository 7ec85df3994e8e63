// The lines of an order: quantity times unit cost is the amount, whichever two are typed.
#include "buyorders.h"
#include "../../document/orders.h"
#include "rec/aux.h"
#include "rec/inv.h"

using namespace document;

namespace buyorders
{

// A line shows what one costs also when none is ordered.
static i64 shown_quantity(u16 prompt_number, u16 line)
{
    const i64 quantity = quantity_in(text_of(prompt_number, line));
    return quantity ? quantity : one_piece;
}

void Order::show_amount(u16 line)
{
    if (is_blank(text_of(p_.p_UC, line))) return set_line(p_.p_XC, line, "");
    put_cents(p_.p_XC, line, price_of_all(cents_at(p_.p_UC, line), shown_quantity(p_.p_QO, line)), "0");
}

void Order::show_total()
{
    i64 total = 0;
    for (u16 line = 1; line <= line_count(p_.lines()); ++line)
        total += price_of_all(cents_at(p_.p_UC, line), quantity_in(text_of(p_.p_QO, line)));
    put_cents(p_.p_GT, 0, total, "0");
}

void Order::enter_line()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // it still stands
        if (!begin_change(*this)) return;
        for (const u16 gone : {p_.p_UC, p_.p_XC}) set_line(gone, line, "");
        return show_total();
    }
    if (change_refused(*this)) return;
    if (column == p_.p_QO && line > most_lines) {
        message(MSGF_TIMED, "Order can't have more than 500 lines");
        clear_line(p_.lines(), line);
        return go_to(pws, column, most_lines);
    }
    if (column == p_.p_QO && is_blank(text_of(p_.p_ND, line))) set_line(p_.p_ND, line, text_of(column, line));
    if (column == p_.p_QO || column == p_.p_UC) show_amount(line);
    if (column == p_.p_XC)
        put_cents(p_.p_UC, line, price_of_one(cents_at(column, line), shown_quantity(p_.p_QO, line)), "0");
    if (column == p_.p_DS && !is_blank(text_of(column, line))) {
        if (is_blank(text_of(p_.p_AC, line))) set_account(p_.p_AC, line, own_.expense);
        if (is_blank(text_of(p_.p_UC, line)) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_UC, line);
    }
    show_total();
}

// ---- Items

// What one costs as it is bought, on the item's own account; a serial number, lot or place may have a profit center.
void Order::open_item(MMD* item, const DMA (&parts)[3], u16 line)
{
    set_line(p_.p_DS, line, fdget(item, rec::inv::description, 1));
    i64 cost = fixget<i64>(item, rec::inv::cost);
    if (const i32 factor = fixget<i32>(item, rec::inv::unit_factor)) cost = share(cost, factor, one_piece);
    put_cents(p_.p_UC, line, cost, "0");
    show_amount(line);
    if (rlget(nullptr, p_.p_AC, line)) return;
    GL account{};
    account.gl = rlget(item, rec::inv::accounts, 1);
    account.pc1 = rlget(item, rec::inv::accounts, 2);
    const auto part = std::find_if(std::begin(parts), std::end(parts), [](DMA link) { return link != 0; });
    if (const Record record(part == std::end(parts) ? nullptr : rcred(dbcur, *part)); record)
        if (const DMA centre = rlget(record, rec::aux::profit_centre, 1)) account.pc1 = centre;
    set_account(p_.p_AC, line, account);
}

void Order::go_on_from_item(MMD* item, u16 line)
{
    const bool asks_cost = fixget<u16>(item, rec::inv::flags) & rec::inv::f_ask_cost;
    const bool asks_words = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_ask_description;
    if (!cents_at(p_.p_UC, line) || asks_cost) return go_to(pws, p_.p_UC, line);
    if (is_blank(text_of(p_.p_DS, line)) || asks_words) return go_to(pws, p_.p_DS, line);
    if (rlget(nullptr, p_.p_AC, line)) return go_to(pws, p_.p_QO, u16(line + 1));
    if (line > 1) set_account(p_.p_AC, line, account_at(p_.p_AC, u16(line - 1)));
    go_to(pws, p_.p_AC, line);
}

void Order::enter_item()
{
    if (leads_elsewhere(pws) || pws->G_action == EXIT_ESC || pws->G_action == EXIT_BACK || change_refused(*this))
        return;
    const u16 line = pws->G_fldlin;
    Goods goods;
    Record item;
    if (document::enter_item(pws, LK_EMPTY_OK | LK_NO_MARKUP_ITEMS, 3, goods, item) == Entry::only_looked) return;
    for (const u16 column : {p_.p_DS, p_.p_UC, p_.p_XC}) set_line(column, line, "");
    if (item) {
        DMA parts[] = {goods.serial, goods.lot, goods.place};
        set_line(p_.p_IN, line, item_text(dbcur, item, parts).c_str());
        open_item(item, parts, line);
    }
    show_total();
    if (pws->G_action != EXIT_ENTER || (!item && !is_blank(text_of(p_.p_IN, line)))) return;
    if (item)
        go_on_from_item(item, line);
    else
        go_to(pws, p_.p_DS, line);
}

}  // namespace buyorders
