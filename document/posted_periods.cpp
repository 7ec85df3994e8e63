// Closed months: outside the period a document is refused, or the user answers for it.
#include "posted.h"

namespace document
{

static bool is_in_period(u16 day)
{
    u16 end = 0;
    const u16 start = GetPeriodDates(&end);
    return day >= start && (!end || day <= end);
}

static bool periods_are_strict(const Posted& m)
{
    return gbl->G_environment & ENV_STRICT_PERIODS && !(gbl->G_modules[0] & MOD0_PERIODS_RELAXED) && !m.block.ChangeTJ;
}

bool is_closed(const Posted& m, u16 day) { return day < GetPeriodDates(nullptr) && periods_are_strict(m); }

bool period_allows(const Posted& m, u16 day, const char* what, const char* verb)
{
    if (is_in_period(day)) return true;
    const std::string text = std::string(what) + " is outside current period";
    if (periods_are_strict(m)) {
        message(MSGF_TIMED, text.c_str());
        return false;
    }
    return user_agrees((text + " - " + verb + " anyway").c_str());
}

bool Posted::period_allows_filing()
{
    const u16 day = dttos(text_of(pmt.p_DT));
    if (!block.entry || !is_in_period(day)) return period_allows(*this, day, "Document date", "file");
    return period_allows(*this, fixget<u16>(block.entry, rec::tj::date), "Original document date", "file");
}

}  // namespace document
