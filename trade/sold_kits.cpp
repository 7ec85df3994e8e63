// Lines that an order brings, and kits with their parts.
#include "priced_lines.h"
#include "../document/proposals.h"
#include "orders.h"
#include "rec/inv.h"
#include "rec/item_so.h"

namespace trade
{

// ---- From orders

// A part that was short when its kit went, and was paid by parts, is sold alone now: like the kit, at the part's price.
void PricedLines::take_ordered_line(MMD* order, u16 from, u16 line, u16 gone_kit)
{
    namespace so = rec::item_so;
    const std::pair<u16, int> texts[] = {{c_.p_QO, so::open},        {c_.p_ND, so::open},    {c_.p_DS, so::description},
                                         {c_.p_PC, so::price_level}, {c_.p_TX, so::taxable}, {c_.p_KT, so::line_code},
                                         {c_.p_KP, so::part_price}};
    for (const auto& [column, field] : texts)
        if (on_screen(column)) set_line(column, line, text_in(order, field, from).c_str());
    if (gone_kit) {
        for (const u16 column : {c_.p_KT, c_.p_KP})
            if (on_screen(column)) set_line(column, line, "");
        set_line(c_.p_TX, line, text_in(order, so::taxable, gone_kit).c_str());
    }
    line_taken(order, from, line);
    const uchar* const price = fdget(order, gone_kit ? so::part_price : so::unit_price, from);
    if (!is_blank(price)) put_exact_price(c_.p_UP, line, filed_price(price));
    const GL account = ordered_account(order, sales_orders, gone_kit ? gone_kit : from);
    if (account.gl) set_account(c_.p_AC, line, account);
    const Record item = show_ordered_item(m_.dbcur, order, sales_orders, from, c_.p_IN, line);
    if (!item) {
        show_amount(line);
        if (cents_at(c_.p_XP, line)) give_defaults(line);
        return;
    }
    if (price_at(line) < 0 && is_certificate(item) && !is_standing(order, sales_orders)) {  // others may have its money
        const i64 paid = paid_on_order(m_.dbcur, order, rlget(order, so::lot, from), m_.block.address);
        put_price(line, UnitPrice(std::min<i64>(price_at(line) + paid * 100, 0)));
    }
    if (is_blank(text_of(c_.p_DS, line))) set_line(c_.p_DS, line, words_for(item, line).c_str());
    const bool is_priced = !is_blank(price) || !is_blank(text_of(c_.p_KT, line));
    if (!is_priced) return price_line(line, item, true);
    show_amount(line);
    item_placed(line, item, {});
    if (!is_kit_part(text_of(c_.p_KT, line)[0])) give_defaults(line);
}

void PricedLines::take_ordered_lines(MMD* order)
{
    namespace so = rec::item_so;
    const u16 count = lines_on(order, sales_orders);
    u16 line = lines(), gone_kit = 0;
    for (u16 from = 1; from <= count && line < most_; ++from) {
        const bool comes = is_to_come(order, sales_orders, from);
        const uchar code = fdget(order, so::line_code, from)[0];
        if (code != PART_PRICED) gone_kit = code == KIT && !comes ? from : 0;
        if (comes) take_ordered_line(order, from, ++line, gone_kit);
    }
    share_out_ordered();
}

// ---- Kits

// Those of an earlier choice; else they would be offered twice.
void PricedLines::remove_parts(u16 line)
{
    while (is_kit_part(text_of(c_.p_KT, u16(line + 1))[0])) delete_line(u16(line + 1));
}

// Of no kits there were no parts: nothing tells any more how many belong to one.
void PricedLines::renew_parts(u16 line)
{
    const Record kit = item_at(line);
    if (!kit) return;
    if (text_of(c_.p_KT, u16(line + 1))[0] == PART_PRICED) set_line(c_.p_UP, line, "");  // they say what it costs
    remove_parts(line);
    expand_kit(kit, line);
}

static u16 parts_of(MMD* kit)
{
    return std::max({rllin(kit, rec::inv::part), fdlin(kit, rec::inv::part_quantity), fdlin(kit, rec::inv::part_text)});
}

// A kit among the parts only says what they are: its own parts leave the shelf. Once it has a price they cost nothing.
u16 PricedLines::take_apart(MMD* kit, u16 line, KitParts& all)
{
    const uchar code = all.code;
    const bool has_price = code == PART_PRICED ? cents_at(c_.p_KP, line) : price_at(line);
    set_link(c_.p_IN, line, "", 0);
    if (on_screen(c_.p_UC)) set_line(c_.p_UC, line, "");
    if (code == PART_OF_GIFT && has_price) all.code = PART_OF_WHOLE;
    const u16 last = add_parts(kit, line, all);
    all.code = code;
    for (u16 part = u16(line + 1); code == PART_PRICED && has_price && part <= last; ++part)
        put_cents(c_.p_KP, part, 0, "0");
    return last;
}

// Below the line of their kit. Answers the last one.
u16 PricedLines::add_parts(MMD* kit, u16 line, KitParts& all)
{
    const i64 kits = quantity_in(text_of(c_.p_QO, line));
    const uchar code[] = {all.code, 0};
    all.open.push_back(kit->MMD_RCD->RCD_mlDMA);
    for (u16 part = 1; part <= parts_of(kit) && line < most_; ++part) {
        const DMA link = rlget(kit, rec::inv::part, part);
        const Record item(link ? rcredf(m_.dbcur, link, gbl->invfile[m_.dbcur]) : nullptr);
        const std::string text = text_in(kit, item ? rec::inv::number : rec::inv::part_text, item ? 1 : part);
        if (!item && text.empty()) continue;
        insert_line(++line);
        const i64 each = s8btd(fdget(kit, rec::inv::part_quantity, part));
        for (const u16 column : {c_.p_QO, c_.p_ND})
            if (each && on_screen(column)) set_line(column, line, quantity_text(share(each, kits, one_piece)).c_str());
        set_line(c_.p_KT, line, code);
        if (!item) {
            set_line(c_.p_DS, line, text.c_str());
            continue;
        }
        set_link(c_.p_IN, line, fdget(item, rec::inv::number, 1), link);
        set_line(c_.p_DS, line, words_for(item, line).c_str());
        price_line(line, item, true);
        const bool is_kit = fixget<u16>(item, rec::inv::flags) & rec::inv::f_kit && parts_of(item) &&
                            std::find(all.open.begin(), all.open.end(), link) == all.open.end();
        if (is_kit) {
            line = take_apart(item, line, all);
            continue;
        }
        if (!on_screen(c_.p_UC)) continue;
        const Goods goods = leaving(line);
        all.cost += share(cost_of(goods), -goods.quantity, all.kits);
    }
    all.open.pop_back();
    return line;
}

// The kit's own line when it has no parts.
u16 PricedLines::expand_kit(MMD* kit, u16 header)
{
    if (!parts_of(kit)) {
        message(MSGF_TIMED, "Not a kit");
        return header;
    }
    const bool has_price = !is_blank(text_of(c_.p_UP, header));
    KitParts all{!has_price         ? PART_PRICED
                 : price_at(header) ? PART_OF_WHOLE
                                    : PART_OF_GIFT,
                 quantity_in(text_of(c_.p_QO, header))};
    const u16 last = add_parts(kit, header, all);
    for (u16 part = u16(header + 1); are_priced_together() && all.code == PART_PRICED && part <= last; ++part)
        if (const Record item = cents_at(c_.p_KP, part) ? item_at(part) : Record())  // those below count now, too
            place_price(part, answer_for(part, item, quantity_in(text_of(c_.p_QO, part))));
    if (all.code == PART_OF_WHOLE && on_screen(c_.p_UC)) put_cents(c_.p_UC, header, all.cost, "0");
    ship_parts(header);  // whoever says first that fewer go than are ordered
    note_followers(header, last);
    show_amount(header);
    return last;
}

// What came with a line that somebody typed is no more looked through than that: the next one is typed behind it. Only
// where a kit lets the clerk choose he is led to its part.
void PricedLines::note_followers(u16 line, u16 last)
{
    if (!was_typed(c_.p_IN, line) && !line_on_file(c_.p_IN, line)) return;
    for (u16 next = u16(line + 1); next <= last; ++next)
        if (!srhm(text_of(c_.p_IN, next), "*?")) note_typed(c_.p_KT, next);
}

void PricedLines::ship_parts(u16 kit)
{
    const i64 ordered = quantity_in(text_of(c_.p_QO, kit));
    if (!on_screen(c_.p_ND) || is_blank(text_of(c_.p_ND, kit)) || !ordered) return;
    for (const auto& [part, goes] : parts_with(kit, quantity_in(text_of(c_.p_ND, kit)), ordered)) {
        if (is_blank(text_of(c_.p_QO, part))) continue;  // mere words
        set_line(c_.p_ND, part, quantity_text(goes).c_str());
        show_amount(part);
    }
}

}  // namespace trade
