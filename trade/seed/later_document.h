// What seed costs later, in a document of the journal that its cause lists. Freight of 100.00 comes for lot A1, of which a
// tenth is left; a half was cleaned, and is lot B1 by now:
//   A1  -50.00  went into P8001
//   B1   50.00  came out of P8001
//   A1  -40.00  is gone, and a cost of the day
#pragma once
#include "moving_average.h"
#include "paid_loads.h"

#pragma GCC visibility push(default)
namespace seed
{

struct LaterLine {
    DMA variety, lot;
    DMA process = 0;  // into which it went, or out of which it came; 0: it is gone
    When came = {};   // with which load; none: it went
    auto operator<=>(const LaterLine&) const = default;
};
using LaterLines = std::map<LaterLine, Worth>;  // what the lot is worth more

// Moves the lots, too. Who corrects something again corrects its document; corrected back, it has none. False: another user
// holds something, and was named.
bool post_later(u16 dbcur, MMD* cause, const LaterLines& more);
std::string later_documents(u16 dbcur, MMD* cause);  // " - J1003, J1004"

}  // namespace seed
#pragma GCC visibility pop
