// Orders and jobs, through the real programs on a company of its own: the open orders found among many, a long one that is
// invoiced, and a job to which very much was charged.
#include "rec/inv.h"
#include "rec/job.h"
#include "rec/name.h"
#include "rec/item_po.h"
#include "rec/tt.h"
#include "station.h"

// Runs three trials, each of which opens the company it is given, writes its records directly and
// commits them before a Clerk sits down. The clerk then types and presses keys as a person would,
// and only chosen steps are timed. A trial prints its figures and returns whether they kept to its
// limit; main hands all three to run_trials.
GBL* gbl = KRT_get_global();

namespace
{

// ---- The open ones among many

bool list_of_open(const fs::path& company)
{
    namespace po = rec::item_po;
    // Only the multiples of 1000 stay open, n = 0 to 99000, which makes 100 orders to be found
    // among the closed ones.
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
        // Keeps a transaction to about 10000 orders. The last commit in here comes at n = 90000,
        // so the 9999 orders after it need the one behind the loop.
        if (n % 10000 == 0) krt_commit();
    }
    krt_commit();
    Clerk clerk("billdesk", "PI");
    answers.row = on_file;  // none is taken
    const Stopwatch begin;
    clerk.type("PO", 1, "*", "order");
    const double time = begin.ms();
    std::printf("%zu open orders among %u: listed in %.1f ms (at most 50)\n", answers.rows.size(), on_file, time);
    // A list that is quick because it lacks orders fails too. More than 100 rows are accepted, as
    // the company may have open orders of its own.
    return time <= 50 && answers.rows.size() >= on_file / one_open_in;
}

// ---- A long one

double time(const std::function<void()>& work)
{
    const Stopwatch begin;
    work();
    return begin.ms();
}

// All of its goods are of one category, and each is ordered twice. Its invoice has them from the order, or has them already.
bool order_of_many_lines(const fs::path& company)
{
    constexpr u16 lines = 300, most_ms = 100;
    open_company(company);
    const auto item = [](u16 n) { return "Z" + std::to_string(n); };
    // Makes Z0 to Z150. Z0 is there as the category of them all, itself included, and is never
    // ordered.
    for (u16 n = 0; n <= lines / 2; ++n) {
        const Record goods(rcalc(0, rec::inv::file));
        fdput(goods, rec::inv::number, 1, item(n).c_str());
        fdput(goods, rec::inv::category, 1, item(0).c_str());
        rcwrt(0, goods);
    }
    krt_commit();
    Clerk orders("bloomorders", "SO"), invoices("bloominvoice", "SI");
    const auto type_lines = [&](Clerk& clerk) {
        clerk.type("NM", 1, "SMITH", "name");
        for (u16 line = 1; line <= lines; ++line) {
            clerk.type("QO", line, "5", "quantity");
            clerk.type("IN", line, item(u16(1 + line % (lines / 2))), "inventory");
            clerk.type("UP", line, "2.50", "quantity");
        }
    };
    bool is_quick = true;
    // The first pass names the order on an invoice without lines, the second on one where the same
    // 300 lines are typed already.
    for (const bool are_typed : {false, true}) {
        type_lines(orders);
        // Read while the order is still on the screen, because the invoice has to name it after it
        // is filed.
        const std::string number = orders.text("NO");
        orders.press("file");
        if (are_typed) type_lines(invoices);
        const double naming = time([&] { invoices.type("SO", 1, number, "order"); }),
                     filing = time([&] { invoices.press("file"); });
        std::printf("an order of %u lines%s: taken over in %.0f ms, invoiced in %.0f (at most %u)\n", lines,
                    are_typed ? " that were typed" : "", naming, filing, most_ms);
        // The slower of the two steps decides, and a pass that failed stays failed while the other
        // still runs and prints.
        is_quick &= std::max(naming, filing) <= most_ms;
    }
    return is_quick;
}

// ---- A job

bool job_of_many_charges(const fs::path& company)
{
    namespace tt = rec::tt;
    constexpr u32 charges = 20'000, on_one_ticket = 20;
    open_company(company);
    const DMA employee = names_with(rec::name::employee).at(0);
    Record job(rcredl(0, find_text(0, gbl->jobix1[1], "J100")));
    // The ticket lines link to the job by this address, so it is taken before the first ticket is
    // made.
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
        // The links go both ways: twenty lines of a ticket point to the job, and the job's entry n
        // points to the ticket, by the address that rcwrtd returns. Entries count from 1 to 1000.
        rlput(job, rec::job::tickets, n, rcwrtd(0, ticket.release()));
    }
    // The job is written once, after all its tickets are linked; until then the links are only in
    // the record in memory.
    rcwrtd(0, job.release());
    krt_commit();
    Clerk clerk("job", "JOB");
    const double opening = time([&] { clerk.type("NU", 1, "J100", "number"); });
    const double changing = time([&] { clerk.type("TI", 1, "Another title", nullptr); });
    const double filing = time([&] { clerk.press("file"); });
    const double listing = time([&] { clerk.press("group"); });
    std::printf(
        "a job with %u charges: opens in %.0f ms (at most 200), changes in %.0f, is filed in %.0f, listed in %.0f\n",
        charges, opening, changing, filing, listing);
    // Only opening has a limit; the other three times are printed for comparison.
    return opening <= 200;
}

}  // namespace

int main() { run_trials("orders", "STANDARD", {list_of_open, order_of_many_lines, job_of_many_charges}); }
