// A long process of the plant, through its program on a company of its own: a hundred lots go in and a hundred come out.
// Beside it stands one SQLite transaction that writes the same rows.
#include "host.h"
#include "rec/lot.h"
#include "rec/variety.h"
#include "rows.h"
#include "seed.h"

GBL* gbl = KRT_get_global();

namespace
{

constexpr u16 lines = 100;
constexpr int documents = 60;

void make_lots()
{
    const DMA variety = find_text(0, gbl->invix1[1], "ALF100");
    for (u16 n = 1; n <= 2 * lines; ++n) {
        const Record lot(rcalc(0, rec::lot::file));
        fdput(lot, rec::lot::number, 1, ("Z" + std::to_string(n)).c_str());
        fdput(lot, rec::lot::package, 1, "50LB");
        rlput(lot, rec::lot::variety, 1, variety);
        put_on_hand(1, lot, 1000 * 10000);
        put_cost(1, lot, 0, UnitPrice(20000));
        rcwrt(0, lot);
        follow_lot(1, nullptr, lot);
    }
    krt_commit();
}

void type_process(Clerk& clerk)
{
    clerk.press("clear");
    clerk.type("PR", 1, "I", "procflag");
    for (u16 line = 1; line <= lines; ++line) {
        clerk.type("IF", line, "ALF100.Z" + std::to_string(line), "inventory");
        clerk.type("QF", line, "1000000", "quantity");
        clerk.type("IT", line, "ALF100.Z" + std::to_string(lines + line), "inventory");
        clerk.type("QT", line, "1000000", "quantity");
    }
}

// Answers after how many ms its clerk goes on.
double file_process(Clerk& clerk)
{
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.show("P8001");  // waits until the other one is on file
    return accepted;
}

void sit_down_in(const fs::path& company, const std::function<void(Clerk&)>& work)
{
    open_company(company);
    answers.may = [](u32, int, int bits) { return bits != RIGHT_LIMITED; };
    Clerk clerk("conditioning", "PROCESS");
    work(clerk);
}

bool long_process(const fs::path& start)
{
    const auto rows = rows_written(start, [](const fs::path& company) {
        File file(company);
        sit_down_in(company, [&](Clerk& clerk) {
            for (int i = 0; i < documents; ++i) {
                type_process(clerk);
                file_process(clerk);
                krt_end_read();
                file.run(note_end);
            }
        });
    });
    const fs::path ours = start.parent_path() / "OURS.APL", floor = start.parent_path() / "FLOOR.APL";
    for (const fs::path& copy : {ours, floor}) fs::copy_file(start, copy);
    Floor bare(floor);
    std::vector<double> accepted;
    Times filing, alone;
    sit_down_in(ours, [&](Clerk& clerk) {
        for (const std::vector<Change>& document : rows) {
            type_process(clerk);
            filing.take([&] { accepted.push_back(file_process(clerk)); });
            alone.take([&] { bare.write(document); });
        }
    });
    std::printf("a process of %u lots in and %u out (at most 3 times its rows): its clerk goes on after %.1f ms\n",
                lines, lines, middle(accepted));
    return compare(filing, alone, rows.back().size()) <= 3;
}

}  // namespace

int main()
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company("plant", "SEED"), start = folder / "START.APL";
    wait_for(at_station([&] {
        open_company(start);
        make_lots();
    }));
    File(start).run("pragma wal_checkpoint(truncate)");
    const bool is_quick = holds([&] { return long_process(start); });
    fs::remove_all(folder);
    std::fflush(stdout);
    _exit(!is_quick);
}
