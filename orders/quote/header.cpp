// Whom the quote is for, and what his record says of prices, tax and terms.
#include "quote.h"
#include "rec/ar.h"
#include "rec/name.h"

using namespace document;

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
    if (!key[0]) return;
    if (const DMA found = numbered(key)) {
        const Record filed(rcredf(dbcur, found, file()));
        if (!filed || !is_hidden(filed)) return document::enter_number(*this);
        message(MSGF_NOTE | MSGF_LOG, "This quote belongs to another\rsalesman. You may not view it.");
    } else if (own_.record || something_typed(*this, p_.p_NO) || !ixexac(dbcur, index(), key)) {
        return;
    } else {
        message(MSGF_NOTE | MSGF_LOG, "That is a Sales Order number.\nThis screen can only display Quotes.");
    }
    pws->G_control &= ~GC_CHANGED;
    set(p_.p_NO, pws->G_old_kout);
    go_to(pws, p_.p_NO);
}

// ---- The customer

void Quote::read_customer(MMD* customer)
{
    own_.terms.read(dbcur, rlget(nullptr, p_.p_NM, 0), customer);
    own_.terms.price_level[1] = 0;  // a letter
}

// What was agreed with him becomes the new quote's; a filed one keeps its own.
void Quote::take_customer(MMD* customer)
{
    const uchar* const usual = fdget(customer, rec::ar::terms, 1);
    set(p_.p_TR, is_blank(usual) ? termtb(fixget<u32>(customer, rec::ar::terms_code)) : usual);
    set(p_.p_SV, fdget(customer, rec::ar::ship_via, 1));
    const std::pair<u16, u16> names[] = {{p_.p_ST, rec::ar::ship_to}, {p_.p_SM, rec::ar::salesman}};
    for (const auto& [prompt_number, relation] : names)
        if (const Record name = linked(dbcur, customer, relation); name)
            set_link(prompt_number, 0, fdget(name, rec::name::id, 1), name->MMD_RCD->RCD_mlDMA);
    read_customer(customer);
}

void Quote::enter_name()
{
    if (leads_elsewhere(pws) || change_refused(*this)) return;
    if (pws->G_prompt != p_.p_NM) {
        DMA chosen;
        document::enter_name(pws, LK_EMPTY_OK, 0, chosen);
        return;
    }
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
    if (!own_.record) take_customer(chosen);
}

// ---- The customer's own order number

// What he ordered under numbers that begin so and is not yet done.
DMA Quote::listed_by_customer_order(const uchar* wanted)
{
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    if (!party) {
        message(MSGF_NOTE | MSGF_LOG, "Customer must be specified");
        return 0;
    }
    PickList list(pws, {{"Date", COL_DATE, 70},
                        {"Quote No.", COL_ID, 90},
                        {"Description", COL_TEXT, 220},
                        {"Balance", COL_MONEY, 100}});
    uchar key[260] = {};
    cpn(wanted, key + 1, 20);
    MMD* const by_order = gbl->soix4[dbcur];
    for (DMA at = ixbest(dbcur, by_order, key); at && !key[0]; at = ixstep(dbcur, by_order, key, 1)) {
        const Record filed(rcredf(dbcur, at, file()));
        if (!filed || rlget(filed, rec::so::customer, 1) != party || is_hidden(filed)) continue;
        i64 balance = 0;
        for (u16 line = 1; line <= fdlin(filed, rec::so::unit_price); ++line)
            balance += price_of_all(s8btd(fdget(filed, rec::so::unit_price, line)),
                                    quantity_in(fdget(filed, rec::so::ordered, line)));
        uchar digits[32], amount[40];
        using_(39, "#########^##", amount, s8dtb(balance, digits, 31), nullptr);
        list.add(at, {short_date(fixget<u16>(filed, rec::so::date)).c_str(), fdget(filed, rec::so::number, 1),
                      fdget(filed, rec::so::description, 1), amount});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, "No unpaid orders");
    return 0;
}

void Quote::enter_customer_order()
{
    if (is_looked_for(*this) || leads_elsewhere(pws)) return;
    take_star(pws);
    uchar typed[22];
    rmvled(cpn(pws->G_kout, typed, 20));
    if (is_blank(typed)) return;
    const u16 prompt_number = pws->G_prompt;
    DMA found = 0;
    if (uchar* const star = std::find(typed, typed + 21, '*'); star != typed + 21) {
        *star = 0;
        found = listed_by_customer_order(typed);
        if (!found) return go_to(pws, prompt_number);
    } else {
        for (uchar done = 0; done < 2 && !found; ++done) {
            uchar key[64] = {done};
            cpn(typed, key + 1, 20);
            found = ixbest(dbcur, gbl->soix4[dbcur], key);
            if (!(gbl->G_rckav & RES_EXACT) || key[0] != done) found = 0;
        }
        const Record filed(found ? rcredf(dbcur, found, file()) : nullptr);
        if (!filed || found == own_.address || is_hidden(filed)) return;
        if (!noyes(MSGF_BOX | MSGF_QUESTION,
                   "Customer PO number has been used.\xFE"
                   "Examine it."))
            return;
    }
    if (something_typed(*this, prompt_number) && !user_abandons()) return;
    open(*this, found);
}

}  // namespace quote
