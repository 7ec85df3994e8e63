#include "entries.h"

namespace partners
{

void pay_on_receipt() {}

}  // namespace partners
