// Codes of lots, varieties, orders and contracts: RJT is a rejected lot.
#pragma once
#include "../../document/kept.h"

#pragma GCC visibility push(default)
namespace seed
{

// "REJECTED" would be filed as a word of the firm's own, and the lot go on being sold. True: not filed, and told.
bool refuses_words(document::Kept& m, u16 prompt);

// UNTREATED, NOT CERTIFIED, NONE: what a lot says of its treatment, coating or certificate is that it has none.
bool says_none(std::string_view words);

// Whoever begins the next lot or variety by its number, with one still on the screen, would give that one away for it.
void tell_number_changes();

}  // namespace seed
#pragma GCC visibility pop
