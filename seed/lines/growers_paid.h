// What growers have brought on a contract, and the statements by which they were paid for it.
#pragma once
#include <set>
#include "cost_runs.h"
#include "redrawing.h"
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

enum PaidAs : u16 { harvest_advance = 1, second_advance, third_advance, members_settlement, others_settlement };
constexpr bool is_advance(u16 kind) { return kind < members_settlement; }

bool brings_crop(MMD* process);                          // it is a receiver
bool was_weighed(u16 dbcur, DMA receiver);               // by the truck
std::vector<DMA> receivers_of(u16 dbcur, DMA contract);  // and what was done with the seed since; none that is void
Drawn loads_drawn(MMD* process);                         // what came by it; null: nothing
std::vector<SeedMove> loads_on(MMD* receiver, DMA contract);
// Receivers by which that seed, or what it was made of, has come on the contract already.
std::set<DMA> receivers_behind(u16 dbcur, DMA contract, std::span<const Seed> seeds);
// And those by which it has come once something was made of it, since the day on which it came as such.
std::set<DMA> receivers_after(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots);
// Numbers of the bills by which seed of these lots came on it: the grower's own, or a vendor's.
std::set<std::string> bills_with(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots);
// The order has counted a truck for seed that its bill had brought before.
bool was_counted_by_truck(u16 dbcur, DMA order, DMA stock, i64 quantity);

// Of what bills have brought into a load's lot, as much as no other receiver has named, nor this one on other lines (named).
// Vendors: empty, if nobody knows. Order: on which it comes, and no seed of a former one.
struct BilledAhead {
    std::set<std::string> bills;
    i64 quantity = 0;  // in stock
};
BilledAhead billed_ahead(u16 dbcur, const SeedMove& load, const std::set<DMA>& vendors, DMA receiver, i64 named = 0,
                         DMA order = 0, u16 load_day = 0);
std::set<std::string> receivers_billed_ahead(u16 dbcur, DMA lot);  // which have brought nothing by themselves
inline constexpr char came_with_bill[] =
    "S,T";  // codes of a load that is in stock already, and has its cost from there
inline constexpr char counted_with_bill[] = "S,T,U";  // and its order has counted it, too

// A load may be typed, and come with a warehouse's file, too. Number of the receiver that has brought one like this the other
// way, some days before or after it. Loads: all that come with it. Meant: how much of which lines stands for others by now.
using Meant = std::map<std::pair<DMA, u16>, i64>;
std::string came_otherwise(u16 dbcur, const SeedMove& load, std::span<const SeedMove> loads, u16 day, bool is_of_file,
                           DMA receiver, Meant& meant);

// Seed that came into a lot by a receiver, or a warehouse's file, before its bill. So may bags.
struct Unbilled {
    DMA receiver = 0, contract = 0;
    When load;
    i64 quantity = 0, cents = 0;                  // in stock, and what it had cost when it came
    GL against = {};                              // where that stands until then
    i64 usual = 0;                                // cents, at the cost that its receiver says
    std::map<std::string, i64> in_place_of = {};  // void ones: how much of each
    i64 came = 0;                                 // whoever has billed it
    bool is_named = false;                        // a bill was for it when that was filed
    bool is_anybodys = false;                     // bags that nobody had ordered
};
// Of which no other bill is, and this vendor's may be, or anybody's (0).
std::vector<Unbilled> unbilled_loads(u16 dbcur, DMA stock, DMA bill, DMA vendor);
DMA brought_by(u16 dbcur, DMA receiver);       // whom that names; 0: nobody
std::string still_to_pay(u16 dbcur, DMA lot);  // who waits for money, or which bill is to come; empty: none
// Which of them a bill of that day for so much may be for: the one that brought just that, or any.
std::span<Unbilled> loads_meant(std::vector<Unbilled>& loads, i64 quantity, u16 day);
std::vector<Unbilled> take_unbilled(std::vector<Unbilled>& loads, i64 quantity, u16 day);  // so much of them
// What a line of a bill was for when it was filed, and what that had cost when it came: the bill has taken that back.
struct BilledLoad {
    When load;
    i64 quantity, cents;
};
std::vector<BilledLoad> loads_on_bill(MMD* bill, u16 line);
void remember_loads(MMD* bill, u16 line, std::span<const Unbilled> received);
// How much of it pays the vendor for what is others' on the contract. Before: as it was filed last.
struct BillLine {
    MMD* bill;
    u16 line;  // 0 = none
};
void remember_others_billed(u16 dbcur, BillLine now, BillLine before, DMA vendor, std::span<const Unbilled> received);
// Who shares a contract and has billed all that is his leaves to the others just what theirs had cost when it came: also where
// he bills a little more, by his own scale, or trucks have come at several costs. Left: what no bill has taken, nor his down
// to this line.
struct OwnBill {
    DMA lot, address, vendor;
};
i64 part_unbilled(u16 dbcur, const OwnBill& bill, std::span<const Unbilled> loads);  // 0: nobody shares their contract
void leave_cost_to_others(u16 dbcur, const OwnBill& bill, std::span<const Unbilled> left, std::vector<Unbilled>& taken);
// So much of the same ones by now, also where their receivers are void. stands: the bill does, and what it has taken back of
// a load is just what that had cost, whatever else came by it since.
std::vector<Unbilled> take_billed(std::vector<Unbilled>& loads, i64 quantity, std::span<const BilledLoad> before,
                                  bool stands);

