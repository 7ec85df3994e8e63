// Prices and quantities on the screen that are told in another measure. They have four decimals: of 110.00 for a bag 0.0049
// are left for a gram, and those are 111.13 for a bag. So each is worked out from the one that was typed or agreed.
#pragma once
#include <functional>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

class Remeasured
{
public:
    using Turn = std::function<std::optional<i64>(i64, const Measure& from, const Measure& to)>;

    Remeasured(u16 column, u16 line, i64 shown, const Measure& in, Turn turn);
    static Remeasured price(const Seed& seed, u16 column, u16 line, UnitPrice shown, const Measure& in);
    static Remeasured quantity(const Seed& seed, u16 column, u16 line, i64 shown, const Measure& in);

    bool was_converted() const { return was_converted_; }  // then it is nobody's usual one, whatever it looks like
    std::optional<i64> in(const Measure& to) const { return turn_(said_, said_in_, to); }
    std::optional<i64> of(const Seed& seed, const Measure& to) const;  // which has taken the place of the one counted
    bool vanishes_in(const Measure& to) const { return said_ && in(to) == 0; }  // too little for four decimals
    i64 in_or_as_shown(const Measure& to) const;  // where it vanishes, or nobody can say it, it stays
    void note() const;                            // when the other one stands there

private:
    u16 column_, line_;
    i64 shown_, said_;
    Measure said_in_;
    Turn turn_;
    bool was_converted_ = false;
};

}  // namespace seed
#pragma GCC visibility pop
