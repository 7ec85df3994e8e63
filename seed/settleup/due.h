// Who is to be paid for a crop year.
#pragma once
#include "statement.h"

namespace settleup
{

struct Due {
    DMA contract = 0, receiver = 0;  // the receiver only of a harvest advance
    Payee payee;
    std::vector<Delivery> deliveries;
    i64 value = 0, advanced = 0;
    Against charges;   // on which accounts he owes them
    i64 cleaning = 0;  // what has been charged in all, though he paid some of it by check
    i64 had = 0;       // for statements that are void now

    // Nobody can say yet what he gets: of an advance where no seed has a price, of a settlement where some has none.
    bool waits_for_price(u16 kind) const;
    i64 pounds() const;
    // What he gets now, of which that fraction is paid; what he owes us comes off that.
    i64 left(u16 kind, i64 fraction) const;
};
// By contract and payee, as the contracts stand; who has got this payment already is left out.
std::vector<Due> all_due(u16 dbcur, u16 crop_year, u16 kind);
// Statements that are still owed: their check is void, or nobody has written one. Growers had that payment as far as
// all_due knows. Nobody is owed what he hasn't brought. Of all crops: some wait for their money until the next year.
struct Unpaid {
    std::string to_pay, to_void;
    std::map<DMA, Unnamed> money;  // of who is owed them: what is left of it once it has paid them
};
Unpaid statements_unpaid(u16 dbcur);
// Receivers that came, or were corrected, when their growers had been settled with: no statement is for what they say.
std::string settled_without(u16 dbcur, u16 crop_year);
// Who is paid by bills for what has come, and so by no statement, with the receivers that brought it.
std::string paid_by_bills(u16 dbcur, u16 crop_year);
// Those with seed of a species for which their contract has no line, and so no price: nobody is paid for it.
std::string not_agreed_on(u16 dbcur, u16 crop_year);
// Those that came without one, before it was typed: with the contract on which such seed of the same grower may be.
std::string not_on_contract(u16 dbcur, u16 crop_year);
// Those with loads that were only listed as trucks came in: nothing has moved, nor is to be paid, until they are filed.
std::string not_filed_yet(u16 dbcur, u16 crop_year);
std::string still_full(u16 dbcur, u16 crop_year);  // trucks that nobody has weighed empty
// Somebody at the scale may file, or correct, a load while others are paid.
bool is_as_listed(u16 dbcur, const Due& due, u16 kind);
void fill_request(u16 dbcur, const Due& due, u16 kind, i64 fraction, MMD* request);

}  // namespace settleup
