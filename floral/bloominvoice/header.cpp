// Whom the invoice is for, what his record says of prices, tax and credit, and how he pays.
#include "bloominvoice.h"
#include "../../document/proposals.h"
#include "../../trade/payments.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/item_si.h"

using namespace trade;

namespace bloominvoice
{

void Invoice::look_up(u16 prompt_number)
{
    for (const u16 column : {p_.p_NM, p_.p_ST, p_.p_SM, p_.p_SF, p_.p_XD, p_.p_S2})
        if (prompt_number == column && on_screen(column)) return enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    for (const u16 column : {p_.p_AC, p_.p_HC, p_.p_HI, p_.p_TC, p_.p_TN, p_.p_CC, pmt.p_PC})
        if (prompt_number == column) enter_account();
}

// ---- Its number

void Invoice::enter_number()
{
    const bool is_typed = !is_blank(pws->G_kout);
    document::enter_number_unless(*this, [this](MMD* filed) {
        return kind.status.of(filed) & kind.state_mask ? "Can't select a debit/credit memo with this screen"
               : is_hidden(filed) ? "This invoice belongs to another\rsalesman. You may not view it."
                                  : nullptr;
    });
    own_.number_typed = is_typed;  // behind the defaults of a new day, which the first entry brings
}

void Invoice::enter_day()
{
    const bool was_agreed = is_due_as_agreed(*this, p_.p_DD, own_.payment, dttos(pws->G_old_kout));
    const std::string before(ctext(own_.dateS).line()), shown(ctext(pws->G_old_kout).line());
    enter_date(*this);
    if (!own_.record) take_days_along(*this, before, {p_.p_OD});
    if (!was_agreed) show_due();
    if (!rlget(nullptr, p_.p_SO, 0)) follow_day(shown);
}

// ---- Terms

// An invoice that is a credit from now on has been paid all the same: his payments stand the other way round on it.
void Invoice::take_terms(ctext terms)
{
    uchar text[101];
    const i64 before = sign();
    cvterms(0, terms, &own_.payment, text, sizeof text);
    if (!own_.paid_typed) own_.paid *= before * sign();
    set(p_.p_TR, ucl(text));
    show_day_of_sale();
    show_due();
}

bool Invoice::hands_over() const
{
    return own_.record && status() & rec::item_si::f_layaway &&
           !(own_.payment.terms_flags & (TERMS_LAYAWAY | TERMS_CREDIT_MEMO));
}

// What was put by is sold when it is fetched, unless the clerk says another day.
void Invoice::show_day_of_sale()
{
    if (!own_.record || !(status() & rec::item_si::f_layaway) || own_.typed_on[p_.p_DT]) return;
    const u16 put_by = date_of({own_.record, own_.entry});
    set(p_.p_DT, stodt2000(hands_over() ? std::max<u16>(put_by, gbl->G_sys_date) : put_by));
}

// Whatever is agreed, what comes back is no sale. Who pays later has brought nothing yet.
void Invoice::agree_on(const std::string& terms)
{
    const bool was_paid_at_once = is_paid_at_once();
    own_.typed_on.reset(p_.p_TR);
    take_terms((terms + (gives_back() ? ",CRMEMO" : "")).c_str());
    own_.owed_on[0] = 0;
    if (was_paid_at_once && !is_paid_at_once() && !own_.record) give_back_cash();
}

void Invoice::show_due() { trade::show_due(*this, p_.p_DD, own_.payment, dttos(text_of(p_.p_DT))); }

// Cash and cards have accounts of their own. One that the clerk has typed stays, and so does money where it is.
void Invoice::show_cash_account()
{
    const DMA shown = rlget(nullptr, p_.p_CC, 0);
    if (shown && own_.typed_on[p_.p_CC]) return;
    const bool is_deposit = own_.pos_mode && own_.payment.terms_flags & TERMS_LAYAWAY && own_.typed_on[p_.p_TE];
    if (is_deposit && (shown == own_.cash.gl || shown == own_.card.gl))
        return set_account(p_.p_CC, 0, till.paid_by('0') || till.paid_by('1') ? own_.cash : own_.card);
    const bool was_for_card = shown == own_.card.gl && !cents_at(p_.p_CA, 0);
    if (is_paid_at_once() || was_for_card)
        set_account(p_.p_CC, 0, placed_as_sold(is_paid_by_card() ? own_.card : own_.cash));
}

// Without credit every sale is paid at once, by card if he likes.
void Invoice::enter_terms()
{
    if (!enters_terms(*this, p_.p_TR)) return;
    const std::string typed(ctext(text_of(p_.p_TR)).line());
    const bool was_paid_at_once = is_paid_at_once(),
               was_put_by = is_rung_up() && own_.payment.terms_flags & TERMS_LAYAWAY;
    take_terms(typed.c_str());
    const Record buyer = own_.record && was_paid_at_once ? customer() : Record();
    const bool may_never_owe =
        own_.cash_only == CASH_ALWAYS || (buyer && fixget<u16>(buyer, rec::ar::flags) & rec::ar::f_cash_only);
    const bool needs_cash = may_never_owe || (own_.cash_only == CASH_USUALLY && !is_paid_at_once() &&
                                              !(pws->G_10control & GC10_NO_SUPERVISOR) && !sv_password());
    if (needs_cash && !is_paid_at_once()) {
        if (may_never_owe && own_.payment.terms_flags & owed_later) tell_cash_sale();
        take_terms(("CASH," + typed).c_str());
        hold_warned_entry(pws);
    }
    // What comes back for repair, or of an invoice that was named, is no sale, however it is paid.
    const bool is_named = !own_.record && rlget(nullptr, p_.p_TO, 1) && !(own_.payment.terms_flags & TERMS_DEBIT_MEMO);
    if (!gives_back() && (own_.payment.terms_flags & TERMS_REPAIR || is_named))
        take_terms((std::string(ctext(text_of(p_.p_TR)).line()) + ",CRMEMO").c_str());
    if (own_.payment.terms_flags & TERMS_LAYAWAY && own_.cash_only) {
        message(MSGF_NOTE | MSGF_LOG, "Name must be a customer");
        take_terms("CASH");
        return go_to(pws, p_.p_TR);
    }
    const bool pays_later = was_put_by || (was_paid_at_once && !is_paid_at_once() && give_back_cash());
    if (own_.pos_mode && (pays_later || (!was_paid_at_once && is_paid_at_once()))) till.follow_terms();
    if (own_.pos_mode && was_paid_at_once && is_paid_at_once()) till.correct_kind();
    show_cash_account();
    show_totals(true);
}

// What was paid at once is owed from now on, but for what a card was charged.
bool Invoice::give_back_cash()
{
    if (!cents_at(p_.p_CA, 0)) return true;
    if (own_.locked && !yesno(MSGF_BOX | MSGF_QUESTION,
                              "Invoice shows a {Cash Amount}. Zero\xFE"
                              "this out and move it to {A/R}"))
        return false;
    put_cents(p_.p_CA, 0, till.charged_on_file());
    return true;
}

// ---- The customer

// However he came onto the invoice: typed, with his order, or on a copy. Who has agreed is not asked again.
bool Invoice::user_passes_hold(MMD* customer)
{
    const DMA address = customer->MMD_RCD->RCD_mlDMA;
    if (!(fixget<u16>(customer, rec::ar::flags) & rec::ar::f_hold) || pws->G_auto_mode || own_.allowed == address)
        return true;
    const bool has_password = !is_blank(fdget(own_.company_defaults, rec::company::values, rec::company::l_supervisor));
    const bool passes = has_password ? sv_password("This customer has a hold on all activity!") != 0
                                     : noyes(MSGF_BOX | MSGF_QUESTION,
                                             "This customer has a hold on all activity!\xFE"
                                             "Are you authorized to proceed") != 0;
    if (passes) own_.allowed = address;
    return passes;
}

void Invoice::sell_for_cash()
{
    agree_on("CASH");
    own_.credit_limit = 0;
    own_.cash_only = CASH_ALWAYS;
    own_.agreed_with = 0;
    show_cash_account();
}

// Who has no name here pays at once, also when the clerk has gone straight to his address.
void Invoice::sell_once()
{
    const bool is_known = own_.record || rlget(nullptr, p_.p_NM, 0) || own_.cash_only == CASH_ALWAYS;
    if (is_known || is_blank(fdget(nullptr, p_.p_OO, 1))) return;
    sell_for_cash();
    show_totals(true);
}

void Invoice::tell_cash_sale() const
{
    message(MSGF_ATTENTION | MSGF_TIMED, rlget(nullptr, p_.p_NM, 0) ? "Customer may not charge on account.\n"
                                                                      "This will be a CASH sale."
                                                                    : "The customer isn't on file.\n"
                                                                      "This will be a CASH sale.");
}

void Invoice::refuse_credit()
{
    tell_cash_sale();
    sell_for_cash();
}

// What holds for him as long as the invoice is on the screen; null: a stranger.
void Invoice::read_customer(MMD* name, MMD* customer)
{
    set(p_.p_POUND, name ? address_line(name).c_str() : "");
    const DMA place = own_.record ? rlget(own_.record, rec::item_si::ship_to, 1) : 0;
    own_.terms.read(dbcur, name ? name->MMD_RCD->RCD_mlDMA : 0, customer, place);
    own_.credit_limit = customer ? i64(s8btd(fdget(customer, rec::ar::credit_limit, 1))) : 0;
    own_.balance = customer ? fixget<i64>(customer, rec::ar::balance) : 0;
    own_.po_required = customer && fixget<u16>(customer, rec::ar::flags) & rec::ar::f_po_required;
    own_.place = customer ? rlget(customer, rec::ar::location, 1) : 0;
    offer_places(*this, p_.p_ST, customer, rec::ar::ship_to);
}

// Where the goods go may be taxed otherwise. What comes back is taxed as it was.
void Invoice::read_tax()
{
    own_.terms.read_tax(dbcur, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_ST, 0), dttos(text_of(p_.p_DT)));
    GL account = own_.terms.tax_account;
    if (const auto invoice = credited()) {
        const Filed filed{invoice.record, invoice.entry};
        own_.terms.tax_rate = tax_rate_charged(filed, own_.terms.tax_rate);
        if (const GL charged = account_posted(filed, rec::item_si::tax_line, 1); charged.gl) account = charged;
    }
    put_cents(p_.p_XR, 0, own_.terms.tax_rate);
    if (account.gl) set_account(p_.p_TC, 0, account);
}

