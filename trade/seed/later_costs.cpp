#include "later_costs.h"
#include "on_file.h"
#include "seed_lines.h"
#include "rec/lot.h"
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
    : dbcur_(dbcur), address_(document->MMD_RCD->RCD_mlDMA), document_(comes_back ? nullptr : before)
{
    for (const SeedMove& move : moves_of(before)) stock(move.seed);
    for (const SeedMove& move : now)
        if (move.seed.variety && (before || comes_back || changes_past(dbcur, move))) stock(move.seed);
}

// Lots that the document names are locked by it before they move; those that were made of them are locked here, during the
// replay, and catch up with the others.
LaterCosts::Stock& LaterCosts::stock(const Seed& seed)
{
    const DMA address = stock_of(dbcur_, seed);
    const auto [known, is_new] = stocks_.try_emplace(address, Stock{.seed = seed});
    Stock& stock = known->second;
    if (!is_new) return stock;
    Record record(turn_ ? nullptr : rcred(dbcur_, address));
    if (turn_ && !hold_other(dbcur_, address, record)) is_held_elsewhere_ = true;
    stock.is_counted = is_counted(record);
    if (!stock.is_counted) return stock;
    stock.worth = worth_of(dbcur_, record);
    const Turns turns = all_turns(dbcur_, seed, address_, document_);
    for (const auto& [turn, heap] : turns) turns_[turn].fill(heap);
    const std::optional<Turn> now = turn_;
    for (const auto& [turn, heap] : turns) {
        if (!now || *now < turn) break;
        replay(turn, turns_[turn]);
    }
    turn_ = now;
    return stock;
}

// In the replay with the change, what the document did before goes, and what it does now comes.
void LaterCosts::change(MMD* document, bool comes)
{
    for (const SeedMove& move : moves_of(document)) {
        const auto stock = stocks_.find(stock_of(dbcur_, move.seed));
        if (stock == stocks_.end() || !stock->second.is_counted) continue;
        for (const auto& [turn, heap] : turns_of(dbcur_, document, move))
            comes ? turns_[turn][is] += heap : turns_[turn][is] -= heap;
    }
    if (document && is_process(document)) products_[address_][comes ? is : was] = Products(document);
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

// A product comes into its lot once. What is learned later, of seed that was taken before it came, stands there from then on.
Turn LaterCosts::turn_of(const Product& product) const
{
    constexpr u16 behind_all_loads = 65535;
    const Turn own{product.when, true, stock_of(dbcur_, product.seed)};
    return *turn_ < own ? own : Turn{{turn_->when.filed, behind_all_loads}, true, own.stock};
}

// A process took some seed at another cost than it says: its products cost so much more. What none of them takes is a cost.
void LaterCosts::pass_on(Stock& used, const Taker& by, const Both<Worth>& more)
{
    struct Part {
        Seed seed;
        Worth worth{};
    };
    std::map<Turn, Part> parts;  // by the change alone: earlier documents of the journal say the rest
    Both<Worth> left = more;
    for (const size_t state : {was, is}) {
        const Worth made = as_made(dbcur_, used.seed, more[state]);
        for (const auto& [product, part] : products_of(by.process)[state].shares_of(used.seed, by.line, made)) {
            const Turn its = turn_of(product);
            if (its.stock == turn_->stock) {  // cleaned in its own lot: no document of the journal has ever said so
                left[state] -= part;
                if (its.when == product.when) turns_[its][state].worth += part;
                continue;
            }
            Worth& worth = parts.try_emplace(its, Part{product.seed}).first->second.worth;
            state == is ? worth += part : worth -= part;
        }
    }
    post(used, by.process, {}, left[was] - left[is]);
    for (const auto& [turn, part] : parts) {
        if (part.worth == Worth{} || !stock(part.seed).is_counted) continue;
        turns_[turn][is].worth += part.worth;
        post(stock(part.seed), by.process, turn.when, part.worth);
    }
}

void LaterCosts::post(Stock& stock, DMA process, const When& came, const Worth& more)
{
    lines_[{stock.seed.variety, stock.seed.lot, process, came}] += more;
    stock.posted += more;
}

bool LaterCosts::settle(MMD* document, bool ends)
{
    if (stocks_.empty()) return true;
    if (!ends && !rcwrt(dbcur_, document)) return false;
    change(document_, false);
    document_ = ends ? nullptr : document;
    change(document_, true);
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
