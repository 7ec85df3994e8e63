// How long a seed house waits for a variety among 20,000 with 200,000 lots, and for one that has 2,000 lots itself; how
// soon the clerk goes on after F10.
#include "rec/lot.h"
#include "rec/seed_so.h"
#include "rec/variety.h"
#include "station.h"

GBL* gbl = KRT_get_global();

namespace
{

DMA make_variety(const std::string& number)
{
    Record variety(rcalc(0, rec::variety::file));
    fdput(variety, rec::variety::number, 1, number.c_str());
    fdput(variety, rec::variety::kind, 1, "CLOVER");
    fdput(variety, rec::variety::package, 1, "50LB");
    return rcwrtd(0, variety.release());
}

void make_lots(DMA variety, const std::string& number, u16 count)
{
    std::vector<DMA> lots;
    for (u16 n = 1; n <= count; ++n) {
        Record lot(rcalc(0, rec::lot::file));
        fdput(lot, rec::lot::number, 1, (number + "-" + std::to_string(n)).c_str());
        fdput(lot, rec::lot::package, 1, "50LB");
        fdput(lot, rec::lot::sub_package, 1, "50LB:NORTH");
        fdput(lot, rec::lot::sub_quantity, 1, "1000000");
        fdput(lot, rec::lot::unit_cost, 1, "15000");
        fdput(lot, rec::lot::germination, 1, "9600");
        fixput<i64>(lot, rec::lot::on_hand, 1000000);
        rlput(lot, rec::lot::variety, 1, variety);
        lots.push_back(rcwrtd(0, lot.release()));
    }
    Record record(rcredl(0, variety));
    for (u16 n = 1; n <= count; ++n) rlput(record, rec::variety::lots, n, lots[n - 1u]);
    fixput<i64>(record, rec::variety::on_hand, i64(count) * 1000000);
    rcwrtd(0, record.release());
}

template <class Work>
double time(const Work& work)
{
    const Stopwatch begin;
    work();
    return begin.ms();
}

// One of all these lots, and one of a variety that has 2,000.
bool lots()
{
    Clerk clerk("lotbook", "LOT");
    const auto open = [&clerk](const char* variety, const char* number) {
        clerk.type("IN", 1, variety, "inventory");
        return time([&] { clerk.type("NM", 1, number, "number"); });
    };
    open("ALF100", "A1");
    clerk.press("clear");
    const double one = open("B110002", "B110002-5");
    const bool is_shown = clerk.text("OH") == "1000000";
    const double changing = time([&] { clerk.type("OH", 1, "900000", "calc_costs"); });
    const double filing = time([&] { clerk.press("file"); });
    const double many = open("MANY", "M-1500");  // waits for the one that is still being written
    const double filing_of_many = (clerk.type("OH", 1, "900000", "calc_costs"), time([&] { clerk.press("file"); }));
    const double written = open("MANY", "M-1501");
    std::printf(
        "a lot: opens in %.1f ms (at most 20), is changed in %.1f, filed in %.1f (at most 30)\n"
        "one of 2,000 lots: opens in %.1f ms (at most 20), filed in %.1f (at most 30), written after %.1f\n",
        one, changing, filing, many, filing_of_many, written);
    return is_shown && one <= 20 && filing <= 30 && many <= 20 && filing_of_many <= 30;
}

bool varieties(const fs::path& company)
{
    constexpr u32 on_file = 20'000;
    constexpr u16 lots_each = 10, very_many = 2000;
    open_company(company);
    for (u32 n = 0; n < on_file; ++n) {
        const std::string number = "B" + std::to_string(100000 + n);
        make_lots(make_variety(number), number, lots_each);
        if (n % 1000 == 0) krt_commit();
    }
    make_lots(make_variety("MANY"), "M", very_many);
    krt_commit();
    Clerk clerk("varietybook", "INVENTORY");
    clerk.type("NO", 1, "ALF100", "number");
    const double one = time([&] { clerk.type("NO", 1, "B110000", "number"); });
    const bool is_shown = !clerk.text("LT", lots_each).empty();
    const double many = time([&] { clerk.type("NO", 1, "MANY", "number"); });
    clerk.type("NO", 1, "B110001", "number");
    const double changing = time([&] { clerk.type("KD", 1, "ALFALFA", nullptr); });
    const double filing = time([&] { clerk.press("file"); });
    std::printf(
        "a variety of %u: opens in %.1f ms (at most 20), is changed in %.1f, filed in %.1f (at most 30)\n"
        "one with %u lots opens in %.1f ms (at most 100)\n",
        on_file, one, changing, filing, very_many, many);
    clerk.type("NO", 1, "B110000", "number");  // waits for the one that is still being written
    return lots() && is_shown && one <= 20 && many <= 100 && filing <= 30;
}

}  // namespace

int main() { run_trials("varieties_bench.work", "SEED", {varieties}); }
