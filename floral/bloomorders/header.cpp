// Whom the order is for, what his record says of prices, tax and credit, and the quote that it comes from.
#include "bloomorders.h"
#include "../../trade/sales_orders.h"
#include "rec/ar.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/screen.h"

using namespace trade;

namespace bloomorders
{

void Order::look_up(u16 prompt_number)
{
    for (const u16 column : {p_.p_NM, p_.p_ST, p_.p_SM, p_.p_BR, p_.p_MA, p_.p_SF, p_.p_XD, p_.p_S2})
        if (prompt_number == column && on_screen(column)) return enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_TA) enter_account();
}

void Order::enter_number()
{
    document::enter_number_unless(*this, [this](MMD* filed) {
        return is_hidden(filed) ? "This order belongs to another\rsalesman. You may not view it." : nullptr;
    });
}

// ---- Terms, and the account on which the total will be owed

void Order::enter_terms()
{
    if (!enters_terms(*this, p_.p_TR)) return;
    enter_agreed_terms(p_.p_TR);
    const Record customer = partner_of(dbcur, rlget(nullptr, p_.p_NM, 0), rec::name::customer);
    set_account(p_.p_TA, 0, agreed_account(customer, rec::ar::receivable_account, own_.receivable));
}

// What was typed holds for the next orders and lines, too. What he is warned of doesn't: it may be a slip, and others
// would come to owe on it.
void Order::enter_account()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    if (document::enter_account(*this, account) != Entry::chosen) return;
    if (column != p_.p_TA) {
        tax_as_booked(line, [&] { put_account(column, line, account); });
        if (!is_paid_ahead(line)) own_.terms.income = account;
        return;
    }
    put_account(column, line, account);
    if (account_type(dbcur, account.gl) & rec::gl::f_receivable)
        own_.receivable = account;
    else
        message(MSGF_TIMED, "That account is not an A/R account.\nAn Account Receivable should be used.");
}

// ---- The customer

// What holds for him as long as the order is on the screen; null: a stranger.
void Order::read_customer(MMD* name, MMD* customer)
{
    set(p_.p_POUND, name ? address_line(name).c_str() : "");
    own_.terms.read(dbcur, name ? name->MMD_RCD->RCD_mlDMA : 0, customer);
    own_.credit_limit = customer ? i64(s8btd(fdget(customer, rec::ar::credit_limit, 1))) : 0;
    own_.balance = customer ? fixget<i64>(customer, rec::ar::balance) : 0;
    own_.place = customer ? rlget(customer, rec::ar::location, 1) : 0;
    const u16 flags = customer ? fixget<u16>(customer, rec::ar::flags) : u16(0);
    own_.po_required = flags & rec::ar::f_po_required && !(flags & rec::ar::f_cash_only);
    own_.box_pricing = (flags & rec::ar::f_box_pricing) != 0;
}

// Where the goods go may be taxed otherwise.
void Order::read_tax()
{
    own_.terms.read_tax(dbcur, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_ST, 0), dttos(text_of(p_.p_DT)));
}

bool Order::passes_hold(MMD* customer)
{
    const u16 flags = fixget<u16>(customer, rec::ar::flags);
    if (!(flags & rec::ar::f_hold) || flags & rec::ar::f_cash_only) return true;
    if (holds(kind.right, RIGHT_CHANGE))
        return user_agrees(
            "?Customer has a hold on all activity.\xFE"
            "Are you authorized to proceed?");
    message(MSGF_ATTENTION | MSGF_TIMED,
            "Customer has a hold on all activity.\n"
            "You are not authorized to proceed.");
    return false;
}

void Order::take_customer(MMD* customer)
{
    const bool is_other = !is_agreed_with(*this);
    take_order_customer(*this, {{p_.p_SV, p_.p_ST, p_.p_SM, p_.p_PO}, p_.p_TR, p_.p_TA}, own_.receivable, customer);
    if (is_other && fixget<u16>(customer, rec::ar::flags) & rec::ar::f_cash_only)
        message(MSGF_ATTENTION | MSGF_TIMED,
                "Customer may not charge on account.\n"
                "This will be a CASH sale.");
}

