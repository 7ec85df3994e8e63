// Codes of lots, varieties, orders and contracts: RJT is a rejected lot.
#pragma once
#include "../../document/kept.h"

#pragma GCC visibility push(default)
namespace seed
{

// "REJECTED" would be filed as a word of the firm's own, and the lot go on being sold. True: not filed, and told.
bool refuses_words(document::Kept& m, u16 prompt);

}  // namespace seed
#pragma GCC visibility pop
