// The screen of receipts.
#include "cashin.h"

using namespace trade::receipts;

namespace cashin
{

// Opens the receipt screen: once prepare succeeds, a Receipt begins with the shared prompts and
// those listed here.
static constexpr auto prompts = prompts_with({"DS:26", "AM:27+1", "DP:29", "DA:30+1", "NA:32+1", "IA:34+5"});
PROMPTS(prompts)

void ini()
{
    PWS* const pws = krt_pws();
    if (!prepare(pws, "CASHIN")) return;
    Receipt m(pws);
    begin(m, prompts);
}

}  // namespace cashin
