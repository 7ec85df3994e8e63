// The screen of checks.
#include "cashout.h"

using namespace trade::checks;

namespace cashout
{

using namespace trade;
using namespace trade::slots;

// Opens the check screen once prepare succeeds. To the common check prompts it adds the memo, the
// interval, day of month and last use of a recurring check, and the item lines for goods bought.
static constexpr auto prompts = with_common(std::array{
    Prompt{"MM:24", &Prompts::p_MM, text(rec::cd::memo)}, Prompt{"IV", &Prompts::p_IV, once(text(rec::cd::interval))},
    Prompt{"DY", &Prompts::p_DY, once(numbers(rec::cd::day_of_month))},
    Prompt{"LI", &Prompts::p_LI, once({As::text, Find::day, rec::cd::last_used})},
    Prompt{"IN:27+1", &Prompts::p_IN, goods(rec::cd::item)}, Prompt{"DN+5", &Prompts::p_DN}});
PROMPTS(prompts)

void ini()
{
    PWS* const pws = krt_pws();
    if (!prepare(pws, "CASHOUT")) return;
    Check m(pws);
    begin(m, prompts);
}

}  // namespace cashout
