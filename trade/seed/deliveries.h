// Seed that comes into a lot by receivers, and the bills whose lines name them. A receiver brings 100 pounds at 5.00, and 60 of
// them are billed at 6.00: that bill takes 300.00 back, and the lot is worth 560.00. Whichever is filed last sees to it that
//   what the receivers have brought = what the bills have taken back of it + what no bill is for yet.
// For which receivers a bill is stands on its line alone. As long as one lacks seed, whoever brings some is asked whether it is
// that: then his receiver is written there, too, when it is filed. A void one that is named there brings nothing.
#pragma once
#include <list>
#include <set>
#include "paid_loads.h"
#include "growers.h"
#include "rec/seed_pi.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Load {  // a line of a receiver
    DMA receiver = 0, contract = 0, lot = 0;
    u16 line = 0;
    When when;
    i64 quantity = 0, cents = 0;  // that it has brought, in stock: no cents for what was billed before
    i64 usual = 0;                // cents, at the cost that the receiver says
    GL against = {};              // account on which its cost waits for the bill
    bool is_anybodys = false;     // bags that nobody had ordered
    i64 his = 0;                  // part of the grower who was asked for
};

struct LoadPart {
    i64 quantity = 0, cents = 0;
};

// Letters of an invoice, or of a line, say what is different with it.
constexpr u32 f_not_here = 0x8000;
constexpr u32 f_received = 0x10000;  // by a receiver, and this is its bill, not one for freight
constexpr u32 receives_nothing = rec::seed_pi::f_hold | rec::seed_pi::f_unposted;
u32 flags_on(MMD* bill, u16 line);
bool waits(MMD* bill, u16 line);  // on hold: its seed comes later, and what that is worth comes with it

struct Billed {  // a line of a bill, for all the receivers that it names
    DMA bill = 0, vendor = 0;
    u16 line = 0;
    std::set<DMA> receivers = {};
    i64 quantity = 0;                     // in stock
    i64 for_others = 0;                   // of the quantity: pays the vendor for what is others' on the contract
    std::map<When, LoadPart> loads = {};  // how much of each, and what of its cost was taken back
    GL against = {};                      // account from which that was taken
    i64 came = 0, missing = 0;            // of the quantity

    i64 cents() const;
};

using BilledLines = std::map<u16, Billed>;  // by the line of one bill; lines for other seed are left out
BilledLines billed_on(u16 dbcur, MMD* bill);
void remember(MMD* bill, u16 line, const Billed& its);

struct Delivery {  // receivers and bills that belong together: the bills name them, or all came on one grower contract
    std::vector<GrowerShare> growers = {};
    std::vector<Load> loads = {};
    std::vector<Billed> bills = {};

    GL account() const;                    // on which what they cost waits for bills
    i64 missing() const;                   // that is billed and hasn't come
    std::optional<When> awaited() const;   // a load that is void, or the last one where more is billed than came
    i64 part(DMA payee, i64 whole) const;  // payee 0: what is no grower's on the contract
    i64 paid_by(const Billed& bill, DMA payee) const;
    std::vector<i64> unpaid(DMA payee) const;         // how much no bill pays of the payee's part of each load
    std::vector<LoadPart> unbilled(DMA payee) const;  // and what that costs
    std::vector<LoadPart> unbilled() const;           // what no bill pays of each load
    std::set<DMA> payees() const;
    i64 waiting() const;  // cents that loads have brought and no bill has taken back
    i64 waiting(const Load& load) const;
    bool is_billed() const;
    std::string numbers(u16 dbcur) const;  // of the bills
};

std::set<DMA> receivers_on(u16 dbcur, const std::string& numbers);  // "R8001, R8002", as a line of a bill names them
std::set<DMA> history_of(u16 dbcur, DMA stock);                     // documents that brought it, or told what it costs
// Bills for what receivers have brought into a lot: among years of other documents they are few.
std::set<DMA> bills_for(u16 dbcur, DMA stock);
bool is_like(i64 quantity, i64 other);  // one bag of so many may be missing
bool is_same(i64 quantity, i64 other);  // weighed on two scales
// Bags that nobody had ordered may be anybody's, or have no bill at all: only just as many, within two months, are the same.
bool is_same_bags(i64 quantity, u16 day, i64 other, u16 other_day);

struct Waiting {  // a line of a bill whose seed is missing
    DMA stock, bill;
    u16 line;
    When load;  // with which it was billed
};

class Deliveries  // of a lot
{
public:
    // typed: a document as it stands on the screen, not on file. Those lines will name it.
    Deliveries(u16 dbcur, DMA stock, DMA typed = 0, std::span<const Waiting> naming = {});
    Deliveries(const Deliveries&) = delete;
    std::list<Delivery> all;

    void take_back(Billed& typed);              // works out for which loads the line is, and adds it to the bills
    i64 to_bring(std::span<const Load> typed);  // adds loads of a receiver, and answers the cents that they bring
    // What is typed may belong to several: from then on they are one.
    Delivery& of(const Billed& line);
    Delivery& of(std::span<const Load> loads);
    std::vector<Load> unbilled(DMA vendor) const;  // loads that this vendor may bill. 0: anybody

private:
    Delivery& join(const std::set<DMA>& ties);
    std::set<DMA> ties_of(const Load& load);
    void add_loads(MMD* process);
    void add_bill(MMD* bill, DMA typed, std::span<const Waiting> naming);

    const u16 dbcur_;
    const DMA stock_;
    std::map<DMA, Delivery*> tied_;  // by what makes documents belong together: a receiver, or a grower contract
    struct Order {
        std::vector<GrowerShare> growers = {};
        std::set<DMA> vendors = {};
    };
    std::map<DMA, Order> orders_;
};

// Loads for which a bill of that day for so much may be: the one that is just as much, else the first ones.
std::vector<Load> loads_for(std::vector<Load> loads, i64 quantity, u16 day);

// Where seed was billed and hasn't come, or is void: just so much as is wanted, else most. Bills that name the receiver are
// left out.
Delivery missing_of(u16 dbcur, DMA lot, DMA without, const std::set<DMA>& vendors, i64 wanted, DMA receiver = 0);
// Asks whether a load is what was missing. Yes: these lines are to name it. Vendors: empty, if nobody knows whose it is.
std::vector<Waiting> agreed_rest(u16 dbcur, DMA lot, i64 quantity, const std::set<DMA>& vendors, DMA receiver);
// Writes it on those bills. False: another user has one, and was named.
bool name_receiver(u16 dbcur, std::span<const Waiting> lines, const std::string& number);

}  // namespace seed
#pragma GCC visibility pop
