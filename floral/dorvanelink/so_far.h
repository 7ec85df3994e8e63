// What has happened on a sale so far: what its nurseries have sent, billed and given back, and what its customers have paid
// and taken back.
#pragma once
#include "settled.h"

namespace partners
{

struct Grower {
    DMA name;
    // Its flowers that have gone
    i64 cost = 0;        // at the sale's prices
    i64 agreed = 0;      // as agreed with the nursery, which pays others of it
    i64 freight = 0;     // of that, for truckers
    i64 for_others = 0;  // of that, for truckers and brokers
    // Its bills for them
    i64 billed = 0;
    i64 taken_off = 0;  // as discounts, on checks that it has had
    i64 gave_back = 0;  // on credit memos of its own, off the checks for its bills
    bool has_truckers_bill = false, is_held = false;
    std::vector<CheckLine> bills{}, credits{};  // credits: its memos that wait, though their bill is paid
    // Customers' credits for them
    i64 came_back = 0;
    i64 taken = 0;                       // of that, off their receipts
    i64 refunded = 0;                    // of that, by check
    i64 discount_back = 0, percent = 0;  // that they had had on it
    i64 discount = 0;                    // and have on what stays with them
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
