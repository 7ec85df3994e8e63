// Document numbers, dates and the current period.
#include "bookcommon.h"
#include "rec/company.h"

// Raises the last group of digits; what stands around it and its leading zeros stay.
uchar* incdoc(uchar* number)
{
    const int size = lenstr(number);
    int last = size - 1;
    while (last >= 0 && (number[last] < '0' || number[last] > '9')) --last;
    if (last < 0) {
        number[size] = '1';
        number[size + 1] = 0;
        return number;
    }
    for (int i = last; i >= 0 && number[i] >= '0' && number[i] <= '9'; --i) {
        if (number[i] != '9') {
            ++number[i];
            return number;
        }
        number[i] = '0';
        if (i == 0 || number[i - 1] < '0' || number[i - 1] > '9') {
            std::memmove(number + i + 1, number + i, size_t(size - i + 1));
            number[i] = '1';
            return number;
        }
    }
    return number;
}

u16 check_date(ctext text)
{
    if (!*text) return 0;
    const u16 day = dttos(text);
    if (!day) {
        message(MSGF_TIMED, "Invalid date.");
        krt_pws()->G_control |= GC_STAY;
    }
    return day;
}

u16 GetPeriodDates(u16* end)
{
    const Record company(rcone(krt_pws()->G_dbapl, rec::one::company));
    if (end) *end = 0;
    if (!company) return 0;  // null would mean the screen
    if (end) *end = dttos(fdget(company, rec::company::values, rec::company::l_period_end));
    return dttos(fdget(company, rec::company::values, rec::company::l_period_start));
}

// The text tested last, so that a date is not warned about twice when its field is left.
static thread_local uchar tested_date[20];

static void warn_outside_period(const uchar* text)
{
    const u16 day = dttos(text);
    if (!day) return;
    u16 end = 0;
    const u16 start = GetPeriodDates(&end);
    if (day < start || (end && day > end)) message(MSGF_TIMED, "Date is outside current period");
}

void period_date(ctext text)
{
    cpn(text, tested_date, sizeof tested_date - 1);
    warn_outside_period(text);
}

void after_date(void)
{
    const PWS* pws = krt_pws();
    if (cmpb(pws->G_kout, tested_date) == 0) return;
    cpn(pws->G_kout, tested_date, sizeof tested_date - 1);
    warn_outside_period(pws->G_kout);
}

static std::tm now()
{
    const std::time_t seconds = _time64(nullptr);
    std::tm local{};
    localtime_r(&seconds, &local);
    return local;
}

u16 kav_date(void)
{
    const std::tm t = now();
    char text[40];
    std::snprintf(text, sizeof text, "%02d%02d%04d", t.tm_mon + 1, t.tm_mday, t.tm_year + 1900);
    return dttos(text);
}

// Midnight counts as 1440: 0 means "no time" wherever times are kept.
u16 kav_time(void)
{
    const std::tm t = now();
    const int minutes = t.tm_hour * 60 + t.tm_min;
    return u16(minutes ? minutes : 1440);
}

uchar* string_time(void)
{
    const u16 minutes = u16(kav_time() % 1440);
    const int hour = minutes / 60 % 12;
    uchar* out = krt_result_text();
    std::snprintf(reinterpret_cast<char*>(out), 12, "%d:%02d%c", hour ? hour : 12, minutes % 60,
                  minutes < 720 ? 'a' : 'p');
    return out;
}
