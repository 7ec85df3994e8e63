// Selling at the counter, screen POS: goods are scanned, discounts need a supervisor, and the customer pays in cash, by
// card and on account, in any mixture.
#include "bloominvoice.h"
#include "platform.h"
#include "print.h"
#include "rec/inv.h"
#include "rec/name.h"
#include "rec/si.h"
#include "rec/so.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::si;

constexpr u16 most_counter_lines = 200;

constexpr struct {
    char kind;
    const char* terms;
    bool by_card;
} tenders[] = {{'0', "CASH", false}, {'1', "CHECK", false}, {'2', "CC", true}, {'3', "DC", true}, {'4', "GC", true}};

static const auto& tender_of(char kind)
{
    for (const auto& t : tenders)
        if (t.kind == kind) return t;
    return tenders[0];
}

bool is_card(char kind) { return tender_of(kind).by_card; }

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

// What is not paid now is owed by somebody who may owe it, and what is not given back to somebody who is known.
bool Invoice::owes_without_credit()
{
    const i64 owed = own_.pos_mode ? cents_at(p_.p_TT, 1) : 0;
    const bool may_owe = customer() && (owed < 0 || own_.cash_only != CASH_ALWAYS);
    const u16 line = own_.record ? next_tender() : u16(1);
    return owed && !may_owe && refuse(*this, p_.p_TE, "This is a CASH customer", line);
}

// A minus that slips in would take money out of the drawer, and he would owe it.
bool Invoice::pays_backwards()
{
    const i64 paid = own_.pos_mode && own_.typed_on[p_.p_TE] ? cents_at(p_.p_CA, 0) : 0;
    const i64 total = cents_at(p_.p_GT, 1);
    if (!own_.record && paid < total && total < 0)
        return refuse(*this, p_.p_TE, "That is more than the sale gives back.");
    const i64 before = own_.record ? sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1) : 0;
    const bool was_so = before && (before < 0) == (paid < 0);  // he has bought more than he gave back, or less
    if (!paid || was_so || (paid < 0) == (total < 0)) return false;
    return refuse(*this, p_.p_TE, paid < 0 ? "A sale is paid without a minus" : "What is given back has a minus");
}

// ---- How it is paid

char Invoice::kind_of_tender(u16 line) const
{
    const uchar kind = text_of(p_.p_BY, line)[0];
    return kind >= '0' && kind <= '4' ? char(kind) : 0;
}

i64 Invoice::paid_by(char kind) const
{
    if (!on_screen(p_.p_TE)) return cents_at(p_.p_GT, 1);
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line)
        if (kind_of_tender(line) == kind) sum += cents_at(p_.p_TE, line);
    return sum;
}

// What was handed over when it was filed. Other screens keep the sum only: what goes beyond these lines was paid there.
i64 Invoice::tender_on_file(u16 line) const
{
    const u16 lines = own_.record ? fdlin(own_.record, si::tender_amount) : u16(0);
    if (line <= lines) return s8btd(fdget(own_.record, si::tender_amount, line));
    if (!own_.record || line > lines + 1) return 0;
    i64 sum = 0;
    for (u16 known = 1; known <= lines; ++known) sum += s8btd(fdget(own_.record, si::tender_amount, known));
    const i64 paid = sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1);
    return sum > 0 ? std::max<i64>(paid - sum, 0) : paid - sum;  // of a sale change was given back
}

// What he got back of it then: a corrected sale is not paid with it, and it is not given back again. Who types another
// amount for what was handed over says that it was not so.
i64 Invoice::change_on_file() const
{
    u16 lines = own_.record ? fdlin(own_.record, si::tender_amount) : u16(0);
    if (!lines) return 0;
    if (tender_on_file(u16(lines + 1))) ++lines;
    i64 change = -sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1);
    for (u16 line = 1; line <= lines; ++line) {
        if (tender_on_file(line) && cents_at(p_.p_TE, line) != tender_on_file(line)) return 0;
        change += tender_on_file(line);
    }
    return change;
}

void Invoice::show_tender()
{
    const u16 line = u16(fdlin(nullptr, p_.p_TE) + 1);
    const i64 given = tender_on_file(line);
    if (!given) return;
    put_cents(p_.p_TE, line, given);
    set_line(p_.p_BY, line, line == 1 && is_paid_by_card() ? "2" : "0");  // beside what a card has paid stands cash
}

u16 Invoice::next_tender() const
{
    u16 lines = 0;
    for (const u16 column : {p_.p_TE, p_.p_AN})
        if (on_screen(column)) lines = std::max(lines, fdlin(nullptr, column));
    return u16(lines + 1);
}

