// Selling at the counter, screen POS: goods are scanned, discounts need a supervisor, and the customer pays in cash, by
// card and on account, in any mixture.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "platform.h"
#include "print.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/item_si.h"
#include "rec/item_so.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::item_si;

constexpr u16 most_counter_lines = 200;

// ---- Who buys

// Whoever pays and goes has no name. All of them share one, made with the first such sale.
void Invoice::sell_to_anyone()
{
    if (rlget(nullptr, p_.p_NM, 0) || !is_blank(text_of(p_.p_OO))) return;
    DMA buyer = find_text(dbcur, gbl->nameix1[dbcur], "CASH");
    if (!buyer) {
        Record name(rcalc(dbcur, gbl->namefile[dbcur]));
        fdput(name, rec::name::id, 1, "CASH");
        fdput(name, rec::name::full_name, 1, "CASH SALE");
        fdput(name, rec::name::search_names, 1, "CASH");
        buyer = rcwrt(dbcur, name);
        if (!buyer || !krt_commit()) return krt_rollback();
        message(MSGF_TIMED, "Adding a CASH SALE name record...");
    }
    set_link(p_.p_NM, 0, "CASH", buyer);
}

// ---- Lines

// Prices and discounts are typed under a supervisor's eyes, where there is one.
bool Invoice::user_may_change_price(u16 column, u16 line)
{
    if (!(gbl->G_rckav & RES_CHANGED) || sv_password()) return true;
    set_line(column, line, pws->G_old_kout);
    hold_warned_entry(pws);
    return false;
}

// Amount, discount and its per cent follow from one another, also for goods that come back.
void Invoice::take_discount(u16 column, u16 line)
{
    if (column == p_.p_XP) take_sign(p_.p_XP, p_.p_UP, line, counted(line));
    const i64 gross = price_of_all(price_at(line), counted(line));
    i64 percent = cents_at(p_.p_DP, line), off = share(gross, percent, whole_share);
    if (column == p_.p_XP) off = gross - cents_at(p_.p_XP, line);
    if (column == p_.p_UD) off = cents_at(p_.p_UD, line);
    if (column == p_.p_UD && gross < 0) off = -std::abs(off);  // how many come back has the minus already
    const bool is_part = gross && (off < 0) == (gross < 0) && std::abs(off) <= std::abs(gross);
    if (!is_part) off = 0;
    if (column == p_.p_XP && !off && cents_at(p_.p_XP, line) != gross) {  // dearer than the price says
        for (const u16 discount : {p_.p_UD, p_.p_DP}) set_line(discount, line, "");
        return take_amount(line);
    }
    if (share(gross, percent, whole_share) != off) percent = share(off, whole_share, gross);
    put_cents(p_.p_UD, line, off);
    put_cents(p_.p_DP, line, off ? percent : 0);
    put_cents(p_.p_XP, line, gross - off);
    if (gross) give_defaults(line);
}

// Cents tell only roughly what share they are: 5 % of 12.50 are 0.63, which would be 5.04 % of the next quantity. The
// roundest that comes to them was typed.
static i64 typed_share(i64 off, i64 gross)
{
    const i64 exact = share(off, whole_share, gross);
    for (const i64 step : {1000, 500, 100, 50, 10})
        if (const i64 round = share(exact, 1, step) * step; share(gross, round, whole_share) == off) return round;
    return exact;
}

// What a line comes to less than its price was given off.
void Invoice::show_discounts()
{
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        const i64 gross = price_of_all(price_at(line), counted(line));
        if (std::abs(cents_at(p_.p_XP, line)) >= std::abs(gross)) continue;
        take_discount(p_.p_XP, line);
        if (const i64 off = cents_at(p_.p_UD, line)) put_cents(p_.p_DP, line, typed_share(off, gross));
    }
}

