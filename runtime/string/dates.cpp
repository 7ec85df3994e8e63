// Day 1 is January 1, 1900; midnight is minute 1440, so that it is not taken for "no time".
#include "letters.h"
#include <chrono>

using namespace std::chrono;
// A date's number is its distance from this day, which leaves 0 for "no date". Sixteen bits reach
// to June 5, 2079.
static constexpr sys_days day_zero = sys_days(year(1899) / December / 31);

// Dates that don't exist, such as February 30, and those outside the range become 0.
static ushort day_number(year_month_day date)
{
    if (!date.ok()) return 0;
    auto days = (sys_days(date) - day_zero).count();
    return days < 1 || days > 65535 ? ushort(0) : ushort(days);
}

static year_month_day date_of(ushort day) { return year_month_day(day_zero + days(day)); }

static ushort day_number(int month, int day, int year_typed, bool two_digits)
{
    // 79 means 2079 and 80 means 1980.
    if (two_digits) year_typed += year_typed < 80 ? 2000 : 1900;
    return day_number(
        year_month_day(year(year_typed), std::chrono::month(unsigned(month)), std::chrono::day(unsigned(day))));
}

// Takes month, day and year, as in "3/5/24", "03-05-2024" or "030524"; anything else gives 0.
ushort dttos(ctext text)
{
    std::string_view line = text.line();
    while (!line.empty() && is_blank(uchar(line.front()))) line.remove_prefix(1);
    while (!line.empty() && is_blank(uchar(line.back()))) line.remove_suffix(1);

    int part[3] = {0, 0, 0}, digits[3] = {0, 0, 0}, n = 0;
    bool parted = line.find_first_of("/-") != line.npos;
    for (char c : line) {
        if (is_digit(uchar(c))) {
            // Without separators two digits fill the month and two the day, and the rest is the
            // year: "03052024" parts into 03, 05 and 2024.
            if (!parted && digits[n] == 2 && n < 2) ++n;
            part[n] = part[n] * 10 + (c - '0');
            if (++digits[n] > 4) return 0;
        } else if ((c == '/' || c == '-') && n < 2 && digits[n]) {
            // A separator needs digits before it, so "/5/24" is refused, and so is a third
            // separator.
            ++n;
        } else {
            return 0;
        }
    }
    if (n != 2 || digits[0] > 2 || digits[1] > 2 || (digits[2] != 2 && digits[2] != 4)) return 0;
    return day_number(part[0], part[1], part[2], digits[2] == 2);
}

// The text is month, day and year without separators, so buffer needs 9 bytes for a year of four
// digits. Day 0 gives an empty text.
static uchar* date_text(ushort day, uchar* buffer, int year_digits)
{
    if (!day) return put("", buffer, 8);
    year_month_day date = date_of(day);
    int year_shown = int(date.year());
    char text[24];
    snprintf(text, sizeof text, "%02u%02u%0*d", unsigned(date.month()), unsigned(date.day()), year_digits,
             year_digits == 2 ? year_shown % 100 : year_shown);
    return put(text, buffer, 8);
}

uchar* stodt(ushort day, uchar* buffer) { return date_text(day, buffer, 2); }

uchar* stodt2000(ushort day, uchar* buffer) { return date_text(day, buffer, 4); }

static ushort last_of_month(year_month_day date) { return day_number(date.year() / date.month() / last); }

// Keeps the day of the month where the target month has it, else takes that month's last day:
// January 31 and one month give the end of February.
static ushort add_months(ushort day, int n)
{
    year_month_day date = date_of(day);
    year_month target = date.year() / date.month() + months(n);
    year_month_day moved(target.year(), target.month(), date.day());
    return moved.ok() ? day_number(moved) : last_of_month(target / 1);
}

static ushort base_day(std::string_view name)
{
    ushort today = KRT_get_global()->G_sys_date;
    year_month_day date = date_of(today);
    if (name == "TODAY") return today;
    if (name == "BOM") return day_number(date.year() / date.month() / 1);
    if (name == "EOM") return last_of_month(date);
    if (name == "BOY") return day_number(date.year() / January / 1);
    if (name == "EOY") return day_number(date.year() / December / 31);
    // An unknown word is no date either, so it gives 0, which ends dtexptos with 0.
    return dttos(std::string(name).c_str());
}

