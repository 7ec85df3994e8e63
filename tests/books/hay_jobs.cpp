// Hay that is bought for a customer's job, and billed to him.
#include "agreement.h"
#include "seed_day.h"
#include "rec/job.h"

namespace
{

constexpr const char* barn = "J201";

DMA job_on_file()
{
    DMA job = 0;
    each(rec::job::file, [&](DMA at, MMD* record) {
        if (line_of(record, rec::job::number) == barn) job = at;
    });
    return job;
}

// On lines of hay and hauling alike, but not on what is owed for them.
i64 posted_for(DMA job)
{
    i64 cents = 0;
    each(rec::tj::file, [&](DMA, MMD* entry) {
        const u16 flags = fixget<u16>(entry, rec::tj::flags);
        if (fixget<u16>(entry, rec::tj::kind) != rec::tj::k_purchase || flags & rec::tj::f_void) return;
        for (u16 line = 1; line <= rllin(entry, rec::tj::job); ++line)
            if (rlget(entry, rec::tj::job, line) == job) cents += s8btd(fdget(entry, rec::tj::amount, line));
    });
    return cents;
}

std::string buy_for_job(SeedDay& day, const char* program)
{
    Clerk& at = day.clerk(program, "PI");
    const std::string number = day.any_number(rec::item_pi::file, rec::item_pi::number);
    if (!job_on_file() || number.empty()) return "";
    at.show(number);
    const std::string account = std::string("6000+") + (day.chance(80) ? barn : "");
    if (day.chance(30))
        at.type("FC", 1, account, "account");
    else
        at.type("AC", u16(1 + day.any(3)), account, "account");
    at.press("file");
    return "has " + number + " charged to a job";
}

std::string bill(SeedDay& day)
{
    Clerk& at = day.clerk("job", "JOB");
    at.press("clear");
    at.type("NU", 1, barn, "number");
    if (!job_on_file()) {
        at.type("TI", 1, "Barn", nullptr);
        at.type("OW", 1, "DAIRY1", "names");
        at.press("file");
        return "opens a job";
    }
    at.press("LoadBillPage");
    i64 listed = 0;
    for (u16 line = 1; !at.text("BDT", line).empty(); ++line) listed += at.cents("BCS", line);
    if (const i64 posted = posted_for(job_on_file()); listed != posted)
        day.wrong("the job lists costs of " + std::to_string(listed) + ", posted are " + std::to_string(posted));
    for (u32 n = day.any(4); n; --n) at.click("BBL", u16(1 + day.any(6)), "ToggleBill");
    at.press("MakeSO");
    at.press("clear");
    return "bills the job";
}

const SeedMove buying(
    "jobs, charged", [](SeedDay& day) { return buy_for_job(day, "balebuy"); }, "hay");
const SeedMove buying_for_others(
    "jobs, charged", [](SeedDay& day) { return buy_for_job(day, "brokerbuy"); }, "haybroker");
const SeedMove billing("jobs, billed", bill, "hay"), billing_for_others("jobs, billed", bill, "haybroker");

}  // namespace
