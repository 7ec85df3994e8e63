// Receipts of the standard edition: screen CR.
#pragma once
#include "../../trade/receipts.h"

namespace cashin
{

void ini();

}  // namespace cashin
