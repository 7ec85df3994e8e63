#include "later_costs.h"
#include "on_file.h"
#include "seed_lines.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/process.h"
#include "rec/seed_si.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;

// Who brings seed into a lot that has some changes nothing that was there. Money does, for what came before; so does what
// others have taken before it came. What goes back to its vendor leaves at what its lot costs, whatever he pays for it.
static bool changes_past(u16 dbcur, const SeedMove& move)
{
    if (move.stays || (move.quantity < 0 && move.of.slots == &seed_bought)) return true;
    const Record stock(move.quantity > 0 ? rcred(dbcur, stock_of(dbcur, move.seed)) : nullptr);
    return stock && fixget<i64>(stock, move.seed.lot ? rec::lot::on_hand : rec::variety::on_hand) < 0;
}

LaterCosts::LaterCosts(u16 dbcur, MMD* document, MMD* before, std::span<const SeedMove> now, bool comes_back)
    : dbcur_(dbcur), document_(document->MMD_RCD->RCD_mlDMA), before_(comes_back ? nullptr : before)
{
    for (const SeedMove& move : moves_of(before)) stock(move.seed);
    for (const SeedMove& move : now)
        if (move.seed.variety && (before || comes_back || changes_past(dbcur, move))) stock(move.seed);
    if (before_ && is_process(before_)) products_[document_][was] = Products(before_);
}

// Lots that the document names are locked by it before they move; those that were made of them are locked here, once it is
// written, and replayed until where the others stand.
LaterCosts::Stock& LaterCosts::stock(const Seed& seed)
{
    const DMA address = stock_of(dbcur_, seed);
    const auto [known, is_new] = stocks_.try_emplace(address, Stock{.seed = seed});
    Stock& stock = known->second;
    if (!is_new) return stock;
    Record record(is_written_ ? nullptr : rcred(dbcur_, address));
    if (is_written_ && !hold_other(dbcur_, address, record)) is_held_elsewhere_ = true;
    stock.is_counted = is_counted(record);
    if (!stock.is_counted) return stock;
    stock.worth = worth_of(dbcur_, record);
    each_turn(dbcur_, seed, is_written_ ? 0 : document_, is_written_ ? nullptr : before_,
              [&](const Turn& turn, const Heap& heap, bool is_own) {
                  add(turn, heap, {true, !is_own});
              });
    const Turn now = turn_;
    for (const auto& [turn, heaps] : turns_) {
        if (!is_written_ || now < turn) break;
        if (turn.stock == address) replay(turn, heaps);
    }
    turn_ = now;
    return stock;
}

void LaterCosts::add(const Turn& turn, const Heap& heap, Both<bool> counts)
{
    for (const size_t state : {was, is})
        if (counts[state]) turns_[turn][state] = turns_[turn][state] + heap;
}

// Processes that took seed at another cost than they say pass the difference on: now, or once seed comes that they took before.
void LaterCosts::replay(const Turn& turn, const Both<Heap>& heaps)
{
    turn_ = turn;
    Stock& stock = stocks_.at(turn.stock);
    std::map<Taker, Both<Worth>> more;
    for (const size_t state : {was, is})
        if (turn.comes)
            for (const auto& [by, cost] : stock.averages[state].come(heaps[state])) more[by][state] = cost;
        else if (heaps[state].quantity)
            more[turn.by][state] = stock.averages[state].take(heaps[state], turn.by, turn.is_typed);
    for (const auto& [by, costs] : more)
        if (by.process && costs != Both<Worth>{}) pass_on(stock, by, costs);
}

LaterCosts::Both<Products>& LaterCosts::products_of(DMA process)
{
    const auto [known, is_new] = products_.try_emplace(process);
    if (const Record record(is_new ? rcred(dbcur_, process) : nullptr); record) known->second.fill(Products(record));
    return known->second;
}

// A process took some seed at another cost than it says: its products cost so much more. What none of them takes is a cost.
void LaterCosts::pass_on(Stock& used, const Taker& by, const Both<Worth>& more)
{
    struct Part {
        Seed seed;
        Worth worth{};
    };
    std::map<Turn, Part> parts;  // by the change alone: documents of the journal say the rest
    Both<Worth> gone = more;
    for (const size_t state : {was, is})
        for (const auto& [product, part] :
             products_of(by.process)[state].shares_of(used.seed, by.line, as_made(dbcur_, used.seed, more[state]))) {
            // A product comes into its lot once. What is learned later of seed that it took before that came stands there
            // from then on.
            Turn its{product.when, true, stock_of(dbcur_, product.seed)};
            if (!(turn_ < its)) its.when = behind(turn_.when);
            if (its.stock == turn_.stock) {  // cleaned in its own lot: no document of the journal has ever said so
                gone[state] = gone[state] - part;
                if (its.when == product.when) turns_[its][state].worth = turns_[its][state].worth + part;
                continue;
            }
            Part& its_part = parts.try_emplace(its, Part{product.seed}).first->second;
            its_part.worth = state == is ? its_part.worth + part : its_part.worth - part;
        }
    post(used, by.process, {}, gone[was] - gone[is]);
    for (const auto& [turn, part] : parts) {
        if (part.worth == Worth{} || !stock(part.seed).is_counted) continue;
        add(turn, {0, part.worth}, {false, true});
        post(stock(part.seed), by.process, turn.when, part.worth);
    }
}

void LaterCosts::post(Stock& stock, DMA process, const When& came, const Worth& more)
{
    Worth& line = lines_[{stock.seed.variety, stock.seed.lot, process, came}];
    line = line + more;
    stock.posted = stock.posted + more;
}

bool LaterCosts::settle(MMD* document, bool ends)
{
    if (stocks_.empty()) return true;
    if (!ends && !rcwrt(dbcur_, document)) return false;
    is_written_ = true;
    for (const SeedMove& move : ends ? std::vector<SeedMove>() : moves_of(document))
        if (const auto known = stocks_.find(stock_of(dbcur_, move.seed));
            known != stocks_.end() && known->second.is_counted && (move.done.quantity || move.done.worth != Worth{}))
            for (const auto& [turn, heap] : turns_of(dbcur_, move, document)) add(turn, heap, {false, true});
    products_[document_][is] = ends || !is_process(document) ? Products() : Products(document);
    for (const auto& [turn, heaps] : turns_) replay(turn, heaps);
    if (is_held_elsewhere_) return false;
    for (auto& [address, stock] : stocks_) {
        const Record record(stock.is_counted ? rcred(dbcur_, address) : nullptr);
        if (!record) continue;
        const Heap before = stock.averages[was].all(), now = stock.averages[is].all();
        // Where lot and replay differed before, by cents or by a cost typed there, they still do. An empty lot is worth nothing.
        const Worth beside = now.quantity ? stock.worth - before.worth : Worth{};
        post(stock, 0, {}, now.worth + beside - worth_of(dbcur_, record) - stock.posted);
    }
    return std::ranges::none_of(lines_, [](const auto& line) { return sum(line.second); }) ||
           post_later(dbcur_, document, lines_);
}

}  // namespace seed
