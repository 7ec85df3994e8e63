// The parts of a purchase of hay, which owes several names at once: farmers for their hay, truckers for hauling it. Each
// of them has an entry of his own in the journal, and is paid for that alone.
#pragma once
#include <map>
#include "layouts.h"
#include "../document/posted.h"

#pragma GCC visibility push(default)
namespace trade
{
using namespace document;

struct OwedPart {
    u16 line = 0;  // of the invoice
    bool is_hauling = false;
    u16 place = 0;    // of its entry among those of the invoice
    u16 payable = 0;  // the line of that entry which says what is owed
    DMA entry = 0, name = 0;
    i64 owed = 0, paid = 0;
};

bool owes_in_parts(u16 dbcur);                             // in the hay editions
bool has_entry_for_all(u16 dbcur, MMD* purchase);          // as those of all other editions
u16 charged_on(MMD* purchase, const OwedPart& part);       // the line of its entry which says what the hay is for
std::vector<OwedPart> parts_of(u16 dbcur, MMD* purchase);  // those that were posted, in their order
std::vector<OwedPart> parts_paid_by_checks(u16 dbcur, MMD* purchase);  // without what was paid at once

// What a line says. A load of hay without words is known by its ticket.
std::string words_of(MMD* document, const DocumentSlots& at, u16 line);

// What a name has got covers his parts in their order, and all of them when it is all that he is owed. The last one takes
// what is too much, so that it stays open.
void spread(std::vector<OwedPart>& parts, DMA name, i64 paid);
// The invoice, with what was paid on it, and its entries: paid ones are offered to nobody. False: it could not be
// written.
bool store_paid(u16 dbcur, MMD* purchase, std::span<const OwedPart> parts);

}  // namespace trade
#pragma GCC visibility pop
