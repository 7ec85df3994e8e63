// A long process of the plant, through its program on a company of its own: a hundred lots go in and a hundred come out.
// Beside it stands one SQLite transaction that writes the same rows.
#include "host.h"
#include "rec/lot.h"
#include "rec/variety.h"
#include "rows.h"
#include "seed.h"

// Times how long a process of a hundred lots takes to file, and how long a lot takes that many
// processes have made. main seeds one company in a process of its own, and the trials work on
// copies of it. long_process first records the rows that its documents write, then files the
// documents again beside a bare transaction with those rows. lot_of_many_processes has a fixed
// limit instead.
GBL* gbl = KRT_get_global();

namespace
{

constexpr u16 lines = 100;
constexpr int documents = 60;

void make_lots()
{
    const DMA variety = find_text(0, gbl->invix1[1], "ALF100");
    // Z1 to Z100 go into the process and Z101 to Z200 come out of it, so twice as many lots as
    // lines are needed.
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
    // Taken before the wait below, so the answer covers only the key press, while whoever times
    // the whole call measures until the document is on file.
    const double accepted = ms_since(begin);
    clerk.show("P8001");  // waits until the other one is on file
    return accepted;
}

void sit_down_in(const fs::path& company, const std::function<void(Clerk&)>& work)
{
    open_company(company);
    // Grants every right that is asked for except RIGHT_LIMITED.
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
                // Marks the end of a document among the rows, so that they come back divided by
                // document.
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
        // The program and the bare rows take turns, so a machine that slows down for a while slows
        // both. Typing stays outside the measure.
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

// Some was taken before it had come, and hundreds of processes have made more of it since: whoever asks what that costs
// looks for what was made of itself.
bool lot_of_many_processes(const fs::path& start)
{
    constexpr int processes = 300;
    const fs::path ours = start.parent_path() / "MANY.APL";
    fs::copy_file(start, ours);
    Times filing;
    sit_down_in(ours, [&](Clerk& clerk) {
        const auto make = [&](const char* from, const char* to) {
            clerk.press("clear");
            clerk.type("PR", 1, "1", "procflag");
            clerk.type("IF", 1, from, "inventory");
            clerk.type("QF", 1, "1000000", "quantity");
            clerk.type("IT", 1, to, "inventory");
            clerk.type("QT", 1, "1000000", "quantity");
            file_process(clerk);
        };
        // The order matters: Z1 is drawn on 30 times before the 300 processes that make more of
        // it, and only the five that draw on it afterwards are timed.
        for (int n = 0; n < 30; ++n) make("ALF100.Z1", "ALF100.Z2");
        for (int n = 0; n < processes; ++n) make("ALF100.Z3", "ALF100.Z1");
        // Typing is part of this measure, unlike in long_process, because make does both.
        for (int n = 0; n < 5; ++n) filing.take([&] { make("ALF100.Z1", "ALF100.Z3"); });
    });
    std::printf("a lot that was short once, made by %d processes: the next one after %.0f ms at work (at most 100)\n",
                processes, middle(filing.worked));
    return middle(filing.worked) <= 100;
}

}  // namespace

int main()
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    const fs::path folder = folder_with_company("plant", "SEED"), start = folder / "START.APL";
    // The company is filled in another process and waited for, so it is complete before anything
    // copies it.
    wait_for(at_station([&] {
        open_company(start);
        make_lots();
    }));
    // Moves what is still in the write-ahead log into the database, since the trials copy
    // START.APL alone.
    File(start).run("pragma wal_checkpoint(truncate)");
    const bool is_quick = holds([&] { return long_process(start); }),
               is_quick_for_many = holds([&] { return lot_of_many_processes(start); });
    fs::remove_all(folder);
    std::fflush(stdout);
    // The status is 0 only if both trials held. _exit does not flush stdout, hence the flush
    // before it.
    _exit(!(is_quick && is_quick_for_many));
}
