#include "products.h"
#include "operation.h"
#include "rec/process.h"

namespace seed
{

static i64 pounds_of(const SeedMove& line) { return counted_at_least(line.seed, line.done.quantity, {}, {'L', ""}); }
static i64 cents_of(const SeedMove& line) { return sum(line.done.worth); }
static bool has_cost(const SeedMove& line) { return cents_of(line) > 0; }

// They share by what each is worth; where nothing is, by weight.
Products::Products(MMD* process)
{
    const Operation done = Operation::of(process);
    std::vector<SeedMove> made = seed_on(process, seed_made);
    const std::vector<SeedMove> used = seed_on(process, seed_used);
    i64 above_inputs = 0;
    for (const std::vector<SeedMove>& lines : {made, used})  // what was used is worth less than nothing
        for (const SeedMove& line : lines) above_inputs += cents_of(line);
    const auto codes = [&](const SeedMove& line) { return Operation::on_made(process, line.of.line); };
    std::erase_if(made, [&](const SeedMove& line) {
        return !line.seed.variety || line.done.quantity <= 0 || codes(line).leaves_value();
    });
    const auto has_share = [&](const SeedMove& line) { return done.gives_share(codes(line)); };
    const bool shares = std::ranges::any_of(made, has_share);
    if (shares) std::erase_if(made, std::not_fn(has_share));
    // Where each line has a cost of its own, one that came out at nothing has its part all the same.
    const bool by_worth = shares ? std::ranges::any_of(made, has_cost) : std::ranges::all_of(made, has_cost);
    for (const SeedMove& line : made)
        if (const i64 pounds = pounds_of(line), weight = by_worth ? cents_of(line) : pounds; weight > 0)
            list_.push_back({line.seed, load_on(process, line.of.line), line.of.line, weight, pounds, pounds});
    if (shares) {
        above_inputs_ = std::max<i64>(above_inputs, 0);
        return;
    }
    const auto has_beside = [&](const SeedMove& one) {
        return !one.seed.lot || std::ranges::count(list_, one.of.line, &Product::line);
    };
    if (done.adjusts) {
        made_of_ = itself;
    } else if (std::ranges::all_of(used, has_beside)) {
        made_of_ = input_beside;
        for (Product& one : list_)
            if (one.line <= used.size() && used[one.line - 1u].seed.lot)
                one.went_in = std::max(one.came_out, -pounds_of(used[one.line - 1u]));
    }
}

bool Products::is_made_of(const Product& product, const Seed& used, u16 line) const
{
    if (made_of_ == input_beside) return !used.lot || product.line == line;  // bags and chemicals are for all
    if (made_of_ == itself)
        return product.seed.lot ? product.seed.lot == used.lot : product.seed.variety == used.variety;
    return true;
}

std::vector<std::pair<Product, Worth>> Products::shares_of(const Seed& used, u16 line, Worth more)
{
    const i64 known = std::clamp<i64>(more[0], 0, above_inputs_);
    above_inputs_ -= known;
    more[0] -= known;
    std::vector<std::pair<Product, Worth>> shares;
    std::vector<i64> weights;
    for (const Product& one : list_) {
        if (!is_made_of(one, used, line)) continue;
        shares.emplace_back(one, Worth{});
        weights.push_back(one.weight);
    }
    const std::vector<Worth> parts = by_weight(more, weights);
    for (size_t i = 0; i < parts.size(); ++i)
        shares[i].second = part_of(parts[i], shares[i].first.came_out, shares[i].first.went_in);
    return shares;
}

}  // namespace seed
