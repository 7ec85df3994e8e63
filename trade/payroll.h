// What employees and their time tickets have alike: the decimals of pay rates, and the company's wage codes.
#pragma once
#include "../document/document.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

// Pay rates have 2, 3 or 4 decimals: as the company's setting says, else as the screen does.
int rate_decimals(MMD* company, u16 rate_prompt);
void put_rate_decimals(PWS* pws, u16 prompt, int decimals, const char* picture);  // 3 or 4; 2 are the screen's own
i64 in_rate_decimals(i64 cents, int decimals);
i64 in_other_decimals(i64 rate, int before, int now);

// Employees keep their rates in the decimals of the setting: it changes them along, or 18.50 an hour would be 0.185.
int rate_setting(MMD* company);
bool convert_pay_rates(u16 dbcur, int before, int now);  // false: told why not, and nothing may be filed
bool has_old_decimals(u16 dbcur, int setting);           // a screen that was opened before, with that one; told

// Who is paid for other days begins a new ticket; the last one is final.
DMA open_ticket_of(u16 dbcur, DMA name);

struct WageCode {
    std::string code, text, comp;
    i64 rate;  // cents
};
std::vector<WageCode> company_wage_codes(u16 dbcur);

}  // namespace trade
#pragma GCC visibility pop
