// How a sale is paid, and how it was: in cash, by card and on account, in any mixture.
#include "bloominvoice.h"
#include "../../document/doubled_line.h"
#include "charges.h"
#include "platform.h"
#include "print.h"
#include "rec/item_si.h"

using namespace trade;

namespace bloominvoice
{

namespace si = rec::item_si;

constexpr struct {
    char kind;
    const char* terms;
    u32 flag;
    bool by_card;
} tenders[] = {{'0', "CASH", TERMS_CASH, false},
               {'1', "CHECK", TERMS_CHECK, false},
               {'2', "CC", TERMS_CARD, true},
               {'3', "DC", TERMS_DEBIT_CARD, true},
               {'4', "GC", TERMS_GIFT_CARD, true}};

static const auto& tender_of(char kind)
{
    for (const auto& t : tenders)
        if (t.kind == kind) return t;
    return tenders[0];
}

bool is_card(char kind) { return tender_of(kind).by_card; }

// Who always pays at once may do so by card: CASH,CC.
static std::string kind_by(u32 terms_flags)
{
    char kind = '0';
    for (const auto& t : tenders)
        if (terms_flags & t.flag) kind = t.kind;
    return std::string(1, kind);
}

Till::Till(Invoice& invoice) : m_(invoice), own_(*invoice.pws->sis), p_(own_.pmt) {}

char Till::kind_of_tender(u16 line) const
{
    const uchar kind = text_of(p_.p_BY, line)[0];
    return kind >= '0' && kind <= '4' ? char(kind) : 0;
}

i64 Till::paid_by(char kind) const
{
    if (!on_screen(p_.p_TE)) return charged_on_file();
    i64 sum = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line)
        if (kind_of_tender(line) == kind) sum += cents_at(p_.p_TE, line);
    return sum;
}

// What was handed over when it was filed. Other screens keep the sum only: what goes beyond these lines was paid there.
i64 Till::tender_on_file(u16 line) const
{
    const u16 lines = own_.record ? fdlin(own_.record, si::tender_amount) : u16(0);
    if (line <= lines) return s8btd(fdget(own_.record, si::tender_amount, line));
    if (!own_.record || line > lines + 1) return 0;
    i64 sum = 0;
    for (u16 known = 1; known <= lines; ++known) sum += s8btd(fdget(own_.record, si::tender_amount, known));
    const i64 paid = m_.sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1);
    return sum > 0 ? std::max<i64>(paid - sum, 0) : paid - sum;  // of a sale change was given back
}

// What he got back of it then: a corrected sale is not paid with it, and it is not given back again. Who types another
// amount for what was handed over says that it was not so.
i64 Till::change_on_file() const
{
    u16 lines = own_.record ? fdlin(own_.record, si::tender_amount) : u16(0);
    if (!lines) return 0;
    if (tender_on_file(u16(lines + 1))) ++lines;
    i64 change = -m_.sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1);
    for (u16 line = 1; line <= lines; ++line) {
        if (tender_on_file(line) && cents_at(p_.p_TE, line) != tender_on_file(line)) return 0;
        change += tender_on_file(line);
    }
    return change;
}

void Till::show_tender()
{
    const u16 line = u16(fdlin(nullptr, p_.p_TE) + 1);
    const i64 given = tender_on_file(line);
    if (!given) return;
    put_cents(p_.p_TE, line, given);
    set_line(p_.p_BY, line, line == 1 && m_.is_paid_by_card() ? "2" : "0");  // beside what a card has paid stands cash
}

u16 Till::next_tender() const
{
    u16 lines = 0;
    for (const u16 column : {p_.p_TE, p_.p_AN})
        if (on_screen(column)) lines = std::max(lines, fdlin(nullptr, column));
    return u16(lines + 1);
}

// What a card is to pay: the lines typed for it, else what would be paid in cash, else what would be owed.
Tender Till::tender_for(char kind) const
{
    Tender tender{kind, next_tender(), m_.still_open(), {}};
    if (!own_.pos_mode) {  // terms that pay at once only say how much is to come
        const bool is_promised = m_.is_paid_at_once() && !own_.record;
        if (!is_promised) tender.cents -= cents_at(p_.p_CA, 0);
        return tender;
    }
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
        tender.cents = m_.still_open() - cents_at(p_.p_CA, 0);
    if (!tender.lines.empty()) tender.line = tender.lines.front();
    return tender;
}

