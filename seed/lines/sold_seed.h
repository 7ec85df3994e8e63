// Seed that is sold: what it is called and costs, and the sales orders from which invoices ship it.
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

Measure ordered_in(MMD* order, u16 line);  // in which a sales order counts it
// Freight, fees and the like, by line: how many its invoices leave. One without a number is one.
std::vector<i64> left_to_charge(u16 dbcur, MMD* order);
// An order that is typed anew, and written, says the same. Who types less doesn't want the rest, or it was charged before.
void follow_charges(u16 dbcur, MMD* order);
// How much more of a variety went on a sales order than its lines had ordered, or without any for it.
i64 shipped_beyond(u16 dbcur, MMD* order, DMA variety, const Measure& in);
// Nothing of its seed is still to go, or of the work where it has none: then it closes, and opens again for what is ordered
// later. What the clerk has closed while some was open stays closed.
bool is_complete(MMD* order);
void follow_rest(MMD* order, bool was_complete);
// What is still to go of a sales order follows from the invoices that name it. "invoice" is one that is about to be
// written, or the address of one that no longer counts; "before" is what it had shipped until now. False: another user
// holds the order, and was named.
bool ship_from_order(u16 dbcur, DMA order, MMD* invoice, DMA gone, std::span<const SeedMove> before);
Record order_without(u16 dbcur, DMA order, MMD* invoice);  // as it would be, had that never been filed
// In the lots and varieties of its lines, while it stands.
bool list_committed(u16 dbcur, MMD* order, bool stands);
void follow_words(u16 dbcur, MMD* order, u16 line, DMA was);  // to the variety that stands there now
// To other varieties, as they take along what is on file.
void follow_lots(u16 dbcur, MMD* order, u16 varieties, u16 lots);
void touch_committed(Touched& t, u16 dbcur, DMA order);

}  // namespace seed
#pragma GCC visibility pop
