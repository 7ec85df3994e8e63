// Closed months: outside the period a document is refused, or the user answers for it.
#include "posted.h"
#include "far_days.h"

namespace document
{

static bool is_in_period(u16 day)
{
    u16 end = 0;
    const u16 start = GetPeriodDates(&end);
    return day >= start && (!end || day <= end);
}

static bool periods_are_strict()
{
    return gbl->G_environment & ENV_STRICT_PERIODS && !(gbl->G_modules[0] & MOD0_PERIODS_RELAXED) &&
           !holds(rights::closed_periods, RIGHT_FULL);
}

// 1231 typed in January is next December, and 0105 in December last January.
void warn_of_year(PWS*, u16 day)
{
    if (!is_in_period(day) || !is_far_from_today(day)) return;
    message(MSGF_TIMED, far_from_today(day).c_str());
}

bool is_closed(u16 day) { return day < GetPeriodDates(nullptr) && periods_are_strict(); }

u16 today_in_period()
{
    u16 end = 0;
    const u16 start = GetPeriodDates(&end), today = std::max<u16>(gbl->G_sys_date, start);
    return end ? std::min(today, end) : today;
}

bool period_allows(u16 day, const char* what, const char* verb)
{
    if (is_in_period(day)) return true;
    const std::string text = std::string(what) + " is outside current period";
    if (periods_are_strict()) {
        message(MSGF_TIMED, text.c_str());
        return false;
    }
    return user_agrees((text + " - " + verb + " anyway").c_str());
}

bool day_allows_run(u16 day, const char* what, const char* verb)
{
    if (!is_in_period(day) || !is_far_from_today(day)) return period_allows(day, what, verb);
    return user_agrees((std::string(what) + " " + far_from_today(day) + " - " + verb + " anyway").c_str());
}

bool Posted::period_allows_filing()
{
    const u16 day = dttos(text_of(pmt.p_DT));
    if (!block.entry || !is_in_period(day)) return period_allows(day, "Document date", "file");
    return period_allows(fixget<u16>(block.entry, rec::tj::date), "Original document date", "file");
}

}  // namespace document
