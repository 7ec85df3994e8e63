// What growers have brought on a contract, and the statements by which they were paid for it.
#pragma once
#include <set>
#include "deliveries.h"
#include "redrawing.h"
#include "seed_lines.h"

#pragma GCC visibility push(default)
namespace seed
{

enum PaidAs : u16 { harvest_advance = 1, second_advance, third_advance, members_settlement, others_settlement };
constexpr bool is_advance(u16 kind) { return kind < members_settlement; }

bool brings_crop(MMD* process);                          // it is a receiver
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

DMA brought_by(u16 dbcur, DMA receiver);          // whom that names; 0: nobody
std::string still_to_pay(u16 dbcur, DMA lot);     // who waits for money, or which bill is to come; empty: none
bool has_bill(u16 dbcur, DMA lot, DMA receiver);  // that says what it costs

// These loads, by their names, come into a lot no more by a document: numbers of the bills for them, and for their freight.
std::set<std::string> bills_left(u16 dbcur, DMA lot, const std::set<std::string>& loads, DMA document);
std::string tell_to_correct(const std::set<std::string>& bills);  // empty: there are none

struct GrowersStatement {
    DMA address, payee;
    u16 kind;
    i64 owed;                // cents
    DMA receiver;            // for whose loads alone it was made
    std::set<DMA> paid_for;  // receivers; of a settlement also what was charged on

    bool settles() const { return !is_advance(kind); }
};
// The last one first, without void ones. Of one payee, or of all.
std::vector<GrowersStatement> statements_on(u16 dbcur, MMD* contract, DMA payee = 0);

// What a payee has had for his part of what a receiver brought into a lot.
struct Had {
    i64 his = 0, billed = 0;  // in stock; of that, what bills pay
    i64 cost_left = 0;        // cents, of what it had cost when it came: no bill has taken that back
    u16 stated = 0;           // as which payment a statement has paid for it last; 0: none has
    u16 line = 0;             // the first one on its receiver
    i64 shares = 0;           // all that he has in it: of 10,000

    bool is_billed() const { return his && billed == his; }
    bool is_settled() const { return is_billed() || stated >= members_settlement; }
    i64 left(i64 whole) const { return whole - document::share(whole, billed, his); }  // that no bill pays
};
// On a contract. Who lists what is due asks this, who pays it, warns of it, or clears away what was brought.
class HadOn
{
public:
    HadOn(u16 dbcur, MMD* contract);
    HadOn(u16 dbcur, const Delivery& its);               // of a lot alone
    Had of(DMA payee, DMA receiver, DMA lot = 0) const;  // 0: into all lots
    // In stock, of all his parts: what no bill pays, nor a statement of that kind or a later one. 0: whatever was stated.
    i64 left(DMA payee, u16 since = 0) const;

    const std::vector<GrowersStatement> statements;
    bool has_bills = false;

private:
    explicit HadOn(std::vector<GrowersStatement> all);
    void add(const Delivery& its, DMA contract);
    u16 stated(DMA payee, DMA receiver) const;

    std::map<std::tuple<DMA, DMA, DMA>, Had> all_;  // by payee, receiver and lot
    std::map<std::pair<DMA, DMA>, u16> stated_;     // by payee and receiver
};
std::string numbers_of(u16 dbcur, std::span<const GrowersStatement> statements);  // for whoever is asked about them
// Those that have paid what a line of a bill would pay again: to its vendor, or to others, where it is for their part.
std::string statements_for(u16 dbcur, DMA lot, const Billed& more);
void put_paid_last(u16 dbcur, DMA payee, std::vector<Load>& loads);  // by his statements
i64 for_others(u16 dbcur, const Delivery& its, const Billed& bill);  // how much of it pays what is theirs
// What comes after a settlement counts when that is made anew. True: the clerk thought better of it.
bool leaves_as_settled(const std::string& numbers, const std::string& verb);

}  // namespace seed
#pragma GCC visibility pop
