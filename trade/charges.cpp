// What tickets, journal entries and purchase invoices charge to a job, line by line.
#include "charges.h"
#include <unordered_set>
#include "../document/document.h"
#include "goods.h"
#include "layouts.h"
#include "../document/links.h"
#include "../document/named.h"
#include "rec/emp.h"
#include "owed_parts.h"
#include "priced_lines.h"
#include "rec/doc.h"
#include "rec/gj.h"
#include "rec/hay_pi.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/item_pi.h"
#include "rec/item_so.h"
#include "rec/so.h"
#include "rec/tj.h"
#include "rec/tt.h"

namespace trade
{

namespace
{

namespace rj = rec::job;

// Hours and what they cost tell what somebody earns.
bool may_know_worker(MMD* name)
{
    return (holds(rights::employees, RIGHT_USE) || holds(rights::time_tickets, RIGHT_USE)) && !is_hidden_employee(name);
}

// Overtime that has no words of its own is the work of the line from which it was split off.
std::string work_on(MMD* ticket, u16 line)
{
    namespace tt = rec::tt;
    constexpr u32 overtime = 0xE;
    const auto text = [ticket](int field, u16 at) { return text_in(ticket, field, at); };
    while (line > 1 && text(tt::description, line).empty() && btflag(fdget(ticket, tt::pay_code, line)) & overtime &&
           text(tt::date, line) == text(tt::date, u16(line - 1)) &&
           rlget(ticket, tt::line_job, line) == rlget(ticket, tt::line_job, u16(line - 1)))
        --line;
    return text(tt::description, line);
}

class Reading
{
public:
    Reading(u16 dbcur, MMD* job) : dbcur_(dbcur), address_(job->MMD_RCD->RCD_mlDMA)
    {
        each(job, rj::tickets, gbl->ttfile[dbcur], [this](MMD* ticket) { add_ticket(ticket); });
        each(job, rj::journals, gbl->gjfile[dbcur], [this](MMD* entry) { add_posted(entry, Charge::items); });
        each(job, rj::purchases, gbl->pifile[dbcur], [this, dbcur](MMD* invoice) {
            if (fixget<u16>(invoice, rec::item_pi::status) & rec::doc::f_void) return;
            has_entry_for_all(dbcur, invoice) ? add_posted(invoice, Charge::purchase) : add_hay(invoice);
        });
        settle(job);
    }
    std::vector<Charge> found;

private:
    // What the orders that are there bill, and what is left or has come on top since.
    void settle(MMD* job)
    {
        SalesBills bills(dbcur_, address_);
        bills.read_all(job);
        std::vector<Charge> settled;
        settled.reserve(found.size());
        for (Charge& charge : found) {
            charge.billed_on =
                charge.last_order ? bills.order_of(charge.document, charge.reference, charge.last_order) : 0;
            const bool is_known = charge.billed_on && !charge.reference.empty();
            const Charge rest = is_known ? split(charge, bills.billed_of(charge.document, charge.reference)) : Charge();
            settled.push_back(std::move(charge));
            if (rest.to_bill) settled.push_back(rest);
        }
        found = std::move(settled);
    }

    // Leaves what was billed of it, and answers the rest. What is usual may have changed since; that changes no bill.
    static Charge split(Charge& charge, const BilledPart& billed)
    {
        Charge rest = charge;
        rest.billed_on = 0;
        rest.is_rest = true;
        rest.quantity -= billed.quantity;
        rest.cost -= billed.cost;
        rest.to_bill -= billed.amount;
        const bool is_same = !rest.quantity && !rest.cost && !charge.has_own_amount;
        charge.to_bill = billed.amount;
        if (is_same || !rest.to_bill) return {};
        charge.quantity = billed.quantity;
        charge.cost = billed.cost;
        if ((rest.quantity < 0) != (rest.to_bill < 0)) rest.quantity = 0;  // not more hours for less money
        return rest;
    }

    template <class Add>
    void each(MMD* job, u16 relation, u16 file, Add add)
    {
        std::unordered_set<DMA> seen;
        for (u16 n = 1; n <= rllin(job, relation); ++n) {
            const DMA address = rlget(job, relation, n);
            if (!address || !seen.insert(address).second) continue;
            if (const Record document(rcredf(dbcur_, address, file)); document) add(document);
        }
    }

    // What is billed unless the line says otherwise comes with it. Nothing is an amount, too:
    // the customer gets it free.
    void add(MMD* document, Charge charge)
    {
        const BilledSlots& slots = billed_slots(dbcur_, charge.kind);
        const uchar* const own = fdget(document, slots.amount, charge.line);
        charge.has_own_amount = !is_blank(own);
        if (charge.has_own_amount) charge.to_bill = s8btd(own);
        charge.document = document->MMD_RCD->RCD_mlDMA;
        charge.last_order = rlget(document, slots.order, charge.line);
        charge.reference = text_in(document, slots.reference, charge.line);
        found.push_back(std::move(charge));
    }

