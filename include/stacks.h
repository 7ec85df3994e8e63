// Stacks of hay in both hay editions: bales, pounds and a price.
#pragma once
#include <optional>
#include "accounting.h"
#include "numbered.h"

struct StackFilter {  // 0 = any
    DMA contract = 0, farmer = 0, customer = 0;
};

// What one line of a purchase does to a stack. Taken back, it is the same line again.
struct HayMove {
    DMA stack = 0;
    i32 bales = 0, pounds = 0;  // signed: hay comes or leaves
    DMA invoice = 0;            // that the stack lists from now on, or no longer
    std::optional<i32> price;   // per ton, in cents: hay that comes says what the stack costs
};

#pragma GCC visibility push(default)
// The stack typed on the current prompt; 0 = none. Flags LK_, results RES_.
DMA find_stack(u16 dbcur, u32 flags, const StackFilter& filter = {});
Numbered stacks_on_file(u16 dbcur, const StackFilter& filter = {});        // as lists show them, with what is left
std::string whose_stack(u16 dbcur, DMA stack, const StackFilter& filter);  // in words; empty: theirs, or nobody's
// What a ton of it cost when that purchase came; 0, or one that brought nothing: what it costs now.
i32 ton_price_before(MMD* stack, DMA invoice);
// False: another user holds the stack. One that was deleted has nothing left to move.
bool move_hay(u16 dbcur, const HayMove& move);
bool take_back_hay(u16 dbcur, const HayMove& move);
// The same for the brokerage, whose purchases list themselves line by line. A stack without bales is used up, unless a
// purchase only takes back what it had brought.
bool adjust_hay(u16 dbcur, DMA stack, i32 bales, i32 pounds, bool may_use_up = true);
#pragma GCC visibility pop
