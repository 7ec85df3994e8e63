// Schedules of dated amounts.
#pragma once

namespace rec::budget
{
constexpr int file = 13;

constexpr int name = 1;
constexpr int from = 2, to = 3;      // lines, MMDDYYYY
constexpr int less = 4, amount = 5;  // lines, whole currency units; a line counts amount - less
}  // namespace rec::budget
