// Decimals of pay rates, and the company's wage codes.
#include "payroll.h"
#include "rec/morph.h"
#include "rec/screen.h"
#include "walk.h"

namespace document
{

int rate_decimals(MMD* company, u16 rate_prompt)
{
    uchar setting[100];
    get_pref(company, -1, "PAY_RATE_DECIMAL", setting);
    const u64 screen = action(rate_prompt);
    if (setting[0] == '3' || screen & PA_DECIMALS_3) return 3;
    return setting[0] == '4' || screen & PA_DECIMALS_4 ? 4 : 2;
}

void put_rate_decimals(PWS* pws, u16 prompt_number, int decimals, const char* picture)
{
    if (!on_screen(prompt_number)) return;
    constexpr u64 any = PA_DECIMALS_1 | PA_DECIMALS_2 | PA_DECIMALS_3 | PA_DECIMALS_4 | PA_DECIMALS_5;
    const u64 bits = (action(prompt_number) & ~any) | (decimals == 4 ? PA_DECIMALS_4 : PA_DECIMALS_3);
    uchar text[24];
    fdput(pws->screenMMD, rec::screen::action, prompt_number, s8dtb(i64(bits), text, 23));
    fdput(pws->screenMMD, rec::screen::picture, prompt_number, picture);
    const AtPrompt place(pws, prompt_number, pws->G_fldlin);
    pokescreenarrays(pws->screenMMD);
}

i64 in_rate_decimals(i64 cents, int decimals)
{
    for (; decimals > 2; --decimals) cents *= 10;
    return cents;
}

std::vector<WageCode> company_wage_codes(u16 dbcur)
{
    using namespace rec::morph;
    std::vector<WageCode> codes;
    Walk tables(dbcur, gbl->morphix1[dbcur], "WAGETABLE");
    for (const DMA address : tables) {
        const Record table(rcredf(dbcur, address, gbl->morphfile[dbcur]));
        if (!table || cmpb(fdget(table, name, 1), "WAGETABLE") != 0) continue;
        for (u16 line = 1; !is_blank(fdget(table, wage_code, line)); ++line)
            codes.push_back({text_in(table, wage_code, line), text_in(table, wage_text, line),
                             text_in(table, wage_comp, line), s8btd(fdget(table, wage_rate, line))});
        break;
    }
    return codes;
}

}  // namespace document