// At the rate that was typed, or filed.
void Invoice::read_tax_of_place()
{
    const i64 rate = own_.terms.tax_rate;
    read_tax();
    if (!own_.record && !own_.typed_on[p_.p_XR]) return;
    own_.terms.tax_rate = rate;
    put_cents(p_.p_XR, 0, rate);
}

void Invoice::take_ship_to()
{
    const bool is_taxed_anew = tax_elsewhere([this] { read_tax_of_place(); });
    show_totals(!is_taxed_anew || was_typed(p_.p_TA, 1) || finds_filed_tax());
}

// Whoever buys at the counter takes the goods along.
PartyHeads Invoice::heads_of(MMD* customer) const
{
    PartyHeads heads = customer_heads(dbcur, {p_.p_SV, p_.p_ST, p_.p_SM, p_.p_PO}, customer, own_.company_defaults);
    for (PartyHead& head : heads) {
        if (head.prompt == p_.p_ST && is_rung_up()) head = {head.prompt, ""};
        if (head.prompt == p_.p_SM) head = seller(head);
    }
    return heads;
}

// Whoever stands at the counter sells there, and serves a customer whom nobody else does: a salesman who sees his own sales
// only would never see this one again. What was filed as nobody's stays that, what was rung up his who stood there, and what
// comes back his who sold it.
PartyHead Invoice::seller(const PartyHead& usual) const
{
    if (const auto sale = credited()) return head_name(dbcur, p_.p_SM, sale.record, rec::item_si::salesman);
    const DMA stands = rlget(nullptr, p_.p_SM, 0);
    if (own_.record && fdlin(own_.record, rec::item_si::tender_amount))
        return {p_.p_SM, text_in(nullptr, p_.p_SM), stands};
    if (usual.link && !is_rung_up()) return usual;
    const bool is_said = own_.typed_on[p_.p_SM] || (own_.record && !stands);
    return is_said ? PartyHead{p_.p_SM, ""} : head_of_user(dbcur, p_.p_SM);
}

