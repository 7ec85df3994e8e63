// What seed costs more, or less, than it did when it came.
#include "later_costs.h"
#include <bit>
#include "../../document/making.h"
#include "on_file.h"
#include "operation.h"
#include "seed_lines.h"
#include "varieties.h"
#include "rec/doc.h"
#include "rec/lot.h"
#include "rec/one.h"
#include "rec/process.h"
#include "rec/seed_gj.h"
#include "rec/seed_pi.h"
#include "rec/seed_si.h"
#include "rec/tj.h"
#include "rec/variety.h"

namespace seed
{

using namespace document;
namespace gj = rec::seed_gj;

static bool is_process(MMD* document) { return document->MMD_RCD->RCD_fl == rec::process::file; }

static bool is_void(MMD* document)
{
    return is_process(document) ? fixget<u16>(document, rec::process::status) & rec::process::f_void
           : document->MMD_RCD->RCD_fl == rec::seed_gj::file
               ? fixget<u16>(document, gj::status) & gj::f_void
               : fixget<u16>(document, rec::seed_si::status) & rec::doc::f_void;
}

// What only promises something, or waits for its seed, moves none.
static std::vector<SeedMove> moves_of(MMD* document)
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
    if (before_ && is_process(before)) products_[document_][was] = products_of(before);
}

LaterCosts::Stock& LaterCosts::stock(const Seed& seed)
{
    const DMA address = stock_of(dbcur_, seed);
    const auto [known, is_new] = stocks_.try_emplace(address, Stock{.seed = seed});
    if (is_new) read(address, known->second);
    return known->second;
}

// Lots that the document names are locked by it before they move; those that were made of them are locked here, once it is
// written.
void LaterCosts::read(DMA address, Stock& stock)
{
    const bool has_lot = stock.seed.lot;
    Record record(is_written_ ? nullptr : rcred(dbcur_, address));
    if (is_written_ && !hold_other(dbcur_, address, record)) is_held_elsewhere_ = true;
    stock.is_counted = record && !is_never_stocked(record) && (has_lot || !rllin(record, rec::variety::lots));
    if (!stock.is_counted) return;
    stock.worth = worth_of(dbcur_, record);
    Heap unexplained{fixget<i64>(record, has_lot ? rec::lot::on_hand : rec::variety::on_hand), stock.worth};
    const auto add_move = [&](const SeedMove& move, MMD* document, Both<bool> counts) {
        if (stock_of(dbcur_, move.seed) != address) return;
        unexplained = unexplained - Heap{move.done.quantity, move.done.worth};
        add(move, document, counts);
    };
    Record document;  // the moves of one come together
    DMA last = 0;
    each_move_since(
        dbcur_, stock.seed, 0,
        [&](const SeedMove& move) {
            if (std::exchange(last, move.of.document) != last) document.reset(rcred(dbcur_, last));
            if (document && !is_void(document) && (is_written_ || last != document_))
                add_move(move, document, {true, true});
        },
        true);
    if (!is_written_)
        for (const SeedMove& move : moves_of(before_)) add_move(move, before_, {true, false});
    add(Turn::of_load({}, address), unexplained, {true, true});  // it was there from the beginning
    if (is_written_) catch_up(address);
}

// A lot that is read while others are replayed has to stand where they do.
void LaterCosts::catch_up(DMA stock)
{
    const Turn now = turn_;
    for (const auto& [turn, heaps] : turns_) {
        if (turn > now) break;
        if (turn.stock != stock) continue;
        turn_ = turn;
        replay(turn, heaps);
    }
    turn_ = now;
}

static Heap operator-(const Heap& heap) { return Heap() - heap; }

static DMA came_by(MMD* journal, u16 line) { return DMA(s8btd(fdget(journal, gj::borne_on, line))); }

void LaterCosts::add(const Turn& turn, const Heap& heap, Both<bool> counts)
{
    for (const size_t state : {was, is})
        if (counts[state]) turns_[turn][state] = turns_[turn][state] + heap;
}

