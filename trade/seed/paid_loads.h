// Loads for which a bill pays that brings none itself: freight, what growers get, and seed that a receiver has brought.
#pragma once
#include <map>
#include <set>
#include <string>
#include <tuple>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// Seed costs what its lot does when a document is filed, whatever day stands on it: so that is the order in which it came.
struct When {
    DMA filed = 0;  // the document's address; of a load that was added to it, a later one. 0: from the beginning
    u16 line = 0;   // of a load
    u16 day = 0;    // may be corrected: it is the same seed
    auto operator<=>(const When& other) const { return order() <=> other.order(); }
    bool operator==(const When& other) const { return order() == other.order(); }

private:
    std::tuple<DMA, u16, u16> order() const { return {filed, line, filed ? u16(0) : day}; }
};
constexpr DMA being_filed = DMA(-1);  // after all others

using Came = std::map<When, i64>;                    // how much by which load, in whatever it is counted
When load_on(MMD* process, u16 line);                // all that comes out of others is one
std::string name_of_load(const When& load);          // wherever it stands by now
When load_named(const std::string& name, When own);  // own: without a name
Came by_load(const Came& came, i64 cents);           // shared out, to the last cent
// As bills, freight and growers' statements remember for which loads they are: how much of each, and for seed that was
// received, what that had cost when it came.
std::string came_text(const Came& came, const Came& costs = {});
Came loads_paid(MMD* bill, u16 line);
Came taken_back(MMD* bill, u16 line);
Came ran_by_load(MMD* bill, u16 line, i64 cents);  // of what that line brought

DMA stock_of(u16 dbcur, const Seed& seed);  // a lot, or bags and chemicals that stand in none
// All of it, until now; or that for which no bill has brought such costs yet. Below 0: for which one has.
Came came_to(u16 dbcur, const Seed& seed, const Worth& such = {});
Worth spread_like(i64 cents, const Worth& like);

std::string named(const std::set<std::string>& numbers);  // as many as a question has room for

}  // namespace seed
#pragma GCC visibility pop
