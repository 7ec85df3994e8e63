// The past of goods that share one average cost.
#include "shared_cost.h"
#include "on_file.h"

SharedCost::SharedCost(MMD* item, const StockLines& stock, bool is_last) : item_(item), is_last_(is_last)
{
    for (u16 n = 1; n <= fdlin(item, rec::inv::past); ++n) {
        char* text = reinterpret_cast<char*>(fdget(item, rec::inv::past, n));
        const i64 quantity = std::strtoll(text, &text, 10), worth = std::strtoll(text, &text, 10),
                  unit = std::strtoll(text, &text, 10);
        past_.push_back({quantity, worth, unit, rlget(item, rec::inv::past_by, n), *text == '=', *text == '<'});
        if (*text == '>') past_.back().by_now = s8btd(text + 1);
    }
    __int128 rounding = one_cent;
    for (const StockLine& line : stock.lines) rounding += std::abs(line.quantity);
    const __int128 other = worth() - stock.worth();
    if (pieces() == stock.pieces() && other <= rounding && -other <= rounding) return;
    remember_bills(stock);
}

// Of goods that were costed in another way until now: each still knows its bill. Where they don't cost what they came for,
// some have been sold, the oldest: as many as explain what the others cost by now.
void SharedCost::remember_bills(const StockLines& stock)
{
    const __int128 now = stock.worth();
    const i64 pieces = stock.pieces();
    past_ = {{pieces, i64(now), divided(now, pieces), 0, false}};
    if (stock.lines.empty() || std::ranges::any_of(stock.lines, [](const auto& line) { return line.quantity <= 0; }))
        return;
    past_.clear();
    __int128 missing = -now;
    for (const StockLine& line : stock.lines) {
        const bool is_same = !past_.empty() && past_.back().by == line.source && past_.back().unit == line.paid;
        if (!is_same) past_.push_back({0, 0, line.paid, line.source, false});
        past_.back().quantity += line.quantity;
        past_.back().worth += i64(line.worth());
        missing += __int128(line.paid) * line.quantity;
    }
    const i64 left_at = is_last_ ? last_cost() : divided(now, pieces), dearer = left_at - past_[0].unit;
    const bool is_rounded = std::abs(i64(missing)) <= one_cent + pieces;
    const i64 sold = is_rounded || same_cost(dearer, 0) ? 0 : divided(missing, dearer);
    if (!is_rounded && (sold <= 0 || sold > 4 * pieces)) return;
    past_[0].quantity += sold;
    for (Past& one : past_) one.worth = one.unit * one.quantity;
    if (sold) past_.push_back({-sold, 0, left_at, 0, false});
    take_on(now - worth());
}

void SharedCost::store()
{
    constexpr size_t many = 200;  // who corrects a bill after that many others
    while (past_.size() > many) {
        const Past first = past_[0];
        past_.erase(past_.begin());
        Past& next = past_[0];
        next = {next.quantity + first.quantity, next.worth + first.worth, 0, 0, false};
        next.unit = divided(next.worth, next.quantity);
    }
    while (rllin(item_, rec::inv::past_by)) rldel(item_, rec::inv::past_by, rllin(item_, rec::inv::past_by));
    std::string texts;
    for (u16 n = 0; const Past& one : past_) {
        texts += (n++ ? "\xFF" : "") + std::to_string(one.quantity) + " " + std::to_string(one.worth) + " " +
                 std::to_string(one.unit);
        if (one.is_exact || one.is_back) texts += one.is_exact ? "=" : "<";
        if (one.is_place() && one.by_now != one.unit) texts += ">" + std::to_string(one.by_now);
        if (one.by) rlput(item_, rec::inv::past_by, n, one.by);
    }
    fdput(item_, rec::inv::past, 0, texts.c_str());
}

__int128 SharedCost::worth() const
{
    __int128 sum = 0;
    for (const Past& one : past_) sum += one.worth;
    return pieces() > 0 ? std::max<__int128>(sum, 0) : sum;
}