// Delivery costs what it costs, and a gift certificate is worth what stands on it.
bool Invoice::takes_discount(u16 line) const
{
    const Record item = item_at(line);
    if (!item) return !text_in(nullptr, p_.p_DS, line).starts_with(card_not_paid);
    return !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_discount);
}

// What is given off all of it holds for what is added later, too.
bool Invoice::give_general_discount(u16 line)
{
    if (!own_.pos_mode || !cents_at(p_.p_DI, 0) || !is_blank(text_of(p_.p_DP, line)) || !takes_discount(line))
        return false;
    set_line(p_.p_DP, line, text_in(nullptr, p_.p_DI).c_str());
    return true;
}

// What the clerk has said last of a line's amount: so much, so much off, or a part of its price. 0: nothing.
u16 Invoice::agreed_on(u16 line) const
{
    for (const u16 column : {p_.p_XP, p_.p_UD, p_.p_DP})
        if (was_typed(column, line)) return column;
    return 0;
}

// More pieces, or another price for one, keep only the share of what was given off.
void Invoice::note_agreement(u16 column, u16 line)
{
    if (column == p_.p_DS || column == p_.p_TX || (column == p_.p_ND && was_typed_before(p_.p_XP, line))) return;
    const bool had_any = agreed_on(line);
    for (const u16 other : {p_.p_XP, p_.p_UD, p_.p_DP}) forget_who_said(other, line);
    if (had_any && (column == p_.p_ND || column == p_.p_UP)) note_typed(p_.p_DP, line);
}

// It was that of the item before.
void Invoice::forget_agreed_amount(u16 line)
{
    if (agreed_on(line) != p_.p_XP) return;
    for (const u16 column : {p_.p_XP, p_.p_UD, p_.p_DP}) set_line(column, line, "");
}

void Invoice::take_general_discount(Of lines_wanted)
{
    for (u16 n = 1; n <= lines(); ++n) {
        if (is_blank(text_of(p_.p_UP, n)) || !takes_discount(n)) continue;
        if (lines_wanted == Of::those_without_own && agreed_on(n)) continue;
        note_agreement(p_.p_DI, n);
        set_line(p_.p_DP, n, text_in(nullptr, p_.p_DI).c_str());
        take_discount(p_.p_DP, n);
    }
}

// "5% CASH": who pays at once gets it off everything here, unless somebody has typed another one.
void Invoice::give_cash_discount()
{
    if (!own_.pos_mode || own_.typed_on[p_.p_DI]) return;
    const i64 before = cents_at(p_.p_DI, 0), off = own_.payment.terms_flags & TERMS_CASH ? own_.payment.discount : 0;
    if (off == before) return;
    put_cents(p_.p_DI, 0, off);
    take_general_discount(Of::those_without_own);
}

// An amount that was agreed stays, whoever turns out to buy.
void Invoice::show_amount(u16 line)
{
    const bool is_counted = pws->G_prompt == p_.p_ND;
    const u16 column = own_.pos_mode && !is_counted ? agreed_on(line) : u16(0);
    const i64 agreed = column ? cents_at(column, line) : 0;
    PricedLines::show_amount(line);
    if (column && column != p_.p_DP) {
        put_cents(column, line, agreed);
        take_discount(column, line);
        note_typed(column, line);
    } else if (on_screen(p_.p_DP) && cents_at(p_.p_DP, line)) {
        take_discount(p_.p_DP, line);
    }
}

// Who takes some of what he has ordered pays for each what all of them were to cost.
bool Invoice::is_part_of_order(u16 line) const
{
    const Record item = item_at(line);
    const i64 taken = counted(line);
    if (!item || taken < 0 || taken > quantity_in(text_of(p_.p_QO, line))) return false;
    const Record order(rcredf(dbcur, rlget(nullptr, p_.p_SO, 0), gbl->sofile[dbcur]));
    const DMA own = item->MMD_RCD->RCD_mlDMA, any_of_kind = order ? leader_of(dbcur, item) : 0;
    for (u16 n = 1; order && n <= rllin(order, rec::item_so::item); ++n)
        if (const DMA ordered = rlget(order, rec::item_so::item, n);
            ordered && (ordered == own || ordered == any_of_kind))
            return true;
    return false;
}