void LaterCosts::add(const SeedMove& move, MMD* document, Both<bool> counts)
{
    const DMA own = document->MMD_RCD->RCD_mlDMA, stock = stock_of(dbcur_, move.seed);
    const Heap heap{move.done.quantity, move.done.worth};
    if (move.of.slots == &seed_booked && rlget(document, gj::borne_by, move.of.line)) {
        // An earlier correction: its money came with what the process made. What it says of seed that is gone moves nothing.
        const Record process(rcred(dbcur_, rlget(document, gj::borne_by, move.of.line)));
        const DMA came = came_by(document, move.of.line);
        if (!process || !came) return;
        const When load = load_on(process, 0);
        return add(came == load.filed ? Turn::of_load(load, stock) : Turn::behind(came, stock), heap, counts);
    }
    if (move.of.slots == &seed_bought && !heap.quantity) {  // money for loads that others have brought
        const Came paid = ran_by_load(document, move.of.line, sum(heap.worth));
        for (const auto& [load, cents] : paid)
            add(Turn::of_load(load.filed ? load : When(), stock), {0, spread_like(cents, heap.worth)}, counts);
        if (paid.empty()) add(Turn::of_load({own}, stock), heap, counts);
        return;
    }
    const bool is_made = move.of.slots == &seed_made;
    const When when = is_process(document) ? load_on(document, is_made ? move.of.line : u16(0)) : When{own};
    if (heap.quantity >= 0) return add(Turn::of_load(when, stock), heap, counts);
    const DMA process = is_process(document) ? own : 0;
    const bool is_typed = process && !is_made && !is_blank(fdget(document, rec::process::in_cost_typed, move.of.line));
    add({when.filed, false, when, stock, process, move.of.line, is_typed}, -heap, counts);
}

// Processes that took seed at another cost than they say pass the difference on: now, or once seed comes that they took before.
void LaterCosts::replay(const Turn& turn, const Both<Heap>& heaps)
{
    std::map<size_t, Both<Worth>> more;  // than they say, by takers
    Stock& stock = stocks_.at(turn.stock);
    if (!turn.comes) takers_.push_back(turn);
    const size_t own = takers_.size() - 1;
    for (const size_t state : {was, is})
        if (turn.comes)
            for (const auto& [by, cost] : stock.averages[state].come(heaps[state])) more[by][state] = cost;
        else if (heaps[state].quantity)
            more[own][state] = stock.averages[state].take(heaps[state], turn.is_typed, own) - heaps[state].worth;
    for (const auto& [by, costs] : more)
        if (takers_[by].process && costs != Both<Worth>{}) pass_on(Turn(takers_[by]), costs);
}

static i64 pounds_of(const SeedMove& line) { return counted_at_least(line.seed, line.done.quantity, {}, {'L', ""}); }

// Products share by what each is worth; where nothing is, by weight.
LaterCosts::Products LaterCosts::products_of(MMD* process)
{
    Products products;
    std::vector<SeedMove> made = seed_on(process, seed_made);
    const std::vector<SeedMove> used = seed_on(process, seed_used);
    i64 above_inputs = 0;
    for (const SeedMove& line : made) above_inputs += sum(line.done.worth);
    for (const SeedMove& line : used) above_inputs += sum(line.done.worth);  // which is negative
    const Operation done = Operation::of(process);
    const auto its = [&](const SeedMove& line) { return Operation::on_made(process, line.of.line); };
    std::erase_if(made, [&](const SeedMove& line) {
        return !line.seed.variety || line.done.quantity <= 0 || its(line).leaves_value();
    });
    const auto takes_share = [&](const SeedMove& line) { return done.gives_share(its(line)); };
    const bool shares = std::ranges::any_of(made, takes_share);
    if (shares) std::erase_if(made, std::not_fn(takes_share));
    // Where each line has a cost of its own, one that came out at nothing has its part all the same.
    const auto costs = [](const SeedMove& line) { return sum(line.done.worth) > 0; };
    const bool by_worth = shares ? std::ranges::any_of(made, costs) : std::ranges::all_of(made, costs);
    for (const SeedMove& line : made)
        if (const i64 pounds = pounds_of(line), weight = by_worth ? sum(line.done.worth) : pounds; weight > 0)
            products.list.push_back({line.seed, load_on(process, line.of.line), line.of.line, weight, pounds, pounds});
    if (shares) {
        products.above_inputs = std::max<i64>(above_inputs, 0);
        return products;
    }
    const auto has_beside = [&](const SeedMove& used) {
        return !used.seed.lot || std::ranges::find(products.list, used.of.line, &Product::line) != products.list.end();
    };
    if (done.adjusts) {
        products.made_of = Products::itself;
    } else if (std::ranges::all_of(used, has_beside)) {
        products.made_of = Products::input_beside;
        for (Product& one : products.list)
            if (one.line <= used.size() && used[one.line - 1u].seed.lot)
                one.went_in = std::max(one.came_out, -pounds_of(used[one.line - 1u]));
    }
    return products;
}