std::string Invoice::usual_terms(MMD* customer) const
{
    if (!customer || fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only) return "CASH";
    return agreed_terms(customer, own_.company_defaults);
}

// What was agreed with him becomes the new invoice's.
void Invoice::take_customer(MMD* customer)
{
    const std::string settled = settled_on(*this, p_.p_TR);
    agree_on(agreed_terms(customer, own_.company_defaults));
    own_.cash_only = own_.payment.terms_flags & TERMS_CASH ? CASH_USUALLY : CASH_NO;
    if (!settled.empty() && !own_.cash_only) {
        take_terms(settled.c_str());
        own_.typed_on.set(p_.p_TR);
    }
    give_cash_discount();
    take_heads(*this, {}, heads_of(customer));
    const std::tuple<u16, u16, GL> accounts[] = {{p_.p_TN, rec::ar::receivable_account, own_.receivable},
                                                 {p_.p_TC, rec::ar::tax_account, own_.tax}};
    for (const auto& [prompt_number, relation, usual_account] : accounts) {
        GL account;
        GetSubrelGL(0, customer, relation, 1, &account, nullptr);
        set_account(prompt_number, 0, account.gl ? account : usual_account);
    }
    if (fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only) refuse_credit();
    if (own_.payment.terms_flags & TERMS_CASH) own_.credit_limit = 0;
    agree_with(*this, p_.p_TR, usual_terms(customer), heads_of(customer));
    show_cash_account();
}

