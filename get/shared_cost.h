// What has come and left of an item whose goods all leave at one cost: their average, or what the last ones came for. Once
// a bill among them is corrected or ends, what has left since has cost what it would, had the bill been right at first.
#pragma once
#include "stock_lines.h"

class SharedCost
{
public:
    // A past that doesn't end in what is there is forgotten: what is there says how it came.
    SharedCost(MMD* item, const StockLines& stock, bool is_last);
    void store();

    __int128 worth() const;  // of what is there now; never negative while there is something
    i64 pieces() const;

    // Where the document had brought some before, they came when those did. True: others may have left at another cost.
    bool came(DMA by, i64 quantity, i64 unit, __int128 posted);
    // Again: at what it had cost, where it had left before.
    void left(i64 quantity, i64 unit, __int128 posted, bool is_exact, bool again = false);
    void take_away(DMA by, i64 quantity, i64 unit);  // what a bill that ends had brought
    // The same for what had come back from a customer. Answers who has told what it cost; none: nobody knows it.
    std::optional<DMA> take_return_away(i64 quantity, i64 unit);
    // Goods that had left are back. Answers who has told since what they had cost, and posted the difference.
    DMA come_back(i64 quantity, i64 unit, __int128 posted, bool from_vendor);
    // What all that left has cost by now. What is back would have cost something else only by another bill.
    void tell(DMA by, bool has_other_bill = true);
    DMA hand_over(DMA ended);      // to the last document that brought some; 0: there is none
    void take_over(DMA by);        // what those had told that have ended while nobody else was there
    void take_on(__int128 worth);  // of what was rounded
    i64 last_cost() const;         // what the newest came for
    i64 cost_by_now(i64 unit) const;  // of what had left at that

private:
    struct Past {
        i64 quantity, worth;  // negative when they left; worth as a cost times a quantity. 0: its place stays
        i64 unit;             // at which they came or left
        DMA by;
        bool is_exact;         // at its own price: a vendor's credit, a cost that somebody has typed
        bool is_back = false;  // from a customer: it costs what its sale does
        i64 by_now = unit;     // where a sale that is back had its place: what one would have cost there

        bool is_place() const { return !quantity && !by; }
        bool is_sale() const { return quantity < 0 || is_place(); }
        i64 cost_by_now() const
        {
            if (!quantity) return by_now;
            const __int128 more = worth - __int128(unit) * quantity;  // books know cents only
            return more <= one_cent && -more <= one_cent ? unit : divided(worth, quantity);
        }
    };
    void remember_bills(const StockLines& stock);
    void leave_average(Past& own, i64 paid);
    const Past* sale_at(size_t before, i64 unit) const;
    DMA last_to_bring(DMA but) const;

    MMD* item_;
    bool is_last_;
    std::vector<Past> past_;
};