bool LaterCosts::Products::is_made_of(const Product& product, const Turn& taken, const Seed& used) const
{
    if (made_of == input_beside) return !used.lot || product.line == taken.line;  // bags and chemicals are for all
    if (made_of == itself)
        return product.seed.lot ? product.seed.lot == used.lot : product.seed.variety == used.variety;
    return true;
}

std::vector<std::pair<LaterCosts::Product, Worth>> LaterCosts::Products::shares_of(const Turn& taken, const Seed& used,
                                                                                   Worth more)
{
    const i64 known = std::clamp<i64>(more[0], 0, above_inputs);
    above_inputs -= known;
    more[0] -= known;
    std::vector<std::pair<Product, Worth>> shares;
    std::vector<i64> weights;
    for (const Product& one : list) {
        if (!is_made_of(one, taken, used)) continue;
        shares.emplace_back(one, Worth{});
        weights.push_back(one.weight);
    }
    const std::vector<Worth> parts = by_weight(more, weights);
    for (size_t i = 0; i < parts.size(); ++i)
        shares[i].second = part_of(parts[i], shares[i].first.came_out, shares[i].first.went_in);
    return shares;
}

// A product comes into its lot once. What is learned later of seed that it took before that came stands there from then on.
LaterCosts::Turn LaterCosts::turn_of(const Product& product) const
{
    const Turn own = Turn::of_load(product.when, stock_of(dbcur_, product.seed));
    return own > turn_ ? own : Turn::behind(turn_.filed, own.stock);
}

// A process took some seed at another cost than it says: its products cost so much more. What none of them takes is a cost.
void LaterCosts::pass_on(const Turn& taken, const Both<Worth>& more)
{
    const bool has_changed = more[was] != more[is] || taken.process == document_;
    const auto [known, is_new] = products_.try_emplace(taken.process);
    if (const Record process(is_new ? rcred(dbcur_, taken.process) : nullptr); process)
        known->second[was] = known->second[is] = products_of(process);
    const Seed used = stocks_.at(taken.stock).seed;
    const std::optional<size_t> element = element_of(dbcur_, used);
    for (const size_t state : {was, is}) {
        Worth rest{};
        for (size_t i = 0; i < rest.size(); ++i) rest[element.value_or(i)] += more[state][i];
        for (const auto& [product, part] : known->second[state].shares_of(taken, used, rest)) {
            rest = rest - part;
            const Turn its = turn_of(product);
            if (its.stock != taken.stock) {
                if (has_changed) add_to(product, used, taken.process, state == is ? part : Worth{} - part);
            } else if (its.when == product.when) {  // cleaned in its own lot: no line of the journal has ever said so
                turns_[its][state].worth = turns_[its][state].worth + part;
            }
        }
        Worth& stays = passed_[{used.variety, used.lot, taken.process, 0}];
        stays = state == is ? stays - rest : stays + rest;
    }
}

void LaterCosts::add_to(const Product& product, const Seed& used, DMA process, const Worth& more)
{
    if (more == Worth{} || !stock(product.seed).is_counted) return;
    const Turn its = turn_of(product);
    add(its, {0, more}, {false, true});
    Worth &from = passed_[{used.variety, used.lot, process, 0}],
          &to = passed_[{product.seed.variety, product.seed.lot, process, its.filed}];
    from = from - more;
    to = to + more;
}

