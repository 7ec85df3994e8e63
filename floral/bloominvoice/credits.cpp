// Goods that a customer gives back, for themselves or for one of his invoices, and the numbers under which he orders. What
// is given back is typed as it was sold; on file it stands the other way round, among his memos.
#include "bloominvoice.h"
#include "rec/doc.h"
#include "rec/tj.h"

using namespace document;

namespace bloominvoice
{

namespace si = rec::si;

// ---- Given back

bool Invoice::gives_back() const { return own_.payment.terms_flags & TERMS_CREDIT_MEMO; }

void Invoice::turn_quantities()
{
    MMD* const invoice = own_.record;
    for (const int field : {si::ordered, si::shipped})
        for (u16 line = 1; line <= lines(); ++line) {
            const uchar* const quantity = fdget(invoice, field, line);
            if (is_blank(quantity) && !rlget(invoice, si::item, line)) continue;
            fdput(invoice, field, line, quantity_text(-quantity_in(quantity)).c_str());
        }
}

// The invoice that is credited lists what credits it.
bool Invoice::list_as_credit()
{
    const DMA credited = on_screen(p_.p_TO) ? rlget(nullptr, p_.p_TO, 1) : 0;
    if (own_.altered || !credited || !gives_back()) return true;
    rlput(own_.record, si::memos, 1, credited);
    return list_in(dbcur, credited, si::memos, own_.address, true);
}

void Invoice::enter_credited()
{
    if (is_looked_for(*this) || leads_elsewhere(pws)) return;
    if (own_.record) return set_line(p_.p_TO, pws->G_fldlin, pws->G_old_kout);  // what has credited it says so itself
    std::string number(ctext(pws->G_kout).line());
    std::erase(number, ' ');
    set_link(p_.p_TO, 1, number.c_str(), 0);
    if (number.empty()) return;
    const DMA found = numbered(number.c_str());
    const Record invoice(rcredf(dbcur, found, file()));
    const Record entry = invoice ? entry_of(dbcur, invoice) : Record();
    const Record name = entry ? name_of(dbcur, entry) : Record();
    const char* const reason = !invoice ? "Invoice not found"
                               : !name || name->MMD_RCD->RCD_mlDMA != rlget(nullptr, p_.p_NM, 0)
                                   ? "Invoice doesn't belong to customer"
                                   : nullptr;
    if (reason) {
        message(MSGF_TIMED, reason);
        return go_to(pws, p_.p_TO);
    }
    set_link(p_.p_TO, 1, fdget(invoice, si::number, 1), found);
    if (!gives_back()) take_terms((text_in(nullptr, p_.p_TR) + ",CRMEMO").c_str());
    show_totals(true);
}

// ---- His own numbers

static i64 open_balance(const Filed& filed)
{
    return posted_amount(filed, si::total_line, 1) + posted_amount(filed, si::cash_line, 1) -
           fixget<i64>(filed.document, si::paid);
}

// What he ordered under numbers that begin so and has not paid.
DMA Invoice::choose_unpaid(const std::string& begins)
{
    const DMA party = rlget(nullptr, p_.p_NM, 0);
    if (!party) {
        message(MSGF_NOTE | MSGF_LOG, "Customer must be specified");
        return 0;
    }
    PickList list(
        pws,
        {{"Date", COL_DATE, 70}, {"Invoice", COL_ID, 90}, {"Description", COL_TEXT, 220}, {"Balance", COL_MONEY, 100}});
    for (Walk unpaid(dbcur, gbl->siix4[dbcur], uchar(0)); const DMA at : unpaid) {
        if (list.user_is_done()) break;
        const Record invoice(rcredf(dbcur, at, file()));
        if (!invoice || !text_in(invoice, si::customer_po).starts_with(begins) || is_hidden(invoice)) continue;
        const Record entry = entry_of(dbcur, invoice);
        if (!entry || rlget(entry, rec::tj::name, 1) != party) continue;
        const i64 balance = open_balance({invoice, entry});
        if (balance)
            list.add(at, {short_date(date_of({invoice, entry})).c_str(), fdget(invoice, si::number, 1),
                          fdget(invoice, si::description, 1), listed_amount(balance).c_str()});
    }
    if (!list.empty()) return list.choice();
    message(MSGF_TIMED, "No unpaid orders");
    return 0;
}

DMA Invoice::invoiced_under(const std::string& number) const
{
    for (const uchar done : {uchar(0), uchar(1)})
        for (Walk same(dbcur, gbl->siix4[dbcur], done, ctext(number.c_str())); const DMA at : same) {
            const Record invoice(at == own_.address ? nullptr : rcredf(dbcur, at, file()));
            if (invoice && !(kind.status.of(invoice) & kind.state_mask) && !is_hidden(invoice)) return at;
        }
    return 0;
}

void Invoice::enter_customer_order()
{
    if (is_looked_for(*this) || leads_elsewhere(pws)) return;
    take_star(pws);
    std::string typed(ctext(ucl(pws->G_kout)).line());
    if (typed.empty()) return;
    const size_t star = typed.find('*');
    DMA found;
    if (star != typed.npos) {
        set_line(p_.p_PO, 1, pws->G_old_kout);
        found = choose_unpaid(typed.substr(0, star));
        if (!found) return go_to(pws, p_.p_PO);
    } else {
        found = invoiced_under(typed);
        if (!found || !noyes(MSGF_BOX | MSGF_QUESTION,
                             "Customer PO number has been used.\xFE"
                             "Examine it."))
            return;
    }
    if (!something_typed(*this, p_.p_PO) || user_abandons()) open(*this, found);
}

}  // namespace bloominvoice
