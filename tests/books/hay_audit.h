// What must hold in the hay editions beside what holds in all books: stacks, and what each farmer and trucker is owed.
// Read from the records, without the programs that write them.
#pragma once
#include "agreement.h"

class HayAudit
{
public:
    HayAudit();  // what stands now is right
    std::string fault() const;

private:
    using Sums = std::map<DMA, i64>;
    static Sums hay_without_purchases(int slot);  // of stacks: bales or pounds
    static Sums owed_otherwise();                 // vendors' balances beside their open parts and loose money
    static Sums paid_otherwise();                 // invoices' paid amounts beside what live payments say
    static Sums contracts_otherwise();

    Sums bales_, pounds_, owed_, paid_, contracts_;
};
