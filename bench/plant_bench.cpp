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

struct Took {
    double accepted, written;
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
    const Clock::time_point begin = Clock::now();
    clerk.press("file");
    const double accepted = ms_since(begin);
    clerk.show("P8001");  // waits until the other one is on file
    return {accepted, ms_since(begin)};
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
                file_process(clerk);
                krt_end_read();
                file.run(note_end);
            }
        });
    });
    const fs::path ours = start.parent_path() / "OURS.APL", floor = start.parent_path() / "FLOOR.APL";
    for (const fs::path& copy : {ours, floor}) fs::copy_file(start, copy);
    Floor bare(floor);
    std::vector<double> accepted, written, alone;
    sit_down_in(ours, [&](Clerk& clerk) {
        for (const std::vector<Change>& document : rows) {
            const Took took = file_process(clerk);
            accepted.push_back(took.accepted);
            written.push_back(took.written);
            alone.push_back(bare.time(document));
        }
    });
    const double ratio = middle(written) / middle(alone);
    std::printf(
        "a process of %u lots in and %u out: its clerk goes on after %.1f ms, it is on file after %.1f;\n"
        "its %zu rows alone: %.1f ms, %.2f times (at most 3)\n",
        lines, lines, middle(accepted), middle(written), rows.back().size(), middle(alone), ratio);
    return ratio <= 3;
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
