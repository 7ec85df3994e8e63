// What has happened on a sale so far: what its nurseries have sent, billed and given back, and what its customers have paid
// and taken back.
#pragma once
#include "settled.h"

namespace partners
{

struct Grower {
    DMA name;
    // Of what it has sent: at the sale's prices, as agreed with it, and of that for truckers, and for brokers, too.
    i64 cost = 0, agreed = 0, freight = 0, for_others = 0;
    i64 billed = 0, taken_off = 0;               // taken_off: as discounts, on the checks that it has had
    i64 gave_back = 0;                           // itself, off the checks for its bills
    i64 came_back = 0, taken = 0, refunded = 0;  // by customers: all, by receipt and by check
    i64 discount_back = 0, percent = 0;          // that they have had on it
    i64 discount = 0;                            // and on what stays with them
    bool has_truckers_bill = false, is_held = false;
    std::vector<CheckLine> bills{}, credits{};  // credits: of bills that are paid
    // What customers brought back, as far as the nursery has given it back itself.
    i64 covered() const { return std::min(came_back, gave_back); }
};

struct SoFar {
    Record order;                               // with what has gone of it; none: it was sold without
    bool is_known = true;                       // false: its order was deleted, and nobody knows whose goods these were
    std::string number, their_number, invoice;  // invoice: the first one
    std::string week;                           // of a standing order: that, too
    std::string words;                          // as checks tell of it
    std::vector<Grower> growers{};
    i64 received = 0;  // from customers, less what they have back
    std::vector<std::string> errors{};
};

SoFar so_far(u16 dbcur, const Sale& sale);

}  // namespace partners