bool LaterCosts::settle(MMD* document, bool ends)
{
    if (stocks_.empty()) return true;
    if (!ends && !rcwrt(dbcur_, document)) return false;
    is_written_ = true;
    for (const SeedMove& move : ends ? std::vector<SeedMove>() : moves_of(document))
        if (const auto known = stocks_.find(stock_of(dbcur_, move.seed));
            known != stocks_.end() && known->second.is_counted && (move.done.quantity || move.done.worth != Worth{}))
            add(move, document, {false, true});
    products_[document_][is] = ends || !is_process(document) ? Products() : products_of(document);
    for (auto next = turns_.begin(); next != turns_.end(); ++next) {
        turn_ = next->first;
        replay(turn_, next->second);
    }
    if (is_held_elsewhere_) return false;
    Lines lines = passed_;
    for (const auto& [address, stock] : stocks_) {
        const Record record(stock.is_counted ? rcred(dbcur_, address) : nullptr);
        if (!record) continue;
        const Heap before = stock.averages[was].all(), now = stock.averages[is].all();
        // Where lot and replay differed before, by cents or by a cost typed there, they still do. An empty lot is worth nothing.
        const Worth beside = now.quantity ? stock.worth - before.worth : Worth{};
        Worth rest = now.worth + beside - worth_of(dbcur_, record);
        for (const auto& [line, worth] : passed_)
            if (stock_of(dbcur_, {line.variety, line.lot}) == address) rest = rest - worth;
        lines[{stock.seed.variety, stock.seed.lot, 0, 0}] = rest;
    }
    return std::ranges::none_of(lines, [](const auto& line) { return sum(line.second); }) || post(document, lines);
}

// ---- The journal

static u16 list_of_later_costs(MMD* document)
{
    return is_process(document)                              ? rec::process::later_costs
           : document->MMD_RCD->RCD_fl == rec::seed_si::file ? rec::seed_si::later_costs
                                                             : rec::seed_pi::later_costs;
}

std::string later_documents(u16 dbcur, MMD* document)
{
    std::string text;
    const u16 list = document ? list_of_later_costs(document) : u16(0);
    for (u16 line = 1; document && line <= rllin(document, list); ++line)
        if (const Record journal = linked(dbcur, document, list, line); journal)
            text += (text.empty() ? " - " : ", ") + text_in(journal, gj::number);
    return text;
}

static bool is_open(MMD* entry)
{
    const u16 day = fixget<u16>(entry, rec::tj::date);
    return !(fixget<u16>(entry, rec::tj::flags) & rec::tj::f_exported) && day >= GetPeriodDates() && !is_closed(day);
}

LaterCosts::Lines LaterCosts::lines_on(MMD* journal)
{
    Lines lines;
    for (const SeedMove& move : seed_on(journal, seed_booked)) {
        const DMA by = rlget(journal, gj::borne_by, move.of.line);
        const DMA came = came_by(journal, move.of.line);
        if (move.seed.variety)
            lines[{move.seed.variety, move.seed.lot, by == stock_of(get_thread_dbcur(), move.seed) ? 0 : by, came}] =
                move.done.worth;
    }
    return lines;
}

// What a process has passed on moves from one stock to others, on the account over which its own value does. The rest costs
// what is sold of that seed.
JournalMap LaterCosts::write(MMD* journal, const Lines& lines) const
{
    for (const int field : {gj::description, gj::entry, gj::moved, gj::borne_on}) fdput(journal, field, 0, "");
    for (const u16 relation : {gj::variety, gj::lot, gj::borne_by}) empty_relation(journal, relation);
    JournalMap map;
    std::vector<SeedMove> moves;
    std::map<std::array<DMA, 6>, i64> gone;  // by account
    const auto leave = [&](const GL& account, i64 cents) { gone[std::bit_cast<std::array<DMA, 6>>(account)] -= cents; };
    const auto post = [&](i64 cents, const GL& account, const std::string& words) {
        moves.emplace_back();
        fdput(journal, gj::description, u16(moves.size()), words.c_str());
        map.add(journal, gj::entry, u16(moves.size()), cents, account);
    };
    for (const auto& [line, worth] : lines) {
        const Seed seed{line.variety, line.lot};
        const Record process(line.process ? rcred(dbcur_, line.process) : nullptr);
        post(sum(worth), account_of(dbcur_, seed, SeedAccount::stock),
             "Later cost" + (process ? ": " + text_in(process, 1) : ""));
        const u16 own = u16(moves.size());
        moves.back() = {.seed = seed, .stays = true};
        moves.back().done.worth = worth;
        rlput(journal, gj::variety, own, seed.variety);
        if (seed.lot) rlput(journal, gj::lot, own, seed.lot);
        rlput(journal, gj::borne_by, own, line.process ? line.process : stock_of(dbcur_, seed));
        if (line.came) fdput(journal, gj::borne_on, own, std::to_string(line.came).c_str());
        const GL offset = process ? account_in(process, rec::process::in_offset, 1) : GL();
        leave(offset.gl ? offset : account_of(dbcur_, seed, SeedAccount::cost), sum(worth));
    }
    for (const auto& [account, cents] : gone)
        if (cents) post(cents, std::bit_cast<GL>(account), "Later cost of what is gone");
    store_seed(journal, seed_booked, moves);
    return map;
}

