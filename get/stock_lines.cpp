// The stock lines of an item in its record.
#include "stock_lines.h"

i64 divided(Worth value, i64 divisor)
{
    if (!divisor) return 0;
    const bool minus = (value < 0) != (divisor < 0);
    const __int128 a = value < 0 ? -value : value, d = divisor < 0 ? -__int128(divisor) : divisor;
    const __int128 result = (a + d / 2) / d;
    return i64(minus ? -result : result);
}

i64 product_by(i64 a, i64 b, i64 divisor) { return divided(__int128(a) * b, divisor); }

// Items that were made with goods on their shelf say only what one costs.
StockLines::StockLines(MMD* item) : last_(fixget<i64>(item, rec::inv::last_line))
{
    const u16 count = fdlin(item, rec::inv::stock_quantity);
    for (u16 n = 1; n <= count; ++n) {
        const i64 quantity = s8btd(fdget(item, rec::inv::stock_quantity, n)),
                  cost = s8btd(fdget(item, rec::inv::stock_cost, n));
        const uchar* const cents = fdget(item, rec::inv::stock_cents, n);
        const uchar* const number = fdget(item, rec::inv::stock_number, n);
        lines.push_back({ctext(number).line().empty() ? last_ + 1 : s8btd(number),
                         quantity,
                         ctext(cents).line().empty() ? divided(__int128(cost) * quantity, i64(one_cent)) : s8btd(cents),
                         {rlget(item, rec::inv::stock_serial, n), rlget(item, rec::inv::stock_lot, n),
                          rlget(item, rec::inv::stock_location, n), rlget(item, rec::inv::stock_source, n)}});
        if (lines.back().number != evened_out) last_ = std::max(last_, lines.back().number);
    }
}

// Of what has one average cost a little of each stays for years. The newest are kept apart: their bills may yet be put right.
void StockLines::join_oldest()
{
    constexpr size_t many = 20;
    for (size_t n = 0; lines.size() > many && n < lines.size();) {
        const StockLine& old = lines[n];
        const auto next = std::find_if(lines.begin() + i64(n) + 1, lines.end(), [&old](const StockLine& line) {
            return line.quantity > 0 && line.at.same_stock(old.at);
        });
        if (old.quantity <= 0 || next == lines.end()) {
            ++n;
            continue;
        }
        next->at.source = 0;  // no bill says any more what they cost
        next->quantity += old.quantity;
        next->cents += old.cents;
        lines.erase(lines.begin() + i64(n));
    }
}

void StockLines::store(MMD* item, bool are_alike)
{
    if (are_alike) join_oldest();
    for (const u16 relation :
         {rec::inv::stock_serial, rec::inv::stock_lot, rec::inv::stock_location, rec::inv::stock_source})
        while (rllin(item, relation)) rldel(item, relation, rllin(item, relation));
    std::string costs, quantities, worths, numbers;
    const i64 average = are_alike ? average_of(100 * one_piece) : 0;
    u16 n = 0;
    for (const StockLine& line : lines) {
        const char* const parted = n++ ? "\xFF" : "";
        costs += parted + std::to_string(average > 0 ? average : divided(line.cents * one_cent, line.quantity));
        quantities += parted + std::to_string(line.quantity);
        worths += parted + std::to_string(line.cents);
        numbers += parted + std::to_string(line.number);
        for (const auto& [relation, link] : {std::pair{rec::inv::stock_serial, line.at.serial},
                                             {rec::inv::stock_lot, line.at.lot},
                                             {rec::inv::stock_location, line.at.location},
                                             {rec::inv::stock_source, line.at.source}})
            if (link) rlput(item, relation, n, link);
    }
    fdput(item, rec::inv::stock_cost, 0, costs.c_str());
    fdput(item, rec::inv::stock_quantity, 0, quantities.c_str());
    fdput(item, rec::inv::stock_cents, 0, worths.c_str());
    fdput(item, rec::inv::stock_number, 0, numbers.c_str());
    fixput<i64>(item, rec::inv::last_line, last_);
}

// What comes back stands where it stood.
void StockLines::add(const Moved& move)
{
    if (move.stock_line != evened_out) last_ = std::max(last_, move.stock_line);
    auto line = std::ranges::lower_bound(lines, move.stock_line, {}, &StockLine::number);
    if (line == lines.end() || line->number != move.stock_line)
        line = lines.insert(line, {move.stock_line, 0, 0, move.at});
    line->quantity += move.quantity;
    line->cents += move.cents;
    if (!line->quantity && !line->cents) lines.erase(line);
}

i64 StockLines::cents() const
{
    i64 sum = 0;
    for (const StockLine& line : lines) sum += line.cents;
    return sum;
}

i64 StockLines::average_of(i64 quantity) const
{
    i64 cents = 0, pieces = 0;
    for (const StockLine& line : lines) {
        if (line.quantity < 0) continue;
        cents += line.cents;
        pieces += line.quantity;
    }
    return product_by(cents, quantity, pieces);
}
