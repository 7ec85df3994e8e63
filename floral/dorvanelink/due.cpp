#include "due.h"
#include "../../trade/invoices.h"
#include "../../trade/sales_orders.h"
#include "partners.h"
#include "plain_text.h"
#include "post.h"
#include "rec/company.h"
#include "rec/doc.h"
#include "rec/gl.h"
#include "rec/item_pi.h"
#include "rec/one.h"
#include "walk.h"

namespace partners
{

using document::text_in;
using namespace rec;

std::vector<DMA> AllDue::payees(char step) const
{
    std::vector<DMA> all;
    for (const Due& one : lines)
        if (one.step == step && !std::ranges::count(all, one.to)) all.push_back(one.to);
    return all;
}

i64 unassigned_on(u16 dbcur, const Paid& in)
{
    i64 sum = 0;
    for (u16 line = 1; in && line <= in.lines(); ++line) {
        const Record owed(rcred(dbcur, in.account(cr::line, line)));
        if (Record(rcredf(dbcur, in.document(line), gbl->sifile[dbcur]))) continue;
        if (in.document(line) || !owed || !(fixget<u32>(owed, gl::type) & gl::f_receivable))
            sum -= in.amount(cr::line, line) + in.amount(cr::disc_line, line);
    }
    return sum;
}

namespace
{

std::string money(i64 cents) { return trimmed(document::listed_amount(cents, "###,###^##")); }

std::set<DMA> invoices_paid(u16 dbcur, const Paid& in)
{
    std::set<DMA> paid;
    for (u16 line = 1; line <= in.lines(); ++line) {
        const trade::Invoice invoice = trade::read_invoice(dbcur, in.document(line));
        if (!invoice || invoice.purchase) continue;
        const bool has_bounced =
            in.amount(cr::line, line) > 0 && !invoice.is_memo() && !(invoice.flags() & doc::f_paid);
        const DMA credited = invoice.is_memo() ? rlget(invoice.record, invoice.memos(), 1) : 0;
        if (!has_bounced) paid.insert(credited ? credited : invoice.address());
    }
    return paid;
}

void take(u16 dbcur, AllDue& all, const Settled& one)
{
    all.lines.insert(all.lines.end(), one.due.begin(), one.due.end());
    all.errors.insert(all.errors.end(), one.errors.begin(), one.errors.end());
    if (one.to_put_back)
        all.notes.push_back(money(one.to_put_back) + " of " + one.words +
                            " had been left to us, and are its customer's now:\rput them back into account " +
                            text_of_account(dbcur, company::l_receipts_cash) + ".");
}

// A sale that is paid in part holds up nobody else's money, and takes none of it. Is there nothing else to pay, the user is
// asked whether its nurseries get theirs at once.
void settle_all(u16 dbcur, AllDue& all, const std::set<DMA>& invoices)
{
    i64 left = all.unassigned;
    std::vector<Settled> waiting;
    for (const Sale& one : sales_with(dbcur, invoices)) {
        Settled whole = settle(dbcur, one);
        const Sale ready = paid_of(dbcur, one);
        if (ready.size() < one.size() && whole.left <= -few_cents) {
            waiting.push_back(whole);
            if (ready.empty()) continue;
            whole = settle(dbcur, ready);
        }
        take(dbcur, all, whole);
        left += whole.left;
    }
    const bool is_asked = all.lines.empty() && all.unassigned <= 0;
    for (const Settled& one : waiting) {
        if (is_asked)
            take(dbcur, all, one), left += one.left;
        else
            all.notes.push_back(char(std::toupper(uchar(one.words[0]))) + one.words.substr(1) +
                                " is paid in part: its nurseries get theirs with the rest.");
    }
    if (left <= -few_cents)
        all.errors.push_back("The total of cash disbursement checks differs\rfrom the cash receipt amount by $" +
                             money(-left));
}

// Of sales for which a nursery has given something back after it was paid.
std::set<DMA> invoices_credited(u16 dbcur, DMA nursery)
{
    std::set<DMA> invoices;
    const u16 bought = TJ_PURCHASE;
    for (Walk entries(dbcur, gbl->tjix3[dbcur], bought, nursery); const DMA at : entries) {
        if (entries.column<u16>(3) & (TJ_PAID | TJ_SECOND)) continue;
        const trade::Invoice own = trade::read_posted(dbcur, Record(rcred(dbcur, at)));
        if (!own || !own.is_memo()) continue;
        const trade::Invoice bill = trade::read_invoice(dbcur, rlget(own.record, own.memos(), 1));
        if (!bill || !(bill.flags() & doc::f_paid)) continue;  // else it comes with that
        const Record order(rcred(dbcur, rlget(bill.record, item_pi::order, 1)));
        trade::Deliveries all = trade::deliveries(dbcur, Record(rcred(dbcur, trade::sale_behind(dbcur, order))));
        const std::vector<DMA>& sold = all[trade::delivery_of(dbcur, bill.address())].invoices;
        if (!sold.empty()) invoices.insert(sold.front());
    }
    return invoices;
}

// Nurseries that get a check settle with it what they still have to give back, and their credits for bills that are paid.
void add_debts(u16 dbcur, AllDue& all)
{
    const std::vector<DMA> nurseries = all.payees('N');
    std::set<DMA> invoices;
    std::set<std::string> known;
    for (const Due& one : all.lines) known.insert(one.line.invoice);
    for (const DMA nursery : nurseries) {
        invoices.merge(invoices_credited(dbcur, nursery));
        for (const std::string& number : remembered(dbcur, "OWED", key_of(nursery, 'N')))
            invoices.insert(find_text(dbcur, gbl->siix1[dbcur], number.c_str()));
    }
    invoices.erase(0);
    for (const Sale& sale : sales_with(dbcur, invoices)) {
        const Sale paid = paid_of(dbcur, sale);
        const Settled older = paid.empty() ? Settled() : settle(dbcur, paid);
        for (const Due& one : older.due)
            if (!known.contains(one.line.invoice) && (std::ranges::count(nurseries, one.to) || one.step == 'E'))
                all.lines.push_back(one);
    }
}

}  // namespace

std::optional<AllDue> due_for(u16 dbcur, const std::string& number)
{
    const Paid in = receipt(dbcur, find_text(dbcur, gbl->crix1[dbcur], number.c_str()));
    if (!in) return {};
    AllDue all{.customer = rlget(in.entry, tj::name, 1), .unassigned = unassigned_on(dbcur, in)};
    settle_all(dbcur, all, invoices_paid(dbcur, in));
    add_debts(dbcur, all);
    return all;
}

}  // namespace partners
