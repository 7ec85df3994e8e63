// Which stock lines goods leave and come to, and what they cost.
#include "shelf.h"

// What is costed at the last cost leaves with the goods that have it.
constexpr u16 newest_first = rec::inv::f_last_first | rec::inv::f_unit_cost;

Shelf::Shelf(MMD* record, u16 its_flags)
    : item(record ? record->MMD_RCD->RCD_mlDMA : 0),
      flags(its_flags),
      cost(fixget<i64>(record, rec::inv::cost)),
      stock_(record)
{
}

// One for each stock line.
void Shelf::note(const Moved& move)
{
    if (!move.quantity && !move.cents) return;
    stock_.add(move);
    const auto same = std::ranges::find(moves, move.stock_line, &Moved::stock_line);
    if (same == moves.end()) return moves.push_back(move);
    same->quantity += move.quantity;
    same->cents += move.cents;
    if (!same->quantity && !same->cents) moves.erase(same);
}

// ---- Goods that leave

i64 Shelf::Leaving::add(Worth more)
{
    const i64 before = in_cents(worth);
    worth += more;
    return in_cents(worth) - before;
}

// The first to leave are those that this line had before it was corrected, or that came with the bill which the vendor credits.
// Then those go that have cost what is posted for them, and then any that lie there. Where these are too few, others help out
// that lie nowhere in particular.
Worth Shelf::issue(const ToMove& wanted, i64 quantity)
{
    fill_missing();
    const StockLines before = stock_;
    const i64 posted = divided(one_cent * wanted.cents.value_or(0), wanted.quantity);
    const auto costs_that = [posted](const StockLine& line) {
        return posted && std::abs(divided(one_cent * line.cents, line.quantity) - posted) <= 1;
    };
    const auto all_at = [](const StockPlace& at) {
        return [at](const StockLine& line) { return line.at.same_stock(at) ? line.quantity : 0; };
    };
    const auto all_there = all_at(wanted.at);

    Leaving leaving{wanted.cents == 0, quantity};
    take(leaving, [&](const StockLine& line) { return std::min(moved_before(wanted, line), all_there(line)); });
    take(leaving, [&](const StockLine& line) { return costs_that(line) ? all_there(line) : 0; });
    take(leaving, all_there);
    take(leaving, all_at({wanted.at.serial, wanted.at.lot}));
    take(leaving, all_at({wanted.at.serial}));
    if (flags & rec::inv::f_average && !leaving.is_free) cost_as_average(leaving, before, wanted.at);
    if (leaving.open) run_short(leaving, wanted.at);
    clear_empty();
    return leaving.worth;
}

i64 Shelf::moved_before(const ToMove& wanted, const StockLine& line) const
{
    i64 moved = 0;
    for (const Moved& one : wanted.moved_before)
        if (one.item == item && one.stock_line == line.number) moved += one.quantity;
    return std::abs(moved);
}

// One stock line after the other. An average is what as much of each costs.
void Shelf::take(Leaving& leaving, const HowMany& how_many)
{
    std::vector<StockLine> there;
    i64 pieces = 0;
    for (const StockLine& line : stock_.lines)
        if (const i64 most = line.quantity > 0 && leaving.open ? how_many(line) : 0) {
            there.push_back({line.number, most, product_by(line.cents, most, line.quantity), line.at});
            pieces += most;
        }
    if (flags & newest_first) std::ranges::reverse(there);
    for (const StockLine& line : there) {
        const i64 quantity = flags & rec::inv::f_average
                                 ? product_by(std::min(leaving.open, pieces), line.quantity, pieces)
                                 : std::min(leaving.open, line.quantity);
        pieces -= line.quantity;
        if (!quantity) continue;
        leaving.open -= quantity;
        leaving.found += quantity;
        const i64 cents = leaving.is_free ? 0 : leaving.add(one_cent * line.cents * quantity / line.quantity);
        note({item, line.number, -quantity, -cents, line.at});
    }
}