// Lots change by just what their document says.
bool LaterCosts::move(const Lines& before, const Lines& now) const
{
    Lines more = now;
    for (const auto& [line, worth] : before) more[line] = more[line] - worth;
    SeedStep step(dbcur_);
    for (const auto& [line, worth] : more) {
        SeedMove move{.seed = {line.variety, line.lot}, .stays = true};
        move.done.worth = worth;
        if (!step.repeat(move)) return false;
    }
    return step.write();
}

// Who corrects something again corrects its document, too; corrected back, it has none.
bool LaterCosts::post(MMD* cause, const Lines& more) const
{
    const u16 list = list_of_later_costs(cause), last = rllin(cause, list);
    Record journal, entry;
    if (last && (!hold_other(dbcur_, rlget(cause, list, last), journal) ||
                 (journal && !hold_other(dbcur_, rlget(journal, gj::tj, 1), entry))))
        return false;
    const bool goes_on = entry && is_open(entry);
    const Lines before = goes_on ? lines_on(journal) : Lines();
    Lines lines = before;
    for (const auto& [line, worth] : more) lines[line] = lines[line] + worth;
    std::erase_if(lines, [](const auto& line) { return !sum(line.second); });
    if (!move(before, lines)) return false;
    if (!goes_on) {
        if (lines.empty()) return true;
        Making making(dbcur_, places::journal_documents);
        const JournalMap map = write(making.record(), lines);
        if (!making.post(map, {.day = today_in_period(), .kind = TJ_JOURNAL}) || !making.keep()) return false;
        return rlput(cause, list, u16(last + 1), making.address()), true;
    }
    if (lines.empty()) {
        trndel(dbcur_, entry.release());
        rcdel(dbcur_, journal.release());
        return rldel(cause, list, last), true;
    }
    const JournalMap map = write(journal, lines);
    const DMA posted = map.file({.dbcur = dbcur_,
                                 .day = fixget<u16>(entry, rec::tj::date),
                                 .kind = TJ_JOURNAL,
                                 .name = 0,
                                 .document = journal->MMD_RCD->RCD_mlDMA,
                                 .before = entry.release()});
    return posted && (rlput(journal, gj::tj, 1, posted), rcwrt(dbcur_, journal));
}

// ---- What a document says itself

// What was sold before any came costs what that did. Nothing: none has come, or another lot costs the same today.
std::optional<Worth> LaterCosts::cost_then(u16 dbcur, MMD* filed, const SeedMove* line, const Seed& seed, i64 quantity)
{
    LaterCosts then(dbcur, filed);
    then.stock(seed);
    const DMA own = is_process(filed) ? load_on(filed, 0).filed : filed->MMD_RCD->RCD_mlDMA;
    const Heap taken = line ? Heap{line->done.quantity, line->done.worth} : Heap();
    Average average;
    std::optional<Worth> cost;
    const auto see = [&](bool is_there) {
        if (is_there && !cost && average.has_price()) cost = average.cost_of(taken, quantity);
    };
    bool is_there = false;
    for (const auto& [turn, heaps] : then.turns_) {
        const bool is_line = line && turn.filed == own && !turn.comes && turn.line == line->of.line;
        see(is_there |= line ? is_line : turn.filed >= own);
        if (turn.comes)
            average.come(heaps[was]);
        else if (!is_line)
            average.take(heaps[was], turn.is_typed);
    }
    see(true);
    if (cost && !line && is_rounding(*cost - average.cost_of(taken, quantity), quantity)) return {};
    return cost;
}