i64 Till::handed_over() const
{
    i64 paid = -change_on_file();
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line) paid += cents_at(p_.p_TE, line);
    return paid;
}

// Nobody types what is paid when it is what the sale comes to. The rest is owed, also by whom too much was given back;
// what he paid too much is given back.
void Till::take_tenders(i64 total)
{
    const bool is_typed = own_.typed_on[p_.p_TE] || own_.record;
    if (!is_typed) {
        for (const u16 column : {p_.p_TE, p_.p_BY}) fddel(nullptr, column, 0);
        put_cents(p_.p_TE, 1, total);
        set_line(p_.p_BY, 1, is_authorized() ? "0" : kind_by(own_.payment.terms_flags).c_str());
    }
    const i64 paid = handed_over();
    const i64 open = m_.still_open(), at_once = total < 0 ? paid : std::min(paid, open);
    put_cents(p_.p_CA, 0, at_once);
    put_cents(p_.p_TT, 0, total - at_once);
    put_cents(p_.p_CD, 0, total < 0 ? i64(0) : std::max<i64>(paid - open, 0), "000");
    const Record buyer = m_.customer();
    // What was authorized is still to be taken, whatever else is bought, and however that is paid.
    const bool stays_open = is_authorized();
    if (total != at_once && buyer) {
        const std::string owed_on = own_.owed_on[0] ? std::string(ctext(own_.owed_on).line()) : agreed_terms(buyer);
        if (m_.is_paid_at_once() && !stays_open) m_.take_terms(owed_on.c_str());
    } else if (!(own_.payment.terms_flags & TERMS_LAYAWAY) && !stays_open && (m_.lines() || !own_.typed_on[p_.p_TE])) {
        if (m_.is_owed_later()) cpn(text_of(p_.p_TR), own_.owed_on, sizeof own_.owed_on - 1);
        u16 line = 1;  // what was only authorized has paid nothing
        while (line < fdlin(nullptr, p_.p_TE) && !cents_at(p_.p_TE, line)) ++line;
        m_.take_terms(tender_of(cents_at(p_.p_TE, line) || !is_typed ? kind_of_tender(line) : '0').terms);
    }
    m_.show_cash_account();
}

// The clerk has typed them. Who pays at once pays all that is missing. Who pays later hands nothing over now, unless it lies
// on the counter, or a card has paid: what he got back of that he would get again.
void Till::follow_terms()
{
    if (m_.is_paid_at_once()) {
        if (!own_.record) return void(own_.typed_on.reset(p_.p_TE));
        const i64 rest = m_.still_open() - cents_at(p_.p_CA, 0);
        if (rest <= 0) return;
        const u16 line = next_tender();
        put_cents(p_.p_TE, line, rest);
        return set_line(p_.p_BY, line, kind_by(own_.payment.terms_flags).c_str());
    }
    const bool is_handed_over = own_.record ? paid_by('2') || paid_by('3') || paid_by('4') : own_.typed_on[p_.p_TE];
    if (!m_.is_owed_later() || is_handed_over) return;
    own_.typed_on.set(p_.p_TE);
    for (const u16 column : {p_.p_TE, p_.p_BY, p_.p_BN, p_.p_AN}) fddel(nullptr, column, 0);
}

// It was a check, or a card. Of several the clerk says which one. A card that was charged has paid.
void Till::correct_kind()
{
    u16 paid = 0, payments = 0;
    for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line)
        if (cents_at(p_.p_TE, line)) paid = line, ++payments;
    if (payments == 1 && !charged_on_file()) set_line(p_.p_BY, paid, kind_by(own_.payment.terms_flags).c_str());
}

// What was to leave the drawer, and stays there.
void Till::forget_given_back()
{
    if (!own_.record && cents_at(p_.p_CA, 0) < 0) own_.typed_on.reset(p_.p_TE);
    for (u16 line = own_.record && on_screen(p_.p_TE) ? fdlin(nullptr, p_.p_TE) : u16(0); line; --line)
        if (cents_at(p_.p_TE, line) < 0 && !tender_on_file(line) && is_blank(text_of(p_.p_BN, line)))
            for (const u16 gone : {p_.p_TE, p_.p_BY, p_.p_AN}) set_line(gone, line, "");
}

