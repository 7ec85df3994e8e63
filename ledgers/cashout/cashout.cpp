// The screen of checks.
#include "cashout.h"

using namespace trade::checks;

namespace cashout
{

using namespace trade;
using namespace trade::slots;

static constexpr Prompt prompts[] = {
    {"NO:10", &Prompts::p_NO, text(rec::cd::number)},
    {"DT", &Prompts::p_DT, entry_date()},
    {"NM:11", &Prompts::p_NM, entry_name()},
    {"FL", &Prompts::p_FL, status()},
    {"BV", &Prompts::p_BV},
    {"PC+4", &Prompts::p_PC},
    {"OO+1", &Prompts::p_OO, address(rec::cd::name_block)},
    {"CA+1", &Prompts::p_CA, amounts(rec::cd::cash_line, -1)},
    {"CT", &Prompts::p_CT},
    {"CC:16+5", &Prompts::p_CC, posted_account(rec::cd::cash_line)},
    {"MM:24", &Prompts::p_MM, text(rec::cd::memo)},
    {"IV", &Prompts::p_IV, text(rec::cd::interval)},
    {"DY", &Prompts::p_DY, numbers(rec::cd::day_of_month)},
    {"LI", &Prompts::p_LI, {As::text, Find::day, rec::cd::last_used}},
    {"RD", &Prompts::p_RD, {As::nothing, Find::fixed_day, rec::cd::reconciled_on}},
    {"QU:26", &Prompts::p_QU, numbers(rec::cd::quantity)},
    {"IN:27+1", &Prompts::p_IN, goods(rec::cd::item)},
    {"PI:29", &Prompts::p_PI, documents(rec::cd::document)},
    {"DS:30", &Prompts::p_DS, text(rec::cd::description)},
    {"AM:31+1", &Prompts::p_AM, amounts(rec::cd::line)},
    {"DP:33", &Prompts::p_DP, numbers(rec::cd::disc_percent)},
    {"DA:34+1", &Prompts::p_DA, amounts(rec::cd::disc_line, -1)},
    {"NA:36+1", &Prompts::p_NA, own()},
    {"IA:38+5", &Prompts::p_IA, posted_account(rec::cd::line)},
    {"DN+5", &Prompts::p_DN},
};
PROMPTS(prompts)

void ini()
{
    PWS* const pws = krt_pws();
    if (!prepare(pws, "CASHOUT")) return;
    Check m(pws);
    begin(m, prompts);
}

}  // namespace cashout
