// Dates and times may be typed in part. What is missing of a date comes from the one typed last in the workspace.
#include "editing.h"
#include "far_days.h"
#include "own_attributes.h"

static int date_length(const Edit& e) { return e.f->max_chars && e.f->max_chars < 7 ? 6 : 8; }

static uchar* day_text(ushort day, uchar* text, int length)
{
    return length == 8 ? stodt2000(day, text) : stodt(day, text);
}

// The last date, or today, in the form of this field.
static std::string last_date(const Edit& e, int length)
{
    const std::string_view last = ctext(e.pws->l_date).line();
    const ushort day = last.length() >= 6 ? dttos(e.pws->l_date) : ushort(0);
    uchar text[10];
    std::string date = reinterpret_cast<char*>(day_text(day ? day : gbl->G_sys_date.load(), text, length));
    date.resize(size_t(length), '0');
    return date;
}

static void complete_digits(std::string& typed)
{
    if (typed.length() > 2 && typed.length() % 2 && typed.substr(0, 2) > "12") typed.insert(0, "0");
    if (typed.length() == 1) typed.insert(0, "0");
    if (typed.length() == 3 || typed.length() == 5) typed.insert(2, "0");
}

static bool is_day(const std::string& date)
{
    uchar text[10];
    const ushort day = dttos(date.c_str());
    return day && date == reinterpret_cast<char*>(day_text(day, text, int(date.length())));
}

// February 31 becomes the month's last day.
static bool mend_day(std::string& date)
{
    while (!is_day(date)) {
        int day = atoi(date.substr(2, 2).c_str());
        day = day > 31 ? 31 : day == 0 ? 1 : day - 1;
        if (day < 28) return false;
        date.replace(2, 2, std::to_string(day));
    }
    return true;
}

// The day that the document, or the line, has before this field; without a last one, that from which a list goes.
static u16 day_before(const Edit& e, u16 last)
{
    for (u16 i = e.is_prompt_line() ? e.pws->G_prompt : u16(0); i > 1;) {
        const prompt_c* p = e.pws->pmtrec[--i];
        const u64 kind = p ? p->action & fits_its_year : 0;
        const bool begins = !last || !kind || kind == PAH_DATED || kind == PAH_NEAR || kind == PAH_AHEAD;
        if (!p || !(p->action & PA_DATE) || !begins) continue;
        if (const u16 day = dttos(fdget(nullptr, i, p->lines > 1 ? e.pws->G_fldlin : u16(1)))) return day;
    }
    return last;
}

static u64 fitting_its_year(const Edit& e) { return u64(e.f->options2) << 32 & fits_its_year; }

// What a day without a year is for says which one it has: the first that is no more than so many days back from another.
static void take_fitting_year(const Edit& e, std::string& date)
{
    const u64 kind = fitting_its_year(e);
    if (!kind) return;
    const u16 today = gbl->G_sys_date, last = dttos(last_date(e, 8).c_str());
    u16 from = today;
    int year = 0, most_back = 0;
    const auto days_ahead = [&] {
        std::string day = date.replace(4, 4, std::to_string(year));
        return mend_day(day) ? dttos(day.c_str()) - from : 0;
    };
    const u16 first = kind == PAH_LISTED ? day_before(e, 0) : u16(0);
    const bool is_dated = kind == PAH_DATED || (kind == PAH_LISTED && !first);
    if (is_dated) {  // an old one may be typed, too, among others of its time
        constexpr int month = 31, half_a_year = 183;
        year = year_of(last);
        const int ahead = days_ahead();
        // Those of the next weeks follow December's, in December, too: January's rent is billed then.
        const bool goes_on = !is_far_from_today(last) && (kind == PAH_DATED || year < year_of(today));
        year += (goes_on && ahead <= month - 365) - (ahead > (kind == PAH_LISTED ? month : half_a_year));
    } else {
        if (kind == PAH_PAST) most_back = 366;
        if (kind == PAH_NEAR) from = last, most_back = 183;
        if (kind == PAH_AHEAD || kind == PAH_DUE) most_back = 61;
        if (kind == PAH_BEHIND || kind == PAH_DUE) from = day_before(e, last);
        if (first) from = first;
        year = year_of(from);
        const int ahead = days_ahead();
        year += (ahead < -most_back) - (ahead > 366 - most_back);
    }
    date.replace(4, 4, std::to_string(year));
}

