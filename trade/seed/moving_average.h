// What seed costs whoever takes it: the average of what is there. Nothing but the moves of a stock decides, so who corrects
// something and corrects it back has everything as it was.
#pragma once
#include <span>
#include <utility>
#include <vector>
#include "seed.h"

#pragma GCC visibility push(default)
namespace seed
{

// By the elements of the cost, as lots keep it.
Worth& operator+=(Worth& a, const Worth& b);
Worth& operator-=(Worth& a, const Worth& b);
inline Worth operator+(Worth a, const Worth& b) { return a += b; }
inline Worth operator-(Worth a, const Worth& b) { return a -= b; }
i64 sum(const Worth& worth);
Worth part_of(const Worth& worth, i64 factor, i64 divisor);
std::vector<Worth> by_weight(Worth worth, std::span<const i64> weights);  // shared out, to the last cent
bool is_rounding(const Worth& worth, i64 quantity);                       // of what so much costs

struct Heap {
    i64 quantity = 0;
    Worth worth{};
};
Heap& operator+=(Heap& a, const Heap& b);
Heap& operator-=(Heap& a, const Heap& b);
inline Heap operator-(Heap a, const Heap& b) { return a -= b; }

struct Taker {        // whose line takes some
    DMA process = 0;  // 0: a sale
    u16 line = 0;
    auto operator<=>(const Taker&) const = default;
};

class Average
{
public:
    // Both answer how much more it costs than its document said: whoever takes it, and all who took some before it came.
    // is_typed: that cost was typed, and stands.
    Worth take(const Heap& taken, const Taker& by, bool is_typed);
    std::vector<std::pair<Taker, Worth>> come(const Heap& more);
    Worth cost_of(const Heap& taken, i64 quantity) const;  // had that been so much
    Heap all() const;
    bool has_price() const { return there_.quantity || price_.quantity; }

private:
    Worth cost_of(i64 quantity) const;
    void keep_price();
    Heap there_;                                   // money may be there before its seed is
    Heap price_;                                   // what there was last
    std::vector<std::pair<Taker, Heap>> missing_;  // taken before it came, at what that said
};

}  // namespace seed
#pragma GCC visibility pop
