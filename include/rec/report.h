// Filed reports.
#pragma once

namespace rec::report
{
constexpr int file = 1;

constexpr int name = 1;     // line 1; line 4 "RG REPORT"
constexpr int title = 2;    // line 1
constexpr int program = 3;  // the compiled program
constexpr int path = 4;     // its source
}  // namespace rec::report