i64 SharedCost::pieces() const
{
    i64 count = 0;
    for (const Past& one : past_) count += one.quantity;
    return count;
}

bool SharedCost::came(DMA by, i64 quantity, i64 unit, __int128 posted)
{
    if (const Past* const sale = by ? nullptr : sale_at(past_.size(), unit)) {
        const bool tells = pieces() < 0;
        past_.push_back({quantity, product_by(-sale->worth, quantity, -sale->quantity), unit, 0, false, true});
        return tells;
    }
    const auto ended = [by](const Past& one) { return by && one.by && !one.quantity; };
    auto before = std::ranges::find_if(past_, [&](const Past& one) { return ended(one) && one.by == by; });
    if (before == past_.end())  // a bill that was deleted is typed anew
        before = std::ranges::find_if(past_, [&](const Past& one) {
            return ended(one) && same_cost(one.unit, unit) && !krt_is_on_file(get_thread_dbcur(), one.by);
        });
    const bool tells = before != past_.end() || pieces() < 0;
    const Past now{quantity, i64(posted), unit, by, false};
    if (before != past_.end() && before->is_exact)
        for (Past& one : past_)
            if (one.quantity > 0 && same_cost(one.unit, before->unit))
                one = {one.quantity, unit * one.quantity, unit, one.by, false};
    if (before != past_.end())
        *before = now;
    else
        past_.push_back(now);
    // An older mistake that nobody remembers had left with others: all cost what these do.
    if (!tells && !worth() && pieces() > 0) past_ = {{pieces(), i64(__int128(unit) * pieces()), unit, by, false}};
    return tells;
}

void SharedCost::left(i64 quantity, i64 unit, __int128 posted, bool is_exact, bool again)
{
    const i64 count = pieces();
    if (is_last_ && std::abs(unit - last_cost()) > 1) is_exact = true;
    if (count > 0 && quantity >= count)
        posted = worth() + __int128(unit) * (quantity - count);  // all that is left
    else if (count > 0)
        posted = std::min(posted, worth());
    if (again) {
        const auto place = std::find_if(past_.rbegin(), past_.rend(), [unit](const Past& one) {
            return one.is_sale() && same_cost(one.cost_by_now(), unit);
        });
        if (place != past_.rend()) {
            const Past own{-quantity, -i64(posted), unit, 0, place->is_exact};
            if (place->is_place())
                *place = own;
            else
                past_.insert(place.base(), own);
            return;
        }
    }
    Past* const last = past_.empty() ? nullptr : &past_.back();
    if (last && last->quantity < 0 && !last->by && last->is_exact == is_exact && same_cost(last->unit, unit)) {
        last->quantity -= quantity;
        last->worth -= i64(posted);
    } else {
        past_.push_back({-quantity, -i64(posted), unit, 0, is_exact});
    }
}

// What comes back has left at what it is posted for. Null: nobody remembers such a sale.
const SharedCost::Past* SharedCost::sale_at(size_t before, i64 unit) const
{
    while (before--)
        if (const Past& one = past_[before]; one.quantity < 0 && !one.is_exact && same_cost(one.unit, unit))
            return &one;
    return nullptr;
}

// Of several sales the largest knows best: what one screw cost was rounded to a cent.
i64 SharedCost::cost_by_now(i64 unit) const
{
    const Past* sale = nullptr;
    for (const Past& one : past_) {
        if (!one.is_sale() || one.is_exact || !same_cost(one.unit, unit)) continue;
        if (!sale || one.is_place() || (!sale->is_place() && one.quantity <= sale->quantity)) sale = &one;
    }
    return !sale || same_cost(sale->cost_by_now(), unit) ? unit : sale->cost_by_now();
}

std::optional<DMA> SharedCost::take_return_away(i64 quantity, i64 unit)
{
    const auto back = std::find_if(past_.rbegin(), past_.rend(), [&](const Past& one) {
        return one.is_back && one.quantity == quantity && same_cost(one.unit, unit);
    });
    if (back == past_.rend()) return {};
    const size_t at = size_t(past_.rend() - back) - 1;
    const Past* const sale = sale_at(at, unit);
    const DMA told_by = sale && sale->by ? sale->by : last_to_bring(0);
    past_.erase(past_.begin() + i64(at));
    tell(told_by, false);
    return told_by;
}

