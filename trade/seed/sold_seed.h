// Seed that is sold: what it is called and costs.
#pragma once
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

i64 cost_of(const SeedMove& sold);  // in cents, of what has left

std::string seed_text(u16 dbcur, const Seed& seed);  // "ALF100.A1"
std::string words_for(u16 dbcur, const Seed& seed);  // "Valley Green, ALFALFA"

bool lacks_lot(u16 dbcur, const Seed& seed);  // seed that stands in lots can't go without saying from which

// Prices of the lot, its master or the variety; a level has lines of its own, and they begin with a quantity.
struct SeedPrice {
    UnitPrice price = 0;
    Measure in;  // of what it is the price
    char taxable = 0;
    GL income{};              // both as they were agreed with it, or empty
    bool comes_back = false;  // it was sold so
    bool is_of_lot = false;   // and out of that very one
    i64 sold = 0;             // so many, in that measure
};
SeedPrice price_of(u16 dbcur, const Seed& seed, ctext level, i64 quantity, const Measure& in);

void follow_words(u16 dbcur, MMD* order, u16 line, DMA was);  // to the variety that stands there now
// To other varieties, as they take along what is on file.
void follow_lots(u16 dbcur, MMD* order, u16 varieties, u16 lots);

}  // namespace seed
#pragma GCC visibility pop
