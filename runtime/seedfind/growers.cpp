// Prices and days from the company's settings: what growers get, what seed should cost, when a crop year ends.
#include "units.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/variety.h"

// Answers what growers get and what seed should cost, mostly from named numbers in the settings of
// the current thread's company. Callers hand over pointers for the results, and a null one is
// skipped. GetStandardCost goes on from the settings to the variety's record, while
// GetSafflowerCleaning reckons from its arguments alone.
static double number_set(ctext key) { return sbtof(company_setting(get_thread_dbcur(), key).c_str()); }
static void put(double* place, double value)
{
    if (place) *place = value;
}

double GetContractPrice(DMA, u32, u16, ctext, double* price, DMA)
{
    put(price, 0);  // no company has a table: the contract's own price holds
    return 0;
}
void GetRetainsPercent(double* dichondra, double* other)
{
    put(dichondra, number_set("RETAINS DICHONDRA"));
    put(other, number_set("RETAINS"));
}
void GetEarlySignup(double* rate, double* second)
{
    put(rate, number_set("EARLY SIGNUP"));
    put(second, 0);
}
double GetZone(ctext zone) { return number_set(("ZONE" + std::string(zone.line())).c_str()); }
i32 get_halstro_grower_price(DMA, u16, u16, u16) { return 0; }

void GetSafflowerCleaning(i32* pounds, i32 moisture, i32 dockage, double* drying, double* scalping)
{
    constexpr i32 whole = 10000, dry = 800;  // hundredths of a per cent
    put(drying, 0);
    put(scalping, 0);
    // Both shares multiply, and moisture below dry earns nothing extra: 1000 pounds with moisture
    // 1000 and dockage 500 leave 9800 x 9500 of 10000 x 10000, which is 931 pounds.
    const i64 clean = i64(whole - std::clamp(dockage, 0, whole)) * (whole - std::clamp(moisture - dry, 0, whole));
    if (pounds) *pounds = i32(times(*pounds, {clean, i64(whole) * whole}).value_or(0));
}

u16 GetStandardCost(DMA variety, DMA lot, double* cost)
{
    const u16 dbcur = get_thread_dbcur();
    put(cost, 0);
    if (!company_setting(dbcur, "STANDARD COST").starts_with('Y')) return 0;
    if (const Record record(lot && !variety ? rcredf(dbcur, lot, gbl->lotfile[dbcur]) : nullptr); record)
        variety = rlget(record, rec::lot::variety, 1);
    Record record(rcredf(dbcur, variety, gbl->invfile[dbcur]));
    // A variety that has a master takes the master's standard cost, even where that is 0.
    if (const DMA master = record ? rlget(record, rec::variety::master, 1) : 0)
        record.reset(rcredf(dbcur, master, gbl->invfile[dbcur]));
    const i64 standard = record ? s8btd(fdget(record, rec::variety::standard_cost, 1)) : 0;
    // The record keeps four decimals: 12500 gives 1.25.
    put(cost, double(standard) / 10000);
    return standard != 0;
}
