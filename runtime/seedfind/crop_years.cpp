// Crop years, and the ship dates by which orders count in them.
#include "crop_years.h"
#include <regex>
#include "day_texts.h"
#include "months.h"
#include "rec/ccontract.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"

u32 settings_age(u16 dbcur)
{
    const Record company(rcone(dbcur, rec::one::company));
    return company ? company->MMD_age : 0;
}

CropYears::CropYears(u16 dbcur) : dbcur_(dbcur)
{
    if (const Record company(rcone(dbcur, rec::one::company)); company)
        last_day_ = ctext(fdget(company, rec::company::values, rec::company::l_allocation_end)).line().substr(0, 4);
    current_ = of(gbl->G_sys_date);
}

u16 CropYears::of(u16 day) const
{
    if (!day) return 0;
    const std::string date(ctext(stodt2000(day)).line());
    return u16(year_of(day) + (last_day_.size() == 4 && date.substr(0, 4) > last_day_));
}

i32 CropYears::ahead(MMD* document, u16 line) const { return ahead(document, line, current_); }

i32 CropYears::ahead(MMD* document, u16 line, i32 year) const
{
    const u16 file = document->MMD_RCD->RCD_fl;
    const auto number = [document](int field) { return i32(sbtol(fdget(document, field, 1))); };
    const auto of_order = [&](int crop_year, int ship_date, u16 day, int number_field, u16 other) {
        if (const i32 typed = number(crop_year)) return typed - year;
        uchar text[100];
        cpn(fdget(document, ship_date, line), text, 99);
        const u16 ships =
            text[0] ? InterpretShipdte(0, day, text, nullptr, nullptr, fdget(document, number_field, 1)) : other;
        return i32(of(ships ? ships : day)) - year;
    };
    if (file == gbl->pofile[dbcur_])
        return of_order(rec::seed_po::crop_year, rec::seed_po::line_ship_date,
                        fixget<u16>(document, rec::seed_po::date), rec::seed_po::number,
                        dttos(fdget(document, rec::seed_po::ship_date, 1)));
    if (file == gbl->sofile[dbcur_])
        return of_order(rec::seed_so::crop_year, rec::seed_so::line_ship_date,
                        fixget<u16>(document, rec::seed_so::date), rec::seed_so::number,
                        fixget<u16>(document, rec::seed_so::ship_date));
    const i32 season = line ? line - 1 : 0;  // contracts have a line for each
    if (file == gbl->pcontfile[dbcur_]) {
        if (const u16 day = dttos(fdget(document, rec::pcontract::season, line))) return of(day) - year;
        const i32 seasons = fixget<u16>(document, rec::pcontract::seasons) + number(rec::pcontract::more_seasons);
        return season < seasons ? fixget<u16>(document, rec::pcontract::first_season) + season - year : 0;
    }
    if (file == gbl->scontfile[dbcur_])
        return season < fixget<u16>(document, rec::ccontract::seasons)
                   ? number(rec::ccontract::first_season) + season - year
                   : 0;
    return 0;
}

u16 GetCropYear(u16 day, void*, void*) { return CropYears(get_thread_dbcur()).of(day); }

int CompareCropYearToDocYear(int year, DMA address, MMD* document, int line)
{
    const u16 dbcur = get_thread_dbcur();
    const Record read(document || !address ? nullptr : rcred(dbcur, address));
    MMD* const found = document ? document : read.get();
    return found ? CropYears(dbcur).ahead(found, u16(line), year) : 0;
}

// ---- Ship dates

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

static int year_written(const std::string& digits)  // of two or four
{
    return year_of(dttos(("0101" + digits).c_str()));
}

static u16 day_at(int year, int month, int day)  // 0: there is none
{
    char text[16];
    snprintf(text, sizeof text, "%02d%02d%04d", month, day, year);
    const u16 found = dttos(text);
    return found && ctext(stodt2000(found)).line() == text ? found : u16(0);
}

