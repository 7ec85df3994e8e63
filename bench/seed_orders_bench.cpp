// Orders of a seed house, through the program on a company of its own: a long one filed, and the contracts of one vendor
// listed among very many.
#include "host.h"
#include "rec/seed_po.h"
#include "station.h"

// Two trials of the order screen of a seed house. long_order files an order of 100 lines and reads
// it back, so a fast filing that lost lines doesn't pass. list_of_contracts writes 50,000 orders
// directly to the database, without the screen, and times only the listing of one vendor's open
// ones.
GBL* gbl = KRT_get_global();

namespace
{

namespace po = rec::seed_po;

bool long_order(const fs::path& company)
{
    constexpr u16 lines = 100;
    open_company(company);
    Clerk clerk("growerorders", "PO");
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    for (u16 line = 1; line <= lines; ++line) {
        // Odd lines name only a variety, even ones a variety with its lot, so both ways of entry
        // are in the order.
        clerk.type("IN", line, line % 2 ? "ALF100" : "ALF200.B1", "inventory");
        clerk.type("QO", line, "5", "quantity");
    }
    clerk.type("PC", 1, "S3102", "contract");
    const std::string number = clerk.text("NO");
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.wait_for_filing("buyorders_mmd");
    // Counted from the same start as accepted, so it includes that time.
    const double written = ms_since(begin);
    std::printf("an order of %u lines: its clerk goes on after %.1f ms, it is on file after %.1f (at most 50)\n", lines,
                accepted, written);
    const Record order(rcred(0, find_text(0, gbl->poix1[1], number.c_str())));
    // The order is looked up again by its number and must have all of its 100 lines.
    return written <= 50 && order && rllin(order, po::variety) == lines;
}

bool list_of_contracts(const fs::path& company)
{
    constexpr u32 on_file = 50'000, his_open = 40;
    open_company(company);
    const std::vector<DMA> vendors = names_with(rec::name::vendor);
    const DMA vendor = find_name("VEND1");
    u32 open = 0;
    for (u32 n = 0; n < on_file; ++n) {
        Record order(rcalc(0, po::file));
        // 50,000 / 40 = 1,250, so numbers 0, 1250 and so on up to 48750 are open: 40 in all,
        // spread evenly among the closed.
        const bool is_open = n % (on_file / his_open) == 0;
        open += is_open;
        fdput(order, po::number, 1, ("Z" + std::to_string(100000 + n)).c_str());
        fdput(order, po::codes, 1, is_open ? "" : "1");
        // Open orders go to the one vendor; closed ones go round all vendors. A closed order also
        // has code 1 and an open quantity of 0.
        rlput(order, po::vendor, 1, is_open ? vendor : vendors[n % vendors.size()]);
        fdput(order, po::ordered, 1, "5");
        fdput(order, po::open_quantity, 1, is_open ? "5" : "0");
        fdput(order, po::description, 1, "Seed");
        rcwrtd(0, order.release());
        // Commits in portions of 10,000; the commit after the loop takes what remains.
        if (n % 10000 == 0) krt_commit();
    }
    krt_commit();
    Clerk clerk("growerorders", "PO");
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    answers.row = on_file;  // none is taken
    const Stopwatch begin;
    clerk.type("PC", 1, "*", "contract");
    const double time = begin.ms();
    std::printf("%zu lines of open contracts among %u: listed in %.1f ms (at most 20)\n", answers.rows.size(), on_file,
                time);
    // The company may have had open contracts of this vendor before, so more lines than the 40 are
    // accepted.
    return time <= 20 && answers.rows.size() >= open;
}

}  // namespace

int main() { run_trials("seed_orders", "SEED", {long_order, list_of_contracts}); }
