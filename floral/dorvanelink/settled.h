// Who gets what of a sale. It is worked out anew each time, as its documents are now. Who has had less gets the rest, and
// nothing else is remembered: whatever was corrected, bounced or made void counts as it stands.
#pragma once
#include "sales.h"

namespace partners
{

constexpr i64 whole = 1'000'000;  // 100 % of a discount
constexpr i64 few_cents = 11;     // rounding leaves less

struct CheckLine {
    std::string bill, words;                   // bill: or what the nursery has given back of one
    i64 amount = 0, short_by = 0, credit = 0;  // short_by: part of the amount that the customer did not pay
    std::string sale;                          // for which others get something, or of which something came back
    i64 given_back = 0;                        // by the nursery, on memos that come along with its bill
    std::string invoice;                       // the first one of the sale
    bool is_own_credit() const { return !bill.empty() && !sale.empty(); }  // of the nursery, on which we earn nothing
};
struct Due {
    DMA to;
    char step;  // N nursery, E what is left to us, C our commission, B broker, F freight
    CheckLine line;
};
struct Settled {
    std::string words;  // "order DV1001"
    std::vector<Due> due;
    i64 left = 0;  // of what customers have paid, when all others have theirs
    std::vector<std::string> errors;
    i64 to_put_back = 0;  // had been left to us, and is its customer's now
};

Settled settle(u16 dbcur, const Sale& sale);

}  // namespace partners
