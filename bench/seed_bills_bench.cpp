// Seed that is bought and sold in bulk: a bill of two hundred lines through its program, and a thousand orders of a partner.
#include "host.h"
#include "rec/seed_pi.h"
#include "rec/seed_so.h"
#include "station.h"

GBL* gbl = KRT_get_global();

namespace
{

namespace pi = rec::seed_pi;

// Its records once more, in a transaction of their own: no program files it faster.
double written_anew(DMA bill)
{
    const Record filed(rcred(0, bill));
    std::set<DMA> all{bill, rlget(filed, pi::tj, 1)};
    for (u16 line = 1; line <= rllin(filed, pi::variety); ++line)
        for (const u16 relation : {pi::variety, pi::lot}) all.insert(rlget(filed, relation, line));
    krt_end_read();
    const Stopwatch watch;
    for (const DMA address : all) {
        Record record(address ? rcredl(0, address) : nullptr);
        if (!record) continue;
        fdput(record, 9, 1, std::to_string(watch.ms()).c_str());  // else nothing would be written
        rcwrtd(0, record.release());
    }
    krt_commit();
    return watch.ms();
}

struct Took {
    double accepted = 1e9, written = 1e9, floor = 1e9;
};

Took file_bill(Clerk& clerk, u16 lines)
{
    clerk.press("clear");
    clerk.type("NM", 1, "VEND1", "name");
    for (u16 line = 1; line <= lines; ++line) {
        clerk.type("IN", line, line % 2 ? "ALF100.A1" : "ALF200.B1", "inventory");
        clerk.type("QO", line, "5", "quantity");
    }
    const std::string number = clerk.text("PI");
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.wait_for_filing("billdesk_mmd");
    const double written = ms_since(begin);
    const DMA bill = find_text(0, gbl->piix1[1], number.c_str());
    return bill ? Took{accepted, written, written_anew(bill)} : Took{};
}

bool long_bill(const fs::path& company)
{
    constexpr u16 lines = 200;
    open_company(company);
    Clerk clerk("cropbills", "PI");
    Took best;  // the first one of the day finds nothing ready
    for (int i = 0; i < 6; ++i) {
        const Took next = file_bill(clerk, lines);
        best = {std::min(best.accepted, next.accepted), std::min(best.written, next.written),
                std::min(best.floor, next.floor)};
    }
    std::printf(
        "a bill of %u lines: its clerk goes on after %.1f ms, it is on file after %.1f (at most 20);\n"
        "the same records written anew: %.1f ms\n",
        lines, best.accepted, best.written, best.floor);
    return best.written <= 20;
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

int main() { run_trials("seed_bills", "SEED", {long_bill, orders_of_a_partner}); }
