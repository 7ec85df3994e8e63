// Heads of documents that follow whoever is named.
#include "party_heads.h"
#include "../include/proposals.h"
#include "invoices.h"
#include "layouts.h"
#include "sales_terms.h"
#include "vendors.h"
#include "rec/ar.h"
#include "rec/company.h"
#include "rec/emp.h"
#include "rec/item_si.h"
#include "rec/name.h"

namespace trade
{

PartyHead head_name(u16 dbcur, u16 prompt_number, MMD* party, u16 relation)
{
    const Record name = party ? linked(dbcur, party, relation) : Record();
    if (!name) return {prompt_number, ""};
    return {prompt_number, text_in(name, rec::name::id), name->MMD_RCD->RCD_mlDMA};
}

Record partner_of(u16 dbcur, DMA address, u16 role)
{
    const Record name(address ? rcredf(dbcur, address, gbl->namefile[dbcur]) : nullptr);
    return name ? linked(dbcur, name, role) : Record();
}

bool is_agreed_with(const Kept& m) { return m.block.agreed_with == rlget(nullptr, m.pmt.p_NM, 0); }

void agree_with(const Kept& m) { m.block.agreed_with = rlget(nullptr, m.pmt.p_NM, 0); }

// Beside a prompt stands whose record has proposed what it shows, and how that reads. Below it: what the record says.
static void note_his(const Kept& m, u16 column, const std::string& his)
{
    const u16 noted = proposals_of(column);
    fdput(nullptr, noted, 1, text_in(nullptr, column).c_str());
    fdput(nullptr, noted, 2, his.c_str());
    rlput(nullptr, noted, 1, m.block.agreed_with);
}

static bool is_his_still(const Kept& m, u16 column)
{
    const u16 noted = proposals_of(column);
    return on_screen(column) && !m.block.record && !m.block.typed_on.test(column) &&
           rlget(nullptr, noted, 1) == m.block.agreed_with && text_in(nullptr, column) == text_in(nullptr, noted);
}

bool is_agreed_with(const Kept& m, u16 terms, const std::string& his)
{
    if (!is_agreed_with(m)) return false;
    if (!is_his_still(m, terms) || his == text_in(nullptr, proposals_of(terms), 2)) return true;
    m.block.agreed_with = 0;
    return false;
}

void agree_with(const Kept& m, u16 terms, const std::string& his, const PartyHeads& heads)
{
    agree_with(m);
    note_his(m, terms, his);
    for (const PartyHead& head : heads)
        if (on_screen(head.prompt) && text_in(nullptr, head.prompt) == head.text) note_his(m, head.prompt, head.text);
}

void follow_record(const Kept& m, const PartyHeads& now)
{
    for (const auto& [column, text, link] : now) {
        if (!is_his_still(m, column)) continue;
        set_link(column, 0, text.c_str(), link);
        note_his(m, column, text);
    }
}

DMA usual_place(u16 dbcur, DMA name)
{
    const Record customer = partner_of(dbcur, name, rec::name::customer);
    return customer ? rlget(customer, rec::ar::ship_to, 1) : 0;
}

// Beside a heading on file stands what it shows that isn't usual with whoever was named. The right order or sale may differ.
static constexpr u16 apart = 3;
void forget_apart(u16 column) { fdput(nullptr, proposals_of(column), apart, ""); }

static bool stands(const PartyHead& head)
{
    return text_in(nullptr, head.prompt) == head.text && rlget(nullptr, head.prompt, 0) == head.link;
}

void take_heads(const Kept& m, const PartyHeads& before, const PartyHeads& now)
{
    for (size_t i = 0; i < now.size(); ++i) {
        const auto& [column, text, link] = now[i];
        if (!on_screen(column)) continue;
        const bool is_typed = m.block.typed_on.test(column);
        const std::string shown = text_in(nullptr, column);
        const bool is_apart = !is_blank(text_of(column)) && text_in(nullptr, proposals_of(column), apart) == shown;
        if (m.block.record ? is_typed || is_apart || !stands(before[i]) : is_typed && text.empty()) {
            fdput(nullptr, proposals_of(column), apart, shown.c_str());  // it may be usual for the next one
            continue;
        }
        if (is_typed && !m.block.agreed_with) continue;       // for the first one who is named
        if (!stands(now[i])) m.block.typed_on.reset(column);  // of what was typed nothing is left
        set_link(column, 0, text.c_str(), link);
    }
}

void leave_heads(const Kept& m, const PartyHeads& said)
{
    for (const PartyHead& head : said)
        if (on_screen(head.prompt) && !m.block.typed_on.test(head.prompt) && stands(head))
            set_link(head.prompt, 0, "", 0);
}

void forget_heads(const Kept& m, const PartyHeads& usual, const PartyHeads& said)
{
    for (size_t i = 0; i < usual.size(); ++i) {
        const auto& [column, text, link] = usual[i];
        if (!on_screen(column) || m.block.typed_on.test(column)) continue;
        if (!m.block.record || (i < said.size() && stands(said[i]))) set_link(column, 0, text.c_str(), link);
    }
}

void leave_places(const Kept& m, u16 ship_to, MMD* now)
{
    const Record former = partner_of(m.dbcur, m.block.agreed_with, rec::name::customer);
    const DMA place = on_screen(ship_to) ? rlget(nullptr, ship_to, 0) : 0;
    const auto has_place = [place](MMD* customer) { return names(customer, rec::ar::ship_to, place); };
    if (!place || !has_place(former) || has_place(now)) return;
    const PartyHead usual = head_name(m.dbcur, ship_to, now ? static_cast<MMD*>(former) : nullptr, rec::ar::ship_to);
    set_link(ship_to, 0, usual.text.c_str(), usual.link);  // which gives way to the next one's
    m.block.typed_on.reset(ship_to);
}

// Who was named last stands beside the name: an invoice that a slip has made a cash sale has agreed with nobody.
void leave_address(const Kept& m, u16 address)
{
    const u16 named_last = proposals_of(m.pmt.p_NM);
    const DMA now = rlget(nullptr, m.pmt.p_NM, 0), last = rlget(nullptr, named_last, 1);
    if (!on_screen(address) || !now) return;
    rlput(nullptr, named_last, 1, now);
    if (now == last || is_agreed_with(m)) return;
    // Typed while nobody was named, it is the name and street of somebody who isn't on file.
    if ((last || m.block.agreed_with) && m.block.typed_on.test(address)) return;
    set(address, "");
    m.block.typed_on.reset(address);
}

void name_seller(const Kept& m, u16 prompt_number, MMD* sale)
{
    if (!on_screen(prompt_number) || m.block.typed_on.test(prompt_number)) return;
    const PartyHead seller = head_name(m.dbcur, prompt_number, sale, rec::item_si::salesman);
    set_link(prompt_number, 0, seller.text.c_str(), seller.link);
}

PartyHeads customer_heads(u16 dbcur, const CustomerHead& head, MMD* customer, MMD* company)
{
    std::string via = customer ? text_in(customer, rec::ar::ship_via) : "";
    if (via.empty() && company) via = text_in(company, rec::company::values, rec::company::l_ship_via);
    return {{head.ship_via, via},
            head_name(dbcur, head.ship_to, customer, rec::ar::ship_to),
            head_name(dbcur, head.salesman, customer, rec::ar::salesman),
            {head.their_order, ""}};
}

std::string settled_on(const Kept& m, u16 terms)
{
    const u32 flags = terms_flags(text_of(terms));
    const bool is_said =
        (!m.block.agreed_with || flags & (TERMS_CASH | TERMS_CARD)) && m.block.typed_on.test(terms) && !m.block.record;
    return flags & TERMS_LAYAWAY || is_said ? text_in(nullptr, terms) : "";
}

static bool lacks_day(const term_struct& terms)
{
    constexpr u32 clear = TERMS_NET | TERMS_ON_RECEIPT | TERMS_CASH | TERMS_CARD | TERMS_DEBIT_CARD | TERMS_GIFT_CARD;
    const std::string words = reinterpret_cast<const char*>(terms.words);
    const bool has_day = words.find_first_of("0123456789") != words.npos || words == "NET" ||
                         words.find("EOM") != words.npos || words.find("MONTH") != words.npos;
    return !(terms.terms_flags & clear) && has_day;
}

static bool buys(const Kept& m) { return m.kind.file == &GBL::pifile || m.kind.file == &GBL::pofile; }

// CREDIT makes a credit of a sales invoice alone: a bill with it would be owed all the same.
static bool says_credit_to_vendor(const Kept& m, u16 prompt)
{
    if (!buys(m) || !(terms_flags(text_of(prompt)) & (TERMS_CREDIT_MEMO | TERMS_DEBIT_MEMO))) return false;
    const std::string agreed = terms_of_sale(text_of(prompt));
    set(prompt, agreed.empty() ? std::string(ctext(m.pws->G_old_kout).line()).c_str() : agreed.c_str());
    if (!agreed.empty()) return false;
    m.block.typed_on.reset(prompt);  // his own may follow with his name
    m.pws->G_control &= ~GC_CHANGED;
    return true;
}

bool enters_terms(Kept& m, u16 prompt)
{
    if (is_looked_for(m) || change_refused(m)) return false;
    if (says_credit_to_vendor(m, prompt)) {
        message(MSGF_TIMED, "Terms say when the vendor is paid. What goes back to him has a minus: -2.");
        return false;
    }
    const std::string typed = text_in(nullptr, prompt);
    const term_struct terms = terms_in(typed.c_str());
    if (terms.discount && !terms.discount_days)  // 2% 10TH PROX, say
        message(MSGF_TIMED, ("\"" + typed + "\" gives the discount whenever it is paid. 2% 10 gives it for 10 days.").c_str());
    else if (lacks_day(terms))
        message(MSGF_TIMED, ("\"" + typed + "\" gives no time to pay. NET 30 would give 30 days.").c_str());
    return true;
}

// On file nobody knows any more who has said them: what this customer or vendor usually has was proposed.
static bool is_usual(const Kept& m, const std::string& terms)
{
    const DMA name = rlget(nullptr, m.pmt.p_NM, 0);
    const Record party = partner_of(m.dbcur, name, buys(m) ? rec::name::vendor : rec::name::customer);
    MMD* const company = m.block.company_defaults;
    return terms == (buys(m) ? terms_of(agreed_with(party), company) : agreed_terms(party, company));
}

bool is_settled_beside(const Kept& m, u16 terms, DMA former_order)
{
    if (terms_of_sale(text_of(terms)).empty()) return false;  // CRMEMO alone doesn't say when
    if (is_said(m, terms)) return true;
    const std::string now = text_in(nullptr, terms);
    if (!m.block.record || (needs_credit(now.c_str()) && is_usual(m, now))) return false;
    const Record former(former_order ? rcred(m.dbcur, former_order) : nullptr);
    return !former || text_in(former, document_slots(m.dbcur, former->MMD_RCD->RCD_fl).terms) != now;
}

bool stays_beside(const Kept& m, MMD* order, DMA former_order, u16 prompt)
{
    return former_order == order->MMD_RCD->RCD_mlDMA && (m.block.record || m.block.typed_on.test(prompt));
}

bool is_said(const Kept& m, u16 prompt) { return m.block.typed_on.test(prompt) && !is_blank(text_of(prompt)); }

static std::string due_by(const term_struct& terms, u16 invoiced)
{
    uchar day[12];
    stodt2000(invoiced, day);
    return reinterpret_cast<const char*>(invoiced ? get_duedate(&terms, day) : day);
}

void show_due(const Kept& m, u16 due, const term_struct& terms, u16 invoiced)
{
    if (!on_screen(due) || is_said(m, due)) return;
    set(due, due_by(terms, invoiced).c_str());
}

bool is_due_as_agreed(const Kept& m, u16 due, const term_struct& terms, u16 invoiced)
{
    const u16 now = m.block.record && on_screen(due) ? dttos(text_of(due)) : u16(0);
    return now && invoiced && now != dttos(ctext(due_by(terms, invoiced).c_str()));
}

PartyHead head_of_user(u16 dbcur, u16 salesman)
{
    const DMA user = find_text(dbcur, gbl->empix1[dbcur], gbl->G_userID);
    return head_name(dbcur, salesman, Record(user ? rcredf(dbcur, user, rec::emp::file) : nullptr), rec::emp::name);
}

PartyHeads agreed_heads(const Kept& m, const CustomerHead& head, MMD* customer)
{
    PartyHeads heads = customer_heads(m.dbcur, head, customer);
    if (sees_own_sales_only(m.block, m.kind.right))
        for (PartyHead& one : heads)
            if (one.prompt == head.salesman && !one.link) one = head_of_user(m.dbcur, head.salesman);
    return heads;
}

static PartyHeads order_heads(const Kept& m, const OrderHead& head, MMD* customer)
{
    PartyHeads heads = agreed_heads(m, head, customer);
    std::string agreed = customer ? terms_of_order(customer) : "";
    const std::string settled = settled_on(m, head.terms);
    if (!settled.empty() && !(terms_flags(agreed.c_str()) & TERMS_CASH)) agreed = settled;
    heads.push_back({head.terms, agreed});
    return heads;
}

void take_order_customer(const Kept& m, const OrderHead& head, const GL& usual, MMD* customer)
{
    const std::string his = customer ? terms_of_order(customer) : "";
    const PartyHeads his_heads = agreed_heads(m, head, customer);
    if (is_agreed_with(m, head.terms, his)) return follow_record(m, his_heads);
    const Record former = partner_of(m.dbcur, m.block.agreed_with, rec::name::customer);
    leave_places(m, head.ship_to, customer);
    take_heads(m, order_heads(m, head, former), order_heads(m, head, customer));
    const auto owed_on = [&usual](MMD* of) { return agreed_account(of, rec::ar::receivable_account, usual); };
    if (!m.block.record || account_text(account_at(head.receivable, 0)) == account_text(owed_on(former)))
        set_account(head.receivable, 0, owed_on(customer));
    agree_with(m, head.terms, his, his_heads);
}

}  // namespace trade
