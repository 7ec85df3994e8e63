// What moving goods does to an item: its stock lines by serial number, lot, location and source, and its cost.
#include "shared_cost.h"
#include "locked.h"
#include "on_file.h"
#include "taken.h"
#include "rec/company.h"
#include "rec/one.h"

namespace
{

constexpr u16 CALLERS_OWN =
    STOCK_AS_BOUGHT | STOCK_TAKEN_BACK | STOCK_ENDS | STOCK_GIVEN_BACK | STOCK_COMES_AGAIN | STOCK_SENT_BACK;
constexpr u16 NO_STOCK = rec::inv::f_no_stock, KEEP_COST = rec::inv::f_fixed_cost, AVERAGE = rec::inv::f_average,
              UNIT_COST = rec::inv::f_unit_cost, LAST_FIRST = rec::inv::f_last_first, MARKUP = rec::inv::f_markup,
              ONE_COST = AVERAGE | UNIT_COST;

// What is to move for an item, as it did when its document was filed.
struct Plan {
    std::vector<Moved> all;
    size_t next = 0;

    bool names_items() const { return !all.empty() && all[0].item; }
    bool moves_itself(DMA item) const { return all.size() == 1 && all[0].item == item && all[0].quantity; }
    Moved take() { return next < all.size() ? all[next++] : Moved{}; }
};

using OfParts = std::array<i64, 3>;  // serial number, lot, location
using Taken = std::vector<Moved::Taken>;

struct Move {
    PWS* pws;
    u16 dbcur, flags;
    ItemParts parts;
    DMA source;
    bool only_compute;
    std::vector<Moved>* moved = nullptr;       // those that did
    Plan* plan = nullptr;                      // null: as the item says today
    std::optional<OfParts>* of_kit = nullptr;  // how many more of the kit's parts stand there
    bool turned = false;                       // asks what those would cost that come in
    std::optional<i64> posted = {};            // cents that the books gain; none: what the goods cost
    __int128* shared = nullptr;                // of what is posted for all: what the parts moved until now are worth
    i64 kit_cost = 0, kit_cost_now = 0;        // of a kit whose parts share what is posted for it
    bool comes_back = false;                   // the kit
    std::vector<i64>* part_costs = nullptr;    // of one of each of the kit's parts, asked before any of them moves
    i64 marked_up = 0, without_markup = 0;     // what one was posted at when it left, and what it had cost
    i64 sold_before = 0;                       // cents of cost of sales that go back with the document
    i64 waited = 0;                            // beside them, what waits for the next goods again
    bool posts_work = false;                   // that in a kit comes off its own account
    TakenBefore* before = nullptr;             // by the same document
    DMA sent_back = 0;                         // the bill whose goods leave
};

bool is_planned(const Move& m) { return m.plan && m.plan->names_items(); }
bool posts_cost_of_sales(const Move& m) { return m.moved && !(m.flags & STOCK_ENDS); }

i64 unit_cost(MMD* item) { return fixget<i64>(item, rec::inv::cost); }
std::optional<i64> compose_parts(const Move& move, MMD* kit, i64 quantity, u16 only_part = 0);
std::optional<i64> move_kit(Move m, MMD* kit, i64 change, std::optional<i64> comes_back_at);

// How goods are costed whose items don't say it themselves.
u16 usual_costing(u16 dbcur)
{
    constexpr u16 ways[] = {0, 0, LAST_FIRST, AVERAGE, UNIT_COST, KEEP_COST};
    const Record company(rcone(dbcur, rec::one::company));
    const i64 way = company ? s8btd(fdget(company, rec::company::values, rec::company::l_costing)) : 0;
    return way > 0 && way < i64(std::size(ways)) ? ways[way] : u16(0);
}

void remember(const Move& m, MMD* item, i64 change, i64 without_place = 0, i64 without_lot = 0)
{
    if (m.moved) m.moved->push_back({item->MMD_RCD->RCD_mlDMA, change, without_place, without_lot});
}

// In front: what is cost of sales of the document itself follows with its own goods.
void remember_told(const Move& m, MMD* item, DMA by, i64 cents)
{
    const Moved told{item->MMD_RCD->RCD_mlDMA, 0, 0, 0, cents, by};
    m.moved->insert(m.moved->begin(), told);
}

// What the books gain by goods that come in: whole cents, as documents post them.
__int128 posted_for(const Move& m, i64 cost, i64 change)
{
    const __int128 worth = __int128(cost) * change;
    if (m.shared) *m.shared += worth;
    return m.shared ? worth : one_cent * (m.posted ? *m.posted : divided(worth, i64(one_cent)));
}

// The books have the goods worth that much. What is cost of sales stands beside those that have moved.
void follow_books(const Move& m, StockLines& stock, __int128 worth, size_t just_come = size_t(-1))
{
    const i64 sold = posts_cost_of_sales(m) ? stock.take_cost_of_sales() : 0;
    stock.follow_books(worth - one_cent * (sold + m.sold_before), just_come);
    if (!posts_cost_of_sales(m)) return;
    stock.sell_rest();
    m.moved->back().cost_of_sales += sold + stock.take_cost_of_sales();
}

// Goods of one cost are worth what their past says. What the books have beyond that is cost of sales.
void follow_past(const Move& m, StockLines& stock, SharedCost& past, __int128 in_books)
{
    in_books -= one_cent * m.sold_before;
    if (!m.moved && past.pieces() > 0) past.take_on(in_books - past.worth());  // nobody posts it
    const i64 sold = posts_cost_of_sales(m) ? i64((in_books - past.worth()) / one_cent) : 0;
    if (sold) m.moved->back().cost_of_sales += sold;
    stock.share(past.worth(), in_books - one_cent * sold, m.flags & AVERAGE);
}

// What was missing is there again, and has cost what that costs. While a document ends, others may still come for it.
bool fill_missing(const Move& m, StockLines& stock, bool newest_first)
{
    if (m.flags & STOCK_ENDS) return true;
    stock.sell_rest();
    return stock.fill_missing(newest_first, m.source);
}

// "*50" adds half of the cost, "/50" twice the cost, "50" half a dollar.
std::pair<char, i64> markup_of(MMD* item)
{
    const std::string rule(ctext(fdget(item, rec::inv::markup, 1)).line());
    const bool is_share = rule.starts_with('*') || rule.starts_with('/');
    return {is_share ? rule[0] : '+', s8btd(rule.c_str() + is_share)};
}

i64 with_markup(MMD* item, i64 cost)
{
    const auto [kind, number] = markup_of(item);
    if (kind == '*') return cost + product_by(cost, number, 100);
    if (kind == '/') return cost + product_by(cost, 100, number);
    return cost + number * 100;
}

i64 without_markup(MMD* item, i64 cost)
{
    const auto [kind, number] = markup_of(item);
    if (kind == '*') return number > -100 ? product_by(cost, 100, 100 + number) : cost;
    if (kind == '/') return number > 0 ? product_by(cost, number, 100 + number) : cost;
    return cost - number * 100;
}

__int128 worth_of(const Taken& all)
{
    __int128 worth = 0;
    for (const Moved::Taken& one : all) worth += __int128(one.cost) * one.quantity;
    return worth;
}

i64 count_of(const Taken& all)
{
    i64 count = 0;
    for (const Moved::Taken& one : all) count += one.quantity;
    return count;
}

// What its document had taken before. Where it was void, and so much was sold meanwhile that the others would have to be
// worth less than nothing, it costs what they do.
Taken take_again(const Move& m, MMD* item, const StockLines& stock, i64 quantity)
{
    Taken again;
    const auto before = m.before ? m.before->find(item->MMD_RCD->RCD_mlDMA) : TakenBefore::iterator();
    if (!m.before || before == m.before->end() || m.pws->gets->cost_by_count) return again;
    i64 there = count_of(before->second), left = std::min(quantity, there);
    for (Moved::Taken& one : before->second) {  // as much of each lot
        const i64 own = there ? product_by(left, one.quantity, there) : 0;
        if (own) again.push_back({one.cost, own});
        there -= one.quantity;
        one.quantity -= own;
        left -= own;
    }
    return stock.pieces() > quantity && worth_of(again) > stock.worth() ? Taken() : again;
}

// Somebody has typed another cost than theirs.
bool is_typed(const Move& m, const Taken& taken)
{
    if (!m.posted) return false;
    const __int128 worth = worth_of(taken), more = -one_cent * *m.posted - worth;
    const i64 rounding = 2 * i64(one_cent) + count_of(taken);
    return more > rounding || -more > rounding;
}

// Takes a quantity out of (or, for a kit's parts, puts it into) the matching stock lines; answers the unit cost moved.
i64 change_stock(const Move& m, MMD* item, i64 change, i64 cost)
{
    get_static& state = *m.pws->gets;
    StockLines stock(item);
    std::vector<StockLine>& lines = stock.lines;
    __int128 in_books = stock.in_books();
    i64 waited = 0;  // cents, of what others have left behind
    const bool has_one_cost = m.flags & ONE_COST && !(m.flags & NO_STOCK);
    std::optional<SharedCost> past;
    if (has_one_cost)
        past.emplace(item, stock, m.flags & UNIT_COST);
    else if (!(m.flags & NO_STOCK))
        fill_missing(m, stock, m.flags & LAST_FIRST);
    if (posts_cost_of_sales(m)) waited = past ? stock.take_waiting() : stock.take_cost_of_sales();
    in_books -= one_cent * waited;
    if (m.pws->G_7control & GC7_FIRST_COST && !lines.empty()) cost = lines[0].cost;
    Taken again = past && change < 0 ? take_again(m, item, stock, -change) : Taken();
    const i64 average = m.flags & AVERAGE ? stock.average(count_of(again), worth_of(again)) : 0,
              usual = average > 0 ? average : unit_cost(item);
    const auto price = [&](const StockLine& line) {
        if (state.cost_by_count) return cost;
        if (line.quantity < 0 && !average) return line.cost;
        const bool own = !average && m.flags & (UNIT_COST | KEEP_COST) && unit_cost(item);  // nobody has said one yet
        return average > 0 ? average : own || line.cost < 0 ? unit_cost(item) : line.cost;  // 0: they were free
    };
    i64 left = change;
    __int128 moved = 0;
    i64 without_place = 0, without_lot = 0;
    Taken taken;
    const auto share_of_kit = [&m](i64 one) {
        return m.kit_cost_now ? product_by(one, m.kit_cost, m.kit_cost_now) : one;
    };
    const auto note_taken = [&taken](i64 one, i64 moves) {
        if (moves >= 0) return;
        if (taken.empty() || taken.back().cost != one) taken.push_back({one, 0});
        taken.back().quantity -= moves;
    };
    ItemParts wanted = m.parts;
    while (!(m.flags & NO_STOCK)) {
        const i64 before = left;
        for (size_t n = 0; n < lines.size() && left; ++n) {
            StockLine& line = lines[m.flags & LAST_FIRST ? lines.size() - 1 - n : n];
            if (line.serial != wanted.serial || line.lot != wanted.lot || line.location != wanted.location ||
                (m.source && line.source != m.source))
                continue;
            if (line.quantity <= 0 && left < 0) continue;  // nothing there to take
            // What was missing comes back at the cost that was posted for it.
            const bool fills = line.quantity < 0 || left < 0;
            const i64 moves = fills && std::abs(left) > std::abs(line.quantity) ? -line.quantity : left;
            cost = price(line);
            moved += __int128(cost) * moves;
            note_taken(cost, moves);
            if (moves < 0 && !past) stock.note_gone({cost, cost, -moves, line.source});
            line.quantity += moves;
            left -= moves;
        }
        if (wanted.lot != m.parts.lot)
            without_lot += before - left;
        else if (wanted.location != m.parts.location)
            without_place += before - left;
        if (!left) break;
        if (wanted.location)
            wanted.location = 0;
        else if (wanted.lot)
            wanted.lot = 0;
        else
            break;
    }
    if (left) {  // goods that are missing stand there at the cost that is posted for them
        if (!state.cost_by_count && !(m.flags & NO_STOCK) && usual > 0) cost = usual;
        moved += __int128(cost) * left;
        note_taken(cost, left);
        if (!(m.flags & NO_STOCK)) stock.add({cost, left, m.parts.serial, m.parts.lot, m.parts.location, m.source});
    }
    const std::optional<i64> of_parts = m.flags & NO_STOCK ? move_kit(m, item, change, {}) : std::nullopt;
    if (!state.cost_by_count) {
        cost = of_parts ? *of_parts : divided(moved, change);
        if (cost < 0) cost = unit_cost(item);
    }
    i64 posted = m.flags & MARKUP && !state.composing ? with_markup(item, cost) : cost;
    if (m.only_compute && !again.empty())
        return divided(worth_of(again) - __int128(posted) * (change + count_of(again)), -change);
    if (m.only_compute) return posted;
    bool has_own_cost = share_of_kit(posted) != cost || state.cost_by_count;
    if (past && change < 0) {
        taken = again;
        if (const i64 added = -change - count_of(again)) taken.push_back({posted, added});
        posted = divided(worth_of(taken), -change);
        if (is_typed(m, taken)) {
            posted = product_by(*m.posted, i64(one_cent), change);
            taken = {{posted, -change}};
            has_own_cost = true;
            again.clear();
        }
    }
    if (m.flags & NO_STOCK) {
        if (!is_planned(m)) stock.settle(true);
    } else {
        remember(m, item, change, without_place, without_lot);
        if (waited) m.moved->back().cost_of_sales = m.moved->back().waited = waited;
        const i64 shared = share_of_kit(posted);
        if (!past && taken.size() == 1) taken = {{posted, -change}};
        for (Moved::Taken& one : taken) one.cost = share_of_kit(one.cost);
        if (m.moved && change < 0 && (state.composing || taken.size() > 1)) m.moved->back().taken = taken;
        const __int128 gained = posted_for(m, shared, change);
        if (past && change < 0) {
            __int128 rest = -gained;
            for (size_t n = 0; n < taken.size(); ++n) {
                const auto [one, many] = taken[n];
                const __int128 own = n + 1 < taken.size() ? __int128(one) * many : rest;
                past->left(many, one, own, has_own_cost, n < again.size());
                rest -= own;
            }
        } else if (past && past->came(0, change, shared, gained)) {
            past->tell(0);
        }
        if (past) {
            follow_past(m, stock, *past, in_books + gained);
            past->store();
        } else {
            stock.settle(false);
            follow_books(m, stock, in_books + gained);
        }
    }
    stock.store();
    return posted;
}

void follow_cost_with_prices(MMD* item, i64 cost)
{
    if (fixget<u64>(item, rec::inv::base_price) != ~u64(0)) return;
    for (u16 line = 1; line <= fdlin(item, rec::inv::price_margin); ++line) {
        const uchar* text = fdget(item, rec::inv::price_margin, line);
        const i64 margin = s8btd(text);
        if (ctext(text).line().empty() || margin >= whole_share) continue;  // no price earns the whole of itself
        fdput(item, rec::inv::price, line, std::to_string(product_by(cost, whole_share, whole_share - margin)).c_str());
    }
}

// Goods whose bill is known are its own again, and leave the quantity of "back". What it has told of them since is cost of
// sales no longer: answers these cents.
i64 come_back(const Move& m, MMD* item, StockLines& stock, StockLine& back, i64 posted, const auto& stand)
{
    for (StockLine& line : stock.lines) {  // those that were never there are no longer missing
        if (line.quantity >= 0 || line.cost != posted || !line.same_stock(back) || !back.quantity) continue;
        const i64 missing = std::min(-line.quantity, back.quantity);
        line.quantity += missing;
        back.quantity -= missing;
    }
    std::erase_if(stock.lines, [](const StockLine& line) { return !line.quantity; });
    i64 told = 0;
    for (auto one = stock.gone.rbegin(); one != stock.gone.rend(); ++one) {
        const i64 known = std::min(one->quantity, back.quantity);
        const bool is_news = one->cost != one->posted;
        const bool was_sold = posted != back.cost && !one->went_back && !is_news;  // at what their vendor has credited
        if (!known || was_sold || std::abs(one->posted - posted) > 1 || (is_news && !m.moved)) continue;
        stand(StockLine{one->cost, known, back.serial, back.lot, back.location, one->by}, one->went_back);
        one->quantity -= known;
        back.quantity -= known;
        if (!is_news) continue;
        const i64 cents = divided(__int128(one->cost - one->posted) * known, i64(one_cent));
        remember_told(m, item, one->by, cents);
        told += cents;
    }
    return told;
}

// They are so many, and one is posted at what they cost on average, but for what was rounded.
bool are_together(const std::vector<Moved::Taken>& taken, i64 quantity, i64 cost)
{
    __int128 more = 0, rounded = 0;
    for (const Moved::Taken& one : taken) {
        more += __int128(one.cost - cost) * one.quantity;
        rounded += std::abs(one.cost) + one.quantity;
        quantity -= one.quantity;
    }
    return !quantity && more <= rounded && -more <= rounded;
}

void receive(const Move& m, MMD* item, i64 quantity, i64& cost, i64 adjustment)
{
    if (m.flags & STOCK_AS_BOUGHT && !(m.flags & KEEP_COST) && !m.only_compute) fixput<i64>(item, rec::inv::cost, cost);
    cost += adjustment;
    if (m.flags & NO_STOCK) {
        const bool was_paid = m.posted && !m.only_compute;
        const std::optional<i64> of_parts =
            move_kit(m, item, quantity, was_paid ? std::optional<i64>(cost) : std::nullopt);
        if (of_parts && !was_paid) cost = *of_parts;  // nothing, too: it is all that came into stock
    }
    if (m.only_compute) return;
    if (!(m.flags & NO_STOCK)) {
        StockLines stock(item);
        std::optional<SharedCost> past;
        if (m.flags & ONE_COST) past.emplace(item, stock, m.flags & UNIT_COST);
        const __int128 in_books = stock.in_books();
        const ItemParts parts = by_kind(m.dbcur, std::array{m.parts.location, m.parts.lot, m.parts.serial});
        const bool is_return = !m.source;
        const Moved sold = is_return && m.plan ? m.plan->take() : Moved{};
        remember(m, item, quantity);
        i64 told = 0;
        const auto stand = [&stock](const StockLine& line, bool) { stock.lines.push_back(line); };
        const auto come = [&](i64 one, i64 many) {
            StockLine own{one, many, parts.serial, parts.lot, parts.location, m.source};
            if (is_return && !past) told += come_back(m, item, stock, own, one, stand);
            if (own.quantity) stock.lines.push_back(own);
        };
        Taken all = {{cost, quantity}};
        if (sold.taken.size() > 1 && are_together(sold.taken, quantity, cost)) {  // each is of its own bill again
            all = sold.taken;
            if (m.moved) m.moved->back().taken = all;
        }
        for (const Moved::Taken& one : all) come(one.cost, one.quantity);
        const __int128 gained = posted_for(m, cost, quantity);
        if (past) {
            __int128 rest = gained;
            bool tells = false;
            for (const Moved::Taken& one : all) {
                const __int128 own = &one == &all.back() ? rest : __int128(one.cost) * one.quantity;
                tells |= past->came(m.source, one.quantity, one.cost, own);
                rest -= own;
            }
            if (tells) past->tell(m.source);
            if (m.source) past->take_over(m.source);
            follow_past(m, stock, *past, in_books + gained);
            past->store();
        } else {
            if (m.source) stock.give_back_again();
            const bool stays = fill_missing(m, stock, true);
            follow_books(m, stock, in_books + gained + one_cent * told, stays ? stock.lines.size() - 1 : size_t(-1));
            if (m.source && m.flags & STOCK_COMES_AGAIN) stock.stand_in_order(m.source);
        }
        stock.store();
    }
    const i64 usual = unit_cost(item) ? unit_cost(item) : cost;  // what came back says nothing about it
    if (usual) follow_cost_with_prices(item, usual);             // what was free is not sold for nothing
}

// ---- Documents that are corrected or end

// Of what was posted for several at once.
void take_rest(MMD* item, u16 flags, __int128 more)
{
    StockLines stock(item);
    if (flags & ONE_COST) {
        SharedCost past(item, stock, flags & UNIT_COST);
        past.take_on(more);
        stock.share(past.worth(), stock.in_books() + more, flags & AVERAGE);
        past.store();
    } else {
        stock.follow_books(stock.in_books() + more);
    }
    stock.store();
}

// A mistyped bill has said what one costs: from now on those that are still there do.
void forget_cost(const Move& m, MMD* item, i64 cost, i64 now)
{
    if (!m.source || m.flags & KEEP_COST || unit_cost(item) != cost || now <= 0 || now == cost) return;
    fixput<i64>(item, rec::inv::cost, now);
    follow_cost_with_prices(item, now);
}

i64 newest_cost(const StockLines& stock)
{
    const auto newest = std::find_if(stock.lines.rbegin(), stock.lines.rend(),
                                     [](const StockLine& line) { return line.quantity > 0 && line.cost > 0; });
    return newest == stock.lines.rend() ? 0 : newest->cost;
}

// What a purchase brought leaves again at what was paid for it: its own goods while they are there. Those that have left
// are missing again, at what was posted for them: where the others made up for that, it is what they lack.
void take_out(const Move& m, MMD* item, i64 quantity, i64 cost)
{
    StockLines stock(item);
    i64 waits = stock.take_waiting() - m.waited;
    const __int128 in_books = stock.in_books();
    const StockLine own{cost, quantity, m.parts.serial, m.parts.lot, m.parts.location, m.source};
    const auto is_own = [&own](DMA by) { return own.source && by == own.source; };
    const auto costs_that = [cost](i64 one) { return same_cost(one, cost); };
    i64 left = quantity;
    __int128 dearer = 0;  // than what was paid, those that are found
    const auto take = [&](const auto& fits) {
        for (auto line = stock.lines.rbegin(); line != stock.lines.rend() && left; ++line) {
            if (line->quantity <= 0 || !line->same_stock(own) || !fits(*line)) continue;
            const i64 taken = std::min(left, line->quantity);
            dearer += __int128(line->cost - cost) * taken;
            if (!is_own(line->source))
                stock.note_gone({line->cost, line->cost, taken, line->source, !(m.flags & STOCK_ENDS)});
            line->quantity -= taken;
            left -= taken;
        }
    };
    if (m.sent_back) {
        const auto is_his = [&m](const StockLine& line) { return line.source == m.sent_back; };
        take([&](const StockLine& line) { return is_his(line) && same_cost(line.cost, cost); });
        const __int128 before = dearer;
        if (left && !stock.make_up({cost, -left, own.serial, own.lot, own.location, m.sent_back}))
            take(is_his);
        else
            left = 0;
        stock.sell(std::exchange(dearer, before) - before);
    }
    std::vector<StockLine> missing;
    __int128 sold_before = one_cent * m.sold_before;
    const auto miss = [&](const auto& fits) {
        for (Gone& one : stock.gone) {
            if (!is_own(one.by) || !fits(one)) continue;
            const i64 known = std::min(one.quantity, left);
            missing.push_back({one.posted, -known, own.serial, own.lot, own.location, own.source});
            if (one.went_back) missing.back().paid = 0;
            one.quantity -= known;
            left -= known;
            dearer += __int128(one.cost - cost) * known;
            sold_before += __int128(one.cost - one.posted) * known;
        }
    };
    take([&](const StockLine& line) { return is_own(line.source) && costs_that(line.paid); });
    miss([&](const Gone& one) { return costs_that(one.cost); });
    take([&](const StockLine& line) { return is_own(line.source); });
    miss([](const Gone&) { return true; });
    for (const i64 rounded : {0, 1}) take([&](const StockLine& line) { return std::abs(line.cost - cost) == rounded; });
    std::erase_if(stock.lines, [](const StockLine& line) { return !line.quantity; });
    for (const StockLine& line : missing) stock.add(line);
    if (left) {
        const bool is_rounded = !own.source || (dearer <= one_cent + quantity && -dearer <= one_cent + quantity);
        const i64 given_at = is_rounded ? cost : cost - divided(dearer, left),
                  missing_at = (given_at > 0 ? given_at : cost) + divided(sold_before, left);
        StockLine missed{missing_at > 0 ? missing_at : cost, -left, own.serial, own.lot, own.location, own.source};
        if (!is_rounded && given_at > 0) missed.paid = cost;
        stock.add(missed);
        sold_before = 0;
    }
    const i64 waits_again = i64(sold_before / one_cent);  // what others had left, and this one had posted
    waits -= waits_again;
    forget_cost(m, item, cost, newest_cost(stock));
    stock.settle(false, m.flags & STOCK_ENDS);  // others may come for them
    fill_missing(m, stock, false);
    follow_books(m, stock, in_books + posted_for(m, cost, -quantity) + one_cent * waits_again);
    stock.wait(waits);
    stock.store();
}

// What a document has told is cost of sales no longer. Answers what the books gain by that.
__int128 tell_less(const Move& m, MMD* item, DMA told_by, __int128 gained)
{
    const i64 told = i64(gained / one_cent);
    if (!told || !told_by || !m.moved || !(m.flags & STOCK_ENDS)) return 0;
    remember_told(m, item, told_by, told);
    return one_cent * told;
}

// The same where all have one cost.
void take_from_others(const Move& m, MMD* item, i64 quantity, i64 cost)
{
    StockLines stock(item);
    SharedCost past(item, stock, m.flags & UNIT_COST);
    __int128 in_books = stock.in_books() - one_cent * m.waited;
    const StockLine own{cost, quantity, m.parts.serial, m.parts.lot, m.parts.location, m.source};
    i64 left = quantity;
    for (const int strangers : {0, 1, 2})  // its own first, then those of its document's other lines
        for (auto line = stock.lines.rbegin(); line != stock.lines.rend(); ++line) {
            const int is_strange = line->source != own.source ? 2 : std::abs(line->paid - cost) > 1;
            if (line->quantity <= 0 || !line->same_stock(own) || is_strange > strangers) continue;
            const i64 taken = std::min(left, line->quantity);
            line->quantity -= taken;
            left -= taken;
        }
    const __int128 lost = -posted_for(m, cost, -quantity), before = past.worth();
    if (left) stock.add({cost, -left, own.serial, own.lot, own.location, own.source});
    const bool ends = m.flags & STOCK_ENDS;
    if (const std::optional<DMA> told_by = ends && !m.source ? past.take_return_away(quantity, cost) : std::nullopt) {
        in_books += tell_less(m, item, *told_by, past.worth() - before + lost + one_cent * m.sold_before);
    } else if (ends && m.source) {
        past.take_away(m.source, quantity, cost);
        past.tell(m.source);
    } else {
        past.left(quantity, cost, lost, true);
    }
    follow_past(m, stock, past, in_books - lost);
    forget_cost(m, item, cost, m.flags & UNIT_COST ? past.last_cost() : newest_cost(stock));
    past.store();
    stock.store();
}

// Goods that had left stand again where the next ones are taken, so that the same ones leave when the document is
// brought back.
void put_back(const Move& m, MMD* item, i64 quantity, i64 cost)
{
    StockLines stock(item);
    std::vector<StockLine>& lines = stock.lines;
    const i64 waits = stock.take_waiting() - m.waited;
    const __int128 in_books = stock.in_books();
    // At what they had cost: the others, which took the markup, take it back.
    const i64 stands_at = m.marked_up ? product_by(cost, m.without_markup, m.marked_up) : cost;
    StockLine back{stands_at, quantity, m.parts.serial, m.parts.lot, m.parts.location, m.source};
    // A vendor's credit was for more or less than they had cost: what he didn't find there is missing at his price.
    __int128 credited = m.posted && !m.marked_up ? one_cent * (*m.posted - m.sold_before) : back.worth();
    const i64 price = divided(credited, quantity), missing_at = std::abs(price - back.cost) > 1 ? price : back.cost;
    const auto next_to_leave = [&] { return m.flags & LAST_FIRST ? lines.end() : lines.begin(); };
    // What a customer had brought back of a sale stands behind others: the rest of it doesn't join them there.
    const auto is_behind_others = [&](const StockLine& like) {
        const auto is_other = [&](const StockLine& line) { return line.quantity > 0 && line.same_stock(like); };
        if (m.flags & LAST_FIRST) return &*std::find_if(lines.rbegin(), lines.rend(), is_other) != &like;
        return &*std::ranges::find_if(lines, is_other) != &like;
    };
    const auto joins_others = [&](const StockLine& own) {
        const auto like = std::ranges::find_if(lines, [&](const StockLine& line) {
            return line.quantity > 0 && line.cost == own.cost && line.source == own.source && line.same_stock(own) &&
                   (m.posted || !is_behind_others(line));
        });
        if (like != lines.end()) like->quantity += own.quantity;
        return like != lines.end();
    };
    std::erase_if(stock.gone,  // it ends
                  [&m](const Gone& one) { return one.by && one.by == m.source && one.cost != one.posted; });
    const i64 told = come_back(m, item, stock, back, missing_at, [&](const StockLine& own, bool went_back) {
        if (!joins_others(own)) lines.insert(went_back ? stock.place_of(own.source) : next_to_leave(), own);
    });
    credited -= __int128(missing_at) * (quantity - back.quantity);
    // The others, which made up for the rest of his credit, have their own cost again.
    const __int128 more = credited - back.worth(), rounding = one_cent + quantity;  // of the sum, and of each
    if (back.quantity && (more > rounding || -more > rounding)) {
        StockLine shared = back;
        const __int128 before = stock.worth();
        stock.join_parted();
        shared.cost = divided(credited + before - stock.worth(), back.quantity);
        if (stock.share_with_others(shared)) back.quantity = 0;
    }
    if (back.quantity && !joins_others(back)) {
        const bool is_gift = m.source || (m.comes_back && !(m.flags & STOCK_ENDS));
        if (!back.cost && is_gift)  // a vendor gives them away, or their kit: they stand behind what was paid for
            lines.push_back(back);
        else if (back.cost || !stock.share_with_others(back))
            lines.insert(next_to_leave(), back);
    }
    fill_missing(m, stock, false);
    stock.settle(false, m.flags & STOCK_ENDS);
    follow_books(m, stock, in_books + posted_for(m, cost, quantity) + one_cent * told);
    stock.wait(waits);
    stock.store();
}

// The same where all have one cost.
void put_back_to_others(Move m, MMD* item, i64 quantity, i64 cost)
{
    StockLines stock(item);
    SharedCost past(item, stock, m.flags & UNIT_COST);
    const __int128 gained = posted_for(m, cost, quantity) - one_cent * std::exchange(m.sold_before, 0),
                   before = past.worth();
    __int128 in_books = stock.in_books() + gained - one_cent * m.waited;
    const DMA told_by = past.come_back(quantity, cost, gained, m.posted.has_value());
    const i64 own = std::max<i64>(divided(past.worth() - before, quantity), 0);
    const StockLine back{own, quantity, m.parts.serial, m.parts.lot, m.parts.location, m.source};
    const auto like = std::ranges::find_if(stock.lines, [&](const StockLine& line) {
        const bool costs_that = m.flags & AVERAGE || line.cost == back.cost;
        return line.quantity > 0 && costs_that && line.source == back.source && line.same_stock(back);
    });
    if (like != stock.lines.end())
        like->quantity += quantity;
    else
        stock.lines.insert(stock.lines.begin(), back);
    in_books += tell_less(m, item, told_by, past.worth() - before - gained);
    follow_past(m, stock, past, in_books);
    past.store();
    stock.store();
}

void take_back_to(Move& m, MMD* item, i64 change, i64 cost)
{
    if (!change) return;
    if (m.flags & ONE_COST)
        change > 0 ? put_back_to_others(m, item, change, cost) : take_from_others(m, item, -change, cost);
    else
        change > 0 ? put_back(m, item, change, cost) : take_out(m, item, -change, cost);
    m.sold_before = m.waited = 0;
}

void take_back(Move m, MMD* item, i64 change, i64 cost)
{
    if (change > 0 && m.flags & MARKUP && !m.source && !m.pws->gets->composing) {
        m.marked_up = cost;
        m.without_markup = without_markup(item, cost);
    }
    if (m.flags & NO_STOCK) return void(move_kit(m, item, change, cost));
    const Moved own = m.plan ? m.plan->take() : Moved{};
    m.sold_before = own.cost_of_sales - own.waited;
    m.waited = own.waited;
    remember(m, item, change, own.without_place, own.without_lot);
    const bool is_return = !m.source && are_together(own.taken, -change, cost);
    const bool is_whole = m.flags & ONE_COST || (!m.posted && !m.marked_up);
    const bool has_own_costs = own.taken.size() > 1 && is_whole && (change > 0 || is_return);
    if (!own.without_place && !own.without_lot && !has_own_costs) return take_back_to(m, item, change, cost);
    const Move whole = m;
    __int128 shared = 0;
    if (!m.shared) m.shared = &shared;
    if (has_own_costs) {  // the last first: what left first stands in front again
        m.posted.reset();
        for (auto one = own.taken.rbegin(); one != own.taken.rend(); ++one)
            take_back_to(m, item, change > 0 ? one->quantity : -one->quantity, one->cost);
    } else {
        take_back_to(m, item, change - own.without_place - own.without_lot, cost);
        m.parts.location = 0;
        take_back_to(m, item, own.without_place, cost);
        m.parts.lot = 0;
        take_back_to(m, item, own.without_lot, cost);
    }
    if (!whole.shared) take_rest(item, m.flags, posted_for(whole, cost, change) - shared);
}

// Receipts and shortages of one stock at one cost cancel out.
void merge_opposites(MMD* item)
{
    StockLines stock(item);
    std::vector<StockLine>& lines = stock.lines;
    if (lines.size() >= 20) return;
    bool changed = false;
    for (size_t i = 0; i < lines.size(); ++i)
        for (size_t k = i + 1; k < lines.size(); ++k) {
            if (!lines[i].same_stock(lines[k]) || lines[i].source != lines[k].source ||
                lines[i].cost != lines[k].cost || (lines[i].quantity < 0) == (lines[k].quantity < 0))
                continue;
            lines[i].quantity += lines[k].quantity;
            lines.erase(lines.begin() + i64(k));
            if (!lines[i].quantity) lines.erase(lines.begin() + i64(i));
            changed = true;
            i = size_t(-1);
            break;
        }
    if (changed) stock.store();
}

// A record that must change and is held by another user stops the whole filing: stock left wrong in silence is worse.
MMD* read_to_change(u16 dbcur, DMA address, u16 file)
{
    MMD* record = rcredlf(dbcur, address, file);
    const uchar* holder = krt_locked_by();
    if (record || !holder[0]) return record;
    message(MSGF_TIMED | MSGF_ATTENTION, locked_by(holder, "Nothing was filed.").c_str());
    krt_rollback();
    return nullptr;
}

// What the item has of each part of the move.
OfParts held_of(const Move& m, MMD* item)
{
    OfParts held{};
    const StockLines stock(item);
    for (const StockLine& line : stock.lines) {
        if (line.serial == m.parts.serial) held[0] += line.quantity;
        if (line.lot == m.parts.lot) held[1] += line.quantity;
        if (line.location == m.parts.location) held[2] += line.quantity;
    }
    return held;
}

void add_change(std::optional<OfParts>& sum, const OfParts& before, const OfParts& now)
{
    if (!sum) sum.emplace();
    for (size_t n = 0; n < now.size(); ++n) (*sum)[n] += now[n] - before[n];
}

// Whatever number money was sold under is a gift certificate from then on.
void count_parts(const Move& m, const OfParts& changes, bool is_money, i64 amount)
{
    const std::array parts = {m.parts.serial, m.parts.lot, m.parts.location};
    for (size_t n = 0; n < parts.size(); ++n) {
        Record part(parts[n] ? read_to_change(m.dbcur, parts[n], gbl->invauxfile[m.dbcur]) : nullptr);
        if (!part) continue;
        u16 kind = fixget<u16>(part, rec::aux::flags);
        if (is_money && !(kind & (rec::aux::f_serial | rec::aux::f_location))) kind |= rec::aux::f_amount;
        const i64 count = parts_on_hand(part) + (kind & rec::aux::f_amount ? amount : changes[n]);
        fixput<i32>(part, rec::aux::on_hand, short_count(count));
        fixput<i64>(part, rec::aux::long_on_hand, count);
        kind = u16(kind & ~rec::aux::f_dormant);
        if (count <= 0 && kind & rec::aux::f_serial) kind |= rec::aux::f_dormant;
        fixput<u16>(part, rec::aux::flags, kind);
        rcwrtd(m.dbcur, part.release());
    }
}

constexpr u16 deepest_kit = 16;

// Those that moved before, else as the kit is put together today.
std::vector<Moved> parts_of(const Move& m, MMD* kit, i64 quantity, u16 only_part = 0)
{
    std::vector<Moved> parts;
    if (is_planned(m)) {
        parts = m.plan->all;
        for (Moved& part : parts)
            if (m.turned) part.quantity = -part.quantity;
        std::erase_if(parts, [](const Moved& part) { return !part.quantity; });
        return parts;
    }
    const u16 last = only_part ? only_part : rllin(kit, rec::inv::part);
    for (u16 n = only_part ? only_part : u16(1); n <= last; ++n)
        parts.push_back({rlget(kit, rec::inv::part, n),
                         product_by(s8btd(fdget(kit, rec::inv::part_quantity, n)), quantity, one_piece)});
    return parts;
}

// What one of a kit's parts was posted at.
i64 left_at(const Moved& part)
{
    __int128 worth = 0;
    i64 quantity = 0;
    for (const Moved::Taken& one : part.taken) {
        worth += __int128(one.cost) * one.quantity;
        quantity += one.quantity;
    }
    return divided(worth, quantity);
}

bool is_work(const Move& m, MMD* part) { return m.flags & NO_STOCK && !rllin(part, rec::inv::part); }

// Work that has an account of its own: the goods of its kit would else pay for it.
bool posts_itself(const Move& m, MMD* part)
{
    return m.posts_work && is_work(m, part) && krt_link_on_file(part, rec::inv::accounts, 1);
}

void post_work(const Move& m, MMD* part, i64 cost, i64 moved)
{
    if (m.kit_cost_now && !m.comes_back) cost = product_by(cost, m.kit_cost, m.kit_cost_now);
    const i64 cents = divided(__int128(cost) * moved, i64(one_cent));
    if (!cents) return;
    *m.shared += one_cent * cents;
    remember(m, part, 0);
    m.moved->back().cost_of_sales = -cents;
    m.moved->back().is_work = true;
}

// Moves the parts of a kit and answers their value for one kit; nothing when it has none.
std::optional<i64> compose_parts(const Move& move, MMD* kit, i64 quantity, u16 only_part)
{
    get_static& state = *move.pws->gets;
    const u16 file = gbl->invfile[move.dbcur];
    const std::vector<Moved> parts = parts_of(move, kit, quantity, only_part);
    if (parts.empty() || !parts[0].item) return {};
    const Keep composing(state.composing, u16(state.composing + 1));
    if (state.composing > deepest_kit) {
        if (move.only_compute) return 0;
        krt_rollback();  // first: the box waits for a key, and waiting lands what was written
        message(MSGF_NOTE | MSGF_LOG, ("Item " + std::string(ctext(fdget(kit, rec::inv::number, 1)).line()) +
                                       " is a part of itself. Nothing was filed.")
                                          .c_str());
        return 0;
    }
    __int128 value = 0, of_work = 0;
    std::vector<i64> work_costs(parts.size());
    if (move.only_compute && move.part_costs) move.part_costs->assign(parts.size(), 0);
    for (size_t n = 0; n < parts.size(); ++n) {
        const DMA address = parts[n].item;
        Record part(!address            ? nullptr
                    : move.only_compute ? rcredf(move.dbcur, address, file)
                                        : read_to_change(move.dbcur, address, file));
        if (!part) continue;
        Move own = move;
        own.flags = u16((stock_flags(move.dbcur, part) & ~CALLERS_OWN) | MARKUP |
                        (move.flags & (STOCK_ENDS | STOCK_TAKEN_BACK)));
        own.source = 0;
        own.posted.reset();
        own.part_costs = nullptr;
        if (is_planned(move)) {
            own.flags = u16(own.flags & ~NO_STOCK);
            own.plan->next = n;
            own.sold_before = parts[n].cost_of_sales;
        }
        const i64 moved = parts[n].quantity;
        const bool counts = move.of_kit && !move.only_compute && !(own.flags & NO_STOCK);
        const OfParts held = counts ? held_of(own, part) : OfParts();
        i64 cost = s8btd(fdget(part, rec::inv::stock_cost, 1));
        if (!cost) cost = unit_cost(part);
        const bool comes_back = moved && move.comes_back;
        if (comes_back && move.only_compute && !parts[n].taken.empty()) {
            cost = left_at(parts[n]);
        } else if (comes_back && move.kit_cost_now) {
            cost = product_by(move.part_costs->at(n), move.kit_cost, move.kit_cost_now);
            const bool is_new = moved > 0 && !(own.flags & (NO_STOCK | STOCK_TAKEN_BACK));
            if (is_new && own.flags & ONE_COST) {  // else the next kits take them along, and they stand in front
                receive(own, part, moved, cost, 0);
            } else {
                take_back(own, part, moved, cost);
            }
            if (is_new && move.moved && move.moved->back().taken.size() < 2) move.moved->back().taken = {{cost, moved}};
        } else if (moved) {
            cost = change_stock(own, part, moved, cost);
        }
        const bool is_apart = posts_itself(own, part), is_asked = move.comes_back || move.posted,
                   bears_none = move.only_compute && is_asked && is_work(own, part) && !is_apart;
        if (!move.only_compute && is_apart) post_work(own, part, cost, moved);
        (bears_none ? of_work : value) += __int128(cost) * moved;
        if (move.only_compute && move.part_costs) (bears_none ? work_costs : *move.part_costs).at(n) = cost;
        if (move.only_compute) continue;
        if (counts) add_change(*move.of_kit, held, held_of(own, part));
        fixput<i64>(part, rec::inv::kit_cost, cost);
        if (!unit_cost(part)) fixput<i64>(part, rec::inv::cost, cost);
        rcwrtd(move.dbcur, part.release());
    }
    // What is posted for the kit is shared by its goods, if it has any: work has no stock that could bear some of it.
    if (!value) {
        value = of_work;
        if (of_work && move.part_costs) *move.part_costs = work_costs;
    }
    const i64 cost = divided(value, quantity);
    const bool has_own = move.comes_back && move.kit_cost_now;  // which its parts share only but for rounding
    if (!move.only_compute && !is_planned(move)) fixput<i64>(kit, rec::inv::cost, has_own ? move.kit_cost : cost);
    return cost;
}

// The first part that is counted takes what was rounded when all shared what is posted for their kit.
bool take_rest_of_kit(const Move& m, MMD* kit, __int128 more, u16 depth = 0)
{
    const u16 file = gbl->invfile[m.dbcur];
    if (depth >= deepest_kit) return false;
    for (const Moved& one : parts_of(m, kit, one_piece)) {
        const Record part(rcredf(m.dbcur, one.item, file));
        const u16 flags = part ? stock_flags(m.dbcur, part) : NO_STOCK;
        if (!part || (flags & NO_STOCK && !is_planned(m))) {
            if (part && take_rest_of_kit(m, part, more, u16(depth + 1))) return true;
            continue;
        }
        Record own(read_to_change(m.dbcur, one.item, file));
        if (!own) return false;
        take_rest(own, flags, more);
        return rcwrtd(m.dbcur, own.release()) != 0;
    }
    return false;
}

// Other work stays on the account of its kit.
bool has_only_own_accounts(const Move& m, MMD* kit, u16 depth = 0)
{
    for (const Moved& one : parts_of(m, kit, one_piece)) {
        const Record part(depth < deepest_kit ? rcredf(m.dbcur, one.item, gbl->invfile[m.dbcur]) : nullptr);
        if (!part) continue;
        const bool is_kit = rllin(part, rec::inv::part);
        if (is_kit ? !has_only_own_accounts(m, part, u16(depth + 1)) : !krt_link_on_file(part, rec::inv::accounts, 1))
            return false;
    }
    return true;
}

// In a kit of nothing but work the last one takes it: it would else stay on the kit's account, where no goods stand.
void leave_rest_to_work(const Move& m, MMD* kit, __int128 more)
{
    if (!m.moved || m.moved->empty() || !m.moved->back().is_work || !has_only_own_accounts(m, kit)) return;
    m.moved->back().cost_of_sales -= divided(more, i64(one_cent));
}

// A kit is posted in one, perhaps at another price than its parts cost: they share that by what they cost now.
std::optional<i64> move_kit(Move m, MMD* kit, i64 change, std::optional<i64> comes_back_at)
{
    if (m.only_compute) return compose_parts(m, kit, change);
    const Move whole = m;
    __int128 shared = 0;
    if (!m.shared) {
        m.shared = &shared;
        m.posts_work = m.moved && (m.flags & STOCK_GIVEN_BACK || (!m.posted && !comes_back_at));
    }
    const bool is_marked_up = change < 0 && m.flags & MARKUP && !m.pws->gets->composing;
    const bool has_own_price = comes_back_at || is_marked_up || m.posted;
    std::vector<i64> part_costs;
    m.part_costs = &part_costs;
    m.comes_back = false;
    if (has_own_price) {
        Move asking = m;
        asking.only_compute = true;
        asking.kit_cost_now = 0;  // that of a kit of which this one is a part
        asking.turned = change > 0;
        asking.comes_back = comes_back_at.has_value();
        if (!m.posted) m.before = nullptr;  // their markup was on it
        TakenBefore before = m.before ? *m.before : TakenBefore();
        asking.before = &before;
        m.kit_cost_now = compose_parts(asking, kit, -std::abs(change)).value_or(0);
        m.kit_cost = comes_back_at ? *comes_back_at
                     : m.posted    ? product_by(*m.posted, i64(one_cent), change)
                                   : with_markup(kit, m.kit_cost_now);
    }
    m.comes_back = comes_back_at.has_value();
    const std::optional<i64> cost = compose_parts(m, kit, change);
    if (!cost || whole.shared) return cost;
    const __int128 rest = posted_for(whole, has_own_price ? m.kit_cost : *cost, change) - shared;
    if (rest && !take_rest_of_kit(m, kit, rest)) leave_rest_to_work(m, kit, rest);
    return is_marked_up ? m.kit_cost_now : *cost;  // what the markup was put on; the same part twice may cost less
}

void add_to_count(MMD* item, i32 slot, doubleint* change, i64 factor)
{
    if (!change) return;
    if (factor) *change = product_by(*change, factor, one_piece);
    fixput<i32>(item, slot, i32(fixget<i32>(item, slot) + *change));
}

DMA value_of(const DMA* address) { return address ? *address : 0; }

bool refuses_varieties()
{
    const WithBits quiet(krt_pws()->G_control, GC_QUIET);
    return DatabaseIsSeedCompany();
}

// What a caller wants changed of an item. Null: nothing of that kind, and no answer.
struct Change {
    u16 flag;
    DMA *item, *serial, *lot, *location;
    doubleint *on_hand, *in_transit = nullptr, *committed = nullptr;
    doubleint *cost, *cost_adjustment = nullptr, *price;
    DMA document;
    std::optional<i64> posted = {};       // cents that the books gain; none: what the goods cost
    std::vector<Moved>* moved = nullptr;  // what is to move, and then what did; empty: as the item says today
    TakenBefore* before = nullptr;

