// Whom the quote is for, and what his record says of prices, tax and terms.
#include "quote.h"
#include "../../trade/party_heads.h"
#include "../../trade/sales_orders.h"
#include "rec/ar.h"
#include "rec/name.h"

using namespace trade;

namespace quote
{

void Quote::look_up(u16 prompt_number)
{
    if (prompt_number == p_.p_NM || prompt_number == p_.p_ST || prompt_number == p_.p_SM) enter_name();
    if (prompt_number == p_.p_IN || prompt_number == p_.p_AC || prompt_number == p_.p_TA) enter_item();
}

// A new quote may have the number of an order; who asks for the order itself is sent to its own screen.
void Quote::enter_number()
{
    uchar key[64] = {};
    rmvwhite(cpn(pws->G_kout, key, 20));
    const bool asks_order =
        key[0] && !numbered(key) && !own_.record && !something_typed(*this, p_.p_NO) && ixexac(dbcur, index(), key);
    if (!asks_order)
        return document::enter_number_unless(*this, [this](MMD* filed) {
            return is_hidden(filed) ? "This quote belongs to another\rsalesman. You may not view it." : nullptr;
        });
    tell_order();
    pws->G_control &= ~GC_CHANGED;
    set(p_.p_NO, pws->G_old_kout);
    go_to(pws, p_.p_NO);
}

// ---- The customer

void Quote::read_customer(DMA name, MMD* customer, DMA ship_to)
{
    own_.terms.read(dbcur, name, customer, ship_to);
}

void Quote::enter_day()
{
    const std::string shown(ctext(pws->G_old_kout).line());
    enter_order_day(*this, {p_.p_NC});
    follow_day(shown);
}

void Quote::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {
        DMA place;
        const Entry entry = document::enter_name(pws, LK_EMPTY_OK, 0, place);
        if (pws->G_prompt != p_.p_ST || (entry != Entry::chosen && entry != Entry::none)) return;
        tax_elsewhere(
            [this] { own_.terms.read_tax(dbcur, rlget(nullptr, p_.p_NM, 0), rlget(nullptr, p_.p_ST, 0), 0); });
        return show_total();
    }
    const std::vector<UsualLine> usual = usual_lines();
    Record name;
    const Entry entry = enter_party(*this, LK_NO_BOX, 1, name);
    if (entry == Entry::only_looked || entry == Entry::refused) return;
    set(p_.p_POUND, "");
    if (!name) return;
    const Record chosen = linked(dbcur, name, rec::name::customer);
    if (!chosen) {
        message(MSGF_TIMED, "Name must be a customer");
        own_.bad_name = 1;
        return go_to(pws, p_.p_NM);
    }
    set(p_.p_POUND, address_line(name).c_str());
    leave_address(*this, p_.p_OO);
    take_order_customer(*this, {{p_.p_SV, p_.p_ST, p_.p_SM, p_.p_PO}, p_.p_TR, p_.p_TA}, own_.receivable, chosen);
    read_customer(name->MMD_RCD->RCD_mlDMA, chosen, rlget(nullptr, p_.p_ST, 0));
    price_usual_lines(usual);
    show_total();
}

void Quote::enter_customer_order()
{
    trade::enter_customer_order(*this, sales_orders_by_number("Quote No.", OfFile::all));
}

}  // namespace quote