    // Hours are hundredths; the rate has as many decimals as the ticket says.
    void add_ticket(MMD* ticket)
    {
        namespace tt = rec::tt;
        const u16 status = fixget<u16>(ticket, tt::status);
        const i64 decimals = status & tt::f_rate4 ? 10000 : status & tt::f_rate3 ? 1000 : 100;
        const Record name = linked(dbcur_, ticket, tt::employee);
        const Record employee(name ? linked(dbcur_, name, rec::name::employee) : Record());
        const std::string worker = name && may_know_worker(name) ? "-" + text_in(name, rec::name::full_name) : "";
        const i64 usual = employee ? s8btd(fdget(employee, rec::emp::bill_rate, 1)) : 0;
        for (u16 line = 1; line <= rllin(ticket, tt::line_job); ++line) {
            if (rlget(ticket, tt::line_job, line) != address_) continue;
            const i64 hours = s8btd(fdget(ticket, tt::hours, line));
            i64 cost = s8btd(fdget(ticket, tt::cost, line));
            if (!cost) cost = share(hours, s8btd(fdget(ticket, tt::rate, line)), decimals);
            const std::string day(ctext(fdget(ticket, tt::date, line)).line());
            const std::string date =
                day.size() < 6 ? "" : day.substr(0, 2) + "/" + day.substr(2, 2) + "/" + day.substr(4);
            add(ticket, {Charge::labour, line, rlget(ticket, tt::category, line), Quantity(hours * 100), cost,
                         usual ? share(hours, usual, 100) : cost, date + worker, work_on(ticket, line)});
        }
    }

    // Farmers and truckers have entries of their own.
    void add_hay(MMD* purchase)
    {
        namespace hay = rec::hay_pi;
        const DocumentSlots& at = document_slots(dbcur_, hay::file);
        for (const OwedPart& part : parts_of(dbcur_, purchase)) {
            const Record entry(rcred(dbcur_, part.entry));
            const u16 posted = charged_on(purchase, part);
            if (!entry || !posted || rlget(entry, rec::tj::job, posted) != address_) continue;
            const i64 cost = s8btd(fdget(entry, rec::tj::amount, posted));
            const std::string caption =
                text_in(purchase, hay::number) + "-" + linked_name(dbcur_, entry, rec::tj::name);
            const u16 line = u16(part.is_hauling ? line_of_freight + part.line - 1 : part.line);
            add(purchase, {Charge::purchase, line, 0, one_piece, cost, cost, caption,
                           part.is_hauling ? "Hauling" : words_of(purchase, at, part.line)});
        }
    }

    // Lines of documents that post carry the job on their line of the journal. Goods leave for a job as credits.
    void add_posted(MMD* document, Charge::Kind kind)
    {
        namespace gj = rec::gj;
        namespace pi = rec::item_pi;
        const bool is_journal = kind == Charge::items;
        const Record entry = linked(dbcur_, document, is_journal ? gj::journal : pi::journal);
        if (!entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) return;
        const int lines_at = is_journal ? gj::line : pi::line;
        const bool are_goods = is_journal && fixget<u16>(document, gj::status) & (gj::f_transfer | gj::f_invjob);
        const std::string caption =
            is_journal ? text_in(document, gj::number)
                       : text_in(document, pi::number) + "-" + linked_name(dbcur_, entry, rec::tj::name);
        const u16 freight = is_journal ? u16(0) : u16(sbtol(fdget(document, pi::freight_line, 1)));
        const u16 last = fdlin(document, lines_at) ? fdlin(document, lines_at) : rllin(entry, rec::tj::account);
        for (u16 line = 1; line <= last; ++line) {
            const u16 posted = fdlin(document, lines_at) ? u16(sbtol(fdget(document, lines_at, line))) : line;
            if (!posted || posted == freight || rlget(entry, rec::tj::job, posted) != address_) continue;
            const i64 cents = s8btd(fdget(entry, rec::tj::amount, posted));
            const DMA item = rlget(document, is_journal ? gj::item : pi::item, line);
            const bool is_given = is_journal && item,
                       is_billed = rlget(document, billed_slots(dbcur_, kind).order, line);
            if (!cents && !is_given && !is_billed) continue;  // it hasn't come yet
            const i64 cost = are_goods ? -cents : cents;
            const Quantity quantity = is_journal ? -Quantity(s8btd(fdget(document, gj::quantity, line)))
                                                 : quantity_in(fdget(document, pi::received, line));
            add(document, {kind, line, item, quantity, cost, cost, caption,
                           text_in(document, is_journal ? gj::description : pi::description, line)});
        }
        if (!freight || rlget(entry, rec::tj::job, freight) != address_) return;
        const i64 cost = s8btd(fdget(entry, rec::tj::amount, freight));
        add(document, {kind, line_of_freight, 0, one_piece, cost, cost, caption, "Freight"});
    }

    const u16 dbcur_;
    const DMA address_;
};

}  // namespace

const BilledSlots& billed_slots(u16 dbcur, Charge::Kind kind)
{
    if (kind == Charge::purchase && owes_in_parts(dbcur)) return billed_hay;
    return kind == Charge::labour ? billed_hours : kind == Charge::items ? billed_goods : billed_purchases;
}

std::vector<Charge> charges_to(u16 dbcur, MMD* job)
{
    payroll_check_for_admin();
    return Reading(dbcur, job).found;
}

i64 billed_by(MMD* sales_order)
{
    return fixget<u16>(sales_order, rec::item_so::status) & rec::item_so::f_void ? 0 : filed_totals(sales_order).sum;
}

}  // namespace trade
