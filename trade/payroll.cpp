// Decimals of pay rates, and the company's wage codes.
#include "payroll.h"
#include "../document/links.h"
#include "rec/emp.h"
#include "rec/morph.h"
#include "rec/one.h"
#include "rec/screen.h"
#include "rec/tt.h"
#include "walk.h"

namespace trade
{

DMA open_ticket_of(u16 dbcur, DMA name)
{
    for (Walk his(dbcur, gbl->ttix1[dbcur], name); const DMA at : his) {
        const Record ticket(rcredf(dbcur, at, gbl->ttfile[dbcur]));
        if (ticket && !(fixget<u16>(ticket, rec::tt::status) & rec::tt::f_fi)) return at;
    }
    return 0;
}

int rate_setting(MMD* company)
{
    uchar setting[100];
    get_pref(company, -1, "PAY_RATE_DECIMAL", setting);
    return setting[0] == '3' ? 3 : setting[0] == '4' ? 4 : 2;
}

int rate_decimals(MMD* company, u16 rate_prompt)
{
    const int set = rate_setting(company);
    const u64 screen = action(rate_prompt);
    if (set == 3 || screen & PA_DECIMALS_3) return 3;
    return set == 4 || screen & PA_DECIMALS_4 ? 4 : 2;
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

i64 in_other_decimals(i64 rate, int before, int now)
{
    i64 power = 1;
    for (int i = std::min(before, now); i < std::max(before, now); ++i) power *= 10;
    return before < now ? rate * power : share(rate, 1, power);
}

bool convert_pay_rates(u16 dbcur, int before, int now)
{
    namespace emp = rec::emp;
    std::vector<DMA> employees;
    for (DMA at = before == now ? 0 : mlfirst(dbcur, gbl->empfile[dbcur]); at; at = mlget(dbcur, at))
        employees.push_back(at);
    for (const DMA address : employees) {
        Record employee;
        if (!hold_other(dbcur, address, employee)) return false;
        if (!employee) continue;
        for (const int place : {emp::pay_rate, emp::salary}) {
            const i64 rate = in_other_decimals(fixget<i32>(employee, place), before, now);
            if (rate != i32(rate)) {
                message(MSGF_NOTE | MSGF_LOG, "A salary has no room for so many decimals. Nothing was filed.");
                return false;
            }
            fixput<i32>(employee, place, i32(rate));
        }
        for (u16 line = 1; line <= fdlin(employee, emp::wage_rate); ++line) {
            const uchar* const rate = fdget(employee, emp::wage_rate, line);
            if (!is_blank(rate))
                fdput(employee, emp::wage_rate, line,
                      std::to_string(in_other_decimals(s8btd(rate), before, now)).c_str());
        }
        if (!rcwrt(dbcur, employee)) return false;
    }
    return true;
}

bool has_old_decimals(u16 dbcur, int setting)
{
    if (rate_setting(Record(rcone(dbcur, rec::one::company))) == setting) return false;
    message(MSGF_NOTE | MSGF_LOG,
            "Pay rates have other decimals now. Nothing was filed.\nLeave this screen and open it again.");
    return true;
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

}  // namespace trade
