// Whom it is from, his number and terms, the accounts, and the order whose goods it bills.
#include "billdesk.h"
#include "../../document/proposals.h"
#include "../../document/unit_prices.h"
#include "../../trade/bills.h"
#include "../../trade/deliveries.h"
#include "../../trade/freight.h"
#include "../../trade/orders.h"
#include "../../trade/payments.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/name.h"
#include "rec/pi.h"

using namespace trade;

namespace billdesk
{

void Bill::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM) enter_name();
    if (prompt_number == p_.p_IN) enter_item();
    if (prompt_number == p_.p_PO) enter_order();
    if (prompt_number == p_.p_AC || prompt_number == p_.p_FC || prompt_number == p_.p_TN) enter_account();
}

// ---- Numbers

void Bill::enter_number()
{
    document::enter_number_unless(*this, [this](MMD* filed) {
        return kind.status.of(filed) & kind.state_mask ? "Can't select a debit/credit memo with this screen" : nullptr;
    });
}

void Bill::enter_vendor_number() { trade::enter_vendor_number(*this, head()); }

// ---- The vendor

// However he came onto the bill: typed, with his order, or on a copy. Who has agreed is not asked again.
bool Bill::passes_hold(MMD* vendor)
{
    const DMA address = vendor->MMD_RCD->RCD_mlDMA;
    if (own_.allowed != address && !pws->G_auto_mode && !deals_despite_hold(vendor)) return false;
    own_.allowed = address;
    return true;
}

// What was agreed with him becomes the new bill's.
void Bill::take_vendor(MMD* vendor, DMA before)
{
    const Agreed agreed = agreed_with(vendor);
    take_usual(usual_expense(agreed, own_.company_defaults), expense_of(dbcur, before, own_.company_defaults));
    own_.owed.read(own_.company_defaults, agreed);
    const std::string his = terms_of(agreed, own_.company_defaults);
    const PartyHeads via{{p_.p_SV, agreed.ship_via}};
    if (is_agreed_with(*this, p_.p_TR, his)) return follow_record(*this, via);
    change_terms(terms_from(*this, p_.p_TR, agreed));
    const Agreed former = agreed_with(partner_of(dbcur, before, rec::name::vendor));
    take_heads(*this, {{p_.p_SV, former.ship_via}}, via);
    agree_with(*this, p_.p_TR, his, via);
}

// Typed, or brought by his order.
void Bill::bring_vendor(MMD* vendor, DMA before)
{
    take_vendor(vendor, before);
    show_total();
    enter_vendor_number();
}

void Bill::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    const DMA before = rlget(nullptr, p_.p_NM, 0);
    Record name;
    const Record vendor = enter_partner(*this, rec::name::vendor, "vendor", p_.p_POUND, name);
    if (!vendor) return;
    const bool is_other = name->MMD_RCD->RCD_mlDMA != before;
    if (is_other && !passes_hold(vendor)) {
        if (!lines()) return clear(*this);
        const Record was = keep_name(dbcur, p_.p_NM, before);  // what was typed stays his, or is the next one's
        set(p_.p_POUND, was ? address_line(was).c_str() : "");
        go_to(pws, p_.p_NM);
        return hold_refused_entry(pws);
    }
    const std::string his = terms_of(agreed_with(vendor), own_.company_defaults);
    const bool returns = !own_.record && !is_agreed_with(*this, p_.p_TR, his);
    bring_vendor(vendor, before);
    const DMA address = rlget(nullptr, p_.p_PO, 0);
    const Record order(returns && address ? rcredf(dbcur, address, rec::item_po::file) : nullptr);
    if (order && rlget(order, rec::item_po::vendor, 1) == rlget(nullptr, p_.p_NM, 0)) take_order_head(order, address);
}

// ---- Terms and accounts

void Bill::take_terms(ctext terms)
{
    uchar text[101];
    cvterms(0, terms, &own_.payment, text, sizeof text);
    set(p_.p_TR, ucl(text));
    set_account(p_.p_TN, 0, own_.owed.of(own_.payment));
}

void Bill::change_terms(const std::string& terms)
{
    trade::change_terms(
        text_in(nullptr, p_.p_TR), terms, own_.paid, [this](const std::string& text) { take_terms(text.c_str()); },
        [this] { return is_paid_at_once(); });
}

void Bill::enter_terms()
{
    if (!enters_terms(*this, p_.p_TR)) return;
    const std::string typed = text_in(nullptr, p_.p_TR);
    set(p_.p_TR, pws->G_old_kout);
    change_terms(typed);
    show_total();
}

