// What a process has made, and who of that has a part in what the seed that went in costs later.
#pragma once
#include "moving_average.h"
#include "paid_loads.h"

#pragma GCC visibility push(default)
namespace seed
{

struct Product {
    Seed seed;
    When when;
    u16 line;
    i64 weight;             // by which it shares costs with the others
    i64 came_out, went_in;  // what was lost on the way is no part of it
};

class Products
{
public:
    Products() = default;
    explicit Products(MMD* process);
    // Of what so much more costs that was used on one of its lines.
    std::vector<std::pair<Product, Worth>> shares_of(const Seed& used, u16 line, Worth more);

private:
    bool is_made_of(const Product& product, const Seed& used, u16 line) const;

    std::vector<Product> list_;
    enum { all_inputs, input_beside, itself } made_of_ = all_inputs;  // itself: a count has found it
    // They were typed to cost so much more than what went in did then: so much of its later costs is in them already.
    i64 above_inputs_ = 0;
};

}  // namespace seed
#pragma GCC visibility pop