// Of what bills for received seed are for, as much as hasn't come. Without: a bill that is typed anew.
struct Missing {
    std::set<std::string> bills;    // their numbers
    std::vector<Unbilled> loads;    // of which it is missing
    i64 quantity = 0, waiting = 0;  // in stock; and what waits on lines of its own
    i64 awaited = 0;                // of loads whose receivers are void: that comes first
};
// A bill in kilos says a hundredth of a pound more than came.
constexpr bool is_rounding(i64 missing, i64 came) { return missing < std::min<i64>(one_piece, came / 1000); }
std::string name_of_rest(const When& load);  // that is still to come
Missing missing_of(u16 dbcur, DMA lot, DMA without, const std::set<DMA>& vendors);
// Whoever brings so much has said that it is just that. Vendors: empty, if nobody knows. receiver: on which all that comes is
// one load, and no other one than before; 0: none.
std::optional<Missing> agreed_rest(u16 dbcur, DMA lot, i64 quantity, const std::set<DMA>& vendors, DMA receiver);

// What bills have said of seed that came into a lot by a receiver: how much of it there is, and what it had cost when it came,
// which they have taken back. So much it brings, whatever is typed there by now.
struct Billed {
    struct Part {
        i64 quantity = 0, cents = 0;
        std::string load = {};  // of what is taken, with those that were billed: "90112/3 400000 90112/4 200000"
        std::string billed_as = {};
    };
    std::set<std::string> bills;  // their numbers; empty: it has none
    std::vector<Part> loads;      // on file
    i64 more = 0;                 // than these have brought
    std::vector<Part> awaited;    // since the receivers of these loads are void

    Part take(const std::string& load, i64 quantity, bool is_last);  // what of that one is billed by now
};
// Vendors: whose bills may be for it; empty, if nobody knows. Now: what its loads are to bring, by their names.
Billed billed_of(u16 dbcur, DMA lot, DMA receiver, const std::set<DMA>& vendors,
                 const std::map<std::string, i64>& now = {});

// These loads, by their names, come into a lot no more by a document: numbers of the bills for them, and for their freight.
std::set<std::string> bills_left(u16 dbcur, DMA lot, const std::set<std::string>& loads, DMA document);
std::string tell_to_correct(const std::set<std::string>& bills);  // empty: there are none

// How much of whose part of a load is paid by bills, so that no statement pays it.
struct BilledShare {
    DMA payee, receiver, lot;
    auto operator<=>(const BilledShare&) const = default;
};
class BilledShares
{
public:
    struct Part {  // in stock
        i64 billed, his;
        i64 cost = 0, taken_back = 0;  // cents, when it came; by his bills
        bool is_all() const { return billed == his; }
    };

    BilledShares(u16 dbcur, MMD* contract);
    i64 unpaid(const BilledShare& whose, i64 whole) const;         // of what is the whole load's, before it is shared
    i64 not_taken_back(const BilledShare& whose, i64 cost) const;  // alike, where that stood when it came
    bool has_all(DMA payee, MMD* receiver) const;                  // of what that brought on the contract

    std::map<BilledShare, Part> all;

private:
    DMA contract_;
};

struct GrowersStatement {
    DMA address, payee;
    u16 kind;
    i64 owed;                // cents
    DMA receiver;            // for whose loads alone it was made
    std::set<DMA> paid_for;  // receivers; of a settlement also what was charged on

    bool settles() const { return !is_advance(kind); }
};
std::vector<GrowersStatement> statements_on(u16 dbcur, MMD* contract);  // the last one first; void ones left out
std::set<DMA> receivers_paid(u16 dbcur, MMD* statement);
std::string numbers_of(u16 dbcur, std::span<const GrowersStatement> statements);  // for whoever is asked about them
// Those that have paid what a vendor's bill for these loads would pay again: to him, or to others, where it is for their part.
std::string statements_for(u16 dbcur, DMA vendor, std::span<const Unbilled> loads);
// What comes after a settlement counts when that is made anew. True: the clerk thought better of it.
bool leaves_as_settled(const std::string& numbers, const std::string& verb);

}  // namespace seed
#pragma GCC visibility pop
