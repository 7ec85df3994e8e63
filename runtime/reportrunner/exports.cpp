// What a running job shows of itself, and the days that its selections count from.
#include "exports.h"
#include "screen.h"
#include "walk.h"
#include "rec/name.h"

namespace
{

// Keeps a status text and a page number up to date on a job's screen, works out calendar days for
// its selections, and finds records by what people type. Both screen texts go through show, which
// stores first and paints less often. Dates travel as day numbers: datefunc takes one apart with
// date_of and builds its answer with first_of or last_of. The find functions search the indexes of
// the database open on the calling thread; customers, vendors and employees are reached through a
// name record.
constexpr u32 value_alone = 0x2008;

// The prompts are looked up once a screen. A screen without one shows nothing.
void show(u16 PWS::*place, const char* label, ctext text)
{
    PWS* pws = krt_pws();
    if (!pws->screenMMD) return;
    // The number found is kept in the PWS, so later calls skip the lookup. A stored 0 is looked up
    // again by the next call; a stored 1 is not, and ends at the test below.
    if (!(pws->*place)) {
        const WithBits quiet(pws->G_5control, GC5_QUIET_LABELS);
        pws->*place = pmtlbl(label);
    }
    const u16 number = pws->*place;
    if (number < 2) return;
    fdputf(nullptr, number, 1, text);
    // Jobs call this for every record; a person reads ten changes a second at most.
    static thread_local u32 painted;
    // The text is in its field by now, so a skipped painting loses no data. Both prompts share
    // painted: a page number that comes 40 ms after a painted status is stored but not drawn. An
    // empty text does not wait, so a cleared prompt vanishes at once.
    const u32 now = timeGetTime();
    if (now - painted < 100 && !text.line().empty()) return;
    painted = now;
    const DrawingLock drawing(pws);  // the report and its print thread would give back each other's prompt
    const AtPrompt here(pws, number, 1);
    prompt(value_alone, number);
}

struct Date {
    int year, month;
};

Date date_of(u16 day)
{
    uchar text[9] = {};
    // The text is read as month, day and four-digit year: 03152024 gives year 2024, month 3.
    stodt2000(day, text);
    const auto digits = [&text](int from, int count) {
        int value = 0;
        for (int i = from; i < from + count; ++i) value = value * 10 + text[i] - '0';
        return value;
    };
    return {digits(4, 4), digits(0, 2)};
}

u16 first_of(int year, int month)
{
    // Month 13 is allowed and means January of the next year: 13 of 2024 becomes 1 of 2025.
    // last_of needs this for December.
    year += (month - 1) / 12;
    month = (month - 1) % 12 + 1;
    char text[16];
    std::snprintf(text, sizeof text, "%02d01%04d", month, year);
    return dttos(text);
}

// The day before the next month begins, so February needs no rule for leap years.
u16 last_of(int year, int month) { return u16(first_of(year, month + 1) - 1); }

}  // namespace

void put_status(ctext text) { show(&PWS::status_pmt, "!S", text); }
void put_pageno(ctext text) { show(&PWS::pageno_pmt, "!N", text); }

u16 datefunc(u16 operation, u16 day)
{
    enum {
        today = 1,
        month_start,
        month_end,
        last_month_start,
        last_month_end,
        year_start,
        year_end,
        in_30_days,
        last_year_start,
        last_year_end
    };
    if (operation == today) return gbl->G_sys_date;
    if (operation == in_30_days) return u16(day + 30);
    const Date date = date_of(day);
    const int before = date.month == 1 ? date.year - 1 : date.year,
              month_before = date.month == 1 ? 12 : date.month - 1;
    switch (operation) {
        case month_start:
            return first_of(date.year, date.month);
        case month_end:
            return last_of(date.year, date.month);
        case last_month_start:
            return first_of(before, month_before);
        case last_month_end:
            return last_of(before, month_before);
        case year_start:
            return first_of(date.year, 1);
        case year_end:
            return last_of(date.year, 12);
        case last_year_start:
            return first_of(date.year - 1, 1);
        case last_year_end:
            return last_of(date.year - 1, 12);
        default:
            return 0;
    }
}

void globalbase_vars(u16 item, uchar* buffer)
{
    constexpr u16 style_file = 23, user = 37;
    buffer[0] = 0;
    if (item == user) cpn(gbl->G_userID, buffer, sizeof gbl->G_userID - 1);
    if (item == style_file) {
        cpn(gbl->G_homedrive, buffer, 2);
        cpcat(259, buffer, gbl->G_kavpath, "STYLES.INI", nullptr);
    }
}

// ---- Addresses of records by what people call them; 0 = there is none

static DMA by_key(MMD* index, ctext text) { return find_text(get_thread_dbcur(), index, text); }

static DMA part_of_name(ctext id, u16 part)
{
    const u16 db = get_thread_dbcur();
    const Record name(rcredf(db, find_name(id), gbl->namefile[db]));
    return name ? rlget(name, part, 1) : 0;
}

DMA find_gl(ctext number) { return by_key(gbl->glix1[get_thread_dbcur()], number); }
DMA find_inv(ctext number) { return by_key(gbl->invix1[get_thread_dbcur()], number); }
DMA find_name(ctext id) { return by_key(gbl->nameix1[get_thread_dbcur()], id); }
DMA find_ar(ctext id) { return part_of_name(id, rec::name::customer); }
DMA find_ap(ctext id) { return part_of_name(id, rec::name::vendor); }
DMA find_emp(ctext id) { return part_of_name(id, rec::name::employee); }

static const krt_export table[] = {
    SERVICE(12, put_status), SERVICE(26, datefunc),  SERVICE(27, globalbase_vars), SERVICE(68, put_pageno),
    SERVICE(101, find_gl),   SERVICE(102, find_inv), SERVICE(103, find_name),      SERVICE(104, find_ap),
    SERVICE(105, find_ar),   SERVICE(106, find_emp), SERVICE(107, purge_listed),   SERVICE(34, put_work_row),
};
EXPORTS("reportrunner", 131, 131, table)
