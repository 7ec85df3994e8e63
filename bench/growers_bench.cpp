// Five hundred growers with twenty deliveries each are settled in one go.
#include "host.h"
#include "day_texts.h"
#include "rec/process.h"
#include "rec/seed_pi.h"
#include "rec/seed_po.h"
#include "rec/variety.h"
#include "station.h"

GBL* gbl = KRT_get_global();

namespace
{

namespace po = rec::seed_po;
namespace ps = rec::process;

constexpr u32 growers = 500, deliveries = 20;

DMA numbered(MMD* index, const char* number) { return find_text(0, index, number); }

DMA another_grower(DMA like, u32 n)
{
    const Record own(rcred(0, like));
    Record name(rcalc(0, rec::name::file));
    fdput(name, rec::name::id, 1, ("Q" + std::to_string(1000 + n)).c_str());
    fdput(name, rec::name::full_name, 1, ("Grower " + std::to_string(n)).c_str());
    rlput(name, rec::name::vendor, 1, rlget(own, rec::name::vendor, 1));
    return rcwrtd(0, name.release());
}

void deliver(DMA contract, DMA variety, DMA lot, u32 n)
{
    Record receiver(rcalc(0, ps::file));
    fdput(receiver, ps::number, 1, ("Q" + std::to_string(100000 + n)).c_str());
    fdput(receiver, ps::codes, 1, "6,G,T");
    fixput<u16>(receiver, ps::status, ps::f_receiver);
    fixput<u16>(receiver, ps::date, u16(gbl->G_sys_date - 1 - n % deliveries));
    rlput(receiver, ps::contract, 1, contract);
    rlput(receiver, ps::out_variety, 1, variety);
    rlput(receiver, ps::out_lot, 1, lot);
    fdput(receiver, ps::out_quantity, 1, "10000000");
    fdput(receiver, ps::out_unit, 1, "L");
    fdput(receiver, ps::out_moved, 1, "10000000");
    rcwrtd(0, receiver.release());
}

void harvest()
{
    const DMA grower = find_name("GROW1"), variety = numbered(gbl->invix1[1], "ALF100");
    const Record seed(rcred(0, variety));
    const DMA lot = rlget(seed, rec::variety::lots, 1);
    for (u32 n = 0; n < growers; ++n) {
        Record contract(rcalc(0, po::file));
        fdput(contract, po::number, 1, ("Q" + std::to_string(1000 + n)).c_str());
        fdput(contract, po::codes, 1, "5");
        fdput(contract, po::crop_year, 1, std::to_string(year_of(gbl->G_sys_date)).c_str());
        rlput(contract, po::vendor, 1, another_grower(grower, n));
        fdput(contract, po::share, 1, "10000");
        fdput(contract, po::grower_flags, 1, "3");
        rlput(contract, po::variety, 1, variety);
        fdput(contract, po::unit, 1, "L");
        fdput(contract, po::unit_cost, 1, "21000");
        const DMA at = rcwrtd(0, contract.release());
        for (u32 load = 0; load < deliveries; ++load) deliver(at, variety, lot, n * deliveries + load);
        if (n % 50 == 0) krt_commit();
    }
    krt_commit();
}

bool settle(const fs::path& company)
{
    open_company(company);
    harvest();
    Clerk clerk("settleup", "LATER PAYMENTS");
    clerk.press("clear");
    const Stopwatch listing;
    clerk.press("list_due");
    const double listed = listing.ms();
    const Stopwatch paying;
    clerk.press("pay_due");
    const double paid = paying.ms();
    u32 settled = 0;
    for (Walk all(0, gbl->piix1[1]); const DMA address : all)
        settled += sbtol(fdget(Record(rcred(0, address)), rec::seed_pi::paid_as, 1)) == 4;
    std::printf("%u growers with %u deliveries each: listed in %.1f s, %u settled in %.1f s (at most 60)\n", growers,
                deliveries, listed / 1000, settled, paid / 1000);
    return settled == growers && paid <= 60'000;
}

}  // namespace

int main() { run_trials("growers", "SEED", {settle}); }