void Bill::enter_account()
{
    if (pws->G_action == EXIT_DELETE_LINE) return;
    const u16 column = pws->G_prompt, line = pws->G_fldlin;
    GL account;
    const Record record = enter_posted_account(*this, account);
    if (!record) return;
    if (column == p_.p_TN && PayableAccounts::refuses(*this, own_.payment, account)) return;
    put_account(column, line, account);
    if (column != p_.p_AC) return;
    const Goods goods = linked_goods(p_.p_IN, line);
    warn_of_stock_for_job(dbcur, goods, account);
    const bool is_owed = fixget<u32>(record, rec::gl::type) & rec::gl::f_payable;
    if (takes_off_prepaid(record, cents_at(p_.p_AM, line))) return;
    if (!is_owed && !comes_into_stock(dbcur, goods, account.gl)) own_.expense = account;
}

// ---- The order

// What this vendor, or anybody, has still to deliver.
DMA Bill::choose_order() const
{
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    PickList list(
        pws,
        {{"Order", COL_ID, 80}, {"Date", COL_DATE, 70}, {"Vendor", COL_TEXT, 160}, {"Description", COL_TEXT, 220}});
    constexpr u16 open = 0;
    for (Walk orders(dbcur, gbl->poix3[dbcur], open); const DMA at : orders) {
        if (list.user_is_done()) break;
        const Record order(rcredf(dbcur, at, gbl->pofile[dbcur]));
        const Record name = order ? linked(dbcur, order, rec::item_po::vendor) : Record();
        if (!name || (vendor && vendor != name->MMD_RCD->RCD_mlDMA)) continue;
        list.add(at, {fdget(order, rec::item_po::number, 1), short_date(fixget<u16>(order, rec::item_po::date)).c_str(),
                      fdget(name, rec::name::full_name, 1), fdget(order, rec::item_po::description, 1)});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, vendor ? "Vendor has no open orders" : "There are no open orders");
    return 0;
}

// What was agreed on the order holds.
void Bill::take_order_head(MMD* order, DMA former)
{
    namespace po = rec::item_po;
    const auto stays = [&](u16 prompt_number) { return stays_beside(*this, order, former, prompt_number); };
    const uchar* const terms = fdget(order, po::terms, 1);
    if (!is_blank(terms) && !stays(p_.p_TR) && !is_settled_beside(*this, p_.p_TR, former)) {
        own_.typed_on.reset(p_.p_TR);
        take_terms(terms);
    }
    if (const uchar* via = fdget(order, po::ship_via, 1); !is_blank(via) && !stays(p_.p_SV)) set(p_.p_SV, via);
    GL total;
    GetSubrelGL(0, order, po::total_account, 1, &total, nullptr);
    if (!stays(p_.p_TN)) set_account(p_.p_TN, 0, own_.owed.of_order(dbcur, own_.payment, total));
}

// Costs what was agreed there, and is charged there, too.
void Bill::buy_as_ordered(MMD* order, u16 line)
{
    const u16 from = line_ordered(
        order, purchase_orders, p_.p_IN, p_.p_UP, [this](u16 at) { return counted(at); }, line);
    if (!from) return;
    price_as_on(order, rec::item_po::unit_cost, from, line);
    const GL account = charged_elsewhere(order, purchase_orders, from, p_.p_IN, p_.p_AC, line);
    if (account.gl) set_account(p_.p_AC, line, account);
}

// What it still lacks is billed now. Lines that the clerk has typed stay, and are bought as was agreed.
void Bill::take_order(MMD* order, DMA former)
{
    namespace po = rec::item_po;
    take_order_head(order, former);
    if (brings_lines(order, fdget(order, po::number, 1), own_.lines_of)) return take_ordered_lines(order);
    for (u16 line = 1; !own_.record && line <= lines(); ++line) buy_as_ordered(order, line);
}

void Bill::enter_item()
{
    const u16 line = pws->G_fldlin;
    const DMA before = rlget(nullptr, p_.p_IN, line);
    const UnitPrice said = price_at(p_.p_UP, line);
    BoughtLines::enter_item();
    const DMA now = rlget(nullptr, p_.p_IN, line);
    const Record order = order_named(before == now ? 0 : rlget(nullptr, p_.p_PO, 0));
    if (!order) return;
    if (now && stands_for_words(order, purchase_orders, before, said)) {  // whichever item that turns out to be
        put_exact_price(p_.p_UP, line, said);
        show_amount(line);
    }
    buy_as_ordered(order, line);
    show_total();
}

bool Bill::is_for_freight() const { return on_screen(p_.p_OF) && !is_blank(text_of(p_.p_OF)); }

static std::string freight_stands_on(MMD* order, MMD* bill)
{
    return "The freight of order " + text_in(order, rec::item_po::number) + " stands on invoice " +
           text_in(bill, rec::item_pi::number) + ". ";
}