void SharedCost::take_away(DMA by, i64 quantity, i64 unit)
{
    const auto find = [&](const auto& fits) {
        return std::ranges::find_if(past_,
                                    [&](const Past& one) { return one.by == by && one.quantity > 0 && fits(one); });
    };
    const auto costs_that = [unit](const Past& one) { return same_cost(one.unit, unit); };
    auto brought = find([&](const Past& one) { return one.quantity == quantity && costs_that(one); });
    if (brought == past_.end()) brought = find(costs_that);
    if (brought == past_.end()) brought = find([&](const Past& one) { return one.quantity <= quantity; });
    if (brought == past_.end()) brought = past_.insert(past_.begin(), {0, 0, unit, by, false});
    const i64 sold = quantity - brought->quantity;  // before anything that is remembered, at their own cost
    if (brought->quantity && !costs_that(*brought)) leave_average(*brought, unit);
    brought->quantity = brought->worth = 0;  // its place stays: there the same document brings others
    if (sold) past_.insert(brought + 1, {-sold, -unit * sold, unit, sold > 0 ? 0 : by, false});
}

// Since before this past began they have shared a cost with others, who have their own again. Where that would be nothing,
// some had been sold: the others cost what the same document says next.
void SharedCost::leave_average(Past& own, i64 paid)
{
    const __int128 more = __int128(paid) * own.quantity - own.worth;
    const auto shares = [&own](const Past& one) {
        return &one != &own && one.quantity > 0 && same_cost(one.unit, own.unit);
    };
    __int128 others = 0;
    for (const Past& one : past_)
        if (shares(one)) others += one.worth;
    if (!others) return;  // they are free
    own.is_exact = others <= more;
    for (Past& one : past_) {
        if (own.is_exact || !shares(one)) continue;
        one.worth -= i64(more * one.worth / others);
        one.unit = divided(one.worth, one.quantity);
    }
}

DMA SharedCost::come_back(i64 quantity, i64 unit, __int128 posted, bool from_vendor)
{
    DMA told_by = 0;
    i64 left = quantity;
    bool tells_others = pieces() < 0;  // what was missing costs what these do
    const auto take = [&](Past& one) {
        const i64 back = std::min(left, -one.quantity);
        one.by_now = one.cost_by_now();
        one.worth += product_by(-one.worth, back, -one.quantity);
        one.quantity += back;
        left -= back;
        tells_others |= one.is_exact;
        if (!told_by) told_by = one.by;
        if (!one.quantity) one.by = 0;
    };
    for (const bool is_exact : {from_vendor, !from_vendor})  // others may have left at the same cost
        for (auto one = past_.rbegin(); one != past_.rend() && left; ++one)
            if (one->quantity < 0 && one->is_exact == is_exact && same_cost(one->unit, unit)) take(*one);
    if (left) past_.push_back({left, product_by(i64(posted), left, quantity), unit, 0, false});
    if (!tells_others) return told_by;
    told_by = last_to_bring(0);
    tell(told_by, false);
    return told_by;
}

