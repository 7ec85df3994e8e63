// What a trucker takes. Amounts are hundredths.
#pragma once
#include "../../document/document.h"

namespace partners
{

struct Rates {  // among the notes of his name: "CUBE=1.25, BOX=3"
    i64 cube = 0, bucket = 0, box = 0, surcharge = 0;
};
DMA trucker(u16 dbcur, ctext ship_via);  // 0 = nobody on file
Rates rates_of(const std::vector<std::string>& notes);
// "BUCKET", "BOX" or "24X12X12" in inches. What the trucker has no rate for is told in "missing".
i64 freight_of_box(const Rates& rates, const std::string& box, std::string& missing);
i64 product(i64 a, i64 b, i64 c);  // of three hundredths, whole: 2.50 x 1 x 2 is 5
// What somebody's services are booked to: his own account, or the company's on that line.
DMA account_of_services(u16 dbcur, DMA vendor, u16 company_line);

}  // namespace partners