// Another's order on his bill is one that he has brought.
bool Bill::user_bills_freight(MMD* order) const
{
    if (!on_screen(p_.p_OF) || !has_freight(dbcur, order)) {
        message(MSGF_TIMED, "Order does not belong to vendor");
        return false;
    }
    const Record other = bill_for_freight(dbcur, order, own_.address);
    const std::string why = other ? freight_stands_on(order, other) : "This order is another vendor's. ";
    return user_agrees((why + (other ? "Is this a further bill for it" : "Is this the bill for its freight")).c_str());
}

bool Bill::user_bills_further(MMD* order) const
{
    const Invoice sent = read_invoice(dbcur, billed_when_sent(dbcur, order));
    return !sent || sent.address() == own_.address ||
           user_agrees(("Order " + text_in(order, rec::item_po::number) + " was billed when it was sent, on invoice " +
                        sent.number() + " of " + short_date(sent.date()) + ". Is this a further delivery")
                           .c_str());
}

// It was asked elsewhere while this bill lay on the screen, or was void.
bool Bill::charges_freight_again(ctext what) const
{
    const DMA address = rlget(nullptr, p_.p_PO, 0);
    const Record order(address && on_screen(p_.p_OF) ? rcredf(dbcur, address, gbl->pofile[dbcur]) : nullptr);
    const bool charges = order && (is_for_freight() || cents_at(p_.p_FA, 0));
    const Record other = charges ? bill_for_freight(dbcur, order, own_.address) : Record();
    return other && !user_agrees((freight_stands_on(order, other) + std::string(what.line())).c_str());
}

// What the trucker asks for the order's goods, unless the clerk has typed it. A bill on file keeps what it charged.
void Bill::take_freight()
{
    const DMA address = rlget(nullptr, p_.p_PO, 0);
    const Record order(address ? rcredf(dbcur, address, gbl->pofile[dbcur]) : nullptr);
    if (!order || !on_screen(p_.p_OF) || was_typed(p_.p_FA, 1) || (is_for_freight() && lines())) return;
    std::vector<std::string> others = bills_named(text_in(nullptr, p_.p_OF));
    others.erase(others.begin());
    const bool is_as_filed = own_.record && rlget(own_.record, rec::item_pi::order, 1) == address;
    put_cents(p_.p_FA, 0,
              is_as_filed ? posted_amount({own_.record, own_.entry}, rec::item_pi::freight_line, 1)
                          : freight_to_come(dbcur, order, own_.address) + freight_to_come(dbcur, others, own_.address));
    show_total();
}

void Bill::enter_order()
{
    if (is_looked_for(*this) || leads_elsewhere(pws) || goes_back(pws)) return;
    take_star(pws);
    if (change_refused(*this)) return;
    const std::string typed(ctext(ucl(pws->G_kout)).line());
    const DMA before = rlget(nullptr, p_.p_PO, 0);
    set_link(p_.p_PO, 0, "", 0);
    if (typed.empty()) return;
    const bool asks_list = typed.find('*') != typed.npos;
    const DMA found = asks_list ? choose_order() : numbered_as(dbcur, gbl->poix1[dbcur], typed.c_str(), 0, 0);
    const Record order = order_named(found);
    if (!order) {
        if (!asks_list) message(MSGF_TIMED, "Order not found");
        return keep_order(pws, p_.p_PO, before);
    }
    const DMA vendor = rlget(nullptr, p_.p_NM, 0);
    const Record name = linked(dbcur, order, rec::item_po::vendor);
    const bool is_his = !vendor || (name && name->MMD_RCD->RCD_mlDMA == vendor);
    const bool stays = found == before && (is_his || is_for_freight());
    if (!stays && !(is_his ? user_bills_further(order) : user_bills_freight(order)))
        return keep_order(pws, p_.p_PO, before);
    if (name && !vendor) {
        const Record seller = linked(dbcur, name, rec::name::vendor);
        if (seller && !passes_hold(seller)) return keep_order(pws, p_.p_PO, before);
        bring_name(p_.p_NM, 0, name, rec::name::vendor);
        set(p_.p_POUND, address_line(name).c_str());
        bring_vendor(seller, 0);
    }
    if (on_screen(p_.p_OF) && (is_his || !stays)) set(p_.p_OF, is_his ? "" : "Y");
    if (!is_his) {
        own_.order_as_taken = 0;
        return set_link(p_.p_PO, 0, fdget(order, rec::item_po::number, 1), found);
    }
    take_order(order, before ? before : own_.lines_of);
    own_.order_as_taken = still_to_come(Record(rcredf(dbcur, found, rec::item_po::file)), purchase_orders);
    set_link(p_.p_PO, 0, fdget(order, rec::item_po::number, 1), found);
    show_total();
    if (fixget<u16>(order, rec::item_po::status) & rec::item_po::f_closed)
        message(MSGF_TIMED, "This purchase order has been completed");
}

}  // namespace billdesk