void Order::enter_day()
{
    const std::string shown(ctext(pws->G_old_kout).line());
    enter_order_day(*this, {p_.p_SD, p_.p_CD});
    // Nobody wants it before it ships.
    if (pws->G_prompt == p_.p_SD && on_screen(p_.p_CD) && text_in(nullptr, p_.p_CD) == shown)
        set(p_.p_CD, text_in(nullptr, p_.p_SD).c_str());
    if (pws->G_prompt == p_.p_DT && !rlget(nullptr, p_.p_QT, 0)) follow_day(shown);
}

void Order::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {
        const DMA former = rlget(nullptr, pws->G_prompt, pws->G_fldlin);
        DMA chosen;
        const Entry entry = document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        for (const u16 column : {p_.p_MA, p_.p_SF, p_.p_XD, p_.p_S2})
            if (pws->G_prompt == column) take_along(column, pws->G_fldlin, former);
        if (pws->G_prompt != p_.p_ST || (entry != Entry::chosen && entry != Entry::none)) return;
        tax_elsewhere([this] { read_tax(); });
        return show_total();
    }
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    const std::vector<UsualLine> usual = usual_lines();
    Record name;
    const Entry entry = enter_party(*this, LK_NO_BOX, 1, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    const Record customer = name ? linked(dbcur, name, rec::name::customer) : Record();
    const bool is_stranger = name && !customer, is_other = !is_agreed_with(*this);
    if (is_stranger) message(MSGF_TIMED, "Name must be a customer");
    if (is_stranger || (customer && is_other && !passes_hold(customer))) {
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    leave_address(*this, p_.p_OO);
    read_customer(name, customer);
    offer_places(*this, p_.p_ST, customer, rec::ar::ship_to);
    if (customer) take_customer(customer);
    read_tax();
    if (name || before) price_usual_lines(usual);
    show_total();
}

// ---- His own order number

void Order::enter_customer_order()
{
    trade::enter_customer_order(*this, sales_orders_by_number("Order No.", OfFile::own));
}

// "E..." = he wants nothing later. The order notes it; it is closed by hand.
void Order::enter_interval()
{
    if (is_looked_for(*this) || change_refused(*this)) return;
    if (text_of(p_.p_FR)[0] == 'E') set(p_.p_FL, flagtb(btflag(text_of(p_.p_FL)) | rec::item_so::f_no_backorder));
}

// ---- The quote that it comes from

DMA Order::chosen_quote()
{
    PickList list(pws, {{"Quote No.", COL_ID, 90}, {"Date", COL_DATE, 70}, {"Description", COL_TEXT, 260}});
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    for (Walk his(dbcur, gbl->soix2[dbcur], party); const DMA at : his) {
        const u16 flags = his.column<u16>(1);
        if (!party || !(flags & rec::item_so::f_quote) || flags & rec::item_so::f_closed) continue;
        const Record quote(rcredf(dbcur, at, file()));
        if (!quote || is_hidden(quote)) continue;
        const u16 expires = fixget<u16>(quote, rec::item_so::expires);
        const bool is_expired = expires && expires < own_.screen_date;
        const std::string text = text_in(quote, rec::item_so::description) + (is_expired ? " {{c=ired}}(expired)" : "");
        list.add(at, {fdget(quote, rec::item_so::number, 1), short_date(fixget<u16>(quote, rec::item_so::date)).c_str(),
                      text.c_str()});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, party ? "Customer has no open quotes" : "Customer must be specified");
    return 0;
}

DMA Order::named_quote()
{
    const DMA found = numbered_as(dbcur, index(), pws->G_kout, rec::item_so::f_quote, rec::item_so::f_quote);
    const Record quote(found ? rcredf(dbcur, found, file()) : nullptr);
    if (quote && !is_hidden(quote)) return found;
    message(MSGF_TIMED, "Quote not found");
    return 0;
}

// What is usual for its customer, whoever was named before, or had another quote.
PartyHeads Order::heads_for(DMA quote) const
{
    const Record record(rcredf(dbcur, quote, gbl->sofile[dbcur]));
    const Record customer =
        partner_of(dbcur, record ? rlget(record, rec::item_so::customer, 1) : 0, rec::name::customer);
    PartyHeads heads = customer_heads(dbcur, {p_.p_SV, p_.p_ST, p_.p_SM, p_.p_PO}, customer);
    heads.push_back({p_.p_TR, customer ? terms_of_order(customer) : ""});
    return heads;
}

// Its lines become those of a new order, which keeps the number and the dates that stand on the screen.
void Order::take_quote(DMA quote)
{
    const u16 kept[] = {p_.p_DT, p_.p_SD, p_.p_CD, p_.p_LI, p_.p_NO};
    const size_t count = std::size(kept) - (own_.record ? 1 : 0);  // the number of one on file stays with that
    std::string texts[std::size(kept)];
    for (size_t i = 0; i < std::size(kept); ++i) texts[i] = text_in(nullptr, kept[i]);
    forget_heads(*this, heads_for(quote));
    const u16 agreed[] = {p_.p_PO, p_.p_ST, p_.p_SM, p_.p_BR, p_.p_SV, p_.p_TR};  // where the quote says nothing
    std::pair<std::string, DMA> values[std::size(agreed)];
    for (size_t i = 0; !own_.record && i < std::size(agreed); ++i)
        values[i] = {text_in(nullptr, agreed[i]), rlget(nullptr, agreed[i], 0)};
    const std::bitset<512> typed = own_.typed_on;
    open(*this, quote);
    if (!own_.record) return;
    const u16 expires = fixget<u16>(own_.record, rec::item_so::expires);
    const std::string number = text_in(own_.record, rec::item_so::number);
    own_.quote_as_taken = still_to_come(own_.record, sales_orders);
    keep_as_new(*this);
    for (size_t i = 0; i < count; ++i) set(kept[i], texts[i].c_str());
    for (size_t i = 0; i < std::size(agreed); ++i)
        if (on_screen(agreed[i]) && is_blank(text_of(agreed[i]))) {
            set_link(agreed[i], 0, values[i].first.c_str(), values[i].second);
            own_.typed_on[agreed[i]] = typed[agreed[i]];
        }
    set(p_.p_FL, "");
    set_link(p_.p_QT, 0, number.c_str(), quote);
    tax_elsewhere([this] { read_tax(); });
    for (u16 line = 1; line <= rllin(nullptr, p_.p_IN); ++line)  // quotes don't say who grows and ships it
        if (const Record item = item_at(line)) find_sources(line, item);
    share_out_ordered();
    show_total();
    go_to(pws, p_.p_IN);
    if (expires && expires < own_.screen_date) message(MSGF_TIMED, "Quote has expired. You may still use it");
}

// Its customer need not have been typed on this screen.
bool Order::passes_hold_of(DMA quote)
{
    const Record record(rcredf(dbcur, quote, gbl->sofile[dbcur]));
    const Record name = record ? linked(dbcur, record, rec::item_so::customer) : Record();
    if (!name || name->MMD_RCD->RCD_mlDMA == rlget(nullptr, p_.p_NM, 0)) return true;
    show_name_notes(name->MMD_RCD->RCD_mlDMA, rec::name::customer);
    const Record customer = linked(dbcur, name, rec::name::customer);
    return !customer || passes_hold(customer);
}

// Signed, it comes back when it was ordered long ago.
bool Order::user_takes_quote(DMA quote) const
{
    const Record record(rcredf(dbcur, quote, gbl->sofile[dbcur]));
    const std::string made = record ? made_from(dbcur, record, false) : "";
    return made.empty() || user_agrees(("?" + made + " was made from this quote - make another order").c_str());
}

void Order::enter_quote()
{
    if (is_looked_for(*this) || leads_elsewhere(pws) || goes_back(pws)) return;
    take_star(pws);
    const std::string typed(ctext(pws->G_kout).line());
    if (typed.empty()) return rlput(nullptr, p_.p_QT, 0, 0);
    const u16 prompt_number = pws->G_prompt;
    const DMA before = rlget(nullptr, prompt_number, 0);
    const DMA quote = typed.ends_with('*') ? chosen_quote() : named_quote();
    if (quote && quote == before) return;
    const bool would_lose = own_.record ? own_.locked : lines() > 0;
    if (quote && user_takes_quote(quote) && passes_hold_of(quote) && (!would_lose || user_abandons()))
        return take_quote(quote);
    pws->G_control &= ~GC_CHANGED;
    keep_order(pws, prompt_number, before);
}

}  // namespace bloomorders
