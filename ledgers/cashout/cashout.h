// Checks of the standard edition: screen CD.
#pragma once
#include "../../trade/checks.h"

namespace cashout
{

void ini();

}  // namespace cashout
