// Seed that is bought and sold in bulk: a bill of two hundred lines through its program, a lot with thousands of moves
// whose last bill is corrected, and a thousand orders of a partner.
#include "host.h"
#include <numeric>
#include "rights.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/seed_so.h"
#include "rows.h"
#include "seed.h"

// Puts bulk work through the program's own screens, with a Clerk who types and files as a person
// would, and holds each trial to a limit. The long bill is measured against its bare rows; the
// busy lot by processor time while bills are corrected under thousands of moves; the partner's
// orders from reading the file to having them made. type_bill, sell and buy fill a screen from
// "clear" on, so they can follow each other in any order on the same clerk.
GBL* gbl = KRT_get_global();

namespace
{

constexpr u16 lines = 200;

// Lines go by turns to two lots, so 200 lines put 100 moves on each. With last = 2 each lot gets
// one.
void type_bill(Clerk& clerk, u16 last = lines)
{
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    for (u16 line = 1; line <= last; ++line) {
        clerk.type("IN", line, line % 2 ? "ALF100.A1" : "ALF200.B1", "inventory");
        clerk.type("QO", line, "5", "quantity");
    }
}

// Answers after how many ms its clerk goes on.
double file_bill(Clerk& clerk)
{
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    // Taken before the wait: this is what the clerk notices, while the caller's own watch also
    // covers the writing.
    const double accepted = ms_since(begin);
    clerk.wait_for_filing("billdesk_mmd");
    return accepted;
}

bool long_bill(const fs::path& company)
{
    // Thirty bills are filed in a copy to learn their rows. The same bills then go through the
    // program on the company itself, so both start from the same state.
    const auto rows = rows_written(company, [](const fs::path& recorded) {
        File file(recorded);
        open_company(recorded);
        Clerk clerk("cropbills", "PI");
        for (int i = 0; i < 30; ++i) {
            type_bill(clerk);
            file_bill(clerk);
            krt_end_read();
            // The mark goes in only when the bill is on file, so that it comes after all of that
            // bill's rows. It uses a connection of its own, beside the program's.
            file.run(note_end);
        }
    });
    const fs::path floor = company.parent_path() / "FLOOR.APL";
    // A log left by an earlier run would be taken for the new copy's own, so it goes with the old
    // file.
    for (const char* const rest : {"", "-wal", "-shm"}) fs::remove(floor.string() + rest);
    fs::copy_file(company, floor);
    Floor bare(floor);
    open_company(company);
    Clerk clerk("cropbills", "PI");
    std::vector<double> accepted;
    Times filing, alone;
    for (const std::vector<Change>& bill : rows) {
        type_bill(clerk);
        // The typing stays outside the watch. Program and bare rows take turns, bill by bill, so
        // that a slow spell of the machine falls on both.
        filing.take([&] { accepted.push_back(file_bill(clerk)); });
        alone.take([&] { bare.write(bill); });
    }
    std::printf("a bill of %u lines: its clerk goes on after %.1f ms (at most 3 times its rows)\n", lines,
                middle(accepted));
    return compare(filing, alone, rows.back().size()) <= 3;
}

// What else was bought into the same lots, over the years, is nothing to it.
bool long_bill_of_old_lots(const fs::path& company)
{
    constexpr int others = 1000;
    wait_for(at_station([&] {
        open_company(company);
        Clerk clerk("cropbills", "PI");
        for (int n = 0; n < others; ++n) {
            type_bill(clerk, 2);
            file_bill(clerk);
            krt_end_read();
        }
    }));
    // long_bill copies only the main file. What still stood in the log would be missing from its
    // copies, so it is moved over first.
    File(company).run("pragma wal_checkpoint(truncate)");
    std::printf("after %d others: ", others);
    return long_bill(company);
}

void make_busy_lot()
{
    const Record lot(rcalc(0, rec::lot::file));
    fdput(lot, rec::lot::number, 1, "Z1");
    fdput(lot, rec::lot::package, 1, "50LB");
    rlput(lot, rec::lot::variety, 1, find_text(0, gbl->invix1[1], "ALF100"));
    // The factor is 64 bits wide because the product, 100,000,000,000, doesn't fit into 32.
    put_on_hand(1, lot, 10'000'000 * i64(10000));
    put_cost(1, lot, 0, UnitPrice(20000));
    rcwrt(0, lot);
    follow_lot(1, nullptr, lot);
    krt_commit();
}

// Without a number in credited this is a sale of 50, otherwise a credit of 20 against that
// invoice. The answer is the new invoice's number, read before filing.
std::string sell(Clerk& clerk, u16 day, const std::string& credited)
{
    clerk.press("clear");
    clerk.type("NM", 1, "CUST1", "name");
    if (!credited.empty()) clerk.type("TO", 1, credited, "credit_invoice");
    clerk.type("DT", 1, std::string(ctext(stodt2000(day)).line()), "date");
    clerk.type("IN", 1, "ALF100.Z1", "inventory");
    clerk.type("QO", 1, credited.empty() ? "50" : "20", "quantity");
    const std::string number = clerk.text("NO");
    clerk.press("file");
    krt_end_read();
    return number;
}

std::string buy(Clerk& clerk, u16 day, u16 received = 0)
{
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    clerk.type("DT", 1, std::string(ctext(stodt2000(day)).line()), "date");
    clerk.type("IN", 1, "ALF100.Z1", "inventory");
    clerk.type("QO", 1, "1000", "quantity");
    clerk.type("UP", 1, "1000000", "quantity");
    // Zero leaves the day of receipt untyped. A day here sets the receipt apart from the bill's
    // date.
    if (received) clerk.type("RD", 1, std::string(ctext(stodt2000(received)).line()), "date");
    const std::string number = clerk.text("NO");
    file_bill(clerk);
    return number;
}

i64 worth_of_lot()
{
    const Record lot(rcred(1, find_text(1, gbl->lotix1[1], "Z1")));
    const Worth worth = worth_of(1, lot);
    // The start value decides the type of the sum: a plain 0 would add up in int.
    return std::accumulate(worth.begin(), worth.end(), i64(0));
}

void close_until(u16 day)
{
    const Record company(rconel(1, rec::one::company));
    fdput(company, rec::company::values, rec::company::l_period_start, stodt2000(day));
    rcwrt(1, company);
    krt_commit();
    // Adds the flag and leaves the others as they are. The answers below then refuse the right to
    // closed periods, which takes both the area and the function to match, so that later
    // corrections can't simply go into them.
    gbl->G_environment |= ENV_STRICT_PERIODS;
    answers.may = [](u32 area, int function, int bits) {
        return bits != RIGHT_LIMITED &&
               !(area == rights::closed_periods.area && function == rights::closed_periods.function);
    };
}

// All have taken of what came first: each costs more, or in closed books has a line in the journal.
bool corrects_all(Clerk& bills, const std::string& first)
{
    constexpr int times = 6;
    Times open, closed;
    bool all_filed = true;
    for (int n = 1; n <= times; ++n) {
        // Corrections 1 to 3 run with open books, 4 to 6 with closed ones. The period then starts
        // two days ago, after the bulk of the sales, which are five days old.
        if (n == times / 2 + 1) close_until(u16(gbl->G_sys_date - 2));
        bills.show(first);
        // The price rises each time, from 1,100,000 to 1,600,000, above the 1,000,000 of the bill.
        // The lot must therefore be worth more after each filing, which shows that the correction
        // took effect.
        bills.type("UP", 1, std::to_string(1000000 + n * 100000), "quantity");
        const i64 before = worth_of_lot();
        (n <= times / 2 ? open : closed).take([&] { file_bill(bills); });
        // One correction without effect is enough to fail the trial, however fast it was.
        all_filed &= worth_of_lot() > before;
    }
    std::printf("  the first one after %.0f ms at work (at most 1000), in closed books %.0f (at most 500)%s\n",
                middle(open.worked), middle(closed.worked), all_filed ? "" : ", but not all were filed");
    return all_filed && middle(open.worked) <= 1000 && middle(closed.worked) <= 500;
}

// Its last bill turns out dearer: few have taken any since, but all that it ever had says what it costs.
bool busy_lot(const fs::path& company)
{
    constexpr int sales = 2500, since = 20;
    open_company(company);
    make_busy_lot();
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    Clerk invoices("bloominvoice", "SI"), bills("cropbills", "PI");
    // The bill falls between the two groups of sales: 5,000 moves lie before it and only 20 after.
    const u16 today = gbl->G_sys_date, earlier = u16(today - 5), bought = u16(today - 2);
    // The inner sale is filed first, as its number is what the outer one credits. Each round thus
    // makes two moves, 50 out and 20 back.
    for (int n = 0; n < sales; ++n) sell(invoices, earlier, sell(invoices, earlier, ""));
    const std::string bill = buy(bills, bought);
    for (int n = 0; n < since; ++n) sell(invoices, today, "");
    Times filing;
    for (int n = 1; n <= 15; ++n) {
        bills.show(bill);
        bills.type("UP", 1, std::to_string(1000000 + n * 100000), "quantity");
        filing.take([&] { file_bill(bills); });
    }
    const double worked = middle(filing.worked);
    std::printf("a bill of a lot with %d moves is corrected after %.0f ms, %.0f of them at work (at most 100)\n",
                2 * sales, middle(filing.passed), worked);
    // This second bill is received a day before the earliest sale, so it comes first in the lot,
    // and correcting it touches what was sold since.
    return corrects_all(bills, buy(bills, bought, u16(earlier - 1))) && worked <= 100;
}

bool orders_of_a_partner(const fs::path& company)
{
    constexpr int orders = 1000, lines = 20;
    const fs::path file = company.parent_path() / "orders.x12";
    {
        // The block closes the stream, so the file is complete before the program reads it.
        std::ofstream out(file);
        out << "GS*PO*ACMERTL*US*140301*1200*1*X*004010\n;TP=KJU\n";
        for (int n = 1; n <= orders; ++n) {
            out << "ST*850*" << n << "\nBEG*00*NE*B" << n << "**261201\nN1*ST*STORE 12*92*0012\n";
            for (int line = 1; line <= lines; ++line)
                out << "PO1*" << line << "*4*CA*25.00**CB*X*IN*" << (line % 2 ? "ALF100" : "ALF200") << "\n";
            out << "SE*1*" << n << "\n";
        }
    }
    open_company(company);
    Clerk clerk("partnerfeed", "EDI");
    clerk.press("clear");
    fdputf(nullptr, clerk.prompt("EF"), 1, ("Z:" + file.string()).c_str());
    const Stopwatch watch;
    clerk.press("EDIselect");
    const double listed = watch.ms();
    // Says yes to each question except while the told text speaks of "Print EDI". It is set after
    // the listing and holds for the filing.
    answers.says_yes = [] { return answers.told.find("Print EDI") == std::string::npos; };
    clerk.press("file");
    // The watch has run since before the listing, so this time includes it.
    const double made = watch.ms();
    int found = 0;
    for (DMA at = mlfirst(1, rec::seed_so::file); at; at = mlget(1, at)) ++found;
    std::printf("%d orders of %d lines: listed after %.0f ms, made after %.0f (at most 10000)\n", orders, lines, listed,
                made);
    // The count takes in each order of the company, also those it had before, so it may be above
    // 1,000.
    return made <= 10000 && found >= orders;
}

}  // namespace

int main() { run_trials("seed_bills", "SEED", {long_bill, long_bill_of_old_lots, busy_lot, orders_of_a_partner}); }
