// What has come and left of an item whose goods share one average cost. Once a bill among it is corrected or ends, all
// that left since has cost what it would have, had the bill never been mistyped.
#pragma once
#include "stock_lines.h"

class AverageCost
{
public:
    AverageCost(MMD* item, const StockLines& stock);  // a past that doesn't end in what is there is forgotten
    void store();

    __int128 worth() const;  // of what is there now; never negative while there is something
    i64 pieces() const;

    // Where the document had brought some before, they came when those did. True: others may have left at another cost.
    bool came(DMA by, i64 quantity, i64 unit, __int128 posted);
    void left(i64 quantity, i64 unit, __int128 posted, bool is_exact);
    bool take_away(DMA by, i64 quantity, i64 unit);  // what a bill that ends had brought; false: nobody knows it
    // Goods that had left are back. Answers who has told since what they had cost, and posted the difference.
    DMA come_back(i64 quantity, i64 unit, __int128 posted);
    void tell(DMA by);             // what all that left has cost by now
    DMA hand_over(DMA ended);      // to the last document that brought some; 0: there is none
    void take_on(__int128 worth);  // of what was rounded

private:
    struct Past {
        i64 quantity, worth;  // negative when they left; worth as a cost times a quantity
        i64 unit;             // at which they came or left
        DMA by;
        bool is_exact;  // a vendor's credit, which says its own price
    };
    DMA last_to_bring(DMA but) const;

    MMD* item_;
    std::vector<Past> past_;
};
