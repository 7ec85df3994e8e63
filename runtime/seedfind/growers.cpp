// Prices and days from the company's settings: what growers get, what seed should cost, when a crop year ends.
#include "units.h"
#include "rec/company.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/variety.h"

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
    const Record record(rcredf(dbcur, variety, gbl->invfile[dbcur]));
    const i64 standard = record ? s8btd(fdget(record, rec::variety::standard_cost, 1)) : 0;
    put(cost, double(standard) / 10000);
    return standard != 0;
}

// ---- Days

u16 GetCropYear(u16 day, void*, void*)
{
    if (!day) return 0;
    const Record company(rcone(get_thread_dbcur(), rec::one::company));
    const std::string end(company ? ctext(fdget(company, rec::company::values, rec::company::l_allocation_end)).line()
                                  : "");
    const std::string date(ctext(stodt2000(day)).line());
    const u16 year = u16(std::stoi(date.substr(4)));
    return end.size() >= 4 && date.substr(0, 4) > end.substr(0, 4) ? u16(year + 1) : year;
}

struct Days {
    u16 first = 0, last = 0;
};

static std::string without_markup(std::string text)
{
    for (size_t begin; (begin = text.find("{{")) != text.npos;) {
        const size_t end = text.find("}}", begin);
        text.erase(begin, end == text.npos ? end : end + 2 - begin);
    }
    return text;
}

// "120126-121526", with "-" inside the dates, too.
static Days days_from_to(const std::string& text)
{
    for (size_t sign = text.find('-'); sign != text.npos; sign = text.find('-', sign + 1)) {
        const Days days{dttos(text.substr(0, sign).c_str()), dttos(text.substr(sign + 1).c_str())};
        if (days.first && days.last) return days;
    }
    return {};
}

static u16 month_begin(int year, int month)
{
    return dttos((std::string(month < 10 ? "0" : "") + std::to_string(month) + "01" + std::to_string(year)).c_str());
}

// Without a year it is the month that is still to come when the document is written.
static Days days_of_month(const std::string& text, u16 written_on)
{
    static constexpr const char* months[] = {"JANUARY", "FEBRUARY", "MARCH",     "APRIL",   "MAY",      "JUNE",
                                             "JULY",    "AUGUST",   "SEPTEMBER", "OCTOBER", "NOVEMBER", "DECEMBER"};
    const size_t letters = std::min(text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ"), text.size());
    if (letters < 3) return {};
    int month = 0;
    for (int i = 0; i < 12; ++i)
        if (std::string_view(months[i]).starts_with(text.substr(0, letters)) ||
            (i == 8 && text.substr(0, letters) == "SEPT"))
            month = i + 1;
    const size_t digits = text.find_first_of("0123456789", letters);
    if (!month || text.find_first_not_of(" .,-/'", letters) != digits) return {};
    int year = 0;
    if (digits != text.npos) {
        const std::string typed = text.substr(digits);
        if (typed.find_first_not_of("0123456789") != typed.npos || (typed.size() != 2 && typed.size() != 4)) return {};
        year = std::stoi(std::string(ctext(stodt2000(dttos(("0101" + typed).c_str()))).line()).substr(4));
    }
    const auto span = [month](int of) {
        return Days{month_begin(of, month), u16(month_begin(month == 12 ? of + 1 : of, month % 12 + 1) - 1)};
    };
    if (year) return span(year);
    year = std::stoi(std::string(ctext(stodt2000(written_on)).line()).substr(4));
    return span(year).last < written_on ? span(year + 1) : span(year);
}

u16 InterpretShipdte(u16 flags, u16 document_date, uchar* text, u16* from, u16* to, ctext)
{
    constexpr u16 has_markup = 2;
    std::string typed(ctext(text).line());
    if (flags & has_markup) typed = without_markup(typed);
    uchar line[100];
    cpn(typed.c_str(), line, 99);
    typed = reinterpret_cast<char*>(ucl(rmvtrl(rmvled(line))));
    const u16 today = document_date ? document_date : u16(gbl->G_sys_date);
    Days days;
    if (const u16 day = dttos(typed.c_str())) {
        days = {day, day};
        if (!(flags & has_markup)) stodt(day, text);
    }
    if (!days.first) days = days_from_to(typed);
    if (!days.first) days = days_of_month(typed, today);
    if (!days.first) days = {document_date, document_date};
    if (from) *from = days.first;
    if (to) *to = days.last;
    return days.first;
}