// "+" pays what is still missing.
void Till::enter_tender()
{
    const u16 column = m_.pws->G_prompt, line = m_.pws->G_fldlin;
    const bool is_deleted = m_.pws->G_action == EXIT_DELETE_LINE;
    const bool is_kind_proposed =
        column == p_.p_TE && !own_.record && !own_.typed_on[p_.p_BY] && is_blank(text_of(p_.p_BN, line));
    if (leads_elsewhere(m_.pws) || (is_deleted ? !begin_change(m_) : change_refused(m_))) return;
    own_.typed_on.set(p_.p_TE);
    if (column == p_.p_BY) own_.typed_on.set(column);
    if (is_deleted) {
        for (const u16 gone : {p_.p_TE, p_.p_BY, p_.p_BN, p_.p_AN}) set_line(gone, line, "");
        return m_.show_totals(false);
    }
    if (column == p_.p_BY && !is_blank(text_of(column, line)) && !kind_of_tender(line))
        message(MSGF_TIMED, "0 cash, 1 check, 2 credit card, 3 debit card, 4 gift card");
    // Who gets change pays cash, also when he usually has a card.
    const bool gets_change = is_kind_proposed && cents_at(p_.p_TE, line) > std::max<i64>(m_.still_open(), 0);
    if (!kind_of_tender(line) || (gets_change && is_card(kind_of_tender(line)))) set_line(p_.p_BY, line, "0");
    const bool wants_rest =
        asks_by_sign(m_.pws) || (column == p_.p_BY && kind_of_tender(line) != '2' && !cents_at(p_.p_TE, line));
    if (wants_rest) {  // what was handed over before stays as it was, else its change would be given again
        const i64 typed = cents_at(p_.p_TE, line);
        const u16 to = typed && typed == tender_on_file(line) ? next_tender() : line;
        if (!kind_of_tender(to)) set_line(p_.p_BY, to, "0");
        put_cents(p_.p_TE, to, cents_at(p_.p_TE, to) + m_.still_open() - cents_at(p_.p_CA, 0));
    }
    m_.show_totals(false);
    show_total_on_pole();
    if (cents_at(p_.p_TT, 1) && own_.cash_only) message(MSGF_TIMED, "This is a CASH customer");
}

// A card that has paid is not asked again by that, and has not paid twice.
bool Till::double_tender()
{
    if (!on_screen(p_.p_TE)) return false;
    const std::vector<u16> all = columns_of_list(p_.p_TE);
    if (std::ranges::find(all, m_.pws->G_prompt) == all.end() || !double_in_list(m_)) return false;
    own_.typed_on.set(p_.p_TE);
    m_.show_totals(false);
    return true;
}

// Cash, cards and certificates go to accounts of their own: what the drawer didn't take is moved from its account. Also
// where a sale of the counter is changed on the screen of all invoices, which doesn't show how it was paid.
void Till::map_tenders(JournalMap& map)
{
    const GL drawer = account_at(p_.p_CC, 0);
    const i64 at_once = m_.given_now();
    if (!drawer.gl || (!own_.pos_mode && !at_once && !charged_on_file())) return;
    i64 by_card = 0;
    for (u16 line = 1; line <= fdlin(own_.record, si::tender_amount); ++line)
        if (tender_of(char(fdget(own_.record, si::tender_kind, line)[0])).by_card)
            by_card += s8btd(fdget(own_.record, si::tender_amount, line));
    const bool on_cards = drawer.gl == own_.card.gl;
    // Change is given in cash, and so is paid what stands beside an authorized card.
    const bool says_how = own_.pos_mode || (fdlin(own_.record, si::tender_amount) && !m_.is_paid_by_card());
    const i64 moved = on_cards && (by_card || says_how || is_authorized()) ? at_once - by_card : by_card;
    if (!moved) return;
    map.add(moved, m_.placed(on_cards ? own_.cash : own_.card));
    map.add(-moved, m_.placed(drawer));
}

// ---- By card

bool Till::is_authorized() const { return text_in(nullptr, p_.p_TR).find(authorized) != std::string::npos; }

bool Till::is_card_void() const
{
    for (u16 line = 1; line <= fdlin(own_.record, si::description); ++line)
        if (text_in(own_.record, si::description, line).starts_with(card_voided)) return true;
    return false;
}

