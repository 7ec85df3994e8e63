// Payments by card for the invoice on the screen. Whatever filing could refuse is asked before the processor is, and of
// a card only its last four digits outlive the request.
#include "bloominvoice.h"
#include "charges.h"
#include "../../trade/sold.h"
#include "platform.h"
#include "print.h"
#include "rec/doc.h"
#include "rec/item_si.h"

using namespace trade;

namespace bloominvoice
{

CardDesk::CardDesk(Invoice& invoice) : m_(invoice), own_(*invoice.pws->sis), p_(own_.pmt) {}

// ---- The card

// Typed, or swiped with its holder and date: "%B4111...^DOE/JOHN^2612...".
struct Card {
    std::string number, holder, expiry;
};
static Card read_card(const std::string& typed)
{
    Card card;
    const size_t end = typed.find_first_of("^=");
    for (const char c : typed.substr(0, end))
        if (std::isdigit(u8(c))) card.number += c;
    if (end == typed.npos) return card;
    const bool has_holder = typed[end] == '^';
    const size_t second = has_holder ? typed.find('^', end + 1) : end;
    if (second == typed.npos || typed.size() < second + 5) return card;
    if (has_holder) card.holder = typed.substr(end + 1, second - end - 1);
    card.expiry = typed.substr(second + 3, 2) + typed.substr(second + 1, 2);
    return card;
}

static std::string last_four(const std::string& number)
{
    return number.substr(number.size() - std::min<size_t>(number.size(), 4));
}

// The number goes into the block's own memory until the processor is asked; the screen keeps its end.
void CardDesk::enter_card()
{
    if (leads_elsewhere(m_.pws) || change_refused(m_)) return;
    const Card card = read_card(reinterpret_cast<const char*>(m_.pws->G_kout));
    nulls(own_.card_number, sizeof own_.card_number);
    if (card.number.size() > 4) cpn(card.number.c_str(), own_.card_number, sizeof own_.card_number - 1);
    const std::string shown = last_four(card.number);
    set(p_.p_CCN, shown.c_str());
    if (on_screen(p_.p_CCT)) set(p_.p_CCT, "");  // that of the card before
    for (uchar* text : {m_.pws->G_kout, m_.pws->G_old_kout}) {
        nulls(text, 2049);
        cpn(shown.c_str(), text, 4);
    }
    if (!card.holder.empty() && on_screen(p_.p_CN)) set(p_.p_CN, card.holder.c_str());
    if (!card.expiry.empty() && on_screen(p_.p_EX)) set(p_.p_EX, card.expiry.c_str());
}

void CardDesk::forget_card()
{
    nulls(own_.card_number, sizeof own_.card_number);
    for (const u16 secret : {p_.p_EX, p_.p_CV})
        if (on_screen(secret)) set(secret, "");
}

// ---- The processor

struct CardAnswer {
    bool accepted = false;
    std::string response, reference, type, card;
    i64 cents = 0, cash_back = 0;
};

std::string dollars(i64 cents)
{
    char text[32];
    std::snprintf(text, sizeof text, "%lld.%02lld", static_cast<long long>(cents / 100),
                  static_cast<long long>(std::abs(cents % 100)));
    return text;
}

class Request : public card_request
{
public:
    Request() : card_request{} {}
    ~Request() { explicit_bzero(static_cast<card_request*>(this), sizeof(card_request)); }
};

template <size_t size>
static void fill(char (&to)[size], ctext text)
{
    cpn(text, reinterpret_cast<uchar*>(to), size - 1);
}

CardAnswer CardDesk::ask_processor(const char* word, void (*client)(card_request*), i64 cents,
                                   const std::string& reference)
{
    const auto typed = [](u16 prompt_number) -> ctext {
        return on_screen(prompt_number) ? ctext(text_of(prompt_number)) : ctext("");
    };
    Request r;
    fill(r.request, word);
    fill(r.amount, dollars(cents).c_str());
    fill(r.reference, reference.c_str());
    fill(r.invoice, text_of(p_.p_NO));
    fill(r.address, typed(p_.p_AD));
    fill(r.postal_code, typed(p_.p_ZC));
    fill(r.card_holder, typed(p_.p_CN));
    fill(r.card_type, typed(p_.p_CCT));
    fill(r.expiry, typed(p_.p_EX));
    fill(r.card_number, own_.card_number[0] ? ctext(own_.card_number) : typed(p_.p_CCN));
    CardAnswer answer;
    if (!cmpbn(word, "DEBITPURCHASE") && on_screen(p_.p_CB)) answer.cash_back = cents_at(p_.p_CB, 0);
    if (answer.cash_back) fill(r.cash_back, dollars(answer.cash_back).c_str());
    if (const printers_static* const p = m_.pws->ptrs) {
        fill(r.user_id, p->cc_user_id);
        fill(r.merchant_id, p->cc_merchant_id);
        fill(r.market_type, p->cc_market_type);
        fill(r.clerk, p->cc_clerk);
        fill(r.register_id, p->register_id);
    }
    get_pref(own_.company_defaults, 0, "CC PASSWORD", reinterpret_cast<uchar*>(r.password), sizeof r.password - 1);
    client(&r);
    answer.accepted = !cmpbn(r.response, "ACCEPT");
    answer.response = !cmpbn(r.response, "NO PROCES") ? "There is no card processor" : r.response;
    answer.reference = r.reference;
    answer.type = r.card_type;
    answer.card = last_four(r.card_number);
    answer.cents = cents;
    if (answer.accepted) {
        const std::pair<u16, const char*> told[] = {
            {p_.p_CCT, r.card_type}, {p_.p_CN, r.card_holder}, {p_.p_AD, r.address}, {p_.p_ZC, r.postal_code}};
        for (const auto& [prompt_number, text] : told)
            if (on_screen(prompt_number)) set(prompt_number, text);
        if (on_screen(p_.p_CCN)) set(p_.p_CCN, answer.card.c_str());
    }
    return answer;
}

// A payment of which nothing is known but that it was begun is asked for again under its old name, and not made twice.
CardAnswer CardDesk::charge(const char* word, void (*client)(card_request*), i64 cents, const std::string& earlier)
{
    Charges charges(m_.dbcur);
    const bool is_typed = own_.card_number[0];
    const std::string invoice = text_in(nullptr, p_.p_NO),
                      card = last_four(is_typed              ? reinterpret_cast<const char*>(own_.card_number)
                                       : on_screen(p_.p_CCN) ? text_in(nullptr, p_.p_CCN)
                                                             : "");
    Charge charge{charges.new_name(), word, invoice, card, "", cents};
    for (const Charge& open : charges.open())
        if (open.request == word && open.cents == cents && open.card == card &&
            (earlier.empty() || open.invoice == invoice))
            charge = open;
    charge.invoice = invoice;
    CardAnswer answer;
    answer.response = "The payment could not be noted. Nothing was charged";
    if (!charges.note(charge)) return answer;
    answer = ask_processor(word, client, cents, earlier.empty() ? charge.name : earlier);
    forget_card();
    if (!answer.accepted) {
        charges.drop(charge.name);
        if (is_typed) set(p_.p_CCN, "");  // its end alone would pass for the card
        return answer;
    }
    charge.reference = answer.reference;
    charges.note(charge);  // should this fail, its name still leads to it
    cpn(charge.name.c_str(), own_.charge, sizeof own_.charge - 1);
    return answer;
}

void CardDesk::tell_declined(const CardAnswer& answer, const char* what)
{
    own_.declined = 1;
    const std::string text = std::string(what) + " was declined: " + answer.response;
    message(MSGF_NOTE | MSGF_LOG, text.c_str());
}

// ---- On the invoice

u16 CardDesk::add_words(const std::string& text)
{
    const u16 line = u16(m_.lines() + 1);
    set_line(p_.p_DS, line, text.c_str());
    return line;
}

void CardDesk::keep_answer(const CardAnswer& answer, const Tender& tender)
{
    for (const u16 line : tender.lines)  // one payment takes the place of what was typed in parts
        for (const u16 column : {p_.p_TE, p_.p_BY, p_.p_BN, p_.p_AN})
            if (on_screen(column)) set_line(column, line, "");
    const std::string cents = std::to_string(tender.cents);
    const char letter[] = {tender.kind, 0};
    const std::pair<u16, const char*> told[] = {{p_.p_AN, answer.response.c_str()},
                                                {p_.p_TE, cents.c_str()},
                                                {p_.p_BY, letter},
                                                {p_.p_BN, answer.reference.c_str()}};
    for (const auto& [column, text] : told)
        if (on_screen(column)) set_line(column, tender.line, text);
    if (on_screen(p_.p_CTR)) set(p_.p_CTR, answer.reference.c_str());
}

// The money has moved: should filing refuse now after all, the clerk must know.
void CardDesk::file_charged(const CardAnswer& answer)
{
    const std::string name(reinterpret_cast<const char*>(own_.charge));
    {
        const Keep agreed(own_.sure, u16(1));
        document::file(m_);
    }
    if (!Charges(m_.dbcur).find(name)) return;
    const std::string text = "The card was charged $" + dollars(answer.cents + answer.cash_back) + ", reference " +
                             answer.reference +
                             ",\rbut the invoice is not filed yet. File it again:\rthe card is not charged twice.";
    message(MSGF_NOTE | MSGF_LOG, text.c_str());
}

// What is only put by on the card comes to nothing, and counts as paid everywhere else. Goods added since are open.
bool CardDesk::refuses_settled(const char* to_do)
{
    if (m_.gives_back()) {  // its total has no minus, and would be charged
        message(MSGF_NOTE | MSGF_LOG, "This gives back what an invoice charged. No card pays for it.");
        return true;
    }
    u16 flags = own_.record ? m_.status() : u16(0);
    const bool is_open = own_.pos_mode && m_.still_open() != cents_at(p_.p_CA, 0);
    if (is_open || m_.till.is_authorized()) flags &= u16(~rec::doc::f_paid);
    if (!(flags & (rec::doc::f_paid | rec::doc::f_void))) return false;
    const std::string text =
        std::string("Invoice is ") + (flags & rec::doc::f_void ? "voided" : "paid") + ". " + to_do + ".";
    message(MSGF_NOTE | MSGF_LOG, text.c_str());
    return true;
}

// Who takes it off the till's lines, or says that it was cash, gives nobody his money back.
bool CardDesk::refuses_dropped_payment()
{
    namespace si = rec::item_si;
    if (!own_.pos_mode || !m_.till.charged_on_file()) return false;
    for (u16 known = 1; known <= fdlin(own_.record, si::tender_amount); ++known) {
        const i64 cents = s8btd(fdget(own_.record, si::tender_amount, known));
        if (!cents || is_blank(fdget(own_.record, si::tender_response, known))) continue;  // else taken elsewhere
        const std::string kind = text_in(own_.record, si::tender_kind, known),
                          reference = text_in(own_.record, si::tender_reference, known);
        bool stands = false;
        for (u16 line = 1; line <= fdlin(nullptr, p_.p_TE); ++line)
            stands |= cents_at(p_.p_TE, line) == cents && text_in(nullptr, p_.p_BY, line) == kind &&
                      text_in(nullptr, p_.p_BN, line) == reference;
        if (stands) continue;
        const std::string text = "A card was charged $" + dollars(cents) + ", reference " + reference +
                                 ".\rVoid or refund that; here it stays as it was.";
        message(MSGF_NOTE | MSGF_LOG, text.c_str());
        go_to(m_.pws, p_.p_TE);
        return true;
    }
    return false;
}

void CardDesk::pay_by(const std::string& terms)
{
    m_.take_terms(terms.c_str());
    m_.show_cash_account();
    m_.show_totals(true);
}

// What the card was to pay would be filed as paid at once.
void CardDesk::take_back_payment()
{
    if (own_.pos_mode) return;
    set(p_.p_CA, at_once_.c_str());
    set_account(p_.p_CC, 0, paid_to_);
}

// The tender still stands there as it was typed, and would be filed as paid. Another terminal may have taken the card.
bool CardDesk::refuses_declined_card()
{
    bool has_unpaid = false;
    for (u16 line = 1; own_.declined && own_.pos_mode && line <= fdlin(nullptr, p_.p_TE); ++line)
        has_unpaid |=
            is_card(m_.till.kind_of_tender(line)) && cents_at(p_.p_TE, line) && is_blank(text_of(p_.p_BN, line));
    if (!has_unpaid || user_agrees("?The card was declined, nothing was charged - file as paid by card anyway"))
        return false;
    go_to(m_.pws, p_.p_TE);
    return true;
}

void CardDesk::refuse_tender(const Tender& tender, const char* why)
{
    message(MSGF_NOTE | MSGF_LOG, why);
    if (on_screen(p_.p_TE)) go_to(m_.pws, p_.p_TE, tender.line);
}

// Paid by card as far as filing is concerned; false: it could not be filed, and the clerk was told why.
bool CardDesk::may_be_charged(const char* terms, i64 cents)
{
    const std::string before = text_in(nullptr, p_.p_TR);
    own_.declined = 0;
    at_once_ = text_in(nullptr, p_.p_CA);
    paid_to_ = account_at(p_.p_CC, 0);
    pay_by(terms);
    if (!own_.pos_mode && !m_.pays_by_terms()) {
        put_cents(p_.p_CA, 0, cents_at(p_.p_CA, 0) + cents);
        m_.show_totals(true);
    }
    if (may_be_filed(m_)) return true;
    take_back_payment();
    pay_by(before);
    return false;
}

// A slip of the hand on the amount would be given back out of the drawer.
static bool user_charges_more(i64 change)
{
    const std::string question =
        "The card would pay $" + dollars(change) + " too much, to be given back in cash. Charge it";
    return user_agrees(question.c_str());
}

// On the line of what was authorized, or on a new one.
void CardDesk::say_charged(const CardAnswer& answer, const Tender& tender, u16 line)
{
    const i64 paid = answer.cents + answer.cash_back;
    const std::string words =
        "Paid $" + dollars(paid) + " " + (tender.kind == '3' ? "DebitCard" : answer.type) + " " + answer.card;
    if (line)
        set_line(p_.p_DS, line, words.c_str());
    else
        add_words(words);
    if (!answer.cash_back) return;
    const u16 given = add_words("Received Cash Back $" + dollars(answer.cash_back));
    put_cents(p_.p_XP, given, answer.cash_back);
    document::put_price(p_.p_UP, given, price_of_one(answer.cash_back, one_piece));
    set_account(p_.p_AC, given, own_.cash);
    set_line(p_.p_TX, given, "N");
    if (own_.pos_mode) put_cents(p_.p_TE, tender.line, paid);  // the card pays for what he gets out of the drawer
}

// Where it says what was authorized and not yet paid. 0: nowhere.
u16 CardDesk::authorized_line() const
{
    u16 open = 0;
    for (u16 line = 1, last = m_.lines(); line <= last; ++line)
        if (text_in(nullptr, p_.p_DS, line).starts_with(card_not_paid)) open = line;
    return open;
}

// Who buys less than was authorized is charged less, and who buys nothing gets no money back that he never paid.
i64 CardDesk::follow_sale(i64 total)
{
    const u16 open = m_.till.is_authorized() ? authorized_line() : u16(0);
    if (!open || is_blank(text_of(p_.p_XP, open))) return total;  // its card is being charged
    const i64 before = -cents_at(p_.p_XP, open), sold = total + before;
    i64 authorized = before;
    const std::string words = card_authorized;
    for (u16 line = 1; line < open; ++line)
        if (const std::string text = text_in(nullptr, p_.p_DS, line); text.starts_with(words))
            authorized = fixed_point(text.substr(words.size(), text.find(' ', words.size()) - words.size()).c_str(), 2);
    const bool says_how = own_.pos_mode && (own_.typed_on[p_.p_TE] || own_.record);
    const i64 otherwise = own_.paid + (says_how ? m_.till.handed_over() : 0);
    const i64 now = std::clamp<i64>(sold - otherwise, 0, authorized);
    if (now == before) return total;
    put_cents(p_.p_XP, open, -now, "0");
    document::put_price(p_.p_UP, open, price_of_one(-now, one_piece));
    return sold - now;
}

void CardDesk::sell_by(const CardSale& sale)
{
    if (!begin_change(m_) || refuses_settled(sale.nothing)) return;
    const std::string terms = text_in(nullptr, p_.p_TR);
    if (sale.tender == '3' && own_.payment.terms_flags & TERMS_LAYAWAY && on_screen(p_.p_CB) && cents_at(p_.p_CB, 0)) {
        message(MSGF_NOTE | MSGF_LOG, "Cash is not given back on a layaway.");
        return go_to(m_.pws, p_.p_CB);
    }
    const bool completes = sale.tender == '2' && m_.till.is_authorized();
    const u16 open = completes ? authorized_line() : u16(0);
    Tender tender = m_.till.tender_for(sale.tender);
    if (open) tender.cents = std::abs(cents_at(p_.p_XP, open));
    const i64 cents = tender.cents;
    if (cents <= 0 || (!open && !cents_at(p_.p_GT, 1))) {
        message(MSGF_TIMED,
                cents_at(p_.p_GT, 1) < 0 ? "Invoice total must be greater than zero for sale." : sale.nothing);
        return;
    }
    const std::string earlier = completes ? authorization() : "";
    if (open) {  // the invoice is worth something again
        for (const u16 column : {p_.p_UP, p_.p_XP, p_.p_TX}) set_line(column, open, "");
        put_account(p_.p_AC, open, {}, "");
    }
    const auto payments = [this](u16 column) { return std::string(ctext(fdget(nullptr, column, 0)).whole()); };
    const std::string amounts = own_.pos_mode ? payments(p_.p_TE) : "", kinds = own_.pos_mode ? payments(p_.p_BY) : "";
    if (own_.pos_mode) {  // what the card is to pay counts as paid when it is asked whether the sale can be filed
        for (const u16 line : tender.lines) set_line(p_.p_TE, line, "");
        const char letter[] = {tender.kind, 0};
        put_cents(p_.p_TE, tender.line, cents);
        set_line(p_.p_BY, tender.line, letter);
        own_.typed_on.set(p_.p_TE);
    }
    const auto give_up = [&](const CardAnswer* answer) {
        if (answer) tell_declined(*answer, sale.called);
        if (own_.pos_mode) {
            fdput(nullptr, p_.p_TE, 0, amounts.c_str());
            fdput(nullptr, p_.p_BY, 0, kinds.c_str());
        }
        m_.take_terms(terms.c_str());
        take_back_payment();
        if (open) {
            put_cents(p_.p_XP, open, -cents);
            document::put_price(p_.p_UP, open, price_of_one(-cents, one_piece));
            set_line(p_.p_TX, open, "N");
            m_.give_defaults(open);
        }
        m_.show_cash_account();
        m_.show_totals(true);
    };
    // What is put by stays so, whoever pays on it.
    const std::string paid_terms = own_.payment.terms_flags & TERMS_LAYAWAY ? terms : "CC";
    if (!may_be_charged(paid_terms.c_str(), cents)) return give_up(nullptr);
    if (const i64 change = own_.pos_mode ? cents_at(p_.p_CD, 0) : 0; change && !user_charges_more(change))
        return give_up(nullptr);
    const CardAnswer answer = charge(completes ? "FORCE" : sale.word, sale.client, cents, earlier);
    if (!answer.accepted) return give_up(&answer);
    keep_answer(answer, tender);
    say_charged(answer, tender, open);
    m_.show_totals(true);
    file_charged(answer);
    if (!answer.cash_back) return;
    message(MSGF_NOTE, ("Cash Back Due:\r\r$" + dollars(answer.cash_back)).c_str());
}

void CardDesk::credit_sale()
{
    sell_by({'2', "PURCHASE", "The card", "Nothing to charge on credit card", swiped_credit_sale});
}
void CardDesk::debit_sale()
{
    sell_by({'3', "DEBITPURCHASE", "Debit card transaction", "Nothing to charge on debit card", swiped_debit_sale});
}

// The money is put by on the card. The invoice comes to nothing until a sale takes it.
void CardDesk::credit_authorize()
{
    constexpr const char* nothing = "Nothing to pre-authorize on credit card";
    if (!begin_change(m_) || refuses_settled(nothing)) return;
    Tender tender = m_.till.tender_for('2');
    const i64 cents = std::exchange(tender.cents, 0);  // nothing is paid yet
    if (cents <= 0) {
        message(MSGF_TIMED, nothing);
        return;
    }
    const bool is_too_much = cents > cents_at(p_.p_GT, 1) || (own_.pos_mode && cents_at(p_.p_CD, 0));
    if (is_too_much) return refuse_tender(tender, "That is more than the sale comes to.");
    if (!may_be_filed(m_)) return;
    const CardAnswer answer = charge("PREAUTH", swiped_credit_authorization, cents, "");
    if (!answer.accepted) return tell_declined(answer, "The pre-authorization");
    keep_answer(answer, tender);
    add_words(card_authorized + dollars(cents) + " " + answer.type + " " + answer.card);
    const u16 line = add_words(card_not_paid);
    put_cents(p_.p_XP, line, -cents);
    document::put_price(p_.p_UP, line, price_of_one(-cents, one_piece));
    m_.give_defaults(line);
    set_line(p_.p_TX, line, "N");
    m_.take_terms("CC;PRE-AUTH");
    m_.show_cash_account();
    m_.show_totals(true);
    file_charged(answer);
    message(MSGF_NOTE,
            "!!! ATTENTION !!! This merchandise is not yet paid for.\r"
            "Do a Credit Sale on this invoice to complete and pay it.");
}

void CardDesk::credit_return()
{
    constexpr const char* nothing = "Nothing to refund to credit card";
    if (cents_at(p_.p_GT, 1) >= 0) {
        message(MSGF_NOTE | MSGF_LOG, "Invoice total must be less than zero for refund.");
        return;
    }
    const std::string terms = text_in(nullptr, p_.p_TR);
    if (!begin_change(m_) || refuses_settled(nothing)) return;
    const Tender tender = m_.till.tender_for('2');
    if (tender.cents >= 0) {
        message(MSGF_TIMED, nothing);
        return;
    }
    const bool is_too_much = tender.cents < cents_at(p_.p_GT, 1) || (own_.pos_mode && cents_at(p_.p_TT, 1) > 0);
    if (is_too_much) return refuse_tender(tender, "That is more than the sale gives back.");
    if (!may_be_charged("CC", tender.cents)) return;
    const CardAnswer answer = charge("RETURN", swiped_credit_refund, -tender.cents, "");
    if (!answer.accepted) {
        take_back_payment();
        pay_by(terms);
        return tell_declined(answer, "The refund");
    }
    keep_answer(answer, tender);
    own_.typed_on.set(p_.p_TE);  // else it would count as given back in cash
    add_words("Refund $" + dollars(-tender.cents) + " " + answer.type + " " + answer.card);
    file_charged(answer);
}

// By one, whose reference stands for all that was paid; empty: the clerk was told why it can't be changed. What was
// only authorized since has a reference of its own.
std::string CardDesk::card_payment()
{
    std::string reference = on_screen(p_.p_CTR) ? text_in(nullptr, p_.p_CTR) : "";
    int payments = 0;
    for (u16 line = 1; own_.pos_mode && line <= fdlin(nullptr, p_.p_TE); ++line) {
        if (!is_card(m_.till.kind_of_tender(line)) || !cents_at(p_.p_TE, line) || is_blank(text_of(p_.p_BN, line)))
            continue;
        reference = text_in(nullptr, p_.p_BN, line);
        ++payments;
    }
    for (u16 line = 1; !own_.pos_mode && own_.record && line <= fdlin(own_.record, rec::item_si::tender_amount); ++line)
        payments += is_card(char(fdget(own_.record, rec::item_si::tender_kind, line)[0])) &&
                    s8btd(fdget(own_.record, rec::item_si::tender_amount, line));
    if (payments > 1) {
        message(MSGF_NOTE | MSGF_LOG, "This invoice was paid by several cards. Refund each of them.");
        return "";
    }
    if (!reference.empty() && m_.till.paid_by('2')) return reference;
    message(MSGF_TIMED, "This invoice wasn't paid by credit card");
    return "";
}

// Of what is still to be taken; cards may have paid for other goods since.
std::string CardDesk::authorization() const
{
    std::string reference = text_in(nullptr, p_.p_CTR);
    for (u16 line = 1; own_.pos_mode && line <= fdlin(nullptr, p_.p_TE); ++line)
        if (m_.till.kind_of_tender(line) == '2' && !cents_at(p_.p_TE, line) && !is_blank(text_of(p_.p_BN, line)))
            reference = text_in(nullptr, p_.p_BN, line);
    return reference;
}

// Both are about an earlier payment, whose reference the invoice keeps.
bool CardDesk::change_payment(const char* word, void (*client)(card_request*), const char* called)
{
    const std::string earlier = card_payment();
    if (earlier.empty()) return false;
    const i64 cents = std::abs(m_.till.paid_by('2'));  // a refund, too, is named without a minus
    if (!begin_change(m_) || !may_be_filed(m_)) return false;
    const CardAnswer answer = charge(word, client, cents, earlier);
    if (!answer.accepted) {
        tell_declined(answer, called);
        return false;
    }
    keep_answer(answer, {0, m_.till.next_tender(), 0, {}});  // nothing more was paid, and nothing is authorized
    add_words(std::string(word[0] == 'V' ? card_voided : "Adjust $") + dollars(cents) + " " + answer.type + " " +
              answer.card);
    const Keep stays(own_.savscreen, u16(word[0] == 'V'));
    file_charged(answer);
    return true;
}

void CardDesk::credit_adjust() { change_payment("ADJUSTMENT", tip_adjust, "The adjustment"); }

// Whoever may not end the sale, or thinks better of it, must not have given the money back by then.
void CardDesk::credit_void()
{
    if (card_payment().empty() || !own_.record || !may(m_.kind.right, m_.kind.end_right)) return;
    if (m_.is_void()) {
        message(MSGF_NOTE | MSGF_LOG, "Invoice is voided. Unvoid it to void its card payment.");
        return;
    }
    const Keep voids(is_voiding_, true);
    const Keep agreed(agreed_, m_.choose_ending());
    if (agreed_ && change_payment("VOID", swiped_credit_void, "The void") && own_.record) document::end(m_);
}

void CardDesk::set_up()
{
    if (!may(own_.pos_mode ? rights::counter_sales : rights::sales_invoices, RIGHT_FULL)) return leave_screen(m_.pws);
    ask_processor("SETUP", credit_setup, 0, "");
}

// ---- What a break has left behind

struct Begun {
    const char *request, *what, *done, *to_do;
};
constexpr Begun others[] = {
    {"RETURN", "A refund of ", "given back", "Refund it again:\rnothing is given back twice."},
    {"VOID", "The void of a payment of ", "given back", "Void it again:\rnothing is given back twice."},
    {"ADJUSTMENT", "The adjustment of a payment of ", "adjusted", "Adjust it again:\rnothing is charged twice."},
    {"PREAUTH", "A pre-authorization of ", "authorized", "Authorize it again:\rnothing is put by twice."},
};
constexpr Begun sale = {"", "A payment of ", "paid", "Ring the sale up again:\rthe card is not charged twice."};

void CardDesk::tell_of_open_charges()
{
    Charges charges(m_.dbcur);
    for (const Charge& open : charges.open()) {
        const auto own = std::find_if(std::begin(others), std::end(others),
                                      [&](const Begun& b) { return open.request == b.request; });
        const Begun& begun = own == std::end(others) ? sale : *own;
        const std::string what = "$" + dollars(open.cents) + (open.card.empty() ? "" : " on card " + open.card) +
                                 " for invoice " + open.invoice;
        const std::string text = open.reference.empty()
                                     ? begun.what + what + "\rwas begun and never ended. " + begun.to_do
                                     : what + ", reference " + open.reference + ",\ris " + begun.done +
                                           " but stands in no invoice. " + begun.to_do;
        message(MSGF_NOTE | MSGF_LOG, text.c_str());
    }
}

}  // namespace bloominvoice
