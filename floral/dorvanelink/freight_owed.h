// Whether the freight of a sale's goods is paid, or still owed to a trucker: one answer, whether his bill is made with F7 or
// typed by hand.
#pragma once
#include "../../document/document.h"

namespace partners
{

// Of what a nursery has sent: in a week of a standing order, or for all of another one.
struct Freight {
    DMA order;                       // at the nursery
    u16 delivery;                    // its number
    std::vector<std::string> bills;  // the nursery's own
    bool has_truckers_bill;
    std::string check;  // by which a receipt has paid it; empty: none
    bool is_owed;       // to this trucker, who has brought the goods
};

class FreightOfSale
{
public:
    // bill: the one on the screen, which may not be on file yet.
    FreightOfSale(u16 dbcur, DMA trucker, const std::string& purchase_order, const std::string& bill);

    const Freight* of_bill() const;
    const Freight* of_order() const;  // of a standing one the last week that is still owed, or else the last one
    // The nurseries' bills for what else he has brought by then and is owed, if the user says that he bills that, too.
    std::vector<std::string> asked_with(const Freight* own, const std::string& words = "") const;

    bool is_weekly = false;

private:
    const std::string bill_;
    DMA order_ = 0;
    std::vector<Freight> all_;
};

}  // namespace partners
