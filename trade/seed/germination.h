// How well seed germinates, in the colours that its company wants: green is good, gold is low, red is too low to ship.
#pragma once
#include <string>
#include "workspace.h"

#pragma GCC visibility push(default)
namespace seed
{

// Hundredths of a percent, with the hard seeds; the master's where the lot has no test of its own. 0 = nobody knows.
i64 germination_of(u16 dbcur, MMD* lot);

class GerminationLimits
{
public:
    explicit GerminationLimits(MMD* company_defaults);
    std::string shown(i64 germination) const;  // "{{c=gold}}96", "" when nobody knows

private:
    i64 green_ = 9800, gold_ = 9500;
};

}  // namespace seed
#pragma GCC visibility pop
