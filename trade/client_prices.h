// A line as the prices of one client see it: those of goods in a group follow from all lines that sell of it.
#pragma once
#include "priced_lines.h"

namespace trade
{
using namespace document;

struct ClientLine {
    const PriceQuestion& asked;
    const sales_pmt& columns;
    u16 line;
    DMA party;
    ctext usual_level;  // what stands on his lines where nobody has typed another one
    SoldGroups& groups;
};

}  // namespace trade