void SharedCost::tell(DMA by, bool has_other_bill)
{
    struct Missing {
        Past* sale;
        i64 quantity;
    };
    struct NeverLeft {  // what comes back of a sale while some of it is missing
        Past* back;
        const Past* sale;
        i64 quantity;
    };
    std::vector<Missing> missing;
    std::vector<NeverLeft> never_left;
    std::vector<__int128> cost(past_.size());
    std::vector<i64> rest;  // of each sale, without what never left
    for (const Past& one : past_) rest.push_back(-one.quantity);
    __int128 worth = 0;
    i64 count = 0, last = 0;
    const auto cost_of = [&](const Past* one) -> __int128& { return cost[size_t(one - past_.data())]; };
    const auto rest_of = [&](const Past* one) -> i64& { return rest[size_t(one - past_.data())]; };
    const auto cost_in_sale = [&](const Past* sale, i64 quantity) {
        return rest_of(sale) > 0 ? cost_of(sale) * quantity / rest_of(sale) : __int128(sale->unit) * quantity;
    };
    for (Past& one : past_) {
        if (has_other_bill && one.is_place() && !one.is_exact && count > 0)
            one.by_now = is_last_ && last ? last : divided(worth, count);
        if (one.quantity >= 0) {
            const Past* const sale = one.is_back ? sale_at(size_t(&one - past_.data()), one.unit) : nullptr;
            i64 left = one.quantity;
            if (sale) {
                for (Missing& still : missing) {
                    const i64 undone = still.sale == sale ? std::min(still.quantity, left) : 0;
                    if (!undone) continue;
                    never_left.push_back({&one, sale, undone});
                    rest_of(sale) -= undone;
                    still.quantity -= undone;
                    left -= undone;
                }
                one.worth = i64(cost_in_sale(sale, left));
            }
            __int128 own = one.worth;
            for (Missing& sold : missing) {  // before these came
                const i64 filled = std::min(sold.quantity, left);
                if (!filled) continue;
                const __int128 share = own * filled / left;
                cost_of(sold.sale) += share;
                own -= share;
                sold.quantity -= filled;
                left -= filled;
            }
            worth += own;
            count += left;
            if (one.quantity && !one.is_back) last = one.unit;
            continue;
        }
        const i64 there = std::min(-one.quantity, count), unit = one.is_exact || !there ? one.unit
                                                                 : is_last_ && last     ? last
                                                                                        : divided(worth, count);
        const __int128 taken = there == count ? worth : std::min(__int128(unit) * there, worth);
        cost_of(&one) = taken;
        worth -= taken;
        count -= there;
        if (there < -one.quantity) missing.push_back({&one, -one.quantity - there});
    }
    for (const Missing& one : missing) cost_of(one.sale) += __int128(one.sale->unit) * one.quantity;
    std::vector<__int128> same;  // they cost what the rest of their sale does
    for (const NeverLeft& one : never_left) same.push_back(cost_in_sale(one.sale, one.quantity));
    for (size_t n = 0; n < same.size(); ++n) {
        never_left[n].back->worth += i64(same[n]);
        cost_of(never_left[n].sale) += same[n];
    }
    for (Past& one : past_) {
        if (one.quantity >= 0) continue;
        const __int128 more = cost_of(&one) + one.worth;
        if (more >= one_cent || -more >= one_cent) one.by = by;
        one.worth = -i64(cost_of(&one));
    }
}

DMA SharedCost::hand_over(DMA ended)
{
    const DMA last = last_to_bring(ended);
    for (Past& one : past_)
        if (one.quantity < 0 && one.by == ended) one.by = last;
    return last;
}

void SharedCost::take_over(DMA by)
{
    const auto has_ended = [this](DMA other) {
        const auto is_it = [other](const Past& one) { return one.by == other && one.quantity >= 0; };
        return std::ranges::any_of(past_, is_it) &&
               std::ranges::none_of(past_, [&](const Past& one) { return is_it(one) && one.quantity; });
    };
    for (Past& one : past_)
        if (one.quantity < 0 && one.by && has_ended(one.by)) one.by = by;
}

void SharedCost::take_on(__int128 worth)
{
    const auto last = std::find_if(past_.rbegin(), past_.rend(), [](const Past& one) { return one.quantity != 0; });
    if (last != past_.rend()) last->worth += i64(worth);
}

i64 SharedCost::last_cost() const
{
    const auto last =
        std::find_if(past_.rbegin(), past_.rend(), [](const Past& one) { return one.quantity > 0 && !one.is_back; });
    return last == past_.rend() ? 0 : last->unit;
}

DMA SharedCost::last_to_bring(DMA but) const
{
    const auto last = std::find_if(past_.rbegin(), past_.rend(),
                                   [but](const Past& one) { return one.quantity > 0 && one.by && one.by != but; });
    return last == past_.rend() ? 0 : last->by;
}
