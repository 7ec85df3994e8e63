// The moving average of a stock.
#include "moving_average.h"
#include <algorithm>
#include <numeric>
#include "../../document/document.h"

namespace seed
{

Worth operator+(Worth a, const Worth& b)
{
    for (size_t i = 0; i < a.size(); ++i) a[i] += b[i];
    return a;
}
Worth operator-(Worth a, const Worth& b)
{
    for (size_t i = 0; i < a.size(); ++i) a[i] -= b[i];
    return a;
}
Heap operator+(const Heap& a, const Heap& b) { return {a.quantity + b.quantity, a.worth + b.worth}; }
Heap operator-(const Heap& a, const Heap& b) { return {a.quantity - b.quantity, a.worth - b.worth}; }
i64 sum(const Worth& worth) { return std::accumulate(worth.begin(), worth.end(), i64(0)); }
Worth part_of(const Worth& worth, i64 factor, i64 divisor)
{
    Worth part{};
    for (size_t i = 0; i < part.size(); ++i) part[i] = worth[i] ? document::share(worth[i], factor, divisor) : 0;
    return part;
}

// Nothing costs less than nothing, but for the cents by which a rounded unit cost was off: they come back with the rest.
static Worth or_nothing(const Worth& worth, i64 quantity)
{
    return sum(worth) < -(1 + std::abs(quantity) / 1000000) ? Worth{} : worth;
}

namespace
{

class Replay
{
public:
    Replay(std::span<const Taking> takings) : takings_(takings), costs_(takings.size()) {}

    void come(const Heap& more)
    {
        there_ = there_ + more;
        for (; first_waiting_ < waiting_.size() && there_.quantity > 0; ++first_waiting_) {
            Bears& cost = costs_[waiting_[first_waiting_]];
            fill(cost);
            if (cost.missing) break;
        }
    }

    void take(size_t at)
    {
        const Taking& taking = takings_[at];
        if (taking.quantity < 0) return come_back(at);
        Bears& cost = costs_[at];
        const Heap before = there_;
        cost.missing = taking.quantity;
        fill(cost);
        if (taking.is_void || taking.stays) there_ = before;
        if (taking.is_void) return;
        last_ = &taking;
        if (taking.stays)
            there_ = {there_.quantity - taking.quantity, there_.worth - taking.has};
        else if (cost.missing)
            waiting_.push_back(at);
    }

    std::vector<Bears> costs() { return std::move(costs_); }

private:
    // All that there is, and what it costs, belongs to who takes more.
    void fill(Bears& cost)
    {
        const i64 taken = std::clamp<i64>(there_.quantity, 0, cost.missing);
        const Worth worth = taken == there_.quantity ? there_.worth : part_of(there_.worth, taken, there_.quantity);
        if (there_.quantity < 0) return;
        cost.worth = cost.worth + worth;
        cost.missing -= taken;
        there_.worth = there_.worth - worth;
        there_.quantity -= taken;
    }

    void come_back(size_t at)
    {
        const Taking& back = takings_[at];
        Bears& cost = costs_[at];
        cost.worth = back.has;
        Heap left;
        bool is_known = false;
        for (size_t n = 0; n < at && back.came_back_of; ++n) {
            if (takings_[n].document != back.came_back_of || takings_[n].quantity <= 0) continue;
            is_known = !takings_[n].stays;
            left.quantity += takings_[n].quantity;
            left.worth = left.worth + costs_[n].worth;
            cost.missing += costs_[n].missing;
        }
        if (is_known)
            cost.worth = part_of(left.worth, -back.quantity, left.quantity);
        else if (!back.came_back_of && there_.quantity > 0)
            cost.worth = part_of(there_.worth, -back.quantity, there_.quantity);
        else if (!back.came_back_of && last_ && !last_->stays) {  // as lots go on costing what they last did
            const Bears& of_last = costs_[size_t(last_ - takings_.data())];
            cost = {part_of(of_last.worth, -back.quantity, last_->quantity), of_last.missing};
        }
        if (!back.is_void) come({-back.quantity, back.stays ? back.has : cost.worth});
    }

    const std::span<const Taking> takings_;
    std::vector<Bears> costs_;
    Heap there_;
    const Taking* last_ = nullptr;
    std::vector<size_t> waiting_;
    size_t first_waiting_ = 0;
};

}  // namespace

std::vector<Bears> costs_of(const Heaps& came, std::span<const Taking> takings)
{
    Replay replay(takings);
    auto next = came.begin();
    for (size_t at = 0; at < takings.size(); ++at) {
        for (; next != came.end() && next->first <= takings[at].day; ++next) replay.come(next->second);
        replay.take(at);
    }
    for (; next != came.end(); ++next) replay.come(next->second);
    return replay.costs();
}

Worth cost_from_now(const Taking& taking, const Bears& before, const Bears& now)
{
    if (!before.missing) {
        Worth more = now.worth - before.worth;
        if (sum(more) < 0 && now.missing) {  // what is missing from now on keeps its cost
            more = more + part_of(before.worth, now.missing, taking.quantity);
            if (sum(more) > 0) more = {};
        }
        return or_nothing(taking.has + more, taking.quantity);
    }
    const Worth told = or_nothing(taking.has - before.worth, taking.quantity);
    return or_nothing(now.worth + part_of(told, std::min(now.missing, before.missing), before.missing),
                      taking.quantity);
}

}  // namespace seed
