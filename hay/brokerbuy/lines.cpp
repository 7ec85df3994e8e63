// The vendor, and the lines: bales and pounds, which stack they come from, and what they cost.
#include "brokerbuy.h"
#include "../../document/doubled_line.h"
#include "../../document/proposals.h"
#include "../../include/cut_decimals.h"
#include "../../trade/stacks.h"
#include "rec/bstack.h"
#include "rec/company.h"
#include "rec/name.h"

using namespace trade;

namespace brokerbuy
{

constexpr i64 lightest_line = 125;  // less is no hay that anybody has weighed bale by bale
constexpr i64 dollar = 100;         // no pound of hay costs so much

void Purchase::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_IN || prompt_number == p_.p_ST) enter_stack();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_FC || prompt_number == p_.p_TN) enter_account();
}

// ---- The vendor

void Purchase::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    Record name;
    const Entry entry = enter_party(*this, LK_NO_BOX | LK_NO_RULES, 2, name);
    if (entry == Entry::only_looked) return;
    if (on_screen(p_.p_HASH)) set(p_.p_HASH, address_line(name).c_str());
    if (!name) return;
    if (!follow_hold(*this, head(), 1, before)) {
        set_link(p_.p_NM, 0, "", 0);
        return go_to(pws, p_.p_NM);
    }
    const Record vendor = linked(dbcur, name, rec::name::vendor);
    own_.line_gl = usual_expense(agreed_with(vendor), own_.company_defaults);
    take_party(vendor);
    follow_expense(p_.p_AC, {p_.p_IN}, expense_of(dbcur, before, own_.company_defaults), own_.line_gl);
    show_totals();
}

// ---- Stacks

static i64 ton_price(MMD* stack) { return share(fixget<i32>(stack, rec::bstack::price), pounds_a_ton, 10000); }

bool Purchase::keeps_price(u16 line, DMA stack_before) const
{
    if (!cents_at(p_.p_AM, line)) return false;
    if (stack_before) {
        const Record stack(rcred(dbcur, stack_before));
        return is_agreed(p_.p_UP, line, stack ? ton_price(stack) : 0);
    }
    return own_.record || was_typed(p_.p_AM, line) || was_typed(p_.p_UP, line);
}

void Purchase::enter_stack()
{
    if (is_looked_for(*this) || pws->G_action == EXIT_DELETE_LINE || enters_nothing(pws) || change_refused(*this))
        return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const DMA before = rlget(nullptr, column, line);
    Record stack;
    const Entry entry = trade::enter_stack(*this, {}, stack);
    if (column == p_.p_ST || entry == Entry::refused || entry == Entry::only_looked) return;
    bool is_converted = !stack != !before;
    if (stack && stack->MMD_RCD->RCD_mlDMA != before) {
        if (!was_typed(p_.p_DS, line)) set_line(p_.p_DS, line, fdget(stack, rec::bstack::description, 1));
        set_account(p_.p_AC, line, own_.inventory_gl);
        if (!keeps_price(line, before)) {
            put_cents(p_.p_UP, line, ton_price(stack));
            note_proposed(p_.p_UP, line);
            show_amount(line);
            is_converted = false;
        }
    }
    if (is_converted)  // a price of a ton was one of a pound, or the other way, and may be less than any price
        put_cents(p_.p_UP, line, share(cents_at(p_.p_AM, line), pounds_priced(line), cents_at(p_.p_QR, line)));
    show_totals();
    if (stack && pws->G_action == EXIT_ENTER) go_to(pws, p_.p_UP, line);
}

// ---- Money. Hay from a stack is priced by the ton, all else by the pound.

i64 Purchase::pounds_priced(u16 line) const { return rlget(nullptr, p_.p_IN, line) ? pounds_a_ton : 1; }

void Purchase::show_amount(u16 line)
{
    if (is_blank(text_of(p_.p_UP, line))) return;
    put_cents(p_.p_AM, line, share(cents_at(p_.p_UP, line), cents_at(p_.p_QR, line), pounds_priced(line)));
}

// A pound may cost parts of a cent, which its price doesn't show: what so many pounds came to says what was agreed.
void Purchase::weigh_amount(u16 line, i64 weight_before)
{
    const i64 amount = cents_at(p_.p_AM, line);
    if (pounds_priced(line) != 1 || !amount || !weight_before) return show_amount(line);
    put_cents(p_.p_AM, line, share(amount, cents_at(p_.p_QR, line), weight_before));
}

void Purchase::show_totals()
{
    i64 total = cents_at(p_.p_FA, 0);
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_AM); ++line) total += cents_at(p_.p_AM, line);
    put_cents(p_.p_TT, 0, total, "0");
    put_cents(p_.p_PD, 0, is_paid_at_once() ? total : own_.paid);
}

// Everybody talks of hay by the ton, also where no stack is named, and no pound costs a dollar.
bool Purchase::takes_ton_price(u16 line)
{
    const i64 pounds = cents_at(p_.p_QR, line), price = cents_at(p_.p_UP, line);
    if (pounds_priced(line) != 1 || pounds < pounds_a_ton || price < dollar) return false;
    put_cents(p_.p_AM, line, share(price, pounds, pounds_a_ton));
    put_cents(p_.p_UP, line, share(cents_at(p_.p_AM, line), 1, pounds));
    message(MSGF_TIMED | MSGF_NOTE, "This was taken as the price of a ton: no pound of hay costs so much.");
    return true;
}