// What is owed on a filed invoice is owed on its customer's terms. What was paid at once or put by stays that.
std::string Invoice::terms_with(DMA name) const
{
    MMD* const invoice = own_.record;
    std::string filed = text_in(invoice, rec::item_si::terms);
    if (filed.empty()) filed = reinterpret_cast<const char*>(termtb(fixget<u32>(invoice, rec::item_si::terms_code)));
    if (name == party_of({invoice, own_.entry})) return filed;
    const Record buyer = partner_of(dbcur, name, rec::name::customer);
    constexpr u32 settled = TERMS_CASH | TERMS_CARD | TERMS_LAYAWAY | TERMS_CREDIT_MEMO | TERMS_DEBIT_MEMO;
    return buyer && terms_flags(filed.c_str()) & settled ? filed : usual_terms(buyer);
}

GL Invoice::account_with(DMA name, int posted, u16 agreed, const GL& usual) const
{
    const Filed filed{own_.record, own_.entry};
    const GL his = account_posted(filed, posted, 1);
    if (his.gl && name == party_of(filed)) return his;
    const Record buyer = partner_of(dbcur, name, rec::name::customer);
    return agreed_account(buyer, agreed, usual);
}

Invoice::Owner Invoice::owner_shown() const
{
    const DMA name = own_.agreed_with;
    if (!own_.record) return {name, false, false};
    term_struct terms;
    uchar text[101];
    cvterms(0, terms_with(name).c_str(), &terms, text, sizeof text);
    return {name, !cmpb(ucl(text), text_of(p_.p_TR)), is_paid_at_once()};
}

// A filed invoice was somebody else's. What the clerk has typed since stays.
void Invoice::take_new_owner(const Owner& before, MMD* customer)
{
    const DMA now = rlget(nullptr, p_.p_NM, 0);
    const std::tuple<u16, int, u16, GL> accounts[] = {
        {p_.p_TC, rec::item_si::tax_line, rec::ar::tax_account, own_.tax},
        {p_.p_TN, rec::item_si::total_line, rec::ar::receivable_account, own_.receivable}};
    for (const auto& [prompt_number, posted, agreed, usual] : accounts)
        if (account_text(account_at(prompt_number, 0)) ==
            account_text(account_with(before.name, posted, agreed, usual)))
            set_account(prompt_number, 0, account_with(now, posted, agreed, usual));
    take_heads(*this, heads_of(partner_of(dbcur, before.name, rec::name::customer)), heads_of(customer));
    if (!customer) return;
    own_.cash_only = CASH_NO;
    if (before.on_his_terms) take_terms(terms_with(now).c_str());
    const bool is_sale = is_paid_at_once() || is_owed_later();
    if (is_sale && !before.pays_at_once && fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only)
        refuse_credit();
    if (before.pays_at_once && !is_paid_at_once() && !own_.pos_mode) put_cents(p_.p_CA, 0, given_at_once());
    show_cash_account();
}

// Whoever was named, or has ordered it.
void Invoice::take_party(const Owner& before, MMD* customer, bool is_other)
{
    if (own_.record) {
        if (keeps_tax_rate(*this, rlget(nullptr, p_.p_NM, 0))) take_filed_rate();
        put_cents(p_.p_XR, 0, own_.terms.tax_rate);  // by which its lines are taxed from now on
        if (!customer) sell_for_cash();
        if (is_other) take_new_owner(before, customer);
        agree_with(*this);
        return read_tax_of_place();
    }
    if (!customer) {
        sell_for_cash();
        give_cash_discount();
    } else if (is_other) {
        take_customer(customer);
        find_order_head();
    } else {
        follow_record(*this, heads_of(customer));
    }
    read_tax();
}

// Whose name, or the place of whose goods, was lost for a moment is taxed as before, also where the tax was typed.
bool Invoice::finds_filed_tax()
{
    if (!own_.record || has_other_name(*this)) return false;
    if (on_screen(p_.p_ST) && rlget(nullptr, p_.p_ST, 0) != rlget(own_.record, rec::item_si::ship_to, 1)) return false;
    for (const u16 typed : {p_.p_TA, p_.p_TX, p_.p_XR})
        if (on_screen(typed) && own_.typed_on[typed]) return false;
    const Filed filed{own_.record, own_.entry};
    i64 sold = 0;
    for (u16 line = 1; line <= fdlin(own_.record, rec::item_si::income_line); ++line)
        sold += posted_amount(filed, rec::item_si::income_line, line);
    for (u16 line = 1, last = lines(); line <= last; ++line) sold += sign() * cents_at(p_.p_XP, line);
    if (sold) return false;  // other goods
    put_cents(p_.p_TA, 0, -sign() * posted_amount(filed, rec::item_si::tax_line, 1));
    return true;
}

