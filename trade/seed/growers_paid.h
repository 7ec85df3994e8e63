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

bool brings_crop(MMD* process);                          // a receiver does
bool has_brought_crop(MMD* process);                     // and it is there
std::vector<DMA> receivers_of(u16 dbcur, DMA contract);  // also processes that name it; void ones are left out
Drawn loads_drawn(MMD* process);                         // what has come by it, by contract; null: nothing
std::vector<SeedMove> loads_on(MMD* receiver, DMA contract);
// Receivers by which seed, or what it was made of, has come on the contract already.
std::set<DMA> receivers_behind(u16 dbcur, DMA contract, std::span<const Seed> seeds);
// Receivers by which something came on the contract that was made of these lots, since a day for each.
std::set<DMA> receivers_after(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots);
// Numbers of bills by which seed of these lots came on the contract.
std::set<std::string> bills_with(u16 dbcur, DMA contract, const std::map<DMA, u16>& lots);

DMA brought_by(u16 dbcur, DMA receiver);          // the name on the receiver; 0: none
std::string still_to_pay(u16 dbcur, DMA lot);     // "No bill has come yet ..."; empty: all is paid
bool has_bill(u16 dbcur, DMA lot, DMA receiver);  // for what the receiver has brought into the lot

// Numbers of the bills for these loads, or for their freight, once the document brings them into the lot no more.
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

struct Had {                  // what a payee has had for his part of what a receiver brought into a lot
    i64 his = 0, billed = 0;  // in stock: his part, and what of it bills pay
    i64 cost_left = 0;        // cents that his part cost when it came, less what bills have taken back
    u16 stated = 0;           // the last kind of payment that a statement has made for it; 0: none
    u16 line = 0;             // the first one on the receiver
    i64 shares = 0;           // his, of 10,000

    bool is_billed() const { return his && billed == his; }
    bool is_settled() const { return is_billed() || stated >= members_settlement; }
    i64 left(i64 whole) const { return whole - document::share(whole, billed, his); }  // that no bill pays
};
// What growers have had for their loads on a contract. Whoever lists what is due asks this, pays it, warns of it, or clears
// away what was brought.
class HadOn
{
public:
    HadOn(u16 dbcur, MMD* contract);
    HadOn(u16 dbcur, const Delivery& its);               // on its contract, into its lot alone
    Had of(DMA payee, DMA receiver, DMA lot = 0) const;  // lot 0: into all lots
    // Of all his parts, in stock: what neither a bill pays, nor a statement of that kind or a later one. 0: bills alone count.
    i64 left(DMA payee, u16 kind = 0) const;

    const std::vector<GrowersStatement> statements;
    bool has_bills = false;

private:
    explicit HadOn(std::vector<GrowersStatement> all);
    void add(const Delivery& its, DMA contract);
    u16 stated(DMA payee, DMA receiver) const;

    std::map<std::tuple<DMA, DMA, DMA>, Had> all_;  // by payee, receiver and lot
    std::map<std::pair<DMA, DMA>, u16> stated_;     // by payee and receiver
};
std::string numbers_of(u16 dbcur, std::span<const GrowersStatement> statements);
// Numbers of statements that have paid, to the bill's vendor or to others, what this line of a bill would pay again.
std::string statements_for(u16 dbcur, DMA lot, const Billed& more);
void put_paid_last(u16 dbcur, DMA payee, std::vector<Load>& loads);  // those that his statements have paid
i64 for_others(u16 dbcur, const Delivery& its,
               const Billed& bill);  // how much of the bill pays what isn't its vendor's
// Asks whoever changes what growers were settled for. True: he thought better of it.
bool leaves_as_settled(const std::string& numbers, const std::string& verb);

}  // namespace seed
#pragma GCC visibility pop