    bool is_taken_back() const { return flag & STOCK_TAKEN_BACK; }
    i64 price_each() const { return price ? *price : 0; }
};

// The goods themselves. Answers what one of them costs.
i64 change_on_hand(const Change& c, Move& move, MMD* item, i64 cost, i64 factor)
{
    if (factor) {
        *c.on_hand = product_by(*c.on_hand, factor, one_piece);
        cost = product_by(cost, one_piece, factor);
        if (c.cost_adjustment) *c.cost_adjustment = product_by(*c.cost_adjustment, one_piece, factor);
    }
    const bool is_money = fixget<u32>(item, rec::inv::flags2) & rec::inv::f2_amount;  // as gift certificates are kept
    const i64 amount = -product_by(*c.on_hand, c.price_each(), one_piece), change = is_money ? amount : *c.on_hand;
    const i64 adjustment = c.cost_adjustment ? *c.cost_adjustment : 0;
    const bool counts = !move.only_compute && !(move.flags & NO_STOCK) && !is_money;
    const OfParts held = counts ? held_of(move, item) : OfParts();
    if (c.is_taken_back() && change) {
        take_back(move, item, change, cost);
    } else if (change > 0) {
        receive(move, item, change, cost, adjustment);
    } else if (change < 0) {
        const i64 before = cost;
        cost = change_stock(move, item, change, cost + adjustment);
        if (!unit_cost(item)) fixput<i64>(item, rec::inv::cost, before);
        if (factor) cost = product_by(factor, cost, one_piece);
    }
    if (move.only_compute) return cost;
    if (c.moved && std::ranges::all_of(*c.moved, &Moved::is_work)) remember(move, item, 0);
    merge_opposites(item);
    // A place that ran short had less to give than the document says: the rest came from elsewhere.
    if (counts) add_change(*move.of_kit, held, held_of(move, item));
    // What was used up at once never stood at its place, though the item's account may say otherwise by now.
    const bool stood_nowhere =
        is_planned(move) && move.flags & NO_STOCK && !(fixget<u16>(item, rec::inv::flags) & NO_STOCK);
    const i64 whole = stood_nowhere ? 0 : *c.on_hand;
    count_parts(move, move.of_kit->value_or(OfParts{whole, whole, whole}), is_money, amount);
    return cost;
}

DMA change_item(const Change& c)
{
    PWS* pws = krt_pws();
    if (!pws->gets) ini_G_get();
    get_static& state = *pws->gets;
    const u16 dbcur = get_thread_dbcur();
    if (refuses_varieties()) {
        message(MSGF_LOG,
                "Attempt to adjust a variety record with invmod(). Please report this to your software supplier.");
        if (c.cost) *c.cost = 0;
        return 0;
    }
    i64 cost = c.cost ? *c.cost : 0;
    const i64 callers_cost = pws->G_1control & GC1_KEEP_COST ? cost : 0;
    const bool only_compute = pws->G_1control & GC1_COST_ONLY;
    const u16 file = gbl->invfile[dbcur];
    const auto finish = [&](DMA result) {
        if (c.cost) *c.cost = callers_cost ? callers_cost : cost;
        return result;
    };
    if (!value_of(c.item)) return finish(0);
    Record item(only_compute ? rcredf(dbcur, *c.item, file) : read_to_change(dbcur, *c.item, file));
    if (!item) return finish(0);
    if (c.location && !*c.location) *c.location = gbl->G_default_location;

    const u32 second = fixget<u32>(item, rec::inv::flags2);
    state.cost_by_count = second & rec::inv::f2_by_count ? 1 : 0;
    if (state.cost_by_count && !c.is_taken_back()) cost = product_by(second >> 25, c.price_each(), 100);
    Move move{pws,
              dbcur,
              u16(c.flag | (stock_flags(dbcur, item) & ~CALLERS_OWN)),
              {value_of(c.serial), value_of(c.lot), value_of(c.location)},
              c.flag & STOCK_SENT_BACK ? 0 : c.document,
              only_compute,
              c.moved};
    move.before = c.before;
    if (!move.source) move.sent_back = c.document;
    Plan plan;
    if (c.moved && !c.moved->empty()) {
        plan.all = std::exchange(*c.moved, {});
        move.plan = &plan;
    }
    if (is_planned(move)) move.flags = u16(plan.moves_itself(*c.item) ? move.flags & ~NO_STOCK : move.flags | NO_STOCK);
    move.posted = c.posted;
    std::optional<OfParts> changes;
    move.of_kit = &changes;
    const i64 factor = c.flag & STOCK_AS_BOUGHT ? fixget<i32>(item, rec::inv::unit_factor) : 0;
    const bool is_asked_cost = pws->G_1control & (GC1_COST_ONLY | GC1_KEEP_COST) || cost <= 0;
    if (is_asked_cost && !state.cost_by_count && !c.is_taken_back()) cost = unit_cost(item);

    if (c.on_hand && *c.on_hand)
        cost = change_on_hand(c, move, item, cost, factor);
    else if (!state.cost_by_count)
        cost = unit_cost(item);
    if (only_compute) return finish(0);
    add_to_count(item, rec::inv::in_transit, c.in_transit, factor);
    add_to_count(item, rec::inv::committed, c.committed, factor);
    return finish(rcwrtd(dbcur, item.release()));
}

}  // namespace

