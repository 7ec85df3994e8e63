// The lines: pounds, tons and bales, what they cost and what it costs to haul them.
#include "balebuy.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../trade/stacks.h"
#include "../../trade/vendors.h"
#include "rec/stack.h"

using namespace trade;

namespace balebuy
{

// ---- Stacks

// What this bill has made of a stack's price was agreed, and isn't the stack's.
i64 HayPurchase::price_of_stacks(u16 line, DMA source) const
{
    const DMA filed = own_.record ? own_.record->MMD_RCD->RCD_mlDMA : 0;
    i64 price = 0;
    for (const DMA address : {source, rlget(nullptr, p_.p_TS, line)})
        if (const Record stack(address && !price ? rcred(dbcur, address) : nullptr); stack)
            price = ton_price_before(stack, filed);
    return price;
}

void HayPurchase::propose_price(u16 line, i64 price)
{
    put_cents(p_.p_CT, line, price);
    note_proposed(p_.p_CT, line);
    price_line(line);
}

// What it had proposed goes with it. The stack to which the hay comes has a price, too, and is stock.
void HayPurchase::forget_stack(u16 line, DMA gone)
{
    propose_account(p_.p_AC, line, rlget(nullptr, p_.p_TS, line) ? own_.inventory_gl : own_.line_gl);
    if (is_blank(text_of(p_.p_CT, line)) || is_agreed(p_.p_CT, line, price_of_stacks(line, gone))) return;
    for (const u16 column : {p_.p_CT, p_.p_UP, p_.p_AM}) set_line(column, line, "");
    if (const i64 price = price_of_stacks(line, 0)) propose_price(line, price);
    show_totals();
}

// What the hay costs follows from the stack it is bought from, and only where that says nothing from the one it comes to.
void HayPurchase::enter_stack()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool is_source = column == p_.p_IN;
    const DMA before = rlget(nullptr, column, line);
    StackFilter filter;
    if (is_source) filter.farmer = rlget(nullptr, p_.p_NM, line);
    Record stack;
    const Entry entry = trade::enter_stack(*this, filter, stack);
    if (is_source && before && !rlget(nullptr, column, line)) forget_stack(line, before);
    if (entry != Entry::chosen || !stack) return;
    if (rlget(nullptr, p_.p_IN, line) == rlget(nullptr, p_.p_TS, line))
        message(MSGF_TIMED, "This hay stays in its stack. \"To\" is another one, or empty.");
    const bool has_price = !is_blank(text_of(p_.p_CT, line)) || cents_at(p_.p_AM, line);
    const i64 price = fixget<i32>(stack, rec::stack::ton_price);
    const bool is_other = is_source && stack->MMD_RCD->RCD_mlDMA != before;
    if (price && (!has_price || (is_other && !is_agreed(p_.p_CT, line, price_of_stacks(line, before)))))
        propose_price(line, price);
    if (!before && is_usual_account(p_.p_AC, line, usual_expense({}, own_.company_defaults)))
        set_account(p_.p_AC, line, {});
    propose_account(p_.p_AC, line, own_.inventory_gl);
    show_totals();
}

// ---- Money

// A price a ton says what the line comes to.
void HayPurchase::price_line(u16 line)
{
    const i64 price = cents_at(p_.p_CT, line), pounds = cents_at(p_.p_QR, line);
    put_cents(p_.p_UP, line, share(price, 100, pounds_a_ton));
    if (is_blank(text_of(p_.p_CT, line))) return;
    put_cents(p_.p_AM, line, share(price, pounds, pounds_a_ton));
    note_proposed(p_.p_AM, line);
    if (price && !rlget(nullptr, p_.p_AC, line)) propose_account(p_.p_AC, line, own_.line_gl);
}

// A sum says what a ton has cost. One that is less than any price isn't taken.
void HayPurchase::follow_amount(u16 line)
{
    const i64 amount = cents_at(p_.p_AM, line), pounds = cents_at(p_.p_QR, line);
    if (amount && !rlget(nullptr, p_.p_AC, line)) propose_account(p_.p_AC, line, own_.line_gl);
    if (!pounds) return;
    const i64 price = share(amount, 100, pounds);
    if (!price) set_line(p_.p_AM, line, "");
    put_cents(p_.p_UP, line, price);
    put_cents(p_.p_CT, line, price ? share(amount, pounds_a_ton, pounds) : 0);
    note_proposed(p_.p_CT, line);  // passed by Enter, a typed one would make the sum follow it
}

void HayPurchase::show_hauling(u16 line)
{
    put_cents(p_.p_HH, line, share(cents_at(p_.p_TO, line), cents_at(p_.p_HA, line), 1000));
}

void HayPurchase::show_totals()
{
    i64 hay = 0, hauling = 0;
    for (u16 line = 1, last = lines(); line <= last; ++line) {
        hay += cents_at(p_.p_AM, line) - cents_at(p_.p_SF, line);
        hauling += cents_at(p_.p_HH, line);
    }
    put_cents(p_.p_FA, 0, hauling);
    put_cents(p_.p_TT, 0, hay + hauling, "0");
    put_cents(p_.p_PD, 0, is_paid_at_once() ? hay + hauling : own_.paid);
}

// ---- What is typed

void HayPurchase::typed(u16 column, u16 line)
{
    if (column == p_.p_QR) put_cents(p_.p_TO, line, cents_at(p_.p_QR, line) / 2);
    if (column == p_.p_TO) put_cents(p_.p_QR, line, cents_at(p_.p_TO, line) * 2);
    if (column == p_.p_SF) put_cents(column, line, cents_at(column, line), "0");
    if (column == p_.p_CT) set_line(p_.p_AM, line, "");
    if (column == p_.p_BA && !cents_at(p_.p_QR, line)) take_sign(column, p_.p_CT, p_.p_BA, line);
    const bool weighs = column == p_.p_QR || column == p_.p_TO;
    if (column == p_.p_AM || (weighs && is_sum_agreed(line, s8btd(pws->G_old_kout)))) {
        note_typed(p_.p_AM, line);
        take_sign(column, p_.p_CT, p_.p_BA, line);
        follow_amount(line);
    } else if (weighs || column == p_.p_CT)
        price_line(line);
    if (column == p_.p_QR || column == p_.p_TO || column == p_.p_HA) show_hauling(line);
}

void HayPurchase::enter_line()
{
    const bool is_changed = gbl->G_rckav & RES_CHANGED;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // its functions run while it still stands
        if (!begin_change(*this)) return;
        for (const u16 gone : {p_.p_AM, p_.p_UP, p_.p_CT, p_.p_SF, p_.p_HH}) set_line(gone, line, "");
        return show_totals();
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_CT) || change_refused(*this)) return;
    if (line > most_lines) {
        message(MSGF_TIMED, "Invoice can't have more than 500 lines");
        clear_line(p_.lines(), line);
        return go_to(pws, column, most_lines);
    }
    if (is_changed) typed(column, line);
    show_totals();
    if (column == p_.p_CT && !cents_at(column, line) && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_AM, line);
}

void HayPurchase::double_line()
{
    if (!wants_double(pws, p_.lines())) return;
    double_columns(own_, p_.lines(), pws->G_fldlin);
    show_totals();
}

}  // namespace balebuy