// Enter leads through its lines, and from an empty one to the goods.
void Invoice::go_on_from_address()
{
    const bool is_over = pws->G_action == EXIT_ENTER && is_blank(text_of(p_.p_OO, pws->G_fldlin));
    if (own_.record || own_.pos_mode || !is_over) return;
    page(ck_whichpage(p_.p_QO));
    go_to(pws, p_.p_QO);
}

void Invoice::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 prompt_number = pws->G_prompt;
    if (prompt_number == p_.p_NM) return enter_customer();
    if (prompt_number != p_.p_OO) {
        DMA chosen;
        const Entry entry = document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        const bool is_said = entry == Entry::chosen || entry == Entry::none;
        if (prompt_number == p_.p_ST && is_said) take_ship_to();
        return;
    }
    if (!is_blank(text_of(p_.p_OO))) set_link(p_.p_ST, 0, "", 0);
    show_one_time_address(p_.p_OO, p_.p_POUND);
    sell_once();
    go_on_from_address();
}

void Invoice::enter_customer()
{
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    const bool is_passed = pws->G_action == EXIT_ENTER && !(pws->G_control & GC_CHANGED);
    if (is_passed && (before || own_.record || !is_blank(text_of(p_.p_OO)))) return;
    const Owner owner = owner_shown();
    const std::vector<UsualLine> usual = usual_lines();
    Record name;
    const bool looks = only_looks(pws), is_typed = !is_blank(pws->G_kout);
    const Entry entry = enter_party(*this, LK_NO_BOX, 1, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    if (looks && !name) return;  // the list was left: nobody has said that he buys once
    const Record customer = name ? linked(dbcur, name, rec::name::customer) : Record();
    if (customer && name->MMD_RCD->RCD_mlDMA != before && !user_passes_hold(customer)) {
        if (lines())  // what was typed is sold to the one before, or to whoever is typed next
            keep_name(dbcur, p_.p_NM, before);
        else
            clear(*this);
        go_to(pws, p_.p_NM);  // the next customer is typed here
        return hold_refused_entry(pws);
    }
    leave_address(*this, p_.p_OO);
    if (customer || !is_typed) leave_places(*this, p_.p_ST, customer);  // after a slip he is typed again
    const bool is_other = !is_agreed_with(*this, p_.p_TR, usual_terms(customer));
    read_customer(name, customer);
    if (!name) show_one_time_address(p_.p_OO, p_.p_POUND);
    take_party(owner, customer, is_other);
    if (name || before) price_usual_lines(usual);
    if (is_other) find_ordered_lines();
    const bool is_same = own_.record && rlget(nullptr, p_.p_NM, 0) == before;
    show_totals(is_same || finds_filed_tax());
    if (name || own_.pos_mode || is_typed || pws->G_action != EXIT_ENTER) return;  // a mistyped name is typed again
    page(ck_whichpage(p_.p_OO));  // whoever buys once has his address here
    go_to(pws, p_.p_OO);
}

// ---- Accounts

void Invoice::enter_account()
{
    const u16 prompt_number = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    const u32 type = fixget<u32>(record, rec::gl::type);
    if (prompt_number == p_.p_CC && !(type & rec::gl::f_cash)) {
        message(MSGF_ATTENTION | MSGF_TIMED, "Account must be cash in bank");
        return refuse_account(*this, prompt_number, line);
    }
    if (prompt_number == p_.p_TN && !(type & rec::gl::f_receivable))
        message(MSGF_TIMED, "Account is not accounts receivable");
    if (prompt_number != p_.p_AC) return put_account(prompt_number, line, account);
    tax_as_booked(line, [&] { put_income(line, account); });
    // The next lines are of the same kind.
    if (!(type & rec::gl::f_receivable) && !is_paid_ahead(line)) own_.terms.income = account;
}

// ---- Flags

void Invoice::enter_flags()
{
    document::enter_flags(*this);
    const u32 typed = btflag(text_of(p_.p_FL));
    if (!(typed & rec::doc::f_credit_memo) || own_.payment.terms_flags & TERMS_CREDIT_MEMO) return;
    message(MSGF_TIMED, "You must use Invc to CR field to make credit invoice");
    set(p_.p_FL, flagtb(typed & ~u32(rec::doc::f_credit_memo)));
}

}  // namespace bloominvoice