// All places have one average cost. What the goods of this one have cost beyond it stays with the others.
void Shelf::cost_as_average(Leaving& leaving, const StockLines& before, const StockPlace& here)
{
    const auto is_here = [&here](const StockLine& line) {
        return line.number != evened_out && line.at.same_stock(here);
    };
    if (std::ranges::all_of(before.lines, is_here)) return;
    const i64 more = before.average_of(leaving.found) - in_cents(leaving.worth);
    note({item, evened_out, 0, -leaving.add(one_cent * more)});
}

// What isn't there costs what its item says, on average what the others do, until it comes.
void Shelf::run_short(Leaving& leaving, StockPlace at)
{
    at.source = 0;
    const auto missing = std::ranges::find_if(stock_.lines, [&at](const StockLine& line) {
        return line.quantity < 0 && !line.at.source && line.at.same_stock(at);
    });
    const i64 number = missing == stock_.lines.end() ? stock_.new_number() : missing->number,
              others = divided(leaving.worth, leaving.found),
              each = cost <= 0 || (flags & rec::inv::f_average && others > 0) ? others : cost;
    note({item, number, -leaving.open, -leaving.add(Worth(each) * leaving.open), at});
}

// ---- Goods that come

// What a customer brings back comes to the stock lines that it had left, as many to each, and is worth what it was. A bill
// that is corrected keeps its stock line.
void Shelf::receive(const ToMove& wanted, i64 quantity, i64 cents)
{
    i64 number = stock_.new_number(), sold = 0;
    Moves sale;
    for (const Moved& one : wanted.moved_before) {
        if (one.item != item || !one.stock_line || !one.at.same_stock(wanted.at)) continue;
        if (one.quantity > 0) number = one.stock_line;
        if (one.quantity >= 0) continue;
        sale.push_back(one);
        sold -= one.quantity;
    }
    for (const Moved& one : sale) {
        const i64 back = product_by(std::min(quantity, sold), -one.quantity, sold),
                  worth = product_by(one.cents, back, one.quantity);
        sold += one.quantity;
        quantity -= back;
        cents -= worth;
        put({item, one.stock_line, back, worth, one.at});
    }
    put({item, number, quantity, cents, wanted.at});
    fill_missing();
}

// What is missing of them is filled first, and keeps the cost at which it had left.
void Shelf::put(Moved goods)
{
    const std::vector<StockLine> lines = stock_.lines;
    for (const StockLine& missing : lines) {
        if (missing.quantity >= 0 || !goods.quantity || !missing.at.same_stock(goods.at)) continue;
        const i64 quantity = std::min(goods.quantity, -missing.quantity);
        note({item, missing.number, quantity, product_by(missing.cents, quantity, missing.quantity), missing.at});
        goods.cents -= product_by(goods.cents, quantity, goods.quantity);
        goods.quantity -= quantity;
    }
    if (goods.quantity) note(goods);
}

// Goods that are gone are worth nothing.
void Shelf::clear_empty()
{
    const std::vector<StockLine> lines = stock_.lines;
    const bool has_goods = std::ranges::any_of(lines, [](const StockLine& line) { return line.quantity > 0; });
    for (const StockLine& line : lines) {
        if (line.number == evened_out && has_goods) continue;
        if (!line.quantity || (line.quantity > 0 && line.cents < 0)) note({item, line.number, 0, -line.cents, line.at});
    }
}

// Goods that are there fill what is missing as if they came now.
void Shelf::fill_missing()
{
    clear_empty();
    std::vector<StockLine> there = stock_.lines;
    if (std::ranges::all_of(there, [](const StockLine& line) { return line.quantity >= 0; })) return;
    if (flags & newest_first) std::ranges::reverse(there);
    for (const StockLine& line : there) {
        if (line.quantity <= 0) continue;
        const Moved goods{item, line.number, line.quantity, line.cents, line.at};
        note(-goods);
        put(goods);
    }
}

// Goods that are missing cost what those do that are there. They stay missing: who types their bill anew brings them.
Moves Shelf::later_costs()
{
    clear_empty();
    Moves later = std::exchange(moves, {});
    fill_missing();
    const auto missing = std::ranges::find_if(moves, [](const Moved& one) { return one.quantity > 0; });
    if (missing != moves.end()) later.push_back({item, missing->stock_line, 0, cents_of(moves), missing->at});
    return later;
}
