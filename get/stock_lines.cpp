// Goods that come and go among the stock lines of an item, which stay worth what its documents posted.
#include "stock_lines.h"

i64 divided(__int128 value, i64 divisor)
{
    if (!divisor) return 0;
    const bool minus = (value < 0) != (divisor < 0);
    const __int128 a = value < 0 ? -value : value, d = divisor < 0 ? -__int128(divisor) : divisor;
    const __int128 result = (a + d / 2) / d;
    return i64(minus ? -result : result);
}

i64 product_by(i64 a, i64 b, i64 divisor) { return divided(__int128(a) * b, divisor); }

StockLines::StockLines(MMD* item) : item_(item), rest_(fixget<i64>(item, rec::inv::rest))
{
    const u16 count = fdlin(item, rec::inv::stock_quantity);
    const uchar *cost = fdget(item, rec::inv::stock_cost, 1), *quantity = fdget(item, rec::inv::stock_quantity, 1);
    for (u16 n = 1; n <= count; ++n, cost = fdsub(cost), quantity = fdsub(quantity))
        lines.push_back({s8btd(cost), s8btd(quantity), 0, 0, 0, 0});
    const u16 told = std::min(count, fdlin(item, rec::inv::stock_paid));
    const uchar* paid = fdget(item, rec::inv::stock_paid, 1);
    for (u16 n = 1; n <= told; ++n, paid = fdsub(paid))
        if (!ctext(paid).line().empty()) lines[n - 1u].paid = s8btd(paid);
    const std::pair<u16, DMA StockLine::*> links[] = {{rec::inv::stock_serial, &StockLine::serial},
                                                      {rec::inv::stock_lot, &StockLine::lot},
                                                      {rec::inv::stock_location, &StockLine::location},
                                                      {rec::inv::stock_source, &StockLine::source}};
    for (const auto& [relation, link] : links)  // most items have none
        for (u16 n = std::min(count, rllin(item, relation)); n; --n) lines[n - 1u].*link = rlget(item, relation, n);
    for (u16 n = 1; n <= rllin(item, rec::inv::told_by); ++n) {
        char* text = reinterpret_cast<char*>(fdget(item, rec::inv::told, n));
        const i64 posted = std::strtoll(text, &text, 10), cost = std::strtoll(text, &text, 10);
        const i64 quantity = std::strtoll(text, &text, 10);
        gone.push_back({posted, cost, quantity, rlget(item, rec::inv::told_by, n), *text == '<'});
    }
}

void StockLines::store()
{
    std::string costs, quantities, paid;
    for (const u16 relation :
         {rec::inv::stock_serial, rec::inv::stock_lot, rec::inv::stock_location, rec::inv::stock_source})
        while (rllin(item_, relation)) rldel(item_, relation, rllin(item_, relation));
    u16 n = 0;
    for (const StockLine& line : lines) {
        costs += (n ? "\xFF" : "") + std::to_string(line.cost);
        quantities += (n ? "\xFF" : "") + std::to_string(line.quantity);
        paid += (n ? "\xFF" : "") + (line.source && line.paid != line.cost ? std::to_string(line.paid) : "");
        ++n;
        const std::pair<u16, DMA> links[] = {{rec::inv::stock_serial, line.serial},
                                             {rec::inv::stock_lot, line.lot},
                                             {rec::inv::stock_location, line.location},
                                             {rec::inv::stock_source, line.source}};
        for (const auto& [relation, link] : links)
            if (link) rlput(item_, relation, n, link);
    }
    fdput(item_, rec::inv::stock_cost, 0, costs.c_str());
    fdput(item_, rec::inv::stock_quantity, 0, quantities.c_str());
    fdput(item_, rec::inv::stock_paid, 0, paid.substr(0, paid.find_last_not_of('\xFF') + 1).c_str());
    if (rest_ != fixget<i64>(item_, rec::inv::rest)) fixput<i64>(item_, rec::inv::rest, rest_);
    store_told();
}

void StockLines::store_told()
{
    constexpr size_t many = 100;  // who takes back more of old sales than that
    std::erase_if(gone, [](const Gone& one) { return !one.quantity; });
    if (gone.size() > many) gone.erase(gone.begin(), gone.end() - many);
    while (rllin(item_, rec::inv::told_by) > gone.size())
        rldel(item_, rec::inv::told_by, rllin(item_, rec::inv::told_by));
    std::string texts;
    for (u16 n = 0; const Gone& one : gone) {
        texts += (n ? "\xFF" : "") + std::to_string(one.posted) + " " + std::to_string(one.cost) + " " +
                 std::to_string(one.quantity) + (one.went_back ? "<" : "");
        rlput(item_, rec::inv::told_by, ++n, one.by);
    }
    fdput(item_, rec::inv::told, 0, texts.c_str());
}