// Invoices don't show how they are paid. The counter, and whoever voids or corrects them, must know it.
void Till::keep_charge(const Charge& charge)
{
    const bool is_refund = charge.request == "RETURN", is_debit = charge.request == "DEBITPURCHASE";
    const bool pays = is_refund || is_debit || charge.request == "PURCHASE" || charge.request == "FORCE";
    if (own_.pos_mode || !pays) return;
    const u16 line = u16(fdlin(own_.record, si::tender_amount) + 1);
    fdput(own_.record, si::tender_amount, line, std::to_string(is_refund ? -charge.cents : charge.cents).c_str());
    fdput(own_.record, si::tender_kind, line, is_debit ? "3" : "2");
    fdput(own_.record, si::tender_reference, line, charge.reference.c_str());
}

// How a layaway's deposit was given is its receipt's from now on.
void Till::take_off_deposit(MMD* put_by)
{
    MMD* const sale = own_.record;
    for (u16 line = fdlin(put_by, si::tender_amount); line; --line) {
        if (fdget(put_by, si::tender_kind, line)[0] != fdget(sale, si::tender_kind, line)[0]) continue;
        const i64 more = s8btd(fdget(sale, si::tender_amount, line)) - s8btd(fdget(put_by, si::tender_amount, line));
        if (more) fdput(sale, si::tender_amount, line, std::to_string(more).c_str());
        for (const int field : {si::tender_amount, si::tender_kind, si::tender_reference, si::tender_response})
            if (!more) fddel(sale, field, line);
    }
}

i64 Till::charged_on_file() const
{
    i64 charged = 0;
    for (u16 line = 1; own_.record && line <= fdlin(own_.record, si::tender_amount); ++line)
        if (is_card(char(fdget(own_.record, si::tender_kind, line)[0])) &&
            !is_blank(fdget(own_.record, si::tender_reference, line)))
            charged += s8btd(fdget(own_.record, si::tender_amount, line));
    return charged && !is_card_void() ? charged : 0;
}

// ---- What filing refuses

// What is not paid now is owed by somebody who may owe it, and what is not given back to somebody who is known.
bool Till::refuses_debt()
{
    const i64 owed = own_.pos_mode ? cents_at(p_.p_TT, 1) : 0;
    const bool may_owe = m_.customer() && (owed < 0 || own_.cash_only != CASH_ALWAYS);
    const u16 line = own_.record ? next_tender() : u16(1);
    const char* const told = m_.customer() || owed < 0
                                 ? "This is a CASH customer"
                                 : "This is a CASH customer. Who owes the rest is typed at Customer.";
    return owed && !may_owe && refuse(m_, p_.p_TE, told, line);
}

// A minus that slips in would take money out of the drawer, and he would owe it.
bool Till::refuses_minus()
{
    const i64 paid = own_.pos_mode && own_.typed_on[p_.p_TE] ? cents_at(p_.p_CA, 0) : 0;
    const i64 total = cents_at(p_.p_GT, 1);
    if (!own_.record && paid < total && total < 0) return refuse(m_, p_.p_TE, "That is more than the sale gives back.");
    const i64 before = own_.record ? m_.sign() * posted_amount({own_.record, own_.entry}, si::cash_line, 1) : 0;
    const bool was_so = before && (before < 0) == (paid < 0);  // he has bought more than he gave back, or less
    if (!paid || was_so || (paid < 0) == (total < 0)) return false;
    return refuse(m_, p_.p_TE, paid < 0 ? "A sale is paid without a minus" : "What is given back has a minus");
}

// ---- The end of a sale

static std::string change_due(i64 change) { return "Change due:  $" + dollars(change); }

// The drawer opens for cash, and the clerk reads what to give back.
void Till::end_sale()
{
    if (!own_.pos_mode || !std::exchange(own_.was_sold, u16(0))) return;
    const i64 change = own_.change;
    if (change || paid_by('0') || paid_by('1')) open_drawer();
    if (!change) return;
    message(MSGF_NOTE, change_due(change).c_str());
}

// The next scan puts that away while he still counts.
std::string Invoice::told_as_filed() const
{
    return (own_.change ? ". " + change_due(own_.change) : "") + told_of_rest_;
}

}  // namespace bloominvoice
