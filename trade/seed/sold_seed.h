// Seed that is sold: what it is called and costs, and the sales orders from which invoices ship it.
#pragma once
#include "seed_lines.h"
#include "../order_rest.h"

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
i64 gone_of(MMD* order, u16 line);         // with what went beyond it, and what nobody wants any more
// Nothing of its seed is still to go, or of the work where it has none: then it closes, and opens again for what is ordered
// later. What the clerk has closed while some was open stays closed.
bool is_complete(MMD* order);
void follow_rest(MMD* order, bool was_complete);
// An order keeps how much each invoice has of its lines. What this one had goes back, and its lines as they are now take the
// place. Null: it is new, or ends. False: another user holds the order, and was named.
bool ship_from_order(u16 dbcur, DMA order, MMD* before, MMD* now);
Record order_without(u16 dbcur, DMA order, MMD* invoice);  // as it would be, had that never been filed
// An order that is filed again keeps what has gone of each line. on_file: where that stood; 0: it is new.
void follow_shipped(u16 dbcur, MMD* before, MMD* order, const std::vector<u16>& on_file);
// What each invoice of the order has of seed that the order doesn't name. It counts once the order does.
trade::DrawnBy gone_unordered(u16 dbcur, MMD* order, const Seed& seed, const Measure& in);
// In the lots and varieties of its lines, while it stands.
bool list_committed(u16 dbcur, MMD* order, bool stands);
void follow_words(u16 dbcur, MMD* order, u16 line, DMA was);  // to the variety that stands there now
// To other varieties, as they take along what is on file.
void follow_lots(u16 dbcur, MMD* order, u16 varieties, u16 lots);
void touch_committed(Touched& t, u16 dbcur, DMA order);

}  // namespace seed
#pragma GCC visibility pop
