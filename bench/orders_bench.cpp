// Orders and jobs, through the real programs on a company of its own: the open orders found among many, and a job to
// which very much was charged.
#include "rec/job.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "rec/tt.h"
#include "station.h"

GBL* gbl = KRT_get_global();

namespace
{

// ---- The open ones among many

bool list_of_open(const fs::path& company)
{
    namespace po = rec::item_po;
    constexpr u32 on_file = 100'000, one_open_in = 1000;
    open_company(company);
    const std::vector<DMA> vendors = names_with(rec::name::vendor);
    for (u32 n = 0; n < on_file; ++n) {
        Record order(rcalc(0, po::file));
        fdput(order, po::number, 1, ("Z" + std::to_string(100000 + n)).c_str());
        fixput<u16>(order, po::date, kav_date());
        fixput<u16>(order, po::status, n % one_open_in ? po::f_closed : 0);
        rlput(order, po::vendor, 1, vendors[n % vendors.size()]);
        fdput(order, po::ordered, 1, "5");
        fdput(order, po::open, 1, n % one_open_in ? "0" : "5");
        fdput(order, po::description, 1, "Goods");
        rcwrtd(0, order.release());
        if (n % 10000 == 0) krt_commit();
    }
    krt_commit();
    Clerk clerk("billdesk", "PI");
    answers.row = on_file;  // none is taken
    const Stopwatch begin;
    clerk.type("PO", 1, "*", "order");
    const double time = begin.ms();
    std::printf("%zu open orders among %u: listed in %.1f ms (at most 50)\n", answers.rows.size(), on_file, time);
    return time <= 50 && answers.rows.size() >= on_file / one_open_in;
}

// ---- A job

bool job_of_many_charges(const fs::path& company)
{
    namespace tt = rec::tt;
    constexpr u32 charges = 20'000, on_one_ticket = 20;
    open_company(company);
    const DMA employee = names_with(rec::name::employee).at(0);
    Record job(rcredl(0, find_text(0, gbl->jobix1[1], "J100")));
    const DMA address = job->MMD_RCD->RCD_mlDMA;
    for (u16 n = 1; n <= charges / on_one_ticket; ++n) {
        Record ticket(rcalc(0, tt::file));
        fdput(ticket, tt::date, 1, "122326");
        fixput<u16>(ticket, tt::status, tt::f_paid);
        rlput(ticket, tt::employee, 1, employee);
        for (u16 line = 1; line <= on_one_ticket; ++line) {
            fdput(ticket, tt::hours, line, "150");
            fdput(ticket, tt::rate, line, "2500");
            fdput(ticket, tt::description, line, "Work");
            rlput(ticket, tt::line_job, line, address);
        }
        rlput(job, rec::job::tickets, n, rcwrtd(0, ticket.release()));
    }
    rcwrtd(0, job.release());
    krt_commit();
    Clerk clerk("job", "JOB");
    const auto time = [](const auto& work) {
        const Stopwatch begin;
        work();
        return begin.ms();
    };
    const double opening = time([&] { clerk.type("NU", 1, "J100", "number"); });
    const double changing = time([&] { clerk.type("TI", 1, "Another title", nullptr); });
    const double filing = time([&] { clerk.press("file"); });
    const double listing = time([&] { clerk.press("group"); });
    std::printf(
        "a job with %u charges: opens in %.0f ms (at most 200), changes in %.0f, is filed in %.0f, listed in %.0f\n",
        charges, opening, changing, filing, listing);
    return opening <= 200;
}

}  // namespace

int main() { run_trials("orders", "STANDARD", {list_of_open, job_of_many_charges}); }