u16 stock_flags(u16 dbcur, MMD* item)
{
    u16 own = fixget<u16>(item, rec::inv::flags);
    // Whoever sells a kit takes its parts off their shelves: one that is bought comes to stand there.
    if (own & rec::inv::f_kit && rlget(item, rec::inv::part, 1)) own |= NO_STOCK;
    return own & (LAST_FIRST | AVERAGE | UNIT_COST | KEEP_COST) ? own : u16(own | usual_costing(dbcur));
}

DMA invmod(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* in_transit,
           doubleint* committed, doubleint* cost, doubleint* cost_adjustment, doubleint* price, DMA document)
{
    return change_item({.flag = flag,
                        .item = item,
                        .serial = serial,
                        .lot = lot,
                        .location = location,
                        .on_hand = on_hand,
                        .in_transit = in_transit,
                        .committed = committed,
                        .cost = cost,
                        .cost_adjustment = cost_adjustment,
                        .price = price,
                        .document = document});
}

DMA move_stock(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* cost,
               doubleint* price, DMA document, std::optional<i64> posted, std::vector<Moved>& moved)
{
    TakenBefore none;
    return move_stock_again(flag, item, serial, lot, location, on_hand, cost, price, document, posted, moved, none);
}

DMA move_stock_again(ushort flag, DMA* item, DMA* serial, DMA* lot, DMA* location, doubleint* on_hand, doubleint* cost,
                     doubleint* price, DMA document, std::optional<i64> posted, std::vector<Moved>& moved,
                     TakenBefore& before)
{
    return change_item({.flag = flag,
                        .item = item,
                        .serial = serial,
                        .lot = lot,
                        .location = location,
                        .on_hand = on_hand,
                        .cost = cost,
                        .price = price,
                        .document = document,
                        .posted = posted,
                        .moved = &moved,
                        .before = &before});
}