// What is missing has a line for each sale, but not for years on end when nobody enters what is bought.
void StockLines::add(const StockLine& line)
{
    constexpr size_t many = 200;
    const auto like = [&line](const StockLine& other) {
        return other.quantity < 0 && other.cost == line.cost && other.source == line.source && other.same_stock(line);
    };
    const bool joins = line.quantity < 0 && lines.size() >= many;
    const auto other = joins ? std::find_if(lines.begin(), lines.end(), like) : lines.end();
    if (other == lines.end())
        lines.push_back(line);
    else
        other->quantity += line.quantity;
}

// The goods are worth what was posted for them: those that are there take the difference. Less than a cent of it
// waits until there is more, and all of it for the next goods when none are left.
void StockLines::follow_books(__int128 posted, size_t just_come)
{
    const __int128 more = posted - worth();
    if (more >= one_cent || more <= -one_cent) {
        if (just_come < lines.size() && lines[just_come].worth() + more > 0)
            make_worth(just_come, lines[just_come].worth() + more);
        else
            take_on(more);
    }
    rest_ = i64(posted - worth());
}

// Makes the goods of an item worth that, and alike where they have an average cost. What was posted beyond it waits.
void StockLines::share(__int128 worth, __int128 posted, bool are_alike)
{
    gone.clear();
    join_parted();
    if (!are_alike && pieces() > 0) {
        settle(false);
        follow_books(worth);
        rest_ = i64(posted - this->worth());
        return;
    }
    const i64 count = pieces();
    for (StockLine& line : lines) line.cost = count ? i64(worth / count) : lines[0].cost;
    settle(false);
    for (size_t n = 0; count > 0 && n < lines.size(); ++n) raise(n, worth - this->worth());
    rest_ = i64(posted - this->worth());
}

// A line below zero is made up for by another of the same stock: one at its cost, else the largest, whose cost takes
// the difference. The worth of the stock stays what its documents say.
void StockLines::settle(bool any_stock, bool only_at_cost)
{
    std::erase_if(lines, [](const StockLine& line) { return !line.quantity; });
    for (size_t i = 0; i < lines.size();) {
        const StockLine missing = lines[i];
        const auto fits = [&](const StockLine& line) {
            return line.quantity + missing.quantity > 0 && line.worth() + missing.worth() > 0;
        };
        size_t other = lines.size();
        for (size_t k = 0; missing.quantity < 0 && k < lines.size(); ++k) {
            const StockLine& line = lines[k];
            if (k == i || line.quantity < 0 || !(any_stock || line.same_stock(missing))) continue;
            const bool is_rounded = line.quantity == -missing.quantity && std::abs(line.cost - missing.cost) == 1;
            if (line.cost == missing.cost || is_rounded) {
                other = k;
                break;
            }
            if (!only_at_cost && fits(line) && (other == lines.size() || line.quantity > lines[other].quantity))
                other = k;
        }
        if (other == lines.size()) {
            ++i;
            continue;
        }
        if (lines[other].cost == missing.cost)
            note_gone({missing.cost, missing.cost, std::min(-missing.quantity, lines[other].quantity),
                       lines[other].source, missing.went_back()});
        lines.erase(lines.begin() + i64(i));
        if (i < other) --other;
        join(other, missing);
        std::erase_if(lines, [](const StockLine& l) { return !l.quantity; });
        i = 0;
    }
}

bool StockLines::make_up(const StockLine& missing)
{
    const auto rest = std::ranges::find_if(lines, [&missing](const StockLine& line) {
        return line.source == missing.source && line.same_stock(missing) && line.quantity + missing.quantity > 0 &&
               line.worth() + missing.worth() > 0;
    });
    if (rest != lines.end()) join(size_t(rest - lines.begin()), missing);
    return rest != lines.end();
}

// What its vendor had taken back at another price than the bill's is no sale: those that stay make up for it, as before.
void StockLines::give_back_again()
{
    size_t own = lines.size() - 1;
    for (size_t n = 0; n < own;) {
        const StockLine missing = lines[n];
        const StockLine& come = lines[own];
        const bool is_credited = missing.went_back() && missing.paid && missing.source == come.source;
        if (!is_credited || !missing.same_stock(come) || come.quantity + missing.quantity <= 0 ||
            come.worth() + missing.worth() <= 0) {
            ++n;
            continue;
        }
        if (come.cost == missing.cost) note_gone({missing.cost, missing.cost, -missing.quantity, missing.source, true});
        lines.erase(lines.begin() + i64(n));
        join(--own, missing);
    }
}

void StockLines::note_gone(const Gone& one)
{
    if (!one.by || one.quantity <= 0) return;
    const auto same = std::ranges::find_if(gone, [&one](const Gone& other) {
        return other.by == one.by && other.posted == one.posted && other.cost == one.cost &&
               other.went_back == one.went_back;
    });
    if (same != gone.end())
        same->quantity += one.quantity;
    else
        gone.push_back(one);
}

std::vector<StockLine>::iterator StockLines::place_of(DMA source)
{
    return std::ranges::find_if(lines, [source](const StockLine& line) { return line.source > source; });
}

void StockLines::stand_in_order(DMA source)
{
    std::stable_partition(place_of(source), lines.end(),
                          [source](const StockLine& line) { return line.source == source; });
}

