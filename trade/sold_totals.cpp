// What the lines of a sale come to, on the screen and on file.
#include "priced_lines.h"
#include "layouts.h"
#include "rec/inv.h"

namespace trade
{

// Adds up the lines of a document into a sum, its taxable part and the cost. add_up sees the lines
// only through a function, so filed_totals can feed it from a record and screen_totals from the
// screen under the same rules. A kit followed by priced parts takes its price from them, unless
// agree_on_kit has made a typed price count for the whole. screen_totals therefore settles typed
// prices first, then adds up and writes the kit prices back.
SalesTotals add_up(u16 lines, const std::function<LineValues(u16)>& at,
                   const std::function<void(u16, UnitPrice)>& set_kit_price)
{
    SalesTotals totals;
    for (u16 line = 1; line <= lines; ++line) {
        const LineValues own = at(line);
        i64 parts = 0;
        UnitPrice price = own.price;
        u16 last = line;
        while (own.code == KIT && last < lines) {
            const LineValues part = at(u16(last + 1));
            if (part.code != PART_PRICED) break;
            parts += share(part.part_price, part.quantity, one_piece);
            totals.cost += price_of_all(part.cost, part.quantity);
            ++last;
        }
        if (last > line) {  // the quantities of the parts are those of all kits together
            // Two kits with 4 parts at 3.00 and 2 at 5.00 come to 22.00, so one kit costs 11.00. A
            // kit with quantity 0 is priced as if it were one, which avoids a division by zero.
            price = UnitPrice(share(parts, one_piece, own.quantity ? own.quantity : one_piece));
            if (set_kit_price) set_kit_price(line, price);
        } else {
            totals.cost += price_of_all(own.cost, own.quantity);
        }
        // Parts are not added to the sum themselves: their worth is in the kit's price, and the
        // kit's tax mark decides for them all.
        const i64 amount = price_of_all(price, own.quantity);
        totals.sum += amount;
        if (own.is_taxed) totals.taxable += amount;
        line = last;
    }
    return totals;
}

u16 unpaid_kit(u16 lines, const std::function<LineValues(u16)>& at)
{
    u16 kit = 0;  // of which none goes
    for (u16 line = 1; line <= lines; ++line) {
        const LineValues own = at(line);
        // A line that is no priced part ends the kit before it; only a kit with quantity 0 is
        // remembered.
        if (own.code != PART_PRICED) kit = own.code == KIT && !own.quantity ? line : u16(0);
        if (kit && kit != line && own.quantity && own.part_price) return kit;
    }
    return 0;
}

SalesTotals filed_totals(MMD* order)
{
    const DocumentSlots& at = document_slots(get_thread_dbcur(), order->MMD_RCD->RCD_fl);
    const int ordered = ordered_of(at, order);
    // The three fields may differ in length, and the longest decides, so no line is lost.
    const u16 lines = std::max({fdlin(order, ordered), fdlin(order, at.price), fdlin(order, at.unit_cost)});
    return add_up(lines, [&](u16 line) -> LineValues {
        const auto price = [&](int field) { return filed_price(fdget(order, field, line)); };
        return {quantity_in(fdget(order, ordered, line)),
                price(at.price),
                price(at.unit_cost),
                price(at.part_price),
                fdget(order, at.code, line)[0],
                is_taxed(fdget(order, at.taxable, line))};
    });
}

// What is typed for a kit's part, as its price or amount, is in what the kit costs, and not charged besides.
void PricedLines::take_part_prices()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        if (text_of(c_.p_KT, line)[0] != PART_PRICED || is_blank(text_of(c_.p_UP, line))) continue;
        // The price must be moved before its field is cleared. A blank field is passed over, so a
        // second call leaves the moved price alone.
        put_cost(c_.p_KP, line, price_at(line), "0");
        set_line(c_.p_UP, line, "");
        show_amount(line);
    }
}

LineValues PricedLines::values_at(u16 line) const
{
    // The values must stand in the order of the members of LineValues, the same as in
    // filed_totals.
    return {counted(line),
            price_at(line),
            on_screen(c_.p_UC) ? cost_at(c_.p_UC, line) : UnitPrice(),
            cost_at(c_.p_KP, line),
            text_of(c_.p_KT, line)[0],
            is_taxed(text_of(c_.p_TX, line))};
}

// Who agrees on a price for a kit whose parts have said what it costs pays that for all of them.
void PricedLines::agree_on_kit(u16 line)
{
    const bool says_costs = on_screen(c_.p_UC);
    const i64 kits = quantity_in(text_of(c_.p_QO, line));
    i64 cost = 0;
    for (u16 part = u16(line + 1); text_of(c_.p_KT, part)[0] == PART_PRICED; ++part) {
        std::string code = text_in(nullptr, c_.p_KT, part);
        // Only the first character of the code changes; what follows it is kept.
        code[0] = char(PART_OF_WHOLE);
        set_line(c_.p_KT, part, code.c_str());
        set_line(c_.p_KP, part, "");
        if (!says_costs) continue;
        // The quantities of parts are for all kits together, so the cost is divided down to one
        // kit: 4 parts at 3.00 in 2 kits add 6.00. The part's own cost then becomes 0, or it would
        // be counted twice.
        cost += share(cents_at(c_.p_UC, part), quantity_in(text_of(c_.p_QO, part)), kits ? kits : one_piece);
        put_cents(c_.p_UC, part, 0, "0");
        if (const Record item = item_at(part)) item_placed(part, item, {});
    }
    if (says_costs) put_cents(c_.p_UC, line, cost, "0");
}

SalesTotals PricedLines::screen_totals()
{
    const PWS* const pws = m_.pws;
    const u16 line = pws->G_fldlin;
    const bool is_price_typed =
        pws->G_control & GC_CHANGED && (pws->G_prompt == c_.p_UP || pws->G_prompt == c_.p_XP) && price_at(line);
    // Must come before add_up, which would otherwise write the sum of the parts over the price
    // just typed.
    if (is_price_typed && text_of(c_.p_KT, line)[0] == KIT && text_of(c_.p_KT, u16(line + 1))[0] == PART_PRICED)
        agree_on_kit(line);
    take_part_prices();
    const SalesTotals totals = add_up(
        lines(), [this](u16 line) { return values_at(line); },
        [this](u16 line, UnitPrice price) {
            put_exact_price(c_.p_UP, line, price);
            show_amount(line);
        });
    place_boxes();
    return totals;
}

bool PricedLines::refuses_parts_alone()
{
    const u16 line = unpaid_kit(lines(), [this](u16 at) { return values_at(at); });
    // Without such a kit the record is empty, and nothing is asked or refused.
    const Record kit = line ? item_at(line) : Record();
    return kit && !user_agrees(
                      ("?Parts of " + text_in(kit, rec::inv::number) + " go without it, and cost nothing - file anyway")
                          .c_str());
}

}  // namespace trade
