// Where a document keeps its seed, line by line, and what its lines do to lots and varieties.
#pragma once
#include <span>
#include "../../document/kept.h"
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

using document::Touched;

struct SeedSlots {
    u16 variety, lot;
    int quantity, unit, package, cost, moved;  // moved: what each line did
    int sign;                                  // 1 where lines bring seed, -1 where they take it
    bool typed;                                // quantities with their point; else 4 implied decimals
};
void touch_seed(Touched& t, u16 dbcur, std::span<const SeedMove> lines);  // lots, and their varieties
// Line by line, with what it did. Lines that were imported did what they say, at the cost they say.
std::vector<SeedMove> seed_on(MMD* document, const SeedSlots& slots);
// Writes what each line did; its columns are the program's rows. One that moves nothing stands there without a quantity.
void store_seed(MMD* document, const SeedSlots& slots, std::span<const SeedMove> lines);
// New lines take the place of the old ones. Those that are the same move nothing: a lot keeps what it costs.
bool exchange_seed(u16 dbcur, const std::vector<SeedMove>& before, std::vector<SeedMove>& now);
bool take_back_all(u16 dbcur, std::span<const SeedMove> lines);  // their document ends
bool repeat_all(u16 dbcur, std::span<const SeedMove> lines);     // it is no longer void
// The lot says which documents made it: with their day and words, each once.
bool in_history(u16 dbcur, DMA lot, DMA document, u16 day, const std::string& words, bool listed);

}  // namespace seed
#pragma GCC visibility pop
