#include "products.h"
#include "operation.h"
#include "rec/process.h"

namespace seed
{

static i64 pounds_of(const SeedMove& line) { return counted_at_least(line.seed, line.done.quantity, {}, {'L', ""}); }

Products::Products(MMD* process)
{
    const Operation done = Operation::of(process);
    if (done.adjusts) return;  // a count has found them: they come out of nothing
    const auto codes = [process](u16 line) { return Operation::on_made(process, line); };
    const std::vector<SeedMove> used = seed_on(process, seed_used), made = seed_on(process, seed_made);
    for (const SeedMove& line : made)
        if (const i64 pounds = pounds_of(line); line.seed.variety && pounds > 0 && !codes(line.of.line).leaves_value())
            list_.push_back({line.seed, load_on(process, line.of.line), line.of.line, pounds});
    const auto has_share = [&](const Product& one) { return done.gives_share(codes(one.line)); };
    if (std::ranges::any_of(list_, has_share)) {
        std::erase_if(list_, std::not_fn(has_share));
        for (const std::vector<SeedMove>& lines : {made, used})  // what was used is worth less than nothing
            for (const SeedMove& line : lines) above_inputs_ += sum(line.done.worth);
        return;
    }
    are_beside_ = std::ranges::all_of(used, [&](const SeedMove& one) {
        return !one.seed.lot || std::ranges::count(list_, one.of.line, &Product::line);
    });
    for (Product& one : list_)
        if (are_beside_ && one.line <= used.size() && used[one.line - 1u].seed.lot)
            one.lost = std::max<i64>(-pounds_of(used[one.line - 1u]) - one.pounds, 0);
}

std::vector<std::pair<Product, Worth>> Products::shares_of(const Seed& used, u16 line, Worth more)
{
    const i64 known = std::clamp<i64>(more[0], 0, std::max<i64>(above_inputs_, 0));
    above_inputs_ -= known;
    more[0] -= known;
    std::vector<std::pair<Product, Worth>> shares;
    std::vector<i64> weights;
    i64 lost = 0;
    for (const Product& one : list_) {
        if (are_beside_ && used.lot && one.line != line) continue;
        shares.emplace_back(one, Worth{});
        weights.push_back(one.pounds);
        lost += one.lost;
    }
    weights.push_back(lost);
    const std::vector<Worth> parts = by_weight(more, weights);
    for (size_t i = 0; i < shares.size(); ++i) shares[i].second = parts[i];
    return shares;
}

}  // namespace seed
