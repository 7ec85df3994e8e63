// Which deliveries' freight a trucker's bill is for, and who has been paid for it: one answer, whether his bill is made with
// F7 or typed by hand.
#pragma once
#include "../../document/document.h"

namespace partners
{

struct Carried {
    DMA order, since;                // at the nursery; since: its first invoice
    std::vector<std::string> bills;  // of the nursery
    bool comes_again, has_truckers_bill;
    std::string check;  // by which a receipt has paid the freight, whoever got it
    bool is_open;       // he has brought it, and nobody has asked or got anything for that yet
};

// All that has come for the sale behind a nursery's order, as it concerns one trucker and the bill on the screen.
class Load
{
public:
    Load(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& shown);

    const Carried* on_shown() const;  // the nursery's bill, which may not be on file yet
    const Carried* last() const;      // of that order: one that is open, if there is any
    // What else the user says that he bills at once, of what came until then.
    std::vector<std::string> others(const Carried* own, const std::string& words = "") const;

private:
    const std::string shown_;
    DMA order_ = 0;
    std::vector<Carried> all_;
};

}  // namespace partners
