// Seed that is bought and sold in bulk: a bill of two hundred lines through its program, a lot with thousands of moves
// whose last bill is corrected, and a thousand orders of a partner.
#include "host.h"
#include "rec/lot.h"
#include "rec/seed_so.h"
#include "rows.h"
#include "seed.h"

GBL* gbl = KRT_get_global();

namespace
{

constexpr u16 lines = 200;

void type_bill(Clerk& clerk)
{
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    for (u16 line = 1; line <= lines; ++line) {
        clerk.type("IN", line, line % 2 ? "ALF100.A1" : "ALF200.B1", "inventory");
        clerk.type("QO", line, "5", "quantity");
    }
}

// Answers after how many ms its clerk goes on.
double file_bill(Clerk& clerk)
{
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.wait_for_filing("billdesk_mmd");
    return accepted;
}

bool long_bill(const fs::path& company)
{
    const auto rows = rows_written(company, [](const fs::path& recorded) {
        File file(recorded);
        open_company(recorded);
        Clerk clerk("cropbills", "PI");
        for (int i = 0; i < 30; ++i) {
            type_bill(clerk);
            file_bill(clerk);
            krt_end_read();
            file.run(note_end);
        }
    });
    const fs::path floor = company.parent_path() / "FLOOR.APL";
    fs::copy_file(company, floor);
    Floor bare(floor);
    open_company(company);
    Clerk clerk("cropbills", "PI");
    std::vector<double> accepted;
    Times filing, alone;
    for (const std::vector<Change>& bill : rows) {
        type_bill(clerk);
        filing.take([&] { accepted.push_back(file_bill(clerk)); });
        alone.take([&] { bare.write(bill); });
    }
    const double best = *std::min_element(filing.passed.begin(), filing.passed.end());
    std::printf("a bill of %u lines: its clerk goes on after %.1f ms, the fastest is on file after %.1f (at most 20)\n",
                lines, middle(accepted), best);
    compare(filing, alone, rows.back().size());
    return best <= 20;
}

void make_busy_lot()
{
    const Record lot(rcalc(0, rec::lot::file));
    fdput(lot, rec::lot::number, 1, "Z1");
    fdput(lot, rec::lot::package, 1, "50LB");
    rlput(lot, rec::lot::variety, 1, find_text(0, gbl->invix1[1], "ALF100"));
    put_on_hand(1, lot, 10'000'000 * i64(10000));
    put_cost(1, lot, 0, UnitPrice(20000));
    rcwrt(0, lot);
    follow_lot(1, nullptr, lot);
    krt_commit();
}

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

std::string buy(Clerk& clerk, u16 day)
{
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    clerk.type("DT", 1, std::string(ctext(stodt2000(day)).line()), "date");
    clerk.type("IN", 1, "ALF100.Z1", "inventory");
    clerk.type("QO", 1, "1000", "quantity");
    clerk.type("UP", 1, "1000000", "quantity");
    const std::string number = clerk.text("NO");
    file_bill(clerk);
    return number;
}

// Its last bill turns out dearer: few have taken any since, but all that it ever had says what it costs.
bool busy_lot(const fs::path& company)
{
    constexpr int sales = 2500, since = 20;
    open_company(company);
    make_busy_lot();
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    Clerk invoices("bloominvoice", "SI"), bills("cropbills", "PI");
    const u16 today = gbl->G_sys_date, earlier = u16(today - 5), bought = u16(today - 2);
    for (int n = 0; n < sales; ++n) sell(invoices, earlier, sell(invoices, earlier, ""));
    const std::string bill = buy(bills, bought);
    for (int n = 0; n < since; ++n) sell(invoices, today, "");
    Times filing;
    for (int n = 1; n <= 15; ++n) {
        bills.show(bill);
        bills.type("UP", 1, std::to_string(1000000 + n * 100000), "quantity");
        answers.told.clear();
        filing.take([&] { file_bill(bills); });
    }
    const double worked = middle(filing.worked);
    std::printf("a bill of a lot with %d moves is corrected after %.0f ms, %.0f of them at work (at most 100)\n",
                2 * sales, middle(filing.passed), worked);
    return worked <= 100 && answers.told.find("Correct its cost there, too") != std::string::npos;
}

bool orders_of_a_partner(const fs::path& company)
{
    constexpr int orders = 1000, lines = 20;
    const fs::path file = company.parent_path() / "orders.x12";
    {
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
    answers.says_yes = [] { return answers.told.find("Print EDI") == std::string::npos; };
    clerk.press("file");
    const double made = watch.ms();
    int found = 0;
    for (DMA at = mlfirst(1, rec::seed_so::file); at; at = mlget(1, at)) ++found;
    std::printf("%d orders of %d lines: listed after %.0f ms, made after %.0f (at most 10000)\n", orders, lines, listed,
                made);
    return made <= 10000 && found >= orders;
}

}  // namespace

int main() { run_trials("seed_bills", "SEED", {long_bill, busy_lot, orders_of_a_partner}); }