// What a card is to pay: the lines typed for it, else what would be paid in cash, else what would be owed.
Invoice::Tender Invoice::tender_for(char kind) const
{
    Tender tender{kind, next_tender(), cents_at(p_.p_GT, 1), {}};
    if (!own_.pos_mode) return tender;
    const auto add_up = [&](auto fits) {
        tender.cents = 0;
        tender.lines.clear();
        for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line) {
            const i64 cents = cents_at(p_.p_TE, line);
            const bool is_paid = !is_blank(text_of(p_.p_BN, line)) || (cents && cents == tender_on_file(line));
            if (is_paid || !fits(kind_of_tender(line))) continue;
            tender.cents += cents;
            tender.lines.push_back(line);
        }
        return tender.cents != 0;
    };
    if (!add_up([kind](char own) { return own == kind; }) && !add_up([](char own) { return !own || own == '0'; }))
        tender.cents = still_open() - cents_at(p_.p_CA, 0);
    if (!tender.lines.empty()) tender.line = tender.lines.front();
    return tender;
}

// Nobody types what is paid when it is what the sale comes to. The rest is owed, also by whom too much was given back;
// what he paid too much is given back.
void Invoice::take_tenders(i64 total)
{
    const bool is_typed = own_.typed_on[p_.p_TE] || own_.record;
    if (!is_typed) {
        for (const u16 column : {p_.p_TE, p_.p_BY}) fddel(nullptr, column, 0);
        put_cents(p_.p_TE, 1, total);
        set_line(p_.p_BY, 1, "0");
    }
    i64 paid = -change_on_file();
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line) paid += cents_at(p_.p_TE, line);
    const i64 open = still_open(), at_once = total < 0 ? paid : std::min(paid, open);
    put_cents(p_.p_CA, 0, at_once);
    put_cents(p_.p_TT, 0, total - at_once);
    put_cents(p_.p_CD, 0, total < 0 ? i64(0) : std::max<i64>(paid - open, 0), "000");
    const Record buyer = customer();
    // What was authorized is still to be taken, whatever else is bought, and however that is paid.
    const bool stays_open = is_authorized();
    if (total != at_once && buyer) {
        if (is_paid_at_once() && !stays_open) take_terms(agreed_terms(buyer).c_str());
    } else if (!(own_.payment.terms_flags & TERMS_LAYAWAY) && !stays_open) {
        u16 line = 1;  // what was only authorized has paid nothing
        while (line < fdlin(nullptr, p_.p_TE) && !cents_at(p_.p_TE, line)) ++line;
        take_terms(tender_of(cents_at(p_.p_TE, line) ? kind_of_tender(line) : '0').terms);
    }
    show_cash_account();
}

// "+" pays what is still missing.
void Invoice::enter_tender()
{
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    const bool is_deleted = pws->G_action == EXIT_DELETE_LINE;
    if (leads_elsewhere(pws) || (is_deleted ? !begin_change(*this) : change_refused(*this))) return;
    own_.typed_on.set(p_.p_TE);
    if (is_deleted) {
        for (const u16 gone : {p_.p_TE, p_.p_BY, p_.p_BN, p_.p_AN}) set_line(gone, line, "");
        return show_totals(false);
    }
    if (!kind_of_tender(line)) set_line(p_.p_BY, line, "0");
    const bool wants_rest =
        asks_by_sign(pws) || (column == p_.p_BY && kind_of_tender(line) != '2' && !cents_at(p_.p_TE, line));
    if (wants_rest) {  // what was handed over before stays as it was, else its change would be given again
        const i64 typed = cents_at(p_.p_TE, line);
        const u16 to = typed && typed == tender_on_file(line) ? next_tender() : line;
        if (!kind_of_tender(to)) set_line(p_.p_BY, to, "0");
        put_cents(p_.p_TE, to, cents_at(p_.p_TE, to) + still_open() - cents_at(p_.p_CA, 0));
    }
    show_totals(false);
    show_total_on_pole();
    if (cents_at(p_.p_TT, 1) && own_.cash_only) message(MSGF_TIMED, "This is a CASH customer");
}

// Cash, cards and certificates go to accounts of their own: what the drawer didn't take is moved from its account. Also
// where a sale of the counter is changed on the screen of all invoices, which doesn't show how it was paid.
void Invoice::map_tenders(JournalMap& map)
{
    const GL drawer = account_at(p_.p_CC, 0);
    if (!drawer.gl || (!own_.pos_mode && !cents_at(p_.p_CA, 0) && !charged_on_file())) return;
    i64 by_card = 0;
    for (u16 line = 1; line <= fdlin(own_.record, si::tender_amount); ++line)
        if (tender_of(char(fdget(own_.record, si::tender_kind, line)[0])).by_card)
            by_card += s8btd(fdget(own_.record, si::tender_amount, line));
    const bool on_cards = drawer.gl == own_.card.gl;
    // Change is given in cash, and so is paid what stands beside an authorized card.
    const bool says_how = own_.pos_mode || (fdlin(own_.record, si::tender_amount) && !is_paid_by_card());
    const i64 moved = on_cards && (by_card || says_how || is_authorized()) ? cents_at(p_.p_CA, 0) - by_card : by_card;
    if (!moved) return;
    map.add(moved, placed_(on_cards ? own_.cash : own_.card));
    map.add(-moved, placed_(drawer));
}

// ---- Lines

