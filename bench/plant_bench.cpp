// A long process of the plant, through its program on a company of its own: a hundred lots go in and a hundred come out.
// Beside it stands the bare transaction that writes the same records anew.
#include "host.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/variety.h"
#include "seed.h"
#include "station.h"

GBL* gbl = KRT_get_global();

namespace
{

namespace pr = rec::process;
constexpr u16 lines = 100;

DMA find_variety() { return find_text(0, gbl->invix1[1], "ALF100"); }

void make_lots()
{
    const DMA variety = find_variety();
    for (u16 n = 1; n <= 2 * lines; ++n) {
        const Record lot(rcalc(0, rec::lot::file));
        fdput(lot, rec::lot::number, 1, ("Z" + std::to_string(n)).c_str());
        fdput(lot, rec::lot::package, 1, "50LB");
        rlput(lot, rec::lot::variety, 1, variety);
        put_on_hand(1, lot, 1000 * 10000);
        put_cost(1, lot, 0, 20000);
        rcwrt(0, lot);
        follow_lot(1, nullptr, lot);
    }
    krt_commit();
}

// All that the process has written: itself, its entry, and every lot.
double written_anew(DMA process)
{
    const Record filed(rcred(0, process)), entries(rcred(0, rlget(filed, pr::gj, 1)));
    std::vector<DMA> all{process, rlget(filed, pr::gj, 1), rlget(entries, 1, 1), find_variety()};
    for (u16 line = 1; line <= lines; ++line)
        for (const u16 relation : {pr::in_lot, pr::out_lot}) all.push_back(rlget(filed, relation, line));
    krt_end_read();
    const Stopwatch watch;
    for (const DMA address : all) {
        Record record(rcredl(0, address));
        fdput(record, 6, 1, std::to_string(watch.ms()).c_str());  // else nothing would be written
        rcwrtd(0, record.release());
    }
    krt_commit();
    return watch.ms();
}

struct Took {
    double accepted, written, floor;
};

Took file_process(Clerk& clerk)
{
    clerk.press("clear");
    clerk.type("PR", 1, "I", "procflag");
    for (u16 line = 1; line <= lines; ++line) {
        clerk.type("IF", line, "ALF100.Z" + std::to_string(line), "inventory");
        clerk.type("QF", line, "1000000", "quantity");
        clerk.type("IT", line, "ALF100.Z" + std::to_string(lines + line), "inventory");
        clerk.type("QT", line, "1000000", "quantity");
    }
    const std::string number = clerk.text("NO");
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.show("P8001");
    const double written = ms_since(begin);
    const DMA process = find_text(0, gbl->procix1[1], number.c_str());
    return {accepted, written, process ? written_anew(process) : 1e9};
}

bool long_process(const fs::path& company)
{
    open_company(company);
    make_lots();
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    Clerk clerk("conditioning", "PROCESS");
    Took best = file_process(clerk);  // the first one of the day finds nothing ready
    for (int i = 0; i < 5; ++i) {
        const Took next = file_process(clerk);
        best = {std::min(best.accepted, next.accepted), std::min(best.written, next.written),
                std::min(best.floor, next.floor)};
    }
    std::printf(
        "a process of %u lots in and %u out: its clerk goes on after %.1f ms, it is on file after %.1f;\n"
        "the same records written anew: %.1f ms\n",
        lines, lines, best.accepted, best.written, best.floor);
    return best.written <= 50;
}

}  // namespace

int main()
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company("plant", "SEED");
    fs::copy_file(folder / "START.APL", folder / "OURS.APL");
    const bool is_quick = holds([&] { return long_process(folder / "OURS.APL"); });
    fs::remove_all(folder);
    std::fflush(stdout);
    _exit(!is_quick);
}
