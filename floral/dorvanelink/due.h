// What is due when a customer has paid.
#pragma once
#include "paid.h"
#include "settled.h"

namespace partners
{

struct AllDue {
    DMA customer = 0;
    std::vector<Due> lines{};
    std::vector<std::string> errors{}, notes{};  // notes: told with the checks
    i64 unassigned = 0;                          // what of the receipt is for no order and no invoice
    std::vector<DMA> payees(char step) const;
};
std::optional<AllDue> due_for(u16 dbcur, const std::string& receipt);  // none: it doesn't stand

// What is on a customer's account is his until he has bought something for it.
i64 unassigned_on(u16 dbcur, const Paid& receipt);

}  // namespace partners
