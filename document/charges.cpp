// What tickets, journal entries and purchase invoices charge to a job, line by line.
#include "charges.h"
#include <unordered_set>
#include "document.h"
#include "goods.h"
#include "links.h"
#include "named.h"
#include "rec/emp.h"
#include "rec/gj.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/pi.h"
#include "rec/so.h"
#include "rec/tj.h"
#include "rec/tt.h"

namespace document
{

bool is_billed(u16 dbcur, DMA order) { return order && Record(rcredf(dbcur, order, gbl->sofile[dbcur])); }

bool stays_as_billed(u16 dbcur, MMD* document, u16 billed_on, Fate fate)
{
    for (u16 line = 1; line <= rllin(document, billed_on); ++line) {
        const DMA address = rlget(document, billed_on, line);
        const Record order(address ? rcredf(dbcur, address, gbl->sofile[dbcur]) : nullptr);
        if (!order) continue;
        const char* const verb = fate == Fate::voided ? "void" : "delete";
        return !user_agrees(
            ("?Order " + text_in(order, rec::so::number) + " bills this to a customer - " + verb + " anyway").c_str());
    }
    return false;
}

namespace
{

namespace rj = rec::job;

// Hours and what they cost tell what somebody earns.
bool may_know_worker(MMD* name)
{
    return (holds(rights::employees, RIGHT_USE) || holds(rights::time_tickets, RIGHT_USE)) && !is_hidden_employee(name);
}

// Nothing to bill is an amount, too: the customer gets that line free.
i64 billed_at(const uchar* own, i64 otherwise) { return is_blank(own) ? otherwise : s8btd(own); }

class Reading
{
public:
    Reading(u16 dbcur, MMD* job) : dbcur_(dbcur), address_(job->MMD_RCD->RCD_mlDMA)
    {
        each(job, rj::tickets, gbl->ttfile[dbcur], [this](MMD* ticket) { add_ticket(ticket); });
        each(job, rj::journals, gbl->gjfile[dbcur], [this](MMD* entry) { add_posted(entry, Charge::items); });
        each(job, rj::purchases, gbl->pifile[dbcur], [this](MMD* invoice) { add_posted(invoice, Charge::purchase); });
        open_again();
    }
    std::vector<Charge> found;

private:
    // Lines whose order is gone.
    void open_again()
    {
        std::unordered_set<DMA> orders, gone;
        for (const Charge& charge : found)
            if (charge.billed_on && orders.insert(charge.billed_on).second && !is_billed(dbcur_, charge.billed_on))
                gone.insert(charge.billed_on);
        for (Charge& charge : found)
            if (gone.count(charge.billed_on)) charge.billed_on = 0;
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
            const i64 to_bill =
                billed_at(fdget(ticket, tt::bill_amount, line), usual ? share(hours, usual, 100) : cost);
            const std::string day(ctext(fdget(ticket, tt::date, line)).line());
            const std::string date =
                day.size() < 6 ? "" : day.substr(0, 2) + "/" + day.substr(2, 2) + "/" + day.substr(4);
            found.push_back({Charge::labour, line, ticket->MMD_RCD->RCD_mlDMA, rlget(ticket, tt::category, line),
                             rlget(ticket, tt::billed_on, line), hours * 100, cost, to_bill, date + worker,
                             text_in(ticket, tt::description, line)});
        }
    }

    // Lines of documents that post carry the job on their line of the journal. Goods leave for a job as credits.
    void add_posted(MMD* document, Charge::Kind kind)
    {
        namespace gj = rec::gj;
        namespace pi = rec::pi;
        const bool is_journal = kind == Charge::items;
        const Record entry = linked(dbcur_, document, is_journal ? gj::journal : pi::journal);
        if (!entry || fixget<u16>(entry, rec::tj::flags) & rec::tj::f_void) return;
        const int lines_at = is_journal ? gj::line : pi::line;
        const bool are_goods = is_journal && fixget<u16>(document, gj::status) & (gj::f_transfer | gj::f_invjob);
        const std::string caption =
            is_journal ? text_in(document, gj::number)
                       : text_in(document, pi::number) + "-" + linked_name(dbcur_, entry, rec::tj::name);
        const u16 last = fdlin(document, lines_at) ? fdlin(document, lines_at) : rllin(entry, rec::tj::account);
        for (u16 line = 1; line <= last; ++line) {
            const u16 posted = fdlin(document, lines_at) ? u16(sbtol(fdget(document, lines_at, line))) : line;
            if (!posted || rlget(entry, rec::tj::job, posted) != address_) continue;
            const i64 cents = s8btd(fdget(entry, rec::tj::amount, posted));
            const i64 cost = are_goods ? -cents : cents;
            const i64 quantity = is_journal ? -s8btd(fdget(document, gj::quantity, line))
                                            : quantity_in(fdget(document, pi::received, line));
            found.push_back({kind, line, document->MMD_RCD->RCD_mlDMA,
                             rlget(document, is_journal ? gj::item : pi::item, line),
                             rlget(document, is_journal ? gj::billed_on : pi::billed_on, line), quantity, cost,
                             billed_at(fdget(document, is_journal ? gj::bill_amount : pi::bill_amount, line), cost),
                             caption, text_in(document, is_journal ? gj::description : pi::description, line)});
        }
    }

    const u16 dbcur_;
    const DMA address_;
};

}  // namespace

std::vector<Charge> charges_to(u16 dbcur, MMD* job)
{
    payroll_check_for_admin();
    return Reading(dbcur, job).found;
}

}  // namespace document
