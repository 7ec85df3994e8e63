// Payroll checks, made outside. A check may share their numbers.
#pragma once

namespace rec::pj
{
constexpr int file = 18;

constexpr int number = 1;
}  // namespace rec::pj
