// Orders that leave by fax or mail: to the customer, and to nurseries without a link.
#pragma once
#include "../../document/document.h"

namespace partners
{

// Where his notes ask for that, and the user agrees. Answers why something wasn't sent.
std::string send_to_customer(u16 dbcur, MMD* sales_order);
std::string fax_of(u16 dbcur, DMA nursery);  // empty: it gets none
void fax_to_nursery(u16 dbcur, const std::string& purchase_order, const std::string& fax);

}  // namespace partners