// How many of a line are spoken for, however many are counted. 0: nobody has ordered it.
i64 Invoice::ordered_before(u16 line) const
{
    const DMA item = rlget(nullptr, p_.p_IN, line);
    const Record order(rcredf(dbcur, rlget(nullptr, p_.p_SO, 0), gbl->sofile[dbcur]));
    if (const u16 was = own_.record && !gives_back() ? filed_line(own_.record, {si::item}, p_.p_IN, line) : u16(0)) {
        const i64 ordered = decimals_in(fdget(own_.record, si::ordered, was));
        return order || ordered > decimals_in(fdget(own_.record, si::shipped, was)) ? ordered : 0;
    }
    std::vector<i64> open;
    for (u16 n = 1; order && item && n <= rllin(order, rec::item_so::item); ++n)
        if (rlget(order, rec::item_so::item, n) == item)
            open.push_back(quantity_in(fdget(order, rec::item_so::open, n)));
    if (open.size() == 1) return open[0];
    return is_part_of_order(line) ? quantity_in(text_of(p_.p_QO, line)) : Quantity();
}

// What nobody has ordered is sold as it is counted.
void Invoice::take_counted(u16 line)
{
    const i64 before = quantity_in(text_of(p_.p_QO, line)), now = counted(line), ordered = ordered_before(line);
    const std::string wanted = now >= 0 && ordered > now ? quantity_text(ordered) : text_in(nullptr, p_.p_ND, line);
    if (wanted != text_in(nullptr, p_.p_QO, line)) {
        set_line(p_.p_QO, line, wanted.c_str());
        quantity_typed(line, before);
    }
    take_shipped(line);
}

// Enter behind how many there are of an item: it would be lost if the next one were typed over it.
void Invoice::go_on_from_counted()
{
    if (pws->G_control & (GC_STAY | GC_LEAVE)) return;
    const u16 line = pws->G_fldlin;
    const bool lacks_price = rlget(nullptr, p_.p_IN, line) && !price_at(line) && !code_in(text_of(p_.p_KT, line));
    if (lacks_price) return go_to(pws, p_.p_UP, line);
    go_to_next_item();
}

void Invoice::enter_counter_line(u16 column, u16 line)
{
    if (column == p_.p_DI) {
        if (user_may_change_price(column, 0)) take_general_discount(Of::all);
        return;
    }
    if (line > most_counter_lines && column == p_.p_ND) {
        message(MSGF_TIMED, "Invoice can't have more than 200 lines");
        empty_line(line);
        return go_to(pws, column, most_counter_lines);
    }
    const bool is_price = column == p_.p_UP || column == p_.p_XP || column == p_.p_UD || column == p_.p_DP;
    if (is_price && !user_may_change_price(column, line)) return;
    note_agreement(column, line);
    if (column == p_.p_ND) supply.hold_to_certificate(column, line);
    if (column == p_.p_ND) take_counted(line);
    if (column == p_.p_PC) price_again(line);
    if (column == p_.p_UP || column == p_.p_XP) supply.hold_to_certificate(column, line);
    if (column == p_.p_UP && price_at(line)) {
        give_defaults(line);
        give_general_discount(line);
    }
    if (column == p_.p_DS && !is_blank(text_of(column, line)) && is_blank(text_of(p_.p_UP, line)))
        go_to(pws, p_.p_UP, line);
    if (column == p_.p_UP && price_at(line) && pws->G_action == EXIT_ENTER) go_to_next_item();
    const bool keeps_amount = column == p_.p_DS || column == p_.p_TX;  // other words cost nothing
    take_discount(keeps_amount ? p_.p_XP : column, line);
    till.show_line_on_pole(line);
}

}  // namespace bloominvoice
