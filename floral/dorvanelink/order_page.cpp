#include "terminals.h"

namespace partners
{

void import_order_page(u16) {}

}  // namespace partners
