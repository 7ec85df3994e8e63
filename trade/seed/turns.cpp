#include "turns.h"
#include "seed_lines.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_si.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

bool is_counted(MMD* stock)
{
    const bool is_lot = stock && stock->MMD_RCD->RCD_fl == rec::lot::file;
    return stock && !is_never_stocked(stock) && (is_lot || !rllin(stock, rec::variety::lots));
}

bool is_process(MMD* document) { return document->MMD_RCD->RCD_fl == rec::process::file; }

std::vector<SeedMove> moves_of(MMD* document)
{
    if (!document) return {};
    if (!is_process(document))
        return seed_on(document, document->MMD_RCD->RCD_fl == rec::seed_si::file ? seed_sold : seed_bought);
    using namespace rec::process;
    if (fixget<u16>(document, status) & (f_commits_only | f_template | f_no_template)) return {};
    std::vector<SeedMove> moves = seed_on(document, seed_used);
    std::ranges::copy(seed_on(document, seed_made), std::back_inserter(moves));
    return moves;
}

Turns turns_of(u16 dbcur, MMD* document, const SeedMove& line)
{
    const DMA own = document->MMD_RCD->RCD_mlDMA, stock = stock_of(dbcur, line.seed);
    const Heap heap{line.done.quantity, line.done.worth};
    if (line.of.slots == &seed_booked && !is_blank(fdget(document, rec::seed_gj::moved, line.of.line))) {
        // An earlier correction. What came out of a process counts; what went in, or is gone, follows from the replay.
        const std::string load = text_in(document, rec::seed_gj::came_with, line.of.line);
        return load.empty() ? Turns() : Turns{{{load_named(load, {}), true, stock}, heap}};
    }
    if (line.of.slots == &seed_bought && !heap.quantity) {
        Turns turns;
        for (const auto& [load, cents] : ran_by_load(document, line.of.line, sum(heap.worth)))
            turns[{load.filed ? load : When(), true, stock}].worth += spread_like(cents, heap.worth);
        return turns.empty() ? Turns{{{{own}, true, stock}, heap}} : turns;
    }
    const bool is_used = line.of.slots == &seed_used;
    const When when = is_process(document) ? load_on(document, is_used ? u16(0) : line.of.line) : When{own};
    if (heap.quantity >= 0) return {{{when, true, stock}, heap}};
    const bool is_typed = is_used && !is_blank(fdget(document, rec::process::in_cost_typed, line.of.line));
    return {{{when, false, stock, {is_process(document) ? own : 0, line.of.line}, is_typed}, Heap() - heap}};
}

Turns all_turns(u16 dbcur, const Seed& seed, DMA document, MMD* as_it_was)
{
    Turns turns;
    const DMA address = stock_of(dbcur, seed);
    const Record stock(rcred(dbcur, address));
    if (!is_counted(stock)) return turns;
    Heap unexplained{fixget<i64>(stock, seed.lot ? rec::lot::on_hand : rec::variety::on_hand), worth_of(dbcur, stock)};
    const OnMove add = [&](const SeedMove& move, MMD* by) {
        if (stock_of(dbcur, move.seed) != address) return;
        unexplained -= {move.done.quantity, move.done.worth};
        for (const auto& [turn, heap] : turns_of(dbcur, by, move)) turns[turn] += heap;
    };
    each_move(dbcur, seed, [&](const SeedMove& move, MMD* by) {
        if (move.of.document != document) add(move, by);
    });
    for (const SeedMove& move : moves_of(as_it_was)) add(move, as_it_was);
    turns[{{}, true, address}] += unexplained;
    return turns;
}

}  // namespace seed
