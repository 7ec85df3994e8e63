// What was charged to a job, and how much of it his customer has been billed for.
#include "../../trade/charges.h"
#include "../../document/links.h"
#include "paper.h"
#include "rec/inv.h"
#include "rec/job.h"

using namespace trade;

namespace
{

// Loads the charges of a job for a form, then answers by line or for the job as a whole.
// charged_to has to come first: it fills the thread's list and the sum of the job's sales orders,
// which charge_kind, charge_text and charge_cents read until the next job replaces them. job_cents
// reads a job by itself and leaves that list alone.
enum Cents : i16 { cost = 1, to_bill, billed, all_billed };

thread_local std::vector<Charge> charges;  // of the job that is printed now
thread_local i64 ordered = 0;              // what its sales orders come to, with progress billing

i64 orders_of(u16 dbcur, MMD* job)
{
    i64 sum = 0;
    for (u16 n = 1; n <= rllin(job, rec::job::sales_orders); ++n)
        if (const Record order(rcredf(dbcur, rlget(job, rec::job::sales_orders, n), gbl->sofile[dbcur])); order)
            sum += billed_by(order);
    return sum;
}

i64 cents_of(const Charge& charge, i16 what)
{
    // A charge that cost 4000 and is to be billed at 6000 gives 4000 as cost and 6000 as to_bill;
    // as billed it gives 0 until it stands on a bill, then 6000.
    return what == cost ? charge.cost : what == billed && !charge.billed_on ? 0 : charge.to_bill;
}

}  // namespace

i16 charged_to(DMA job)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, job, gbl->jobfile[dbcur]));
    charges = record ? charges_to(dbcur, record) : std::vector<Charge>();
    ordered = record ? orders_of(dbcur, record) : 0;
    return i16(std::min<size_t>(charges.size(), INT16_MAX));
}

i16 charge_kind(i16 line)
{
    const Charge* charge = at_line(charges, line);
    // Kinds are moved up by one, so that 0 can say that there is no such line.
    return charge ? i16(charge->kind + 1) : i16(0);
}

const char* charge_text(i16 line, i16 what)
{
    const Charge* charge = at_line(charges, line);
    if (!charge) return "";
    if (what == 1) return on_paper(charge->caption);
    if (what == 3) return on_paper(charge->quantity ? quantity_text(charge->quantity) : "");
    if (!charge->description.empty()) return on_paper(charge->description);
    const Record item(charge->item ? rcred(get_thread_dbcur(), charge->item) : nullptr);
    return on_paper(item ? text_in(item, rec::inv::number) : "");
}

// For lists: one job after the other
i64 job_cents(DMA job, i16 what)
{
    const u16 dbcur = get_thread_dbcur();
    const Record record(rcredf(dbcur, job, gbl->jobfile[dbcur]));
    i64 sum = 0;
    for (const Charge& charge : record ? charges_to(dbcur, record) : std::vector<Charge>())
        sum += cents_of(charge, what);
    return sum;
}

i64 charge_cents(i16 line, i16 what)
{
    if (const Charge* charge = at_line(charges, line)) return cents_of(*charge, what);
    // Answered from the sales orders, and only where no line was found.
    if (what == all_billed) return ordered;
    i64 sum = 0;
    for (const Charge& charge : charges) sum += cents_of(charge, what);
    return sum;
}