void invadd(ushort dbcur, ushort flag, doubleint* on_hand, doubleint* cost, doubleint* cost_adjustment, MMD* record,
            DMA*, DMA* serial, DMA* lot, DMA* location, DMA document)
{
    PWS* const pws = krt_pws();
    const bool only_compute = pws->G_1control & GC1_COST_ONLY;
    const Move move{pws, dbcur, flag, {value_of(serial), value_of(lot), value_of(location)}, document, only_compute};
    receive(move, record, on_hand ? *on_hand : 0, *cost, cost_adjustment ? *cost_adjustment : 0);
}

bool fill_from_others(u16 dbcur, DMA item, DMA ended, std::vector<Moved>& told)
{
    Record own(read_to_change(dbcur, item, gbl->invfile[dbcur]));
    if (!own) return !krt_locked_by()[0];
    const u16 flags = stock_flags(dbcur, own);
    if (flags & NO_STOCK) return true;
    StockLines stock(own);
    if (flags & ONE_COST && !ended) return true;
    if (flags & ONE_COST) {
        SharedCost past(own, stock, flags & UNIT_COST);
        const i64 sold = i64((stock.in_books() - past.worth()) / one_cent);
        const DMA other = sold ? past.hand_over(ended) : 0;
        if (!other) return true;
        told.push_back({item, 0});
        told.back().told_by = other;
        told.back().cost_of_sales = -sold;
        stock.share(past.worth(), stock.in_books() - one_cent * sold, flags & AVERAGE);
        past.store();
        stock.store();
        return rcwrtd(dbcur, own.release()) != 0;
    }
    if (std::ranges::none_of(stock.lines, [](const StockLine& line) { return line.quantity < 0; })) return true;
    const i64 waits = stock.take_waiting();
    const __int128 in_books = stock.in_books();
    const std::vector<Gone> news = stock.fill_from_others(ended);
    const i64 sold = stock.take_cost_of_sales();
    i64 untold = sold;
    for (const Gone& one : news) {
        told.push_back({item, 0});
        told.back().told_by = one.by;
        told.back().cost_of_sales = divided(__int128(one.posted - one.cost) * one.quantity, i64(one_cent));
        untold += told.back().cost_of_sales;
    }
    stock.follow_books(in_books - one_cent * sold);
    stock.wait(waits + untold);
    stock.store();
    return rcwrtd(dbcur, own.release()) != 0;
}

i64 cost_by_now(u16 dbcur, MMD* item, i64 cost)
{
    const u16 flags = stock_flags(dbcur, item);
    const StockLines stock(item);
    if (flags & ONE_COST) return SharedCost(item, stock, flags & UNIT_COST).cost_by_now(cost);
    const auto known = std::find_if(stock.gone.rbegin(), stock.gone.rend(),
                                    [cost](const Gone& one) { return same_cost(one.posted, cost); });
    return known == stock.gone.rend() ? cost : known->cost;
}

i64 worth_in_books(MMD* item) { return divided(StockLines(item).in_books(), i64(one_cent)); }

ushort compose(ushort dbcur, doubleint* on_hand, doubleint* cost, MMD* kit, DMA*, DMA* serial, DMA* lot, DMA* location,
               ushort line)
{
    const Move move{krt_pws(), dbcur, 0, {value_of(serial), value_of(lot), value_of(location)}, 0, false};
    const std::optional<i64> of_parts = compose_parts(move, kit, *on_hand, line);
    if (!of_parts) return 0;
    *cost = *of_parts;
    *on_hand = 0;
    return 1;
}
