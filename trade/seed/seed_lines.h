// Where a document keeps its seed, line by line, and what its lines do to lots and varieties.
#pragma once
#include <span>
#include "../../document/posted.h"
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

using document::Entry;
using document::Touched;

using ::seed_on;
using ::SeedSlots;
using ::store_seed;

void touch_seed(Touched& t, u16 dbcur, std::span<const SeedMove> lines);       // lots, and their varieties
void touch_seed(Touched& t, u16 dbcur, MMD* record, u16 varieties, u16 lots);  // of its relations; null: of prompts
bool is_as_much(const SeedMove& line, const SeedMove& old);                    // the same seed, as it is typed
// New lines take the place of the old ones. Those that are the same move nothing: a lot keeps what it costs.
bool exchange_seed(u16 dbcur, const std::vector<SeedMove>& before, std::vector<SeedMove>& now);
bool take_back_all(u16 dbcur, std::span<const SeedMove> lines);  // their document ends
bool repeat_all(u16 dbcur, std::span<const SeedMove> lines);     // it is no longer void
// Before either: some of its seed was deleted since, and the clerk thought better of it.
bool misses_seed(const document::Posted& m, document::Fate fate,
                 std::initializer_list<std::span<const SeedMove>> lines);
// What a document has brought into a lot, or taken from it at another cost, doesn't tell what it costs: that is what it
// did before, where there was any.
UnitPrice cost_without(u16 dbcur, std::span<const SeedMove> own, const Seed& seed, const Measure& wanted);
// Seed that has cost nothing yet: as its master lot, else as its variety usually does.
UnitPrice cost_of_others(u16 dbcur, const Seed& seed, const Measure& wanted);
// What one costs that is there. 0: nothing but freight was paid for it so far.
UnitPrice cost_paid(u16 dbcur, const Seed& seed, const Measure& wanted);
// Bags and chemicals are one element each of what they are made into; seed keeps its own.
Worth as_made(u16 dbcur, const Seed& used, const Worth& worth);
// What a process only promises stands in the lists of its lots and varieties: as it was, and as it is. Null: nothing.
bool list_promised(u16 dbcur, MMD* before, MMD* now, DMA process);
// The lot says which documents made it: with their day and words, each once.
bool in_history(u16 dbcur, DMA lot, DMA document, u16 day, const std::string& words, bool listed);

}  // namespace seed
#pragma GCC visibility pop