// "0315", "3/15", "March 15", "15th of March 2027". Without a year it is the next one, unless it has just passed.
static u16 day_named(const std::string& text, u16 written_on)
{
    static const std::regex by_number(R"((\d{1,2})[/-](\d{1,2})|(\d\d)(\d\d))"),
        month_first(R"(([A-Z]+)\.? *(\d{1,2})(?:ST|ND|RD|TH)?(?:(?:, *| +)'?(\d{4}|\d\d))?)"),
        day_first(R"((\d{1,2})(?:ST|ND|RD|TH)?\.?(?: OF)?[ -]*([A-Z]+)(?:[ .,-]+'?(\d{4}|\d\d))?)");
    std::smatch part;
    int month = 0, day = 0;
    std::string year;
    if (std::regex_match(text, part, by_number))
        month = std::stoi(part[1].str() + part[3].str()), day = std::stoi(part[2].str() + part[4].str());
    else if (std::regex_match(text, part, month_first))
        month = month_named(part[1]), day = std::stoi(part[2]), year = part[3];
    else if (std::regex_match(text, part, day_first))
        month = month_named(part[2]), day = std::stoi(part[1]), year = part[3];
    if (!month) return 0;
    if (!year.empty()) return day_at(year_written(year), month, day);
    constexpr int just_passed = 30, until_leap_year = 8;
    for (int n = year_of(written_on) - 1, last = n + until_leap_year; n <= last; ++n)
        if (const u16 found = day_at(n, month, day); found + just_passed >= written_on) return found;
    return 0;
}

// Without a year it is the month that is still to come when the document is written.
static Days days_of_month(const std::string& text, u16 written_on)
{
    static const std::regex form(R"(([A-Z]+)\.?(?:[ .,]*(\d{4})|[ .,]*[-/'](\d{4}|\d\d))?)");
    std::smatch part;
    const int month = std::regex_match(text, part, form) ? month_named(part[1]) : 0;
    if (!month) return {};
    const auto span = [month](int year) {
        return Days{day_at(year, month, 1), u16(day_at(month == 12 ? year + 1 : year, month % 12 + 1, 1) - 1)};
    };
    if (const std::string year = part[2].str() + part[3].str(); !year.empty()) return span(year_written(year));
    const int year = year_of(written_on);
    return span(year).last < written_on ? span(year + 1) : span(year);
}

static Days days_in(const std::string& text, u16 written_on)
{
    const u16 date = dttos(text.c_str()), day = date ? date : day_named(text, written_on);
    return day ? Days{day, day} : days_of_month(text, written_on);
}

// "120126-121526", with "-" inside the dates, too; "3/1-3/15", "March 1-15", "March-April".
static Days days_from_to(const std::string& text, u16 written_on)
{
    const auto part = [&](size_t from, size_t to) {
        uchar line[100];
        cpn(text.substr(from, to - from).c_str(), line, 99);
        return std::string(reinterpret_cast<char*>(rmvtrl(rmvled(line))));
    };
    for (const bool has_years : {true, false})
        for (size_t sign = text.find('-'); sign != text.npos; sign = text.find('-', sign + 1)) {
            const std::string first = part(0, sign), last = part(sign + 1, text.size());
            if (has_years && !(dttos(first.c_str()) && dttos(last.c_str()))) continue;
            const Days begin = days_in(first, written_on);
            if (!begin.first) continue;
            const bool is_same_month = last.size() <= 2 && last.find_first_not_of("0123456789") == last.npos;
            const std::string month(ctext(stodt2000(begin.first)).line().substr(0, 2));
            const Days end = days_in(is_same_month ? month + "/" + last : last, begin.first);
            if (end.last >= begin.first) return {begin.first, end.last};
        }
    return {};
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
    Days days = days_in(typed, today);
    if (days.first && days.first == days.last && !(flags & has_markup)) stodt(days.first, text);
    if (!days.first) days = days_from_to(typed, today);
    if (!days.first) days = {document_date, document_date};
    if (from) *from = days.first;
    if (to) *to = days.last;
    return days.first;
}
