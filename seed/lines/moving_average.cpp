// The moving average of a stock.
#include "moving_average.h"
#include <algorithm>
#include <numeric>
#include <unordered_map>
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
Heap all_of(const Heaps& heaps)
{
    Heap all;
    for (const auto& [day, heap] : heaps) all = all + heap;
    return all;
}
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

i64 rounding(i64 quantity) { return 1 + std::abs(quantity) / 500000; }

// Nothing costs less than nothing, but for those cents: they come back with the rest.
Worth or_nothing(const Worth& worth, i64 quantity) { return sum(worth) < -rounding(quantity) ? Worth{} : worth; }

namespace
{

class Replay
{
public:
    Replay(const Heaps& came, std::span<const Taking* const> takings) : takings_(takings), costs_(takings.size())
    {
        auto next = came.begin();
        for (size_t at = 0; at < takings.size(); ++at) {
            for (; next != came.end() && next->first.filed < takings[at]->filed; ++next)
                come(next->second, next->first.filed);
            take(at);
        }
        for (; next != came.end(); ++next) come(next->second, next->first.filed);
    }

    std::deque<Bears> costs() { return std::move(costs_); }
    const Worth& lost() const { return lost_; }
    Heap price_of_missing() const { return is_limited_ ? price_ : Heap(); }

private:
    // By which document. What was made of seed that hadn't come isn't what was taken for it: else each pound would cost what
    // it does itself, and more.
    void come(const Heap& more, DMA filed = 0)
    {
        is_new_ |= !there_.quantity && more.quantity > 0;
        if (more.quantity > 0) came_.push_back(filed);
        if (more.quantity > 0 && (!dearest_.quantity || is_dearer(more, dearest_))) dearest_ = more;
        const bool is_rest = there_.quantity < 0 && more.quantity > 0;
        if (more.quantity < 0 || there_.quantity < 0) filed = 0;  // what is left then is of all that came
        const Heap made =
            more.quantity > 0 && there_.quantity > 0 && first_waiting_ < waiting_.size() ? there_ : Heap();
        there_ = there_ - made + more;
        if ((more.quantity && !there_.quantity) || (there_.quantity > 0 && sum(there_.worth) < 0)) lose();
        if (there_.quantity > 0)  // who was told nothing yet hears what it costs, also where not all has come
            for (; first_untold_ < waiting_.size(); ++first_untold_) {
                auto& [at, price] = waiting_[first_untold_];
                if (is_made_of(at, filed)) break;
                if (!price.quantity) tell(costs_[at], price = price_now());
            }
        for (; first_waiting_ < waiting_.size() && there_.quantity > 0; ++first_waiting_) {
            const auto& [at, price] = waiting_[first_waiting_];
            if (is_made_of(at, filed)) {
                if (!is_rest || !take_as_it_was(at)) break;
                continue;
            }
            Bears& cost = costs_[at];
            settle_returned(at, price);
            fill(at);
            tell(cost, price);
            if (cost.missing) break;
        }
        there_ = there_ + made;
        keep_price();
    }

    void take(size_t at)
    {
        const Taking& taking = *takings_[at];
        if (taking.quantity < 0) return come_back(at);
        sold_[taking.document].push_back(at);
        Bears& cost = costs_[at];
        const Heap before = there_;
        keep_price();
        cost.missing = taking.quantity;
        cost.taken = taken_ += taking.quantity;
        fill(at);
        cost.was_short = cost.missing != 0;
        tell(cost, price_);
        if (taking.is_void) there_ = before;
        if (taking.is_void) return;
        gone_.push_back(at);
        if (std::exchange(is_new_, false)) takers_.clear();
        if (!taking.stays) takers_.push_back(at);
        if (cost.missing) waiting_.emplace_back(at, price_);
    }

    // What a customer brings back may be of any that came.
    bool is_made_of(size_t at, DMA filed) const
    {
        const auto& makes = takings_[at]->makes;
        return makes && (filed ? makes(filed) : std::ranges::any_of(came_, [&](DMA one) { return one && makes(one); }));
    }

