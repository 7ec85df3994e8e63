// Seed that comes into a lot by receivers, and the bills whose lines name them. Whichever of the two is filed last sees to it that
//   what the receivers have brought = what the bills have taken back of it + what no bill is for yet.
#pragma once
#include <list>
#include <set>
#include "paid_loads.h"
#include "growers.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Load {  // by a line of a receiver; what comes out of another process is one
    DMA receiver = 0, contract = 0, lot = 0;
    u16 line = 0;  // of the receiver
    When when;
    i64 quantity = 0, cents = 0;   // in stock, and what it has brought
    i64 usual = 0;                 // cents, at the cost that its receiver says
    GL against = {};               // where that waits for its bill
    std::string in_place_of = {};  // another one, that a bill names: "90112/3"
    bool is_anybodys = false;      // bags that nobody had ordered
    i64 his = 0;                   // of a grower who is asked for, what is his
};

struct Billed {  // by a line of a bill, for all the receivers together that it names
    DMA bill = 0, vendor = 0;
    std::set<DMA> receivers = {};
    std::set<When> names = {};         // of their loads, as it was filed
    i64 quantity = 0, for_others = 0;  // in stock; how much of it pays him for what is others' on the contract
    struct Part {
        i64 quantity = 0, cents = 0;
    };
    std::map<When, Part> loads = {};  // of each, and what it has taken back of what that had cost when it came
    GL against = {};
    i64 came = 0, missing = 0;  // of its quantity

    i64 cents() const;
    bool is_for(const Load& load) const;
};

using BilledLines = std::map<u16, Billed>;    // of a bill, those for received seed
BilledLines billed_on(u16 dbcur, MMD* bill);  // as they are filed
void remember(MMD* bill, u16 line, const Billed& its);

struct Delivery {  // what belongs together, since bills name it. So does all that comes on a grower contract.
    std::vector<GrowerShare> growers = {};  // of that
    std::vector<Load> loads = {};
    std::vector<Billed> bills = {};

    i64 came() const;
    i64 missing() const;   // of what is billed
    struct Awaited {       // of loads that are void
        std::string load;  // one of them
        i64 cents = 0;     // that bills have taken back
    };
    Awaited awaited() const;
    i64 part(DMA payee, i64 whole) const;  // 0: what is nobody's on the contract, or all where there is none
    std::vector<Billed::Part> unbilled(DMA payee) const;  // of his part of each load
    std::vector<Billed::Part> unbilled() const;           // of all
    std::set<DMA> payees() const;
    i64 taken_back() const;
    bool is_billed() const;                // all of it
    std::string numbers(u16 dbcur) const;  // of the bills
};

std::set<DMA> receivers_on(u16 dbcur, const std::string& numbers);  // "R8001, R8002", as a line of a bill names them
std::set<DMA> history_of(u16 dbcur, DMA stock, bool comes = false);
bool is_like(i64 quantity, i64 other);  // one bag of so many may be missing
bool is_same(i64 quantity, i64 other);  // by another scale
// Bags that nobody had ordered may be anybody's, or have no bill at all: only just as many, within two months, are the same.
bool is_same_bags(i64 quantity, u16 day, i64 other, u16 other_day);

class Deliveries
{
public:
    Deliveries(u16 dbcur, DMA stock, DMA without = 0);  // a document that is typed anew
    Deliveries(const Deliveries&) = delete;
    std::list<Delivery> all;

    void take_back(Billed& its);              // a line that is typed; it is there from then on
    i64 to_bring(std::span<const Load> own);  // cents, by a receiver that is typed; alike
    Delivery& of(const Billed& its);          // to which that belongs
    Delivery& of(std::span<const Load> own);
    std::vector<Load> unbilled(DMA vendor) const;  // that may be his, or anybody's (0)

private:
    Delivery& join(const std::set<std::string>& keys);
    std::set<std::string> keys_of(const Load& load);
    void add_loads(MMD* process);
    void add_bill(MMD* bill);

    const u16 dbcur_;
    const DMA stock_;
    std::map<std::string, Delivery*> places_;
    std::map<DMA, std::pair<std::vector<GrowerShare>, std::set<DMA>>> orders_;  // who shares it, and whose it is
};

// Which of them a bill of that day for so much may be for: the one that is just that, or the first ones.
std::vector<Load> loads_for(std::vector<Load> loads, i64 quantity, u16 day);

struct Missing {                                       // of what bills are for that belong together
    std::set<std::string> bills = {}, receivers = {};  // their numbers
    std::set<DMA> orders = {};
    std::string in_place_of = {};  // what comes now would come
    i64 quantity = 0;              // in stock
};
// Just so much, or the most. receiver: which their bills don't name.
Missing missing_of(u16 dbcur, DMA lot, DMA without, const std::set<DMA>& vendors, i64 wanted, DMA receiver = 0);
Missing waiting_for(u16 dbcur, DMA lot, DMA without, DMA vendor);  // on lines of its own
// Whoever brings so much has said that it is just that. Vendors: empty, if nobody knows.
std::optional<std::string> agreed_rest(u16 dbcur, DMA lot, i64 quantity, const std::set<DMA>& vendors, DMA receiver);

}  // namespace seed
#pragma GCC visibility pop