// A base day followed by steps of sign, number and unit. On March 15, 2024, "BOM+1M-1" goes from
// March 1 to April 1 and back to March 31. A typed base takes slashes or bare digits, because the
// first + or - begins the steps.
ushort dtexptos(ctext expression)
{
    std::string text(expression.line());
    ucl(reinterpret_cast<uchar*>(text.data()));
    std::erase(text, ' ');
    if (!text.empty() && text[0] == '[') text.erase(0, 1);
    text.resize(std::min(text.find(']'), text.size()));

    size_t at = std::min(text.find_first_of("+-"), text.size());
    int day = base_day(std::string_view(text).substr(0, at));
    while (day && at < text.size()) {
        int direction = text[at] == '+' ? 1 : text[at] == '-' ? -1 : 0;
        // n stays below a million, so the products below fit an int. A digit beyond that is read
        // as the unit and refused.
        int n = 0;
        size_t digits = ++at;
        while (at < text.size() && is_digit(uchar(text[at])) && n < 100000) n = n * 10 + (text[at++] - '0');
        if (!direction || at == digits) return 0;
        // A missing unit means days; a sign here belongs to the next step.
        char unit = at < text.size() && text[at] != '+' && text[at] != '-' ? text[at++] : 'D';
        switch (unit) {
            case 'D':
                day += direction * n;
                break;
            case 'W':
                day += direction * n * 7;
                break;
            case 'M':
                day = add_months(ushort(day), direction * n);
                break;
            case 'Y':
                day = add_months(ushort(day), direction * n * 12);
                break;
            default:
                return 0;
        }
        // Checked after each step, because add_months takes 16 bits. A step out of the range gives
        // 0 even if a later one would lead back.
        if (day < 1 || day > 65535) return 0;
    }
    return ushort(day);
}

// Gives minutes, 0 for what is no time. "9", "930", "9:30p" and "P930" are all understood.
// Midnight is typed as "2400" or "12A"; "0000" gives 0.
ushort tmtos(ctext text)
{
    std::string time(text.line());
    ucl(reinterpret_cast<uchar*>(time.data()));
    std::erase(time, ' ');
    char half = 0;  // A, P
    if (!time.empty() && (time[0] == 'A' || time[0] == 'P')) half = time[0], time.erase(0, 1);
    // The M goes first, so that the A or P before it becomes the last character.
    if (!time.empty() && time.back() == 'M') time.pop_back();
    if (!time.empty() && (time.back() == 'A' || time.back() == 'P')) half = time.back(), time.pop_back();

    size_t colon = time.find(':');
    int hour, minute;
    std::string_view digits = time;
    auto number = [](std::string_view part) { return part.empty() ? 0 : atoi(std::string(part).c_str()); };
    if (colon != time.npos) {
        // One or two digits before the colon, exactly two after it.
        if (colon == 0 || colon > 2 || time.size() - colon != 3) return 0;
        hour = number(digits.substr(0, colon)), minute = number(digits.substr(colon + 1));
        time.erase(colon, 1);
    } else if (time.size() <= 2) {
        hour = number(digits), minute = 0;
    } else {
        hour = number(digits.substr(0, time.size() - 2)), minute = number(digits.substr(time.size() - 2));
    }
    // Only here is it checked that all characters are digits; the numbers worked out above don't
    // count until then.
    if (time.empty() || time.size() > 4 || time.find_first_not_of("0123456789") != time.npos) return 0;
    if (hour > 24 || minute > 59 || (hour == 24 && minute)) return 0;

    // "12A" becomes hour 24, minute 1440, but "1230A" becomes hour 0, minute 30. "930P" is 21 * 60
    // + 30 = 1290, and 12 at noon stays 12.
    if (half == 'A' && hour == 12) hour = minute ? 0 : 24;
    if (half == 'P' && hour < 12) hour += 12;
    return ushort(hour * 60 + minute);
}

uchar* stotm(ushort minutes, uchar* buffer)
{
    if (!minutes || minutes > 1440) return put("", buffer, 5);
    // 1440 comes back to hour 0 and is shown as "1200a"; 1290 is shown as "0930p".
    int hour = minutes / 60 % 24;
    char text[16];
    snprintf(text, sizeof text, "%02d%02d%c", hour % 12 ? hour % 12 : 12, minutes % 60, hour < 12 ? 'a' : 'p');
    return put(text, buffer, 5);
}