    // What seed was made into has gone back to its vendor. Nobody will say any more what that had cost: it stays as it was.
    bool take_as_it_was(size_t at)
    {
        const Taking& own = *takings_[at];
        const i64 missing = costs_[at].missing;
        if (own.quantity <= 0 || there_.quantity < missing) return false;
        there_ = there_ - Heap{missing, part_of(own.has, missing, own.quantity)};
        if (there_.quantity > 0 && sum(there_.worth) < 0) lose();
        return true;
    }

    void lose()
    {
        share_with_takers();
        const Worth left = there_.quantity ? or_nothing(there_.worth, there_.quantity) : Worth();
        lost_ = lost_ + there_.worth - left;
        there_.worth = left;
    }

    // What went back to its vendor had cost more than the rest, or less: nothing is left, at once or when a customer has
    // returned what was missing, or that would cost less than nothing. Whoever has taken of it costs what the rest does by
    // now.
    void share_with_takers()
    {
        std::erase_if(takers_, [&](size_t n) {  // what was made of it lies here again, and would bear that once more
            return std::ranges::any_of(came_, [&](DMA filed) { return is_made_of(n, filed); });
        });
        Heap all = there_;
        for (const size_t n : takers_) all = all + Heap{takings_[n]->quantity, costs_[n].worth};
        i64 taken = sum(all.worth - there_.worth);
        if (taken <= 0 || sum(all.worth) < 0) return;
        const Worth left = part_of(all.worth, there_.quantity, all.quantity);
        for (const size_t n : takers_) {
            const i64 own = sum(costs_[n].worth);
            const Worth more = part_of(there_.worth - left, own, taken);
            costs_[n].worth = costs_[n].worth + more;
            there_.worth = there_.worth - more;
            taken -= own;
        }
    }

    static bool is_dearer(const Heap& a, const Heap& b, int times = 1)
    {
        return double(sum(a.worth)) * double(b.quantity) > times * double(sum(b.worth)) * double(a.quantity);
    }
    // Where most has gone back to its vendor for less, the last pounds may be worth many times what any had cost. Others
    // that are missing are not. Cleaned, seed gets dearer, too, but not as much.
    const Heap& price_now() const
    {
        constexpr int many = 4;
        return sum(dearest_.worth) > 0 && is_dearer(there_, dearest_, many) ? dearest_ : there_;
    }

    void keep_price()
    {
        if (there_.quantity <= 0) return;
        price_ = price_now();
        is_limited_ = price_ != there_;
    }

    // Of what isn't there, a lot says what it cost while something was.
    static void tell(Bears& cost, const Heap& price)
    {
        cost.is_told = price.quantity > 0;
        cost.told = cost.is_told && cost.missing ? part_of(price.worth, cost.missing, price.quantity) : Worth{};
    }

    // All that there is, and what it costs, belongs to who takes more.
    void fill(size_t at)
    {
        Bears& cost = costs_[at];
        const i64 taken = std::clamp<i64>(there_.quantity, 0, cost.missing);
        const Worth worth =
            or_nothing(taken == there_.quantity ? there_.worth : part_of(there_.worth, taken, there_.quantity), taken);
        if (there_.quantity <= 0) return;
        cost.worth = cost.worth + worth;
        cost.missing -= taken;
        const Taking& own = *takings_[at];
        there_.worth = there_.worth - (own.stays ? part_of(own.has, taken, own.quantity) : worth);
        there_.quantity -= taken;
    }

    // What came back before it had come at all leaves nothing to fill: he who took it, and what came back, cost what comes.
    void settle_returned(size_t at, const Heap& price)
    {
        const auto found = returned_.find(at);
        if (found == returned_.end()) return;
        for (const auto& [back, missing] : found->second) {
            for (Bears* const cost : {&costs_[at], &costs_[back]}) {
                cost->worth = cost->worth + part_of(there_.worth, missing, there_.quantity);
                cost->missing -= missing;
            }
            tell(costs_[back], price);
        }
        returned_.erase(found);
    }