// A day has the year of the date that was typed or passed last. 0104, typed over a day of last year or behind one, is a year
// ago.
bool tell_other_year(const Edit& e)
{
    const u16 day = dttos(e.f->value);
    if (e.is_high(PAH_PAST | PAH_BEHIND | PAH_AHEAD) || !day || !gbl->G_sys_date || !is_far_from_today(day) ||
        year_of(day) == year_of(gbl->G_sys_date))
        return false;
    errmsg(MSGF_BOX, ("?" + far_from_today(day)).c_str());
    return true;
}

bool complete_date(Edit& e, bool tells)
{
    std::string typed(ctext(e.f->value).line());
    if (typed.empty() || typed.length() > 8 || typed.find_first_not_of("0123456789") != typed.npos) return true;
    const int length = date_length(e);
    std::string date = last_date(e, length);
    complete_digits(typed);
    const bool lacks_year = typed.length() == 4;
    if (typed.length() == 6 && length == 8) {
        date.replace(4, 4, (typed[4] < '8' ? "20" : "19") + typed.substr(4));
        typed.resize(4);
    }
    if (typed.length() == 2)
        date.replace(2, 2, typed);
    else if (typed.length() > 5)
        date = typed;
    else
        date.replace(0, typed.length(), typed);
    if (lacks_year) take_fitting_year(e, date);
    const bool unchecked = date.length() == 8 && (e.pws->G_3control & GC3_DATES_UNCHECKED);
    if (!unchecked && !mend_day(date)) {
        if (tells) errmsg(MSGF_BOX, "?Date error");
        return false;
    }
    if (length == 6 && date.length() == 8) date.erase(4, 2);
    cpn(date.c_str(), e.f->value, 8);
    cpn(date.c_str(), e.pws->l_date, 9);
    settle(e);
    return true;
}

void complete_year(Edit& e)
{
    const std::string typed(ctext(e.f->value).line());
    if (typed.length() != 2 || typed.find_first_not_of("0123456789") != typed.npos) return;
    cpn(((typed[0] < '8' ? "20" : "19") + typed).c_str(), e.f->value, 4);
    settle(e);
}

// Minutes end at 59, and hours that have two places at 24, or at 12 with "A" or "P".
static bool is_time(const Edit& e)
{
    std::string digits(reinterpret_cast<char*>(e.f->value));
    const bool half = std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
    if (digits.length() < 3 || digits.length() > 4) return true;
    const int minutes = atoi(digits.substr(digits.length() - 2).c_str()), all = atoi(digits.c_str());
    return minutes < 60 && all <= (half ? 1259 : 2400);
}

// Hours and minutes fill their slots from the left: 730 becomes 0730.
bool complete_time(Edit& e, bool tells)
{
    uchar* value = e.f->value;
    const size_t digits = strspn(reinterpret_cast<char*>(value), "0123456789");
    const bool whole =
        e.at_right() || e.is_free_text() || digits == 0 || digits > 3 || e.f->max_chars < e.length() + 4 - int(digits);
    if (!whole) {
        std::string time(reinterpret_cast<char*>(value));
        if (digits != 2) time.insert(0, "0");
        if (digits < 3) time.insert(2, "00");
        cpn(time.c_str(), value, KEYENTRY_TEXT);
        settle(e);
    }
    if (is_time(e)) return true;
    if (tells) errmsg(MSGF_BOX, "?Time error");
    return false;
}