// .075 a pound had been .07.
void Purchase::tell_cut_price(u16 line) const
{
    if (pounds_priced(line) != 1 || pws->G_prompt != p_.p_UP || !(pws->l_flag & ED_CUT_DECIMALS)) return;
    message(MSGF_NOTE, "The price of a pound is kept in whole cents.\rType the sum under Amount.");
    if (pws->G_action == EXIT_ENTER) go_to(pws, p_.p_AM, line);  // else the sum becomes the ticket's number
}

// ---- What is typed

// "12.5T" are tons.
void Purchase::take_tons(u16 line)
{
    std::string typed(ctext(text_of(p_.p_QR, line)).line());
    if (typed.empty() || std::toupper(u8(typed.back())) != 'T') return;
    typed.pop_back();
    const i64 millionths = fixed_point(typed.c_str(), 6);
    put_cents(p_.p_QR, line, share(millionths, pounds_a_ton, 1000000));
}

// What the scale said stays, however many bales it turns out to have been. On file its ticket tells, or that no bale weighs
// so much.
bool Purchase::was_on_scale(u16 line) const
{
    return was_typed(p_.p_QR, line) || (own_.record && !is_blank(text_of(p_.p_WT, line))) ||
           cents_at(p_.p_QR, line) != cents_at(p_.p_WB, line) * s8btd(pws->G_old_kout);
}

// What a bale weighs follows from the pounds, or they from that. True: the line has other pounds now.
bool Purchase::weigh(u16 column, u16 line)
{
    const i64 bales = cents_at(p_.p_BR, line), a_bale = on_screen(p_.p_WB) ? cents_at(p_.p_WB, line) : 0;
    if (column == p_.p_QR) take_tons(line);
    if (column == p_.p_QR || (column == p_.p_BR && (!a_bale || was_on_scale(line)))) {
        const i64 pounds = cents_at(p_.p_QR, line);
        if (on_screen(p_.p_WB) && pounds >= lightest_line && bales) put_cents(p_.p_WB, line, share(pounds, 1, bales));
        return column == p_.p_QR;
    }
    if (!a_bale || (column != p_.p_BR && (column != p_.p_WB || !bales))) return false;
    put_cents(p_.p_QR, line, a_bale * bales);
    note_proposed(p_.p_QR, line);
    return true;
}

// Price and amount: the one typed last stands, whatever the hay weighs, and the other one follows.
void Purchase::typed(u16 column, u16 line)
{
    const i64 weight_before = column == p_.p_QR ? s8btd(pws->G_old_kout) : cents_at(p_.p_QR, line);
    const bool weighs_anew = weigh(column, line);
    if (column == p_.p_BR && !cents_at(p_.p_QR, line)) take_sign(column, p_.p_UP, p_.p_BR, line);
    if (column == p_.p_AM || (weighs_anew && is_sum_agreed(line, weight_before))) {
        note_typed(p_.p_AM, line);
        take_sign(column, p_.p_UP, p_.p_BR, line);
        if (const i64 weight = cents_at(p_.p_QR, line))
            put_cents(p_.p_UP, line, share(cents_at(p_.p_AM, line), pounds_priced(line), weight));
        note_proposed(p_.p_UP, line);
    } else if (column == p_.p_UP || weighs_anew) {
        if (!takes_ton_price(line)) weighs_anew ? weigh_amount(line, weight_before) : show_amount(line);
        note_proposed(p_.p_AM, line);
    }
    tell_cut_price(line);
    const bool has_money = cents_at(p_.p_UP, line) || cents_at(p_.p_AM, line);
    if (has_money && !rlget(nullptr, p_.p_AC, line)) propose_account(p_.p_AC, line, own_.line_gl);
}

void Purchase::enter_line()
{
    const bool is_changed = gbl->G_rckav & RES_CHANGED;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    if (pws->G_action == EXIT_DELETE_LINE) {  // its functions run while it still stands
        if (!begin_change(*this)) return;
        for (const u16 gone : {p_.p_AM, p_.p_UP}) set_line(gone, line, "");
        return show_totals();
    }
    if (is_looked_for(*this, p_.p_DS, p_.p_UP) || change_refused(*this)) return;
    const LineRun run = p_.lines();
    const bool is_on_lines = column >= run.first && column <= run.last;
    if (is_on_lines && line > most_lines) {
        message(MSGF_TIMED, "Invoice can't have more than 100 lines");
        clear_line(run, line);
        return go_to(pws, column, most_lines);
    }
    if (is_changed && is_on_lines) typed(column, line);
    show_totals();
    if (pws->G_action != EXIT_ENTER) return;
    if (column == p_.p_UP && !cents_at(column, line)) go_to(pws, p_.p_AM, line);
    if (column == p_.p_FA && cents_at(column, 0)) go_to(pws, p_.p_FC);
}

void Purchase::double_line()
{
    if (!wants_double(pws, p_.lines())) return;
    double_columns(own_, p_.lines(), pws->G_fldlin);
    show_totals();
}

}  // namespace brokerbuy
