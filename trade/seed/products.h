// What a process has made, and what of it costs more when the seed that went in does.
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
    i64 pounds;
    i64 lost = 0;  // on the way: that part of the cost is gone, too
};

class Products
{
public:
    Products() = default;
    explicit Products(MMD* process);
    // Of what so much more costs that was used on one of its lines.
    std::vector<std::pair<Product, Worth>> shares_of(const Seed& used, u16 line, Worth more);

private:
    std::vector<Product> list_;
    bool are_beside_ = false;  // each comes out of the seed beside it; bags and chemicals are for all
    // They were typed to cost so much more than what went in did then: so much of its later costs is in them already.
    i64 above_inputs_ = 0;
};

}  // namespace seed
#pragma GCC visibility pop
