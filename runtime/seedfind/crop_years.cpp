// Crop years, and the ship dates by which orders count in them.
#include "crop_years.h"
#include "rec/ccontract.h"
#include "rec/company.h"
#include "rec/one.h"
#include "rec/pcontract.h"
#include "rec/seed_po.h"
#include "rec/seed_so.h"

static i32 year_of(u16 day) { return std::stoi(std::string(ctext(stodt2000(day)).line()).substr(4)); }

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