Gone StockLines::fill(StockLine& missing, StockLine& there, DMA told_by)
{
    if (there.quantity <= 0 || !there.same_stock(missing)) return {};
    const i64 filled = std::min(there.quantity, -missing.quantity);
    cost_of_sales_ += __int128(there.cost - missing.cost) * filled;
    const Gone now{missing.cost, there.cost, filled, there.cost == missing.cost ? there.source : told_by,
                   missing.went_back()};
    note_gone(now);
    there.quantity -= filled;
    missing.quantity += filled;
    return now;
}

std::vector<Gone> StockLines::fill_from_others(DMA ended)
{
    std::vector<Gone> news;
    DMA known = 0;  // of goods that have come back nobody knows whose they were
    for (const Gone& one : gone)
        if (one.by != ended) known = one.by;
    for (const StockLine& line : lines)
        if (line.source && line.source != ended) known = line.source;
    for (StockLine& missing : lines)
        for (StockLine& there : lines) {
            if (missing.quantity < 0 && !missing.went_back() && (!there.source || there.source != ended))
                news.push_back(fill(missing, there, there.source ? there.source : known));
        }
    std::erase_if(lines, [](const StockLine& line) { return !line.quantity; });
    std::erase_if(news, [](const Gone& one) { return !one.by || one.cost == one.posted; });
    return news;
}

bool StockLines::fill_missing(bool newest_first, DMA told_by)
{
    for (StockLine& missing : lines)
        for (size_t n = 0; missing.quantity < 0 && n < lines.size(); ++n)
            fill(missing, lines[newest_first ? lines.size() - 1 - n : n], told_by);
    const bool last_stays = !lines.empty() && lines.back().quantity;
    std::erase_if(lines, [](const StockLine& line) { return !line.quantity; });
    return last_stays;
}

void StockLines::sell_rest()
{
    const i64 less_than_a_cent = rest_ % i64(one_cent);
    cost_of_sales_ += rest_ - less_than_a_cent;
    rest_ = less_than_a_cent;
}

i64 StockLines::take_waiting()
{
    const i64 cents = rest_ / i64(one_cent);
    wait(-cents);
    return cents;
}

i64 StockLines::take_cost_of_sales() { return divided(std::exchange(cost_of_sales_, 0), i64(one_cent)); }

void StockLines::take_on(__int128 more)
{
    while (more) {
        size_t dearest = lines.size();
        for (size_t k = 0; k < lines.size(); ++k)
            if (lines[k].quantity > 0 && (more > 0 || lines[k].worth() > 0) &&
                (dearest == lines.size() || lines[k].worth() > lines[dearest].worth()))
                dearest = k;
        if (dearest == lines.size()) return;
        const __int128 before = lines[dearest].worth(), now = std::max<__int128>(before + more, 0);
        more -= now - before;
        make_worth(dearest, now);
    }
}

// Goods that left for nothing made the others dearer. Back again, they make up for that; false: they are alone.
bool StockLines::share_with_others(const StockLine& back)
{
    size_t other = lines.size();
    for (size_t k = 0; k < lines.size(); ++k)
        if (lines[k].quantity > 0 && lines[k].same_stock(back) &&
            (other == lines.size() || lines[k].quantity > lines[other].quantity))
            other = k;
    if (other == lines.size()) return false;
    join(other, back);
    return true;
}

void StockLines::make_worth(size_t at, __int128 worth)
{
    lines[at].cost = i64(worth / lines[at].quantity);
    raise(at, worth - lines[at].worth());
}

// They stay worth what they were.
void StockLines::join(size_t at, const StockLine& other)
{
    StockLine& line = lines[at];
    const __int128 worth = line.worth() + other.worth();
    line.quantity += other.quantity;
    if (line.cost == other.cost || !line.quantity) return;
    make_worth(at, worth);
}

// What a cost is rounded by would add up: as many pieces cost the least bit more as make up for it.
void StockLines::raise(size_t at, __int128 missing)
{
    StockLine& line = lines[at];
    const i64 pieces = std::min(divided(missing, one_piece), line.quantity / one_piece) * one_piece;
    if (pieces <= 0) return;
    StockLine dearer = line;
    dearer.quantity = pieces;
    ++dearer.cost;
    line.quantity -= pieces;
    if (at + 1 < lines.size() && line.quantity) {  // beside others that were made dearer before
        StockLine& next = lines[at + 1];
        if (next.quantity > 0 && next.cost == dearer.cost && next.source == dearer.source && next.same_stock(dearer)) {
            next.quantity += pieces;
            return;
        }
    }
    if (line.quantity)
        lines.insert(lines.begin() + i64(at) + 1, dearer);
    else
        line = dearer;
}

void StockLines::join_parted()
{
    for (size_t n = 1; n < lines.size();) {
        StockLine& line = lines[n - 1];
        const StockLine& next = lines[n];
        if (std::abs(line.cost - next.cost) != 1 || !line.same_stock(next) || line.source != next.source) {
            ++n;
            continue;
        }
        line.quantity += next.quantity;
        lines.erase(lines.begin() + i64(n));
    }
}
