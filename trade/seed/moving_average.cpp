// The moving average of a stock.
#include "moving_average.h"
#include <numeric>
#include "../../document/document.h"

namespace seed
{

Worth& operator+=(Worth& a, const Worth& b)
{
    for (size_t i = 0; i < a.size(); ++i) a[i] += b[i];
    return a;
}
Worth& operator-=(Worth& a, const Worth& b)
{
    for (size_t i = 0; i < a.size(); ++i) a[i] -= b[i];
    return a;
}
Heap& operator+=(Heap& a, const Heap& b) { return a = {a.quantity + b.quantity, a.worth + b.worth}; }
Heap& operator-=(Heap& a, const Heap& b) { return a = {a.quantity - b.quantity, a.worth - b.worth}; }
i64 sum(const Worth& worth) { return std::accumulate(worth.begin(), worth.end(), i64(0)); }
// All of it is rounded as one amount, however it stands in the elements: they may be spread otherwise by a cent.
Worth part_of(const Worth& worth, i64 factor, i64 divisor)
{
    Worth part{};
    i64 all = 0, given = 0;
    for (size_t i = 0; i < part.size(); ++i) {
        if (!worth[i]) continue;
        all += worth[i];
        part[i] = document::share(all, factor, divisor) - given;
        given += part[i];
    }
    return part;
}

std::vector<Worth> by_weight(Worth worth, std::span<const i64> weights)
{
    i64 all = std::accumulate(weights.begin(), weights.end(), i64(0));
    std::vector<Worth> parts;
    for (const i64 weight : weights) {
        parts.push_back(part_of(worth, weight, all));
        worth -= parts.back();
        all -= weight;
    }
    return parts;
}

// Unit costs are rounded, twice between units: so many cents it may be off.
bool is_rounding(const Worth& worth, i64 quantity) { return std::abs(sum(worth)) <= 1 + std::abs(quantity) / 500000; }

void Average::keep_price()
{
    if (there_.quantity) price_ = there_;
}

Heap Average::all() const
{
    Heap all = there_;
    for (const auto& [by, heap] : missing_) all -= heap;
    return all;
}

// A discount leaves nothing below nothing.
std::vector<std::pair<Taker, Worth>> Average::come(const Heap& more)
{
    keep_price();
    there_ += more;
    std::vector<std::pair<Taker, Worth>> told;
    if (there_.quantity)
        for (const auto& [by, heap] : std::exchange(missing_, {})) told.emplace_back(by, take(heap, by, false));
    if (there_.quantity && sum(there_.worth) < 0 && !is_rounding(there_.worth, there_.quantity)) there_.worth = {};
    return told;
}

// Of what isn't there, a lot says what it cost while something was.
Worth Average::cost_of(i64 quantity) const
{
    const Heap& price = there_.quantity ? there_ : price_;
    return part_of(price.worth, quantity, price.quantity);
}

// Who paid more for a pound than it costs, or less, does so for each; who was off by some cents is so again.
Worth Average::cost_of(const Heap& taken, i64 quantity) const
{
    const Worth more = taken.worth - cost_of(taken.quantity);
    return is_rounding(more, taken.quantity) ? cost_of(quantity) + more
                                             : part_of(taken.worth, quantity, taken.quantity);
}

// But for rounding, a document has taken it at this cost: then it was just that. The last of it costs all that is left. What
// isn't there costs what the document said, until it comes.
Worth Average::take(const Heap& taken, const Taker& by, bool is_typed)
{
    keep_price();
    if (taken.quantity > there_.quantity) {
        const Heap there = there_.quantity ? std::exchange(there_, {}) : Heap();
        Heap rest = taken - there;
        if (!is_typed) rest.worth = part_of(taken.worth, rest.quantity, taken.quantity);
        missing_.emplace_back(by, rest);
        return there.worth + rest.worth - taken.worth;
    }
    const Worth more = cost_of(taken.quantity) - taken.worth;
    const bool is_last = taken.quantity == there_.quantity;
    const bool is_as_said = is_typed || (!is_last && is_rounding(more, taken.quantity));
    there_ = is_last ? Heap() : there_ - Heap{taken.quantity, is_as_said ? taken.worth : taken.worth + more};
    return is_as_said ? Worth{} : more;
}

}  // namespace seed
