// The bill that a nursery's order brings along, as if the nursery had written it. One that was sent before has a bill
// already: that goes in the moment in which the new one comes.
#pragma once
#include "writers.h"

namespace partners
{

// Of an order at a nursery, for what is to be invoiced: one for the same goods takes their place. What of a standing order was
// invoiced is over.
std::vector<DMA> bills_to_come(u16 dbcur, DMA purchase_order, MMD* sale);

class NurseryBill
{
public:
    // Both may be filled anew meanwhile.
    NurseryBill(u16 dbcur, const Record& sale, SentOrder& order) : dbcur_(dbcur), sale_(sale), order_(order) {}

    // Earlier ones may be paid, or closed with their period. That is asked before the order changes: it says what they
    // were paid for. False, and told: they have to stay.
    bool may_come();
    bool file(bool has_messages);  // with those for the nursery. False, and told: nothing was filed

private:
    DMA purchase_order() const;
    std::vector<std::string> earlier() const;

    const u16 dbcur_;
    const Record& sale_;
    SentOrder& order_;
    std::vector<std::string> agreed_;  // of what the earlier ones ask before they go
    bool is_next_delivery_ = false;    // of a standing order: they stay
};

}  // namespace partners
