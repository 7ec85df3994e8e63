// Dates and times may be typed in part. What is missing of a date comes from the one typed last in the workspace.
#include "editing.h"

// Completes a partly typed date, year or time in the field's value and checks it. complete_date
// lays the typed digits over a whole date from last_date, has mend_day test the result, then
// writes it to the field and to l_date, where the next short entry starts. Every change of the
// value is followed by settle(), which brings the display cursor in line.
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
    // An odd length lacks a zero in month or day. No month is 73, so 730 becomes 0730; 115 can
    // begin with month 11 and becomes 1105 further down. Once the length is even here, the later
    // steps leave it alone.
    if (typed.length() > 2 && typed.length() % 2 && typed.substr(0, 2) > "12") typed.insert(0, "0");
    if (typed.length() == 1) typed.insert(0, "0");
    if (typed.length() == 3 || typed.length() == 5) typed.insert(2, "0");
}

static bool is_day(const std::string& date)
{
    uchar text[10];
    const ushort day = dttos(date.c_str());
    // The date must come back unchanged from its day number, and day number 0 counts as no date.
    return day && date == reinterpret_cast<char*>(day_text(day, text, int(date.length())));
}

// February 31 becomes the month's last day.
static bool mend_day(std::string& date)
{
    while (!is_day(date)) {
        int day = atoi(date.substr(2, 2).c_str());
        day = day > 31 ? 31 : day == 0 ? 1 : day - 1;
        // Only days down to 28 are tried: 02312025 ends at 0228, while month 13 fails at 28 too
        // and is refused.
        if (day < 28) return false;
        date.replace(2, 2, std::to_string(day));
    }
    return true;
}

bool complete_date(Edit& e, bool tells)
{
    std::string typed(ctext(e.f->value).line());
    if (typed.empty() || typed.length() > 8 || typed.find_first_not_of("0123456789") != typed.npos) return true;
    const int length = date_length(e);
    std::string date = last_date(e, length);
    complete_digits(typed);
    if (typed.length() == 6 && length == 8) {
        // 073085 takes its year 1985 from here, 073079 would take 2079; the 0730 left in typed
        // then replaces month and day.
        date.replace(4, 4, (typed[4] < '8' ? "20" : "19") + typed.substr(4));
        typed.resize(4);
    }
    if (typed.length() == 2)
        date.replace(2, 2, typed);
    else if (typed.length() > 5)
        date = typed;
    else
        date.replace(0, typed.length(), typed);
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
    // Any sign that is no digit, not just a letter, sets the limit to 1259.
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
        // 7a is 07a by now and becomes 0700a; 11 becomes 1100.
        if (digits < 3) time.insert(2, "00");
        cpn(time.c_str(), value, KEYENTRY_TEXT);
        settle(e);
    }
    if (is_time(e)) return true;
    if (tells) errmsg(MSGF_BOX, "?Time error");
    return false;
}