// Prices and discounts are typed under a supervisor's eyes, where there is one.
bool Invoice::may_change_price(u16 column, u16 line)
{
    if (!(gbl->G_rckav & RES_CHANGED) || sv_password()) return true;
    set_line(column, line, pws->G_old_kout);
    return false;
}

// Amount, discount and its per cent follow from one another, also for goods that come back.
void Invoice::take_discount(u16 column, u16 line)
{
    const i64 gross = price_of_all(price_at(line), counted(line));
    i64 off = cents_at(p_.p_UD, line), percent = cents_at(p_.p_DP, line);
    if (column == p_.p_XP) off = gross - cents_at(p_.p_XP, line);
    const bool is_amount = column == p_.p_UD || column == p_.p_XP;
    if (!is_amount) off = share(gross, percent, whole_share);
    const bool is_part = gross && (off < 0) == (gross < 0) && std::abs(off) <= std::abs(gross);
    if (!is_part) off = 0;
    if (column == p_.p_XP && !off && cents_at(p_.p_XP, line) != gross) {  // dearer than the price says
        for (const u16 discount : {p_.p_UD, p_.p_DP}) set_line(discount, line, "");
        return take_amount(line);
    }
    if (is_amount && share(gross, percent, whole_share) != off) percent = share(off, whole_share, gross);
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
    return !item || !(fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_no_discount);
}

// What is given off all of it holds for what is added later, too.
void Invoice::give_general_discount(u16 line)
{
    if (own_.pos_mode && cents_at(p_.p_DI, 0) && is_blank(text_of(p_.p_DP, line)) && takes_discount(line))
        set_line(p_.p_DP, line, text_in(nullptr, p_.p_DI).c_str());
}

void Invoice::show_amount(u16 line)
{
    PricedLines::show_amount(line);
    if (on_screen(p_.p_DP) && cents_at(p_.p_DP, line)) take_discount(p_.p_DP, line);
}

// Who takes some of what he has ordered pays for each what all of them were to cost.
bool Invoice::is_part_of_order(u16 line) const
{
    const Record item = item_at(line);
    const i64 taken = counted(line);
    if (!item || taken < 0 || taken > quantity_in(text_of(p_.p_QO, line))) return false;
    const Record order(rcredf(dbcur, rlget(nullptr, p_.p_SO, 0), gbl->sofile[dbcur]));
    for (u16 n = 1; order && n <= rllin(order, rec::so::item); ++n)
        if (const Record ordered = linked(dbcur, order, rec::so::item, n); ordered)
            if (ordered->MMD_RCD->RCD_mlDMA == item->MMD_RCD->RCD_mlDMA || stands_for(ordered, item)) return true;
    return false;
}

void Invoice::take_counted(u16 line)
{
    if (is_part_of_order(line)) return take_shipped(line);
    set_line(p_.p_QO, line, text_in(nullptr, p_.p_ND, line).c_str());
    quantity_typed(line);
    sell_what_is_there(line);
}

void Invoice::enter_counter_line(u16 column, u16 line)
{
    if (column == p_.p_DI) {
        if (!may_change_price(column, 0)) return;
        for (u16 n = 1; n <= lines(); ++n) {
            if (is_blank(text_of(p_.p_UP, n)) || !takes_discount(n)) continue;
            set_line(p_.p_DP, n, text_in(nullptr, p_.p_DI).c_str());
            take_discount(p_.p_DP, n);
        }
        return;
    }
    if (line > most_counter_lines && column == p_.p_ND) {
        message(MSGF_TIMED, "Invoice can't have more than 200 lines");
        empty_line(line);
        return go_to(pws, column, most_counter_lines);
    }
    const bool is_price = column == p_.p_UP || column == p_.p_XP || column == p_.p_UD || column == p_.p_DP;
    if (is_price && !may_change_price(column, line)) return;
    if (column == p_.p_ND) hold_to_certificate(column, line);
    if (column == p_.p_ND) take_counted(line);
    if (column == p_.p_PC) price_again(line);
    if (column == p_.p_UP || column == p_.p_XP) hold_to_certificate(column, line);
    if (column == p_.p_UP && price_at(line)) {
        give_defaults(line);
        give_general_discount(line);
    }
    if (column == p_.p_DS && !is_blank(text_of(column, line)) && is_blank(text_of(p_.p_UP, line)))
        go_to(pws, p_.p_UP, line);
    const bool keeps_amount = column == p_.p_DS || column == p_.p_TX;  // other words cost nothing
    take_discount(keeps_amount ? p_.p_XP : column, line);
    show_line_on_pole(line);
}

// ---- The end of a sale

// The drawer opens for cash, and the clerk reads what to give back.
void Invoice::end_sale()
{
    if (!own_.pos_mode || !std::exchange(own_.was_sold, u16(0))) return;
    const i64 change = cents_at(p_.p_CD, 0);
    if (change || paid_by('0') || paid_by('1')) open_drawer();
    if (!change) return;
    message(MSGF_NOTE, ("Change due:  $" + dollars(change)).c_str());
}

}  // namespace bloominvoice