void cost_as_taken(u16 dbcur, MMD* filed, std::span<const SeedMove> before, std::vector<SeedMove>& now)
{
    std::vector<bool> known(before.size());
    const auto find = [&](auto&& is_it) {
        for (size_t i = 0; i < before.size(); ++i)
            if (!known[i] && is_it(before[i])) return known[i] = true, &before[i];
        return static_cast<const SeedMove*>(nullptr);
    };
    std::vector<SeedMove*> others;
    for (SeedMove& is : now)
        if (!find([&](const SeedMove& was) { return is_as_much(is, was); }) && is.quantity && !is.posted)
            others.push_back(&is);
    for (SeedMove* const is : others) {
        const SeedMove* const was = find([&](const SeedMove& one) {
            return one.seed.lot == is->seed.lot && one.seed.variety == is->seed.variety && one.done.quantity &&
                   (one.done.quantity > 0) == (is->quantity > 0);
        });
        const std::optional<i64> quantity = converted(is->seed, is->quantity, is->measure, {});
        if (!filed || !is->seed.variety || !quantity) continue;
        std::optional<Worth> cost = LaterCosts::cost_then(dbcur, filed, was, is->seed, *quantity);
        if (!cost && was) cost = part_of(was->done.worth, *quantity, was->done.quantity);
        if (!cost) continue;
        is->posted = sum(*cost);
        std::ranges::copy(*cost, std::begin(is->shares));
    }
}

static bool was_sold_from(std::span<const SeedMove> sold, const Seed& seed)
{
    return std::ranges::any_of(sold, [&](const SeedMove& one) { return one.seed.lot == seed.lot; });
}

// So much of it, in stock where it comes back. Nothing: there was none.
static std::optional<Worth> cost_when_sold(u16 dbcur, std::span<const SeedMove> sold, const Seed& back, i64 quantity)
{
    const bool into_other = !was_sold_from(sold, back);  // returns may have a lot of their own
    i64 all = 0;
    Worth worth{};
    for (const SeedMove& one : sold) {
        if (!is_same_variety(dbcur, one.seed.variety, back.variety) || !(into_other || one.seed.lot == back.lot))
            continue;
        all += counted_in(back, -one.done.quantity, measure_of(one.seed), {});
        worth = worth - one.done.worth;
    }
    return all > 0 ? std::optional(part_of(worth, quantity, all)) : std::nullopt;
}

// Else its lot says what it costs.
static bool has_never_had_any(u16 dbcur, const Seed& seed)
{
    const Record stock(rcred(dbcur, stock_of(dbcur, seed)));
    if (!stock || unit_cost_of(seed, {}) || fixget<i64>(stock, seed.lot ? rec::lot::on_hand : rec::variety::on_hand))
        return false;
    bool has_moved = false;
    each_move_since(dbcur, seed, 0, [&](const SeedMove&) { has_moved = true; });
    return !has_moved;
}

// What it usually costs: as the variety says, else as the newest of its lots that costs something.
static UnitPrice usual_cost(u16 dbcur, const Seed& seed)
{
    UnitPrice cost = cost_of_others(dbcur, seed, {});
    const Record variety = stocked_variety(dbcur, seed.variety);
    for (u16 line = 1; !cost && variety && line <= rllin(variety, rec::variety::lots); ++line)
        cost = unit_cost_of({seed.variety, rlget(variety, rec::variety::lots, line)}, measure_of(seed));
    return cost;
}

void cost_as_sold(u16 dbcur, DMA address, std::vector<SeedMove>& back)
{
    const Record invoice(address ? rcred(dbcur, address) : nullptr);
    const std::vector<SeedMove> sold = invoice ? seed_on(invoice, seed_sold) : std::vector<SeedMove>();
    for (SeedMove& line : back) {
        const std::optional<i64> own =
            line.quantity > 0 && !line.posted ? converted(line.seed, line.quantity, line.measure, {}) : std::nullopt;
        const std::optional<Worth> cost = own ? cost_when_sold(dbcur, sold, line.seed, *own) : std::nullopt;
        if (cost) {
            line.posted = sum(*cost);
            std::ranges::copy(*cost, std::begin(line.shares));
        } else if (own && has_never_had_any(dbcur, line.seed)) {
            line.posted = price_of_all(usual_cost(dbcur, line.seed), Quantity(*own));
        }
    }
}

}  // namespace seed