    void come_back(size_t at)
    {
        const Taking& back = *takings_[at];
        Bears& cost = costs_[at];
        cost.worth = back.has;
        i64 quantity = 0;
        Bears left{.is_told = true};
        bool is_known = false;
        const auto add = [&](size_t n, i64 most) {
            const i64 all = takings_[n]->quantity, own = std::min(all, most);
            quantity += own;
            left = {left.worth + part_of(costs_[n].worth, own, all),
                    left.missing + document::share(costs_[n].missing, own, all),
                    left.told + part_of(costs_[n].told, own, all), left.is_told && costs_[n].is_known(), taken_};
        };
        const auto sold = back.came_back_of ? sold_.find(back.came_back_of) : sold_.end();
        if (sold != sold_.end())
            for (const size_t n : sold->second) {
                is_known = !takings_[n]->stays;
                add(n, takings_[n]->quantity);
            }
        if (!back.came_back_of && there_.quantity > 0)
            cost.worth = part_of(there_.worth, -back.quantity, there_.quantity);
        else if (!back.came_back_of && !gone_.empty() && !takings_[gone_.back()]->stays) {  // what has left last
            for (size_t n = gone_.size(); n-- && quantity < -back.quantity;)
                if (!takings_[gone_[n]]->stays) add(gone_[n], -back.quantity - quantity);
            is_known = true;
        }
        if (is_known)
            cost = {part_of(left.worth, -back.quantity, quantity),
                    document::share(left.missing, -back.quantity, quantity),
                    part_of(left.told, -back.quantity, quantity), left.is_told, taken_};
        cost.was_short = first_waiting_ < waiting_.size();
        if (back.is_void) return;
        if (back.stays || !is_known || sold == sold_.end() || !cost.missing)
            return come({-back.quantity, back.stays ? back.has : cost.all()});
        cost.missing = 0;
        for (const size_t n : sold->second)
            if (const i64 missing = document::share(costs_[n].missing, -back.quantity, quantity)) {
                returned_[n].emplace_back(at, missing);
                cost.missing += missing;
            }
        come({-back.quantity - cost.missing, cost.worth});
    }

    const std::span<const Taking* const> takings_;
    std::deque<Bears> costs_;
    Heap there_, price_, dearest_;
    Worth lost_{};
    i64 taken_ = 0;
    std::vector<size_t> gone_;    // in their order
    std::vector<DMA> came_;       // by which documents
    std::vector<size_t> takers_;  // since it was empty
    bool is_new_ = false, is_limited_ = false;
    std::unordered_map<DMA, std::vector<size_t>> sold_;  // by the document that took it
    std::vector<std::pair<size_t, Heap>> waiting_;       // each with what seed had cost when it was taken
    std::unordered_map<size_t, std::vector<std::pair<size_t, i64>>> returned_;  // of those: which, and how much
    size_t first_waiting_ = 0, first_untold_ = 0;
};

}  // namespace

std::deque<Bears> costs_of(const Heaps& came, std::span<const Taking* const> takings, Worth* lost)
{
    Replay replay(came, takings);
    if (lost) *lost = replay.lost();
    return replay.costs();
}

Heap price_of_missing(const Heaps& came, std::span<const Taking* const> takings)
{
    return Replay(came, takings).price_of_missing();
}

Worth cost_from_now(const Taking& taking, const Bears& before, const Bears& now)
{
    const i64 quantity = std::abs(taking.quantity);
    Bears was = before, is = now;
    if (!was.is_known() && is.is_known() && taking.has == Worth{}) return is.all();  // he was told nothing yet
    if (!was.is_known() && is.is_known()) was.told = part_of(is.all(), was.missing, quantity);
    if (!is.is_known() && was.is_known()) is.told = part_of(was.all(), is.missing, quantity);
    const i64 rounded = std::max({was.taken, is.taken, quantity});
    const auto agrees = [&](const Bears& one) { return std::abs(sum(taking.has - one.all())) <= rounding(rounded); };
    if (!was.missing || agrees(was)) return or_nothing(taking.has + is.all() - was.all(), rounded);
    const Worth told = or_nothing(is.worth + part_of(taking.has - was.worth, is.missing, was.missing), rounded);
    return std::abs(sum(told - taking.has)) <= rounding(rounded) ? taking.has : told;
}

}  // namespace seed
