// Recommendations.
#pragma once

namespace rec::recom
{
constexpr int file = 35;

constexpr int number = 1;
}  // namespace rec::recom
